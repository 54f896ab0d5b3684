#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "GDI/images/image.h"
#include "GEO/spatial_map.h"
#include "JNX/records.h"
#include "THR/progress.h"
#include "UDB/overlays/jnx_tile.h"

namespace jnx {

// One picture of a JNX file. It may outlive the file object that it came from.
struct Tile_t : glo::RefCounter_t {
    Tile_t(const std::wstring& imagePath, const TileMetadata_t& entry, std::uint32_t levelKey,
           glo::SmartPtr_t<TileInfo_t> info)
        : imagePath(imagePath), entry(entry), levelKey(levelKey), info(std::move(info)) {}

    const geo::Box_t& MapBox() const { return entry.box; }
    bool IsIn(DownloadState_t state) const { return info && info->state == state; }
    bool IsComplete() const { return !info || IsIn(DownloadState_t::Complete); }

    std::wstring imagePath;  // its file of its own; empty when it was read from a JNX file
    TileMetadata_t entry;
    std::uint32_t levelKey;
    glo::SmartPtr_t<TileInfo_t> info;              // null in a file that was not downloaded
    glo::AutoPtr<gdi::CoreGraphicsImage_t> image;  // null until File_t::ReadTileImage
};

using TilePtr_t = glo::SmartPtr_t<Tile_t>;

struct TileBoundingBoxFunctor_t {
    geo::BoundingBox_t operator()(const TilePtr_t& tile) const {
        return udb::FilingBox(tile->MapBox());
    }
};

// The tables of a JNX file, in memory. The tiles' pictures stay in the file.
//
// Reading throws FileOpenException_t or InvalidFileException_t, and base::except::OutOfRange_t for
// download information that lies beyond a pole; the object is then of no use.
// Writing throws FileOpenException_t or FileWriteException_t, and base::except::OutOfRange_t for a
// tile outside the file's box or a file of 4 GB. One thread uses it and its tiles at a time.
class File_t : public glo::RefCounter_t {
public:
    using LevelTiles_t = geo::SpatialMap_t<std::uint32_t, TilePtr_t, TileBoundingBoxFunctor_t>;
    using Tiles_t = std::map<std::uint32_t, LevelTiles_t>;  // by level key, then by tile id

    File_t() = default;
    File_t(std::uint32_t reservedWord, std::uint32_t version, const udb::JnxOverlayData_t& overlay);

    const Header_t& Header() const { return mHeader; }
    const SupplementalInfo_t& SupplementalInfo() const { return mSupplement; }
    const Layers_t& Layers() const { return mLayers; }
    std::uint32_t LayerCount() const { return Stored(mLayers.size()); }
    const Tiles_t& Tiles() const { return mTiles; }
    std::vector<TilePtr_t> AllTiles() const;    // by level and id
    TilePtr_t GetTile(std::uint32_t id) const;  // null when there is none

    // ----- Reading (file_reading.cpp).

    void Read(const std::wstring& path);
    bool TryRead(const std::wstring& path);  // false in place of those errors
    // Reads the file without the tile tables. The tiles in memory stay as they are.
    void ReadHeader(const std::wstring& path, bool withTileInfo);
    // Reads the tiles of one level, without their download information. Ids count through the file.
    void ReadLayer(const std::wstring& path, std::uint32_t levelKey);

    // Does nothing for a tile without data, and keeps the file open until CloseFile.
    void ReadImageData(const Tile_t& tile, std::vector<char>& jpeg);
    void ReadTileImage(Tile_t& tile);
    void CloseFile();

    // ----- Making a new file (file_writing.cpp). Tiles get the ids 0, 1, 2 and so on.

    std::uint32_t AddTile(const udb::JnxTile_t& tile);
    std::uint32_t AddTile(const TilePtr_t& tile, const Layer_t& level);  // the level, if it is new

    // Writes beside the path and renames. The files of complete tiles are copied; one that is
    // missing leaves its tile without data. A folder of the user's must exist.
    void WriteMigration(const std::wstring& path, thr::Progress_t& progress);
    void WriteDemo(const std::wstring& path);
    void WriteSkeleton(const std::wstring& path);  // no data; any folder must exist

    // A step of writing a new file. The provider id and the reserved area are lost.
    void PrepareHeader();
    void WriteHeader(FileWriter_t& writer);  // with all tables

    // ----- Filling the file that was last read or written (downloads.cpp). It stays open until
    // AllDownloadsCompleted or CloseFile, and is readable after every call. An id that it does not
    // have does nothing.

    // Does nothing for a tile without download information.
    void DownloadStarted(std::uint32_t id) { ChangeState(id, DownloadState_t::Started); }
    void DownloadCancelled(std::uint32_t id) { ChangeState(id, DownloadState_t::Cancelled); }
    void DownloadFailed(std::uint32_t id) { ChangeState(id, DownloadState_t::Failed); }
    // Appends the image, cut to the tile's clip box. One that is no use marks the tile as failed.
    // Throws fil::FilePermissionError_t when one that needs no cutting can't be opened.
    void DownloadCompleted(std::uint32_t id, const std::wstring& imagePath);
    bool QueueFailedDownloads();  // makes them pending again; false when there were none

    bool HasFailedDownloads() const;
    bool HasIncompleteDownloads() const;

    // Rewrites the tables, so that devices see the complete tiles and no others.
    void HideFailedDownloads();
    void AllDownloadsCompleted();  // and closes the file

    void DrawOrder(int order);  // stored from version 4 on

private:
    void ReadStructure(FileReader_t& reader, bool withTileInfo);
    std::uint64_t EntryCount(const Layer_t& level) const;
    std::vector<TileMetadata_t> ReadEntries(FileReader_t& reader, const Layer_t& level) const;
    LevelTiles_t& TilesOf(std::uint32_t levelKey);

    void ArrangeTileInfos();
    void WriteTables(bin::ostream& out);
    std::vector<char> Tables();
    template <typename Function>
    void WriteNewFile(const std::wstring& path, Function writeContent);

    void BeginUpdate();
    std::uint64_t EndOfData() const;
    void ChangeState(std::uint32_t id, DownloadState_t state);
    void WriteState(TileInfo_t& info, DownloadState_t state);
    void AppendData(std::span<const char> data);
    void MoveDataBehindTables(std::uint64_t firstData, std::uint64_t tablesSize);

    Header_t mHeader{gcNewestVersion};
    SupplementalInfo_t mSupplement;
    Layers_t mLayers;
    Tiles_t mTiles;
    std::uint32_t mNextTileId = 0;

    std::wstring mPath;
    bool mIsInStep = false;  // it holds all tables of that file, and knows where they lie
    std::unique_ptr<FileWriter_t> mWriter;
    std::unique_ptr<fil::File_t> mDataReader;
    std::vector<char> mImageBuffer;
};

}  // namespace jnx
