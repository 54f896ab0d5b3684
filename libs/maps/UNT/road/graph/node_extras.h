#pragma once

#include <cstdint>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/graph/records.h"
#include "UNT/road/rte_work_area.h"

// What lies behind a node's adjacencies: references to restrictions, and in format 2 the extended
// information with its entrances and elevations.
namespace unt {

// The place just behind the node's adjacencies.
Status_t mdb_move_past_adjacencies(const MDB_rte_nod_wa_type& map,
                                   const MDB_rte_node_block_type& block,
                                   const MDB_rte_node_info_type& node, FilePos_t& pos);

// Moves `pos` from the end of the node's adjacencies to its extended information.
Status_t MovePastReferences(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                            const MDB_rte_node_info_type& node, FilePos_t& pos);

// The entrances of stations that a node leads to, by their indexes in the map's table.
struct NodeEntrances_t {
    std::uint8_t count = 0;
    unsigned index_size = 0;  // bytes
    FilePos_t pos = 0;        // of the first index
};

// There are none in format 1. `extPos` may be null.
Status_t FindNodeEntrances(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                           const MDB_rte_node_info_type& node, const FilePos_t* extPos,
                           NodeEntrances_t& entrances);

struct MDB_rte_node_ext_info_type {
    std::uint8_t ext_flags = 0;  // the node's; 0 when it has no extended information
    std::uint8_t ext_byte_x = 0, ext_byte_y = 0;
    bool want_elev = false;  // this and `elev_kind` are set by the caller
    std::uint8_t elev_kind = 0;
    std::int16_t elev = gcUnknownElevation;
};

// A caller that has the node's block, its record or the place of its extended information passes
// them; what is null is read. In format 1 no node has any.
Status_t MDB_rte_get_node_ext_info_frmt2(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId,
                                         const MDB_rte_node_block_type* block,
                                         const MDB_rte_node_info_type* node,
                                         MDB_rte_node_ext_info_type& info, const FilePos_t* extPos);

// Elevations come in three kinds, each a base for the block and an offset for the node.

bool MDB_check_elev_in_map(const MDB_nod_wa_type& nod, std::uint8_t kind);
bool MDB_check_elev_in_node_block(const MDB_rte_node_block_type& block, std::uint8_t kind);

// NotFound when the map, the block or the node lacks that kind. What is null of the last three is
// read.
Status_t MDB_get_node_elev(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId, std::uint8_t kind,
                           std::int16_t& elevation, const MDB_rte_node_block_type* block = nullptr,
                           const MDB_rte_node_info_type* node = nullptr,
                           const FilePos_t* extPos = nullptr);

// The reader stands at the node's offsets, and `x` and `y` tell which it has.
Status_t mdb_get_node_elev_from_buffer(mdb_fbitbuf_tag_type& reader, std::uint8_t kind,
                                       std::uint8_t x, std::uint8_t y,
                                       const MDB_rte_node_block_type& block,
                                       std::int16_t& elevation);

}  // namespace unt
