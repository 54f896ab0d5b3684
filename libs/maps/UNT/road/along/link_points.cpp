/*
 * Finds points on a link, either nearest to given positions or at given distances from its start,
 * by walking its lines point by point while adding up the length. A Search_t serves one call:
 * Open() must succeed first, and then one of its reading methods sends lines through WalkLine(),
 * which offers each step to every query. The running length and the last point carry over from
 * line to line. With a cache of boxes and lengths a single query reads only the lines that matter.
 * MeasureLink() does a simpler walk of its own, for one position and the total length.
 */
#include "UNT/road/along/link_points.h"

#include <algorithm>
#include <optional>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Result_t = mdb_link_pnt_info_tag_type;
using Cache_t = std::vector<mdb_line_cache_type>;

// `cosLat` shrinks the difference in longitude, as meridians draw together away from the equator.
std::uint32_t StepLength(const scposn_type& from, const scposn_type& to, std::int32_t cosLat) {
    return mdb_seglen(to.lon - from.lon, to.lat - from.lat, cosLat);
}

// Accepts either the plain type or the extended type together with its subtype, and in both cases
// only a one-way line.
bool IsRoundabout(const MDB_uline_type& line) {
    constexpr std::uint16_t cExtendedType = 72, cExtendedSubtype = 11;
    return line.one_way &&
           (line.shape.type == line_type::gcRoundabout ||
            (line.shape.type == cExtendedType && line.shape.subtype == cExtendedSubtype));
}

// One call of mdb_get_link_points().
class Search_t {
public:
    Search_t(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
             const LinkPointQueries_t& queries, std::span<Result_t> results)
        : mWa(wa), mLine(line), mMode(mode), mQueries(queries), mResults(results) {}

    Status_t Open(std::uint32_t linkId);
    std::size_t Lines() const { return mLink.lvl_line_cnt; }

    Status_t ReadAllLines(Cache_t* cache);
    Status_t ReadNearLines(const Cache_t& cache);
    Status_t ReadLineAtDistance(const Cache_t& cache);

private:
    // From the point before to point `index` of the line that has been read.
    struct Step_t {
        std::uint16_t line, index;
        scposn_type from, to;
        std::int32_t cosLat;
        std::uint32_t alongFrom, length;
        bool endsLink;

        std::int32_t Heading() const { return HeadingOf(from, to, cosLat); }
    };

    // `cNoLine` must equal no 16-bit line index: a query whose reference is not on the link then
    // stays unanswered, while the other queries go on.
    static constexpr std::uint32_t cAnyLine = gcNone, cNoLine = gcNone - 1;

    std::uint32_t LineOfRef(std::uint32_t ref);
    Status_t ReadLinesIf(const Cache_t& cache, auto isWanted);
    Status_t WalkLine(std::uint16_t index);
    void OfferNearest(const Step_t& step, std::size_t query);
    void OfferAtDistance(const Step_t& step, std::uint32_t distance, Result_t& result) const;
    void KeepStartBeforeGoal(const Step_t& step);
    std::uint8_t OneWayAt(std::size_t segment) const;

    MDB_work_area_type& mWa;
    MDB_uline_type& mLine;
    const std::uint16_t mMode;
    const LinkPointQueries_t& mQueries;
    const std::span<Result_t> mResults;

    MDB_ulnk_hdr_type mLink;
    // Empty when no line references were given; otherwise parallel to the queries.
    std::vector<std::uint32_t> mLineOfQuery;
    bool mHasStartAndGoal = false;
    // What the first query had before a roundabout segment last replaced its answer. It may itself
    // be unanswered.
    std::optional<Result_t> mEarlierStart;

    // Length from the start of the link to the last point walked, or to the end of the last line
    // skipped.
    std::uint32_t mAlong = 0;
    std::optional<scposn_type> mLastPoint;  // of the line before, when that was read
    // Counts within the line that holds the last point, which may be the line before the current
    // one.
    std::uint16_t mLastIndex = 0;
};

Status_t Search_t::Open(std::uint32_t linkId) {
    UNT_TRY(ReadLink(mWa, linkId, mLink));
    UNT_TRY(CountLinkLines(mWa, mLink));
    if (mLink.lvl_line_cnt == 0) {
        return Status_t::NotFound;
    }
    std::uint8_t roadClass = 0;  // asked for so that a link without routing data answers too
    bool isOneWay = false;
    UNT_TRY(MDB_get_lnk_rte_info(mWa, mLink, &roadClass, nullptr, nullptr, nullptr, &isOneWay));
    // Only then can the order of the first two answers along the link matter to
    // KeepStartBeforeGoal().
    mHasStartAndGoal =
        (mMode & shape_mode::gcKeepExtraBits) != 0 && mQueries.positions.size() > 1 && isOneWay;
    for (const std::uint32_t ref : mQueries.line_refs) {
        mLineOfQuery.push_back(ref != gcNone ? LineOfRef(ref) : cAnyLine);
    }
    return Status_t::Ok;
}

