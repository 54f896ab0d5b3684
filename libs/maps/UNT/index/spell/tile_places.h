#pragma once

#include "UNT/index/places/japanese_places.h"
#include "UNT/index/places/places.h"
#include "UNT/index/spell/spell_find.h"
#include "UNT/tile/features/records.h"

// The places of one tile by name, without an index.
namespace unt {

// A search for the cities of a tile. Its steps don't end with the names that begin with the text,
// whatever the mode.
struct MDB_city_sws_type : SpellState_t {
    std::uint32_t city_cnt = 0;
    bool pnt_only = false;
    MDB_csc_type fltr;  // the state or country that the cities must lie in

    std::uint32_t rec_idx = 0;  // here `cur_pos` is the same
    MDB_upnt_type pnt;          // its `feature_ref` is gcNone for a city without a point
};

// `country` and `state` may be gcNone. `matchCount` gets how many records begin with the text.
Status_t MDB_splfnd_nrst_city(MDB_work_area_type& wa, std::string_view text, bool pointsOnly,
                              std::uint32_t country, std::uint32_t state, MDB_city_sws_type& search,
                              std::uint32_t* matchCount = nullptr);
Status_t MDB_splfnd_nxt_city(MDB_work_area_type& wa, MDB_city_sws_type& search);
Status_t MDB_splfnd_prev_city(MDB_work_area_type& wa, MDB_city_sws_type& search);

// Puts the search on a city. NotFound for one that its steps would pass over.
Status_t mdb_get_city_with_idx(MDB_work_area_type& wa, MDB_city_sws_type& search,
                               std::uint32_t city);

// Japanese places. The text is compared with the names to search by, or with `bySortKeys` with the
// displayed ones, at every level and then byte by byte. There are no modes, and spell_flag::gcWrap
// holds for the steps.

struct JapaneseSearch_t : SpellState_t {
    std::uint32_t lbl = gcNone;  // of `name`
    bool use_skey = false;
};

// A search for prefectures, which finds only those that begin with the text.
struct MDB_prefecture_sws_type : JapaneseSearch_t {
    std::uint32_t pref_idx = 0;
};

Status_t MDB_splfnd_nrst_prefecture(MDB_work_area_type& wa, std::string_view text,
                                    MDB_prefecture_sws_type& search, bool bySortKeys);
Status_t MDB_splfnd_nxt_prefecture(MDB_work_area_type& wa, MDB_prefecture_sws_type& search);
Status_t MDB_splfnd_prev_prefecture(MDB_work_area_type& wa, MDB_prefecture_sws_type& search);

struct JapaneseChildSearch_t : JapaneseSearch_t {
    std::uint32_t parent_idx = 0;  // the caller's

    JapaneseParent_t parent;
    std::uint32_t cur_idx = 0;
    std::uint32_t rank = 0;  // among the parent's children, from 0
};
struct MDB_prefecture_city_sws_type : JapaneseChildSearch_t {};
struct MDB_housing_area_sws_type : JapaneseChildSearch_t {};

Status_t MDB_splfnd_nrst_prefecture_city(MDB_work_area_type& wa, std::string_view text,
                                         MDB_prefecture_city_sws_type& search, bool bySortKeys);
Status_t MDB_splfnd_nxt_prefecture_city(MDB_work_area_type& wa,
                                        MDB_prefecture_city_sws_type& search);
Status_t MDB_splfnd_prev_prefecture_city(MDB_work_area_type& wa,
                                         MDB_prefecture_city_sws_type& search);

Status_t MDB_splfnd_nrst_housing_area(MDB_work_area_type& wa, std::string_view text,
                                      MDB_housing_area_sws_type& search, bool bySortKeys);
Status_t MDB_splfnd_nxt_housing_area(MDB_work_area_type& wa, MDB_housing_area_sws_type& search);
Status_t MDB_splfnd_prev_housing_area(MDB_work_area_type& wa, MDB_housing_area_sws_type& search);

}  // namespace unt
