#pragma once

#include <cstdint>

#include "RTE/restrictions/zones.h"
#include "UNT/road/estimates.h"

// What it costs to go through a restriction that concerns the vehicle and is in force. Any cost may
// be gcForbidden.
namespace unt {

// Where a restriction is met. Every pointer may be null.
struct RestrictionPassage_t {
    const MDB_adj_node_info_type* adj = nullptr;
    scposn_type position{};  // of the node
    // With 1, a truck near its destination gets no easier local access.
    std::uint8_t mode = 0;
    Zone_t* zone = nullptr;  // receives what an environmental zone says
};

// In seconds. `factor` may be null, and only spares working out a cosine.
std::uint32_t get_restriction_time_cost(const MDB_rte_cfg_type& cfg,
                                        const RTE_position_factor_type* factor,
                                        const scposn_type& destination,
                                        const MDB_rte_restriction_type& restriction,
                                        const RestrictionDetails_t& details,
                                        const MDB_rte_nod_wa_type& map,
                                        const RestrictionPassage_t& passage);

// In what the search minimises.
std::uint32_t get_restriction_cost(const RTE_wa_type& search,
                                   const MDB_rte_restriction_type& restriction,
                                   const RestrictionDetails_t& details,
                                   const MDB_rte_nod_wa_type& map,
                                   const RestrictionPassage_t& passage);

// The cost of being held up for so long; gcForbidden stays.
std::uint32_t CostOfDelay(const RTE_wa_type& search, std::uint32_t seconds);

}  // namespace unt
