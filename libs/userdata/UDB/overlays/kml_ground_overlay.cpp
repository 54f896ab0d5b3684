#include "UDB/overlays/kml_ground_overlay.h"

#include "GDI/images/image.h"
#include "GEO/with_alt.h"
#include "UDB/data_folders.h"
#include "UDB/exception.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_form.h"
#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"

namespace udb {

namespace {

// The two modes are stored as numbers of 32 bits, and those without a name are carried along.
template <typename To, typename From>
glo::Optional_t<To> Converted(const glo::Optional_t<From>& value) {
    return value.IsKnown() ? static_cast<To>(value.GetValue()) : glo::Optional_t<To>();
}

template <typename Mode>
glo::Optional_t<Mode> ReadMode(doc::Input_t& in) {
    return Converted<Mode>(ReadValue<glo::Optional_t<std::uint32_t>>(in));
}

}  // namespace

void KmlGroundOverlay_t::Icon_t::Read(doc::Input_t& in) {
    Icon_t read;
    UseUtf8(in);
    in >> read.href;
    read.refreshMode = ReadMode<RefreshMode_t>(in);
    in >> read.refreshInterval >> read.viewBoundScale >> read.viewFormat >> read.httpQuery;
    in.Deliver(std::move(read), *this);
}

void KmlGroundOverlay_t::Icon_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    out << href << Converted<std::uint32_t>(refreshMode) << refreshInterval << viewBoundScale
        << viewFormat << httpQuery;
}

void KmlGroundOverlay_t::LookAtType_t::Read(doc::Input_t& in) {
    LookAtType_t read;
    glo::Optional_t<geo::PositionWithAlt_t> place;
    in >> place >> read.heading >> read.tilt >> read.range;
    if (place.IsKnown()) {
        read.position = place.GetValue().Position();
        read.altitude = place.GetValue().Altitude();
    }
    in.Deliver(std::move(read), *this);
}

void KmlGroundOverlay_t::LookAtType_t::Write(doc::Output_t& out) const {
    glo::Optional_t<geo::PositionWithAlt_t> place;
    if (position.IsKnown()) {
        place = geo::PositionWithAlt_t(position.GetValue(), altitude);
    }
    out << place << heading << tilt << range;
}

KmlGroundOverlay_t::KmlGroundOverlay_t(
    const Text_t& name, const glo::Optional_t<bool>& visibility, const glo::Optional_t<bool>& open,
    const Text_t& address, const Text_t& phoneNumber, const Text_t& snippet,
    const Text_t& description, const glo::Optional_t<LookAtType_t>& lookAt, const Text_t& styleUrl,
    const glo::Optional_t<std::uint32_t>& color, const glo::Optional_t<std::int32_t>& drawOrder,
    const glo::Optional_t<DegreesBox_t>& latLonBox)
    : mName(name),
      mIsVisible(!visibility.Equal(false)),
      mIsOpen(open),
      mAddress(address),
      mPhoneNumber(phoneNumber),
      mSnippet(snippet),
      mDescription(description),
      mLookAt(lookAt),
      mStyleUrl(styleUrl),
      mColor(color),
      mDrawOrder(drawOrder),
      mLatLonBox(latLonBox) {}

KmlGroundOverlay_t::KmlGroundOverlay_t(const KmlGroundOverlay_t& other,
                                       const std::wstring& filePath, const std::wstring& imagePath)
    : KmlGroundOverlay_t(other) {
    mFilePath = filePath;
    mImagePath = imagePath;
    mFullImagePath.clear();
    mIsRelative = false;
}

void KmlGroundOverlay_t::Icon(const glo::Optional_t<Icon_t>& icon) {
    mIcon = icon;
    mFullImagePath.clear();
    GetImageInfo();
}

bool KmlGroundOverlay_t::HasBoundingBox() const {
    return mLatLonBox.IsKnown() && mLatLonBox.GetValue().HasAllEdges();
}

geo::Box_t KmlGroundOverlay_t::BoundingBox() const {
    if (!HasBoundingBox()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__,
                                         L"Invalid map box in KML ground overlay.");
    }
    return mLatLonBox.GetValue().box;
}

double KmlGroundOverlay_t::Rotation() const {
    return mLatLonBox.IsKnown() ? mLatLonBox.GetValue().RotationOrZero() : 0;
}

const std::wstring& KmlGroundOverlay_t::ImagePath() const {
    if (mFullImagePath.empty()) {
        mFullImagePath = ResolvedImagePath();
    }
    return mFullImagePath;
}

bool KmlGroundOverlay_t::HasImagePath() const {
    return !mImagePath.empty() ||
           (!mIsRelative && mIcon.IsKnown() && mIcon.GetValue().href.IsKnown());
}

