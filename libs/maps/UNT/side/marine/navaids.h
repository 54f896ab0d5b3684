#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/work_area.h"

// A navigation aid, the local field at a point's `navaid_pos`: a buoy or beacon with up to seven
// lights, each with its sectors. Both iterations end with Failure, so go by the counts.
namespace unt {

struct MDB_lcl_navaid_type {
    std::uint8_t nav_buoy_colour = 0, nav_c = 0, nav_b = 0, nav_d = 0;
    bool nav_flag = false;
    std::uint32_t nav_v1 = gcNone, nav_v2 = gcNone, nav_v3 = gcNone;
    std::array<char, 4> nav_text{};  // cut to fit, with its zero
    std::uint8_t light_cnt = 0;
    std::uint32_t lights_pos = gcNone;
    std::uint16_t nav_tail = 0;
};

struct MDB_lcl_navaid_light_type {
    std::uint8_t nl_a = 0;
    bool nl_b = false;
    std::uint32_t nl_val = 0;
    std::uint16_t nl_period = 0;
    std::uint8_t nl_c = 0, nl_d = 0, nl_e = 0;
    bool sctr_first = false;  // its sectors have attributes
    std::uint8_t sctr_cnt = 0;
    std::uint32_t sctrs_pos = 0;
};

struct MDB_lcl_navaid_light_sector_type {
    std::uint16_t start = 0, end = 0;  // in tenths of a degree
    std::uint8_t colour = 0;
    std::uint16_t value = 0;
    std::uint8_t attr = 0;
    std::uint16_t attr2 = 0;
};

struct MDB_lcl_navaid_light_sws_type {
    explicit MDB_lcl_navaid_light_sws_type(const MDB_lcl_navaid_type& aid)
        : total(aid.light_cnt), pos(aid.lights_pos) {}

    std::uint8_t total, done = 0;
    FilePos_t pos;
};

struct MDB_lcl_navaid_light_sector_sws_type {
    explicit MDB_lcl_navaid_light_sector_sws_type(const MDB_lcl_navaid_light_type& light)
        : total(light.sctr_cnt), first_flag(light.sctr_first), pos(light.sctrs_pos) {}

    std::uint8_t total, done = 0;
    bool first_flag;
    FilePos_t pos;
    std::uint16_t first_start = 0;
};

// Failure for a point without the field.
Status_t MDB_get_lcl_navaid(const MDB_work_area_type& wa, std::uint32_t pos,
                            MDB_lcl_navaid_type& aid);
Status_t MDB_get_nxt_lcl_navaid_light(const MDB_work_area_type& wa,
                                      MDB_lcl_navaid_light_sws_type& state,
                                      MDB_lcl_navaid_light_type& light);
Status_t MDB_get_nxt_lcl_navaid_light_sector(const MDB_work_area_type& wa,
                                             MDB_lcl_navaid_light_sector_sws_type& state,
                                             MDB_lcl_navaid_light_sector_type& sector);

}  // namespace unt
