/*
 * Finds typed text in a sorted list of names and walks from there to entries that the particular
 * search wants. A nearest search locates the run of names beginning with the text, shifts the
 * place as the mode asks, and settles on a wanted entry whose name can be read; a step seeks on
 * from the current run. Derived classes supply the reading and the choice of entries. Locate
 * leaves the matches in the caller's state, where a later walk object finds them, so it must have
 * run before a MatchesOnly step.
 */
#include "UNT/index/spell/spell_find.h"

#include <algorithm>

#include "UNT/core/text/characters.h"
#include "UNT/core/text/collation.h"
#include "UNT/index/file/names.h"

namespace unt {

using enum SpellMode_t;

bool IsListed(std::span<const std::uint32_t> maps, std::uint32_t map) {
    return maps.empty() || std::ranges::find(maps, map) != maps.end();
}

std::string_view TypedText(std::string_view text) {
    // The cut comes first, so a closing byte 1 is removed only if it falls within the longest
    // length.
    text = text.substr(0, gcLongestIndexName);
    text.remove_suffix(text.ends_with('\x01') ? 1 : 0);
    return text;
}

// The comparison counts what the level ignores on its left side, so that is taken out there.
// Between two letters that sort as one when they stand together it must stay.
SoughtText_t::SoughtText_t(const MDB_srt_wa_tag_type& srt, std::string_view typed) {
    std::size_t end = 0, ignored = 0, ignoredBeforeEnd = 0;
    SortCharacter_t character;
    for (std::size_t at = 0; at < typed.size(); at += character.size) {
        // Text that can't be split into characters is kept whole with length 0 and marked
        // unreadable, for which Locate in MatchesOnly answers NotFound.
        if (move_next_char(srt, typed.substr(at), character, 0) != Status_t::Ok) {
            *this = SoughtText_t(std::string(typed));
            return;
        }
        if (character.weight_count == 0) {
            ++ignored;
            continue;
        }
        text += typed.substr(at, character.size);
        length += character.weight_count;
        end = at + character.size;
        ignoredBeforeEnd = ignored;
    }
    // If the stripped text no longer compares equal to what was typed, the ignored characters go
    // back in and are counted, except those after the last counting one. Where "-" is ignored and
    // a letter counts one, "a-b-" becomes "a-b" with length 3.
    if (ignored != 0 && mdb_chr_strncmp_lvls(srt, text, typed, length, 0) != 0) {
        text = typed.substr(0, end);
        length += ignoredBeforeEnd;
    }
}

Status_t NameWalk_t::FindPrefix(RecordRun_t within, std::string_view text, std::size_t length,
                                RecordRun_t& found) {
    const SoughtText_t sought(mSrt, text);
    const auto compare = [&](std::uint32_t place, int& order) {
        UNT_TRY(PassingOver(ReadKey(place, mKey)));
        order = mdb_chr_strncmp_lvls(mSrt, sought.text, mKey, length, 0);
        return Status_t::Ok;
    };
    // The hint is a copy that Narrow may shrink; `within` stays the outer bound of the search.
    RecordRun_t hint = within;
    UNT_TRY(Narrow(sought.text, length, hint));
    return FindRun(within, hint, compare, found);
}

// Callers may ask for more than the text, which then must be the whole name.
std::size_t NameWalk_t::TypedLength(std::string_view text, const SoughtText_t& sought) const {
    const std::size_t stated = mState.txt_elem_cnt, whole = MDB_chr_coll_elem_cnt(mSrt, text);
    // Say the text has 4 elements, of which 3 are sought. Stated 2 gives 2, stated 4 gives 3, and
    // stated 5 gives 4, one more than the sought text has.
    return stated < whole ? std::min(stated, sought.length) : sought.length + stated - whole;
}

Status_t NameWalk_t::NarrowToMode(std::string_view text, RecordRun_t& range, PrefixCache_t* cache,
                                  bool reuse) {
    const SoughtText_t sought(mSrt, text);
    const std::size_t typed = TypedLength(text, sought);
    // With BE typed, MatchesOnly keeps what begins with BE, and the prefix modes use one element
    // less and keep what begins with B. Testing for 0 first keeps typed - 1 from wrapping around.
    const std::size_t length = mState.Mode() == SpellMode_t::Nearest || typed == 0 ? 0
                               : mState.Mode() == MatchesOnly                      ? typed
                                                                                   : typed - 1;
    // The comparison treats its two sides differently, so the texts must agree both ways. The
    // cached run isn't checked against `range`, so `reuse` is only right while the caller searches
    // the same list.
    if (length != 0 && cache && reuse && cache->length == length &&
        mdb_chr_strncmp_lvls(mSrt, sought.text, cache->text, length, 0) == 0 &&
        mdb_chr_strncmp_lvls(mSrt, cache->text, sought.text, length, 0) == 0) {
        range = cache->run;
    } else if (length != 0) {
        UNT_TRY(FindPrefix(range, sought.text, length, range));
    }
    if (cache) {
        *cache = {sought.text, length, range};
    }
    return range.IsEmpty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t NameWalk_t::Locate(std::string_view text, RecordRun_t range, std::uint32_t& place,
                            std::uint32_t& matchCount) {
    const SoughtText_t sought(mSrt, text);
    const bool wantsMatches = mState.Mode() == MatchesOnly;
    if (wantsMatches && !sought.is_readable) {
        return Status_t::NotFound;
    }
    mTypedLength = TypedLength(text, sought);
    // This refers to the caller's state, so the old matches are replaced even when the answer is
    // NotFound.
    RecordRun_t& matches = mState.matches;
    UNT_TRY(FindPrefix(range, sought.text, mTypedLength, matches));
    if (range.IsEmpty() || (wantsMatches && matches.IsEmpty())) {
        return Status_t::NotFound;
    }
    place = Clamped(range, matches.first);
    matchCount = matches.count;
    return Status_t::Ok;
}

std::uint32_t NameWalk_t::MovedByMode(RecordRun_t range, std::uint32_t place,
                                      std::uint32_t matchCount) const {
    // With matches at places 10 to 12, NextPrefix gives 13 and PreviousPrefix 9. A result outside
    // the range is brought back by Clamped.
    return Clamped(range, mState.Mode() == NextPrefix       ? place + matchCount
                          : mState.Mode() == PreviousPrefix ? place - 1
                                                            : place);
}

Status_t NameWalk_t::Settle(RecordRun_t range, std::uint32_t& place) {
    const bool forward = mState.Mode() != PreviousPrefix;
    // An empty run beside `place`, so that the seek tries `place` itself first: for 9 it is {9, 0}
    // going forward and {10, 0} going back. It is fixed here because a seek that fails may already
    // have changed `place`.
    const RecordRun_t gap{forward ? place : place + 1, 0};
    Status_t status = SeekBeyond(range, gap, forward, place);
    if (status == Status_t::NotFound) {
        // Goes on from the other end, or turns round.
        status =
            mWraps ? SeekReadable(range, forward, place) : SeekBeyond(range, gap, !forward, place);
    }
    UNT_TRY(status);
    // Going forward one meets the first of a prefix, and going back the last.
    const bool isAtOtherEnd = forward == mState.Has(spell_flag::gcLastOfPrefix);
    return isAtOtherEnd ? MoveToEndOfPrefix(range, place) : Status_t::Ok;
}

Status_t NameWalk_t::Nearest(std::string_view text, RecordRun_t range, std::uint32_t& place,
                             std::uint32_t& matchCount) {
    UNT_TRY(Progress());
    UNT_TRY(Locate(text, range, place, matchCount));
    if (mState.Mode() == MatchesOnly) {
        // Cut down to the matches, so that neither wrapping nor turning round in Settle can leave
        // them.
        range = {place, matchCount};
    }
    place = MovedByMode(range, place, matchCount);
    return Settle(range, place);
}

Status_t NameWalk_t::Step(RecordRun_t range, RecordRun_t current, bool forward,
                          std::uint32_t& place) {
    return SeekBeyond(mState.Mode() == MatchesOnly ? mState.matches.Within(range) : range, current,
                      forward, place);
}

Status_t NameWalk_t::Seek(RecordRun_t run, bool forward, std::uint32_t& place) {
    // Counting the entries passed, and not the place, lets a backward walk end without going below
    // zero, and an empty run gives NotFound at once.
    for (std::uint32_t passed = 0; passed < run.count; ++passed) {
        const std::uint32_t candidate = forward ? run.first + passed : run.Last() - passed;
        bool isWanted = false;
        UNT_TRY(ProgressAt(candidate));
        const Status_t status = PassingOver(IsWanted(candidate, isWanted));
        if (status != Status_t::Ok && status != Status_t::NotFound) {
            return status;
        }
        if (status == Status_t::Ok && isWanted) {
            place = candidate;
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

Status_t NameWalk_t::SeekReadable(RecordRun_t run, bool forward, std::uint32_t& place) {
    UNT_TRY(Seek(run, forward, place));
    while (NamesLieInMaps()) {
        const Status_t status = PassingOver(ReadKey(place, mKey));
        if (status != Status_t::NotFound) {
            return status;
        }
        // Goes on behind the unreadable entry. In the run 5 to 9 with 6 unreadable, forward leaves
        // 7 to 9 and backward leaves 5.
        run = forward ? RecordRun_t::Between(place + 1, run.End())
                      : RecordRun_t::Between(run.first, place);
        UNT_TRY(Seek(run, forward, place));
    }
    return Status_t::Ok;
}

std::uint32_t NameWalk_t::Clamped(RecordRun_t range, std::uint32_t place) const {
    if (range.Contains(place)) {
        return place;
    }
    // Without wrapping, a place before the range becomes its first and one behind it the last;
    // with wrapping it is the reverse. The range must not be empty, which Locate checks
    // beforehand.
    return (place < range.first) != mWraps ? range.first : range.Last();
}

Status_t NameWalk_t::SeekBeyond(RecordRun_t range, RecordRun_t current, bool forward,
                                std::uint32_t& place) {
    const RecordRun_t beyond = forward ? RecordRun_t::Between(current.End(), range.End())
                                       : RecordRun_t::Between(range.first, current.first);
    return SeekReadable(beyond.Within(range), forward, place);
}

Status_t NameWalk_t::MoveToEndOfPrefix(RecordRun_t range, std::uint32_t& place) {
    std::string key;
    RecordRun_t alike;
    // The prefix is taken from the entry reached, not from the typed text, as the mode may have
    // moved on: from BE to an entry in BF, it is the BF names whose end is sought.
    UNT_TRY(ReadKey(place, key));
    UNT_TRY(FindPrefix(range, key, mTypedLength, alike));
    return SeekReadable(alike, !mState.Has(spell_flag::gcLastOfPrefix), place);
}

}  // namespace unt
