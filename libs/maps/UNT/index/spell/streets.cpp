/*
 * Finds the street nearest to a typed text, steps from there by record or by body of name, and
 * lists the prefixes or suffixes that occur with one body. The call for the nearest street opens
 * the list, narrows it to the mode and leaves range, duplicates and current record in the caller's
 * search. The steps build a fresh walk around that search and go on from what the last move left.
 * The base class does the seeking and calls back for keys, narrowing and filtering. Prefixes and
 * suffixes work apart from this: a first call gathers one record per code, and the steps move
 * among those.
 */
#include "UNT/index/spell/streets.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <tuple>

#include "UNT/core/text/characters.h"
#include "UNT/index/spell/filters.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Search_t = MDB_mdr_street_sws_type;
using Parts_t = MDB_mdr_prefix_suffix_sws_type;

// Tells whether the records behind this list carry codes for prefix and suffix. The layout of the
// table with the full records decides, where a width of 0 bytes means none. If that is the table
// of all streets, gcNoPartLists rules the codes out only for a search of the whole product, not
// for the list of a place.
bool HasPartCodes(const Index_t& index, const StreetList_t& list) {
    const PlaceKind_t kind = KindOfFullRecords(index, list.place.csc_kind);
    const Table_t& table = StreetTable(index, kind);
    if (kind != PlaceKind_t::None) {
        return LlocLayout(table.flags).code_bytes != 0;
    }
    return StreetLayout(table.flags).code_bytes != 0 &&
           (list.place.csc_kind != kind || !HasFlag(table, street_flag::gcNoPartLists));
}

// The results are views into `text`, so its owner must outlive them and stay unchanged.
std::vector<std::string_view> CharactersOf(const Index_t& index, std::string_view text) {
    std::vector<std::string_view> characters;
    for (; !text.empty(); text.remove_prefix(characters.back().size())) {
        // At least one byte is taken even if the length comes out as 0, or the loop would not end.
        characters.push_back(
            text.substr(0, std::max<std::size_t>(mdb_chr_strbytes(index.srt_wa, text, 1), 1)));
    }
    return characters;
}

// Looks for delimiters to put in the place of the typed ones, so that some name begins with the
// text.
class DelimiterSearch_t {
public:
    // The text and the search's delimiters are kept as views, so neither may change during the
    // search. When the text has fewer elements than the search compares, mToEndOfName adds one to
    // the length of the last comparison, so that what follows the text in a name counts too.
    DelimiterSearch_t(const Index_t& index, NameWalk_t& walk, std::string_view text,
                      const Search_t& search)
        : mIndex(index),
          mWalk(walk),
          mTyped(CharactersOf(index, text)),
          mDelimiters(CharactersOf(index, search.delims)),
          mToEndOfName(MDB_chr_coll_elem_cnt(index.srt_wa, text) < search.txt_elem_cnt) {}

    // `text` is what stands for the typed characters before `next`, and on success for all.
    Status_t Complete(std::string& text, std::size_t next, RecordRun_t range) {
        // Delimiters that sort alike would lead here again and again.
        if (range.IsEmpty() || !mTried.emplace(next, range.first, range.count).second) {
            return Status_t::NotFound;
        }
        // Characters that are no delimiters are taken over as typed.
        for (; next < mTyped.size() && std::ranges::count(mDelimiters, mTyped[next]) == 0; ++next) {
            text += mTyped[next];
        }
        if (next == mTyped.size()) {
            UNT_TRY(mWalk.FindPrefix(range, text, LengthOf(text) + mToEndOfName, range));
            return range.IsEmpty() ? Status_t::NotFound : Status_t::Ok;
        }
        const std::size_t kept = text.size();
        // With the delimiters "-" and " " and the typed text "A-B", this tries "A-" and completes
        // it to "A-B". If no name fits, it cuts back to "A" and goes on with "A " and "A B". The
        // recursion searches only the records that matched so far.
        for (const std::string_view delimiter : mDelimiters) {
            // Replacing up to the end also removes what a failed try has appended.
            text.replace(kept, text.npos, delimiter);
            RecordRun_t matches;
            UNT_TRY(mWalk.FindPrefix(range, text, LengthOf(text), matches));
            // Only NotFound leads to the next delimiter; success and errors both end the search.
            if (const Status_t status = Complete(text, next + 1, matches);
                status != Status_t::NotFound) {
                return status;
            }
        }
        return Status_t::NotFound;
    }

private:
    std::size_t LengthOf(std::string_view text) const {
        return SoughtText_t(mIndex.srt_wa, text).length;
    }

