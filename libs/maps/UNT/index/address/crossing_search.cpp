/*
 * Finds the places where two named streets meet and ranks them in a result list of fixed size.
 * Each link of the street with more entries is compared with the links of the other, and boxes
 * rule out most pairs before segments are looked at. A hit gets its place from the first street,
 * then a key, and is sorted in with the lowest key first. The last function is separate and turns
 * a label into text that sorts by its words.
 */
#include "UNT/index/address/crossing_search.h"

#include <algorithm>

#include "UNT/core/math/geometry.h"
#include "UNT/index/address/house_search.h"
#include "UNT/index/tile_names.h"
#include "UNT/nearest/link_segments.h"
#include "UNT/nearest/segment_crossing.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/nearest_line.h"

namespace unt {
namespace {

using Crossing_t = MDB_iinfo_type;

struct Road_t : NamedLink_t {
    std::vector<LinkSegment_t> segments;
    MDB_bbox_type box;

    // Looks through all the names of the link, not just the one it was found by.
    bool Carries(std::uint32_t label) const {
        return std::ranges::count(lbl, label, &Label_t::lbl_ref) != 0;
    }
};

MDB_bbox_type BoxOf(const LinkSegment_t& segment) {
    const auto [south, north] = std::minmax(segment.from.lat, segment.to.lat);
    const auto [west, east] = std::minmax(segment.from.lon, segment.to.lon);
    return {north, east, south, west};
}

std::uint8_t DirectionOf(const LinkSegment_t& segment) {
    return segment.one_way
               ? static_cast<std::uint8_t>(mdb_determine_1way_dir(segment.from, segment.to))
               : gcTwoWay;
}

// One street at a crossing.
struct Arm_t {
    // Both are borrowed from the two roads being compared, so an Arm_t must not be kept after that
    // comparison.
    const Road_t& road;
    const LinkSegment_t& segment;
};

class CrossingSearch_t {
public:
    CrossingSearch_t(MDB_work_area_type& wa, const MDB_dsrd_int_type& request,
                     std::span<Crossing_t> results)
        : mTile(wa), mRequest(request), mResults(results) {}

    Status_t Run(std::span<CachedLink_t> cache) {
        RecordRun_t first, second;
        UNT_TRY(FindStreetEntries(mTile, mRequest.lbl_id1, false, first));
        UNT_TRY(FindStreetEntries(mTile, mRequest.lbl_id2, false, second));
        // The shorter street is the inner one, as the cache has one slot for each of its links.
        // With 6 and 3 entries the cache needs 3 slots; with equal counts the second street is the
        // inner one.
        const bool firstIsInner = first.count < second.count;
        const RecordRun_t inner = firstIsInner ? first : second;
        const RecordRun_t outer = firstIsInner ? second : first;

        // The last entry was read when it was found, so the file has this many.
        std::vector<CachedLink_t> ownCache(cache.empty() ? inner.count : 0);
        // A cache from the caller may be too short. Links beyond its end are simply read again for
        // each outer link, which costs time but changes no result.
        cache = cache.empty() ? ownCache
                              : cache.first(std::min<std::size_t>(cache.size(), inner.count));
        // Entries left by an earlier search describe other links and would make this one skip
        // wrongly.
        std::ranges::fill(cache, CachedLink_t());

        for (std::uint32_t entry = outer.first; entry < outer.End() && !inner.IsEmpty(); ++entry) {
            Road_t road;
            UNT_TRY(ReportTileProgress(mTile));
            UNT_TRY(ReadRoad(entry, road));
            UNT_TRY(road.segments.empty() ? Status_t::Ok
                                          : CompareWithStreet(road, inner, firstIsInner, cache));
        }
        return Status_t::Ok;
    }

private:
    Status_t CompareWithStreet(const Road_t& road, RecordRun_t street, bool streetIsFirst,
                               std::span<CachedLink_t> cache) {
        for (std::uint32_t i = 0; i < street.count; ++i) {
            CachedLink_t uncached;
            CachedLink_t& known = i < cache.size() ? cache[i] : uncached;
            // The box is known from the first reading, so a link too far away is passed over
            // without being read again. A link without a slot uses the local entry, which starts
            // out unfilled each time.
            if (known.filled && !MDB_bbxs_ovrlp(road.box, known.box)) {
                continue;
            }
            Road_t other;
            UNT_TRY(ReadRoad(street.first + i, other));
            known = {true, other.box};
            // The swap made for the cache is undone here. From now on the first road belongs to
            // lbl_id1, which the place, the key and the numbered fields of a result rely on.
            UNT_TRY(streetIsFirst ? Compare(other, road) : Compare(road, other));
        }
        return Status_t::Ok;
    }

