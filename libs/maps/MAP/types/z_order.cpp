/*
 * Arranges filters into drawing layers for land maps, marine charts and fishing charts. The layers
 * come from the shared filters and from lists given here, and each vector holds its own copies of
 * both. Every set is built on its first call and is not deleted. The place in the list decides
 * what covers what, so moving a filter changes the picture, and a type may be in more than one
 * layer.
 */
#include "MAP/types/z_order.h"

#include "MAP/types/filters.h"
#include "MPL/type_list.h"

namespace map {
namespace {

// Returns the filter by value, as the vector copies it anyway.
mpl::Filter_t Only(const char* types) {
    return mpl::FilterOf(mpl::Filter_t::Inclusive, types);
}

// Charts have all grounds among their transparent areas, land maps draw woods and wetlands below.
constexpr char cTransparentOnLand[] = "4D-4F,51-53 8C/0-2,4-6,8-13 87/1-3";
// Unlike the list for land this one has 8C/3 and 8C/7. WoodsAreaFilter has 8C/3 too, so marine
// charts have it in two layers.
constexpr char cTransparentOnCharts[] = "4D-4F,51-53 8C/0-7 87/1-3";

constexpr char cChartWater[] = "8B/0-16";
constexpr char cChartObstructions[] = "84/8-9";
constexpr char cChartRestrictions[] = "85/3,8";
constexpr char cChartMiscellaneous[] = "86/2,10,17";

}  // namespace

const ZOrder_t& DefaultAreaZOrderFilters() {
    static const ZOrder_t& layers = *new ZOrder_t{
        Only("81/4"),      IsoAreaFilter(),   LandAreaFilter(),         CityAreaFilter(),
        ParkAreaFilter(),  WoodsAreaFilter(), ManMadeAreaFilter(),      ManMadeBuildingFilter(),
        WaterAreaFilter(), Only("8E/8"),      RunwayAreaFilter(),       Only("8E/17"),
        Only("89/15"),     MiscAreaFilter(),  Only(cTransparentOnLand), Only("81/5"),
    };
    return layers;
}

const ZOrder_t& DefaultLineZOrderFilters() {
    // Larger roads come later and so lie above the smaller ones they cross. The long list leaves
    // out 48/0-2 because the last three layers have them.
    static const ZOrder_t& layers = *new ZOrder_t{
        Only("1C-1E 4B/2-6"),  // political boundaries
        Only("00,04-16,18-1B,1F-2B,2D-2F,40-41,43-46,49-4A,4C-6D,72,75 48/3-13,15-17 4B/1"),
        Only("47"),
        Only("03 48/2"),  // state highways
        Only("02 48/1"),  // major highways
        Only("01 48/0"),  // interstates
    };
    return layers;
}

const ZOrder_t& MarineAreaZOrderFilters() {
    // MiscAreaFilter is not used here: its subtype 86/10 belongs to cChartMiscellaneous, which is
    // drawn higher, and 86/1,18 stay below.
    static const ZOrder_t& layers = *new ZOrder_t{
        Only("87/0"),
        Only("87/4"),
        // Depths, the deepest first.
        Only("83/16"),
        Only("83/15"),
        Only("83/14"),
        Only("83/13"),
        Only("83/12"),
        Only("83/11"),
        Only("83/10"),
        Only("83/9"),
        Only("83/8"),
        IsoAreaFilter(),
        LandAreaFilter(),
        CityAreaFilter(),
        Only("86/1,18"),
        Only("8A/1-7"),
        WoodsAreaFilter(),
        ManMadeAreaFilter(),
        ManMadeBuildingFilter(),
        WaterAreaFilter(),
        Only(cChartWater),
        RunwayAreaFilter(),
        Only("89/15"),
        Only(cChartObstructions),
        Only(cChartRestrictions),
        Only("8A/0"),
        Only(cChartMiscellaneous),
        Only(cTransparentOnCharts),
        Only("81/5"),
    };
    return layers;
}

const ZOrder_t& MarineLineZOrderFilters() {
    static const ZOrder_t& layers = *new ZOrder_t{MarineLineFilter()};
    return layers;
}

const ZOrder_t& FishingAreaZOrderFilters() {
    // Of type 83 only subtype 1 has a layer on these charts, and city areas and buildings have
    // none.
    static const ZOrder_t& layers = *new ZOrder_t{
        Only("87/0"),
        Only("87/4"),
        Only("83/1"),
        LandAreaFilter(),
        WaterAreaFilter(),
        Only(cChartWater),
        Only(cChartObstructions),
        Only(cChartRestrictions),
        Only(cChartMiscellaneous),
        Only(cTransparentOnCharts),
        Only("81/5"),
    };
    return layers;
}

const ZOrder_t& FishingLineZOrderFilters() {
    static const ZOrder_t& layers = *new ZOrder_t{FishingLineFilter()};
    return layers;
}

}  // namespace map
