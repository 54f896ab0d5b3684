#pragma once

#include <cstdint>
#include <string>

#include "UNT/tile/opening/map_info.h"

namespace unt {

// A map that the caller offers to a route search.
struct MDB_rte_map_info_type {
    bool is_base_map = false;
    HostIntf_t* user_hndl = nullptr;
    std::string map_name;
    MDB_map_info_tag_type info;

    // The search sets these, to order the maps for one position.
    const scposn_type* sort_point = nullptr;
    const std::uint16_t* preferred_family = nullptr;
    bool caller_preferred = false;

    bool IsRoutable() const { return (info.info_flags & info_flag::gcRouting) != 0; }
};

// For callers that keep a record in one place and use it again. Otherwise none of these functions
// is needed.
inline void MDB_init_rte_map_info(MDB_rte_map_info_type& map) {
    map = {};
}
inline void MDB_create_rte_map_info(MDB_rte_map_info_type& map) {
    map = {};
}
inline void MDB_copy_rte_map_info(MDB_rte_map_info_type& to, const MDB_rte_map_info_type& from) {
    to = from;
}
inline void MDB_destroy_rte_map_info(MDB_rte_map_info_type&) {}

}  // namespace unt