    const Index_t& mIndex;
    NameWalk_t& mWalk;
    std::vector<std::string_view> mTyped, mDelimiters;
    bool mToEndOfName;
    // Position in the typed text, first record and record count of the states already entered.
    std::set<std::tuple<std::size_t, std::uint32_t, std::uint32_t>> mTried;
};

// Puts a street list under the general walk over names. It adds only references into the caller's
// search, so nothing is lost when it goes away after a call. Keys are read as bodies, which keeps
// prefixes out of the comparisons.
class StreetWalk_t : public IndexWalk_t {
public:
    StreetWalk_t(Index_t& index, Search_t& search)
        : IndexWalk_t(index, search, search.Has(spell_flag::gcWrap)),
          mSearch(search),
          mList(search.list) {}

    // The delimiters are settled before narrowing, which already compares the text. The range that
    // the mode leaves is stored for later steps within a place.
    Status_t Start(std::string text, std::uint32_t options) {
        RecordRun_t range = mList.slice;
        if ((options & street_option::gcAnyDelimiter) != 0 && !mSearch.delims.empty()) {
            UNT_TRY(ChooseDelimiters(text));
        }
        UNT_TRY(NarrowToMode(text, range));
        std::uint32_t place = 0;
        std::uint32_t matchCount = 0;
        UNT_TRY(Nearest(text, range, place, matchCount));
        mSearch.range = range;
        const bool asBody = (options & street_option::gcBodyAsName) != 0;
        return MoveTo(place, asBody ? street_form::gcBody : street_form::gcFull,
                      mSearch.Has(spell_flag::gcLastOfPrefix));
    }

    // Needs a record from an earlier move. Within a place the step keeps to the range left by the
    // mode; in the whole product it has the full slice. It is handed the whole run of duplicates,
    // not just the current record.
    Status_t Move(bool forward) {
        if (mSearch.rec_idx == gcNone) {
            return Status_t::Failure;
        }
        std::uint32_t place = 0;
        UNT_TRY(
            Step(IsInPlace() ? mSearch.range : mList.slice, mSearch.duplicates, forward, place));
        return MoveTo(place, street_form::gcFull, IsInPlace() && HasStreetGroupBits(mIndex, mList));
    }

    // Goes from run to run: from a body at records 5 to 7 the neighbour is 8 forward and 4
    // backward, and the run around that one is looked up next. Runs without a listed map are
    // passed over, within a place too. The slice is the bound, not the mode's range, and there is
    // no wrapping.
    Status_t MoveByBody(bool forward) {
        if (!IsInPlace() && !HasPartCodes(mIndex, mList)) {
            return Status_t::Failure;
        }
        RecordRun_t body;
        UNT_TRY(FindBodyRun(mIndex, mList, mSearch.rec_idx, body));
        for (bool isListed = false; !isListed;) {
            const std::uint32_t neighbour = forward ? body.End() : body.first - 1;
            if (!mList.slice.Contains(neighbour)) {
                return Status_t::NotFound;
            }
            UNT_TRY(ProgressAt(neighbour));
            UNT_TRY(FindBodyRun(mIndex, mList, neighbour, body));
            UNT_TRY(HasListedMap(body, isListed));
        }
        return MoveTo(body.first, street_form::gcBody, true);
    }

private:
    bool IsInPlace() const { return mList.place.csc_kind != PlaceKind_t::None; }

    // Without a choice that fits, the text stays as it was typed.
    Status_t ChooseDelimiters(std::string& text) {
        // A string of its own is needed, because the delimiter search holds views into `text`
        // while it builds the candidate.
        std::string chosen;
        const Status_t status =
            DelimiterSearch_t(mIndex, *this, text, mSearch).Complete(chosen, 0, mList.slice);
        if (status == Status_t::Ok) {
            text = chosen;
        }
        return status == Status_t::NotFound ? Status_t::Ok : status;
    }

