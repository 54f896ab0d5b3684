/*
 * Scores one named link against a wanted address and returns its best matches. FindLinkMatches
 * builds a LinkMatcher_t, whose Run walks the link's numbered nodes in step with the header's
 * place lists, point stream and range streams. For each node ReadPlaces decides which sides
 * qualify, then MatchPoints and MatchRanges build candidates through MatchOf and dtrmn_adr_skey
 * and hand them to Offer. MergeNode folds the node's winners into the list of the link. A lower
 * key or rank is the better one throughout. The streams move forward only, so no node may be
 * skipped.
 */
#include "UNT/index/address/link_matches.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "UNT/core/host.h"
#include "UNT/index/address/point_addresses.h"

namespace unt {
namespace {

using namespace adr_key;
using Match_t = MDB_ainfo_type;
using Matches_t = std::vector<Match_t>;

constexpr int cLetters = 26;

constexpr std::uint8_t PointCode(std::uint8_t variant) {
    return NumberCode(NumberKind_t::Point, variant);
}

// Such a number is stored times 26, plus its letter.
bool HasLetter(std::uint8_t format) {
    return format == PointCode(point_number::gcTrailWithLetter) ||
           format == PointCode(point_number::gcWithLetter);
}

// Neighbouring variants of the kinds with a compass point differ in just one letter.
std::uint32_t FormatKey(std::uint8_t wanted, std::uint8_t stored) {
    // Halving the variant pairs 2 with 3 and 4 with 5, while 3 and 4 stay apart. Such a pair costs
    // gcOtherVariant, any other difference gcOtherFormat.
    const NumberKind_t kind = KindOfNumber(stored);
    const bool isSimilar = kind == KindOfNumber(wanted) && kind >= NumberKind_t::CompassFirst &&
                           kind < NumberKind_t::Hyphenated &&
                           VariantOfNumber(wanted) / 2 == VariantOfNumber(stored) / 2;
    return wanted == stored ? 0 : isSimilar ? gcOtherVariant : gcOtherFormat;
}

// No point address has a hyphen, so 1-3 never means the one at 103, as it may on other roads.
bool CanMean(const mdb_adr_fmt_nmbr_type& way, const NumberRange_t& range) {
    const NumberKind_t kind = KindOfNumber(way.code);
    const bool hasHyphen = kind >= NumberKind_t::Hyphenated && kind < NumberKind_t::LeadingZero;
    return !hasHyphen || KindOfNumber(range.format) != NumberKind_t::Point;
}

// Finds the number of the range that is nearest to the wanted one.
std::uint32_t NumberKey(const NumberRange_t& range, std::int32_t wanted, std::int32_t& number) {
    // An empty range, or one from 0 to 0, has no number to offer, so the key says that instead of
    // measuring a distance.
    if (range.IsEmpty() || (range.start == 0 && range.end == 0)) {
        number = 0;
        return gcNoRange | gcInexact;
    }
    // Dividing drops the letter: 314 is 12 * 26 + 2, so it is compared as house number 12.
    const int divisor = HasLetter(range.format) ? cLetters : 1;
    // The braces matter: this form of minmax returns copies, while the one with two arguments
    // would return references to temporaries. Sorting is needed because a range may run downwards.
    const auto [low, high] = std::minmax({range.start / divisor, range.end / divisor});
    number = std::clamp(wanted, low, high);
    const bool hasOtherParity = range.scheme == (wanted % 2 == 0 ? Parity_t::Odd : Parity_t::Even);
    // In an even range from 10 to 20, a wanted 13 lies between the ends but has the other parity,
    // so 12 is given with a distance of 1. Ranges with letters skip this test.
    if (number == wanted && hasOtherParity && divisor == 1) {
        number -= wanted > 0 ? 1 : 0;
        return 1 | gcInexact;
    }
    // A wanted 25 in the range 10 to 20 was clamped to 20, which gives 5 | gcInexact. Subtracting
    // in 64 bits keeps values that are far apart from overflowing.
    const std::int64_t distance = std::abs(std::int64_t{wanted} - number);
    return distance == 0 ? 0 : std::min<std::int64_t>(distance, gcDistance) | gcInexact;
}

// Tries each reading of the wanted number on the range and keeps the one with the lowest key; of
// equal keys the earlier reading stays. When no reading can be meant, number is 0 and the key is
// gcNoMatch with the flags from the end of the function.
void dtrmn_adr_skey(const dsrd_adr_type& wanted, const NumberRange_t& range, Match_t& match) {
    match.number = 0;
    match.skey = gcNoMatch;
    for (const mdb_adr_fmt_nmbr_type& way : wanted.numbers) {
        std::int32_t number = 0;
        // An exact number in the same format scores 0 as a first choice and 1 as a second choice,
        // so the first choice wins.
        const std::uint32_t key = NumberKey(range, way.number, number) |
                                  FormatKey(way.code, range.format) |
                                  (way.is_second_choice ? 1 : 0);
        if (key < match.skey && CanMean(way, range)) {
            match.skey = key;
            match.number = std::max(number, 0);
        }
    }
    // What lies in another place or has another postal code does not get this far.
    match.skey |= (wanted.request.full_lbl && wanted.exact_street ? 0 : gcOtherLabel) |
                  (wanted.request.csc_list.empty() ? gcNoPlace : 0) |
                  (wanted.request.pcode_idx == gcNone ? gcNoPostalCode : 0) |
                  (KindOfNumber(range.format) == NumberKind_t::Point ? 0 : gcNoPoint);
}

// The front stands for the whole list, since nothing better is ever placed behind it. An empty
// list ranks as a default match, which the first candidate has to equal or beat.
std::uint64_t BestRank(const Matches_t& matches) {
    return RankOf(matches.empty() ? Match_t() : matches.front());
}

// Walks the numbered nodes of a link. Every list and stream moves on at each, also at those that
// lie elsewhere.
class LinkMatcher_t {
public:
    LinkMatcher_t(MDB_work_area_type& wa, const dsrd_adr_type& wanted, const NamedLink_t& link)
        : mTile(wa), mWanted(wanted), mLink(link) {}

