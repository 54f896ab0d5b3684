#pragma once

#include <string>
#include <vector>

#include "UNT/index/file/work_area.h"

// Japanese addresses go from the prefecture down to the house, and the index has a table for each
// level. Levels and records count from 1.
namespace unt {

namespace japan_addr_flag {
inline constexpr std::uint32_t gcSkipped = 0x10;  // by next and previous
inline constexpr std::uint32_t gcHousingArea = 0x20;
}  // namespace japan_addr_flag

struct MDB_mdr_japan_addr_type {
    std::uint32_t link = 0;  // another record of the level
    std::uint32_t addr_type = 0;
    std::uint32_t map_rnum = 0;
    std::uint32_t addr_val = 0;
    std::uint32_t lbl_ref1 = gcNone, lbl_ref2 = gcNone;  // of that map; it is sorted by the second
    std::int32_t lat = gcUnsetLat, lon = gcUnsetLat;
    std::uint8_t code1 = 0, code2 = 0;
    std::uint32_t poi_ofs = gcNone;
};

// The widths are in bits.
struct JapaneseLevel_t {
    Table_t records;
    std::uint8_t map_bits = 0, label_bits = 0, coordinate_bits = 0, link_bits = 0, type_bits = 0;
    std::uint8_t value_bits = 0, code1_bits = 0, code2_bits = 0, poi_bits = 0;
    bool has_label1 = false, has_label2 = false;
};

struct MDB_mdr_japan_addr_sws_type {
    MDB_mdr_work_area_type* index = nullptr;
    std::vector<JapaneseLevel_t> levels;
    std::uint16_t code_page = 0;

    // Set by the caller.
    std::uint32_t lvl = 0;
    RecordRun_t range;
    std::string key;
    bool no_ha_fltr = false;             // housing areas are records like any other
    bool ha_fltr = false;                // otherwise, whether any is accepted
    std::vector<std::uint8_t> ha_types;  // and which codes; none for all

    std::uint32_t cur = 0;
    std::uint32_t mtch_cnt = 0;
};

// Takes the first twelve levels. NotFound when the index has none.
Status_t MDB_mdr_init_japan_addr_sws(MDB_mdr_work_area_type& index,
                                     MDB_mdr_japan_addr_sws_type& search);

// The first record of the range that the key does not sort after, or else its last. An index may
// sort numbers by their value, so that 2 comes before 10.
Status_t MDB_mdr_find_nrst_japan_addr(MDB_mdr_japan_addr_sws_type& search);
Status_t MDB_mdr_find_nxt_japan_addr(MDB_mdr_japan_addr_sws_type& search);
Status_t MDB_mdr_find_prev_japan_addr(MDB_mdr_japan_addr_sws_type& search);

// NotFound for a record or level that does not exist.
Status_t MDB_mdr_get_japan_addr_rec(const MDB_mdr_japan_addr_sws_type& search, std::uint32_t number,
                                    std::uint32_t level, MDB_mdr_japan_addr_type& address);
// The name of a record of the level that is searched.
Status_t get_japan_addr_lbl(const MDB_mdr_japan_addr_sws_type& search, std::uint32_t number,
                            std::string& name);

// The points of interest at an address, as feature references. They count from 1.
Status_t MDB_mdr_get_japan_addr_to_poi_count(const MDB_mdr_japan_addr_sws_type& search,
                                             std::uint32_t poiOffset, std::uint32_t& count);
Status_t MDB_mdr_get_japan_addr_to_poi_id(const MDB_mdr_japan_addr_sws_type& search,
                                          std::uint32_t poiOffset, std::uint32_t number,
                                          std::uint32_t& feature);

struct JapaneseLanguage_t {
    std::uint32_t code = 0, value_a = 0, value_b = 0;
};
// The record of the language, or else the default one. NotFound when there are none.
Status_t MDB_mdr_init_japan_addr_multi_language(const MDB_mdr_work_area_type& index,
                                                std::uint8_t code, JapaneseLanguage_t& language);

constexpr std::uint32_t MDB_prefecture_addr_get_next_level(std::uint32_t addressType) {
    const std::uint32_t highLevel = Bits(addressType, 6, 3);
    return highLevel != 0 ? highLevel + 6 : Bits(addressType, 0, 3);
}

// Whether the key sorts before the name (below 0), is a beginning of it (0) or sorts after it.
// Digits come first, and runs of them are compared by their value.
Status_t japan_addr_compare_natural(const MDB_srt_wa_tag_type& srt, std::string_view key,
                                    std::string_view name, int& order);

}  // namespace unt
