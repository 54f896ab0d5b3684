#pragma once

#include <cstdint>

#include "UNT/road/nod_work_area.h"

namespace unt {

// What format 1 keeps of a link in the NOD file:
//
//      u8  bit 0: its nodes follow; bits 1-3: speed class; 4-6: road class; 7: guidance follows
//     u24  its first node
//     u16  count of its segment points
//          a bit for each of them, set for a node
//          guidance
struct LinkNodesRecord_t {
    std::uint8_t road_class = 0, speed_class = 0;
    bool has_nodes = false, has_guidance = false;
    std::uint32_t first_node = gcNone;
    std::uint16_t point_count = 0;
    FilePos_t node_bits_pos = 0;

    FilePos_t GuidancePos() const { return node_bits_pos + (point_count + 7) / 8; }
};

Status_t ReadLinkNodesRecord(const MDB_nod_wa_type& nod, FilePos_t pos, LinkNodesRecord_t& record);

}  // namespace unt