    // ReadPlaces has to come first for each node, since it sets mHasData anew and finds the sides
    // that the other two steps filter by. The walk ends at the first node after node 0 for which
    // no list or stream has data; node 0 is merged in any case.
    Status_t Run(Matches_t& ofLink) {
        UNT_TRY(mdb_get_adr_hdr(mTile, mLink, mHeader, &mLink.entry, mWanted.point_table));
        // Can be built only now, as it starts from the header that was just read.
        mPointLabels.emplace(mHeader);
        for (mNode = 0; mNode < gcMostNumberedNodes; ++mNode) {
            mOfNode.clear();
            UNT_TRY(ReadPlaces());
            UNT_TRY(MatchPoints());
            UNT_TRY(MatchRanges());
            if (!mHasData && mNode != 0) {
                break;
            }
            MergeNode(ofLink);
        }
        return Status_t::Ok;
    }

    // Takes the place from mPlaces, the label and link from mLink, and the key and number from
    // dtrmn_adr_skey. Whether the side is wanted is left to the callers.
    Match_t MatchOf(NumberRange_t range, std::uint8_t side) const {
        // A range of another label is replaced by a default one, so that its numbers do not count
        // for this label, while the match still carries the link and its place.
        if (!range.BelongsTo(mLink.entry.lbl_ndx)) {
            range = {.scheme = Parity_t::Even};
        }
        Match_t match{mPlaces[side]};
        match.lbl_id = mLink.Label();
        match.lbl_slot = mLink.entry.lbl_ndx;
        match.lnk_ndx = mLink.lnk_id;
        match.node_ndx = mNode;
        match.side = side;
        match.rng_start = range.start;
        match.rng_end = range.end;
        match.scheme = range.scheme;
        match.nmbr_fmt = range.format;
        dtrmn_adr_skey(mWanted, range, match);
        return match;
    }

private:
    Status_t ReadPlaces() {
        const MDB_dsrd_adr_type& request = mWanted.request;
        UNT_TRY(ReadNextPlaces(mTile, mHeader, mStoredPlaces, mHasData));
        // The copy may switch to a further city below. mStoredPlaces stays as read, so that
        // SetCity can skip the lookup when the next node has the same city.
        mPlaces = mStoredPlaces;
        for (const std::uint8_t side : {0, 1}) {
            bool liesThere = false;
            UNT_TRY(is_csc_in_address(mTile, request.csc_list, true, mPlaces[side], liesThere));
            // With no places asked for, is_csc_in_address answers false, hence the separate test
            // for an empty list. The postal code has to be that of this very side.
            mIsWanted[side] =
                (request.csc_list.empty() || liesThere) &&
                (request.pcode_idx == gcNone || request.pcode_idx == mPlaces[side].pcode_idx);
        }
        return Status_t::Ok;
    }

