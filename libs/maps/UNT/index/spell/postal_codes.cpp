/*
 * Searches postal codes as text is typed, in the codes that roads carry, in the finders' codes,
 * and in the finders' codes merged with the cities. Each call builds a short-lived walk over the
 * caller's search structure, so the position lives in that structure and a nearest search has to
 * succeed before next or previous can move. The merged search keeps one position in each of its
 * two lists, steps just the list that gave the current entry, and then compares the two names to
 * choose what comes next.
 */
#include "UNT/index/spell/postal_codes.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <functional>

#include "UNT/core/text/characters.h"
#include "UNT/index/file/duplicates.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// A for a letter, N for a digit. Row n has n + 1 characters behind the blank.
constexpr std::string_view cShapes[][7] = {
    {"ANN", "ANNN", "AANN", "AANNN", "ANAN", "AANAN", "NNNN"},
    {"ANNA", "ANNNA", "AANNA", "AANNNA", "ANANA", "AANANA", "NNNNN"},
    {"ANNAA", "ANNNAA", "AANNAA", "AANNNAA", "ANANAA", "AANANAA"},
};

// A place here is a record number of the postal code table, and records with the same code count
// as one entry: the search holds the first of them and their number.
class CodeWalk_t : public IndexWalk_t {
public:
    CodeWalk_t(Index_t& index, MDB_mdr_pcode_sws_type& search)
        : IndexWalk_t(index, search, WrapsByValue(search)), mSearch(search) {}

    // NarrowToMode answers NotFound when the mode leaves no entries, which ends the search before
    // Nearest. MoveTo then widens the place to its whole run of duplicates.
    Status_t Start(std::string_view text) {
        RecordRun_t range = RecordRun_t::Of(mIndex.pcodes);
        std::uint32_t place = 0;
        std::uint32_t matchCount = 0;
        UNT_TRY(NarrowToMode(text, range));
        UNT_TRY(Nearest(text, range, place, matchCount));
        return MoveTo(place);
    }

    Status_t Move(bool forward) {
        std::uint32_t place = 0;
        // The whole run of duplicates is given as the current entry, so a step passes all of them.
        // With rec_idx 5 and dup_cnt 3, going forward starts at 8 and going back starts at 4.
        UNT_TRY(mSearch.rec_idx == gcNone
                    ? Status_t::Failure
                    : Step(RecordRun_t::Of(mIndex.pcodes), {mSearch.rec_idx, mSearch.dup_cnt},
                           forward, place));
        return MoveTo(place);
    }

private:
    // Both lookups come before the first write to the search, so a failure in either leaves the
    // old position standing. Places count from 1 and cur_pos from 0, hence the minus one.
    Status_t MoveTo(std::uint32_t place) {
        RecordRun_t duplicates;
        UNT_TRY(mdb_mdr_find_exact_pcode_matches(mIndex, place, duplicates));
        UNT_TRY(BeginReadable(duplicates, std::bind_front(ReadPostalCodeName, std::ref(mIndex))));
        mSearch.rec_idx = duplicates.first;
        mSearch.dup_cnt = duplicates.count;
        mSearch.cur_pos = duplicates.first - 1;
        UNT_TRY(MDB_mdr_get_pcode(mIndex, mSearch.pcode, duplicates.first));
        return ReadName(mIndex, mSearch.pcode, mSearch.name);
    }

    Status_t ReadKey(std::uint32_t place, std::string& key) override {
        return ReadPostalCodeName(mIndex, place, key);
    }

    Status_t IsWanted(std::uint32_t place, bool& answer) override {
        MDB_mdr_upcode_type code;
        UNT_TRY(MDB_mdr_get_pcode(mIndex, code, place));
        answer = IsListed(mSearch.map_list, code.map_rnum);
        return Status_t::Ok;
    }

    MDB_mdr_pcode_sws_type& mSearch;
};

