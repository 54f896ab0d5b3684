#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/road/graph/records.h"

// Every node block has a record for each link that its nodes use, with the link's id and what the
// route search weighs.
namespace unt {

struct MDB_rte_nod_wa_type;

// In `lnk_attrs`: single bits as masks, fields by their first bit.
namespace lnk_attr {
inline constexpr unsigned gcSpeedClassAt = 0, gcRoadClassAt = 4;  // 3 bits each
inline constexpr unsigned gcSpeedLimitAt = 8;  // 3 bits, and one for miles an hour
inline constexpr std::uint32_t gcOneWay = 1u << 3;
inline constexpr std::uint32_t gcToll = 1u << 7;
inline constexpr std::uint32_t gcTunnel = 1u << 12;
inline constexpr std::uint32_t gcControlledAccess = 1u << 13;

// Only format 2 has these. The README of this folder tells what they mean for a link's shape.
inline constexpr unsigned gcHeadFlagsAt = 16;
inline constexpr std::uint32_t gcStartsInBlock = 1u << 16;
inline constexpr std::uint32_t gcSingleStretch = 1u << 17;
inline constexpr std::uint32_t gcFirstStretchBends = 1u << 18;
inline constexpr std::uint32_t gcHasLevels = 1u << 19;
inline constexpr std::uint32_t gcHasSplits = 1u << 25;
}  // namespace lnk_attr

// Fills the record whose `blk_id` and `lnk_ndx` the caller has set, in either format. Without a
// `block` its header is read. `idOnly` spares the other fields, unless there is a cache to fill.
Status_t MDB_rte_get_link_info_by_index(const MDB_rte_nod_wa_type& rte,
                                        MDB_rte_link_info_frmt2_type& link,
                                        const MDB_rte_node_block_type* block,
                                        MDB_rte_adj_link_cache_type* cache, bool idOnly);

// Decodes record `link.lnk_ndx` of a block. Unless `full`, only what drawing needs: the id, the
// head, the speed limit and bits 12, 13, 25 and 29 of `lnk_attrs`.
Status_t mdb_get_link_info_frmt2(const MDB_nod_wa_type& nod, const MDB_rte_node_block_type& block,
                                 MDB_rte_link_info_frmt2_type& link, bool full, bool withOtherNode);

// The records of a block lie in runs of one line type. Finds the run that holds a record;
// mdb_rte_get_link_type_frmt2() reads run number `index`.
Status_t mdb_find_link_type_frmt2(const MDB_nod_wa_type& nod, const MDB_rte_node_block_type& block,
                                  std::uint8_t linkIndex, LinkTypeRun_t& run);
Status_t mdb_rte_get_link_type_frmt2(const MDB_nod_wa_type& nod,
                                     const MDB_rte_node_block_type& block, std::uint8_t index,
                                     LinkTypeRun_t& run);

// Finds the record of a link in the block at `blockIndex` of the table of locations. A link that
// is a single stretch and says so in its record has a `nodeCount` of 1.
Status_t mdb_get_lnk_node_info_frmt2(const MDB_work_area_type& wa, std::uint32_t linkId,
                                     std::uint32_t blockIndex, std::uint8_t& linkIndex,
                                     std::uint8_t* nodeCount);

// How many activities each kind of vehicle has. They are numbered through in this order.
inline constexpr std::array<std::uint8_t, 13> _MDB_rte_vehicle_subtype_count = {0, 0, 0, 0, 3, 3, 0,
                                                                                0, 0, 0, 3, 2, 0};

struct MDB_rte_link_activity_info_type {
    std::array<bool, 11> allowed{}, marked{};
};

// NotFound, and nothing written, in a tile without such data.
Status_t MDB_rte_get_link_activities(MDB_work_area_type& wa, std::uint32_t linkId,
                                     MDB_rte_link_activity_info_type& activities);

}  // namespace unt
