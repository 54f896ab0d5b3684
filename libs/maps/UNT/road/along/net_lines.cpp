/*
 * Hands out the lines of a way one call at a time, in the order of travel and cut to the way's
 * start and end. MDB_get_1st_net_line() resets the workspace, and each MDB_get_nxt_net_line()
 * builds a short-lived walker for a sublink or a list of links. Progress lives in the workspace
 * alone, so the caller must pass the same one with the same way until NotFound. The functions at
 * the end turn the point of a way nearest to a position into a distance travelled from its start.
 */
#include "UNT/road/along/net_lines.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/along/trimming.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/link_shapes.h"
#include "UNT/tile/regions/region.h"
#include "UNT/tile/shapes.h"

namespace unt {
namespace {

// One call for the next line of a way.
struct Walk_t {
    MDB_work_area_type& wa;
    MDB_uline_type& line;
    const std::uint16_t mode;
    const MDB_lnk_dscrptr_type& way;
    // The only member that remembers anything between two calls.
    MDB_netline_ws_type& ws;

    std::vector<scposn_type>& Points() const { return line.shape.points; }
    std::uint16_t LineMode() const { return shape_mode::PointsWanted(mode); }
};

// Walks part of a single link. The sublink gives its ends as line and point indexes in stored
// order, which WalkedIndex() turns round when the walk runs backwards.
class SublinkWalk_t : Walk_t {
public:
    explicit SublinkWalk_t(const Walk_t& walk)
        : Walk_t(walk), mSublink(way.sublink != nullptr ? *way.sublink : MDB_sublink_type()) {}

    Status_t Next();

private:
    bool WantsSplits() const { return (mode & gcWithSplits) != 0; }
    // `start_line` then holds a marker instead of an index, and only the end's line and point say
    // where the segment is.
    bool IsOneSegment() const { return mSublink.start_line == MDB_sublink_type::cOneSegment; }
    // From the stored order to that of the walk.
    std::uint16_t WalkedIndex(std::uint16_t index, std::size_t count) const {
        // Of five lines, stored index 1 becomes 3 in a reversed walk, and 3 becomes 1 again.
        return ws.hdr.reverse ? count - 1 - index : index;
    }

    void JoinEnds();
    Status_t Begin();
    Status_t ReadLine(std::uint16_t index, std::uint16_t lineMode);
    Status_t ReadOneSegment();
    Status_t ReadTrimmed(std::uint16_t index);

