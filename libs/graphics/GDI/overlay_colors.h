#pragma once

#include "GDI/color.h"

// Colours of the map that libraries below its drawing need too.
namespace map {

inline constexpr gdi::Color_t gcOverlaySelectionFill(128, 128, 192, 255);
inline constexpr gdi::Color_t gcOverlaySelectionStroke(150, 0, 0, 0);
inline constexpr gdi::Color_t gcOverlayCoverageFill(32, 74, 0, 0);

}  // namespace map
