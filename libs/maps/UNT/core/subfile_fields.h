#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "UNT/core/bytes.h"
#include "UNT/core/file.h"

// What a work area keeps of a tile's subfiles: the files, and what their headers say.
//
// Every offset counts from the start of the file, which may be a container; only the header itself
// lies at the subfile's base. What a short header lacks keeps the value given here. A word whose
// meaning is left to its one reader is named after its place in the header: `tre_w207` is the
// 32-bit word at byte 207 of the TRE header, `_h` stands for 16 bits and `_b` for bytes.
namespace unt {

// Levels of detail are numbered from 0, the most detailed, to 8.
inline constexpr std::size_t gcLevelCount = 9;
inline constexpr std::uint8_t gcHighestLevel = gcLevelCount - 1;

// The resolution of the most detailed maps, in bits of a coordinate.
inline constexpr std::uint8_t gcFullResolution = 24;

template <typename Value>
using PerLevel_t = std::array<Value, gcLevelCount>;

inline constexpr std::uint16_t gcDefaultCodePage = 1252;

// Where a table lies in its file. One without records of a fixed size has no `rec_sz` and `cnt`.
struct Table_t {
    std::uint32_t ofs = 0;
    std::uint32_t sz = 0;
    std::uint32_t rec_sz = 0;
    std::uint32_t cnt = 0;
    std::uint32_t flags = 0;

    // `index` counts from 0.
    FilePos_t RecordPos(std::uint32_t index) const { return ofs + FilePos_t{index} * rec_sz; }
};

// Bits of `ext_flags`: what the regions' extended-offsets records and the type lists hold.
namespace ext_flag {
inline constexpr std::uint32_t gcExtAreas = 1u << 0;
inline constexpr std::uint32_t gcExtLines = 1u << 1;
inline constexpr std::uint32_t gcExtPoints = 1u << 2;
inline constexpr std::uint32_t gcLineListClasses = 1u << 6;
inline constexpr std::uint32_t gcAreaListClasses = 1u << 7;
inline constexpr std::uint32_t gcPointListClasses = 1u << 8;
inline constexpr std::uint32_t gcExtListClasses = 1u << 9;
inline constexpr std::uint32_t gcRegionClasses = 1u << 10;
inline constexpr std::uint32_t gcAreaXres = 1u << 14;
inline constexpr std::uint32_t gcLineXres = 1u << 15;
inline constexpr std::uint32_t gcPointXres = 1u << 16;
inline constexpr std::uint32_t gcPointTypeIndex = 1u << 17;
inline constexpr std::uint32_t gcPointListOverrides = 1u << 22;
}  // namespace ext_flag

// TRE: the levels, the regions into which each is divided, and the lists of the types that occur.
struct TreFields_t {
    File_t tre_file;
    std::uint32_t tre_base = 0;

    std::uint32_t subdiv_ofs = 0;  // of the region table
    std::uint16_t n_subdivs = 0;
    std::uint16_t lvl_inherit_mask = 0xFFFF;     // a clear bit: the level has features of its own
    PerLevel_t<std::uint16_t> lvl_1st_subdiv{};  // 0 for a level without regions
    PerLevel_t<std::uint8_t> lvl_bits{};         // of a stored coordinate
    PerLevel_t<std::uint8_t> lvl_rsltn{};        // by which a level is chosen
    std::uint8_t min_lvl = gcHighestLevel;
    std::uint8_t max_lvl = 0;

    std::uint16_t map_family = 0;
    std::uint16_t map_series = 0;
    std::uint8_t map_rsltn_ofs = 0;
    std::uint32_t map_props = 0;

    // The extended-offsets table: a record for each region from the first on, and a closing one.
    std::uint32_t ext_ofs_tbl_ofs = 0;
    std::uint16_t ext_ofs_rec_sz = 0;
    std::uint16_t ext_ofs_last = 0;
    std::uint16_t ext_ofs_1st_subdiv = 0;
    std::uint32_t ext_flags = 0;

    Table_t line_ovw, area_ovw, pnt_ovw;
    Table_t ext_line_ovw, ext_area_ovw, ext_pnt_ovw;

