/*
 * Checks the cache and its references on products made up for each test; in a row of regions,
 * region 1 has map 1001. The cache tests fill a MapCaching_t through Add(), then look at which
 * maps are open, which references come back from the second level, and what is left when a product
 * is removed by the same thread or another. The last two tests turn to what a reference knows by
 * itself: levels, clip regions and order.
 */
#include "MPL/factory/map_caching.h"

#include <gmock/gmock.h>

#include <atomic>

#include "MPL/exception.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/testing.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Builds a new reference on each call, even for a region in use, so that Insert() has to choose
// between the two. The spare one is destroyed on return.
MapReference_t& Add(MapCaching_t& cache, std::uint32_t region, bool load = true,
                    std::uint8_t resolution = unt::gcFullResolution) {
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(cache.MapFactory().ProductId());
    glo::AutoPtr reference(new MapReference_t(cache, product, gcMaps, region, resolution));
    return *cache.Insert(reference, load);
}

// The regions come by ascending map id, not in the order of opening.
std::vector<std::uint32_t> OpenRegions(const MapCaching_t& cache) {
    std::vector<std::uint32_t> regions;
    for (const MapReference_t& reference : cache) {
        if (reference.Loaded()) {
            regions.push_back(reference.RegionId());
        }
    }
    return regions;
}

TEST(MapCaching, ClosesInTheOrderOfOpening) {
    const MadeFamily_t family(gcProduct + RowOfRegions(4));
    MapCaching_t cache(family.Factory(), 2);
    MapReference_t& first = Add(cache, 1);
    Add(cache, 2);
    MapReference_t& third = Add(cache, 3, false);
    EXPECT_THAT(OpenRegions(cache), ElementsAre(1, 2));

    // The first map is open already and keeps its place as the oldest, so opening the third closes
    // it.
    first.Map();
    EXPECT_EQ(1003, third.Map().Id());
    EXPECT_THAT(OpenRegions(cache), ElementsAre(2, 3));
    EXPECT_EQ(&third, &Add(cache, 3));
    Add(cache, 4);
    EXPECT_THAT(OpenRegions(cache), ElementsAre(3, 4));
    // The reference outlived its closed map, which Insert() now opens again. Of 3 and 4, region 3
    // was opened earlier and is closed for it.
    EXPECT_EQ(&first, &Add(cache, 1));
    EXPECT_THAT(OpenRegions(cache), ElementsAre(1, 4));
    EXPECT_EQ(4, cache.rbegin()->RegionId());
    EXPECT_EQ(cache.find_map(1002), cache.find_region(2));

    // None of these may leave a destroyed reference among the open ones.
    cache.Erase(third);
    cache.Clear();
    for (const std::uint32_t region : {1, 2, 3}) {
        Add(cache, region);
    }
    EXPECT_THAT(OpenRegions(cache), ElementsAre(2, 3));
    cache.UnloadAll();
    EXPECT_THAT(OpenRegions(cache), IsEmpty());
}

TEST(MapCaching, HoldsNoMoreFilesThanItsCapacityAndKeeps51References) {
    const MadeFamily_t family(gcProduct + RowOfRegions(1000));
    MapCaching_t cache(family.Factory(), 40);
    std::ptrdiff_t files = 0;
    for (std::uint32_t region = 1; region <= 1000; ++region) {
        Add(cache, region);
        // Counted when the cache is full for the first time; the 960 regions after that must not
        // raise it.
        files = region == 40 ? OpenFileCount() : files;
    }
    EXPECT_EQ(files, OpenFileCount());

    cache.Flush();
    EXPECT_TRUE(cache.empty());
    // Flush() goes by ascending map id, so regions 950 to 1000 were moved last and are the 51
    // kept.
    EXPECT_EQ(nullptr, cache.UseRegionFromExternal(949));
    EXPECT_EQ(1950, cache.UseRegionFromExternal(950)->Map().Id());
    const MapReference_t& anew = Add(cache, 1000);
    // The second level still has the older reference to map 2000, but the one in use is the
    // answer.
    EXPECT_EQ(&anew, cache.UseMapFromExternal(2000));
}

TEST(MapCaching, AProductThatAnotherThreadRemovesGoesAtTheNextFlush) {
    const MadeFamily_t kept(gcProduct + RowOfRegions(2)), removed(gcProduct + RowOfRegions(1));
    MapCaching_t cache(kept.Factory(), 40);
    Add(cache, 2);
    cache.Flush();
    removed.Factory();
    // The thread's factory has changed to the other product, and a region is looked up for the
    // current product only.
    EXPECT_EQ(nullptr, cache.UseRegionFromExternal(2));
    MapReference_t& inUse = Add(cache, 1);
    MapCaching_t neighbour(MapFactory(), 1);
    MapReference_t& ofNeighbour = Add(neighbour, 1);
    neighbour.UnloadAll();

    std::thread([&] { removed.Remove(); }).join();
    // The removal is only queued so far, and the map stays open until this thread flushes.
    EXPECT_TRUE(inUse.Loaded());
    cache.Flush();
    EXPECT_EQ(0, cache.MapFactory().ProductId());
    EXPECT_THROW(ofNeighbour.Map(), MapException_t);
    EXPECT_EQ(nullptr, cache.UseMapFromExternal(1001));
    // The lookup by map id ignores the product. It also brings the reference back into use, so the
    // next removal has one to drop.
    EXPECT_NE(nullptr, cache.UseMapFromExternal(1002));

    kept.Remove();  // on the cache's own thread
    EXPECT_TRUE(cache.empty());
    EXPECT_EQ(nullptr, cache.UseMapFromExternal(1002));
}

