#pragma once

#include "UNT/index/spell/cities.h"

// Postal codes by name, in three lists.
namespace unt {

// Gives a text that has the shape of a postal code its blank: "SW1A 1AA". `code` is empty for any
// other. NotFound when the text holds more than letters and digits.
Status_t MDB_mdr_get_poss_pcode_str(const MDB_mdr_work_area_type& index, std::string_view text,
                                    std::string& code);

// The postal codes that roads carry. One that lies in several maps comes once.

struct MDB_mdr_pcode_sws_type : SpellState_t {
    MapList_t map_list;

    std::uint32_t pcode_cnt = 0;
    MDB_mdr_upcode_type pcode;
    std::uint32_t rec_idx = gcNone;  // the first of its duplicates
    std::uint32_t dup_cnt = 0;
};

Status_t MDB_mdr_splfnd_nrst_pcode(MDB_mdr_work_area_type& index, std::string_view text,
                                   MDB_mdr_pcode_sws_type& search);
Status_t MDB_mdr_splfnd_nxt_pcode(MDB_mdr_work_area_type& index, MDB_mdr_pcode_sws_type& search);
Status_t MDB_mdr_splfnd_prev_pcode(MDB_mdr_work_area_type& index, MDB_mdr_pcode_sws_type& search);

// The postal codes that the maps' finders locate. Of the flags only the mode counts.

struct MDB_mdr_pcode_fndr_sws_type : SpellState_t {
    MDB_csc_type list;  // the spelling of a state or country, to walk only its list

    std::uint32_t pcf_cnt = 0;
    MDB_mdr_upcode_fndr_type pcf;
    std::uint32_t rec_idx = gcNone;
    std::uint32_t match_cnt = 0;
    RecordRun_t list_range;
};

Status_t MDB_mdr_splfnd_nrst_pcode_fndr(MDB_mdr_work_area_type& index, std::string_view text,
                                        MDB_mdr_pcode_fndr_sws_type& search);
Status_t MDB_mdr_splfnd_nxt_pcode_fndr(MDB_mdr_work_area_type& index,
                                       MDB_mdr_pcode_fndr_sws_type& search);
Status_t MDB_mdr_splfnd_prev_pcode_fndr(MDB_mdr_work_area_type& index,
                                        MDB_mdr_pcode_fndr_sws_type& search);

// The finders' postal codes and the cities as one list, in which a city comes before a code of the
// same name. The caller fills in both searches; spell_flag::gcNoNdxFlag in that of the cities
// leaves the codes out.

struct MDB_mdr_merged_city_sws_type {
    MDB_mdr_city_sws_type city_sws;
    MDB_mdr_pcode_fndr_sws_type pcode_sws;

    bool cur_is_pcode = false;
    bool city_done = false, pcode_done = false;  // it has no more in the direction of the last move
    bool fwd = true;
};

Status_t MDB_mdr_splfnd_nrst_merged_city(MDB_mdr_work_area_type& index, std::string_view text,
                                         MDB_mdr_merged_city_sws_type& search,
                                         bool reusePrefix = false);
Status_t MDB_mdr_splfnd_nxt_merged_city(MDB_mdr_work_area_type& index,
                                        MDB_mdr_merged_city_sws_type& search);
Status_t MDB_mdr_splfnd_prev_merged_city(MDB_mdr_work_area_type& index,
                                         MDB_mdr_merged_city_sws_type& search);

}  // namespace unt
