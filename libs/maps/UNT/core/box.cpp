/*
 * Converts boxes to and from geo::Box_t and forms the surrounding box and the common part of two.
 */
#include "UNT/core/box.h"

#include <algorithm>

#include "GEO/box.h"

namespace unt {

MDB_bbox_type MDB_bbox_type::cvt(const geo::Box_t& box) {
    return {box.North(), box.East(), box.South(), box.West()};
}

MDB_bbox_type::operator geo::Box_t() const {
    return {geo::Position_t(north, east), geo::Position_t(south, west)};
}

MDB_bbox_type MDB_add_bbxs(const MDB_bbox_type& a, const MDB_bbox_type& b) {
    return {std::max(a.north, b.north), std::max(a.east, b.east), std::min(a.south, b.south),
            std::min(a.west, b.west)};
}

MDB_bbox_type MDB_combine_bbxs(const MDB_bbox_type& a, const MDB_bbox_type& b) {
    const bool aIsWider = a.Width() >= b.Width();
    const MDB_bbox_type& wide = aIsWider ? a : b;
    const MDB_bbox_type& narrow = aIsWider ? b : a;
    // Each side edge is the narrower box's if the wider one spans it. For 170 to -170 and -175 to
    // -160 degrees, -175 is spanned and -160 is not, which gives -175 to -170.
    return {.north = std::min(a.north, b.north),
            .east = wide.SpansLon(narrow.east) ? narrow.east : wide.east,
            .south = std::max(a.south, b.south),
            .west = wide.SpansLon(narrow.west) ? narrow.west : wide.west};
}

}  // namespace unt