    const MDB_sublink_type mSublink;
};

void SublinkWalk_t::JoinEnds() {
    Points() = {way.start_posn, mSublink.start_posn, mSublink.end_posn, way.end_posn};
    // Drops the sublink's own ends where they are unset. The way's ends lie outside the erased
    // range and stay, so two to four points remain.
    Points().erase(std::remove_if(Points().begin() + 1, Points().end() - 1,
                                  [](auto point) { return point.lat == gcUnsetLat; }),
                   Points().end() - 1);
    line.shape.bbox = MDB_calc_rough_bbox(way.start_posn, way.end_posn, 0);
}

Status_t SublinkWalk_t::Begin() {
    const bool isReversed =
        !IsOneSegment() && std::pair(mSublink.end_line, mSublink.end_pnt) <
                               std::pair(mSublink.start_line, mSublink.start_pnt);
    UNT_TRY(way.sublink != nullptr ? ReadLink(wa, way.lnk_id, ws.hdr, isReversed)
                                   : Status_t::Failure);
    // The count has to be known before the indexes can be turned round.
    UNT_TRY(CountLinkLines(wa, ws.hdr));
    const std::uint16_t lines = ws.hdr.lvl_line_cnt;
    ws.line_pos = WalkedIndex(IsOneSegment() ? mSublink.end_line : mSublink.start_line, lines);
    ws.line_cnt = WalkedIndex(mSublink.end_line, lines) + 1;
    return Status_t::Ok;
}

Status_t SublinkWalk_t::ReadLine(std::uint16_t index, std::uint16_t lineMode) {
    UNT_TRY(MDB_get_line_from_lnk_feat_ndx(wa, ws.hdr, index, line, lineMode));
    // Splits that cannot be read are no error: the line is handed out without them, and none are
    // left from the line before.
    if (!WantsSplits() || MDB_get_2d_line_splits(wa, line.lnk_ref, ws.splits) != Status_t::Ok) {
        ws.splits.clear();
    }
    return Status_t::Ok;
}

Status_t SublinkWalk_t::ReadOneSegment() {
    // The stored points serve only to find the splits, as JoinEnds() replaces them afterwards.
    UNT_TRY(ReadLine(mSublink.end_line, WantsSplits() ? LineMode() : shape_mode::gcNoPoints));
    // Needs the stored points and therefore has to come before JoinEnds().
    const split_spec_type around =
        splits_special(Points(), mSublink.end_pnt + 1, ws.splits, way.start_posn, way.end_posn);
    JoinEnds();
    SplitLine_t{Points(), ws.splits}.TakeSplits(around);
    return Status_t::Ok;
}

Status_t SublinkWalk_t::ReadTrimmed(std::uint16_t index) {
    UNT_TRY(ReadLine(index, LineMode()));
    const bool isStart = index == WalkedIndex(mSublink.start_line, ws.hdr.lvl_line_cnt);
    const bool isEnd = index + 1 == ws.line_cnt;
    // Both indexes are worked out from the full number of points, before anything is cut off.
    const std::uint16_t first = WalkedIndex(mSublink.start_pnt, Points().size());
    const std::uint16_t last = WalkedIndex(mSublink.end_pnt, Points().size());
    SplitLine_t cut{Points(), ws.splits};
    if (ws.hdr.reverse) {
        // Points arrive in stored order, while `first` and `last` already count in the order of
        // travel.
        cut.Reverse();
    }
    std::optional<split_spec_type> around;
    // When start and end fall on the same point index, the splits are worked out from the uncut
    // points, set aside during both cuts and put in afterwards.
    if (isStart && isEnd && first == last && !ws.splits.empty()) {
        around = splits_special(Points(), last, ws.splits, way.start_posn, way.end_posn);
        ws.splits.clear();
    }
    if (isEnd) {
        // The end is cut first, as `last` counts from the front and would shift if points were
        // removed there.
        cut.EndAt(last, mSublink.end_posn, way.end_posn);
    }
    if (isStart) {
        cut.StartAt(way.start_posn, mSublink.start_posn, first);
    }
    if (around) {
        cut.TakeSplits(*around);
    }
    line.shape.bbox = BoxAround(Points());
    return Status_t::Ok;
}

Status_t SublinkWalk_t::Next() {
    const DetailedLevel_t level(wa);
    // Clears the flag while testing it, so that Begin() runs only once per way.
    if (std::exchange(ws.first, false)) {
        // Without a link the way is just its joined ends. The next call finds `line_pos` equal to
        // `line_cnt`, both still 0, and returns NotFound.
        if (way.lnk_id == gcNone) {
            MDB_init_line(line, gcNone);
            JoinEnds();
            return Status_t::Ok;
        }
        UNT_TRY(Begin());
    }
    while (ws.line_pos < ws.line_cnt) {
        const std::uint16_t index = ws.line_pos++;
        UNT_TRY(IsOneSegment() ? ReadOneSegment() : ReadTrimmed(index));
        // Tests the trimmed box, so a line whose cut-off part alone touches the search box is
        // skipped.
        if (!ws.use_srch_box || MDB_bbxs_ovrlp(line.shape.bbox, wa.srch_bbox)) {
            if (WantsSplits()) {
                SplitLine_t{Points(), ws.splits}.EncodeSplits(LineMode());
            }
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

struct ListEntry_t {
    explicit ListEntry_t(std::uint32_t entry)
        : id(entry & (gcLinkIsWalkedBackwards - 1)),
          isBackwards((entry & gcLinkIsWalkedBackwards) != 0) {}

    std::uint32_t id;
    bool isBackwards;
};

// Walks whole links, of which only the first and last are trimmed, by the length covered so far.
// `ws.first` stays set until the start has been found.
class ListWalk_t : Walk_t {
public:
    explicit ListWalk_t(const Walk_t& walk) : Walk_t(walk) {}

    Status_t Next();

private:
    // BeginLink() has already moved `lnk_pos` on, so this holds while the last link is being
    // walked.
    bool IsLastLink() const { return ws.lnk_pos == way.links.size(); }
    // Also holds before the first link, when both are 0, which makes Next() begin one.
    bool IsLastLine() const { return ws.line_pos == ws.line_cnt; }

    Status_t BeginLink();
    Status_t Measure(const scposn_type& position, std::uint32_t& distance);
    Status_t IsOutsideSearchBox(bool& isOutside);
    bool Trim();
};

// In the lengths of the lines, as Trim() adds them up, and not in the stored one.
Status_t ListWalk_t::Measure(const scposn_type& position, std::uint32_t& distance) {
    std::uint32_t length = 0;
    UNT_TRY(MeasureLink(wa, ws.hdr.lnk_id, position, line, LineMode(), distance, length));
    // A point 300 along a link of 1000 is 700 from where a backward walk enters it.
    distance = ws.hdr.reverse ? length - distance : distance;
    return Status_t::Ok;
}

Status_t ListWalk_t::BeginLink() {
    const ListEntry_t entry(way.links[ws.lnk_pos++]);
    // Taken before the guard is created and put back after it: the guard is here for restoring the
    // level on return, not for choosing one.
    const std::uint8_t wantedLevel = wa.cur_lvl;
    const DetailedLevel_t restoresLevel(wa);
    wa.cur_lvl = wantedLevel;
    UNT_TRY(ReadLink(wa, entry.id, ws.hdr, entry.isBackwards));
    // A link without lines at the wanted level is read again at its own level.
    if (ws.hdr.lvl_line_cnt == 0) {
        wa.cur_lvl = ws.hdr.lnk_lvl;
        UNT_TRY(ReadLink(wa, entry.id, ws.hdr, entry.isBackwards));
    }
    UNT_TRY(CountLinkLines(wa, ws.hdr));
    // `dist` starts again with each link, so the start and end distances are counted within their
    // own links.
    ws.line_pos = ws.dist = 0;
    ws.line_cnt = ws.hdr.lvl_line_cnt;
    if (ws.lnk_pos == 1) {
        // Both ends are measured on the same link if the list has only one.
        UNT_TRY(Measure(way.start_posn, ws.start_dist));
    }
    return IsLastLink() ? Measure(way.end_posn, ws.end_dist) : Status_t::Ok;
}

// Judges the next line by its region, which only format 1 can.
Status_t ListWalk_t::IsOutsideSearchBox(bool& isOutside) {
    isOutside = false;
    // A skipped line adds nothing to `ws.dist`, so none may be skipped while the start is still
    // sought or on the last link, where the end is.
    if (ws.first || IsLastLink() || ws.line_pos + 1 == ws.line_cnt || wa.lnk2_sz != 0) {
        return Status_t::Ok;
    }
    const std::uint16_t stored = ws.hdr.reverse ? ws.line_cnt - 1 - ws.line_pos : ws.line_pos;
    std::uint32_t ref = 0;
    MDB_bbox_type box;
    // Reads just the reference, from its place in stored order, to learn the region without
    // reading the line itself.
    UNT_TRY(ReadLineRef(wa, ws.hdr.lvl_lines_pos + gcLineRefSize * stored, ref));
    UNT_TRY(MDB_get_rgn_bbox(wa, box, RefRegion(ref)));
    isOutside = !MDB_bbxs_ovrlp(box, wa.srch_bbox);
    return Status_t::Ok;
}

// False for a line that lies wholly before the start.
bool ListWalk_t::Trim() {
    std::vector<scposn_type>& points = Points();
    const std::int32_t cosLat = CosOfLatitude(way.start_posn.lat);
    std::optional<std::size_t> start;
    for (std::size_t i = 1; i < points.size(); ++i) {
        ws.dist += mdb_seglen(points[i].lon - points[i - 1].lon, points[i].lat - points[i - 1].lat,
                              cosLat);
        // Makes sure that the start and end are placed even if rounding keeps the summed length
        // just short of them.
        const bool endsLink = IsLastLine() && i + 1 == points.size();
        if (ws.first && (ws.dist >= ws.start_dist || endsLink)) {
            ws.first = false;
            start = i - 1;
        }
        // Checked after the start in the same step, so that both may lie on one segment.
        if (!ws.first && IsLastLink() && (ws.dist >= ws.end_dist || endsLink)) {
            points.resize(i);
            points.push_back(way.end_posn);
            // Leaves nothing to walk: the next call ends with NotFound.
            ws.line_pos = ws.line_cnt;
        }
    }
    if (start) {
        // Done after the loop, as removing points earlier would shift `i`. For points A, B, C, D
        // with the start between B and C and the end between C and D, the result is start, C, end.
        points.erase(points.begin(), points.begin() + *start);
        points.front() = way.start_posn;
    }
    line.shape.bbox = BoxAround(points);
    // A line with fewer than two points has no length to judge by and is handed out even before
    // the start is found.
    return !ws.first || points.size() < 2;
}

Status_t ListWalk_t::Next() {
    // A link without lines simply leads on to the next one, and an empty list ends at once.
    while (!IsLastLine() || !IsLastLink()) {
        if (IsLastLine()) {
            UNT_TRY(BeginLink());
            continue;
        }
        bool isOutside = false;
        UNT_TRY(IsOutsideSearchBox(isOutside));
        // Moved on before Trim(), whose IsLastLine() has to mean that the line in hand is the
        // last.
        const std::uint16_t index = ws.line_pos++;
        if (isOutside) {
            continue;
        }
        UNT_TRY(MDB_get_line_from_lnk_feat_ndx(wa, ws.hdr, index, line, LineMode()));
        if (ws.hdr.reverse) {
            std::ranges::reverse(Points());
        }
        if (Trim()) {
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// Format 2 stores none.
Status_t LinkLength(MDB_work_area_type& wa, std::uint32_t id, MDB_uline_type& line,
                    std::uint16_t mode, const scposn_type& near, std::uint32_t& length) {
    std::uint32_t unused = 0;
    if (wa.lnk2_sz != 0) {
        // `near` affects the length only through its latitude, whose cosine scales the longitudes.
        return MeasureLink(wa, id, near, line, mode, unused, length);
    }
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, id, link));
    length = link.lnk_len;
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_1st_net_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                              const MDB_lnk_dscrptr_type& way, MDB_netline_ws_type& ws) {
    ws.first = true;
    // With nothing left to walk, a list walk begins its first link by itself.
    ws.lnk_pos = ws.line_pos = ws.line_cnt = 0;
    ws.last_posn = way.start_posn;
    return MDB_get_nxt_net_line(wa, line, mode, way, ws);
}

Status_t MDB_get_nxt_net_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                              const MDB_lnk_dscrptr_type& way, MDB_netline_ws_type& ws) {
    const Walk_t walk{wa, line, mode, way, ws};
    const bool isSublink = way.kind == MDB_lnk_dscrptr_type::Kind_t::Sublink;
    UNT_TRY(isSublink ? SublinkWalk_t(walk).Next() : ListWalk_t(walk).Next());
    // A line without points keeps the position reached before.
    ws.last_posn = line.shape.points.empty() ? ws.last_posn : line.shape.points.back();
    return Status_t::Ok;
}

Status_t MDB_get_dist_along_net(MDB_work_area_type& wa, const scposn_type& position,
                                MDB_uline_type& line, std::uint16_t mode,
                                const MDB_lnk_dscrptr_type& way, MDB_nrst_nlinfo_type& result) {
    result.along = 0;
    const DetailedLevel_t level(wa);
    MDB_nrst_linfo_type nearest;
    UNT_TRY(MDB_get_nrst_net_line(wa, position, line, mode, nearest, way));
    result = {nearest.nrst_pnt, nearest.dist, 0, nearest.line_type};
    // Tells get_dist_along_net() which link the nearest point is on.
    line.net_ofs = nearest.net_ofs;
    const bool isSublink = way.kind == MDB_lnk_dscrptr_type::Kind_t::Sublink;
    // For a sublink the nearest point is filled in all the same, but `along` stays 0.
    return isSublink ? Status_t::NotFound : get_dist_along_net(wa, line, mode, way, result);
}

Status_t get_dist_along_net(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                            const MDB_lnk_list_type& list, MDB_nrst_nlinfo_type& result) {
    result.along = 0;
    // Saved first, since measuring reads other lines into `line`.
    const std::uint32_t wanted = line.net_ofs;
    std::uint32_t place = 0, length = 0;
    UNT_TRY(mdb_get_distances(wa, wanted, result.nrst_pnt, line, mode, place, length));
    for (std::size_t i = 0; i < list.links.size(); ++i) {
        const ListEntry_t entry(list.links[i]);
        UNT_TRY(LinkLength(wa, entry.id, line, mode, result.nrst_pnt, length));
        // Turns a distance in stored direction into one travelled. It sees `length` by reference,
        // so it applies to the link of the current round.
        const auto travelled = [&](std::int64_t along) {
            return entry.isBackwards ? length - along : along;
        };
        // A list of one link counts as first and not as last, so its end distance is not looked
        // at.
        const bool isFirst = i == 0, isLast = !isFirst && i + 1 == list.links.size();
        const std::int64_t from = isFirst ? travelled(list.start_dist) : 0;
        const std::int64_t to = isLast ? travelled(list.end_dist) : length;
        // A way may pass a link twice, and then the point lies on one of the two passes.
        const bool isReached = entry.id == wanted && (!isFirst || travelled(place) >= from) &&
                               (!isLast || travelled(place) <= to);
        // With links of 500, 800 and 600, a start at 200 and the point 100 into the third, all
        // walked forwards, this adds 300, 800 and 100 to give 1200. If no pass reaches the point,
        // the sum is the length of the whole way.
        result.along += (isReached ? travelled(place) : to) - from;
        if (isReached) {
            break;
        }
    }
    return Status_t::Ok;
}

}  // namespace unt
