// The areas around a place.

#include <cmath>
#include <functional>

#include "GLO/text.h"
#include "MAP/nearest/impl/results.h"
#include "MAP/nearest/impl/survey_areas.h"
#include "MAP/types/filters.h"
#include "MPL/text/custom_draw_types.h"
#include "MPL/text/label_values.h"
#include "MPL/type_list.h"
#include "UNT/side/marine/chart_metadata.h"
#include "UNT/tile/label_options.h"

namespace map {
namespace {

using impl::DepthText;
using impl::Text;
using mpl::Filter_t;
using Layers_t = std::vector<Filter_t>;
namespace lbl_option = unt::lbl_option;

// The usual layers, the topmost first.
const Layers_t& UsualLayers() {
    const auto only = [](const char* types) { return mpl::FilterOf(Filter_t::Inclusive, types); };
    // The list is allocated once and never freed, so it stays usable while other static objects
    // are destroyed at exit. The order of the entries becomes the order of the results within a
    // map.
    static const Layers_t& layers = *new Layers_t{
        only("81/5"),
        only("4D-4F,51-53,84-85 8C/0-2,4-6,8-13 87/1-4 86/0,2-9,11-17"),
        MiscAreaFilter(),
        only("89/15"),
        RunwayAreaFilter(),
        WaterAreaFilter(),
        ManMadeBuildingFilter(),
        ManMadeAreaFilter(),
        only("93/11,13"),
        WoodsAreaFilter(),
        ParkAreaFilter(),
        CityAreaFilter(),
        PublicLandSurveyFilter(),
        LandAreaFilter(),
        IsoAreaFilter(),
    };
    return layers;
}

// A product whose drawing types are open and bring an area order of their own decides the layers;
// otherwise the usual ones apply. The result is a copy, because NearestAreaList goes on to narrow
// the layers in place.
Layers_t LayersOf(std::uint32_t productId) {
    const mpl::CustomDrawTypes_t& types = mpl::CustomDrawTypesOfProduct(productId);
    if (!types.IsOpen() || !types.HasAreaZOrder()) {
        return UsualLayers();
    }
    Layers_t layers;
    types.GetAreaNearestZOrder(layers);
    return layers;
}

// Keeps the types that the caller wants, with the layer's own subtypes.
void Narrow(Filter_t& layer, const Filter_t& wanted) {
    // Picking out elements only works if both filters list what they let through. In an exclusive
    // filter the elements stand for what is kept out.
    base::Assert(!wanted.exclusive() && !layer.exclusive());
    Filter_t narrowed(Filter_t::Inclusive);
    for (const mpl::FilterElement_t& element : layer) {
        if (wanted.has(element.type)) {
            narrowed.insert(element);
        }
    }
    // If no type matched, the layer is now empty, and NearestAreaList has to drop it before
    // searching.
    layer = narrowed;
}

std::wstring ChartName(const mpl::Map_t& map, std::uint32_t chartId) {
    unt::MDB_chart_meta_tag_type chart;
    chart.cm_index = chartId;
    // The record goes in with just the chart's index and comes back with the label of its name, so
    // the check has to stand before the label is used.
    mpl::MdbCheck(MDB_get_chart_metadata(map.WorkArea(), chart), map.Id());
    return Text("IDS_MAP_31", map.GetLabel(chart.chart_name_lbl, lbl_option::gcTitleCase));
}

// Empty for an area without depth values and for kinds other than the three below; AreaName then
// falls back to a generic name.
std::wstring NameFromDepth(const unt::MDB_aux_info_type& aux) {
    const auto* depth = std::get_if<unt::ClassDepth_t>(&aux.values);
    if (depth == nullptr) {
        return {};
    }
    // Zero is converted just to test the unit: if even that gives NaN, no value in this unit can
    // be written out.
    if (std::isnan(mpl::MdbUnitsToMeters(0, depth->dh_unit))) {  // a damaged map
        return {};
    }
    const auto text = [depth](auto value) {
        return DepthText(mpl::MdbUnitsToMeters(value, depth->dh_unit));
    };
    // A lone value is taken as a signed 32-bit number, while the two bounds of a range are
    // converted in the type in which they are stored.
    const auto single = static_cast<std::int32_t>(depth->dh_value);
    switch (aux.cls_kind) {
        case unt::ClassKind_t::Range:
            return text(depth->dh_value) + L" - " + text(depth->dh_value2);
        case unt::ClassKind_t::Height:
            return text(single);
        case unt::ClassKind_t::Depth:
            return Text("IDS_MAP_32", text(single));
        default:
            return {};
    }
}

// Ranges and sections of the public land survey, such as "R5W".
bool IsWrittenInCapitals(const mpl::Area_t& area) {
    constexpr std::uint16_t cSurvey = 0x93;
    constexpr std::uint8_t cRange = 8, cSection = 9;
    return area.type == cSurvey && (area.subtype == cRange || area.subtype == cSection);
}

}  // namespace

namespace impl {

// Tries the chart's name, the area's own label, its depth and last a generic name. AppendAreas
// skips an area whose name is still empty, and the joining of survey areas compares these names
// across maps, so a change here also affects which pieces are joined.
std::wstring AreaName(const mpl::Area_t& area, const mpl::Map_t& map) {
    if (const auto* chart = std::get_if<unt::ClassChartId_t>(&area.aux.values)) {
        return ChartName(map, chart->chart_id);
    }
    constexpr std::uint32_t cOwnName = lbl_option::gcUserLanguage | lbl_option::gcTitleCase;
    if (const std::wstring label = map.GetLabel(area, cOwnName); !label.empty()) {
        // Title case can leave small letters in a code such as R5W, so survey labels are raised to
        // capitals again.
        return IsWrittenInCapitals(area) ? glo::toupperstr(label) : label;
    }
    const std::wstring depth = NameFromDepth(area.aux);
    return depth.empty() ? map.GetLabel(area, cOwnName | lbl_option::gcGenericName) : depth;
}

}  // namespace impl

std::vector<Nearest_t::NearestArea_t> Nearest_t::NearestAreaList(const Filter_t& types) const {
    std::vector<NearestArea_t> found;
    if (mMaps.empty()) {
        return found;
    }
    // The first map's product sets the layers for all the maps, which is why an empty list has to
    // return before this.
    Layers_t layers = LayersOf(mMaps.front().map.ProductId());
    if (!types.empty()) {
        for (Filter_t& layer : layers) {
            Narrow(layer, types);
        }
    }
    // Has to follow the narrowing, which can leave layers empty.
    std::erase_if(layers, std::mem_fn(&Filter_t::empty));  // which would pass every area
    for (const MapInfo_t& searched : mMaps) {
        if (searched.areas && searched.map.IsOpen()) {
            AppendAreas(searched, layers, found);
        }
    }
    // Needs the finished entries: it compares their names and map ids with those of the
    // neighbouring maps and replaces their outlines.
    impl::CompleteSurveyAreas(found, mResolution);
    return found;
}

void Nearest_t::AppendAreas(const MapInfo_t& searched, const Layers_t& layers,
                            std::vector<NearestArea_t>& found) const {
    const mpl::Map_t& map = searched.map;
    impl::MapSearch_t search(map, mCircle, mResolution);
    for (const Filter_t& layer : layers) {
        // The types reach the query below through map.AreaCriteria(), so they must be set anew
        // before each layer is searched.
        search.AreaTypes(layer);
        for (const mpl::Area_t& area : map.FindNrstAreas({map.AreaCriteria(), mCircle.centre})) {
            const std::wstring name = impl::AreaName(area, map);
            if (name.empty()) {
                continue;
            }
            // The position in the key is the centre of the search, not a point of the area.
            const MDB_qmap_id_type key = impl::MakeKey(
                unt::qmap_kind::gcArea, unt::QmapFeature_t{.map_id = map.Id(),
                                                           .posn = scposn_type::cvt(mCircle.centre),
                                                           .feature_ref = area.feature_ref});
            // The clip region goes along because CompleteSurveyAreas uses it to find out where the
            // map's own coverage ends.
            found.push_back(
                {.name = name,
                 .height = map.GetAreaHeight(area),
                 .depth = map.GetAreaDepth(area),
                 .info = {area.feature_ref, map, searched.clipRegion, area.type, area.subtype, key},
                 .area = area});
        }
    }
}

}  // namespace map
