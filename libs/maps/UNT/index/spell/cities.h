#pragma once

#include "UNT/index/spell/filters.h"

// The cities of a product by name. One that lies in several maps comes once.
//
//     MDB_mdr_city_sws_type search;
//     search.txt_elem_cnt = MDB_chr_coll_elem_cnt(index.srt_wa, "BE");
//     Status_t status = MDB_mdr_splfnd_nrst_city(index, "BE", search);
//     for (; status == Status_t::Ok; status = MDB_mdr_splfnd_nxt_city(index, search)) {
//         Show(search.name, search.state_name, search.cntry_name);
//     }
namespace unt {

struct MDB_mdr_city_sws_type : SpellState_t, PlaceFilter_t {
    MapList_t map_list;
    MDB_csc_type list;  // the spelling of a state or country, to walk only its list of cities

    std::uint32_t city_cnt = 0;
    MDB_mdr_ucity_type city;          // the record that was accepted
    std::uint32_t city_idx = gcNone;  // the first of its duplicates
    std::uint32_t dup_cnt = 0;
    std::uint32_t canon_city_idx = 0;
    std::string state_name, cntry_name;

    RecordRun_t list_range;
    std::uint32_t list_pos = gcNone;
};

// `reusePrefix` may take a prefix's cities from the index's last search. Failure for a list that
// the index does not have.
Status_t MDB_mdr_splfnd_nrst_city(MDB_mdr_work_area_type& index, std::string_view text,
                                  MDB_mdr_city_sws_type& search, bool reusePrefix = false);
Status_t MDB_mdr_splfnd_nxt_city(MDB_mdr_work_area_type& index, MDB_mdr_city_sws_type& search);
Status_t MDB_mdr_splfnd_prev_city(MDB_mdr_work_area_type& index, MDB_mdr_city_sws_type& search);

}  // namespace unt
