/*
 * Builds the present overlay keys and records from the old shared ones, with one constructor for
 * each target. Which target fits depends on whether the old record has metadata: the JNX
 * constructors assert it, while the KML ones don't look at it. Id lists are converted id by id,
 * and positions with altitudes are split or reduced to plain ones.
 */
#include "UDB/legacy/overlay_100to143.h"

#include "GLO/text.h"
#include "UDB/overlays/jnx_tile.h"
#include "UDB/overlays/kml_overlay_data.h"
#include "WIN/encoding.h"

namespace udb {

namespace {

KmlGroundOverlay_t::LookAtType_t Converted(const OldGroundOverlay_t::LookAt_t& old) {
    KmlGroundOverlay_t::LookAtType_t lookAt{
        .heading = old.heading, .tilt = old.tilt, .range = old.range};
    // The old position carried its altitude, and the new form keeps the two apart. Without an old
    // position both stay at their defaults.
    if (old.position) {
        lookAt.position = old.position->Position();
        lookAt.altitude = old.position->Altitude();
    }
    return lookAt;
}

}  // namespace

OverlayKey_t::OverlayKey_t(const OldOverlayDataId_t& old) : mName(old.Name()) {}

PictureId_t::PictureId_t(const OldGroundOverlayId_t& old)
    : mText(glo::string(old.text, win::AsciiEncoding())) {}

KmlGroundOverlay_t::KmlGroundOverlay_t(const OldGroundOverlay_t& old)
    : mName(old.name),
      mIsVisible(old.isVisible),
      mIsOpen(old.isOpen),
      mAddress(old.address),
      mPhoneNumber(old.phoneNumber),
      mSnippet(old.snippet),
      mDescription(old.description),
      mStyleUrl(old.styleUrl),
      mColor(old.color),
      mDrawOrder(old.drawOrder),
      mIcon(old.icon),
      mAltitude(old.altitude),
      mAltitudeMode(old.altitudeMode),
      mFilePath(old.filePath),
      mImagePath(old.imagePath),
      mIsRelative(old.isRelative),
      mIsDownloadable(old.isDownloadable),
      mDownloadState(old.downloadState),
      mImageWidth(old.imageWidth),
      mImageHeight(old.imageHeight),
      mImageFileSize(old.imageFileSize) {
    if (old.lookAt) {
        mLookAt = Converted(*old.lookAt);
    }
    // An absent box leaves mLatLonBox at its default. In a box that is present, single edges or
    // the rotation may still be unknown.
    if (const auto& box = old.latLonBox) {
        mLatLonBox = DegreesBox_t(box->north, box->south, box->east, box->west, box->rotation);
    }
}

// The tile always counts as relative, whatever the old flag says. The size, source and layer come
// from the metadata and not from the general fields of the old record, so the metadata must be
// there.
JnxTile_t::JnxTile_t(const OldGroundOverlay_t& old)
    : mImagePath(old.imagePath),
      mIsRelative(true),
      mDownloadState(old.downloadState),
      mImageFileSize(old.imageFileSize),
      mTileBox(old.tileBox),
      mClipBox(old.clipBox) {
    base::Assert(old.tileMetadata.has_value());
    const OldGroundOverlay_t::TileMetadata_t& metadata = *old.tileMetadata;
    mLayerScale = metadata.layerScale;
    mLayerNumber = metadata.layerNumber;
    mImageWidth = metadata.width;
    mImageHeight = metadata.height;
    mSource = glo::string(metadata.source, win::Utf8Encoding());
    // Cuts the metadata's box to the clip box, which the initialisers have already set. Latitudes
    // 40 to 50 with a clip box of 30 to 45 leave 40 to 45.
    mImageBox = geo::Box_t(metadata.box).Intersect(mClipBox);
    // Runs last, when the image path and the source both have their values.
    PackStrings();
}

KmlOverlayData_t::KmlOverlayData_t(const OldOverlayData_t& old)
    : mGroundOverlayIds(old.groundOverlayIds.begin(), old.groundOverlayIds.end()),
      mBox(old.box),
      mFolderPath(old.folderPath),
      mDownloadableCount(old.downloadableCount),
      mIsReady(old.isReady),
      mTime(old.time) {}

// The old ready flag is all that is left of the download state: set gives Complete, unset gives
// Pending. The downloadable count is not carried over.
JnxOverlayData_t::JnxOverlayData_t(const OldOverlayData_t& old)
    : mTileIds(old.groundOverlayIds.begin(), old.groundOverlayIds.end()),
      mTileFolderPath(old.folderPath),
      mTime(old.time),
      mDownloadState(old.isReady ? DownloadState_t::Complete : DownloadState_t::Pending) {
    base::Assert(old.rasterMetadata.has_value());
    const OldOverlayData_t::RasterMetadata_t& metadata = *old.rasterMetadata;
    mTexts = metadata.texts;
    mSupplementalNumber = metadata.number;
    // The box comes from the raster metadata; the old record's own box is ignored here.
    mBox = geo::Box_t(metadata.box);
    mProviderLayers = metadata.providerLayers;
}

}  // namespace udb
