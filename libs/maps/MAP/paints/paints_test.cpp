/*
 * Tests the brush and pen caches against a small view whose scale is set with Zoom. Zoom calls the
 * registered listeners before it returns, so a cache has followed the new scale by the time a test
 * asks it for a paint. Selecting another product is the other input: it must drop the custom
 * brushes and leave the standard ones. Widths, colours and counts are written out here, so a
 * changed row in a cache's table can fail a test.
 */
#include <gmock/gmock.h>

#include <limits>
#include <set>
#include <vector>

#include "MAP/colors/colors.h"
#include "MAP/paints/brush_cache.h"
#include "MAP/paints/pen_cache.h"
#include "MPL/testing.h"

namespace map {
namespace {

// Is the scale and the projector in one, so Projector returns the view itself. Listeners register
// through const methods, hence the mutable set. The scale starts at 826, where roads have the
// width of their table row.
class View_t : public Scale_t, public GeoProjectorIntf_t {
public:
    void AddListener(ScaleListener_t* listener) const override { mListeners.insert(listener); }
    void RemoveListener(ScaleListener_t* listener) const override { mListeners.erase(listener); }
    double MapScale(geo::Position_t& reference) const override {
        reference = {1000, -2000};
        return mScale;
    }
    double MapScale() const override { return mScale; }
    const GeoProjectorIntf_t& Projector() const override { return *this; }

    void Zoom(double scale) {
        // The scale is stored first, because a listener reads it back from within ScaleUpdated.
        mScale = scale;
        for (ScaleListener_t* listener : mListeners) {
            listener->ScaleUpdated();
        }
    }
    bool HasListeners() const { return !mListeners.empty(); }

private:
    mutable std::set<ScaleListener_t*> mListeners;
    double mScale = 826;
};

class Paints : public testing::Test {
protected:
    void SelectAnotherProduct() {
        const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct);
        mSelection.CurrentProduct(family.ProductId());
    }

