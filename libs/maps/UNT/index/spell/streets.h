#pragma once

#include "UNT/index/file/street_lists.h"
#include "UNT/index/spell/spell_find.h"

// Streets by the body of their name, in the whole product or in one place.
namespace unt {

struct MDB_mdr_street_sws_type : SpellState_t {
    // A city, or the spelling of a state or country. The search takes it away again when the index
    // has no lists of that kind.
    MDB_csc_type loc;
    MapList_t map_list;  // not asked by the steps within a place
    std::string delims;  // characters that may stand for each other

    StreetList_t list;
    RecordRun_t range;               // what the mode has left of the list
    std::uint32_t street_cnt = 0;    // of the whole product
    std::uint32_t rec_idx = gcNone;  // in the list
    std::uint32_t dup_cnt = 0;       // records of this very name
    RecordRun_t duplicates;          // the records of this very name
    std::uint32_t cur_map = 0;
    std::uint32_t first_lbl = gcNone;  // gets the label of a street while it is gcNone
};

namespace street_option {
inline constexpr std::uint32_t gcBodyAsName = 0x2;  // the steps give full names all the same
inline constexpr std::uint32_t gcAnyDelimiter = 0x4;
}  // namespace street_option

Status_t MDB_mdr_splfnd_nrst_street(MDB_mdr_work_area_type& index, std::string_view text,
                                    MDB_mdr_street_sws_type& search, std::uint32_t options = 0);
Status_t MDB_mdr_splfnd_nxt_street(MDB_mdr_work_area_type& index, MDB_mdr_street_sws_type& search);
Status_t MDB_mdr_splfnd_prev_street(MDB_mdr_work_area_type& index, MDB_mdr_street_sws_type& search);

// Moves to the first record of the next or previous body, which becomes the name. Failure in a
// table of all streets that does not mark its bodies.
Status_t MDB_mdr_splfnd_nxt_body(MDB_mdr_work_area_type& index, MDB_mdr_street_sws_type& search);
Status_t MDB_mdr_splfnd_prev_body(MDB_mdr_work_area_type& index, MDB_mdr_street_sws_type& search);

// The prefixes, or the suffixes, that occur with one body.

// Beside spell_flag::gcWrap: only those that go with the suffix (or prefix) of the street given.
inline constexpr std::uint32_t gcSameOtherPart = 0x10000000;

struct MDB_mdr_prefix_suffix_sws_type {
    std::uint32_t flags = 0;
    MDB_csc_type loc;
    MapList_t map_list;

    std::string name;
    std::uint32_t rec_idx = gcNone;
    StreetList_t list;
    RecordRun_t body;
    std::vector<std::uint32_t> slots;  // a record for each, in the order of their codes
};

// `street` is a record of the place's list. Failure when the index has no codes for these parts,
// and when none is left to list.
Status_t MDB_mdr_splfnd_first_prefix(MDB_mdr_work_area_type& index, std::uint32_t street,
                                     MDB_mdr_prefix_suffix_sws_type& parts);
Status_t MDB_mdr_splfnd_first_suffix(MDB_mdr_work_area_type& index, std::uint32_t street,
                                     MDB_mdr_prefix_suffix_sws_type& parts);

Status_t MDB_mdr_splfnd_nxt_prefix_suffix(MDB_mdr_work_area_type& index,
                                          MDB_mdr_prefix_suffix_sws_type& parts, bool isPrefix);
Status_t MDB_mdr_splfnd_prev_prefix_suffix(MDB_mdr_work_area_type& index,
                                           MDB_mdr_prefix_suffix_sws_type& parts, bool isPrefix);

inline Status_t MDB_mdr_splfnd_nxt_prefix(MDB_mdr_work_area_type& index,
                                          MDB_mdr_prefix_suffix_sws_type& parts) {
    return MDB_mdr_splfnd_nxt_prefix_suffix(index, parts, true);
}
inline Status_t MDB_mdr_splfnd_prev_prefix(MDB_mdr_work_area_type& index,
                                           MDB_mdr_prefix_suffix_sws_type& parts) {
    return MDB_mdr_splfnd_prev_prefix_suffix(index, parts, true);
}
inline Status_t MDB_mdr_splfnd_nxt_suffix(MDB_mdr_work_area_type& index,
                                          MDB_mdr_prefix_suffix_sws_type& parts) {
    return MDB_mdr_splfnd_nxt_prefix_suffix(index, parts, false);
}
inline Status_t MDB_mdr_splfnd_prev_suffix(MDB_mdr_work_area_type& index,
                                           MDB_mdr_prefix_suffix_sws_type& parts) {
    return MDB_mdr_splfnd_prev_prefix_suffix(index, parts, false);
}

}  // namespace unt
