#include <algorithm>

#include "JNX/file.h"
#include "base/files/file_error.h"

namespace jnx {

namespace {

constexpr std::uint64_t cReservedAreaSize = 788;

// The reserved area may lie anywhere. Right behind the layer table it has to be passed over.
void SkipReservedArea(FileReader_t& reader, std::uint64_t offset) {
    bin::ifstream& in = reader.Stream();
    reader.Require(offset == 0 || offset + cReservedAreaSize <= in.size());
    if (static_cast<std::int64_t>(offset) == in.tellg()) {
        in.seekg(offset + cReservedAreaSize);
    }
}

void RequireEndMarker(FileReader_t& reader) {
    bin::ifstream& in = reader.Stream();
    std::string marker(gcEndMarker.size(), '\0');
    in.seekg(in.size() - marker.size()).BinInput(marker.data(), marker.size());
    reader.Require(marker == gcEndMarker, L"Missing End of File");
}

}  // namespace

File_t::File_t(std::uint32_t reservedWord, std::uint32_t version,
               const udb::JnxOverlayData_t& overlay)
    : mHeader(version), mSupplement(overlay) {
    mHeader.reservedWord = reservedWord;
    mHeader.box = overlay.BoundingBox();
}

std::vector<TilePtr_t> File_t::AllTiles() const {
    std::vector<TilePtr_t> all;
    for (const auto& [key, tiles] : mTiles) {
        for (const auto& [id, tile] : tiles) {
            all.push_back(tile);
        }
    }
    return all;
}

TilePtr_t File_t::GetTile(std::uint32_t id) const {
    for (const auto& [key, tiles] : mTiles) {
        if (const auto found = tiles.find(id); found != tiles.end()) {
            return found->second;
        }
    }
    return {};
}

// Download information belongs to the entries in the order of both, as far as it goes.
void File_t::Read(const std::wstring& path) {
    FileReader_t reader(path);
    ReadStructure(reader, true);
    mTiles.clear();
    mNextTileId = Stored(mSupplement.tileInfos.size());
    std::uint64_t roomForEntries = reader.Stream().size() / TileMetadata_t::gcStoredSize;
    auto nextInfo = mSupplement.tileInfos.begin();
    for (const auto& [key, level] : mLayers) {
        reader.Require(EntryCount(level) <= roomForEntries);  // many levels could name one table
        roomForEntries -= EntryCount(level);
        LevelTiles_t& tiles = TilesOf(key);
        for (const TileMetadata_t& entry : ReadEntries(reader, level)) {
            const auto info = nextInfo != mSupplement.tileInfos.end() ? *nextInfo++ : nullptr;
            tiles.insert({info ? info->tileId : mNextTileId++, new Tile_t({}, entry, key, info)});
        }
    }
    mIsInStep = true;
}

bool File_t::TryRead(const std::wstring& path) {
    try {
        Read(path);
        return true;
    } catch (const FileException_t&) {
        return false;
    } catch (const base::except::OutOfRange_t&) {
        return false;
    }
}

void File_t::ReadHeader(const std::wstring& path, bool withTileInfo) {
    FileReader_t reader(path);
    ReadStructure(reader, withTileInfo);
}

void File_t::ReadLayer(const std::wstring& path, std::uint32_t levelKey) {
    FileReader_t reader(path);
    ReadStructure(reader, false);
    mTiles.clear();
    mNextTileId = 0;
    for (const auto& [key, level] : mLayers) {
        if (key != levelKey) {
            mNextTileId += EntryCount(level);
            continue;
        }
        LevelTiles_t& tiles = TilesOf(key);
        for (const TileMetadata_t& entry : ReadEntries(reader, level)) {
            tiles.insert({mNextTileId++, new Tile_t({}, entry, key, nullptr)});
        }
    }
}

void File_t::ReadImageData(const Tile_t& tile, std::vector<char>& jpeg) {
    if (!tile.entry.HasData()) {
        return;
    }
    const std::uint64_t offset = tile.entry.dataOffset;
    const std::uint64_t size = tile.entry.dataSize;
    try {
        if (!mDataReader) {
            mDataReader = std::make_unique<fil::File_t>(mPath);
        }
        if (offset + size <= mDataReader->Size()) {
            jpeg.resize(gcStartOfImage.size() + size);
            char* const data = std::ranges::copy(gcStartOfImage, jpeg.data()).out;
            if (mDataReader->ReadAt(offset, data, size) == size) {
                return;
            }
        }
    } catch (const base::file::Exception_t&) {
        mDataReader.reset();
    }
    throw InvalidFileException_t(__FILE__, __LINE__, mPath);
}

void File_t::ReadTileImage(Tile_t& tile) {
    if (!tile.entry.HasData()) {
        return;
    }
    ReadImageData(tile, mImageBuffer);
    try {
        tile.image = gdi::LoadJpgImage(std::span<const char>(mImageBuffer));
    } catch (const gdi::Exception_t&) {
        throw InvalidFileException_t(__FILE__, __LINE__, mPath);
    }
}

void File_t::CloseFile() {
    mWriter.reset();
    mDataReader.reset();
}

void File_t::ReadStructure(FileReader_t& reader, bool withTileInfo) {
    CloseFile();
    mPath = reader.Path();
    mIsInStep = false;
    mHeader = Header_t(gcNewestVersion);
    mHeader.Read(reader);
    if (mHeader.version > gcNewestVersion) {
        throw FutureFileException_t(__FILE__, __LINE__, mPath);
    }
    const std::vector<Layer_t> levels = ReadLayers(reader, mHeader.layerCount);
    SkipReservedArea(reader, mHeader.reservedAreaOffset);
    mSupplement.Read(reader, withTileInfo);
    reader.Require(mSupplement.providerLayers.size() == levels.size());
    mLayers = mSupplement.ByLevelKey(levels);
    if (mHeader.version >= gcFirstVersionWithEndMarker) {
        RequireEndMarker(reader);
    }
}

// Those of tiles that are not complete follow the others directly.
std::uint64_t File_t::EntryCount(const Layer_t& level) const {
    const auto further = mSupplement.layers.find(level.levelKey);
    return std::uint64_t{level.tileCount} +
           (further != mSupplement.layers.end() ? further->second.tileCount : 0);
}

std::vector<TileMetadata_t> File_t::ReadEntries(FileReader_t& reader, const Layer_t& level) const {
    bin::ifstream& in = reader.Stream();
    const std::uint64_t count = EntryCount(level);
    reader.Require(count == 0 || level.tileTableOffset >= Header_t::gcLeastStoredSize);
    reader.Require(level.tileTableOffset + count * TileMetadata_t::gcStoredSize <= in.size());
    in.seekg(level.tileTableOffset);
    std::vector<TileMetadata_t> entries(count);
    for (TileMetadata_t& entry : entries) {
        entry.Read(reader);
    }
    return entries;
}

File_t::LevelTiles_t& File_t::TilesOf(std::uint32_t levelKey) {
    return mTiles.try_emplace(levelKey, TileBoundingBoxFunctor_t()).first->second;
}

}  // namespace jnx