    // The node keeps those of the best rank.
    void Offer(const Match_t& match) {
        // A better rank replaces the list and an equal one joins it up to most_matches, so its
        // entries share one rank.
        if (mIsWanted[match.side] && RankOf(match) < BestRank(mOfNode)) {
            mOfNode = {match};
        } else if (mIsWanted[match.side] && RankOf(match) == BestRank(mOfNode) &&
                   mOfNode.size() < mWanted.most_matches) {
            mOfNode.push_back(match);
        }
    }

    // Of equal ranges the first wins, and side A.
    void Prefer(const mdb_strm_state_type& stream, std::uint8_t rangeIndex, Match_t& best) {
        for (const std::uint8_t side : {0, 1}) {
            const Match_t match = MatchOf(RangesOf(stream)[side], side);
            if (mIsWanted[side] && match.skey < best.skey) {
                best = match;
                best.rng_ndx = rangeIndex;
            }
        }
        // Counts for sides that are not wanted too, as otherwise the walk could stop before a
        // later node that fits.
        mHasData = mHasData || !stream.ended;
    }

    // Offers at most one match per node: the best of the basic range, which has index 0, and the
    // extended ranges, numbered from 1.
    Status_t MatchRanges() {
        mdb_strm_state_type& extended = mHeader.strm[adr_stream::gcExtended];
        mdb_fbuf_type in{mTile.net_file};
        Match_t best;
        UNT_TRY(ReadNextBasicRange(mTile, mLink, mHeader));
        Prefer(mHeader.strm[adr_stream::gcBasic], 0, best);
        for (std::uint8_t index = 1; !extended.ended; ++index) {
            UNT_TRY(mdb_get_nxt_anum_rng(mTile, extended, in, true));
            Prefer(extended, index, best);
            // What follows in the stream belongs to the next node, so reading stops here to stay
            // in step.
            if (extended.node_done) {
                break;
            }
        }
        if (!best.IsEmpty()) {
            Offer(best);
        }
        return Status_t::Ok;
    }

    // Sides that are not wanted are processed as well, because get_trail_matches has to take their
    // trails off the stream. Offer then drops their matches.
    Status_t MatchPoints() {
        const mdb_strm_state_type& stream = mHeader.strm[adr_stream::gcPoints];
        for (bool goesOn = mHeader.pnt_file && !stream.ended; goesOn; goesOn = !stream.node_done) {
            std::array<SidePoints_t, 2> sides;
            UNT_TRY(mdb_get_next_point_addr(mTile, mHeader, sides));
            mHasData = mHasData || !stream.ended;
            for (const std::uint8_t side : {0, 1}) {
                if (sides[side].count != 0) {
                    UNT_TRY(HasTrails(sides[side]) ? get_trail_matches(sides[side], side)
                                                   : get_non_trail_matches(sides[side], side));
                }
            }
        }
        return Status_t::Ok;
    }

    // When the range holds several readings of the text, the one that suits a point is meant.
    Match_t MatchOfPoints(const SidePoints_t& range, std::uint8_t side) const {
        Match_t match = MatchOf(range, side);
        const auto meant =
            mdb_get_best_adr_num_to_match_with_point_adr(range.format, mWanted.numbers);
        // If the text reads as 12 or 14 and both lie in the range, either is exact. The number
        // then becomes the reading whose format suits the points, provided that it is exact too.
        if (std::int32_t number = 0;
            match.IsExact() && meant && NumberKey(range, *meant, number) == 0) {
            match.number = std::max(number, 0);
        }
        return match;
    }

    // Some trails are house numbers in their own right.
    Status_t get_trail_matches(const SidePoints_t& range, std::uint8_t side) {
        const Match_t ofRange = MatchOfPoints(range, side);
        for (std::uint32_t position = 0; position < range.count; ++position) {
            NumberRange_t trail;
            UNT_TRY(mdb_get_next_point_addr_trail(mTile, mHeader, trail));
            // The reader gives an empty trail only once its stream has ended, so the points after
            // this one have none either.
            if (trail.IsEmpty()) {
                break;
            }
            Match_t match = ofRange;
            match.number = std::max(NumberOfPoint(range, position), 0);
            // For a wanted 12 in an even range from 10 to 14, the point at 12 keeps the exact key
            // of the range. Those at 10 and 14 count only if their trail is itself a number that
            // matches.
            if (!ofRange.IsExact() || match.number != ofRange.number) {
                const bool isNumber = VariantOfNumber(trail.format) >= point_number::gcOtherTrail;
                match.skey = isNumber ? MatchOf(trail, side).skey : gcNoMatch;
            }
            match.along = range.first + position;
            match.trail_number = trail.start;
            match.trail_fmt = trail.format;
            if (match.IsExact()) {
                Offer(match);
            }
        }
        return Status_t::Ok;
    }