// Its places are the records of the finder table, or the entries of a region's list.
class FinderWalk_t : public IndexWalk_t {
public:
    // Passing false means that a text beyond either end of the list is held at that end instead of
    // going round.
    FinderWalk_t(Index_t& index, MDB_mdr_pcode_fndr_sws_type& search)
        : IndexWalk_t(index, search, false), mSearch(search) {}

    // list_range is kept in the search because Move steps inside it. With a region's list it is
    // the slice of that region. Without one it stays the whole table, though the nearest search
    // itself is narrowed by the mode, so later steps can leave the narrowed part.
    Status_t Start(std::string_view text) {
        mSearch.list_range = RecordRun_t::Of(mIndex.pcode_fndrs);
        RecordRun_t range = mSearch.list_range;
        if (HasList() && !range.IsEmpty()) {
            UNT_TRY(FindSpellingSlice(mIndex, mSearch.list, &Spelling_t::pcode_fndr_rnum,
                                      IsStateList() ? mIndex.state_fndrs : mIndex.cntry_fndrs,
                                      range));
            mSearch.list_range = range;
        } else {
            UNT_TRY(NarrowToMode(text, range));
        }
        std::uint32_t place = 0;
        UNT_TRY(Progress());
        UNT_TRY(Locate(text, range, place, mSearch.match_cnt));
        // The mode's shift is applied directly, without Settle, so the place is taken as it is and
        // not tested for being wanted.
        return MoveTo(MovedByMode(range, place, mSearch.match_cnt));
    }

    Status_t Move(bool forward) {
        // Undoes the minus one of MoveTo. The entry counts as a run of one, so equal names are
        // visited one by one, unlike in CodeWalk_t.
        std::uint32_t place = mSearch.cur_pos + 1;
        UNT_TRY(mSearch.rec_idx == gcNone ? Status_t::Failure
                                          : Step(mSearch.list_range, {place, 1}, forward, place));
        return MoveTo(place);
    }

private:
    bool IsStateList() const { return mSearch.list.csc_kind == PlaceKind_t::State; }
    // A list of a kind other than state or country is ignored, and the whole finder table is
    // walked.
    bool HasList() const {
        return IsGiven(mSearch.list) &&
               (IsStateList() || mSearch.list.csc_kind == PlaceKind_t::Country);
    }

    // With a region's list the place is first turned into the finder's record number; without one
    // the two are the same. MoveTo stores that number as rec_idx, while cur_pos goes on counting
    // places.
    Status_t Read(std::uint32_t place, std::uint32_t& number, MDB_mdr_upcode_fndr_type& finder,
                  std::string& name) {
        number = place;
        if (HasList()) {
            UNT_TRY(IsStateList() ? MDB_mdr_get_state_pcode_fndr_id(mIndex, place, number)
                                  : MDB_mdr_get_cntry_pcode_fndr_id(mIndex, place, number));
        }
        UNT_TRY(MDB_mdr_get_pcode_fndr(mIndex, finder, number));
        return ReadName(mIndex, finder, name);
    }

    Status_t MoveTo(std::uint32_t place) {
        mSearch.cur_pos = place - 1;
        return Read(place, mSearch.rec_idx, mSearch.pcf, mSearch.name);
    }

    // Reads into locals, so that the entries probed during a search don't overwrite the caller's
    // current one.
    Status_t ReadKey(std::uint32_t place, std::string& key) override {
        std::uint32_t number = 0;
        MDB_mdr_upcode_fndr_type finder;
        return Read(place, number, finder, key);
    }

    MDB_mdr_pcode_fndr_sws_type& mSearch;
};

using Merged_t = MDB_mdr_merged_city_sws_type;

// Turns NotFound into `done`.
Status_t NoteEnd(Status_t status, bool& done) {
    // On success `done` becomes false again, so a list that had ended counts once more as soon as
    // a step in it succeeds.
    done = status == Status_t::NotFound;
    return done ? Status_t::Ok : status;
}

