#pragma once

#include "UNT/core/filter.h"

// Filters for the feature types that have a special part to play.
namespace mpl {

// The areas that outline a map.
const Filter_t& BoundingPolyFilter();
// The areas that a memory card covers.
const Filter_t& CardExtentsFilter();
// The areas in which a map may be drawn.
const Filter_t& ClipRegionFilter();

const Filter_t& AllContourLineFilter();
const Filter_t& CityPointFilter();

// All points but those that are never drawn.
const Filter_t& ExcludePointFilter();
// All points but soundings.
const Filter_t& ExcludeDepthFilter();

}  // namespace mpl
