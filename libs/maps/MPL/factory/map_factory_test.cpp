/*
 * Runs map factories over small products that the tests write as text recipes and install through
 * MadeFamily_t. The tests lead a factory through changes of product, then check what has become of
 * its maps, base map, view and sort order. MapFactory() shares one factory per thread while a
 * handle lives, so a test holds a handle as long as its state matters. Where the end of a thread
 * matters, the test starts one of its own. Errors are compared by their text, which shows what was
 * being opened.
 */
#include "MPL/factory/map_factory.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include "MPL/exception.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/testing.h"
#include "UNT/core/text/collation.h"
#include "support/no_free_files.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::StartsWith;

// The id 3 and the codepage occur twice because tile B refers by them to the sort file; tile A
// names none.
std::string SortedProduct(const std::string& order) {
    return "product 1\nbase\ntile A\npoint 1 0,0\ntile B sort=3 codepage=1250\npoint 1 0,0\n"
           "sort B id=3 codepage=1250 order=\"" +
           order + "\"\n" + RowOfRegions(1);
}

TEST(MapFactory, LivesWhileAHandleDoes) {
    const MadeFamily_t family(gcProduct);
    {
        // Holding this handle is what lets MapFactory() below find the product; a unique factory
        // and another thread's start without one.
        MapFactory_t held = family.Factory();
        EXPECT_EQ(family.ProductId(), MapFactory().ProductId());
        EXPECT_EQ(0, UniqueMapFactory().ProductId());
        std::thread([] { EXPECT_EQ(0, MapFactory().ProductId()); }).join();
        // Neither a change to the current product nor the removal of another one may close the
        // base map.
        held.ChangeProduct(family.ProductId());
        held.ProductRemoved(5);
        EXPECT_TRUE(held.BaseMap().IsOpen());
    }
    EXPECT_EQ(0, MapFactory().ProductId());
}

// An exchange keeps the product id, so the factory has to notice the new edition although it is
// asked for the product it already has. Once the product is gone, the same call must leave the
// open one alone.
TEST(MapFactory, FindsTheRegionsOfAnEditionThatCameMeanwhile) {
    const MadeFamily_t family(gcProduct + RowOfRegions(1));
    MapFactory_t held = family.Factory();
    family.Exchange(gcProduct + RowOfRegions(2));
    held.ChangeProduct(family.ProductId());
    EXPECT_THAT(held.FindRegions(unt::gcWorldBox, gcMaps), ElementsAre(1, 2));
    family.Remove();
    held.ChangeProduct(held.ProductId());
    EXPECT_TRUE(held.BaseMap().IsOpen());  // whoever is at work goes on
    family.Install();
}

TEST(MapFactory, MapsKeepTheSortOrderOfTheirProduct) {
    const MadeFamily_t backwards(SortedProduct("b a")), forwards(SortedProduct("a b"));
    const MadeFamily_t unsorted(gcProduct);
    MapFactory_t factory = MapFactory();
    // Each map is opened under another product's order, and the change to the unsorted product
    // must not take it from them. With "b a" the letter a sorts after b, hence the result above 0.
    const Map_t first = backwards.Open(), second = forwards.Open();
    factory.ChangeProduct(unsorted.ProductId());

    EXPECT_GT(mdb_chr_strncmp_lvls(first.SortWorkArea(), "a", "b", 1, 0), 0);
    EXPECT_LT(mdb_chr_strncmp_lvls(second.SortWorkArea(), "a", "b", 1, 0), 0);
    EXPECT_FALSE(factory.SortWorkArea().IsOpen());
    // The unsorted product closes the sort file but leaves the encoding of the last product that
    // had one.
    EXPECT_EQ(win::EncodingFromCodePage(1250), factory.Encoding());
}

TEST(MapFactory, AFailedChangeLeavesNoProduct) {
    const MadeFamily_t family(SortedProduct("a b")), other(gcProduct);
    const MadeFamily_t withoutMaps("product 1\nbase\nsort B order=a");
    MapFactory_t factory = family.Factory();
    {
        const SmartMapFactory_t guard(factory);
        factory.ChangeProduct(other.ProductId());
        // Written while the other product is current, so that the guard meets the damage when it
        // goes back. Its destructor cannot throw the error on, and the factory ends up with
        // product 0.
        std::ofstream(family.bundle / "Product1/Base/B.SRT") << "damaged";
    }
    EXPECT_EQ(0, factory.ProductId());
    EXPECT_THAT(ReasonOf<MapException_t>([&] { factory.ChangeProduct(family.ProductId()); }),
                StartsWith(L"Error opening sort file in database: /"));
    // Starts from a working product again, so that the 0 at the end comes from the second failure.
    factory.ChangeProduct(other.ProductId());
    EXPECT_THROW(factory.ChangeProduct(withoutMaps.ProductId()), MapException_t);
    EXPECT_EQ(0, factory.ProductId());
}