    tdb::ProductSelection_t mSelection;
    View_t mView;
};

using Pixels_t = std::vector<std::uint32_t>;

// The paint must have a pattern. The pixels are copied out so that tiles can be compared by
// content and kept in a set.
template <typename Paint>
Pixels_t TileOf(const Paint& paint) {
    const auto pixels = paint.Pattern()->Pattern().tile->Pixels();
    return {pixels.begin(), pixels.end()};
}

TEST_F(Paints, EveryBrushHasItsColourOrAPictureWithInk) {
    const BrushCache_t brushes(mSelection, mView);
    EXPECT_EQ(gcTransparent, brushes.find(0).Color());
    EXPECT_EQ(gdi::Color_t(248, 204, 96), brushes.find(8).Color());
    EXPECT_EQ(gcQ2StillWater, brushes.find(45).Color());

    std::set<Pixels_t> textures;
    for (int type = 0; type <= BrushCache_t::cHighestType; ++type) {
        if (type != BrushCache_t::cUnusedType && brushes.find(type).Pattern()) {
            const Pixels_t tile = TileOf(brushes.find(type));
            // A tile with a single pixel value would be a blank or flat picture, so at least two
            // values are asked for.
            EXPECT_LT(1, std::set(tile.begin(), tile.end()).size()) << type;
            textures.insert(tile);
        }
    }
    EXPECT_EQ(41, textures.size());
}

TEST_F(Paints, BrushesOfAProductGoWithIt) {
    BrushCache_t brushes(mSelection, mView);
    const auto& standard = brushes.find(45);
    auto first = glo::AutoPtr(new gdi::CoreGraphicsBrush_t(gcRed, true));
    auto second = glo::AutoPtr(new gdi::CoreGraphicsBrush_t(gcBlue, true));
    brushes.insert({0x10, 0xFF}, first);
    // The key is taken, so the first brush stays and red comes back, yet both pointers must end up
    // empty.
    EXPECT_EQ(gcRed, brushes.insert({0x10, 0xFF}, second)->second->Color());
    EXPECT_FALSE(first || second);
    EXPECT_EQ(brushes.custom_end(), brushes.find({0x11, 0}));

    SelectAnotherProduct();
    EXPECT_EQ(brushes.custom_end(), brushes.find({0x10, 0xFF}));
    EXPECT_EQ(&standard, &brushes.find(45));
}

// At scale 300 the expected values match -2000 / 300 = -6.67 and 1000 / 300 = 3.33, cut towards
// zero. At 0 they stop at the limits of int, and for NaN they are 0.
TEST_F(Paints, BrushesFollowTheReferencePosition) {
    constexpr double cNan = std::numeric_limits<double>::quiet_NaN();
    const BrushCache_t brushes(mSelection, mView);
    const struct {
        double scale;
        int x, y;
    } cases[] = {{300, -6, 3},
                 {0, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()},
                 {cNan, 0, 0}};
    for (const auto& c : cases) {
        mView.Zoom(c.scale);
        EXPECT_EQ(c.x, brushes.ReferenceX()) << c.scale;
        EXPECT_EQ(c.y, brushes.ReferenceY()) << c.scale;
    }
}

// Type 19 is 5 wide at 826. Its multiplier stays between 0.25 and 3, which gives 1.25 at 682276
// and 15 at 28.7 and at 1.
TEST_F(Paints, OnlyRoadsWidenWithTheMap) {
    const PenCache_t pens(mSelection, mView, false);
    const auto& coast = pens.find(1);
    const struct {
        double scale;
        float road;
    } cases[] = {{826, 5}, {682276, 1.25f}, {100, 10.636f}, {28.7, 15},
                 {1, 15},  {0.5, 15},       {0, 1.25f},     {-1, 15}};
    for (const auto& c : cases) {
        mView.Zoom(c.scale);
        // The road pen is looked up again at each scale, since a changed multiplier removes the
        // old object. The coast pen does not widen and must keep its address.
        EXPECT_THAT(static_cast<float>(pens.find(19).Width()), ::testing::FloatNear(c.road, 1e-3f))
            << c.scale;
        EXPECT_EQ(0.5, pens.find(5).Width());
        EXPECT_EQ(&coast, &pens.find(1));
    }
    EXPECT_EQ(gcPastelYellow, pens.find(19).Color());
    EXPECT_FALSE(pens.find(14).LineDash().IsSolid());
}

TEST_F(Paints, DetailsBeginAtAScale) {
    const PenCache_t pens(mSelection, mView, false);
    const PenCache_t forced(mSelection, mView, true);
    // The limit itself no longer counts as zoomed in.
    for (const double scale : {19999.0, 20000.0}) {
        mView.Zoom(scale);
        EXPECT_EQ(scale < 20000, pens.IsZoomedIn());
        EXPECT_TRUE(forced.IsZoomedIn());
    }
}

// A line of one pixel shows the middle row of the pattern.
TEST_F(Paints, PatternsOfLinesHaveThePensColourAndCanBeToldApart) {
    const PenCache_t pens(mSelection, mView, false);
    std::set<std::vector<bool>> patterns;
    for (int type = 0; type <= PenCache_t::cHighestType; ++type) {
        const gdi::CoreGraphicsPen_t& pen = pens.find(type);
        if (!pen.Pattern()) {
            continue;
        }
        EXPECT_EQ(1, pen.Width());
        const auto& tile = *pen.Pattern()->Pattern().tile;
        std::vector<bool> dashes;
        for (const std::uint32_t pixel : tile.Row(tile.Height() / 2)) {
            EXPECT_TRUE(pixel == 0 || pixel == pen.Color().GetValue()) << type;
            dashes.push_back(pixel != 0);
        }
        EXPECT_THAT(dashes,
                    ::testing::AllOf(::testing::Contains(true), ::testing::Contains(false)));
        patterns.insert(dashes);
    }
    // Sixteen types have a pattern, but three pairs share a picture, such as 72 and 73, which
    // differ in colour alone.
    EXPECT_EQ(13, patterns.size());
}

TEST_F(Paints, CachesStopListening) {
    {
        const BrushCache_t brushes(mSelection, mView);
        const PenCache_t pens(mSelection, mView, false);
    }
    EXPECT_FALSE(mView.HasListeners());
    // A cache that was still registered with the selection would be called here after its end.
    SelectAnotherProduct();
}

}  // namespace
}  // namespace map
