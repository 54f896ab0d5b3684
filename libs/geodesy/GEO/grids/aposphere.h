#pragma once

#include "GEO/datum.h"

namespace geo {

// A sphere that an earth's spheroid is mapped to without changing angles, exact around one
// latitude. A second projection then puts it on an oblique map.
struct RSOFactors_t {
    RSOFactors_t(const Spheroid_t& spheroid, double originLatitude, double scale);  // degrees

    // The latitude on the sphere for one on the spheroid; both are isometric.
    double ToSphere(double isometric) const { return stretch * isometric + shift; }
    double FromSphere(double isometric) const { return (isometric - shift) / stretch; }

    double stretch;  // also of longitudes
    double shift;
    double originLatitude;  // on the sphere, in radians
    double radius;          // metres, scaled
};

}  // namespace geo
