#pragma once

#include <vector>

#include "UNT/core/filter.h"

// The layers in which areas and lines are drawn, the lowest first: on land maps, on marine charts
// and on fishing charts. What no layer has is not drawn.
namespace map {

using ZOrder_t = std::vector<mpl::Filter_t>;

const ZOrder_t& DefaultAreaZOrderFilters();
const ZOrder_t& DefaultLineZOrderFilters();
const ZOrder_t& MarineAreaZOrderFilters();
const ZOrder_t& MarineLineZOrderFilters();
const ZOrder_t& FishingAreaZOrderFilters();
const ZOrder_t& FishingLineZOrderFilters();

}  // namespace map