// Equal names count as city first, which fixes the order of ties for all the merging below.
bool CityComesFirst(const Index_t& index, const Merged_t& search) {
    return mdb_chr_strncmp_lvls(index.srt_wa, search.city_sws.name, search.pcode_sws.name,
                                gcWholeTexts, 0) <= 0;
}

Status_t set_cur_match(const Index_t& index, Merged_t& search) {
    if (search.city_done && search.pcode_done) {
        return Status_t::NotFound;
    }
    // Going forward the earlier name is current, going back the later one. With the city Ely and
    // the code EX1, forward gives Ely and backward gives EX1. For equal names, backward gives the
    // code first and then the city.
    search.cur_is_pcode =
        search.city_done || (!search.pcode_done && CityComesFirst(index, search) != search.fwd);
    return Status_t::Ok;
}

// A search that has run off the end of its list stands before the text. Of two such the later
// stays.
void DropWhatIsPassed(const Index_t& index, std::string_view text, Merged_t& search) {
    const auto isPassed = [&](const std::string& name) {
        return mdb_chr_strncmp_lvls(index.srt_wa, text, name,
                                    MDB_chr_coll_elem_cnt(index.srt_wa, text), 0) > 0;
    };
    search.city_done = isPassed(search.city_sws.name);
    search.pcode_done = isPassed(search.pcode_sws.name);
    // With F typed, Ely and EX1 both stand before the text; EX1 is the later, so the city is
    // marked done and the code stays. If the names are alike, the city stays.
    if (search.city_done && search.pcode_done) {
        search.city_done = CityComesFirst(index, search) &&
                           !AreAlike(index, search.city_sws.name, search.pcode_sws.name);
        search.pcode_done = !search.city_done;
    }
}

Status_t StepOneList(Index_t& index, Merged_t& search, bool ofCodes) {
    if (ofCodes) {
        return NoteEnd(FinderWalk_t(index, search.pcode_sws).Move(search.fwd), search.pcode_done);
    }
    return NoteEnd(search.fwd ? MDB_mdr_splfnd_nxt_city(index, search.city_sws)
                              : MDB_mdr_splfnd_prev_city(index, search.city_sws),
                   search.city_done);
}

// Brings the list that is not current to its first entry in the new direction. An exhausted one
// stands there already.
Status_t TurnRound(Index_t& index, Merged_t& search) {
    // The waiting list stands ahead of the current entry in the old direction, so it has to cross
    // to the other side. With Ely current and the codes waiting at EX1, turning back steps the
    // codes until one sorts before Ely, such as EH1, or until they run out.
    search.fwd = !search.fwd;
    const bool ofCodes = !search.cur_is_pcode;
    bool& done = ofCodes ? search.pcode_done : search.city_done;
    // A list that ended still stands on its last entry, so it becomes available again. One that
    // never found an entry, as when the codes are left out, remains done.
    done = (ofCodes ? search.pcode_sws.rec_idx : search.city_sws.city_idx) == gcNone;
    while (!done && (CityComesFirst(index, search) == search.fwd) != ofCodes) {
        UNT_TRY(StepOneList(index, search, ofCodes));
    }
    return Status_t::Ok;
}

Status_t MoveMerged(Index_t& index, Merged_t& search, bool forward) {
    // The turn must come before the step, because it compares the waiting list with the entry that
    // is still current.
    UNT_TRY(forward != search.fwd ? TurnRound(index, search) : Status_t::Ok);
    UNT_TRY(StepOneList(index, search, search.cur_is_pcode));
    return set_cur_match(index, search);
}

}  // namespace