    // One that runs elsewhere gets no segments.
    Status_t ReadRoad(std::uint32_t entry, Road_t& road) {
        bool isWanted = false;
        UNT_TRY(ReadNamedLink(mTile, entry, road));
        UNT_TRY(mdb_is_csc_match(mTile, mRequest.csc_list, mRequest.pcode_idx, road, isWanted));
        UNT_TRY(isWanted
                    ? ReadLinkSegments(mTile, road, mLine, shape_mode::gcAllPoints, road.segments)
                    : Status_t::Ok);
        // The union starts from a real segment, so the invalid box is left only to a link without
        // segments.
        road.box = road.segments.empty() ? MDB_invalid_bbox : BoxOf(road.segments[0]);
        for (const LinkSegment_t& segment : road.segments) {
            road.box = MDB_add_bbxs(road.box, BoxOf(segment));
        }
        return Status_t::Ok;
    }

    Status_t Compare(const Road_t& one, const Road_t& two) {
        // Two links that carry each other's names are one road under two names and would seem to
        // cross at every point they share. If only one carries the other's name, they are still
        // compared.
        if (!MDB_bbxs_ovrlp(one.box, two.box) ||
            (one.Carries(two.Label()) && two.Carries(one.Label()))) {
            return Status_t::Ok;
        }
        for (const LinkSegment_t& a : one.segments) {
            if (MDB_bbxs_ovrlp(BoxOf(a), two.box)) {
                for (const LinkSegment_t& b : two.segments) {
                    UNT_TRY(check_lines_for_int({one, a}, {two, b}));
                }
            }
        }
        return Status_t::Ok;
    }

    // A point between two numbered nodes is met with the segments of both.
    Status_t check_lines_for_int(const Arm_t& one, const Arm_t& two) {
        const std::array a{one.segment.from, one.segment.to};
        const std::array b{two.segment.from, two.segment.to};
        for (const scposn_type& point : a) {
            const auto isThere = [&](const scposn_type& other) { return point == other; };
            UNT_TRY(std::ranges::any_of(b, isThere) ? populate_iinfo(one, two, point)
                                                    : Status_t::Ok);
        }
        scposn_type crossing;
        // Shared points were handled above. This adds crossings in the middle of a segment, and
        // only if the request wants them.
        return mRequest.between_points && mdb_segx_chk(a, b, crossing)
                   ? populate_iinfo(one, two, crossing)
                   : Status_t::Ok;
    }

    Status_t ReadPlaces(const Arm_t& arm, NodePlaces_t& sides) {
        mdb_uadr_hdr_type header;
        bool hasData = arm.road.has_adr;
        UNT_TRY(hasData ? mdb_get_adr_hdr(mTile, arm.road, header, &arm.road.entry) : Status_t::Ok);
        // Places can only be read in order from the start of the link, so all nodes up to that of
        // the segment are read and the last one counts. A segment with marks 2 takes three reads,
        // or fewer if the data ends before that.
        for (std::uint32_t node = 0; hasData && node <= arm.segment.marks; ++node) {
            UNT_TRY(ReadNextPlaces(mTile, header, sides, hasData));
        }
        return Status_t::Ok;
    }

