#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"

// Styles and measures in local fields. `pos` is a member of MDB_lcl_field_type. Unless a function
// says otherwise, gcNone gives a result of zeros with Ok, and a field of length 0 is a Failure.
namespace unt {

// Failure without the field, or when the tile declares it with an unfit size.
Status_t MDB_get_lcl_color_style(const MDB_work_area_type& wa, std::uint32_t pos,
                                 std::uint8_t& colour, std::uint8_t& style);
Status_t MDB_get_lcl_fill_style(const MDB_work_area_type& wa, std::uint32_t pos, std::uint8_t& fill,
                                std::uint8_t& style, std::uint8_t& colour);
Status_t MDB_get_lcl_pnt_symbol(const MDB_work_area_type& wa, std::uint32_t pos,
                                std::uint32_t& symbol);

struct MDB_lcl_genlvl_type {
    std::uint8_t genlvl_lo = 0, genlvl_hi = 0;
};
// Failure without the field, or when the tile declares it with an unfit size.
Status_t MDB_get_lcl_line_genlvl(const MDB_work_area_type& wa, std::uint32_t pos,
                                 MDB_lcl_genlvl_type& levels);

struct MDB_lcl_clear_info_tag_type {
    std::uint32_t flags = 0;
    std::uint32_t clear_val1 = 0, clear_val2 = 0, clear_val3 = 0, clear_val4 = 0;
};
Status_t MDB_get_lcl_clear_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                MDB_lcl_clear_info_tag_type& clearance);

struct MDB_lcl_hgtdepth_type {
    enum Unit_t { Feet, TenthsOfAFoot, Metres, TenthsOfAMetre };

    std::uint32_t flags = 0;
    std::uint32_t value = 0;

    bool IsGiven() const { return Bit(flags, 0); }
    Unit_t Unit() const { return static_cast<Unit_t>(Bits(flags, 1, 2)); }
};
Status_t MDB_get_lcl_hgtdepth(const MDB_work_area_type& wa, std::uint32_t pos,
                              MDB_lcl_hgtdepth_type& height);

struct MDB_lcl_txtfnt_type {
    std::uint32_t font = 0, font_b = 0, font_c = 0, size = 0;
    std::uint8_t flag_a = 0, flag_b = 0, extra = 0;
    std::uint8_t present = 0;  // bit 0: the font is given; bit 1: `extra` is
};
Status_t MDB_get_lcl_txtfnt(const MDB_work_area_type& wa, std::uint32_t pos,
                            MDB_lcl_txtfnt_type& font);

struct MDB_lcl_airptdat_type {
    std::uint32_t flags = 0;
    std::uint32_t value = 0;  // the low bits of a wider one
};
Status_t MDB_get_lcl_airptdat(const MDB_work_area_type& wa, std::uint32_t pos,
                              MDB_lcl_airptdat_type& airport);

struct MDB_lcl_group_info_type {
    std::uint32_t group_id = 0;
};
Status_t MDB_get_lcl_group_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                MDB_lcl_group_info_type& group);
Status_t MDB_get_lcl_group_id(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t& id);

struct MDB_lcl_resodisp_type {
    std::uint32_t levels = 0;  // bit n: the feature is shown at resolution n
};
Status_t MDB_get_lcl_resodisp(const MDB_work_area_type& wa, std::uint32_t pos,
                              MDB_lcl_resodisp_type& shown);

struct MDB_lcl_labelvertex_type {
    std::uint16_t vertex = 0;
    std::uint8_t attr = 0;
};
Status_t MDB_get_lcl_labelvertex_cnt(const MDB_work_area_type& wa, std::uint32_t pos,
                                     std::uint8_t& count);
// Entries beyond the last vertex stay as they are.
Status_t MDB_get_lcl_labelvertex_recs(const MDB_work_area_type& wa, std::uint32_t pos,
                                      std::span<MDB_lcl_labelvertex_type> vertices);

struct MDB_lcl_marine_restriction_info_type {
    std::uint16_t restr_code = 0;
    std::uint8_t restr_val = 0, restr_flag = 0;
    std::uint8_t opt_b = 0, opt_a = 0, count_a = 0, count_b = 0;
    FilePos_t entries_pos = 0;  // 0 without entries
};
Status_t MDB_get_lcl_marine_restriction_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                             MDB_lcl_marine_restriction_info_type& info);

// The caller fills it in from the restriction.
struct MDB_lcl_marine_restriction_sws_type {
    std::uint8_t total = 0;
    std::uint8_t form = 0;  // 1: values of one byte; otherwise of four
    std::uint8_t done = 0;
    FilePos_t pos = 0;
};
struct MDB_lcl_marine_restriction_type {
    std::uint8_t code = 0;
    std::uint32_t value = 0;
};
// Failure after the last.
Status_t MDB_get_nxt_lcl_marine_restriction(const MDB_work_area_type& wa,
                                            MDB_lcl_marine_restriction_sws_type& state,
                                            MDB_lcl_marine_restriction_type& entry);

}  // namespace unt