    // An empty map list admits any run without a read. Otherwise records are read up to the first
    // whose map is listed.
    Status_t HasListedMap(RecordRun_t run, bool& answer) const {
        answer = mSearch.map_list.empty();
        for (std::uint32_t place = run.first; !answer && place < run.End(); ++place) {
            MDB_mdr_ustreet_type street;
            UNT_TRY(MDB_mdr_get_lloc_rec(mIndex, mList, place, street));
            answer = IsListed(mSearch.map_list, street.map_rnum);
        }
        return Status_t::Ok;
    }

    // `staysOnRecord`: and does not go to the first of that name.
    Status_t MoveTo(std::uint32_t place, std::uint32_t form, bool staysOnRecord) {
        MDB_mdr_ustreet_type street;
        UNT_TRY(MDB_mdr_get_lloc_rec(mIndex, mList, place, street));
        UNT_TRY(ReadName(mIndex, TrimmedStreet_t{street}, mSearch.name, form));
        UNT_TRY(FindStreetGroup(mIndex, mList, place, mSearch.duplicates));
        // This comes before rec_idx and dup_cnt are taken from the run, so that they reflect any
        // change made to it here.
        UNT_TRY(BeginReadable(mSearch.duplicates, std::bind_front(&StreetWalk_t::ReadKey, this)));
        // With place 7 in a run that begins at 5, rec_idx becomes 5 and cur_pos 4, or 7 and 6 when
        // staying on the record.
        mSearch.rec_idx = staysOnRecord ? place : mSearch.duplicates.first;
        mSearch.dup_cnt = mSearch.duplicates.count;
        mSearch.cur_pos = mSearch.rec_idx - 1;
        mSearch.cur_map = street.map_rnum;
        if (mSearch.first_lbl == gcNone) {
            mSearch.first_lbl = TileLabel(street.lbl_ref);
        }
        return Status_t::Ok;
    }

    Status_t ReadKey(std::uint32_t place, std::string& key) override {
        return ReadStreetName(mIndex, mList, place, street_form::gcBody, key);
    }

    Status_t Narrow(std::string_view text, std::size_t length, RecordRun_t& hint) override {
        return NarrowStreets(mIndex, mList, text, length, hint);
    }

    // In the whole product a record is tested as a run of one; within a place no map is asked for.
    Status_t IsWanted(std::uint32_t place, bool& answer) override {
        answer = true;
        return IsInPlace() ? Status_t::Ok : HasListedMap({place, 1}, answer);
    }

    Search_t& mSearch;
    const StreetList_t& mList;
};

// The slot must exist, as nothing is checked here.
Status_t MoveToPart(Index_t& index, Parts_t& parts, std::size_t slot, bool isPrefix) {
    parts.rec_idx = parts.slots[slot];
    return ReadStreetName(index, parts.list, parts.rec_idx,
                          isPrefix ? street_form::gcPrefix : street_form::gcSuffix, parts.name);
}