TEST(MapFactory, TheLowestRegionThatOpensAndCoversWins) {
    // At 9,9 region 1 fails to open, and the map of region 2 opens but lies at 90,90. Regions 3
    // and 4 both cover the position, so the lower one wins with map 3.
    const MadeFamily_t family(gcProduct + R"(
        leaf 1 0,0 99,99   # has no files
        leaf 2 0,0 99,99
        tile FAR id=2
        point 1 90,90
        leaf 3
        tile A id=3
        line 6 0,0 50,50
        tile B id=4
        point 1 70,70
        leaf 4
        tile A id=5
        line 6 0,0 50,50)");
    MapFactory_t factory = MapFactory();
    factory.ChangeProduct(family.ProductId());
    // Regions are looked up through the base map, which ChangeProduct() leaves closed, so none is
    // tried.
    EXPECT_THAT(ReasonOf<MapException_t>(
                    [&] { factory.OpenMapAt(gcMaps, At(9, 9), {}, unt::gcFullResolution); }),
                StartsWith(L"Regions (0):\n"));
    factory.OpenBaseMap({}, unt::gcFullResolution, {});
    EXPECT_EQ(3, factory.OpenMapAt(gcMaps, At(9, 9), {}, unt::gcFullResolution).Id());
    // At() takes east before north: 9 units of 360/2^24 degrees make the latitude 0.000193119. The
    // tiles of regions 3 and 4 end at 70 and 50, short of 80, so they are not among the regions
    // tried.
    EXPECT_THAT(ReasonOf<MapException_t>(
                    [&] { factory.OpenMapAt(gcMaps, At(80, 9), {}, unt::gcFullResolution); }),
                StartsWith(L"Regions (2):\n1\n2\nOpening map at (lat,lon): 0.000193119, "));

    EXPECT_EQ(L"B", factory.OpenMap(gcMaps, 3, 4u, {}).Name());
    // The message grows from the inside out: the maps the region does have, then the product,
    // region and id that were asked for.
    EXPECT_EQ(L"Failed to find map in 3\nMap names (2):\nA, B, \nOpening map\nMap product, leaf: " +
                  std::to_wstring(family.ProductId()) + L", 3\nMap id: 9\n",
              ReasonOf<MapException_t>([&] { factory.OpenMap(gcMaps, 3, 9u, {}); }));
}

TEST(MapFactory, FindsRegionsWithinAUnitOfTheBaseMap) {
    const MadeFamily_t family(gcProduct + RowOfRegions(4));
    MapFactory_t factory = family.Factory();
    // One unit wider, the box runs from 100 to 399, which reaches region 1 but not region 4. As
    // the inner box it is not widened, so it leaves out 2 and 3 and keeps 1.
    const geo::Box_t box = BoxFrom(101, 0, 398, 0);
    EXPECT_THAT(factory.FindRegions(box, gcMaps), ElementsAre(1, 2, 3));
    EXPECT_THAT(factory.FindRegions(box, box, gcMaps), ElementsAre(1));
    EXPECT_THAT(factory.FindRegions(box, ContentCategory_t::Elevation), IsEmpty());
    EXPECT_THAT(factory.FindRegions({}, gcMaps), IsEmpty());
    EXPECT_EQ(24, TileFileHandleEstimate(factory, box));

    const geo::Box_t world = unt::gcWorldBox;
    // The world already reaches the poles and the 180° meridian, so it has no side on which to
    // grow.
    EXPECT_TRUE(ExpandByBasemapResolution(world, factory.BaseMap()).Equals(world));
    const geo::Position_t onMeridian(0, unt::gcEastmost);
    EXPECT_EQ(512, ExpandByBasemapResolution({onMeridian, onMeridian}, factory.BaseMap()).Width());
}

