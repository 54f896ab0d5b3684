#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"

// Choosing a level and a search box, and walking over the regions that they select.
namespace unt {

// Chooses the most detailed level whose resolution is at most `bits`, or else the coarsest, and
// then goes `step` levels up (coarser) or down. Only levels with features count, and the highest
// level of several is reached only by a step. Gives the resolution of the level chosen.
std::uint8_t MDB_set_rsltn(MDB_work_area_type& wa, std::uint8_t bits, int step);

// Searches the box around a circle, but not what lies wholly in the box around the inner circle:
// a growing search need not look twice. The radii are in semicircles; 0 is no inner circle.
void MDB_set_srch_bbox(MDB_work_area_type& wa, const scposn_type& centre, std::uint32_t outer,
                       std::uint32_t inner);

inline void MDB_set_srch_prg_cb(MDB_work_area_type& wa, SearchProgress_t callback, void* data) {
    wa.prg_cb = callback;
    wa.prg_data = data;
}

// The regions of the current level that meet the search box, by ascending number; then NotFound.
// The box may shrink between two steps.
Status_t MDB_get_1st_rgn(MDB_work_area_type& wa, std::uint16_t& region);
Status_t MDB_get_nxt_rgn(MDB_work_area_type& wa, std::uint16_t& region);

// One step of the walk at a level. The region found is the current one.
Status_t mdb_get_nxt_rgn(MDB_work_area_type& wa, std::size_t level);

// Right across the 180° meridian, like the two functions below.
constexpr bool MDB_pnt_in_bbx(const MDB_bbox_type& box, const scposn_type& position) {
    return box.south <= position.lat && position.lat <= box.north && box.SpansLon(position.lon);
}

constexpr bool mdb_rgn_in_bbx(const MDB_bbox_type& box, const MDB_bbox_type& region) {
    return box.south <= region.south && region.north <= box.north && box.SpansLon(region.east) &&
           box.EastOfWestEdge(region.west) <= box.EastOfWestEdge(region.east);
}

inline bool mdb_bbox_in_search_bbox(const MDB_bbox_type& box, const SearchFields_t& search) {
    return MDB_bbxs_ovrlp(box, search.srch_bbox) && !mdb_rgn_in_bbx(search.skip_bbox, box);
}

}  // namespace unt
