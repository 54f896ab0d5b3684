/*
 * Tells how large an image will be before it is made. The sizes of the single files are gathered
 * in one list, and ImageSize() turns that into the sectors of an image and checks the limit.
 * Trimmed files don't exist yet, so the trimmers estimate them from the tiles; other sizes come
 * from the product directory or from disk. The choices in ImageContent_t decide which files of a
 * map count.
 */
#include "MIC/image_content.h"

#include "BIN/fstream.h"
#include "DSK/error.h"
#include "DSK/used_blocks.h"
#include "FIL/error.h"
#include "GLO/exception.h"
#include "MIC/MDR/trimmer.h"
#include "MIC/TRF/trimmer.h"
#include "MIC/family_files.h"
#include "MIC/product_list.h"
#include "MPL/family/traffic_messaging.h"
#include "MPL/search/map_directory.h"
#include "TDB/product_dir.h"
#include "THR/cancel.h"
#include "UDB/database/database.h"
#include "WIN/files/file_operations.h"

namespace mic {
namespace {

constexpr std::uint64_t cSectorSize = 512;

// The maps of this product have no file of the road network of its own: it is the fifth of five.
constexpr std::uint32_t cUnnamedRoutingProduct = 0x00020001;
constexpr std::size_t cFilesWithUnnamedRouting = 5;

// Matches upper case only, and anywhere in the name.
bool Names(const std::wstring& fileName, const wchar_t* extension) {
    return fileName.find(extension) != fileName.npos;
}

// The functions for building want a reference to something that can cancel. This one object lasts
// as long as the program, so the reference stays valid.
const thr::CancelRequested_t& NobodyCancels() {
    static const thr::CancelRequestedFunctor_t never;
    return never;
}

// The real list has the ids that the maps' files state, and may be longer.
std::uint64_t ProductListEstimate(const udb::Database_t& maps) {
    ProductList_t list(maps);
    for (const udb::Map_t& map : maps.Maps()) {
        // Only the length of the list is wanted, so default ids will do. A map with three extra
        // numbers counts as three tiles, one with none as a single tile.
        list.AddMap(map, TileIds_t(std::max<std::size_t>(1, map.ExtraNumbers().size())));
    }
    for (const auto& [productId, count] : maps.map_counts()) {
        list.AddProduct(productId, false);
    }
    list.AddVolumeAndSeries();
    return list.Bytes().size();
}

// Maps may have been listed by a device, which can name a region that only holds others.
const tdb::LeafRegion_t& LeafRegionOf(const udb::Map_t& map, const tdb::Product_t& product) {
    const tdb::Region_t& region = product.RegionDir()->Region(map.MapId());
    const auto* const leaf = dynamic_cast<const tdb::LeafRegion_t*>(&region);
    if (leaf == nullptr) {
        throw tdb::RegionDir_t::RegionNotFound_t(__FILE__, __LINE__,
                                                 region.Name() + L" is not a single map");
    }
    return *leaf;
}

// Appends the sizes of one region's files to those of earlier regions; `before` marks where its
// own begin.
void GetRegionSizes(const tdb::Product_t& product, const tdb::LeafRegion_t& region,
                    const ImageContent_t& content, FileSizes_t& sizes) {
    const std::size_t before = sizes.size();
    bool namesRouting = false;
    for (const tdb::LeafRegion_t::FileInfo_t& file : region.Files()) {
        // Noted even for a file that is then left out, since it shows that the road network has a
        // name here.
        namesRouting |= Names(file.name, L".NOD");
        if (content.Includes(file.name, product)) {
            sizes.push_back(file.size);
        }
    }
    const bool skipsRouting = product.NoRouting() || content.withoutRouting;
    // Applies only when routing is unwanted and no name gave it away. With exactly five sizes
    // added, the last one is dropped and four remain.
    if (skipsRouting && !namesRouting && product.Id() == cUnnamedRoutingProduct &&
        sizes.size() - before == cFilesWithUnnamedRouting) {
        sizes.pop_back();
    }
}

void GetIndexSize(const tdb::Family_t& family, const TileIds_t& tiles, FileSizes_t& sizes) {
    if (const auto index = OpenIndex(family, NobodyCancels())) {
        sizes.push_back(mdr::Trimmer_t(index->WorkArea()).EstimateSize(tiles));
    }
}

// Passes over the same families as TrafficBuilder_t does, so that estimate and image agree. If the
// file can't be found after all, nothing has been appended yet.
void GetTrafficSize(const tdb::Family_t& family, const TileIds_t& tiles, FileSizes_t& sizes) {
    if (!family.TrfFile() || !win::FileExists(*family.TrfFile())) {
        return;
    }
    try {
        const mpl::TrafficMessaging_t traffic(*family.TrfFile());
        sizes.push_back(trf::Trimmer_t(traffic.WorkArea()).EstimateSize(tiles));
    } catch (const fil::FileNotFound_t&) {  // the image will do without it, too
    }
}

// Of the maps' files, the product list and the draw types.
void GetMapSizes(const udb::Database_t& maps, const ImageContent_t& content, FileSizes_t& sizes) {
    for (const udb::Map_t& map : maps.Maps()) {
        const tdb::Product_t& product = tdb::ProductDir().FindProduct(map.ProductId());
        GetRegionSizes(product, LeafRegionOf(map, product), content, sizes);
    }
    sizes.push_back(ProductListEstimate(maps));
    // The temporary builder lives until the end of the statement, long enough for the list that it
    // lends.
    GetFileSizes(TypeBuilder_t(NobodyCancels(), maps).Files(), sizes);
}

}  // namespace

// Road networks are decided by the first test alone: either the caller or the product can leave
// them out. Of the other files, only elevation can be dropped.
bool ImageContent_t::Includes(const std::wstring& fileName, const tdb::Product_t& product) const {
    if (Names(fileName, L".NOD")) {
        return !withoutRouting && !product.NoRouting();
    }
    return withElevation || !Names(fileName, L".DEM");
}

std::uint64_t GetSizeEstimate(const udb::Database_t& maps, const ImageContent_t& content) {
    FileSizes_t sizes;
    // Families without tiles for the chosen maps don't appear here, and so add neither an index
    // nor a traffic file.
    for (const auto& [familyId, tiles] : FamilyMaps_t(maps, NobodyCancels())) {
        const tdb::Family_t& family = InstalledFamily(familyId);
        GetIndexSize(family, tiles, sizes);
        GetTrafficSize(family, tiles, sizes);
    }
    GetMapSizes(maps, content, sizes);
    return ImageSize(sizes);
}

std::uint64_t GetMapsSize(const udb::Database_t& maps, const ImageContent_t& content) {
    FileSizes_t sizes;
    GetMapSizes(maps, content, sizes);
    return ImageSize(sizes);
}

// The multiplication is done in 64 bits, so that a size above the limit is seen and doesn't wrap
// around. 8,388,607 sectors make 4,294,966,784 bytes and pass; one more makes 4,294,967,296 and
// throws. Results are multiples of 512, so none can equal the limit itself.
std::uint64_t ImageSize(const FileSizes_t& files) {
    const std::uint64_t size = dsk::UsedBlocks_t(files).Sectors() * cSectorSize;
    if (size > gcLargestImage) {
        throw dsk::ExceededMaxDiskSize_t(__FILE__, __LINE__);
    }
    return size;
}

void GetFileSizes(const std::vector<std::wstring>& paths, FileSizes_t& sizes) {
    for (const std::wstring& path : paths) {
        if (win::FileExists(path)) {
            sizes.push_back(win::FileSize(path));
        }
    }
}

}  // namespace mic
