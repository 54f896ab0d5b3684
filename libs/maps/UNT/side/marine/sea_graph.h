#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "UNT/core/box.h"
#include "UNT/core/subfile_fields.h"

// The MAR subfile of a tile in a container: a graph of waterways, with a layer for each depth.
// The readers work in the current layer, and answer Failure for an index beyond its table.
namespace unt {

class HostIntf_t;

// The field of a node's record whose top bit is its `marker`.
enum class MarkerKind_t : std::uint8_t { None, Radius, Adjacency, BackAdjacency };

struct mdb_mar_lyr_info_t {
    std::uint32_t index = gcNone;
    std::int32_t depth = 0;
    MarkerKind_t marker_kind = MarkerKind_t::None;
    bool has_marker2 = false;
    Table_t node, adj, bk, vblk, brg;  // `bk`: the adjacencies again, by their second nodes
    Table_t vtx;                       // `sz` and `cnt` are those of one block
    std::uint32_t rad_ofs = 0, rad_sz = 0;
    std::uint8_t vtx_ndx_bits = 0, vblk_bits = 0, rad_bits = 0, rad_scale = 0;
};

struct mdb_mar_wa_t {
    File_t file;
    std::uint32_t map_id = 0;
    Table_t lyr_tbl;  // in increasing depth
    mdb_mar_lyr_info_t cur_lyr;
};

struct mdb_mar_node_t {
    std::uint32_t node_ndx = 0;  // set by the caller
    std::uint32_t rad_pos = gcNone;
    std::uint32_t adj_first = 0, adj_cnt = 0, bk_first = 0, bk_cnt = 0;
    bool marker = false, marker2 = false;
};

inline constexpr std::uint32_t gcNoMarNode = 0xFFFFFF;

// An adjacency as one of its nodes sees it.
struct mdb_mar_adj_t {
    std::uint32_t other_node = gcNoMarNode;
    std::array<bool, 2> vtx_flags{};
    std::array<scposn_type, 2> vtx{};
};

struct mdb_mar_adj_read_wa_t {
    std::uint64_t remaining = 0;
    mdb_mar_node_t node;  // set by the caller, as mdb_mar_read_node() gave it
};

// Makes the first layer current, if there is one. NotFound when the tile has no such subfile.
Status_t mdb_mar_read_header(mdb_mar_wa_t& wa, const std::string& tileName, HostIntf_t& host,
                             std::uint32_t mapId);
Status_t mdb_mar_read_layer_header(const mdb_mar_wa_t& wa, std::uint32_t index,
                                   mdb_mar_lyr_info_t& layer);
// The first layer that is at least as deep; NotFound when none is.
Status_t mdb_mar_open_layer_at_depth(mdb_mar_wa_t& wa, std::int32_t depth);

Status_t mdb_mar_read_node(const mdb_mar_wa_t& wa, mdb_mar_node_t& node);

// NotFound when the adjacency is seen from its second node and has no first.
Status_t mdb_mar_read_adj(const mdb_mar_wa_t& wa, std::uint32_t index, std::uint32_t fromNode,
                          mdb_mar_adj_t& adj);
Status_t mdb_mar_read_bk_adj(const mdb_mar_wa_t& wa, std::uint32_t index, std::uint32_t fromNode,
                             mdb_mar_adj_t& adj);
// A node's own adjacencies, then those that lead to it, then NotFound.
Status_t mdb_mar_read_frst_adj(const mdb_mar_wa_t& wa, mdb_mar_adj_read_wa_t& walk,
                               mdb_mar_adj_t& adj);
Status_t mdb_mar_read_nxt_adj(const mdb_mar_wa_t& wa, mdb_mar_adj_read_wa_t& walk,
                              mdb_mar_adj_t& adj);

Status_t mar_read_vtx(const mdb_mar_wa_t& wa, std::uint32_t reference, scposn_type& position,
                      bool& flag);

inline constexpr std::uint8_t gcNoRadius = 255;

// The entry gcNone gives 0, where the node has radii at all.
Status_t mdb_mar_read_radius(const mdb_mar_wa_t& wa, const mdb_mar_node_t& node,
                             std::uint32_t entry, std::uint8_t& radius);

// NotFound for a node without a bridge; gcNone for a bridge of unknown height.
Status_t mdb_mar_read_bridge_height(const mdb_mar_wa_t& wa, std::uint32_t node,
                                    std::uint32_t& height);

}  // namespace unt
