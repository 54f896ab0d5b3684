#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"
#include "UNT/road/rte_work_area.h"

namespace unt {

// What it takes to use a link that may be closed to the vehicle.
struct AccessLimit_t {
    // Or gcForbidden: such a link serves only until the direction has reached one that is not.
    std::uint32_t seconds = 0;
    bool is_local_access = false;  // a truck may use it because the destination is near

    bool IsOpen() const { return seconds != gcForbidden; }
};

// Whether the vehicle may use the link, freely or at a price.
bool IsOpenToVehicle(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                     const MDB_adj_node_info_type& adj);

// For going on over `adj` from the entry, whose node lies at `position`.
AccessLimit_t AccessLimitOf(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                            const RTE_olist_entry_type& entry, const scposn_type& position,
                            const MDB_adj_node_info_type& adj);

}  // namespace unt
