#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/road/graph/records.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/rte_work_area.h"

// Reads the restrictions of a routing graph, one at a time.
//
// Those on links lie in an area of a node block. A node that has some lists their offsets right
// behind its adjacencies, so `pos` is always the end that the adjacency reader tells. Those of a
// whole block or map follow each other in an area of their own.
//
// An iteration ends with NotFound. Its state points at the block and the cache that it began with.
// A cache may be null.
namespace unt {

// On links

// A type outside the mask is answered with Ok, no nodes and no data.
Status_t MDB_rte_get_restr(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                           MDB_rte_restriction_type& restriction, std::uint32_t offset,
                           MDB_rte_adj_link_cache_type* cache,
                           const MDB_rte_restr_type_mask_type& mask);

// Stops when `offsets` is full. An offset beyond the block's area is stored, and is a Failure.
Status_t MDB_get_restriction_offsets(const MDB_rte_nod_wa_type& map, FilePos_t pos,
                                     const MDB_rte_node_block_type& block,
                                     std::span<std::uint32_t> offsets, std::size_t& count);

// Moves `pos` behind a node's list of offsets.
Status_t mdb_move_past_restrictions(const MDB_rte_nod_wa_type& map,
                                    const MDB_rte_node_block_type& block, FilePos_t& pos);

struct LinkRestrictionWalk_t {
    unsigned reference_size = 0;  // 0 after the last
    mdb_fbuf_type references;
    const MDB_rte_node_block_type* block = nullptr;
    MDB_rte_adj_link_cache_type* cache = nullptr;
};

// Passes over the types outside the mask.
Status_t MDB_rte_get_first_link_level_restr(const MDB_rte_nod_wa_type& map, FilePos_t pos,
                                            const MDB_rte_node_block_type& block,
                                            LinkRestrictionWalk_t& walk,
                                            MDB_rte_restriction_type& restriction,
                                            MDB_rte_adj_link_cache_type* cache,
                                            const MDB_rte_restr_type_mask_type& mask);
Status_t MDB_rte_get_next_link_level_restr(const MDB_rte_nod_wa_type& map,
                                           LinkRestrictionWalk_t& walk,
                                           MDB_rte_restriction_type& restriction,
                                           const MDB_rte_restr_type_mask_type& mask);

// Of a block, which only format 2 has, and of the map

struct AreaRestrictionWalk_t {
    mdb_fbuf_type records;
    FilePos_t end = 0;
    bool has_flag_byte = false;  // each record says whether access class 12 is exempt
};

Status_t MDB_rte_get_first_block_level_restr(const MDB_rte_nod_wa_type& map,
                                             const MDB_rte_node_block_type& block,
                                             AreaRestrictionWalk_t& walk,
                                             MDB_rte_restriction_type& restriction);
Status_t MDB_rte_get_next_block_level_restr(const MDB_rte_nod_wa_type& map,
                                            AreaRestrictionWalk_t& walk,
                                            MDB_rte_restriction_type& restriction);
Status_t MDB_rte_get_first_nod_level_restr(const MDB_rte_nod_wa_type& map,
                                           AreaRestrictionWalk_t& walk,
                                           MDB_rte_restriction_type& restriction);
Status_t MDB_rte_get_next_nod_level_restr(const MDB_rte_nod_wa_type& map,
                                          AreaRestrictionWalk_t& walk,
                                          MDB_rte_restriction_type& restriction);

// Of all three levels in turn

struct RestrictionWalk_t {
    LinkRestrictionWalk_t links;
    AreaRestrictionWalk_t area;
    RestrictionLevel_t level = RestrictionLevel_t::Link;
};

// The mask holds at every level. `withLinks` is whether the node has restrictions of its own.
Status_t MDB_rte_get_first_restr_all_levels(
    const MDB_rte_nod_wa_type& map, FilePos_t pos, const MDB_rte_node_block_type& block,
    RestrictionWalk_t& walk, MDB_rte_restriction_type& restriction,
    MDB_rte_adj_link_cache_type* cache, const MDB_rte_restr_type_mask_type& mask, bool withLinks);
Status_t MDB_rte_get_next_restr_all_levels(const MDB_rte_nod_wa_type& map, RestrictionWalk_t& walk,
                                           MDB_rte_restriction_type& restriction,
                                           const MDB_rte_restr_type_mask_type& mask);

// The names by which callers outside the engine know the walks over one level.
inline constexpr auto& MDB_rte_get_first_restr = MDB_rte_get_first_link_level_restr;
inline constexpr auto& MDB_rte_get_next_restr = MDB_rte_get_next_link_level_restr;
inline constexpr auto& MDB_rte_get_first_block_restr = MDB_rte_get_first_block_level_restr;
inline constexpr auto& MDB_rte_get_next_block_restr = MDB_rte_get_next_block_level_restr;
inline constexpr auto& MDB_rte_get_first_nod_restr = MDB_rte_get_first_nod_level_restr;
inline constexpr auto& MDB_rte_get_next_nod_restr = MDB_rte_get_next_nod_level_restr;

// What a transport modifier asks of the vehicle. A map may hold higher kinds.
enum class ModifierKind_t : std::uint8_t {
    HigherThan = 0,
    HeavierThan = 1,
    Trailers = 2,
    Hazard = 3,
    LongerThan = 4,
    Approval = 5,
};

// A condition under which an administrative speed limit holds.
struct MDB_rte_trans_mod_type {
    ModifierKind_t kind{};
    std::uint16_t flags = 0;
    std::uint32_t value = 0;

    constexpr unsigned ValueSize() const { return Bits(flags, 0, 3); }
    constexpr bool IsMetric() const { return Bit(flags, 3); }
    constexpr bool IsLast() const { return Bit(flags, 4); }
};

// Reads the modifier at `pos`, and moves `pos` behind it.
Status_t MDB_rte_get_trans_mod(std::uint32_t& pos, const File_t& file,
                               MDB_rte_trans_mod_type& modifier);

}  // namespace unt