    // MatchPoints calls this only when count is not 0, which the count - 1 below relies on.
    Status_t get_non_trail_matches(const SidePoints_t& range, std::uint8_t side) {
        Match_t match = MatchOfPoints(range, side);
        if (!range.BelongsTo(match.lbl_slot)) {
            return Status_t::Ok;
        }
        // The key ignores letters, so the points of such a range score alike. They are offered one
        // by one, each with its stored number, letter included.
        if (range.format == PointCode(point_number::gcWithLetter)) {
            for (std::uint32_t position = 0;
                 position < std::min<std::size_t>(range.count, mWanted.most_matches); ++position) {
                match.number = std::max(NumberOfPoint(range, position), 0);
                match.along = range.first + position;
                Offer(match);
            }
            return Status_t::Ok;
        }
        // In an even range from 10 to 20, number 14 is at position (14 - 10) / 2 = 2, so along is
        // range.first + 2. The limit keeps the position from passing the last point.
        match.along = range.first +
                      std::min(mdb_get_point_adr_match_idx(range, match.number), range.count - 1);
        if (range.format == PointCode(point_number::gcWithSuffix)) {
            std::uint8_t language = 0;
            // The label is chosen by the user's language, so without a user handle this fails.
            UNT_TRY(mTile.user_hndl ? MDB_get_language(*mTile.user_hndl, language)
                                    : Status_t::Failure);
            // The label reader cannot go back. That works because points are numbered in rising
            // order from range to range, side A before B.
            UNT_TRY(
                mPointLabels->mdb_get_point_addr_lbl_ex(match.along, language, match.pnt_lbl_id));
        }
        Offer(match);
        return Status_t::Ok;
    }

    // An exact number of a range is worth keeping behind a point address. Of equal ranges one is
    // enough for each city and postal code.
    void MergeNode(Matches_t& ofLink) {
        const std::uint64_t rank = BestRank(mOfNode);
        if (rank < BestRank(ofLink)) {
            // The old exact match goes behind the points, so when the list is too long it is the
            // first to be cut by the resize below.
            if (!ofLink.empty() && ofLink[0].IsExact() && !ofLink[0].IsPointAddress() &&
                mOfNode[0].IsPointAddress()) {
                mOfNode.push_back(ofLink[0]);
            }
            ofLink = mOfNode;
        } else if (rank == BestRank(ofLink)) {
            for (const Match_t& match : mOfNode) {
                const auto isInSamePlace = [&](const Match_t& listed) {
                    return listed.city_idx == match.city_idx && listed.pcode_idx == match.pcode_idx;
                };
                if (match.IsPointAddress() || std::ranges::none_of(ofLink, isInSamePlace)) {
                    ofLink.push_back(match);
                }
            }
        }
        ofLink.resize(std::min(ofLink.size(), mWanted.most_matches));
    }

    MDB_work_area_type& mTile;
    const dsrd_adr_type& mWanted;
    const NamedLink_t& mLink;
    // Holds the read positions of the lists and streams, so reading a node changes it.
    mdb_uadr_hdr_type mHeader;
    std::optional<PointLabels_t> mPointLabels;

    // Of the node at hand.
    std::uint16_t mNode = 0;
    bool mHasData = false;
    NodePlaces_t mStoredPlaces, mPlaces;
    std::array<bool, 2> mIsWanted{};
    Matches_t mOfNode;
};

}  // namespace

// A link without address data has no place to test, so it matches only when neither a place nor a
// postal code was asked for. It then gives a single match on side 0 that has no house numbers
// behind it.
Status_t FindLinkMatches(MDB_work_area_type& wa, const dsrd_adr_type& wanted,
                         const NamedLink_t& link, Matches_t& matches) {
    matches.clear();
    LinkMatcher_t matcher(wa, wanted, link);
    if (link.has_adr) {
        return matcher.Run(matches);
    }
    if (wanted.request.csc_list.empty() && wanted.request.pcode_idx == gcNone) {
        matches.push_back(matcher.MatchOf({.labels = mdb_strm_state_type::cAllLabels}, 0));
    }
    return Status_t::Ok;
}

}  // namespace unt
