#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "GEO/box.h"
#include "UDB/overlays/download_state.h"
#include "UDB/overlays/overlay_ids.h"

namespace udb {

struct OldGroundOverlay_t;

// One picture of a raster overlay, while it is a file of its own.
//
// A complete tile's file holds what a JNX file would: a JPEG without its first two bytes, FF D8.
// A tile from a damaged document may have no path; nothing is read or deleted for it.
class JnxTile_t {
public:
    using DownloadState_t = udb::DownloadState_t;

    JnxTile_t() = default;
    // What lies in the clip box of another tile, in a new file. The folder is relative to the
    // workspace and ends in "/". Throws like Clip().
    JnxTile_t(const JnxTile_t& source, const geo::Box_t& clipBox, const std::wstring& folder);
    explicit JnxTile_t(const OldGroundOverlay_t& old);

    const std::wstring& ImagePath() const;  // the full one
    // What relative paths start from: the workspace that was in use at the first call.
    static const std::wstring& RelativePathRoot();

    const geo::Box_t& TileBox() const { return mTileBox; }    // of the tile as its server has it
    const geo::Box_t& ClipBox() const { return mClipBox; }    // empty when it is wanted whole
    const geo::Box_t& ImageBox() const { return mImageBox; }  // of the picture in the file

    double LayerScale() const { return mLayerScale; }
    std::uint32_t LayerNumber() const { return mLayerNumber; }
    const std::string& Source() const { return mSource; }  // where it is downloaded from

    std::uint16_t ImageWidth() const { return mImageWidth; }
    std::uint16_t ImageHeight() const { return mImageHeight; }
    // The size of the whole JPEG, with its first two bytes. 0 until GetImageInfo() has seen the
    // file.
    std::uint32_t ImageFileSize() const { return mImageFileSize; }
    void GetImageInfo();
    bool HasValidImage() const;  // its file is there and complete

    DownloadState_t DownloadState() const { return mDownloadState; }
    void DownloadState(DownloadState_t state);
    // For when the file holds the whole JPEG: cuts it and drops its first two bytes. The state is
    // Failed when that can't be stored.
    void DownloadComplete();

    // Cuts the file, which must be a whole JPEG, to the clip box. One that is none stays as it is.
    // Throws base::except::OutOfRange_t when the clip box misses the tile, and
    // gdi::BadImageStream_t when the file can't be replaced.
    void Clip();

    // Deletes the file, if it is one of the workspace's own, and forgets what was known of it.
    // Throws base::file::Exception_t.
    void ClearImages();

    void PackStrings();  // gives back spare memory: tiles are many

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    void Recut(const std::wstring& sourcePath);
    void ClipImageOf(geo::Box_t covered);

    std::wstring mImagePath;              // relative to the root
    mutable std::wstring mFullImagePath;  // of a relative tile, empty until it is asked for
    bool mIsRelative = false;
    DownloadState_t mDownloadState = DownloadState_t::Pending;
    std::uint32_t mImageFileSize = 0;
    double mLayerScale = 0;
    std::uint32_t mLayerNumber = 0;
    std::uint16_t mImageWidth = 0;
    std::uint16_t mImageHeight = 0;
    std::string mSource;
    geo::Box_t mTileBox;
    geo::Box_t mClipBox;
    geo::Box_t mImageBox;
    mutable bool mHasValidImage = false;  // false until the file was seen
};

using JnxTiles_t = std::map<JnxTileId_t, JnxTile_t>;

}  // namespace udb
