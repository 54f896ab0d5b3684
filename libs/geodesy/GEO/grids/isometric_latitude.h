#pragma once

#include "GEO/datum.h"

// What the latitude becomes on a conformal map: how far north a Mercator map of radius 1 shows it.
namespace geo::impl {

double IsometricLatitude(double latitude, const Spheroid_t& spheroid);
double LatitudeFromIsometric(double isometric, const Spheroid_t& spheroid);

}  // namespace geo::impl
