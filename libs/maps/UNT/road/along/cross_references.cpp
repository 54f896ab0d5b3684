/*
 * Finds the segment of a road nearest to a position, by offering the segments of its lines one
 * after another to a result that keeps the best so far. OfferSegment() makes the comparison
 * against `result.dist`, so that field has to start out larger than a real distance. The link
 * searches expect `result.net_ofs` from the caller, switch to full resolution while they read and
 * identify a line by its index. MDB_xref_line() starts from a feature reference instead and
 * identifies lines by reference.
 */
#include "UNT/road/along/cross_references.h"

#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

// With distances 40, 25 and 25, KeepEarlier ends on the second segment and TakeLater on the third.
enum class Tie_t { KeepEarlier, TakeLater };

// Makes a segment the result if it is nearer, and tells whether it did.
bool OfferSegment(const scposn_type& position, const MDB_uline_type& line, std::size_t index,
                  Tie_t tie, MDB_nrst_linfo_type& result) {
    const std::vector<scposn_type>& points = line.shape.points;
    // Points read with gcKeepExtraBits carry marks, which would spoil both the distance and the
    // comparisons with `nearest` below.
    const scposn_type start = Unmarked(points[index]), end = Unmarked(points[index + 1]);
    scposn_type nearest;
    const std::uint32_t distance =
        mdb_nearest_segpnt(start, end, position, nearest, CosOfLatitude(position.lat));
    if (distance > result.dist || (distance == result.dist && tie == Tie_t::KeepEarlier)) {
        return false;
    }
    // First and Last refer to the ends of the whole line, not of the segment. In a line of four
    // points only the segment with index 2 can be Last.
    const bool isFirst = index == 0 && nearest == start && tie == Tie_t::KeepEarlier;
    const bool isLast = index + 2 == points.size() && nearest == end;
    result.line_type = line.shape.type;
    result.one_way =
        line.one_way ? static_cast<std::uint8_t>(mdb_determine_1way_dir(start, end)) : gcTwoWay;
    result.seg_start = start;
    result.seg_end = end;
    result.seg_ndx = index;
    result.seg_pos = isFirst  ? SegmentPlace_t::First
                     : isLast ? SegmentPlace_t::Last
                              : SegmentPlace_t::Between;
    result.dist = distance;
    result.nrst_pnt = nearest;
    return true;
}

void OfferLine(const scposn_type& position, const MDB_uline_type& line, std::uint32_t ref,
               MDB_nrst_linfo_type& result) {
    // Adding to `i` rather than subtracting from the size keeps an empty line from wrapping
    // around; lines with fewer than two points offer nothing.
    for (std::size_t i = 0; i + 1 < line.shape.points.size(); ++i) {
        if (OfferSegment(position, line, i, Tie_t::KeepEarlier, result)) {
            result.feature_ref = ref;
        }
    }
}

Status_t ForEachDetailedLine(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             MDB_nrst_linfo_type& result, auto visit) {
    // Declared first, so that it lives until every line has been visited.
    const DetailedLevel_t restoresLevel(wa);
    MDB_set_rsltn(wa, gcFullResolution, 0);
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, result.net_ofs, link));
    // Forgets the distance of an earlier search, which could otherwise beat each line of this
    // link.
    result.dist = gcNone;
    return ForEachLinkLine(wa, link, line, mode, visit);
}

Status_t ReadLine(MDB_work_area_type& wa, std::uint32_t ref, MDB_uline_type& line,
                  std::uint16_t mode) {
    line.shape.feature_ref = ref;
    return MDB_get_line(wa, line, mode);
}