    std::uint8_t tre_b206 = 0;
    std::uint32_t tre_w207 = 0;
    std::uint16_t tre_h211 = 0;
    Table_t tre_tbl213, tre_tbl227, tre_tbl261;
    std::uint32_t tre_w241 = 0;
    std::uint16_t tre_h245 = 0;
    std::uint32_t tre_w247 = 0, tre_w251 = 0;
    std::uint32_t tre_w273 = 0, tre_w277 = 0, tre_w281 = 0, tre_w285 = 0;
    std::uint16_t tre_h289 = 22;
    std::uint32_t tre_w291 = 0;

    bool HasOwnFeatures(std::size_t level) const { return !Bit(lvl_inherit_mask, level); }
    bool HasExtFlag(std::uint32_t anyOf) const { return (ext_flags & anyOf) != 0; }

    // Bits, 0 to 7, that the most detailed level adds to its coordinates from separate streams.
    std::uint8_t ExtraResolutionBits() const { return Bits(ext_flags, 11, 3); }
};

// The extended section of one kind of feature, and the local fields that its records may carry.
struct MDB_aux_table_type {
    std::uint32_t sect_ofs = 0;
    std::uint32_t sect_sz = 0;
    std::uint32_t sect_misc = 0;  // of points: the low byte is the default alias type
    std::uint32_t gbl_flds = 0;
    std::uint32_t lcl_mask = 0;
    std::array<std::uint32_t, 6> lcl_codes{};  // words 3 to 5 only for points; 2 is never used
};

// A row of the table that hides types, or of the one that renames them.
struct TypeRule_t {
    std::uint32_t key = 0;          // kind << 24 | type << 8 | subtype
    std::uint32_t replacement = 0;  // type << 8 | subtype; only for renaming
    std::uint32_t cls = 0;
};
using TypeRules_t = std::shared_ptr<const std::vector<TypeRule_t>>;  // null when there are none

// RGN: the features, region by region.
struct RgnFields_t {
    File_t rgn_file;
    std::uint32_t rgn_base = 0;

    std::uint32_t rgn_data_ofs = 0;
    std::uint32_t rgn_data_sz = 0;
    MDB_aux_table_type rgn_ext_area, rgn_ext_line, rgn_ext_pnt;
    std::uint32_t huff_tbl_ofs = 0;
    std::uint32_t huff_tbl_sz = 0;
    std::array<std::shared_ptr<const std::vector<std::uint8_t>>, 4> huff_cache;  // loaded on demand
    std::uint32_t rgn_flags = 0;

    // From the extension header.
    std::uint32_t xres_ofs = 0;  // of the extra-resolution data
    std::uint32_t rgnx_w6 = 0;
    std::uint8_t xres_coding = 0;
    std::uint8_t ext_info_mode = 0;
    std::uint32_t rgnx_w18 = 0;
    Table_t pti;  // the point type index; its flags hold the widths of a record's fields
    std::uint32_t yp_widths = 0;
    std::uint32_t yp_cat_base = 0;
    std::uint8_t lmk_bits = 0;
    std::uint32_t lmk_base = 0;
    std::array<std::uint32_t, 4> rgnx_w52{};
    std::uint16_t rgnx_h68 = 0;
    std::uint32_t rgnx_w70 = 0;
    std::array<std::uint32_t, 12> rgnx_w74{};
    std::uint32_t rgnx_w122 = 0, rgnx_w126 = 0;
    TypeRules_t suppressed_types, type_aliases;
    std::uint32_t rgnx_w146 = 0;
    std::array<std::uint32_t, 2> rgnx_w150{};
    std::uint32_t rgnx_w158 = 0, rgnx_w162 = 0;
    std::uint16_t rgnx_h166 = 0;
    std::uint32_t rgnx_w168 = 0;

