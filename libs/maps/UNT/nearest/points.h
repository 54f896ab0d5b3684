#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

namespace unt {

struct MDB_nrst_pinfo_type {
    std::uint32_t pnt_ref = 0;  // 0 in an empty slot
    std::uint32_t dist = 0;     // from the position, or along the route
    scposn_type posn{};
    std::uint32_t brand_id = 0;  // the brand that let it pass, or else gcNone
    std::uint32_t map_id = 0;
};

struct MDB_rte_pnt_info_type {
    scposn_type posn{};
    std::uint32_t dist = 0;  // along the route, up to here
};

// Which tests a point must pass. Those from 5 to 9 are run, but rank nothing.
enum class PointSearch_t : std::uint8_t {
    Ahead = 0,       // heading, and the highway of an exit
    Category = 1,    // categories, name, phone
    Name = 2,        // name or brand, phone
    AlongRoute = 3,  // route, name or brand, phone
    Phone = 4,
    UnrankedBrand = 5,
    UnrankedName = 6,
    UnrankedAlongRoute = 7,
    UnrankedPhone = 8,
    Unranked = 9,
    Any = 10,
};

// Each kind of search reads only its own members. Texts are in the map's code page.
struct MDB_nrst_pnt_input_type {
    PointSearch_t kind = PointSearch_t::Any;

    // Angles of which 2^32 are a full turn, clockwise from north.
    std::int32_t heading = 0, tolerance = 0;
    std::string_view exit_name{};  // empty: any

    std::uint32_t cat_mask = gcNone;  // one of these categories; gcNone: any
    bool need_phone = false;

    // One of the point's names must contain the pattern, which is in capitals; empty: any.
    std::string_view pattern{};
    std::uint16_t text_buf_sz = 151;  // names are cut to one byte less
    bool alnum_only = false;
    bool partial = false;  // it is enough that the pattern's characters occur in their order
    // With `alias_type_test`, aliases of these types count too, and not only those of type 0.
    std::span<const std::uint8_t> alias_types{};
    bool alias_type_test = false;

    std::span<const std::uint32_t> brands{};  // ascending

    // The point must lie near `route`, and not as near to `excl`. There, an odd latitude says that
    // no segment leads on to the next record.
    std::span<const MDB_rte_pnt_info_type> route{}, excl{};
    std::uint32_t max_route_dist = 0;
    bool reverse = false;  // what lies behind the route's end is left out, not before its start

    const std::uint8_t* mode = nullptr;  // unless 0, Chinese names may match by their readings
};

// The best points of the current level in the search box that pass the point filter and the input,
// nearest first. `point` ends up as the best one. NotFound when there is none.
Status_t MDB_get_nrst_pnts(MDB_work_area_type& wa, const scposn_type& position,
                           MDB_upnt_type& point, std::span<MDB_nrst_pinfo_type> results,
                           const MDB_nrst_pnt_input_type* input = nullptr);

}  // namespace unt
