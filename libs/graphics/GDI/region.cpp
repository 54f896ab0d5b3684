/*
 * Builds areas from rectangles or rings, combines them and answers questions about them. The
 * polygon set does the geometry, and the operators make a new region from two others. Bounds are
 * worked out on first demand and then kept beside the polygons.
 */
#include "GDI/region.h"

#include <cmath>
#include <span>
#include <utility>
#include <vector>

namespace gdi {

namespace {

// Adds a half towards the value's own sign and cuts off the fraction: 2.5 becomes 3, -1.5 becomes
// -2 and 0.4 becomes 0.
double Whole(double value) {
    return std::trunc(value + std::copysign(0.5, value));
}

Point_t InSinglePrecision(const gpc_vertex& vertex) {
    return {static_cast<float>(vertex.x), static_cast<float>(vertex.y)};
}

}  // namespace

Region_t::Region_t(const Rect_t& rect)
    : Region_t({rect.TopLeft(), rect.TopRight(), rect.BottomRight(), rect.BottomLeft()}, false) {
    // Keeps the rectangle as given, even with a negative width, which bounds taken from the
    // corners would turn into a positive one.
    mBounds = rect;
}

Region_t::Region_t(const PointBuffer_t& ring, bool toWhole) {
    // The contour below counts its vertices in an `int`, so the size must be checked before the
    // cast.
    if (!std::in_range<int>(ring.size())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    std::vector<gpc_vertex> vertices;
    vertices.reserve(ring.size());
    for (const auto& [x, y] : ring) {
        vertices.push_back(toWhole ? gpc_vertex{Whole(x), Whole(y)} : gpc_vertex{x, y});
    }
    mPolygons.AddContour({static_cast<int>(vertices.size()), vertices.data()});
}

// Leaves `mBounds` empty. The compound operators assign such a result, and so drop the bounds of
// the old area as well.
Region_t::Region_t(const Region_t& a, const Region_t& b,
                   glo::RegionBase_t::RegionOperation_t operation)
    : mPolygons(a.mPolygons, b.mPolygons, operation) {}

Region_t Region_t::operator+(const Region_t& other) const {
    return {*this, other, glo::RegionBase_t::RegionUnion};
}

Region_t Region_t::operator-(const Region_t& other) const {
    return {*this, other, glo::RegionBase_t::RegionDifference};
}

Region_t Region_t::operator&(const Region_t& other) const {
    return {*this, other, glo::RegionBase_t::RegionIntersection};
}

const Rect_t& Region_t::BoundingRect() const {
    if (!mBounds) {
        CalculateBoundingRect();
    }
    return *mBounds;
}

void Region_t::CalculateBoundingRect() const {
    gpc_vertex maximum{};
    gpc_vertex minimum{};
    // The maximum comes first here, while the rectangle below takes the minimum first.
    mPolygons.Extents(maximum, minimum);
    mBounds = Rect_t(InSinglePrecision(minimum), InSinglePrecision(maximum));
}

bool Region_t::Contains(const Point_t& point) const {
    return mPolygons.Contains({point.x, point.y});
}

bool Region_t::RectIntersectsRegion(const Rect_t& rect) const {
    // Intersects in full and looks whether anything is left, so a rectangle that lies wholly in a
    // hole does not count.
    return !(Region_t(rect) & *this).mPolygons.IsNull();
}

glo::AutoPtr<PointBufferList_t> Region_t::CreatePointBufferList() const {
    auto rings = std::make_unique<PointBufferList_t>();
    for (const gpc_vertex_list& contour : mPolygons) {
        PointBuffer_t& ring = rings->Append();
        ring.reserve(contour.count);
        for (const gpc_vertex& vertex : std::span(contour.vertices, contour.count)) {
            ring.push_back({vertex.x, vertex.y});
        }
    }
    return rings;
}

}  // namespace gdi
