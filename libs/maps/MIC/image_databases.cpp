/*
 * Divides maps among images and the images among memories. Maps are grouped by product, large
 * groups are cut by count, what still fits no image is halved, and then the memories are filled in
 * order, cutting the next image where that pays. Copies of a MapImgDatabase_t share one database
 * and observe it, so moving a map makes the size stale in all of them, and it is estimated again
 * only when asked for. The running total is kept in step with each cut.
 */
#include "MIC/image_databases.h"

#include <map>

#include "MIC/size_cache.h"
#include "TDB/product/product.h"
#include "WIN/debug_server.h"

namespace mic {
namespace {

// Moves the first maps of one image to another, until that has so many.
void MoveFirstMaps(const MapImgDatabase_t& from, std::size_t count, const MapImgDatabase_t& to) {
    // The count is what the target shall have in the end, not how many to move. The source must
    // hold enough maps, as the first one is taken without a check. It is copied because erasing it
    // would leave a reference dangling.
    while (to.MapCount() < count) {
        const udb::Map_t map = *from.Database()->Maps().begin();
        from.Database()->map_erase(map);
        to.Database()->map_insert(map);
    }
}

// The first map of a product creates an empty database for it. The images come out in the order of
// product ids and share the databases of the groups, which thus outlive the local map.
MapImgDatabases_t GroupByProduct(const udb::Database_t& maps) {
    std::map<std::uint32_t, MapImgDatabase_t> groups;
    for (const udb::Map_t& map : maps.Maps()) {
        groups[map.ProductId()].Database()->map_insert(map);
    }
    MapImgDatabases_t images;
    for (const auto& [productId, image] : groups) {
        images.push_back(image);
    }
    return images;
}

// Large groups become several of about the same size.
MapImgDatabases_t WithoutLargeGroups(const MapImgDatabases_t& groups) {
    constexpr std::size_t cMostMaps = 1500;
    MapImgDatabases_t images;
    for (const MapImgDatabase_t& group : groups) {
        if (group.MapCount() > cMostMaps) {
            // 4,000 maps give 2 cuts and parts of 4,000 / 3 = 1,333. Two new images get 1,333
            // each, and the 1,334 that remain stay in the group, which is added last.
            const std::size_t cuts = group.MapCount() / cMostMaps;
            const std::size_t part = group.MapCount() / (cuts + 1);
            for (std::size_t i = 0; i < cuts; ++i) {
                MoveFirstMaps(group, part, images.emplace_back());
            }
        }
        images.push_back(group);
    }
    return images;
}

// Works on the caller's list and total. HalveWhatFitsNoImage() has to run first: it adds up the
// total that FillMemories() then corrects.
class Splitter_t {
public:
    Splitter_t(MapImgDatabases_t& images, std::uint64_t& total) : mImages(images), mTotal(total) {}

    // False when a single map fits no image. New images come last, and are looked at in their turn.
    bool HalveWhatFitsNoImage() {
        // The index moves on only when an image fits. After a cut the same place is looked at
        // again, so a half that is still too large is cut once more, and a size enters the total
        // just once.
        for (std::size_t i = 0; i < mImages.size();) {
            if (mImages[i].MapImgSize() < gcFitsNoImage) {
                mTotal += mImages[i++].MapImgSize();
                continue;
            }
            const std::size_t count = mImages[i].MapCount();
            if (count <= 1) {
                return false;
            }
            const MapImgDatabase_t half;
            // Rounds up: of 5 maps, 3 move to the new image and 2 stay.
            MoveFirstMaps(mImages[i], (count + 1) / 2, half);
            mImages.push_back(half);
        }
        return true;
    }

