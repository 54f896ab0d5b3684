/*
 * Pairs a text with a getter for each filter it lists, so that code with only a name at hand can
 * reach the filter by a search through the rows. The table holds pointers to functions and calls
 * none of them; a filter is fetched when a row's `filter` is called. Each text repeats the
 * spelling of the function beside it, and nothing in the language keeps the two in step. `inline`
 * lets several source files include the table and share it.
 */
#pragma once

#include "MAP/types/filters.h"

namespace probe {

// The filters of map drawing, by the names of their functions.
inline constexpr struct {
    const char* name;
    // Gives a reference, so the caller gets no filter of its own.
    const mpl::Filter_t& (*filter)();
} gcFilters[] = {
    {"CityAreaFilter", map::CityAreaFilter},
    {"IsoAreaFilter", map::IsoAreaFilter},
    {"LandAreaFilter", map::LandAreaFilter},
    {"PublicLandSurveyFilter", map::PublicLandSurveyFilter},
    {"ManMadeAreaFilter", map::ManMadeAreaFilter},
    {"ManMadeBuildingFilter", map::ManMadeBuildingFilter},
    {"MiscAreaFilter", map::MiscAreaFilter},
    {"ImageryAreaFilter", map::ImageryAreaFilter},
    {"ParkAreaFilter", map::ParkAreaFilter},
    {"RunwayAreaFilter", map::RunwayAreaFilter},
    {"WaterAreaFilter", map::WaterAreaFilter},
    {"WoodsAreaFilter", map::WoodsAreaFilter},
    {"MinorContourLineFilter", map::MinorContourLineFilter},
    {"IntContourLineFilter", map::IntContourLineFilter},
    {"MajorContourLineFilter", map::MajorContourLineFilter},
    {"AllLineFilter", map::AllLineFilter},
    {"RoadFilter", map::RoadFilter},
    {"MarineLineFilter", map::MarineLineFilter},
    {"FishingLineFilter", map::FishingLineFilter},
    {"ExcludePointPopupFilter", map::ExcludePointPopupFilter},
    {"ServiceFilter", map::ServiceFilter},
    {"GpnFilter", map::GpnFilter},
    {"SmallCityFilter", map::SmallCityFilter},
    {"SoundingFilter", map::SoundingFilter},
    {"ExcludeTideStationsFilter", map::ExcludeTideStationsFilter},
    {"ExcludeAllPointsFilter", map::ExcludeAllPointsFilter},
    {"ExcludeContourPointsFilter", map::ExcludeContourPointsFilter},
    {"ExcludeFishingPointsFilter", map::ExcludeFishingPointsFilter},
    {"IncludeTideStationsFilter", map::IncludeTideStationsFilter},
    {"IncludeCurrentStationsFilter", map::IncludeCurrentStationsFilter},
    {"IncludeContourPointsFilter", map::IncludeContourPointsFilter},
    {"IncludeFishingPointsFilter", map::IncludeFishingPointsFilter},
    {"IncludeNavaidPointsFilter", map::IncludeNavaidPointsFilter},
};

}  // namespace probe
