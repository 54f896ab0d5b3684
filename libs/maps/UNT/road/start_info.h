#pragma once

#include <cstdint>
#include <string>

#include "GEO/position.h"
#include "UNT/core/bytes.h"

namespace unt {

struct MDB_nrst_linfo_type;
struct MDB_rte_cfg_type;

// A link of some map.
struct MapLink_t {
    std::uint32_t map_id = 0;
    std::uint32_t link_id = gcNone;
};

// What the caller knows of a position that is to be snapped to a road. Every pointer may be null.
struct MDB_rte_start_info_type {
    scposn_type posn{};
    std::uint32_t max_dist = 0;                        // metres
    const MDB_nrst_linfo_type* given_linfo = nullptr;  // the line that it is known to lie on
    std::uint32_t pref_label = 0;                      // that the road should have; 0, gcNone: any
    bool no_node_snap = false;                         // it is not moved onto a node nearby
    bool snap_flag = false;                            // it is a start, and so is left

    std::uint8_t heading = 0;  // in 1/256 of a turn, clockwise from north
    bool use_heading = false;

    bool road_only = false;        // a direction of travel that is prescribed must be kept to
    bool check_access = false;     // needs `rte_cfg`
    std::uint32_t side_value = 0;  // the penalty for the wrong side of the road; gcNone: none
    const MDB_rte_cfg_type* rte_cfg = nullptr;
    const scposn_type* trip_start = nullptr;  // tells when a via or destination will be reached

    const std::uint32_t* node_ref = nullptr;
    std::wstring street_name{};  // empty: any
    std::uint8_t dest_type = 0;
    const MapLink_t* link_ref = nullptr;

    bool IsStart() const { return snap_flag; }
};

}  // namespace unt