    void FillMemories(const MemorySizes_t& memories) {
        for (unsigned int i = 0; i < memories.size() && mNext < mImages.size(); ++i) {
            std::uint64_t room = memories[i];
            // Each turn either assigns the next image or cuts it. After a cut the next turn tries
            // the new part, which is cut again if it still turns out too large. The loop ends when
            // neither works.
            while (room > 0 && mNext < mImages.size() && (Assign(i, room) || CutToFit(room))) {
            }
            // Room left over counts only if images are still waiting and another memory follows.
            if (mNext < mImages.size() && i + 1 < memories.size()) {
                mTotal += room;
            }
        }
    }

private:
    // An image that would leave no room does not fit.
    bool Assign(unsigned int memory, std::uint64_t& room) {
        // With 500 bytes of room, an image of 500 is refused and one of 499 is taken, leaving 1.
        MapImgDatabase_t& image = mImages[mNext];
        if (image.MapImgSize() >= room) {
            return false;
        }
        image.targetIdx = memory;
        room -= image.MapImgSize();
        ++mNext;
        return true;
    }

    // Takes as many maps from the next image as should fit, with a little reserve, and puts them in
    // front of it. False when that is not worth it.
    bool CutToFit(std::uint64_t room) {
        constexpr double cLeastShare = 0.2, cReserve = 0.05;
        // A copy, since inserting into the list moves its elements. It shares the database, so the
        // image in the list loses the same maps.
        const MapImgDatabase_t image = mImages[mNext];
        // Assign() has just refused this image, so its size is at least the room: the divisor is
        // not zero and the share is at most 1. Room for 500 of 1,000 bytes is a share of 0.5; less
        // the reserve, 0.45 of 50 maps is 22.5, so 22 maps move. At least one map always stays
        // behind.
        const double share = static_cast<double>(room) / static_cast<double>(image.MapImgSize());
        if (share <= cLeastShare) {
            return false;
        }
        const auto count =
            static_cast<std::size_t>(static_cast<double>(image.MapCount()) * (share - cReserve));
        // Happens with few maps; a single one always gives 0. An empty part would otherwise be put
        // into the list.
        if (count == 0) {
            return false;
        }
        // The old size must be taken off before maps move, since moving them makes it stale. Both
        // new sizes are then added, as two images need not add up to the size of the one.
        mTotal -= image.MapImgSize();
        const MapImgDatabase_t part;
        MoveFirstMaps(image, count, part);
        mTotal += part.MapImgSize() + image.MapImgSize();
        // The part takes the place at mNext and the rest moves one behind it, so the part is the
        // next to be assigned.
        mImages.insert(mImages.begin() + static_cast<std::ptrdiff_t>(mNext), part);
        return true;
    }

