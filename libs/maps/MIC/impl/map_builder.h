#pragma once

#include <map>
#include <string>
#include <vector>

#include "DSK/disk.h"
#include "MIC/family_files.h"
#include "MIC/impl/image_plan.h"
#include "MIC/map_image.h"
#include "MIC/product_list.h"
#include "MPL/sources/maps_database.h"

namespace mic::impl {

// Of all families, as the builders give them.
struct FamilyFiles_t {
    const std::vector<std::wstring>&indexes, &traffic;
    const TypeBuilder_t& types;
};

// Puts the chosen maps and all that belongs to them into the one partition of an image.
class MapBuilder_t {
public:
    MapBuilder_t(const thr::CancelRequested_t& cancelled, tui::MessageBoxIntf_t& messageBox,
                 const udb::Database_t& maps, thr::Progress_t& progress,
                 const ImageOptions_t& options, const FamilyFiles_t& families)
        : mCancelled(cancelled),
          mMessageBox(messageBox),
          mMaps(maps),
          mProgress(progress),
          mOptions(options),
          mFamilies(families),
          mList(maps) {}

    // Looks into all maps, and tells the sizes of the files that the image will hold.
    FileSizes_t Measure();
    // Comes after Measure(). Whoever calls it commits the disk.
    void Fill(dsk::Disk_t& disk, const ImagePlan_t& plan);

private:
    struct ChosenMap_t {
        const udb::Map_t* map;
        TileIds_t tiles;
    };
    struct Tile_t {
        TileId_t id;
        const udb::Map_t* map;
        std::uint64_t size;  // of all its files
    };

    template <typename Action>
    void WithMap(const udb::Map_t& map, Action action) const;
    mpl::Names_t FilesOf(const udb::Map_t& map, const mpl::MapsDatabase_t& files) const;
    void FindTiles(const udb::Map_t& map);
    void AddTile(const std::wstring& name, const Tile_t& tile);
    void CopyMap(const udb::Map_t& map, const dsk::Directory_t& directory) const;
    void FillProductList();

    const thr::CancelRequested_t& mCancelled;
    tui::MessageBoxIntf_t& mMessageBox;
    const udb::Database_t& mMaps;
    thr::Progress_t& mProgress;
    const ImageOptions_t& mOptions;
    const FamilyFiles_t mFamilies;
    ProductList_t mList;
    // By the name of its first tile and a dot, as the image's directory orders them. Of two maps
    // that begin with one tile, the first counts.
    std::map<std::wstring, ChosenMap_t> mChosen;
    std::map<std::wstring, Tile_t> mTilesByName;
    // Of the files that maps really have. A product may be out of step with its own list of them.
    std::map<std::wstring, std::uint64_t> mSizesByName;
};

}  // namespace mic::impl