std::uint32_t Search_t::LineOfRef(std::uint32_t ref) {
    std::uint32_t index = 0;
    // The lookup comes before the test for a whole link, so a reference that does not belong to
    // the link is turned down in either case.
    if (MDB_line_2_lnk_feat_ndx(mWa, mLink, ref, index) != Status_t::Ok) {
        return cNoLine;
    }
    const bool isWholeLink = mWa.nod_wa.IsFormat2() && mWa.rr_hi == 0;
    return isWholeLink ? cAnyLine : index;
}

Status_t Search_t::ReadAllLines(Cache_t* cache) {
    // Collected apart and moved at the end, so that a failed read leaves the caller's cache as it
    // was.
    Cache_t lines;
    for (std::uint16_t index = 0; index < Lines(); ++index) {
        const std::uint32_t start = mAlong;
        UNT_TRY(WalkLine(index));
        if (cache != nullptr) {
            // The length includes the step that joins the line before to this one, because
            // WalkLine() adds that to `mAlong` too.
            lines.push_back({mLine.shape.bbox, mAlong - start, index});
        }
    }
    if (cache != nullptr) {
        *cache = std::move(lines);
    }
    return Status_t::Ok;
}

// Asks `isWanted` about each line in order, with `mAlong` standing at the start of that line.
// Skipped lines still count: after two of length 100 and 50 the third starts at 150. Answers are
// kept between passes, so a second pass can only replace them with something as good or better.
Status_t Search_t::ReadLinesIf(const Cache_t& cache, auto isWanted) {
    mAlong = 0;
    for (std::uint16_t index = 0; index < cache.size(); ++index) {
        // The line before may have been skipped, so each line starts from its own first point.
        mLastPoint.reset();
        if (isWanted(cache[index])) {
            UNT_TRY(WalkLine(index));
        } else {
            mAlong += cache[index].len;
        }
    }
    return Status_t::Ok;
}

// First the lines whose box holds the position, and then those that may still be nearer.
Status_t Search_t::ReadNearLines(const Cache_t& cache) {
    constexpr std::uint32_t cMargin = 255;
    const scposn_type& position = mQueries.positions.front();
    // Leaves room for the margin, so that the sum below does not exceed 0x7FFFFFFF even if no box
    // lowers the radius.
    std::uint32_t radius = Result_t::cUnanswered - cMargin;
    UNT_TRY(ReadLinesIf(cache, [&](const mdb_line_cache_type& line) {
        // Runs for each line, read or not. A line reaches into its box, so the smallest of these
        // upper bounds limits how far away the nearest point can be.
        radius = std::min(radius, MDB_max_dst_to_bbx(position, line.bbox));
        return MDB_pnt_in_bbx(line.bbox, position);
    }));
    // An answer from the first pass is a real distance and takes the place of the bound.
    radius = mResults.front().line_ndx != Result_t::cNoLine ? mResults.front().dist : radius;
    const MDB_bbox_type box =
        MDB_calc_srch_bbox(position, radius + cMargin, CosOfLatitude(position.lat));
    return ReadLinesIf(cache, [&](const mdb_line_cache_type& line) {
        // Lines whose box holds the position were read in the first pass.
        return MDB_bbxs_ovrlp(line.bbox, box) && !MDB_pnt_in_bbx(line.bbox, position);
    });
}

Status_t Search_t::ReadLineAtDistance(const Cache_t& cache) {
    return ReadLinesIf(cache, [&](const mdb_line_cache_type& line) {
        // With lengths 100, 80 and 60 and a distance of 150, the first line is skipped and the
        // second read, since 180 reaches it. A `dist` of 0 marks the query as answered and stops
        // further reading. The last line is always taken if nothing was found before, for
        // distances beyond the end. Comparing addresses works only because `line` refers to the
        // element in the cache itself.
        return mResults.front().dist != 0 &&
               (mAlong + line.len >= mQueries.distances.front() || &line == &cache.back());
    });
}