    MapImgDatabases_t& mImages;
    std::uint64_t& mTotal;
    std::size_t mNext = 0;  // the first image without a memory
};

bool SplitDatabaseImpl(const udb::Database_t& maps, const MemorySizes_t& memories,
                       MapImgDatabases_t& images, std::uint64_t& total) {
    total = 0;
    images = WithoutLargeGroups(GroupByProduct(maps));
    // Only measuring and filling are covered; an exception while grouping goes to the caller.
    try {
        Splitter_t splitter(images, total);
        if (!splitter.HalveWhatFitsNoImage()) {
            return false;
        }
        splitter.FillMemories(memories);
        return true;
    } catch (const base::except::Exception_t&) {  // has written itself to the log
        return false;
    }
}

// A parent id of 0 means that the region lies in no other, and the name of its parent stays empty.
void AddMap(const tdb::Product_t& product, const tdb::LeafRegion_t& region, udb::Database_t& maps) {
    const std::wstring parent = region.ParentId() == 0
                                    ? std::wstring()
                                    : product.RegionDir()->Region(region.ParentId()).Name();
    maps.map_insert({region.Id(), region.Name(), product.Id(), product.Name(), parent});
}

}  // namespace

MapImgDatabase_t::MapImgDatabase_t() : mMaps(new udb::Database_t) {
    Watch();
}

// A null database is logged but accepted. The size stays marked as stale then, which does no harm
// because MapImgSize() tests the pointer too.
MapImgDatabase_t::MapImgDatabase_t(const glo::SmartPtr_t<udb::Database_t>& maps)
    : mMaps(maps), mIsSizeStale(true) {
    if (!maps) {
        win::DebugServer().PrintLine("MapImgDatabase_t created with NULL map database pointer.");
    }
    Watch();
}

MapImgDatabase_t::MapImgDatabase_t(const MapImgDatabase_t& other)
    : StdObserver_t(other),
      targetIdx(other.targetIdx),
      mMaps(other.mMaps),
      mIsSizeStale(other.mIsSizeStale),
      mSize(other.mSize) {
    // Each copy has to attach itself, or it would miss changes made through another one.
    Watch();
}

MapImgDatabase_t& MapImgDatabase_t::operator=(const MapImgDatabase_t& other) {
    // Must come before the pointer is replaced; the old database would otherwise go on notifying
    // this object. Assigning an object to itself detaches and attaches it again.
    Unwatch();
    targetIdx = other.targetIdx;
    mMaps = other.mMaps;
    mIsSizeStale = other.mIsSizeStale;
    mSize = other.mSize;
    Watch();
    return *this;
}

MapImgDatabase_t::~MapImgDatabase_t() {
    // The database can outlive this copy and must not keep a pointer to it.
    Unwatch();
}

std::uint64_t MapImgDatabase_t::MapImgSize() const {
    if (mIsSizeStale && mMaps) {
        // If the estimate throws, the mark stays set and the next call tries again.
        mSize = ProductSizeEstimateCache().PartialProductSizeEstimate(*mMaps);
        mIsSizeStale = false;
    }
    return mSize;
}

// Only marks the size, so moving many maps costs no estimates until someone asks.
void MapImgDatabase_t::map_insert(const udb::Map_t& /*map*/) {
    mIsSizeStale = true;
}

void MapImgDatabase_t::map_erase(const udb::Map_t& /*map*/) {
    mIsSizeStale = true;
}

// The size of an empty database is known, so no estimate is needed.
void MapImgDatabase_t::map_clear() {
    mIsSizeStale = false;
    mSize = 0;
}

void MapImgDatabase_t::Watch() {
    if (mMaps) {
        mMaps->Broadcaster().Attach(this);
    }
}

void MapImgDatabase_t::Unwatch() {
    if (mMaps) {
        mMaps->Broadcaster().Detach(this);
    }
}

bool SplitNMapDatabase(const udb::Database_t& maps, const MemorySizes_t& memories,
                       MapImgDatabases_t& images) {
    std::uint64_t total = 0;
    return SplitDatabaseImpl(maps, memories, images, total);
}

// Does the complete split on databases of its own and keeps just the total; the caller's maps are
// not changed.
bool NMapDatabaseSizeEstimate(const udb::Database_t& maps, const MemorySizes_t& memories,
                              std::uint64_t& total) {
    MapImgDatabases_t images;
    return SplitDatabaseImpl(maps, memories, images, total);
}

void AddMapsInProductToDb(const tdb::Product_t& product, udb::Database_t& maps) {
    for (const tdb::LeafRegion_t* region : product.RegionDir()->Leaves()) {
        AddMap(product, *region, maps);
    }
}

void AddMapsInPartialProductToDb(const tdb::Product_t& product,
                                 const std::set<std::uint32_t>& regionIds, udb::Database_t& maps) {
    for (const tdb::LeafRegion_t* region : product.RegionDir()->Leaves()) {
        // The map that is looked for has ids but empty names, so this relies on maps being
        // compared by their ids alone.
        if (regionIds.contains(region->Id()) &&
            !maps.Maps().contains({region->Id(), {}, product.Id(), {}, {}})) {
            AddMap(product, *region, maps);
        }
    }
}

void RemoveMapsInProductFromDb(const tdb::Product_t& product, udb::Database_t& maps) {
    // Goes through a copy, because erasing from the set that is being walked would invalidate the
    // iterator.
    const udb::Database_t::Maps_t all = maps.Maps();
    for (const udb::Map_t& map : all) {
        if (map.ProductId() == product.Id()) {
            maps.map_erase(map);
        }
    }
}

}  // namespace mic
