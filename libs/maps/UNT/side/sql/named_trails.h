#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "UNT/core/box.h"
#include "UNT/core/status.h"
#include "UNT/side/sql/sql.h"

// The named trails of a map family, and the road links that they run along.
//
// A trail id has the slot of its database in the top byte, and the trail's number there below it.
// Failure stands for a closed work area, a slot that is not in use, and a database that can't be
// read. A search over all databases passes over such a one, and fails only when none is left.
namespace unt {

class HostIntf_t;

// Borrows the databases, so they must stay registered while it is open.
struct MDB_named_trail_wa_type {
    struct Slot_t {
        SQL_dbhndl_struct* hndl = nullptr;
        std::uint32_t db_idx = 0;
    };

    std::array<Slot_t, 64> db;
    std::uint8_t db_cnt = 0;
};

struct MDB_trail_type {
    std::uint32_t id = 0;  // without the slot
    std::uint32_t difficulty = 0, color = 0;
    std::uint32_t name_len = 0, desc_len = 0;  // in bytes, of the whole texts
    std::array<char, 151> name{};              // UTF-8, cut between characters
    std::array<char, 302> desc{};
};

struct MDB_trail_seg_type {
    std::uint32_t map_id = 0, link_id = 0, trail_id = 0, org_node_id = 0, dst_node_id = 0;
    scposn_type org_pnt{}, dst_pnt{};
};

struct MDB_trail_adj_type {
    std::uint32_t map_id = 0, link_id = 0, org_node_id = 0, dst_node_id = 0;
};

// NotFound when the host has no trails.
Status_t MDB_init_named_trail(MDB_named_trail_wa_type& wa, HostIntf_t& host);
// Failure when the slots were not as MDB_init_named_trail() left them.
Status_t MDB_close_named_trail(MDB_named_trail_wa_type& wa);
inline bool MDB_named_trail_is_open(const MDB_named_trail_wa_type& wa) {
    return wa.db_cnt != 0;
}

// The searches leave out what the output has no room for.

// Trails with a segment that begins in the box, by the distance of the nearest such beginning.
Status_t MDB_find_named_trail_ids(const MDB_named_trail_wa_type& wa, const MDB_bbox_type& box,
                                  const scposn_type& origin, std::span<std::uint32_t> ids,
                                  std::size_t& count);
// The pattern is one of SQL's LIKE.
Status_t MDB_find_trails_by_name(const MDB_named_trail_wa_type& wa, const std::string& pattern,
                                 std::span<std::uint32_t> ids, std::size_t& count);
// Without any room, `count` is how many there are.
Status_t MDB_find_trails_by_link(const MDB_named_trail_wa_type& wa, std::uint32_t mapId,
                                 std::uint32_t linkId, std::uint32_t orgNodeId,
                                 std::uint32_t dstNodeId, std::span<std::uint32_t> ids,
                                 std::size_t& count);
// The trail's links that begin in the box.
Status_t MDB_find_trail_adjs(const MDB_named_trail_wa_type& wa, const MDB_bbox_type& box,
                             std::uint32_t trailId, std::span<MDB_trail_adj_type> links,
                             std::size_t& count);

// No such trail is Ok, with both lengths 0.
Status_t MDB_get_trail_info(const MDB_named_trail_wa_type& wa, std::uint32_t trailId,
                            MDB_trail_type& trail);
// An empty buffer asks only for the size, which is 0 for no such trail. Full when it doesn't fit.
Status_t MDB_get_trail_icon(const MDB_named_trail_wa_type& wa, std::uint32_t trailId,
                            std::span<std::uint8_t> buffer, std::uint32_t& size);
// No such trail is a Failure.
Status_t MDB_get_trail_bbox(const MDB_named_trail_wa_type& wa, std::uint32_t trailId,
                            MDB_bbox_type& box);

// The segments that begin within a kilometre of the box, until `visit` answers false.
Status_t MDB_iterate_trail_segs(const MDB_named_trail_wa_type& wa, std::uint32_t trailId,
                                const std::function<bool(const MDB_trail_seg_type&)>& visit,
                                const MDB_bbox_type& box);

}  // namespace unt
