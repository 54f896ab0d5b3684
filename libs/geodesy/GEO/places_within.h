#pragma once

#include "GEO/box.h"

namespace geo {

// The box around all places that are at most so far from one in the given box, for a search that
// then measures their distances. Far from the equator it is wider than high, and around a pole it
// has all longitudes. An empty box stays empty.
Box_t PlacesWithin(const Semidiff_t& distance, const Box_t& box);

}  // namespace geo