Status_t Search_t::WalkLine(std::uint16_t line) {
    UNT_TRY(
        MDB_get_line_from_lnk_feat_ndx(mWa, mLink, line, mLine, shape_mode::PointsWanted(mMode)));
    const std::vector<scposn_type>& points = mLine.shape.points;
    // An empty line is passed over. Too many points are refused because the 16-bit `index` below
    // could never reach a count of 65536 and the loop would not end.
    if (points.empty() || points.size() > Result_t::cNoLine) {
        return points.empty() ? Status_t::Ok : Status_t::Failure;
    }
    // Halving before adding keeps the mean latitude within 32 bits.
    const std::int32_t cosLat =
        mdb_fxd_cos_s32((points.front().lat >> 1) + (points.back().lat >> 1));
    // Starts at the first point, not the second: that step closes the gap to the line before, or
    // has length zero if there is none. A line of a single point is offered this way too.
    for (std::uint16_t index = 0; index < points.size(); ++index) {
        const scposn_type from = mLastPoint.value_or(points.front()), to = points[index];
        const bool endsLink = line + 1u == Lines() && index + 1u == points.size();
        const Step_t step{line,    index, from, to, cosLat, mAlong, StepLength(from, to, cosLat),
                          endsLink};
        for (std::size_t query = 0; query < mResults.size(); ++query) {
            if (mQueries.positions.empty()) {
                OfferAtDistance(step, mQueries.distances[query], mResults[query]);
            } else {
                OfferNearest(step, query);
            }
        }
        // Has to wait until both the start and the goal have seen this step.
        KeepStartBeforeGoal(step);
        mAlong += step.length;
        mLastPoint = to;
        mLastIndex = index;
    }
    return Status_t::Ok;
}

void Search_t::OfferNearest(const Step_t& step, std::size_t query) {
    const std::uint32_t wantedLine = mLineOfQuery.empty() ? cAnyLine : mLineOfQuery[query];
    if (wantedLine != cAnyLine && wantedLine != step.line) {
        return;
    }
    Result_t& result = mResults[query];
    Result_t found{.line_ndx = step.line};
    found.dist =
        mdb_nearest_segpnt(step.from, step.to, mQueries.positions[query], found.posn, step.cosLat);
    // Equal distances pass, so the later point wins unless the hint below objects.
    if (found.dist > result.dist) {
        return;
    }
    found.interp = found.posn != step.to;
    found.along = step.alongFrom + StepLength(step.from, found.posn, step.cosLat);
    if (found.dist == result.dist && !mQueries.distances.empty()) {
        const std::int64_t hint = mQueries.distances[query];
        // With a hint of 500, an answer held at 480 stays when the equally near candidate lies at
        // 900, as 400 is more than 20. The signed 64-bit hint lets the differences go below zero.
        if (std::abs(hint - found.along) > std::abs(hint - result.along)) {
            return;
        }
    }
    // Point `i` ends segment `i - 1`; the step onto a line's first point counts as segment 0.
    found.seg_ndx = std::max(step.index - 1, 0);
    found.heading = step.Heading();
    found.one_way = OneWayAt(step.index);
    if (mHasStartAndGoal && query == 0 && IsRoundabout(mLine)) {
        // Must be saved before the assignment below overwrites it.
        mEarlierStart = result;
    }
    result = found;
}

void Search_t::OfferAtDistance(const Step_t& step, std::uint32_t distance, Result_t& result) const {
    const std::uint32_t reached = step.alongFrom + step.length;
    // `dist` serves as the mark for an answered query, so the first step that reaches the distance
    // decides. The end of the link answers whatever is still open.
    if (result.dist == 0 || (reached < distance && !step.endsLink)) {
        return;
    }
    // Describes the point where the step ends, which is final if the distance is met exactly or
    // lies beyond the link.
    result = {.interp = reached > distance,
              .line_ndx = step.line,
              .seg_ndx = step.index,
              .posn = step.to,
              .heading = step.Heading(),
              .dist = 0,
              .along = std::min(distance, reached)};
    if (!result.interp) {
        result.one_way = OneWayAt(step.index);
        return;
    }
    // The point lies before `step.to`, so its segment starts at the point before. When the step
    // joins two lines, that point belongs to the previous line.
    result.line_ndx -= step.index == 0 ? 1 : 0;
    result.seg_ndx = mLastIndex;
    // Goes back from the end of the step: for a step from 100 to 140 and a distance of 110, by 30
    // of 40, or three quarters. The length is not zero here, because the step before would already
    // have reached the distance.
    result.posn.lat -= MDB_scale_s32(reached - distance, step.to.lat - step.from.lat, step.length);
    result.posn.lon -= MDB_scale_s32(reached - distance, step.to.lon - step.from.lon, step.length);
}