TEST(MapFactory, TheViewGoesWithTheBaseMapAndComesBackWithTheGuard) {
    const MadeFamily_t other(gcProduct);
    const MadeFamily_t family(R"(product 1 heights
        base
        tile EAST
        area 0x4A 0,0 90,0 90,90
        area 0x4B 0,0 90,0 90,90
        tile WEST
        line 6 -900,0 -800,90
    )" + RowOfRegions(3));
    MapFactory_t factory = family.Factory();
    EXPECT_EQ(1, factory.BoundingPolys().size());
    factory.InitBoundingBoxes(BoxFrom(0, 0, 200, 0));
    {
        const SmartMapFactory_t guard(factory);
        // Changing the product drops the view; the guard has kept its box and builds it anew at
        // the end of the scope.
        factory.ChangeProduct(other.ProductId());
        EXPECT_EQ(nullptr, factory.BoundingBoxes(gcMaps));
    }
    // EAST still suits this position, so the base map stays and the view with it. At -850 WEST
    // takes over, which forgets the view, and the outlines too, as WEST has no areas.
    factory.VerifyBaseMap(At(5, 5), unt::gcFullResolution);
    EXPECT_EQ(2, factory.BoundingBoxes(ContentCategory_t::Elevation)->size());

    factory.VerifyBaseMap(At(-850, 5), unt::gcFullResolution);
    EXPECT_EQ(L"WEST", factory.BaseMap().Name());
    EXPECT_EQ(nullptr, factory.BoundingBoxes(gcMaps));
    EXPECT_THAT(factory.BoundingPolys(), IsEmpty());
}

TEST(MdrMaps, TellCitiesFromOtherResults) {
    // The values sit on the limits: 1 and 13 are in while 0 and 14 are out, and 0x114 is in while
    // 0x113 is out.
    for (const std::uint16_t type : {1, 13, 0x114}) {
        EXPECT_TRUE(IsMapResultACity(type)) << type;
    }
    for (const std::uint16_t type : {0, 14, 0x113}) {
        EXPECT_FALSE(IsMapResultACity(type)) << type;
    }
}

TEST(MapFactory, TellsAMapFromALackOfDescriptors) {
    if (!gcCanLackFiles) {
        GTEST_SKIP();
    }
    const MadeFamily_t family(gcProduct + "leaf 1\ntile A\nroad 6 0,0 9,0\n");
    const MapFactory_t factory = family.Factory();
    bool hasOpened = false;
    // The road files are the last to be opened, and a map may do without any.
    for (rlim_t files = 3; !hasOpened; ++files) {
        const NoFreeFiles_t shortage(files);
        try {
            const Map_t map = factory.OpenMap(gcMaps, 1, {}, {});
            EXPECT_TRUE(map.IsRouteable());
            hasOpened = true;
        } catch (const OutOfResources_t&) {
        }
    }
}

// The removal takes the family's search index away, which had told both products their order.
TEST(MapFactory, OpensAProductWhoseSisterWasRemoved) {
    const std::string product = "\nbase\ntile BASE\npoint 1 0,0\n";
    const MadeFamily_t family("product 1" + product + "product 2" + product + RowOfRegions(1) +
                              "directory\nsort I order=a\nindex I");
    const std::uint32_t sister = family.made.ids[1];
    MapFactory_t factory = MapFactory(sister);
    EXPECT_TRUE(factory.SortWorkArea().IsOpen());
    // Lets go of the sister first, since a change to the product already open would keep it and
    // its sort order.
    factory.ChangeProduct(0);
    tdb::ProductDir().RemoveProduct(family.ProductId());
    factory.ChangeProduct(sister);
    EXPECT_EQ(1001, factory.OpenMap(gcMaps, 1, {}, {}).Id());
    EXPECT_FALSE(factory.SortWorkArea().IsOpen());
}

TEST(MdrMapCache, TellsFamiliesApartAndGoesWithItsThread) {
    // Both families have a map 1001, so the cache must tell them apart by family as well as map
    // id.
    const MadeFamily_t first(gcProduct + RowOfRegions(65)), second(gcProduct + RowOfRegions(1));
    const auto files = OpenFileCount();
    std::thread([&] {
        MdrMapCache_t& cache = MdrMapCache();
        const Map_t& oldest = cache.Open(first.id, 1001);
        EXPECT_EQ(second.ProductId(), cache.Open(second.id, 1001).ProductId());
        EXPECT_EQ(second.ProductId(), MapFactory().ProductId());
        // These 63 maps make 65 with the two above, which pushes out the oldest but not the
        // second.
        for (std::uint32_t mapId = 1002; mapId <= 1064; ++mapId) {
            cache.Open(first.id, mapId);
        }
        EXPECT_EQ(nullptr, cache.Find(first.id, 1001));
        EXPECT_EQ(1001, oldest.Id());  // evicted, but the engine may still be reading it
        EXPECT_EQ(cache.Find(second.id, 1001), &cache.Open(second.id, 1001));
    }).join();
    // Counted after the join, when the thread's cache and factory have ended and must have closed
    // their files.
    EXPECT_EQ(files, OpenFileCount());
}

}  // namespace
