#pragma once

#include "UNT/core/filter.h"

// The selections of feature types that drawing and the searches for what is nearest share. An
// inclusive filter has the features that its name tells; an exclusive one has all others. Each is
// built on its first use.
namespace map {

// Areas.
const mpl::Filter_t& CityAreaFilter();
const mpl::Filter_t& IsoAreaFilter();
const mpl::Filter_t& LandAreaFilter();
const mpl::Filter_t& PublicLandSurveyFilter();
const mpl::Filter_t& ManMadeAreaFilter();
const mpl::Filter_t& ManMadeBuildingFilter();
const mpl::Filter_t& MiscAreaFilter();
const mpl::Filter_t& ImageryAreaFilter();
const mpl::Filter_t& ParkAreaFilter();
const mpl::Filter_t& RunwayAreaFilter();
const mpl::Filter_t& WaterAreaFilter();
const mpl::Filter_t& WoodsAreaFilter();

// Lines.
const mpl::Filter_t& MinorContourLineFilter();
const mpl::Filter_t& IntContourLineFilter();
const mpl::Filter_t& MajorContourLineFilter();
const mpl::Filter_t& AllLineFilter();
const mpl::Filter_t& RoadFilter();
const mpl::Filter_t& MarineLineFilter();
const mpl::Filter_t& FishingLineFilter();

// Points: all but those named.
const mpl::Filter_t& ExcludePointPopupFilter();
const mpl::Filter_t& ServiceFilter();
const mpl::Filter_t& GpnFilter();
const mpl::Filter_t& SmallCityFilter();
const mpl::Filter_t& SoundingFilter();
const mpl::Filter_t& ExcludeTideStationsFilter();
const mpl::Filter_t& ExcludeAllPointsFilter();
const mpl::Filter_t& ExcludeContourPointsFilter();
const mpl::Filter_t& ExcludeFishingPointsFilter();

// Points: only those named.
const mpl::Filter_t& IncludeTideStationsFilter();
const mpl::Filter_t& IncludeCurrentStationsFilter();
const mpl::Filter_t& IncludeContourPointsFilter();
const mpl::Filter_t& IncludeFishingPointsFilter();
const mpl::Filter_t& IncludeNavaidPointsFilter();

// Builds all filters, so that no drawing thread has to.
void InitializeFilterTypes();

}  // namespace map