Status_t MDB_mdr_get_poss_pcode_str(const Index_t& index, std::string_view text,
                                    std::string& code) {
    code.clear();
    std::string shape;
    const std::wstring characters = Widened(text, index.code_page);
    for (const wchar_t character : characters) {
        // A blank is neither letter nor digit, so a code typed with its blank gives NotFound, with
        // `code` already cleared.
        if (!u_isalnum(character)) {
            return Status_t::NotFound;
        }
        shape += u_isdigit(character) ? 'N' : 'A';
    }
    // The third row fills six of its seven places and leaves an empty view in the last. An empty
    // shape would match that and make the insert position below wrap around, so it is kept out.
    for (std::size_t row = 0; row < std::size(cShapes) && !shape.empty(); ++row) {
        if (std::ranges::count(cShapes[row], shape) != 0) {
            // SW1A1AA has the shape AANANAA in row 2, so the blank goes in at 7 - 3 = 4, giving
            // "SW1A 1AA".
            code = Narrowed(std::wstring(characters).insert(shape.size() - (row + 1), L" "),
                            index.code_page, text.size() + 1);
        }
    }
    return Status_t::Ok;
}

Status_t MDB_mdr_splfnd_nrst_pcode(Index_t& index, std::string_view text,
                                   MDB_mdr_pcode_sws_type& search) {
    search.pcode_cnt = index.pcodes.cnt;
    // Cleared before the search, so that after a failed one next and previous answer Failure
    // instead of moving from an old entry.
    search.rec_idx = gcNone;
    search.cur_pos = search.dup_cnt = 0;
    return CodeWalk_t(index, search).Start(TypedText(text));
}

Status_t MDB_mdr_splfnd_nxt_pcode(Index_t& index, MDB_mdr_pcode_sws_type& search) {
    return CodeWalk_t(index, search).Move(true);
}

Status_t MDB_mdr_splfnd_prev_pcode(Index_t& index, MDB_mdr_pcode_sws_type& search) {
    return CodeWalk_t(index, search).Move(false);
}

Status_t MDB_mdr_splfnd_nrst_pcode_fndr(Index_t& index, std::string_view text,
                                        MDB_mdr_pcode_fndr_sws_type& search) {
    // This counts the whole finder table, even when the search is held to a region's list.
    search.pcf_cnt = index.pcode_fndrs.cnt;
    search.rec_idx = gcNone;
    search.cur_pos = 0;
    return FinderWalk_t(index, search).Start(TypedText(text));
}

Status_t MDB_mdr_splfnd_nxt_pcode_fndr(Index_t& index, MDB_mdr_pcode_fndr_sws_type& search) {
    return FinderWalk_t(index, search).Move(true);
}

Status_t MDB_mdr_splfnd_prev_pcode_fndr(Index_t& index, MDB_mdr_pcode_fndr_sws_type& search) {
    return FinderWalk_t(index, search).Move(false);
}

Status_t MDB_mdr_splfnd_nrst_merged_city(Index_t& index, std::string_view text, Merged_t& search,
                                         bool reusePrefix) {
    using namespace spell_flag;
    // The codes begin as an ended list without an entry. If their search is skipped below, the
    // merging runs on the cities alone.
    search.fwd = search.pcode_done = true;
    search.pcode_sws.rec_idx = gcNone;
    UNT_TRY(NoteEnd(MDB_mdr_splfnd_nrst_city(index, text, search.city_sws, reusePrefix),
                    search.city_done));
    // The codes are skipped only when gcNoNdxFlag is set without gcOnlyNdxFlag; with both set they
    // are searched.
    if ((search.city_sws.flags & (gcOnlyNdxFlag | gcNoNdxFlag)) != gcNoNdxFlag) {
        UNT_TRY(NoteEnd(MDB_mdr_splfnd_nrst_pcode_fndr(index, text, search.pcode_sws),
                        search.pcode_done));
    }
    // When just one list has an entry, that entry stays even if it stands before the text, since
    // there is nothing better to show.
    if (!search.city_done && !search.pcode_done) {
        DropWhatIsPassed(index, TypedText(text), search);
    }
    return set_cur_match(index, search);
}

Status_t MDB_mdr_splfnd_nxt_merged_city(Index_t& index, Merged_t& search) {
    return MoveMerged(index, search, true);
}

Status_t MDB_mdr_splfnd_prev_merged_city(Index_t& index, Merged_t& search) {
    return MoveMerged(index, search, false);
}

}  // namespace unt
