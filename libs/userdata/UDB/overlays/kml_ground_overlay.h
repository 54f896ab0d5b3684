#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "DOC/fwd.h"
#include "GLO/optional.h"
#include "UDB/overlays/degrees_box.h"
#include "UDB/overlays/download_state.h"
#include "UDB/overlays/overlay_ids.h"

namespace udb {

struct OldGroundOverlay_t;

// A picture laid over an area of the map: what a GroundOverlay element of KML says, the file that
// it came from, and what is known of its picture.
//
// The picture is at the image path or, when that is empty, where the icon refers to. Members that
// look for it throw InvalidOverlay_t when neither is given.
class KmlGroundOverlay_t {
public:
    using Text_t = glo::Optional_t<std::wstring>;
    using DegreesBox_t = udb::DegreesBox_t;
    using DownloadState_t = udb::DownloadState_t;

    enum class AltitudeMode_t : std::uint32_t {
        ClampToGround = 0,
        RelativeToGround = 1,
        Absolute = 2
    };

    // The link to the picture.
    struct Icon_t {
        enum class RefreshMode_t : std::uint32_t { OnChange = 0, OnInterval = 1, OnExpire = 2 };

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;

        Text_t href = {};
        glo::Optional_t<RefreshMode_t> refreshMode = {};
        glo::Optional_t<float> refreshInterval = {};
        glo::Optional_t<float> viewBoundScale = {};
        Text_t viewFormat = {};
        Text_t httpQuery = {};
    };

    // Where to look at the overlay from.
    struct LookAtType_t {
        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;

        glo::Optional_t<geo::Position_t> position = {};
        glo::Optional_t<double> altitude = {};  // stored only with a position
        glo::Optional_t<double> heading = {};
        glo::Optional_t<double> tilt = {};
        glo::Optional_t<double> range = {};
    };

    KmlGroundOverlay_t() = default;
    KmlGroundOverlay_t(const Text_t& name, const glo::Optional_t<bool>& visibility,
                       const glo::Optional_t<bool>& open, const Text_t& address,
                       const Text_t& phoneNumber, const Text_t& snippet, const Text_t& description,
                       const glo::Optional_t<LookAtType_t>& lookAt, const Text_t& styleUrl,
                       const glo::Optional_t<std::uint32_t>& color,
                       const glo::Optional_t<std::int32_t>& drawOrder,
                       const glo::Optional_t<DegreesBox_t>& latLonBox);
    // A copy whose files lie elsewhere. Both paths are absolute.
    KmlGroundOverlay_t(const KmlGroundOverlay_t& other, const std::wstring& filePath,
                       const std::wstring& imagePath);
    explicit KmlGroundOverlay_t(const OldGroundOverlay_t& old);

    const Text_t& Name() const { return mName; }
    bool Visibility() const { return mIsVisible; }
    const glo::Optional_t<bool>& Open() const { return mIsOpen; }
    const Text_t& Address() const { return mAddress; }
    const Text_t& PhoneNumber() const { return mPhoneNumber; }
    const Text_t& Snippet() const { return mSnippet; }
    const Text_t& Description() const { return mDescription; }
    const glo::Optional_t<LookAtType_t>& LookAtType() const { return mLookAt; }
    const Text_t& StyleURL() const { return mStyleUrl; }
    const glo::Optional_t<std::uint32_t>& Color() const { return mColor; }
    const glo::Optional_t<std::int32_t>& DrawOrder() const { return mDrawOrder; }
    void DrawOrder(const glo::Optional_t<std::int32_t>& order) { mDrawOrder = order; }
    const glo::Optional_t<Icon_t>& Icon() const { return mIcon; }
    void Icon(const glo::Optional_t<Icon_t>& icon);
    const glo::Optional_t<double>& Altitude() const { return mAltitude; }  // metres
    void Altitude(const glo::Optional_t<double>& altitude) { mAltitude = altitude; }
    const glo::Optional_t<AltitudeMode_t>& AltitudeMode() const { return mAltitudeMode; }
    void AltitudeMode(const glo::Optional_t<AltitudeMode_t>& mode) { mAltitudeMode = mode; }

    const glo::Optional_t<DegreesBox_t>& LatLonBox() const { return mLatLonBox; }
    bool HasBoundingBox() const;
    geo::Box_t BoundingBox() const;  // throws base::except::OutOfRange_t when it has none
    double Rotation() const;         // degrees, counter-clockwise

    // The KML or KMZ file. The icon's reference starts in its folder.
    const std::wstring& FilePath() const { return mFilePath; }
    void FilePath(const std::wstring& path) { mFilePath = path; }

    // Always the full path. It is worked out once, and does not follow a later FilePath().
    const std::wstring& ImagePath() const;
    bool HasImagePath() const;  // ImagePath() would not throw
    // A picture that is not to be downloaded counts as complete.
    void ImagePath(const std::wstring& path, bool isRelative, bool isDownloadable);
    bool IsImagePathRelative() const { return mIsRelative; }
    // What relative paths start from: the workspace that was in use at the first call.
    static const std::wstring& RelativePathRoot();

    bool IsDownloadable() const { return mIsDownloadable; }
    DownloadState_t DownloadState() const { return mDownloadState; }
    void DownloadState(DownloadState_t state);
    void DownloadComplete() { DownloadState(DownloadState_t::Complete); }

    bool HasValidImage() const;  // its file is there and complete
    // Looks at the file for those of the three sizes that are still 0. The sizes in pixels stay 0
    // for a file that is no picture.
    void GetImageInfo();
    float ImageWidth() const { return mImageWidth; }
    float ImageHeight() const { return mImageHeight; }
    std::uint32_t ImageFileSize() const { return mImageFileSize; }

    // Deletes the picture, if it is one of the workspace's own files, and forgets what was known of
    // it. Never throws.
    void ClearGroundOverlayImages();
    void ClearDownloadableGroundOverlayImages();

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    std::wstring ResolvedImagePath() const;
    bool AwaitsDownload() const;

    Text_t mName;
    bool mIsVisible = true;
    glo::Optional_t<bool> mIsOpen;
    Text_t mAddress;
    Text_t mPhoneNumber;
    Text_t mSnippet;
    Text_t mDescription;
    glo::Optional_t<LookAtType_t> mLookAt;
    Text_t mStyleUrl;
    glo::Optional_t<std::uint32_t> mColor;
    glo::Optional_t<std::int32_t> mDrawOrder;
    glo::Optional_t<Icon_t> mIcon;
    glo::Optional_t<double> mAltitude;
    glo::Optional_t<AltitudeMode_t> mAltitudeMode;
    glo::Optional_t<DegreesBox_t> mLatLonBox;

    std::wstring mFilePath;
    std::wstring mImagePath;
    mutable std::wstring mFullImagePath;  // empty until it is asked for
    bool mIsRelative = false;
    bool mIsDownloadable = false;
    DownloadState_t mDownloadState = DownloadState_t::Pending;
    float mImageWidth = 0;
    float mImageHeight = 0;
    std::uint32_t mImageFileSize = 0;
    mutable bool mHasValidImage = false;  // false until the file was seen
};

using KmlGroundOverlays_t = std::map<KmlGroundOverlayId_t, KmlGroundOverlay_t>;

}  // namespace udb
