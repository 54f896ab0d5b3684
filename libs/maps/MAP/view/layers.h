#pragma once

#include "MAP/types/z_order.h"

namespace tdb {
class ProductSelection_t;
}

namespace map {

enum class TileType_t : int { Default = 0, Fishing = 1, Marine = 2 };

// The layers to draw, the lowest first, without what the user hides. The points are narrowed by the
// filter's own mode, which stays: pass an exclusive one for drawing. A default tile needs a
// selected product, which may bring an order of its own.
void GenerateFilters(const tdb::ProductSelection_t& selection, ZOrder_t& areas, ZOrder_t& lines,
                     mpl::Filter_t& points, TileType_t tile);

// The types that the view shows, as one inclusive filter for each kind, for searches. That for
// points is empty on default and marine tiles: there, hidden points are found too.
void GenerateNearestFilters(const tdb::ProductSelection_t& selection, mpl::Filter_t& areas,
                            mpl::Filter_t& lines, mpl::Filter_t& points, TileType_t tile);

}  // namespace map
