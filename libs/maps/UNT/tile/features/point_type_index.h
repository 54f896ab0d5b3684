#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/core/work_area.h"

// A tile may tell, region by region, where the points of each type lie. The iteration over points
// does not use it.
namespace unt {

inline bool mdb_pti_exists(const RgnFields_t& rgn) {
    return rgn.pti.sz != 0;
}

// Merges the types of the current region into the list; new ones that exceed `capacity` are left
// out. NotFound when the index has nothing for the region.
Status_t mdb_pti_get_types_in_rgn(MDB_work_area_type& wa, TypeList_t& list, std::size_t capacity);

// Merges the types of all regions of the current level that meet the box into the list, as
// mdb_pti_get_types_in_rgn() does for one region. Ends a running iteration. `covered` grows by the
// box of each region that had types, and starts anew when the list is empty.
Status_t MDB_pti_get_types_in_bbox(MDB_work_area_type& wa, TypeList_t& list, std::size_t capacity,
                                   const MDB_bbox_type& box, MDB_bbox_type* covered = nullptr);

// How far the search for ranges has come in a region.
struct MDB_pti_sws_type {
    std::uint32_t rec = 0;  // the next record to try, from 0
    std::size_t elem = 0;   // the element of the filter that is searched for
    bool is_placed = false;
};

inline void mdb_pti_reset_sws(MDB_pti_sws_type& state) {
    state = {};
}

// Points of one type that follow each other.
struct PointRange_t {
    std::uint32_t first_ref = 0;
    std::uint32_t last_ref = 0;
    std::uint32_t offset = 0;  // of the first, for MDB_get_pnt_at_offset()
};

// The next range of the current region whose type passes the filter. NotFound at the end, and for
// an empty inclusive filter.
Status_t mdb_pti_get_next_point_range(MDB_work_area_type& wa, const mpl::Filter_t& filter,
                                      MDB_pti_sws_type& state, PointRange_t& range);

}  // namespace unt
