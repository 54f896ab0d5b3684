#pragma once

#include <cstdint>

#include "RTE/restrictions/node_site.h"

// Whether a toll is due. What it comes to is in fees.h. Every `search` may be null.
namespace unt {

// Walkers, cyclists and two kinds of road vehicle do not.
bool PaysCongestionCharges(const MDB_rte_cfg_type& cfg);

// Without a date of departure a timed charge is taken to be due.
Status_t rte_check_congestion_toll_applicability(const RTE_wa_type* search,
                                                 const MDB_rte_cfg_type& cfg,
                                                 const MDB_rte_restriction_type& charge,
                                                 const MDB_adj_node_info_type* adj,
                                                 const MDB_rte_node_info_type& node,
                                                 const MDB_rte_nod_wa_type& map, bool& applies);

// A booth costs nothing of its own when its road has a vignette, which is priced in its place, or
// only congestion charges that are not due. Failure when the graph lacks a stretch that it names.
Status_t rte_is_non_costed_toll_booth(RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                                      const MDB_rte_nod_wa_type& map,
                                      const MDB_rte_restriction_type& booth, bool& isFree);

}  // namespace unt
