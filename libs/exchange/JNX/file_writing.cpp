#include <algorithm>
#include <limits>

#include "BIN/stringstream.h"
#include "JNX/file.h"
#include "WIN/encoding.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/own_folders.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"

namespace jnx {

namespace {

std::uint32_t ScaleOf(const udb::JnxTile_t& tile) {
    constexpr double cLargest = std::numeric_limits<std::uint32_t>::max();
    constexpr double cMillimetresPerMetre = 1000;
    const double scale = tile.LayerScale() * cMillimetresPerMetre;
    return scale > 0 ? static_cast<std::uint32_t>(std::min(scale, cLargest)) : 0;
}

// Where a tile of an older version has its picture: a JPEG without its first two bytes, which goes
// on with a marker. A stranger's database could name any file; FF FE begins a text in UTF-16.
std::wstring PictureOf(const udb::JnxTile_t& tile) {
    std::string content;
    const bool isPicture = !plat::fs::ReadFile(base::file::SystemPath(tile.ImagePath()), content) &&
                           content.starts_with('\xFF') && !content.starts_with("\xFF\xFE");
    return isPicture ? tile.ImagePath() : std::wstring();
}

// One of a level's two tables. Its place and length go into the record.
void WriteTileTable(bin::ostream& out, const File_t::LevelTiles_t& tiles, bool ofCompleteTiles,
                    Layer_t& record) {
    record.tileTableOffset = Stored(out.tellp());
    record.tileCount = 0;
    for (const auto& [id, tile] : tiles) {
        if (tile->IsComplete() == ofCompleteTiles) {
            tile->entry.recordPosition = out.tellp();
            tile->entry.Write(out);
            ++record.tileCount;
        }
    }
}

}  // namespace

// The entry covers what is stored of the tile; a download brings the whole of it.
std::uint32_t File_t::AddTile(const udb::JnxTile_t& tile) {
    const geo::Box_t& stored = tile.ImageBox().empty() ? tile.TileBox() : tile.ImageBox();
    const geo::Box_t& whole = tile.TileBox().empty() ? tile.ImageBox() : tile.TileBox();
    const std::wstring picture = PictureOf(tile);
    const TileMetadata_t entry{.box = mHeader.box.Intersect(stored),
                               .width = tile.ImageWidth(),
                               .height = tile.ImageHeight(),
                               .dataSize = Stored(win::FileSize(picture))};
    return AddTile(new Tile_t(picture, entry, tile.LayerNumber(),
                              new TileInfo_t(mNextTileId, tile.DownloadState(), tile.Source(),
                                             whole, tile.ClipBox())),
                   Layer_t(0, ScaleOf(tile), tile.LayerNumber(), ImageryType_t::Default, {}));
}

std::uint32_t File_t::AddTile(const TilePtr_t& tile, const Layer_t& level) {
    base::Assert(tile->levelKey == level.levelKey);
    mSupplement.levelKeys.insert(level.levelKey);
    mSupplement.layers.try_emplace(level.levelKey, level);
    ++mLayers.try_emplace(level.levelKey, level).first->second.tileCount;
    TilesOf(level.levelKey).insert({mNextTileId, tile});
    return mNextTileId++;
}

// The object is then that of the new file.
template <typename Function>
void File_t::WriteNewFile(const std::wstring& path, Function writeContent) {
    CloseFile();
    mIsInStep = false;
    try {
        base::file::Replacement_t replacement(path);
        FileWriter_t writer(replacement.Path(), FileWriter_t::Mode_t::New);
        writeContent(writer);
        writer.Close();
        replacement.Commit();
    } catch (FileWriteException_t& error) {
        error.Path(path);
        throw;
    } catch (const base::file::Exception_t&) {
        throw FileOpenException_t(__FILE__, __LINE__, path);
    }
    mPath = path;
    mIsInStep = true;
}

void File_t::WriteMigration(const std::wstring& path, thr::Progress_t& progress) {
    win::EnsureOwnPath(path);
    WriteNewFile(path, [&](FileWriter_t& writer) {
        WriteHeader(writer);
        for (const TilePtr_t& tile : AllTiles()) {
            tile->entry.dataOffset = 0;
            if (tile->IsComplete() && win::FileExists(tile->imagePath)) {
                tile->entry.dataOffset = Stored(writer.Size());
                writer.AppendFile(tile->imagePath);
                tile->entry.dataSize = Stored(writer.Size()) - tile->entry.dataOffset;
            }
            progress.Increment(1);
        }
        WriteHeader(writer);  // now with the places of the data
        writer.Append(gcEndMarker);
    });
}

void File_t::WriteDemo(const std::wstring& path) {
    thr::Progress_t unwatched;
    WriteMigration(path, unwatched);
}

void File_t::WriteSkeleton(const std::wstring& path) {
    WriteNewFile(path, [&](FileWriter_t& writer) {
        for (const TilePtr_t& tile : AllTiles()) {
            tile->entry.dataOffset = 0;
        }
        WriteHeader(writer);
        writer.Append(gcEndMarker);
    });
}

void File_t::PrepareHeader() {
    mHeader.layerCount = LayerCount();
    mHeader.providerId = 0;
    mHeader.reserved = {};
    mHeader.reservedAreaOffset = 0;
}

void File_t::WriteHeader(FileWriter_t& writer) {
    writer.WriteAt(0, Tables());
}

// Readers pair them with the entries by their order alone. So if any tile has one, all must.
void File_t::ArrangeTileInfos() {
    mSupplement.tileInfos.clear();
    if (std::ranges::none_of(AllTiles(), [](const TilePtr_t& tile) { return !!tile->info; })) {
        return;
    }
    for (const auto& [key, tiles] : mTiles) {
        for (const bool isComplete : {true, false}) {
            for (const auto& [id, tile] : tiles) {
                if (!tile->info) {
                    tile->info = new TileInfo_t(id, DownloadState_t::Complete, {}, {}, {});
                }
                if (tile->IsComplete() == isComplete) {
                    mSupplement.tileInfos.push_back(tile->info);
                }
            }
        }
    }
}

void File_t::WriteTables(bin::ostream& out) {
    mHeader.Write(out);
    for (const auto& [key, level] : mLayers) {
        level.Write(out, mHeader.version);
    }
    mSupplement.Write(out, mHeader.version);
    for (auto& [key, level] : mLayers) {
        WriteTileTable(out, TilesOf(key), true, level);
        WriteTileTable(out, TilesOf(key), false, mSupplement.layers.at(key));
    }
}

// All that stands before the data. The records of the levels come before the tile tables that they
// point to, so a first pass finds out where those lie.
std::vector<char> File_t::Tables() {
    PrepareHeader();
    ArrangeTileInfos();
    mSupplement.layers.insert(mLayers.begin(), mLayers.end());  // older files have none
    bin::stringstream out;
    out.encodingp(win::Utf8Encoding());
    WriteTables(out);
    out.seekp(0);
    WriteTables(out);
    return std::move(out.Buffer());
}

void File_t::MoveDataBehindTables(std::uint64_t firstData, std::uint64_t tablesSize) {
    for (const TilePtr_t& tile : AllTiles()) {
        if (tile->entry.HasData()) {
            tile->entry.dataOffset = Stored(tile->entry.dataOffset - firstData + tablesSize);
        }
    }
    WriteNewFile(mPath, [&](FileWriter_t& writer) {
        WriteHeader(writer);
        writer.AppendFile(mPath, firstData);
    });
}

}  // namespace jnx
