#pragma once

#include "GDI/geometry.h"
#include "GDI/images/raster.h"

namespace gdi::impl {

// The shadow of rounded rectangles and bubbles, which falls down the picture.
inline constexpr Size_t gcShadowOffset(0, -10);
inline constexpr double gcShadowBlur = 10;

// How many pixels beyond its shape a shadow is seen.
int ShadowReach(double blur);

// Turns what the raster shows into its shadow: black at one third, blurred with a deviation of half
// the blur value.
void TurnIntoShadow(const Raster_t& raster, double blur);

}  // namespace gdi::impl
