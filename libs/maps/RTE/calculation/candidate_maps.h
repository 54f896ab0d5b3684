#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "RTE/calculation/request.h"
#include "UNT/core/work_area.h"

// The maps that a caller offers, and in which order they are tried for a position.
namespace unt {

using CandidateMaps_t = std::vector<MDB_rte_map_info_type>;
using MapVisitor_t = std::function<Status_t(MDB_rte_map_info_type&)>;

// Counts `size` bytes against a buffer, by taking them off its end. False when they don't fit.
inline bool TakeRoom(std::span<std::byte>& room, std::size_t size) {
    if (size > room.size()) {
        return false;
    }
    room = room.first(room.size() - size);
    return true;
}

// Calls `visit` with each routable map that the request's enumeration offers, until that answers
// other than Ok. Afterwards the configuration's `map_cache_max` is no more than node ids have room
// for, whatever the enumeration has made of it.
Status_t ForEachRoutableMap(const MDB_rte_srch_wa_type& request, const MDB_bbox_type& startBox,
                            const MDB_bbox_type& goalBox, const MapVisitor_t& visit);

const MDB_rte_map_info_type* FindMap(std::span<const MDB_rte_map_info_type> maps,
                                     std::uint32_t mapId);

inline bool AreOfOneSeries(const MDB_map_info_tag_type& a, const MDB_map_info_tag_type& b) {
    return a.map_family == b.map_family && a.map_kind == b.map_kind;
}

// Whether `a` is to be tried before `b`: one that the caller prefers, a detailed one, one that is
// drawn on top, one of the preferred family, a newer one, one that holds the `sort_point`.
bool cmp_maps(const MDB_rte_map_info_type& a, const MDB_rte_map_info_type& b);

// Opens the map in `tile`, unless it is open there, and lets only its roads through the filter.
Status_t OpenRoadsOf(const MDB_rte_map_info_type& map, MDB_work_area_type& tile);

// Whether the tile covers less than its box: MDB_get_nrst_clip_poly() tells what.
bool IsClipped(const MDB_work_area_type& tile);

}  // namespace unt
