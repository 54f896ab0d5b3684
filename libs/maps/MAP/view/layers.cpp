/*
 * Picks the z-order for a kind of tile and takes away what the display settings hide. Drawing gets
 * the layers themselves from GenerateFilters. A search gets them from GenerateNearestFilters,
 * which runs the same steps first and then joins the layers into one filter, as order means
 * nothing there.
 */
#include "MAP/view/layers.h"

#include <functional>

#include "MAP/settings/display_settings.h"
#include "MAP/types/filters.h"
#include "MPL/text/custom_draw_types.h"
#include "TDB/product/product.h"
#include "TDB/product_selection.h"
#include "base/except.h"

namespace map {
namespace {

ZOrder_t LandAreas(const tdb::ProductSelection_t& selection) {
    const std::uint32_t productId = selection.CurrentProduct().Id();
    ZOrder_t layers;
    // The product's order replaces the default one as a whole; the two are not mixed.
    mpl::CustomDrawTypesOfProduct(productId).GetAreaRenderZOrder(layers);
    return layers.empty() ? DefaultAreaZOrderFilters() : layers;
}

// An emptied layer goes, since it would pass everything.
void Hide(const mpl::Filter_t& hidden, ZOrder_t& layers) {
    for (mpl::Filter_t& layer : layers) {
        layer += hidden;
    }
    std::erase_if(layers, std::mem_fn(&mpl::Filter_t::empty));
}

// Clearing drops the types but not the mode, so the same additions narrow an exclusive filter and
// leave an inclusive one empty on tiles other than fishing.
void FilterPoints(const mpl::Filter_t& hidden, mpl::Filter_t& points, TileType_t tile) {
    points.clear();
    if (tile != TileType_t::Fishing) {
        points += hidden;
        points += ExcludeContourPointsFilter();
        points += ExcludeFishingPointsFilter();
        return;
    }
    // The order counts, as a later addition overrides an earlier one: everything goes, a few kinds
    // come back, and only then does the user's choice apply to them.
    points += ExcludeAllPointsFilter();
    points += IncludeTideStationsFilter();
    points += IncludeCurrentStationsFilter();
    points += IncludeNavaidPointsFilter();
    points += hidden;
    // What a fishing chart is there for can't be hidden.
    points += IncludeContourPointsFilter();
    points += IncludeFishingPointsFilter();
}

void Merge(const ZOrder_t& layers, mpl::Filter_t& filter) {
    filter.clear();
    filter.make_inclusive();
    for (const mpl::Filter_t& layer : layers) {
        filter += layer;
    }
}

}  // namespace

void GenerateFilters(const tdb::ProductSelection_t& selection, ZOrder_t& areas, ZOrder_t& lines,
                     mpl::Filter_t& points, TileType_t tile) {
    switch (tile) {
        case TileType_t::Default:
            // The layers are assigned to the caller's own containers, so hiding below trims those
            // and not the shared defaults.
            areas = LandAreas(selection);
            lines = DefaultLineZOrderFilters();
            break;
        case TileType_t::Fishing:
            areas = FishingAreaZOrderFilters();
            lines = FishingLineZOrderFilters();
            break;
        case TileType_t::Marine:
            areas = MarineAreaZOrderFilters();
            lines = MarineLineZOrderFilters();
            break;
        default:
            base::Unreachable();
    }
    const DisplayFeatureSettings_t& features = std::as_const(DisplaySettings()).DisplayFeatures();
    Hide(features.AreaExclusiveFilter(), areas);
    Hide(features.LineExclusiveFilter(), lines);
    FilterPoints(features.PointExclusiveFilter(), points, tile);
}

void GenerateNearestFilters(const tdb::ProductSelection_t& selection, mpl::Filter_t& areas,
                            mpl::Filter_t& lines, mpl::Filter_t& points, TileType_t tile) {
    ZOrder_t areaLayers, lineLayers;
    // Must come before GenerateFilters, which keeps the mode it finds.
    points.make_inclusive();
    GenerateFilters(selection, areaLayers, lineLayers, points, tile);
    if (tile == TileType_t::Default) {
        areaLayers.push_back(PublicLandSurveyFilter());
        // The survey layer came after GenerateFilters had hidden things, so hiding runs again; for
        // the other layers this changes nothing.
        Hide(DisplaySettings().DisplayFeatures().AreaExclusiveFilter(), areaLayers);
    }
    Merge(areaLayers, areas);
    Merge(lineLayers, lines);
}

}  // namespace map
