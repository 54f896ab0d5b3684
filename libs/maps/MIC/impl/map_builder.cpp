#include "MIC/impl/map_builder.h"

#include <algorithm>
#include <ranges>

#include "FIL/error.h"
#include "GLO/text.h"
#include "MIC/impl/messages.h"
#include "MPL/exception.h"
#include "MPL/family/map_index.h"
#include "MPL/map/map.h"
#include "MPL/sources/data_factory.h"
#include "TDB/product_dir.h"
#include "THR/progress.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "base/files/path.h"

namespace mic::impl {
namespace {

// Two tiles want the same place in the image, or one can't be stored there.
class UnfitTile_t : public glo::Exception_t {
public:
    using Exception_t::Exception_t;
};

// Names in an image are in capitals and have no blanks.
std::wstring ImageNameOf(const std::wstring& path) {
    std::wstring name = glo::toupperstr(base::file::PathComponents_t(path).BaseExtension());
    std::ranges::replace(name, L' ', L'_');
    return name;
}

void CopyFile(const std::wstring& path, const std::wstring& name,
              const dsk::Directory_t& directory) {
    dsk::File_t file(name, directory, dsk::File_t::WriteMode);
    dsk::CopyDskFile(path, file);
    file.Truncate();
    file.Close();
}

void CopyFiles(const std::vector<std::wstring>& paths, const dsk::Directory_t& directory) {
    for (const std::wstring& path : paths) {
        CopyFile(path, ImageNameOf(path), directory);
    }
}

// Products name their draw types freely. Those whose name is too long for an image, or is that of
// another family's, are called by the number of their family.
void CopyTypes(const TypeBuilder_t& types, const dsk::Directory_t& directory) {
    std::set<std::wstring> taken;
    for (std::size_t i = 0; i < types.Files().size(); ++i) {
        const std::wstring& path = types.Files()[i];
        const std::wstring name = ImageNameOf(path);
        try {
            CopyFile(path, taken.insert(name).second ? name : types.NumberNames()[i], directory);
        } catch (const fil::BadFileName_t&) {
            CopyFile(path, types.NumberNames()[i], directory);
        }
    }
}

// By the names of the tiles. Their road networks and heights count, even if they stay out of
// images.
std::map<std::wstring, std::uint64_t> SizesOfTiles(const mpl::MapsDatabase_t& files) {
    std::map<std::wstring, std::uint64_t> sizes;
    for (const std::wstring& name : files.FindAllFiles()) {
        sizes[base::file::PathComponents_t(name).base] += files.OpenFile(name)->Size();
    }
    return sizes;
}

// Whether these are all tiles of the product's family that belong to a region, in the order of the
// map index.
bool IsWholeFamily(std::uint32_t productId, const std::set<TileId_t>& tiles) {
    const auto index = mpl::MapIndex(tdb::FamilyIdOf(productId));
    auto next = tiles.begin();
    for (const auto& [tileId, place] : *index) {
        if (place.regionId == 0) {
            continue;
        }
        if (next == tiles.end() || *next != TileId_t{tileId}) {
            return false;
        }
        ++next;
    }
    return index->IsOpen();
}

}  // namespace

FileSizes_t MapBuilder_t::Measure() {
    constexpr std::uint32_t cFurtherSteps = 4;  // partition, product list, indexes, traffic
    mProgress.Total(static_cast<std::uint32_t>(mMaps.Maps().size()) + cFurtherSteps);
    for (const udb::Map_t& map : mMaps.Maps()) {
        FindTiles(map);
    }
    FillProductList();
    FileSizes_t sizes;
    GetFileSizes(mFamilies.indexes, sizes);
    GetFileSizes(mFamilies.traffic, sizes);
    GetFileSizes(mFamilies.types.Files(), sizes);
    std::ranges::copy(mSizesByName | std::views::values, std::back_inserter(sizes));
    sizes.push_back(mList.Bytes().size());
    return sizes;
}

void MapBuilder_t::Fill(dsk::Disk_t& disk, const ImagePlan_t& plan) {
    dsk::Partition_t& partition =
        disk.CreatePartition(mMaps.Volume().Label(), plan.partition, true);
    partition.Format(plan.rootDirectoryBlocks);
    const dsk::Directory_t root = partition.RootDirectory();
    const dsk::SuspendedFlush_t suspended(root);
    mProgress.Increment(1);

    for (const udb::Map_t& map : mMaps.Maps()) {
        CopyMap(map, root);
        mProgress.Increment(1);
    }
    dsk::File_t file(gcProductListName, root, dsk::File_t::WriteMode);
    file.Write(mList.Bytes().data(), mList.Bytes().size());
    file.Close();
    mProgress.Increment(1);
    CopyFiles(mFamilies.indexes, root);
    mProgress.Increment(1);
    CopyFiles(mFamilies.traffic, root);
    mProgress.Increment(1);
    CopyTypes(mFamilies.types, root);
}

// Does something with the files of a map. When these are unfit, the user learns which product it
// is.
template <typename Action>
void MapBuilder_t::WithMap(const udb::Map_t& map, Action action) const {
    ThrowIfCancelled(mCancelled);
    try {
        action(mpl::MapsDataFactory().OpenMapsDatabase(
            map.ProductId(), mpl::ContentCategory_t::Maps, map.MapId(), std::wstring()));
        return;
    } catch (const fil::FileNotFound_t&) {
    } catch (const mpl::Exception_t&) {
    } catch (const UnfitTile_t&) {
    }
    ShowAndExit(mMessageBox, Text("IDS_DXH_98", map.ProductName()));
}

// Those that go into the image.
mpl::Names_t MapBuilder_t::FilesOf(const udb::Map_t& map, const mpl::MapsDatabase_t& files) const {
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(map.ProductId());
    mpl::Names_t names = files.FindAllFiles();
    std::erase_if(names, [&](const std::wstring& name) {
        return !mOptions.Includes(name, product) || name.find(L"desktop.ini") != name.npos;
    });
    return names;
}

void MapBuilder_t::FindTiles(const udb::Map_t& map) {
    WithMap(map, [&](const mpl::MapsDatabase_t& files) {
        for (const std::wstring& name : FilesOf(map, files)) {
            std::uint64_t& size = mSizesByName[name];
            size = std::max(size, files.OpenFile(name)->Size());
        }
        ChosenMap_t chosen{&map, {}};
        const mpl::Names_t names = files.FindAllMaps();
        auto sizes = SizesOfTiles(files);
        for (const std::wstring& name : names) {
            const TileId_t tile{mpl::Map_t(map.ProductId(), files, name, std::wstring()).Id()};
            AddTile(name, {tile, &map, sizes[name]});
            chosen.tiles.push_back(tile);
        }
        mChosen.try_emplace(names.front() + L".", chosen);
    });
}

// Families may share tiles. But two editions of a map can have the same names and even the same
// ids, and only their sizes tell that one would replace the other.
void MapBuilder_t::AddTile(const std::wstring& name, const Tile_t& tile) {
    const Tile_t& known = mTilesByName.try_emplace(name, tile).first->second;
    const bool areOfOneFamily =
        tdb::FamilyIdOf(known.map->ProductId()) == tdb::FamilyIdOf(tile.map->ProductId());
    if (!areOfOneFamily && (known.id != tile.id || known.size != tile.size)) {
        ShowAndExit(mMessageBox, Text("IDS_DXH_NOT_TOGETHER", known.map->ProductName(),
                                      tile.map->ProductName()));
    }
    if (known.id != tile.id) {
        throw UnfitTile_t(__FILE__, __LINE__, L"Two tiles are named " + name);
    }
}

void MapBuilder_t::CopyMap(const udb::Map_t& map, const dsk::Directory_t& directory) const {
    WithMap(map, [&](const mpl::MapsDatabase_t& files) {
        for (const std::wstring& name : FilesOf(map, files)) {
            try {
                files.CopyFile(name, directory);
            } catch (const fil::BadFileName_t&) {  // other files than those of tiles may be missing
                if (mTilesByName.contains(base::file::PathComponents_t(name).base)) {
                    throw UnfitTile_t(__FILE__, __LINE__, L"An image can't hold " + name);
                }
            }
        }
    });
}

void MapBuilder_t::FillProductList() {
    std::map<std::uint32_t, std::set<TileId_t>> tilesOfProducts;
    for (const auto& [firstTile, chosen] : mChosen) {
        mList.AddMap(*chosen.map, chosen.tiles);
        tilesOfProducts[chosen.map->ProductId()].insert(chosen.tiles.begin(), chosen.tiles.end());
    }
    for (const auto& [productId, tiles] : tilesOfProducts) {
        mList.AddProduct(productId, IsWholeFamily(productId, tiles));
    }
    mList.AddVolumeAndSeries();
}

}  // namespace mic::impl
