#pragma once

#include <cstdint>
#include <string>

#include "MAP/view/scale.h"

// What follows from the scale of the view. A scale is the semicircles of map that a pixel covers,
// and a resolution the bits of a coordinate that the maps are asked with, from 0 to 32.
namespace map {

// The resolution for a scale, which may be any number, with the detail that the user wants.
std::uint8_t CalculateResolution(double scale);
std::uint8_t CalculateResolution(const GeoProjectorIntf_t& projector);
// The resolution without regard to the detail that the user wants.
std::uint8_t CalculateRawResolution(const GeoProjectorIntf_t& projector);

// The points of a track, in pixels.
float MaxPointDiameterForLineWidth(float width);
float DrawnPointDiameter(double scale, float maximum);

// What to tell the user when the maps show less detail than this view could; empty for nothing.
std::wstring ScaleNotationText(const GeoProjectorIntf_t& projector, const ScaleInfoIntf_t& maps,
                               bool& isShown);

}  // namespace map
