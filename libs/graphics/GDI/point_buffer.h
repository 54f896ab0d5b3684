#pragma once

#include <vector>

#include "GDI/geometry.h"
#include "GLO/pointer_containers.h"

namespace gdi {

// A polyline, or one ring of a polygon.
class PointBuffer_t : public std::vector<Point_t> {
public:
    using std::vector<Point_t>::vector;

    // Limits every coordinate, x and y alike.
    void Clip(double lowest, double highest);

    // Drops the points whose triangle with their neighbours has an area below the tolerance. The
    // ends stay, and so does a point at which the line doubles back.
    void Simplify(double tolerance);
};

class PointBufferList_t : public glo::PointerVector_t<PointBuffer_t> {
public:
    PointBuffer_t& Append();  // an empty buffer, to be filled
};

}  // namespace gdi
