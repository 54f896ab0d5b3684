#pragma once

#include <optional>

#include "GDI/geometry.h"
#include "GDI/point_buffer.h"
#include "GLO/auto_ptr.h"
#include "GLO/region.h"

namespace gdi {

// An area to draw, fill or clip to: polygons, which may have holes.
class Region_t {
public:
    explicit Region_t(const Rect_t& rect);
    // `toWhole` rounds the coordinates, halves away from zero. Throws base::except::OutOfRange_t
    // for more points than an `int` counts.
    Region_t(const PointBuffer_t& ring, bool toWhole);
    Region_t(const Region_t& a, const Region_t& b, glo::RegionBase_t::RegionOperation_t operation);

    // Union, difference and intersection.
    Region_t operator+(const Region_t& other) const;
    Region_t operator-(const Region_t& other) const;
    Region_t operator&(const Region_t& other) const;
    Region_t& operator+=(const Region_t& other) { return *this = *this + other; }
    Region_t& operator-=(const Region_t& other) { return *this = *this - other; }
    Region_t& operator&=(const Region_t& other) { return *this = *this & other; }

    // The bounds in single precision, and all zeros for a region without points. A region that was
    // made from a rectangle gives that back as it was, until the bounds are calculated anew.
    const Rect_t& BoundingRect() const;
    void CalculateBoundingRect() const;

    bool Contains(const Point_t& point) const;
    bool RectIntersectsRegion(const Rect_t& rect) const;

    // A ring for each contour. Holes are not marked: fill them by the even-odd rule.
    glo::AutoPtr<PointBufferList_t> CreatePointBufferList() const;

private:
    glo::RegionBase_t mPolygons;
    mutable std::optional<Rect_t> mBounds;  // none until they are asked for
};

}  // namespace gdi
