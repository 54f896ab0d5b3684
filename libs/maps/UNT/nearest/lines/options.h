#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "UNT/core/bytes.h"

namespace unt {

struct MDB_lnk_dscrptr_type;
struct MDB_uline_type;
struct MDB_work_area_type;

// Narrows the lines that a search looks at.
struct mdb_dsrd_id_info_type {
    enum Kind_t : std::uint8_t {
        NetLines = 0,   // those of `links`, in place of those of the search box
        OfLink = 1,     // `id` is their link
        WithLabel = 2,  // `id` is one of their link's labels
        WithAddresses = 3,
    };

    Kind_t kind = OfLink;
    std::uint32_t id = gcNone;
    const MDB_lnk_dscrptr_type* links = nullptr;
};

struct _MDB_rte_link_activity_type {
    std::uint8_t vehicle_type = 0;
    std::uint8_t vehicle_subtype = 0xFF;  // that is, none
};

// Values of a start's `dest_type`.
namespace dest_type {
inline constexpr std::uint8_t gcAny = 0;
inline constexpr std::uint8_t gcPlace = 1;  // no tunnels or ramps; a car park's entrance is best
inline constexpr std::uint8_t gcAboveGround = 2;
inline constexpr std::uint8_t gcAsConfigured = 3;  // what the route avoids
}  // namespace dest_type

using LineFilter_t = bool (*)(MDB_work_area_type& wa, const MDB_uline_type& line, void* data);
using LineClassLevels_t = std::array<std::uint8_t, 16>;

// What ranks before distance, in this order: access for the vehicle, not being avoided, the
// address line, the street's name. What the pointers lead to stays the caller's.
struct mdb_get_nrst_lines_options_type {
    const mdb_dsrd_id_info_type* dsrd_id = nullptr;
    const _MDB_rte_link_activity_type* activity = nullptr;
    std::wstring_view street_name{};  // is to contain one of the road's names
    bool penalize_walkways = false;
    LineFilter_t line_fltr_cb = nullptr;  // a line for which it answers false is no candidate
    void* line_fltr_data = nullptr;
    bool prefer_addr_line = false;  // an alley nearby, or one that lies before the named street
    bool prefer_parking = false;    // a car park's entrance that no other road lies before

    // Avoidance levels as a route's configuration has them. Only the highest level counts here.
    const std::uint8_t* vehicle_type = nullptr;
    const std::array<std::uint8_t, 4>* road_class_avoid = nullptr;
    const LineClassLevels_t* line_class_avoid = nullptr;
    const std::array<std::uint8_t, 4>* surface_avoid = nullptr;  // of which three count
    const std::uint8_t* tunnel_avoid = nullptr;
};

inline void mdb_init_get_nrst_lines_options_type(mdb_get_nrst_lines_options_type& options) {
    options = {};
}

// Where the kind of destination asks for it, fills `level` (or `levels`) and lets the options point
// to it. `configured` may be null.
void mdb_set_nrst_lines_tunnel_avoidance_from_dest_type(mdb_get_nrst_lines_options_type& options,
                                                        std::uint8_t destType,
                                                        const std::uint8_t* configured,
                                                        std::uint8_t& level);
void mdb_set_nrst_lines_feature_type_avoidance_from_dest_type(
    mdb_get_nrst_lines_options_type& options, std::uint8_t destType,
    const LineClassLevels_t* configured, LineClassLevels_t& levels);

}  // namespace unt
