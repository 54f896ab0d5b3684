/*
 * Checks which layers and points are left for the three kinds of tile once features are hidden.
 * Hide changes the shared display settings, which the functions under test read for themselves, so
 * a new Layers_t has to be made after it to see the effect.
 */
#include "MAP/view/layers.h"

#include <gmock/gmock.h>

#include "MAP/settings/display_settings.h"
#include "MPL/testing.h"
#include "PRO/profile_manager.h"
#include "TDB/product_selection.h"

namespace {

using map::DisplayFeature_t;
using map::TileType_t;
using mpl::Filter_t;
using mpl::testing::MadeFamily_t;

// Runs GenerateFilters as drawing would, with exclusive points. The selection may stay empty for
// fishing and marine tiles, which don't look at it.
struct Layers_t {
    explicit Layers_t(TileType_t tile, const tdb::ProductSelection_t& selection = {}) {
        map::GenerateFilters(selection, areas, lines, points, tile);
    }

    map::ZOrder_t areas, lines;
    Filter_t points{Filter_t::Exclusive};
};

void Hide(DisplayFeature_t::DisplayFeatureType_t type, unsigned category, unsigned item) {
    map::DisplaySettings_t& settings = map::DisplaySettings();
    settings.DisplayFeatures().SetDisplay(type, mpl::Items_t{category}, mpl::Items_t{item}, false,
                                          pro::ProfileManager().CurrentProfile());
    settings.BroadcastDisplayFeatureChange();
}

TEST(Layers, HidingEmptiesSome) {
    // A default tile asks for the current product's id, so even the plain case needs a product.
    const MadeFamily_t family(mpl::testing::gcProduct + "leaf 1\ntile T\npoint 1 0,0");
    tdb::ProductSelection_t selection;
    selection.CurrentProduct(family.ProductId());
    const Layers_t all(TileType_t::Default, selection);
    EXPECT_EQ(16, all.areas.size());
    EXPECT_EQ(6, all.lines.size());
    EXPECT_TRUE(all.points.has(42, 0));
    // The default tile leaves this type out although an exclusive filter starts by passing
    // everything.
    EXPECT_FALSE(all.points.has(0x13B, 0));

    Hide(DisplayFeature_t::Line, 239, 389);  // highways
    // Three of the six line layers held nothing but highways and were dropped; the others stay,
    // even if they lost some types.
    EXPECT_EQ(3, Layers_t(TileType_t::Default, selection).lines.size());

    Filter_t areas, lines, points;
    map::GenerateNearestFilters(selection, areas, lines, points, TileType_t::Default);
    EXPECT_TRUE(areas.has(0x93, 7) && areas.has(3, 0) && lines.has(6, 0));
    // Line type 1 went with the highways, while type 6 above is still found.
    EXPECT_FALSE(lines.has(1, 0));
    EXPECT_TRUE(points.empty());
}

TEST(Layers, AProductMayBringItsOwnOrder) {
    const MadeFamily_t family("types X.TYP\nlayer 0x93 mask=512\nlayer 3 2\n" +
                              mpl::testing::gcProduct + "leaf 1\ntile T\npoint 1 0,0");
    tdb::ProductSelection_t selection;
    selection.CurrentProduct(family.ProductId());
    // The two layers of the made product stand in place of the 16 default ones.
    EXPECT_EQ(2, Layers_t(TileType_t::Default, selection).areas.size());
    Hide(DisplayFeature_t::Area, 235, 376);  // sections
    const Layers_t left(TileType_t::Default, selection);
    ASSERT_EQ(1, left.areas.size());
    // The layer of 0x93 was emptied and removed, so that of type 3 moves up to index 0.
    EXPECT_TRUE(left.areas[0].has(3, 0));
}

TEST(Layers, FishingChartsKeepTheirPoints) {
    Hide(DisplayFeature_t::Point, 226, 328);  // navigation aids
    Hide(DisplayFeature_t::Point, 226, 325);  // chart information, with the fishing points
    const Layers_t layers(TileType_t::Fishing);
    EXPECT_EQ(11, layers.areas.size());
    EXPECT_EQ(1, layers.lines.size());
    EXPECT_TRUE(layers.points.has(0x1D, 4));
    // Navigation aids are let in before the hidden types are taken out, so hiding them works.
    EXPECT_FALSE(layers.points.has(0x101, 0));
    // This one is hidden as well, but comes back with the additions made after hiding.
    EXPECT_TRUE(layers.points.has(0x107, 16));
    // Passes on a default tile, but here all points are excluded first and nothing brings this
    // type back.
    EXPECT_FALSE(layers.points.has(42, 0));
    EXPECT_EQ(29, Layers_t(TileType_t::Marine).areas.size());
}

}  // namespace
