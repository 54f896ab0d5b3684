#include "UDB/overlays/jnx_tile.h"

#include <algorithm>
#include <string_view>

#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "GEO/with_alt.h"
#include "GLO/text.h"
#include "UDB/data_folders.h"
#include "UDB/impl/stored_form.h"
#include "UDB/overlays/kml_ground_overlay.h"
#include "WIN/files/file_operations.h"
#include "WIN/system_info.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace udb {

namespace {

constexpr std::string_view cStartOfImage = "\xFF\xD8";

std::string ReadImageFile(const std::wstring& path) {
    std::string content;
    if (plat::fs::ReadFile(base::file::SystemPath(path), content)) {
        throw gdi::BadImageStream_t(__FILE__, __LINE__, path);
    }
    return content;
}

void WriteImageFile(const std::wstring& path, std::string_view content) {
    if (plat::fs::WriteFile(base::file::SystemPath(path), content)) {
        throw gdi::BadImageStream_t(__FILE__, __LINE__, path);
    }
}

void WriteJpeg(const std::wstring& path, const gdi::CoreGraphicsImage_t& image) {
    bin::stringstream jpeg;
    image.ImageToJpgStream(jpeg, false);
    WriteImageFile(path, jpeg.str());
}

void ObfuscateJpgImage(const std::wstring& path) {
    const std::string jpeg = ReadImageFile(path);
    if (jpeg.size() < cStartOfImage.size()) {
        throw gdi::BadImageStream_t(__FILE__, __LINE__, path);
    }
    WriteImageFile(path, std::string_view(jpeg).substr(cStartOfImage.size()));
}

// A stretch of a picture's rows or columns.
struct Pixels_t {
    double start;
    double count;
};

// The three distances are in semicircles: the whole, the piece, and what lies behind the piece.
Pixels_t PixelsOfPiece(std::uint32_t whole, std::uint32_t piece, std::uint32_t behind,
                       double pixels) {
    if (whole == 0) {
        return {0, pixels};
    }
    const float share = static_cast<float>(piece) / static_cast<float>(whole);
    const float before = piece + behind == whole
                             ? 0
                             : 1 - static_cast<float>(behind) / static_cast<float>(whole) - share;
    double count = share * static_cast<float>(pixels);
    if (count > 0 && count < 1) {
        count = 1;
    }
    // That one pixel, or rounding, may have pushed the piece over an edge.
    const double start = before * static_cast<float>(pixels);
    return {std::max(0.0, std::min(start, pixels - count)), count};
}

gdi::Rect_t RectOfPiece(const geo::Box_t& whole, const geo::Box_t& piece, const gdi::Size_t& size) {
    const std::uint32_t width = piece.Width();  // throws for an empty piece
    const Pixels_t columns = PixelsOfPiece(
        whole.Width(), width, geo::EastwardDistance(piece.East(), whole.East()), size.width);
    const auto below = static_cast<std::uint32_t>(std::int64_t{piece.South()} - whole.South());
    const Pixels_t rows = PixelsOfPiece(whole.Height(), piece.Height(), below, size.height);
    return {columns.start, rows.start, columns.count, rows.count};
}

}  // namespace

JnxTile_t::JnxTile_t(const JnxTile_t& source, const geo::Box_t& clipBox, const std::wstring& folder)
    : JnxTile_t(source) {
    mClipBox = clipBox;
    mImagePath = folder + glo::wstring(win::CreateGUID(), win::Utf8Encoding());
    mFullImagePath.clear();
    mHasValidImage = false;  // until the new file is seen: making it may fail
    base::file::EnsureValidPath(ImagePath());
    if (clipBox.Intersect(mImageBox).Equals(mImageBox)) {
        win::CopyFile(source.ImagePath(), ImagePath());
    } else {
        Recut(source.ImagePath());
    }
    PackStrings();
}

const std::wstring& JnxTile_t::ImagePath() const {
    if (mFullImagePath.empty() && !mImagePath.empty()) {
        mFullImagePath = RelativePathRoot() + mImagePath;
    }
    return mFullImagePath;
}

const std::wstring& JnxTile_t::RelativePathRoot() {
    return KmlGroundOverlay_t::RelativePathRoot();
}

