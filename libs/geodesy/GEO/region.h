#pragma once

#include <utility>
#include <vector>

#include "GEO/box.h"
#include "GEO/polyline.h"
#include "GLO/region.h"
#include "GLO/smart_ptr.h"

namespace geo {

// An area on the earth, made of contours.
//
// Below it lies a plane with longitudes as x and latitudes as y, in semicircles. What crosses the
// 180° meridian is cut there into two contours.
class Region_t : public glo::RefCounter_t, public glo::RegionBase_t {
public:
    explicit Region_t(const Box_t& box);  // an empty box gives an empty region
    explicit Region_t(const Polyline_t& ring) : Region_t(ring, Box_t(ring)) {}
    // For callers that know the ring's box already.
    Region_t(const Polyline_t& ring, const Box_t& box) { AddContour(ring, box); }
    // A ring that does not cross the 180° meridian.
    explicit Region_t(const std::vector<scposn_type>& ring);

    // The ring may be open. Places that lie within two contours lie outside.
    void AddContour(const Polyline_t& ring, const Box_t& box);

    Region_t operator+(const Region_t& other) const { return {*this, other, RegionUnion}; }
    Region_t operator-(const Region_t& other) const { return {*this, other, RegionDifference}; }
    Region_t operator&(const Region_t& other) const { return {*this, other, RegionIntersection}; }
    Region_t& operator+=(const Region_t& other) { return Apply(&RegionBase_t::Union, other); }
    Region_t& operator-=(const Region_t& other) { return Apply(&RegionBase_t::Subtract, other); }
    Region_t& operator&=(const Region_t& other) { return Apply(&RegionBase_t::Intersect, other); }

    Box_t CalculateBoundingBox() const;

    bool Contains(const Position_t& position) const;
    bool Contains(const Box_t& box) const;  // looks at its corners; throws for an empty box
    bool BoxIntersectsRegion(const Box_t& box) const;

    // The contours as closed rings; false for a hole.
    std::vector<std::pair<Polyline_t, bool>> CreatePolylineList() const;
    std::vector<std::vector<scposn_type>> CreateMdbPolylineList() const;

private:
    Region_t(const Region_t& a, const Region_t& b, RegionOperation_t operation)
        : RegionBase_t(a, b, operation) {}
    Region_t& Apply(void (RegionBase_t::*operation)(const RegionBase_t&), const Region_t& other) {
        (this->*operation)(other);
        return *this;
    }
};

}  // namespace geo
