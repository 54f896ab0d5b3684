#pragma once

#include <cstdint>

#include "UNT/core/bytes.h"

// What the class fields of a marine chart hold. Members named by a letter have a place in the
// format, and no meaning to the engine.
//
// Colours of lights: 0 none, 1 red, 2 green, 3 white, 4 blue, 5 yellow, 6 violet, 7 amber,
// 8 orange.
namespace unt {

// The value of a Depth, Height or Range field.
struct ClassDepth_t {
    std::uint8_t dh_unit = 0;     // a MDB_lcl_hgtdepth_type::Unit_t
    std::uint32_t dh_value = 0;   // a single value may be negative, in two's complement
    std::uint32_t dh_value2 = 0;  // the other end of a range
    std::uint8_t dh_flags = 0;
};

struct ClassColourAndStyle_t {
    std::uint8_t cl_colour = 0, cl_style = 0, cl_extra = 0;
};

inline constexpr std::uint8_t gcDangerHasValue = 5;

struct ClassDanger_t {
    std::uint8_t id_a = 0, id_b = 0, id_c = 0;
    std::uint32_t id_value = 0;  // when `id_b` is gcDangerHasValue
    std::uint8_t id_d = 0;       // what the value is: 1 a depth, 2 a height
};

struct ClassChartId_t {
    std::uint32_t chart_id = 0;  // for MDB_get_chart_metadata()
};

struct ClassMarineRoute_t {
    std::uint32_t route_val = 0;
};

struct ClassRecommendedRoute_t {
    std::uint8_t rr_a = 0;
    bool rr_b = false, rr_c = false;  // whether `rr_d` and `rr_e` are given
    std::uint16_t rr_code = 0, rr_d = 0, rr_e = 8;
    std::uint8_t rr_f = 0, rr_g = 0;
};

// The rhythm of a light; see MDB_get_1st_light_flash().
struct Flashes_t {
    std::uint8_t flash_cnt = 0;
    std::uint32_t flash_pos = 0;  // 0: the phases are not stored
};

struct ClassBuoy_t : Flashes_t {
    std::uint8_t by_buoy_colour = 0;  // a colour scheme of its body
    std::uint8_t by_light_colour = 0, by_light_char = 0;
    bool by_flag = false;
    std::uint32_t by_a = gcNone, by_b = gcNone, by_c = gcNone;
    std::uint16_t by_light_period = 0;
};

struct ClassLight_t : Flashes_t {
    std::uint8_t lt_char = 0, lt_b = 0, lt_c = 0;
    bool lt_flag = false;
    std::uint32_t lt_range1 = 0, lt_range2 = 0;
    std::uint16_t lt_period = 0, lt_dir = 0xFFFF;
    std::uint32_t lt_v1 = gcNone, lt_v2 = gcNone, lt_v3 = 0;
    std::uint8_t lt_d = 0, lt_colour = 0, lt_e = 0;
    std::uint32_t sctr_pos = 0, sctr_col_pos = 0;  // 0 for none; see MDB_get_1st_light_sctr()
};

}  // namespace unt