void JnxTile_t::GetImageInfo() {
    if (HasValidImage() && mImageFileSize == 0) {
        mImageFileSize = static_cast<std::uint32_t>(win::FileSize(ImagePath()));
    }
}

bool JnxTile_t::HasValidImage() const {
    mHasValidImage = mHasValidImage ||
                     (mDownloadState == DownloadState_t::Complete && win::FileExists(ImagePath()));
    return mHasValidImage;
}

void JnxTile_t::DownloadState(DownloadState_t state) {
    mDownloadState = state;
    if (state == DownloadState_t::Complete) {
        DownloadComplete();
    }
}

void JnxTile_t::DownloadComplete() {
    mDownloadState = DownloadState_t::Complete;
    try {
        if (!mClipBox.empty()) {
            Clip();
        }
        GetImageInfo();
        ObfuscateJpgImage(ImagePath());
    } catch (const gdi::BadImageStream_t&) {
        mDownloadState = DownloadState_t::Failed;
        mHasValidImage = false;
    }
}

void JnxTile_t::Clip() {
    if (mTileBox.empty()) {
        mTileBox = mImageBox;
    }
    ClipImageOf(mTileBox);
}

void JnxTile_t::ClearImages() {
    if (IsOwnFile(ImagePath())) {
        win::RemoveFile(ImagePath());
    }
    mDownloadState = DownloadState_t::Pending;
    mFullImagePath.clear();
    mHasValidImage = false;
    mImageWidth = mImageHeight = 0;
    mImageFileSize = 0;
}

void JnxTile_t::PackStrings() {
    mImagePath.shrink_to_fit();
    mFullImagePath.shrink_to_fit();
    mSource.shrink_to_fit();
}

void JnxTile_t::Read(doc::Input_t& in) {
    JnxTile_t read;
    UseUtf8(in);
    in >> read.mIsRelative;
    in >> (read.mIsRelative ? read.mImagePath : read.mFullImagePath) >> read.mDownloadState >>
        read.mImageFileSize >> read.mLayerScale >> read.mLayerNumber >> read.mImageWidth >>
        read.mImageHeight >> read.mSource;
    for (geo::Box_t* box : {&read.mImageBox, &read.mTileBox, &read.mClipBox}) {
        *box = geo::Box_t(ReadValue<geo::BoxWithAlt_t>(in));
    }
    read.PackStrings();
    in.Deliver(std::move(read), *this);
}

void JnxTile_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    out << mIsRelative << (mIsRelative ? mImagePath : ImagePath()) << mDownloadState
        << mImageFileSize << mLayerScale << mLayerNumber << mImageWidth << mImageHeight << mSource;
    for (const geo::Box_t& box : {mImageBox, mTileBox, mClipBox}) {
        out << geo::BoxWithAlt_t(box);
    }
}

// The source's picture covers its image box, which is less than the tile if it was cut before.
void JnxTile_t::Recut(const std::wstring& sourcePath) {
    if (mTileBox.empty()) {
        mTileBox = mImageBox;
    }
    try {
        const std::string jpeg = std::string(cStartOfImage) + ReadImageFile(sourcePath);
        WriteJpeg(ImagePath(), *gdi::LoadJpgImage(jpeg));
        mImageFileSize = 0;
        ClipImageOf(mImageBox.empty() ? mTileBox : mImageBox);
        GetImageInfo();
        ObfuscateJpgImage(ImagePath());
    } catch (const gdi::Exception_t&) {  // it is in the log
    }
}

void JnxTile_t::ClipImageOf(geo::Box_t covered) {
    const geo::Box_t piece = mClipBox.Intersect(covered);
    if (piece.Equals(covered)) {
        return;
    }
    try {
        gdi::CoreGraphicsImage_t image(ImagePath(), 0);
        image.Crop(RectOfPiece(covered, piece, image.Size()));
        WriteJpeg(ImagePath(), image);
        mImageBox = piece;
        mImageWidth = static_cast<std::uint16_t>(image.Width());
        mImageHeight = static_cast<std::uint16_t>(image.Height());
        mImageFileSize = 0;
    } catch (const gdi::InvalidImage_t&) {  // both are in the log
    } catch (const gdi::RenderFailed_t&) {
    }
}

}  // namespace udb
