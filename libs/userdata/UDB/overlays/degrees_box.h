#pragma once

#include "DOC/fwd.h"
#include "GEO/box.h"
#include "GLO/optional.h"

namespace udb {

// The area that a ground overlay covers, as KML states it: four edges in degrees, and a rotation
// about their centre. The picture is turned as it lies on a Mercator map.
//
// The area runs eastward from its west edge, across the 180° meridian if need be. Latitudes beyond
// a pole count as the pole, and infinite values as unknown.
struct DegreesBox_t {
    using Degrees_t = glo::Optional_t<double>;

    DegreesBox_t() = default;
    DegreesBox_t(const Degrees_t& north, const Degrees_t& south, const Degrees_t& east,
                 const Degrees_t& west, const Degrees_t& rotation);

    bool HasAllEdges() const;
    double RotationOrZero() const;

    // Derives the box and the corners from the degrees. Without all edges the box is empty.
    void UpdatePosition();

    // Box and corners are stored too, and read as they stand.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    Degrees_t north;
    Degrees_t south;
    Degrees_t east;
    Degrees_t west;
    Degrees_t rotation;  // counter-clockwise

    geo::Box_t box;  // around the corners
    geo::Position_t northWest;
    geo::Position_t northEast;
    geo::Position_t southWest;
    geo::Position_t southEast;
};

}  // namespace udb
