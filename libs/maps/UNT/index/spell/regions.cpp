/*
 * Walks the spellings of countries and states one at a time, in either direction, from a position
 * kept in the caller's walk. Each candidate goes through Accept, which tests language and streets
 * and notes the base name. Next and previous change the position only on an accepted entry, so
 * NotFound at an end leaves the walk where it was. For states the first call also sets the range
 * that later steps stay in, so it has to come before them.
 */
#include "UNT/index/spell/regions.h"

#include "UNT/index/spell/filters.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Countries_t = MDB_mdr_cntry_spell_sws_type;
using States_t = MDB_mdr_state_spell_sws_type;

// Only one of the two records is read, by the kind of region. The test covers both and relies on
// the other one still holding zeros from its construction.
Status_t HasStreets(const Index_t& index, const MDB_csc_type& region, bool& answer) {
    MDB_mdr_ucntry_alpha_spl_type country;
    MDB_mdr_ustate_alpha_spl_type state;
    UNT_TRY(region.csc_kind == PlaceKind_t::State
                ? mdb_mdr_get_base_state(index, state, region.csc_id)
                : mdb_mdr_get_base_cntry(index, country, region.csc_id));
    answer = state.lloc_rnum != 0 || country.lloc_rnum != 0 || country.zone_rnum != 0;
    return Status_t::Ok;
}

// Notes the base name of a spelling that the walk wants.
Status_t Accept(const Index_t& index, const MDB_csc_type& region, RegionWalk_t& walk,
                bool& answer) {
    Spelling_t spelling;
    std::uint8_t language = 0;
    UNT_TRY(GetSpelling(index, region.csc_kind, region.csc_id, spelling));
    UNT_TRY(GetUserLanguage(index, language));
    answer = walk.all_names || IsShownName(spelling, walk.flags, language);
    // Streets are looked up only for a name that has passed the language test, and only where the
    // table is flagged as having a street list. In other tables gcWithStreets rejects nothing.
    if (answer && (walk.flags & spell_flag::gcWithStreets) != 0 &&
        HasFlag(SpellingTable(index, region.csc_kind), spelling_flag::gcStreetList)) {
        UNT_TRY(HasStreets(index, region, answer));
    }
    if (answer) {
        // A base name notes itself and another spelling notes its base: spelling 12 with base_spl
        // 7 gives 7, and so does spelling 7 itself.
        walk.canon_idx = spelling.is_base ? region.csc_id : spelling.base_spl;
    }
    return Status_t::Ok;
}

Status_t get_nxt_prev_cntry(Index_t& index, Countries_t& walk, int step) {
    const RecordRun_t all = RecordRun_t::Of(index.cntry_spl);
    // A step of -1 works through unsigned wraparound: from 1 it gives 0, which no record has, and
    // the loop ends.
    for (std::uint32_t number = walk.cntry_idx + step; all.Contains(number); number += step) {
        bool isWanted = false;
        UNT_TRY(Accept(index, {number, PlaceKind_t::Country}, walk, isWanted));
        if (isWanted) {
            MDB_mdr_ucntry_alpha_spl_type country;
            // Set before the record is read, so after a failed read the next step goes on beyond
            // this entry.
            walk.cntry_idx = number;
            UNT_TRY(MDB_mdr_get_cntry_alpha_spl(index, country, number));
            return walk.reads_names ? ReadName(index, country, walk.name) : Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// A given country counts only if the index has the table of states by country. Otherwise all
// states are walked.
bool WalksList(const Index_t& index, const States_t& walk) {
    return IsGiven({walk.cntry_id}) && index.cntry_states.cnt != 0;
}

// The country's name isn't in the state's spelling. It is reached through the state's record in a
// map, whose country number, marked as a country, leads to the labels. When that number is 0 the
// labels stay as constructed.
Status_t load_cntry_state_labels(Index_t& index, States_t& walk) {
    MDB_mdr_ustate_alpha_spl_type state;
    MDB_mdr_ustate_alpha_type inMap;
    Containers_t labels;
    UNT_TRY(MDB_mdr_get_state_alpha_spl(index, state, walk.state_idx));
    UNT_TRY(MDB_mdr_get_state_alpha(index, inMap, state.alpha_rnum));
    if (inMap.cntry_id != 0) {
        UNT_TRY(GetRegionLabels(index, inMap.map_rnum, inMap.cntry_id | gcRegionIsCountry, labels));
    }
    UNT_TRY(ReadName(index, labels.country, walk.cntry_name));
    return ReadName(index, state, walk.name);
}

Status_t get_nxt_prev_state(Index_t& index, States_t& walk, int step) {
    // list_pos counts places in list_range, while state_idx is the spelling found there. In a
    // country's list, place 40 may hold spelling 7; without a list both numbers are the same.
    for (std::uint32_t place = walk.list_pos + step; walk.list_range.Contains(place);
         place += step) {
        std::uint32_t number = place;
        bool isWanted = false;
        if (WalksList(index, walk)) {
            UNT_TRY(MDB_mdr_get_cntry_state_id(index, place, number));
        }
        UNT_TRY(Accept(index, {number, PlaceKind_t::State}, walk, isWanted));
        if (isWanted) {
            walk.list_pos = place;
            walk.state_idx = number;
            return walk.reads_names ? load_cntry_state_labels(index, walk) : Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

}  // namespace

Status_t MDB_mdr_get_first_cntry(Index_t& index, Countries_t& walk) {
    // One before the first record, so that the step of 1 lands on it.
    walk.cntry_idx = 0;
    return get_nxt_prev_cntry(index, walk, 1);
}

Status_t MDB_mdr_get_next_cntry(Index_t& index, Countries_t& walk) {
    return get_nxt_prev_cntry(index, walk, 1);
}

Status_t MDB_mdr_get_prev_cntry(Index_t& index, Countries_t& walk) {
    return get_nxt_prev_cntry(index, walk, -1);
}

Status_t MDB_mdr_get_first_state(Index_t& index, States_t& walk) {
    // Later steps reuse this range but ask WalksList anew, so a change of cntry_id needs a new
    // first call.
    walk.list_range = RecordRun_t::Of(index.state_spl);
    if (WalksList(index, walk)) {
        UNT_TRY(mdb_mdr_get_cntry_state_range(index, walk.cntry_id, walk.list_range));
    }
    // For a range that begins at 40 this gives 39, and the first step tries 40.
    walk.list_pos = walk.list_range.first - 1;
    return get_nxt_prev_state(index, walk, 1);
}

Status_t MDB_mdr_get_next_state(Index_t& index, States_t& walk) {
    return get_nxt_prev_state(index, walk, 1);
}

Status_t MDB_mdr_get_prev_state(Index_t& index, States_t& walk) {
    return get_nxt_prev_state(index, walk, -1);
}

}  // namespace unt