// Walks the run of the given street's body. The member pointers let the same code serve both
// parts, with ext_lo as the prefix code and ext_hi as the suffix code. Name and slots are cleared
// first, so after a failure before the slots are filled the steps give Failure too.
Status_t get_first_prefix_suffix(Index_t& index, std::uint32_t number, Parts_t& parts,
                                 bool isPrefix) {
    const auto code = isPrefix ? &MDB_mdr_ustreet_type::ext_lo : &MDB_mdr_ustreet_type::ext_hi;
    const auto otherCode = isPrefix ? &MDB_mdr_ustreet_type::ext_hi : &MDB_mdr_ustreet_type::ext_lo;
    parts.name.clear();
    parts.slots.clear();
    UNT_TRY(OpenStreetList(index, parts.loc, parts.list));
    if (!HasPartCodes(index, parts.list)) {
        return Status_t::Failure;
    }
    MDB_mdr_ustreet_type given, street;
    UNT_TRY(MDB_mdr_get_lloc_rec(index, parts.list, number, given));
    UNT_TRY(FindBodyRun(index, parts.list, number, parts.body));
    // Sorted by code, with the first record of a code kept. If records 5, 6 and 7 have the codes
    // 3, 1 and 3, code 1 gets record 6 and code 3 gets 5, so the slots become 6, 5.
    std::map<std::uint32_t, std::uint32_t> recordsByCode;
    for (std::uint32_t record = parts.body.first; record < parts.body.End(); ++record) {
        UNT_TRY(MDB_mdr_get_lloc_rec(index, parts.list, record, street));
        if (IsListed(parts.map_list, street.map_rnum) &&
            ((parts.flags & gcSameOtherPart) == 0 || street.*otherCode == given.*otherCode)) {
            recordsByCode.try_emplace(street.*code, record);
        }
    }
    for (const auto& [_, record] : recordsByCode) {
        parts.slots.push_back(record);
    }
    return parts.slots.empty() ? Status_t::Failure : MoveToPart(index, parts, 0, isPrefix);
}

// Finds the current slot by its record number. An empty list ends in Failure as well, before count
// - 1 or the remainder by count is worked out.
Status_t get_nxt_prev_prefix_suffix(Index_t& index, Parts_t& parts, bool isPrefix, bool forward) {
    const std::size_t count = parts.slots.size();
    const std::size_t slot = std::ranges::find(parts.slots, parts.rec_idx) - parts.slots.begin();
    if (slot == count) {
        return Status_t::Failure;
    }
    if (slot == (forward ? count - 1 : 0) && (parts.flags & spell_flag::gcWrap) == 0) {
        return Status_t::NotFound;
    }
    // Going back adds count - 1, which avoids a value below zero: of 3 slots, 0 leads back to 2,
    // and 2 to 1.
    return MoveToPart(index, parts, (slot + (forward ? 1 : count - 1)) % count, isPrefix);
}

}  // namespace

// rec_idx is reset first, so that a failed search leaves no record for the plain steps to start
// from. The list has to be open before the walk starts, as its slice and place are read from
// there.
Status_t MDB_mdr_splfnd_nrst_street(Index_t& index, std::string_view text, Search_t& search,
                                    std::uint32_t options) {
    search.rec_idx = gcNone;
    search.street_cnt = index.streets.cnt;
    UNT_TRY(OpenStreetList(index, search.loc, search.list));
    search.loc = search.list.place;
    return StreetWalk_t(index, search).Start(std::string(TypedText(text)), options);
}

Status_t MDB_mdr_splfnd_nxt_street(Index_t& index, Search_t& search) {
    return StreetWalk_t(index, search).Move(true);
}

Status_t MDB_mdr_splfnd_prev_street(Index_t& index, Search_t& search) {
    return StreetWalk_t(index, search).Move(false);
}

Status_t MDB_mdr_splfnd_nxt_body(Index_t& index, Search_t& search) {
    return StreetWalk_t(index, search).MoveByBody(true);
}

Status_t MDB_mdr_splfnd_prev_body(Index_t& index, Search_t& search) {
    return StreetWalk_t(index, search).MoveByBody(false);
}

Status_t MDB_mdr_splfnd_first_prefix(Index_t& index, std::uint32_t street, Parts_t& parts) {
    return get_first_prefix_suffix(index, street, parts, true);
}

Status_t MDB_mdr_splfnd_first_suffix(Index_t& index, std::uint32_t street, Parts_t& parts) {
    return get_first_prefix_suffix(index, street, parts, false);
}

// Works on the slots of the first call. `isPrefix` must be the same as there, since it decides
// which part of the record is read as the name.
Status_t MDB_mdr_splfnd_nxt_prefix_suffix(Index_t& index, Parts_t& parts, bool isPrefix) {
    return get_nxt_prev_prefix_suffix(index, parts, isPrefix, true);
}

Status_t MDB_mdr_splfnd_prev_prefix_suffix(Index_t& index, Parts_t& parts, bool isPrefix) {
    return get_nxt_prev_prefix_suffix(index, parts, isPrefix, false);
}

}  // namespace unt
