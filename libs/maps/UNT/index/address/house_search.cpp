/*
 * Looks up a typed house number on the links of one street, which come either from the street
 * index by label or from a given list. Each link's matches go through a ranked insertion into the
 * caller's fixed array, which stays sorted with its empty slots last. The first pass admits exact
 * numbers only; a second, if there is one, also admits the nearest ones. Positions are worked out
 * at the very end, for the results that were kept. An optional link cache can hold back links for
 * a later, wider search.
 */
#include "UNT/index/address/house_search.h"

#include <algorithm>
#include <tuple>

#include "UNT/core/math/geometry.h"
#include "UNT/core/text/encoding.h"
#include "UNT/index/address/link_cache.h"
#include "UNT/index/address/link_matches.h"
#include "UNT/index/address/point_table.h"
#include "UNT/index/tile_names.h"
#include "UNT/nearest/link_segments.h"
#include "UNT/road/links/link_lines.h"

namespace unt {
namespace {

using Match_t = MDB_ainfo_type;

// The parts of an entry of `lnk_list`.
constexpr unsigned cLinkBits = 24;
// A key of 0x20000005 means link 5 with label slot 1.
constexpr unsigned cSlotShift = 29;

// Whether a result makes the match needless.
bool Covers(const Match_t& result, const Match_t& match, unsigned pass) {
    if (result.IsEmpty() || std::tie(result.lbl_id, result.city_idx, result.pcode_idx) !=
                                std::tie(match.lbl_id, match.city_idx, match.pcode_idx)) {
        return false;
    }
    const bool isSamePoint =
        result.IsPointAddress() && match.IsPointAddress() && result.along == match.along;
    const bool isPointOfRange =
        KindOfNumber(match.nmbr_fmt) == NumberKind_t::Plain &&
        result.nmbr_fmt == NumberCode(NumberKind_t::Point, point_number::gcPlain);
    return (result.number == match.number && (isSamePoint || isPointOfRange)) ||
           (pass != 0 && result.IsExact());
}

// The number lies as far along its node as it lies in its range.
Status_t FindPosition(MDB_work_area_type& wa, MDB_uline_type& line, Match_t& match) {
    MDB_ulnk_hdr_type link;
    std::vector<LinkSegment_t> segments;
    UNT_TRY(ReadLink(wa, match.lnk_ndx, link));
    UNT_TRY(ReadLinkSegments(wa, link, line, shape_mode::gcAllPoints, segments));
    // The end of the line is the fallback, kept when none of the segments belongs to the match's
    // node. It has to be taken before the other nodes' segments are erased.
    match.posn = segments.empty() ? match.posn : segments.back().to;
    std::erase_if(segments,
                  [&](const LinkSegment_t& segment) { return segment.marks != match.node_ndx; });
    std::int64_t length = 0;
    for (const LinkSegment_t& segment : segments) {
        length = std::min<std::int64_t>(length + segment.Length(), adr_key::gcNoMatch);
    }
    // The span is negative where numbers fall along the node, but then so is the offset, and the
    // quotient comes out positive. Number 150 in 200 to 100 on a length of 1000 gives -50 * 1000 /
    // -100 = 500. A range of a single number is put in the middle.
    const std::int64_t span = std::int64_t{match.rng_end} - match.rng_start;
    std::int64_t distance =
        span == 0 ? length / 2 : length * (std::int64_t{match.number} - match.rng_start) / span;
    distance = std::clamp<std::int64_t>(distance, 0, length);
    // For a point address `along` is an index, not a distance, and must be kept.
    match.along = match.IsPointAddress() ? match.along : distance;
    // A point beyond its segment is replaced in the next round. With segments of 400 and 600 and a
    // distance of 500, the second round places it 100 into the second segment, and the distance
    // then turns negative, which ends the loop.
    for (auto segment = segments.begin(); segment != segments.end() && distance >= 0; ++segment) {
        match.posn = MDB_find_point_along_segment(segment->from, segment->to, distance);
        distance -= segment->Length();
    }
    return Status_t::Ok;
}

// Holds the state of one search. `mNumbers` and `mPointTable` must stay declared before `mWanted`,
// because its initializer decodes the typed number into the one and asks the other for its table.
class HouseSearch_t {
public:
    HouseSearch_t(MDB_work_area_type& wa, const MDB_dsrd_adr_type& request,
                  std::span<Match_t> results, FoundPairs_t* foundPairs)
        : mTile(wa),
          mRequest(request),
          mResults(results),
          mFoundPairs(foundPairs),
          mPointTable(wa.user_hndl, wa.map_id),
          mWanted{request,
                  std::span(mNumbers).first(mdb_decode_address_number(request.nmbr_txt, mNumbers)),
                  results.size(), mPointTable.Get()} {}

