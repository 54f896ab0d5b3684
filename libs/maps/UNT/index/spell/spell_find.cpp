#include "UNT/index/spell/spell_find.h"

#include <algorithm>

#include "UNT/core/text/collation.h"
#include "UNT/index/file/names.h"

namespace unt {

using enum SpellMode_t;

bool IsListed(std::span<const std::uint32_t> maps, std::uint32_t map) {
    return maps.empty() || std::ranges::find(maps, map) != maps.end();
}

std::string_view TypedText(std::string_view text) {
    text = text.substr(0, gcLongestIndexName);
    text.remove_suffix(text.ends_with('\x01') ? 1 : 0);
    return text;
}

Status_t NameWalk_t::FindPrefix(RecordRun_t within, std::string_view text, std::size_t length,
                                RecordRun_t& found) {
    const auto compare = [&](std::uint32_t place, int& order) {
        UNT_TRY(ReadKey(place, mKey));
        order = mdb_chr_strncmp_lvls(mSrt, text, mKey, length, 0);
        return Status_t::Ok;
    };
    RecordRun_t hint = within;
    UNT_TRY(Narrow(text, length, hint));
    return FindRun(within, hint, compare, found);
}

Status_t NameWalk_t::NarrowToMode(std::string_view text, RecordRun_t& range, PrefixCache_t* cache,
                                  bool reuse) {
    const std::size_t typed = mState.txt_elem_cnt;
    const std::size_t length = mState.Mode() == SpellMode_t::Nearest || typed == 0 ? 0
                               : mState.Mode() == MatchesOnly                      ? typed
                                                                                   : typed - 1;
    if (length != 0 && cache && reuse && cache->length == length &&
        mdb_chr_strncmp_lvls(mSrt, text, cache->text, length, 0) == 0) {
        range = cache->run;
    } else if (length != 0) {
        UNT_TRY(FindPrefix(range, text, length, range));
    }
    if (cache) {
        *cache = {std::string(text), length, range};
    }
    return range.IsEmpty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t NameWalk_t::Locate(std::string_view text, RecordRun_t range, std::uint32_t& place,
                            std::uint32_t& matchCount) {
    RecordRun_t matches;
    UNT_TRY(FindPrefix(range, text, mState.txt_elem_cnt, matches));
    if (range.IsEmpty() || (mState.Mode() == MatchesOnly && matches.IsEmpty())) {
        return Status_t::NotFound;
    }
    place = Clamped(range, matches.first);
    matchCount = matches.count;
    return Status_t::Ok;
}

std::uint32_t NameWalk_t::MovedByMode(RecordRun_t range, std::uint32_t place,
                                      std::uint32_t matchCount) const {
    return Clamped(range, mState.Mode() == NextPrefix       ? place + matchCount
                          : mState.Mode() == PreviousPrefix ? place - 1
                                                            : place);
}

Status_t NameWalk_t::Settle(RecordRun_t range, std::uint32_t& place) {
    const bool forward = mState.Mode() != PreviousPrefix;
    const RecordRun_t gap{forward ? place : place + 1, 0};
    Status_t status = SeekBeyond(range, gap, forward, place);
    if (status == Status_t::NotFound) {
        // Goes on from the other end, or turns round.
        status = mWraps ? Seek(range, forward, place) : SeekBeyond(range, gap, !forward, place);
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
        range = {place, matchCount};
    }
    place = MovedByMode(range, place, matchCount);
    return Settle(range, place);
}

Status_t NameWalk_t::Step(RecordRun_t range, RecordRun_t current, bool forward,
                          std::uint32_t& place) {
    UNT_TRY(SeekBeyond(range, current, forward, place));
    if (mState.Mode() != MatchesOnly) {
        return Status_t::Ok;
    }
    std::string key;
    UNT_TRY(ReadKey(current.first, key));
    UNT_TRY(ReadKey(place, mKey));
    const bool beginsAlike = mdb_chr_strncmp_lvls(mSrt, key, mKey, mState.txt_elem_cnt, 0) == 0;
    return beginsAlike ? Status_t::Ok : Status_t::NotFound;
}

Status_t NameWalk_t::Seek(RecordRun_t run, bool forward, std::uint32_t& place) {
    for (std::uint32_t passed = 0; passed < run.count; ++passed) {
        const std::uint32_t candidate = forward ? run.first + passed : run.Last() - passed;
        bool isWanted = false;
        UNT_TRY(ProgressAt(candidate));
        UNT_TRY(IsWanted(candidate, isWanted));
        if (isWanted) {
            place = candidate;
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

std::uint32_t NameWalk_t::Clamped(RecordRun_t range, std::uint32_t place) const {
    if (range.Contains(place)) {
        return place;
    }
    return (place < range.first) != mWraps ? range.first : range.Last();
}

Status_t NameWalk_t::SeekBeyond(RecordRun_t range, RecordRun_t current, bool forward,
                                std::uint32_t& place) {
    const RecordRun_t beyond = forward ? RecordRun_t::Between(current.End(), range.End())
                                       : RecordRun_t::Between(range.first, current.first);
    return Seek(beyond.Within(range), forward, place);
}

Status_t NameWalk_t::MoveToEndOfPrefix(RecordRun_t range, std::uint32_t& place) {
    std::string key;
    RecordRun_t alike;
    UNT_TRY(ReadKey(place, key));
    UNT_TRY(FindPrefix(range, key, mState.txt_elem_cnt, alike));
    return Seek(alike, !mState.Has(spell_flag::gcLastOfPrefix), place);
}

}  // namespace unt