// Needs `line` to have been read already, because its `net_ofs` names the link.
Status_t OfferLinesOfLink(MDB_work_area_type& wa, const scposn_type& position, MDB_uline_type& line,
                          std::uint16_t mode, MDB_nrst_linfo_type& result) {
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, line.net_ofs, link));
    if (link.lvl_line_cnt == 0) {
        return Status_t::NotFound;
    }
    result.net_ofs = link.lnk_id;
    result.label_ref = link.lbl[0].lbl_ref;
    std::uint32_t ref = gcNone;
    // Fetches one reference at a time and relies on MDB_get_lnk_lines() to move `cur_line` on.
    while (link.cur_line < link.lvl_line_cnt) {
        UNT_TRY(MDB_get_lnk_lines(wa, link, {&ref, 1}));
        UNT_TRY(ReadLine(wa, ref, line, mode));
        OfferLine(position, line, ref, result);
    }
    // `line` now holds the last line read. If the second of three lines won, it has to be read
    // again.
    const bool isOtherLine = result.dist != gcNone && result.feature_ref != ref;
    return isOtherLine ? ReadLine(wa, result.feature_ref, line, mode) : Status_t::Ok;
}

}  // namespace

Status_t MDB_get_lnk_xref(MDB_work_area_type& wa, const scposn_type& position, MDB_uline_type& line,
                          std::uint16_t mode, MDB_nrst_linfo_type& result) {
    return ForEachDetailedLine(wa, line, mode, result, [&](std::uint16_t index) {
        OfferLine(position, line, index, result);
        return Status_t::Ok;
    });
}

Status_t MDB_get_lnk_xref_aseg(MDB_work_area_type& wa, const scposn_type& position,
                               MDB_uline_type& line, std::uint16_t mode,
                               MDB_nrst_linfo_type& result, MDB_nrst_aseg_type* segmentPoint) {
    // The start of the link counts as segment point 0 whether it is marked or not, hence the
    // initial true.
    std::uint16_t passed = 0;
    bool startsAtSegmentPoint = true;
    const auto offerLine = [&](std::uint16_t index) {
        const std::vector<scposn_type>& points = line.shape.points;
        if (points.size() < 2) {
            return Status_t::Failure;
        }
        // The line before may have marked the same point.
        if (IsSegmentPoint(points.front()) && !std::exchange(startsAtSegmentPoint, true)) {
            ++passed;
        }
        for (std::size_t i = 0; i + 1 < points.size(); ++i) {
            const bool endsAtSegmentPoint = IsSegmentPoint(points[i + 1]);
            // `passed` must not yet include this segment's end. If the nearest point is the first
            // marked point after the start, its left segment gives {0, Last}, and then the equally
            // near right one replaces that with {1, First}.
            if (OfferSegment(position, line, i, Tie_t::TakeLater, result)) {
                result.feature_ref = index;
                const bool isFirst = startsAtSegmentPoint && result.nrst_pnt == result.seg_start;
                const bool isLast = endsAtSegmentPoint && result.nrst_pnt == result.seg_end;
                if (segmentPoint != nullptr) {
                    *segmentPoint = {passed, isFirst  ? SegmentPlace_t::First
                                             : isLast ? SegmentPlace_t::Last
                                                      : SegmentPlace_t::Between};
                }
            }
            startsAtSegmentPoint = endsAtSegmentPoint;
            passed += endsAtSegmentPoint ? 1 : 0;
        }
        return Status_t::Ok;
    };
    // Without the extra bits IsSegmentPoint() would have no marks to look at.
    return ForEachDetailedLine(wa, line, mode | shape_mode::gcKeepExtraBits, result, offerLine);
}

Status_t MDB_xref_line(MDB_work_area_type& wa, std::uint32_t featureRef,
                       const scposn_type& position, MDB_uline_type& line, std::uint16_t mode,
                       MDB_nrst_linfo_type& result) {
    result = {.feature_ref = 0, .net_ofs = 0, .label_ref = 0};
    if (wa.nod_wa.IsFormat2()) {
        return Status_t::Failure;
    }
    UNT_TRY(ReadLine(wa, featureRef, line, mode));
    if (wa.cur_rgn_lvl != wa.cur_lvl) {
        return OfferLinesOfLink(wa, position, line, mode, result);
    }
    // Set here as well, so that a line too short to have a segment still reports its own
    // reference.
    result.feature_ref = featureRef;
    result.net_ofs = line.net_ofs;
    result.label_ref = line.shape.label_ref;
    OfferLine(position, line, featureRef, result);
    return Status_t::Ok;
}

}  // namespace unt