    Status_t Run(bool onlyFullLabel) {
        const AddressCacheControl_t* const control = mRequest.cache_ctl;
        UNT_TRY(IsByLabel() ? FindEntries(onlyFullLabel) : Status_t::Ok);
        mPasses = IsByLabel() || (control && !control->one_pass) ? 2 : 1;
        // SearchLink() can change `mPasses` during the first pass, so the bound is read anew each
        // time.
        for (mPass = 0; mPass < mPasses; ++mPass) {
            for (std::size_t i = 0; i < (IsByLabel() ? mEntries.count : mRequest.lnk_list.size());
                 ++i) {
                UNT_TRY(SearchLink(i));
                UNT_TRY(ReportTileProgress(mTile));
            }
        }
        // Reading a link's shape is put off until here, so that matches which fell off the list
        // cost nothing. The line buffer is shared by all results.
        MDB_uline_type line;
        for (Match_t& result : mResults) {
            UNT_TRY(result.IsEmpty() ? Status_t::Ok : FindPosition(mTile, line, result));
        }
        return Status_t::Ok;
    }

private:
    bool IsByLabel() const { return mRequest.lbl_id != gcNone; }

    // Only some tiles sort the links of one body by their full labels.
    Status_t FindEntries(bool onlyFullLabel) {
        UNT_TRY(FindStreetEntries(mTile, mRequest.lbl_id, onlyFullLabel, mEntries));
        if (onlyFullLabel) {
            mEntriesInFull = mEntries;
        } else if (mRequest.full_lbl && mTile.srt_wa.IsOpen() && Bit(mTile.lbl_ex_flags, 0)) {
            UNT_TRY(FindStreetEntries(mTile, mRequest.lbl_id, true, mEntriesInFull));
        }
        // ReadCandidate() walks `mEntries` and merely asks whether an entry is also in the
        // full-label run, so that run must be empty or lie wholly inside the other.
        return mEntriesInFull.IsEmpty() || mEntriesInFull.Within(mEntries) == mEntriesInFull
                   ? Status_t::Ok
                   : Status_t::Failure;
    }

    Status_t ReadCandidate(std::size_t index, NamedLink_t& link) {
        if (IsByLabel()) {
            UNT_TRY(ReadNamedLink(mTile, mEntries.first + index, link));
            // A link counts as the exact street if its own label is the wanted one, or if the
            // index sorts it under the full label.
            mWanted.exact_street =
                link.Label() == mRequest.lbl_id || mEntriesInFull.Contains(mEntries.first + index);
            return Status_t::Ok;
        }
        const std::uint32_t key = mRequest.lnk_list[index];
        UNT_TRY(ReadLink(mTile, Bits(key, 0, cLinkBits), link));
        // In format 2 the link's first city and postal code stand in the street index.
        if (const Status_t status =
                mTile.lnk2_sz != 0 ? FindStreetEntry(mTile, link, link.entry) : Status_t::Ok;
            status != Status_t::NotFound) {
            UNT_TRY(status);
        }
        // The slot comes from the key and must be set after the index lookup, which fills the same
        // entry.
        link.entry.lbl_ndx = key >> cSlotShift;
        return Status_t::Ok;
    }