// A start behind its goal is given a small distance, so that a later point can still replace
// either.
void Search_t::KeepStartBeforeGoal(const Step_t& step) {
    constexpr std::uint32_t cAlmostOnTheLink = 2;
    if (!mHasStartAndGoal) {
        return;
    }
    Result_t &start = mResults[0], &goal = mResults[1];
    // Acts only when both points lie exactly on the link and the start is on a later segment than
    // the goal.
    if (start.dist != 0 || goal.dist != 0 ||
        std::pair(start.line_ndx, start.seg_ndx) <= std::pair(goal.line_ndx, goal.seg_ndx)) {
        return;
    }
    // On a closed ring, a start at the closing point first matches segment 0, and the last segment
    // then replaces it as the later of two equals. At the end of the link no further point can
    // settle the order, so the saved match is put back.
    if (step.endsLink && mEarlierStart && mEarlierStart->dist < Result_t::cUnanswered) {
        start = *mEarlierStart;
    }
    // Both must be raised: at 0, only another exact match could replace them.
    start.dist = goal.dist = cAlmostOnTheLink;
}

// Behind the last segment, that of the last.
std::uint8_t Search_t::OneWayAt(std::size_t segment) const {
    const std::vector<scposn_type>& points = mLine.shape.points;
    // A one-way line with fewer than two points has no direction to derive, and `size() - 2` would
    // wrap.
    if (!mLine.one_way || points.size() < 2) {
        return mLine.one_way ? gcOneWayUndetermined : gcTwoWay;
    }
    segment = std::min(segment, points.size() - 2);
    return static_cast<std::uint8_t>(mdb_determine_1way_dir(points[segment], points[segment + 1]));
}

}  // namespace

Status_t mdb_get_link_points(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             std::uint32_t linkId, const LinkPointQueries_t& queries,
                             std::span<Result_t> results, Cache_t* cache) {
    // Comes before the checks, so that a rejected call leaves no old answers behind.
    std::ranges::fill(results, Result_t());
    const auto fits = [&](auto values) {
        return values.empty() || values.size() == results.size();
    };
    if (!fits(queries.positions) || !fits(queries.distances) || !fits(queries.line_refs) ||
        (queries.positions.empty() && queries.distances.size() != results.size())) {
        return Status_t::Failure;
    }
    Search_t search(wa, line, mode, queries, results);
    UNT_TRY(search.Open(linkId));
    // The count of lines is the only thing compared, so the caller must keep one cache per link
    // and level. With several results all lines are read, and the cache is filled anew.
    if (cache == nullptr || cache->size() != search.Lines() || results.size() != 1) {
        return search.ReadAllLines(cache);
    }
    return queries.positions.empty() ? search.ReadLineAtDistance(*cache)
                                     : search.ReadNearLines(*cache);
}

Status_t mdb_get_distances(MDB_work_area_type& wa, std::uint32_t linkId,
                           const scposn_type& position, MDB_uline_type& line, std::uint16_t mode,
                           std::uint32_t& toNearest, std::uint32_t& length) {
    UNT_TRY(MeasureLink(wa, linkId, position, line, mode, toNearest, length));
    if (wa.cur_lvl != wa.min_lvl || wa.lnk2_sz != 0) {
        return Status_t::Ok;
    }
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, linkId, link));
    if (length != 0) {
        // A point at 300 of a measured 1200 moves to 250 if the stored length is 1000. A measured
        // length of zero is left out, as it cannot be divided by.
        toNearest = mdb_fxd_mul_s32(mdb_fxd_div_s32(toNearest, length), link.lnk_len);
    }
    length = link.lnk_len;
    return Status_t::Ok;
}

// Of equally near points this takes the earlier, unlike OfferNearest(), and it does not count gaps
// between lines.
Status_t MeasureLink(MDB_work_area_type& wa, std::uint32_t linkId, const scposn_type& position,
                     MDB_uline_type& line, std::uint16_t mode, std::uint32_t& toNearest,
                     std::uint32_t& length) {
    toNearest = length = 0;
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, linkId, link));
    const std::int32_t cosLat = CosOfLatitude(position.lat);
    std::uint32_t best = gcNone;
    UNT_TRY(ForEachLinkLine(wa, link, line, mode, [&](std::uint16_t) {
        const std::vector<scposn_type>& points = line.shape.points;
        for (std::size_t i = 1; i < points.size(); ++i) {
            scposn_type nearest;
            const std::uint32_t distance =
                mdb_nearest_segpnt(points[i - 1], points[i], position, nearest, cosLat);
            if (distance < best) {
                best = distance;
                // `length` still ends at the segment's first point here, so it has to grow only
                // afterwards.
                toNearest = length + StepLength(points[i - 1], nearest, cosLat);
            }
            length += StepLength(points[i - 1], points[i], cosLat);
        }
        return Status_t::Ok;
    }));
    return link.lvl_line_cnt != 0 ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace unt
