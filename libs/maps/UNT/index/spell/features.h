#pragma once

#include <optional>

#include "UNT/index/spell/filters.h"

// Points of interest and named places by name. With classes, each has a walk of its own through the
// list of its group or type, and the walks are merged.
namespace unt {

struct MDB_mdr_feat_grp_sws_type {
    std::uint8_t grp_type = 0;
    std::uint32_t sub_mask = 0;  // bit n stands for subtype n; 0 for all

    std::optional<std::uint16_t> type_code = {};  // when it walks the list of one type
    RecordRun_t slice = {};                       // its records in that list, or in the groups'
    RecordRun_t in_range = {};  // those whose features lie in the search's `range`
    std::uint32_t grp_pos = 0;
    std::uint32_t cur_feat = 0;
    std::uint8_t cur_sub = 0;
    bool exhausted = false;  // it has no more in the direction of the last move
};

struct MDB_mdr_feat_sws_type : SpellState_t, PlaceFilter_t {
    std::vector<MDB_mdr_feat_grp_sws_type> classes;  // none: all features
    MapList_t map_list;

    std::uint32_t feat_cnt = 0;
    std::uint32_t feat_idx = 0;
    std::uint32_t match_cnt = 0;  // of all features, those that begin with the text
    std::size_t cur_class = 0;
    RecordRun_t range;  // what the mode has left of the feature table
    std::uint8_t ui_lang = 0;
    std::optional<bool> moved_forward;  // once every class stands on its next one that way
};

// `reusePrefix` may take a prefix's features, and a class's records among them, from the index's
// last search.
Status_t MDB_mdr_splfnd_nrst_feat(MDB_mdr_work_area_type& index, std::string_view text,
                                  MDB_mdr_feat_sws_type& search, bool reusePrefix = false);
Status_t MDB_mdr_splfnd_next_feat(MDB_mdr_work_area_type& index, MDB_mdr_feat_sws_type& search);
Status_t MDB_mdr_splfnd_prev_feat(MDB_mdr_work_area_type& index, MDB_mdr_feat_sws_type& search);

// Where the text stands among all features, whatever classes and filters the search has.
Status_t MDB_mdr_splfnd_nrst_feat_name(MDB_mdr_work_area_type& index, std::string_view text,
                                       MDB_mdr_feat_sws_type& search, bool reusePrefix = false);

// How many records of one name follow each other from the class's own on, and pass the search's
// maps and filter.
Status_t MDB_get_nmbr_dups(MDB_mdr_work_area_type& index, const MDB_mdr_feat_grp_sws_type& walked,
                           const MDB_mdr_feat_sws_type& search, std::uint32_t& count);

// Whether a feature passes, by the subtype that the class stands on, and the search's maps, filter
// and language.
Status_t mdb_mdr_is_feature_in_filters(MDB_mdr_work_area_type& index,
                                       const MDB_mdr_feat_sws_type& search,
                                       const MDB_mdr_feat_grp_sws_type& walked,
                                       std::uint32_t feature, bool& passes);

// The code of a group's subtype 0 in the lists of types. NotFound for a group that has none.
Status_t mdb_mdr_get_feat_tcs(std::uint8_t group, std::uint16_t& code);

}  // namespace unt