    // From the header of the game management units.
    FilePos_t gmu_data_ofs = 0;
    std::uint32_t gmu_w4 = 0;
    std::array<std::uint16_t, 6> gmu_h8{};
};

// Bits of `csc_flags`, which gathers flags of the country, region and city tables.
namespace csc_flag {
inline constexpr std::uint8_t gcCityBit0 = 1u << 0;
inline constexpr std::uint8_t gcCityBit31Clear = 1u << 1;  // the city index can be used
inline constexpr std::uint8_t gcRegionBit0 = 1u << 2;
inline constexpr std::uint8_t gcCountryBit0 = 1u << 3;
inline constexpr std::uint8_t gcCountryBit1 = 1u << 4;
inline constexpr std::uint8_t gcCityBit1 = 1u << 5;
}  // namespace csc_flag

// LBL: the labels, and the tables of places and points of interest.
struct LblFields_t {
    File_t lbl_file;
    std::uint32_t lbl_base = 0;

    Table_t lbl_data;
    std::uint8_t lbl_ofs_shift = 0;  // as stored, like every shift here: check it before use
    std::uint8_t lbl_coding = 0;

    Table_t cntry, region, city;
    std::uint8_t csc_flags = 0;
    Table_t poi_ndx, poi_props;
    std::uint8_t poi_ofs_shift = 0;
    std::uint32_t poi_glbl_mask = 0;
    Table_t poi_types, zip, hwy, exit, hwy_data;

    std::uint16_t code_page = gcDefaultCodePage;
    std::uint16_t sort_id1 = 0;
    std::uint16_t sort_id2 = 0;
    std::array<std::uint8_t, 16> lang_codes{};
    std::uint32_t lbl_ex_flags = 0;

    Table_t tide_ref, chart_meta, txt_tbl;
    std::uint8_t txt_ofs_shift = 0;
    std::uint8_t txt_default_tbl = 0;
    Table_t prefecture, pref_city, housing_area;
    Table_t lbl_tbl278;  // phonetic words
    Table_t lbl_tbl292;  // the word dictionary of labels
    Table_t phone1, phone2, pcode_fndr, pref_city_skey, housing_area_skey, intsct_info;
    Table_t photo;
    std::uint32_t photo_w14 = 0, photo_w18 = 0;  // where the photos' bytes begin, and how many
    Table_t cntry_info, lbl_tbl434, lcl_flds, phone_fmt;
    Table_t lbl_tbl422;  // time zones
    Table_t lbl_tbl472, lbl_tbl486, lbl_tbl498, metrics3d, region_iso, jcv_path1, jcv_path2;
    Table_t lbl_tbl570, lbl_tbl582;
    Table_t lbl_tbl596;                                    // the prepositions of landmarks
    std::uint32_t lbl_tbl596_w14 = 0, lbl_tbl596_w18 = 0;  // where their texts begin; not known
    Table_t lbl_tbl618, toll_cntry;
    std::uint16_t toll_cntry_h8 = 0, toll_cntry_h10 = 0;
    Table_t lbl_grp;  // its flags hold the widths of a group's fields
    std::uint8_t lbl_case_flags = 0;
    std::array<std::uint8_t, 16> lbl_b661{};
    std::uint32_t biz_width_c = 0;
};

inline constexpr std::uint8_t gcNoLevelRank = 0xFF;

// NET: the road links. All empty in a tile that has no road network.
struct NetFields_t {
    File_t net_file, net_file2;  // the same file twice, for readers that take turns
    std::uint32_t net_base = 0;

    std::uint32_t lnk_ofs = 0, lnk_sz = 0;
    std::uint8_t lnk_shift = 0;
    std::uint32_t net_line_ofs = 0, net_line_sz = 0;
    std::uint8_t net_line_shift = 0;
    Table_t lnk_loc;  // when the tile has only the alternative index, `rec_sz` counts bits
    std::uint8_t net_anum_bits = 0;
    std::uint32_t net_lnk_flags = 0, net_caps = 0, net_flags = 0;
    std::uint32_t lnk2_ofs = 0, lnk2_sz = 0;
    std::uint8_t lnk2_shift = 0;
    Table_t lnk_blk_ndx;
    PerLevel_t<std::uint8_t> net_lvl_rank{};  // among the levels that exist, or gcNoLevelRank
};

}  // namespace unt