    Status_t populate_iinfo(const Arm_t& one, const Arm_t& two, const scposn_type& position) {
        NodePlaces_t sides;
        SidePlace_t place;
        bool isSideB = false;
        UNT_TRY(ReadPlaces(one, sides));
        // ReadRoad accepted the link as a whole, but its places can change along the way, so the
        // crossing itself is checked again. A mismatch only drops this crossing; other errors end
        // the search.
        if (const Status_t status = mdb_match_address(mTile, sides, mRequest.csc_list,
                                                      mRequest.pcode_idx, place, isSideB);
            status != Status_t::Ok) {
            return status == Status_t::NotFound ? Status_t::Ok : status;
        }
        Crossing_t crossing{.dir1 = DirectionOf(one.segment),
                            .dir2 = DirectionOf(two.segment),
                            .lbl_slot1 = static_cast<std::uint8_t>(one.road.entry.lbl_ndx),
                            .lbl_slot2 = static_cast<std::uint8_t>(two.road.entry.lbl_ndx),
                            .line1 = static_cast<std::uint16_t>(one.segment.line_ndx),
                            .line2 = static_cast<std::uint16_t>(two.segment.line_ndx),
                            .lbl_id1 = one.road.Label(),
                            .lbl_id2 = two.road.Label(),
                            .lnk_ndx1 = one.road.lnk_id,
                            .lnk_ndx2 = two.road.lnk_id,
                            .city_idx = place.city_idx,
                            .state_idx = place.state_idx,
                            .cntry_idx = place.cntry_idx,
                            .pcode_idx = place.pcode_idx,
                            .side_b = isSideB,
                            .posn = position};
        crossing.skey = dtrmn_int_skey(crossing);
        insert_iinfo(crossing);
        return Status_t::Ok;
    }

    std::uint8_t dtrmn_int_skey(const Crossing_t& crossing) const {
        using namespace int_key;
        const bool hasOtherCode =
            mRequest.pcode_idx != gcNone && mRequest.pcode_idx != crossing.pcode_idx;
        // Lower is better. Without places or exact labels in the request, three marks are set in
        // every key, so such crossings differ only by postal code.
        return (hasOtherCode ? gcOtherPostalCode : 0) |
               (mRequest.csc_list.empty() ? gcNoPlace : 0) |
               (mRequest.exact1 && crossing.lbl_id1 == mRequest.lbl_id1 ? 0 : gcOtherLabel1) |
               (mRequest.exact2 && crossing.lbl_id2 == mRequest.lbl_id2 ? 0 : gcOtherLabel2);
    }

    // It takes the place of a worse one at its position, or else of the last.
    void insert_iinfo(const Crossing_t& crossing) {
        const auto isThere = [&](const Crossing_t& other) {
            return !other.IsEmpty() && other.posn == crossing.posn;
        };
        // The results must already be sorted by key. Say keys 1, 3 and 7 stand at P, Q and R. A
        // new 0 at Q works on the first two slots only, goes to the front and pushes out the old
        // Q, while R stays. Another 3 at Q finds nothing worse and is dropped.
        const std::size_t same = std::ranges::find_if(mResults, isThere) - mResults.begin();
        const std::span<Crossing_t> moved = mResults.first(std::min(same + 1, mResults.size()));
        const auto worse = std::ranges::upper_bound(moved, crossing.skey, {}, &Crossing_t::skey);
        if (worse != moved.end()) {
            InsertResult(moved, worse - moved.begin(), crossing);
        }
    }

    MDB_work_area_type& mTile;
    const MDB_dsrd_int_type& mRequest;
    std::span<Crossing_t> mResults;
    MDB_uline_type mLine;
};

}  // namespace

Status_t MDB_intrsctn_srch(MDB_work_area_type& wa, const MDB_dsrd_int_type& request,
                           std::span<Crossing_t> results, std::span<CachedLink_t> linkCache) {
    std::ranges::fill(results, Crossing_t());
    // Has to live until the search has returned, hence the named variable.
    const DetailedLevel_t detailed(wa);
    return CrossingSearch_t(wa, request, results).Run(linkCache);
}

void mdb_lbl2sortkey(std::span<char> text) {
    constexpr std::string_view cShieldLetters = "IUSMPO";
    // Without the cast, bytes from 128 up would be negative where char is signed and would pass
    // for control codes, which would break accented letters.
    const auto isControl = [](char byte) { return static_cast<std::uint8_t>(byte) < ' '; };
    const std::span<char> label = text.first(TextIn(text).size());
    if (!label.empty() && isControl(label.front())) {
        // The code is moved and then replaced, so the text keeps its length and can be changed in
        // place. Code 2 takes the letter at index 1, U; a control byte that is no shield code
        // becomes a space at the end.
        std::ranges::rotate(label, label.begin() + 1);
        label.back() = IsShieldCode(label.back()) ? cShieldLetters[label.back() - 1] : ' ';
    }
    std::ranges::replace_if(label, isControl, ' ');
}

}  // namespace unt
