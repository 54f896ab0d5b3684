#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"
#include "UNT/road/rte_work_area.h"

// Which vias a stretch of road passes. Both need `wa.shaped`.
namespace unt {

// Nodes are the map's own, and in the order in which the search meets them.
struct Stretch_t {
    scposn_type from_posn{}, to_posn{};
    std::uint32_t from_node = gcNone, to_node = gcNone;
    std::uint32_t link_id = gcNoId24;
};

// Moves `stage` on over all the vias in a row that the stretch passes.
Status_t RTE_calc_shaped_routing_destination(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                             const Stretch_t& stretch, SearchDirection_t direction,
                                             std::uint8_t& stage);

// Whether the link's shape meets the via's circle.
Status_t do_link_seg_and_shape_point_intersect(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                               const Stretch_t& stretch, const Via_t& via,
                                               bool& hit);

}  // namespace unt