void KmlGroundOverlay_t::ImagePath(const std::wstring& path, bool isRelative, bool isDownloadable) {
    mImagePath = path;
    mIsRelative = isRelative;
    mIsDownloadable = isDownloadable;
    if (!isDownloadable) {
        mDownloadState = DownloadState_t::Complete;
    }
    mFullImagePath.clear();
    GetImageInfo();
}

const std::wstring& KmlGroundOverlay_t::RelativePathRoot() {
    static const auto& root = *new std::wstring(win::AppWorkspace());
    return root;
}

void KmlGroundOverlay_t::DownloadState(DownloadState_t state) {
    mDownloadState = state;
    if (state == DownloadState_t::Complete) {
        GetImageInfo();
    }
}

bool KmlGroundOverlay_t::HasValidImage() const {
    mHasValidImage = mHasValidImage || (!AwaitsDownload() && win::FileExists(ImagePath()));
    return mHasValidImage;
}

void KmlGroundOverlay_t::GetImageInfo() {
    const bool hasDimensions = mImageWidth != 0 && mImageHeight != 0;
    if (AwaitsDownload() || (hasDimensions && mImageFileSize != 0) ||
        !win::FileExists(ImagePath())) {
        return;
    }
    mImageFileSize = static_cast<std::uint32_t>(win::FileSize(ImagePath()));
    if (hasDimensions) {
        return;
    }
    try {
        const gdi::Size_t size = gdi::ImageDimensions(ImagePath());
        mImageWidth = static_cast<float>(size.width);
        mImageHeight = static_cast<float>(size.height);
    } catch (const gdi::InvalidImage_t&) {  // it is in the log
    }
}

void KmlGroundOverlay_t::ClearGroundOverlayImages() {
    if (HasImagePath()) {
        RemoveOwnFile(ImagePath());
    }
    mDownloadState = DownloadState_t::Pending;
    mFullImagePath.clear();
    mImageWidth = mImageHeight = 0;
    mImageFileSize = 0;
    mHasValidImage = false;
}

void KmlGroundOverlay_t::ClearDownloadableGroundOverlayImages() {
    if (mIsDownloadable) {
        ClearGroundOverlayImages();
    }
}

void KmlGroundOverlay_t::Read(doc::Input_t& in) {
    KmlGroundOverlay_t read;
    UseUtf8(in);
    read.mFilePath = ReadWorkspaceFilePath(in);
    in >> read.mImagePath >> read.mName >> read.mIsVisible >> read.mIsOpen >> read.mAddress >>
        read.mPhoneNumber >> read.mSnippet >> read.mDescription >> read.mLookAt >> read.mStyleUrl >>
        read.mColor >> read.mDrawOrder >> read.mIcon >> read.mAltitude;
    read.mAltitudeMode = ReadMode<AltitudeMode_t>(in);
    in >> read.mLatLonBox >> read.mDownloadState >> read.mIsRelative >> read.mIsDownloadable >>
        read.mImageWidth >> read.mImageHeight >> read.mImageFileSize;
    if (!read.mIsRelative) {
        read.mImagePath = ConvertStreamPathToWorkspaceFilePath(read.mImagePath, in);
    }
    in.Deliver(std::move(read), *this);
}

void KmlGroundOverlay_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    WriteWorkspaceFilePath(mFilePath, out);
    if (mIsRelative) {
        out << mImagePath;
    } else {
        WriteWorkspaceFilePath(mImagePath, out);
    }
    out << mName << mIsVisible << mIsOpen << mAddress << mPhoneNumber << mSnippet << mDescription
        << mLookAt << mStyleUrl << mColor << mDrawOrder << mIcon << mAltitude
        << Converted<std::uint32_t>(mAltitudeMode) << mLatLonBox << mDownloadState << mIsRelative
        << mIsDownloadable << mImageWidth << mImageHeight << mImageFileSize;
}

std::wstring KmlGroundOverlay_t::ResolvedImagePath() const {
    if (!mImagePath.empty()) {
        return mIsRelative ? RelativePathRoot() + mImagePath : mImagePath;
    }
    if (mIsRelative) {
        throw InvalidOverlay_t(__FILE__, __LINE__, L"GroundOverlay: Empty relative image path!");
    }
    if (!mIcon.IsKnown()) {
        throw InvalidOverlay_t(__FILE__, __LINE__, L"No icon specified.");
    }
    const Text_t& href = mIcon.GetValue().href;
    if (!href.IsKnown()) {
        throw InvalidOverlay_t(__FILE__, __LINE__, L"No icon path specified.");
    }
    return KmlImagePath(base::file::PathComponents_t(mFilePath).directory, href.GetValue());
}

bool KmlGroundOverlay_t::AwaitsDownload() const {
    return mIsDownloadable && mDownloadState != DownloadState_t::Complete;
}

}  // namespace udb