    // Takes one link through the cache, the matching and the ranking. A link that the cache does
    // not take now is left out of this pass.
    Status_t SearchLink(std::size_t index) {
        NamedLink_t link;
        UNT_TRY(ReadCandidate(index, link));
        if (const AddressCacheControl_t* const control = mRequest.cache_ctl;
            control && !control->filled) {
            bool take = false;
            // The key is put together in the form of `lnk_list`, so that a later search can be
            // given the noted links as its list.
            UNT_TRY(MDB_addLinkToCache(mTile, control->cache,
                                       link.lnk_id | link.entry.lbl_ndx << cSlotShift, link,
                                       mRequest.csc_list, mPass, take));
            if (!take) {
                return Status_t::Ok;
            }
        }
        UNT_TRY(FindLinkMatches(mTile, mWanted, link, mMatches));
        for (Match_t& match : mMatches) {
            // The lowest bit of the distance puts another house 12 behind the one that was typed,
            // while the match still counts as exact.
            match.skey |= match.IsExact() && IsOtherHouse(match) ? 1 : 0;
            insert_ainfo(match);
            if (mRequest.cache_ctl && mPass == 0) {
                mPasses = match.IsExact() ? 1 : 2;
            }
        }
        return Status_t::Ok;
    }

    // Whether 12/3 or 12C was typed, and this is another house 12.
    bool IsOtherHouse(const Match_t& match) {
        const std::string& typed = mRequest.nmbr_txt;
        if (!match.IsPointAddress() || typed.find_first_not_of("0123456789") == typed.npos) {
            return false;
        }
        std::string suffix;
        // A house whose suffix cannot be read is taken for another one, which costs it rank but
        // does not end the search.
        if (match.pnt_lbl_id != gcNone &&
            ReadTileName(mTile, match.pnt_lbl_id, suffix) != Status_t::Ok) {
            return true;
        }
        std::array<char, gcLabelBufferSize> shown{};
        MDB_bld_adr_nmbr_str_ex(shown, match.number, match.nmbr_fmt, match.trail_number,
                                match.trail_fmt, suffix);
        // Letters are compared as capitals of the tile's code page, so a typed 12c equals 12C.
        const auto capital = [&](char c) { return UNI_toupper_cp(c, mTile.code_page); };
        return !std::ranges::equal(TextIn(shown), typed, {}, capital, capital);
    }

    // Walks from the best slot down, until a result makes the match needless or ranks worse than
    // it. Of equals, the earlier one stays ahead. An empty slot has the highest rank value, so
    // real matches go before it; with all slots taken, the last result is lost.
    void insert_ainfo(const Match_t& match) {
        if (mPass == 0 && !match.IsExact()) {
            return;
        }
        for (std::size_t slot = 0; slot < mResults.size() && !Covers(mResults[slot], match, mPass);
             ++slot) {
            if (RankOf(mResults[slot]) > RankOf(match)) {
                InsertResult(mResults, slot, match);
                return NotePair(match);
            }
        }
    }

    // Called only for matches that got a slot, and the pair stays noted even if the match is
    // pushed out later. At least one of city and postal code must have been confirmed. Once the
    // capacity is reached, further pairs are dropped.
    void NotePair(const Match_t& match) {
        constexpr std::uint32_t cUnconfirmed = adr_key::gcNoPlace | adr_key::gcNoPostalCode;
        if (mFoundPairs && mFoundPairs->pairs.size() < mFoundPairs->capacity &&
            (match.skey & cUnconfirmed) != cUnconfirmed) {
            mFoundPairs->pairs.emplace(
                mTile.map_id | (match.IsExact() ? 0 : FoundPairs_t::cInexact), match.city_idx);
        }
    }

    MDB_work_area_type& mTile;
    const MDB_dsrd_adr_type& mRequest;
    std::span<Match_t> mResults;
    FoundPairs_t* mFoundPairs;
    AddressPointTable_t mPointTable;
    std::array<mdb_adr_fmt_nmbr_type, 4> mNumbers;
    dsrd_adr_type mWanted;
    RecordRun_t mEntries, mEntriesInFull;
    unsigned mPass = 0, mPasses = 0;
    std::vector<Match_t> mMatches;
};

}  // namespace

Status_t MDB_adr_srch(MDB_work_area_type& wa, const MDB_dsrd_adr_type& request,
                      std::span<Match_t> results, bool onlyFullLabel, FoundPairs_t* foundPairs) {
    // The results are cleared before the first return, so the caller finds empty slots, not old
    // matches, after NotFound.
    std::ranges::fill(results, Match_t());
    if (wa.lnk_loc.cnt == 0) {
        return Status_t::NotFound;
    }
    const DetailedLevel_t detailed(wa);
    return HouseSearch_t(wa, request, results, foundPairs).Run(onlyFullLabel);
}

}  // namespace unt
