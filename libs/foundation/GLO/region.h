#pragma once

#include "GLO/polygon.h"

namespace glo {

// An area of the plane, made of contours: outer ones, and holes in them. Regions can be joined, cut
// and compared. Lines and points have no area and vanish when that is done.
class RegionBase_t {
public:
    enum RegionOperation_t : int {
        RegionDifference = gpc_difference,  // the first without the second
        RegionIntersection = gpc_intersection,
        RegionExclusiveOr = gpc_exclusive_or,
        RegionUnion = gpc_union,
    };

    // Valid while the region does not change. Incrementing the end iterator does nothing.
    class vertex_iterator {
    public:
        vertex_iterator(const gpc_vertex_list& contour, int index)
            : mContour(&contour), mIndex(index) {}

        const gpc_vertex& operator*() const { return mContour->vertices[mIndex]; }
        const gpc_vertex* operator->() const { return &**this; }
        vertex_iterator& operator++();
        bool Equals(const vertex_iterator& other) const;
        bool operator==(const vertex_iterator& other) const { return Equals(other); }

    private:
        const gpc_vertex_list* mContour;
        int mIndex;
    };

    class polyline_iterator {
    public:
        polyline_iterator(const gpc_polygon& polygon, int index)
            : mPolygon(&polygon), mIndex(index) {}

        const gpc_vertex_list& operator*() const { return mPolygon->contours[mIndex]; }
        const gpc_vertex_list* operator->() const { return &**this; }
        polyline_iterator& operator++();
        bool Equals(const polyline_iterator& other) const;
        bool operator==(const polyline_iterator& other) const { return Equals(other); }

        bool Positive() const { return mPolygon->holes[mIndex] == 0; }  // false for a hole
        vertex_iterator VertexListBegin() const { return {**this, 0}; }
        vertex_iterator VertexListEnd() const { return {**this, VertexListSize()}; }
        int VertexListSize() const { return (*this)->count; }

    private:
        const gpc_polygon* mPolygon;
        int mIndex;
    };

    RegionBase_t() = default;
    RegionBase_t(const RegionBase_t& other);
    RegionBase_t(const RegionBase_t& a, const RegionBase_t& b, RegionOperation_t operation);
    ~RegionBase_t() { gpc_free_polygon(&mPolygon); }
    RegionBase_t& operator=(const RegionBase_t& other) {
        Assign(other);
        return *this;
    }
    void Assign(const RegionBase_t& other);

    void Union(const RegionBase_t& other);
    void Subtract(const RegionBase_t& other);
    void Intersect(const RegionBase_t& other);
    void ExclusiveOr(const RegionBase_t& other);
    void AddContour(const gpc_vertex_list& contour);  // an outer one, copied

    bool IsNull() const { return mPolygon.count == 0; }
    polyline_iterator begin() const { return {mPolygon, 0}; }
    polyline_iterator end() const { return {mPolygon, mPolygon.count}; }

    // Both corners stay as they are when the region has no vertex.
    void Extents(gpc_vertex& maximum, gpc_vertex& minimum) const;
    bool Contains(const gpc_vertex& point) const;
    bool IsEqual(const RegionBase_t& other) const;  // whether both cover the same area

private:
    gpc_polygon mPolygon{};
};

}  // namespace glo
