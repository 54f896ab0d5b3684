#pragma once

#include "UNT/core/filter.h"

// Filters for the feature types that have a special part to play.
namespace mpl {

// Areas: the outline of a map, what a memory card covers, and where a map may be drawn.
const Filter_t& BoundingPolyFilter();
const Filter_t& CardExtentsFilter();
const Filter_t& ClipRegionFilter();

const Filter_t& AllContourLineFilter();
const Filter_t& CityPointFilter();

// All points but those that are never drawn; all points but soundings.
const Filter_t& ExcludePointFilter();
const Filter_t& ExcludeDepthFilter();

}  // namespace mpl
