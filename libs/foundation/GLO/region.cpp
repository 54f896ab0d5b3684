/*
 * Implements a region as the owner of one gpc_polygon, with the work done by the polygon
 * functions. The operations that change a region pass its polygon both as subject and as result.
 * That works because gpc_polygon_clip has read both inputs before it frees the subject, and so a
 * region may also be combined with itself.
 */
#include "GLO/region.h"

namespace glo {

RegionBase_t::vertex_iterator& RegionBase_t::vertex_iterator::operator++() {
    // The comparison adds 1 or 0, so with 4 vertices the index goes from 3 to 4 and stays there.
    mIndex += mIndex < mContour->count;
    return *this;
}

// Compares the address of the contour, not its vertices, so both ends of a loop must come from the
// same region.
bool RegionBase_t::vertex_iterator::Equals(const vertex_iterator& other) const {
    return mContour == other.mContour && mIndex == other.mIndex;
}

RegionBase_t::polyline_iterator& RegionBase_t::polyline_iterator::operator++() {
    mIndex += mIndex < mPolygon->count;
    return *this;
}

bool RegionBase_t::polyline_iterator::Equals(const polyline_iterator& other) const {
    return mPolygon == other.mPolygon && mIndex == other.mIndex;
}

// Once the delegated constructor is done the object counts as built, so its destructor frees a
// partial copy if this throws.
RegionBase_t::RegionBase_t(const RegionBase_t& other) : RegionBase_t() {
    gpc_copy_polygon(&mPolygon, &other.mPolygon);
}

RegionBase_t::RegionBase_t(const RegionBase_t& a, const RegionBase_t& b,
                           RegionOperation_t operation)
    : RegionBase_t() {
    gpc_polygon_clip(static_cast<gpc_operation>(operation), &a.mPolygon, &b.mPolygon, &mPolygon);
}

void RegionBase_t::Assign(const RegionBase_t& other) {
    // Freeing first would otherwise empty the source as well.
    if (&other == this) {
        return;
    }
    gpc_free_polygon(&mPolygon);
    gpc_copy_polygon(&mPolygon, &other.mPolygon);
}

void RegionBase_t::Union(const RegionBase_t& other) {
    gpc_polygon_clip(gpc_union, &mPolygon, &other.mPolygon, &mPolygon);
}

void RegionBase_t::Subtract(const RegionBase_t& other) {
    gpc_polygon_clip(gpc_difference, &mPolygon, &other.mPolygon, &mPolygon);
}

void RegionBase_t::Intersect(const RegionBase_t& other) {
    gpc_polygon_clip(gpc_intersection, &mPolygon, &other.mPolygon, &mPolygon);
}

void RegionBase_t::ExclusiveOr(const RegionBase_t& other) {
    gpc_polygon_clip(gpc_exclusive_or, &mPolygon, &other.mPolygon, &mPolygon);
}

// Appends the contour as it is, without joining it to those it overlaps.
void RegionBase_t::AddContour(const gpc_vertex_list& contour) {
    gpc_add_contour(&mPolygon, &contour, 0);
}

void RegionBase_t::Extents(gpc_vertex& maximum, gpc_vertex& minimum) const {
    gpc_polygon_extents(&mPolygon, &maximum, &minimum);
}

bool RegionBase_t::Contains(const gpc_vertex& point) const {
    return gpc_pnt_in_polygon(&mPolygon, &point);
}

bool RegionBase_t::IsEqual(const RegionBase_t& other) const {
    if (IsNull() || other.IsNull()) {
        return IsNull() && other.IsNull();
    }
    // Equal areas leave nothing in the exclusive-or. The clipping drops slivers from rounded
    // corners, so those do not make regions differ.
    return RegionBase_t(*this, other, RegionExclusiveOr).IsNull();
}

}  // namespace glo
