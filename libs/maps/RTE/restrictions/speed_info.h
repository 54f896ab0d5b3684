#pragma once

#include <cstdint>

#include "RTE/restrictions/speed_limits.h"

// The speed limits of a link, to show them.
namespace unt {

struct MDB_work_area_type;

// The speed limits of an adjacency of the node. The second limit is an advised one, the third one
// by law. For an adjacency without a link, the link's own is that of `linkId` in the open tile
// `wa`.
Status_t MDB_get_speed_lmt_info(MDB_work_area_type& wa, const MDB_rte_nod_wa_type& map,
                                const MDB_rte_cfg_type& cfg, const NodeSite_t& site,
                                MDB_adj_node_info_type adj, std::uint32_t linkId,
                                MDB_speed_lmt_info_type& info);

// The link's own limit, and no other.
Status_t MDB_get_link_speed_lmt_info(MDB_work_area_type& wa, std::uint32_t linkId,
                                     MDB_speed_lmt_info_type& info);

}  // namespace unt
