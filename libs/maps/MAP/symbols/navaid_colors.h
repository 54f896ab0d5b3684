#pragma once

#include <array>
#include <cstdint>

#include "GDI/color.h"

// The colours of lights and buoys, by the codes of marine charts.
namespace map {

// The light, its outline, and the rim around it. All are transparent without a light.
using LightColors_t = std::array<gdi::Color_t, 3>;
// Of the body, from the top down.
using BouyColors_t = std::array<gdi::Color_t, 4>;

// Unknown codes are those of no light and of a white buoy.
const LightColors_t& LightColors(std::uint8_t code);
const BouyColors_t& BouyColors(std::uint8_t code);

}  // namespace map
