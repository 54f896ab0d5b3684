/*
 * Ranks the lines found around a position and keeps them in order, best first. Each line is put in
 * its place by access, avoidance, address and name, and at last by a cost made of its distance
 * with penalties and promotions. Some of this depends on the other candidates, so Finalize first
 * marks which lines lie before which and then inserts them all again under the new marks. LineSet
 * holds only a reference to the options, which must outlive it.
 */
#include "UNT/nearest/lines/candidates.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/road_types.h"

namespace unt::Mdb::NearestLines {
namespace {

constexpr std::size_t cMostCandidates = 1500;

constexpr std::uint32_t cWalkwayPenalty = 75 * gcMetre;
// One unit less, since the comparison includes the limit: an alley at exactly 15 metres is no
// longer near.
constexpr std::uint32_t cNearAlley = 15 * gcMetre - 1;
constexpr std::uint32_t DistScaleSteps[] = {5 * gcMetre, 25 * gcMetre, 80 * gcMetre, 300 * gcMetre};
// Belongs to DistScaleSteps entry by entry: 60 metres of promotion with the nearest road at 5, and
// 10 metres at 300. The distances must rise and the promotions fall, or the unsigned differences
// in the interpolation would wrap.
constexpr std::uint32_t PromotionSteps[] = {60 * gcMetre, 40 * gcMetre, 18 * gcMetre, 10 * gcMetre};
constexpr std::uint32_t cLargestPromotion = PromotionSteps[0];

bool OptionsRequireDynamicSorting(const Options_t& options) {
    return options.prefer_addr_line || options.prefer_parking;
}

bool IsAlley(const SortableLine& line) {
    return line.linfo.line_type == line_type::gcAlley;
}

bool IsOpenEntrance(const SortableLine& line) {
    return line.linfo.line_type == line_type::gcParkingEntrance &&
           !line.parking_entrance_is_blocked;
}

std::int64_t GetTotalCost(const SortableLine& line, const Options_t& options) {
    const bool isPenalized =
        options.penalize_walkways && line.linfo.line_type == line_type::gcWalkway;
    const bool isPromoted = options.prefer_parking && IsOpenEntrance(line);
    // Signed and 64 bits wide, as a promotion can exceed the distance: an entrance 20 metres away
    // with a promotion of 50 costs -30.
    return std::int64_t{line.linfo.dist} + (isPenalized ? cWalkwayPenalty : 0) -
           (isPromoted ? line.parking_entrance_promotion : 0);
}

// A house may be reached from an alley that is very near, or that lies before its street. Answers
// below 0 when `a` comes first, and 0 when that does not decide.
std::strong_ordering CompareAsAddressLines(const SortableLine& a, const SortableLine& b) {
    const bool aIsNear = IsAlley(a) && a.linfo.dist <= cNearAlley;
    const bool bIsNear = IsAlley(b) && b.linfo.dist <= cNearAlley;
    if (aIsNear && bIsNear) {
        return std::tie(a.linfo.dist, a.linfo.feature_ref) <=>
               std::tie(b.linfo.dist, b.linfo.feature_ref);
    }
    // A near alley goes before anything that is not an alley. Against an alley farther off it has
    // no such claim, and only the marks below decide.
    if ((aIsNear && !IsAlley(b)) || (bIsNear && !IsAlley(a))) {
        return bIsNear <=> aIsNear;
    }
    return (IsAlley(b) && b.blocks_address_line) <=> (IsAlley(a) && a.blocks_address_line);
}

bool LineTypeCanBlockParkingLotEntrances(const MDB_nrst_line_type& line) {
    constexpr std::uint16_t cPassableType = 112;  // with subtype 0
    return line.line_type != line_type::gcParkingEntrance &&
           (line.line_type != cPassableType || line.line_subtype != 0);
}

// An entrance ends on its road, so the way to that very end would always touch the road.
scposn_type GetNearestNonEndpoint(const MDB_nrst_line_type& line) {
    if (line.nrst_pnt != line.seg_start && line.nrst_pnt != line.seg_end) {
        return line.nrst_pnt;
    }
    // Moves inwards by a metre, or by half of a segment shorter than two metres, so that the point
    // never reaches the other end: 1.6 metres gives 0.8.
    const scposn_type& otherEnd = line.nrst_pnt == line.seg_start ? line.seg_end : line.seg_start;
    return MDB_find_point_along_segment(
        line.nrst_pnt, otherEnd, std::min(gcMetre, MDB_flat_dist(line.nrst_pnt, otherEnd) / 2));
}

// Whether `other` lies across the way from the position to a point of `line`.
bool CheckForBlockedLine(const scposn_type& position, const SortableLine& line,
                         const scposn_type& target, const SortableLine& other) {
    const auto crosses = [&](const scposn_type& from, const scposn_type& to) {
        return mdb_line_segment_intersect(from, to, position, target);
    };
    // A line farther off than the target's line is not tested. Each pair of neighbouring points is
    // one segment, so a line kept without points never blocks anything.
    return other.linfo.dist <= line.linfo.dist &&
           std::ranges::adjacent_find(other.points, crosses) != other.points.end();
}

}  // namespace

SortableLine::SortableLine(const MDB_nrst_linfo_type& info, std::span<const scposn_type> linePoints,
                           const Options_t& options)
    : linfo(info) {
    // Points are needed only for the marks that Finalize sets; without these options the copy is
    // spared.
    if (OptionsRequireDynamicSorting(options)) {
        points.assign(linePoints.begin(), linePoints.end());
    }
}

bool SortableLine::LessThan(const Options_t& options, const SortableLine& other) const {
    auto order = std::tie(linfo.access_match, linfo.avoided) <=>
                 std::tie(other.linfo.access_match, other.linfo.avoided);
    // A car park's entrance competes by its cost alone.
    if (!options.prefer_parking || !(IsOpenEntrance(*this) || IsOpenEntrance(other))) {
        if (order == 0 && options.prefer_addr_line) {
            order = CompareAsAddressLines(*this, other);
        }
        order = order != 0 ? order : linfo.name_mismatch <=> other.linfo.name_mismatch;
    }
    if (order != 0) {
        return order < 0;
    }
    // The feature breaks ties of cost, so two lines tie only when both are equal. With the penalty
    // a walkway at 10 metres costs 85 and comes after a street at 80.
    return std::pair(GetTotalCost(*this, options), linfo.feature_ref) <
           std::pair(GetTotalCost(other, options), other.linfo.feature_ref);
}

std::uint32_t SortableLine::GetBoundingBoxDistance(const Options_t& options) const {
    if (linfo.access_match != 0 || linfo.name_mismatch || linfo.avoided) {
        return gcNone;
    }
    // A line still to come may be promoted by up to 60 metres, so the search must reach that much
    // beyond this cost: 30 gives 90. The minimum is taken in 64 bits, so the sum is capped at
    // gcNone and can't wrap.
    return std::min<std::int64_t>(GetTotalCost(*this, options) + cLargestPromotion, gcNone);
}

std::uint32_t GetParkingEntranceDynamicPromotionDist(std::uint32_t distance) {
    const std::size_t i = std::ranges::lower_bound(DistScaleSteps, distance) - DistScaleSteps;
    if (i == 0 || i == std::size(DistScaleSteps)) {
        return PromotionSteps[i == 0 ? 0 : i - 1];
    }
    // Between two steps the promotion falls evenly. For 15 metres i is 1, and 40 + (25 - 15) * (60
    // - 40) / (25 - 5) gives 50.
    return PromotionSteps[i] + (DistScaleSteps[i] - distance) *
                                   (PromotionSteps[i - 1] - PromotionSteps[i]) /
                                   (DistScaleSteps[i] - DistScaleSteps[i - 1]);
}

void LineSet::Insert(SortableLine line) {
    if (mLines.size() == cMostCandidates) {
        mLines.pop_back();
    }
    // Searched from the front one by one, because LessThan is no strict order and a binary search
    // would rely on one.
    const auto place = std::ranges::find_if_not(
        mLines, [&](const SortableLine& held) { return held.LessThan(mOptions, line); });
    // The line found does not rank before the new one. If the new one does not rank before it
    // either, they tie and the new one is dropped.
    if (place == mLines.end() || line.LessThan(mOptions, *place)) {
        mLines.insert(place, std::move(line));
    }
}

void LineSet::Finalize(const scposn_type& position) {
    if (mOptions.prefer_addr_line) {
        MarkLinesBeforeAddress(position);
    }
    if (mOptions.prefer_parking) {
        MarkParkingEntrances(position);
    }
    const auto isMarked = [](const SortableLine& line) {
        return line.blocks_address_line || line.parking_entrance_is_blocked ||
               line.parking_entrance_promotion != 0;
    };
    if (std::ranges::any_of(mLines, isMarked)) {
        // The marks change what LessThan answers, so the old order no longer holds. The lines are
        // moved out first, and Insert builds the set up again from empty.
        for (SortableLine& line : std::exchange(mLines, {})) {
            Insert(std::move(line));
        }
    }
}

void LineSet::GetBestLines(std::span<MDB_nrst_linfo_type> best) const {
    // Copies no more than both sides hold; entries of `best` beyond Size() are left as they were.
    std::ranges::transform(std::span(mLines).first(std::min(best.size(), Size())), best.begin(),
                           &SortableLine::linfo);
}

void LineSet::MarkLinesBeforeAddress(const scposn_type& position) {
    const auto street =
        std::ranges::find_if(mLines, [](const SortableLine& l) { return !l.linfo.name_mismatch; });
    if (street == mLines.end()) {
        return;
    }
    for (SortableLine& line : mLines) {
        line.blocks_address_line =
            &line != &*street &&
            CheckForBlockedLine(position, *street, street->linfo.nrst_pnt, line);
    }
}

void LineSet::MarkParkingEntrances(const scposn_type& position) {
    std::vector<const SortableLine*> roads;
    std::uint32_t nearestRoad = gcNone;
    for (const SortableLine& line : mLines) {
        if (LineTypeCanBlockParkingLotEntrances(line.linfo)) {
            // Pointers into mLines stay good here because nothing is inserted or removed until
            // both loops are done.
            roads.push_back(&line);
            nearestRoad = std::min(nearestRoad, line.linfo.dist);
        }
    }
    for (SortableLine& entrance : mLines) {
        if (!IsOpenEntrance(entrance) || roads.empty()) {
            continue;
        }
        const scposn_type target = GetNearestNonEndpoint(entrance.linfo);
        entrance.parking_entrance_is_blocked = std::ranges::any_of(roads, [&](const auto* road) {
            return CheckForBlockedLine(position, entrance, target, *road);
        });
        // The same promotion goes to each entrance, blocked or not; GetTotalCost leaves it out for
        // a blocked one. With no roads the loop skips this, so the distance is never gcNone.
        entrance.parking_entrance_promotion = GetParkingEntranceDynamicPromotionDist(nearestRoad);
    }
}

}  // namespace unt::Mdb::NearestLines
