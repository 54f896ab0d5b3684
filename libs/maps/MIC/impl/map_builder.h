#pragma once

#include <map>
#include <string>
#include <vector>

#include "DSK/disk.h"
#include "MIC/family_files.h"
#include "MIC/map_image.h"
#include "MIC/product_list.h"
#include "MPL/sources/maps_database.h"

namespace mic::impl {

// Of all families, as the builders give them.
struct FamilyFiles_t {
    const std::vector<std::wstring>&indexes, &traffic;
    const TypeBuilder_t& types;
};

// Fills an empty disk image with one partition that holds the chosen maps and all that belongs to
// them. Whoever uses it commits the disk.
class MapBuilder_t {
public:
    MapBuilder_t(dsk::Disk_t& disk, const thr::CancelRequested_t& cancelled,
                 tui::MessageBoxIntf_t& messageBox, const udb::Database_t& maps,
                 thr::Progress_t& progress, const ImageOptions_t& options)
        : mDisk(disk),
          mCancelled(cancelled),
          mMessageBox(messageBox),
          mMaps(maps),
          mProgress(progress),
          mOptions(options) {}

    void Build(const FamilyFiles_t& families);

private:
    struct ChosenMap_t {
        const udb::Map_t* map;
        TileIds_t tiles;
    };

    template <typename Action>
    void WithMap(const udb::Map_t& map, Action action) const;
    mpl::Names_t FilesOf(const udb::Map_t& map, const mpl::MapsDatabase_t& files) const;
    void FindTiles(const udb::Map_t& map);
    void CopyMap(const udb::Map_t& map, const dsk::Directory_t& directory) const;
    void FillProductList(ProductList_t& list) const;
    FileSizes_t SizesOfFiles(const FamilyFiles_t& families, const ProductList_t& list) const;
    dsk::Partition_t& MakePartition(const FileSizes_t& sizes) const;

    dsk::Disk_t& mDisk;
    const thr::CancelRequested_t& mCancelled;
    tui::MessageBoxIntf_t& mMessageBox;
    const udb::Database_t& mMaps;
    thr::Progress_t& mProgress;
    const ImageOptions_t& mOptions;
    // By the name of its first tile and a dot, as the image's directory orders them. Of two maps
    // that begin with one tile, the first counts.
    std::map<std::wstring, ChosenMap_t> mChosen;
    std::map<std::wstring, TileId_t> mTilesByName;
    // Of the files that maps really have. A product may be out of step with its own list of them.
    std::map<std::wstring, std::uint64_t> mSizesByName;
};

}  // namespace mic::impl