// Above all for the thread sanitizer.
TEST(MapCaching, ThreadsOpenMapsWhileTheirProductComesAndGoes) {
    const MadeFamily_t family(gcProduct + RowOfRegions(3));
    std::atomic<int> opened = 0;
    // Declared last and so destroyed first, which stops and joins the threads while the counter
    // and the product still exist.
    std::vector<std::jthread> workers;
    for (int i = 0; i < 3; ++i) {
        workers.emplace_back([&](const std::stop_token& stop) {
            MapCaching_t cache(MapFactory(), 1);
            while (!stop.stop_requested()) {
                try {
                    family.Factory();
                    MapReference_t& first = Add(cache, 1);
                    // With room for one open map this closes the first, so the next line has to
                    // open it again, perhaps after the product has gone.
                    Add(cache, 2);
                    EXPECT_EQ(1001, first.Map().Id());
                    EXPECT_EQ(1003, OpenMdrMap(family.id, 1003).Id());
                    ++opened;
                } catch (const glo::Exception_t&) {  // it is gone just now
                }
                cache.Flush();
            }
        });
    }
    for (int round = 0; round < 20; ++round) {
        // Waits until a worker has opened all its maps once more, so that the rounds can't race
        // ahead of the workers.
        for (const int before = opened; opened == before;) {
            std::this_thread::yield();
        }
        family.Remove();
        family.Install();
    }
}

TEST(MapReference, KnowsItsLevelsAndClipRegionsWhileClosed) {
    const MadeFamily_t family(R"(product 1 clip-resolution
        base
        tile BASE
        point 1 0,0
        leaf 1
        tile T
        level 3 bits=16 inherited
        region
        level 2 bits=18
        area 0x4B 0,0 640,0 640,640
        level 1 bits=22
        region
        level 0
        area 0x4B 0,0 90,0 90,90
        area 0x8D.1 500,0 590,0 590,90
        area 0x4A 0,0 90,0 90,90)");
    MapCaching_t cache(family.Factory(), 0);
    MapReference_t& reference = Add(cache, 1, true, 30);
    EXPECT_EQ(24, reference.BestResolution());
    EXPECT_TRUE(reference.Map().AreaTypes().empty());
    cache.UnloadAll();
    EXPECT_EQ(2, reference.ClipRegions(BoxFrom(0, 0, 600, 9)).size());
    EXPECT_EQ(1, reference.ClipRegions(BoxFrom(400, 0, 600, 9)).size());

    // The levels have 18, 22 and 24 bits besides the inherited one; 18 is the finest that doesn't
    // exceed 21.
    reference.Update(21);
    EXPECT_EQ(18, reference.BestResolution());
    EXPECT_EQ(1, reference.ClipRegions(BoxFrom(0, 0, 600, 9)).size());
    // 10 is below every level. The best stays at 18, but there are no clip regions to offer.
    reference.Update(10);
    EXPECT_EQ(18, reference.BestResolution());
    EXPECT_FALSE(reference.HasClipRegions());
}

TEST(MapReference, OrdersByBackgroundScaleLevelAndDate) {
    const auto chart = [](const std::string& dates) {
        return "kind=18\nchart " + std::string(2 * 37, '0') + dates;
    };
    // The first chart is of 2000, whatever its last date, of the year 0; the second is of 2001.
    const std::string tiles[] = {"\nlevel 0 bits=20", chart("d0170010"), chart("0000d117"),
                                 "scale=10", "properties=2"};
    std::string recipe = gcProduct;
    for (std::size_t i = 0; i < std::size(tiles); ++i) {  // their ids fall
        recipe += "leaf " + std::to_string(i + 1) + "\ntile T id=" + std::to_string(9 - i) + " " +
                  tiles[i] + "\npoint 1 0,0\n";
    }
    const MadeFamily_t family(recipe);
    // The ids run from 9 down to 5, so an order by id would fail on every pair.
    for (std::uint32_t region = 1; region < std::size(tiles); ++region) {
        const MapReference_t lower(family.Open(region)), higher(family.Open(region + 1));
        EXPECT_TRUE(lower < higher && !(higher < lower)) << region;
    }
}

}  // namespace
