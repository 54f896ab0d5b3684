/*
 * Finds the crossing nearest to a position on one base line and describes the lines that meet
 * there. A pass of Search_t settles the base line, walks the other lines in the search box and
 * compares each with the base line point by point. Each nearer crossing replaces the result and
 * tightens the box, so the rest of the walk has less to read. The second-pass mode runs this again
 * at the most detailed level, with the lines of the first result naming the roads that count. The
 * caller's two line buffers carry state: the base line found by the first pass tells the second
 * one which road to stay on.
 */
#include "UNT/nearest/crossings.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/lines/line_info.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/restored.h"
#include "UNT/nearest/segment_crossing.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Points_t = std::span<const scposn_type>;

// Rounding must not push a line at the nearest crossing out of the box.
constexpr std::uint32_t cBoxMargin = 2;

// Where another line meets a point of the base line, or the segment that ends there.
struct Meeting_t {
    scposn_type at;
    std::size_t otherIndex;
};

std::optional<Meeting_t> FindMeeting(Points_t base, std::size_t i, Points_t other,
                                     bool insideSegments) {
    for (std::size_t j = 0; j < other.size(); ++j) {
        // Set afresh for each point, because mdb_segx_chk overwrites it even when the segments
        // don't cross.
        scposn_type at = base[i];
        // The check for a shared point comes first and works at index 0 too. A segment needs a
        // point before it on both lines.
        if (other[j] == at ||
            (insideSegments && i > 0 && j > 0 &&
             mdb_segx_chk(base.subspan(i - 1).first<2>(), other.subspan(j - 1).first<2>(), at))) {
            return Meeting_t{at, j};
        }
    }
    return std::nullopt;
}

// The crossing lies at point `index`, or on the segment before it.
MDB_nrst_xline_type Describe(const MDB_uline_type& line, std::size_t index,
                             const scposn_type& crossing, const scposn_type& position) {
    const Points_t points = line.shape.points;
    // If the point before already lies at the crossing, the neighbour is taken from one further
    // back, or `from` and the crossing would be the same point. For a crossing at point 2, the
    // neighbours are points 1 and 3; for one between points 1 and 2, described with index 2, they
    // are 1 and 2.
    const std::size_t before = index > 0 && points[index - 1] == crossing ? index - 1 : index;
    const std::size_t behind = points[index] == crossing ? index + 1 : index;
    const scposn_type from = before > 0 ? points[before - 1] : crossing;
    const scposn_type to = behind < points.size() ? points[behind] : crossing;
    const Direction_t direction =
        before > 0 ? mdb_determine_1way_dir(from, crossing) : mdb_determine_1way_dir(crossing, to);

    MDB_nrst_xline_type record;
    record.feature_ref = line.shape.feature_ref;
    record.net_ofs = line.net_ofs;
    record.label_ref = line.shape.label_ref;
    record.prev_pnt = before > 0 ? from : record.prev_pnt;
    record.next_pnt = behind < points.size() ? to : record.next_pnt;
    record.pnt_ndx = index;
    record.line_type = line.shape.type;
    record.side = MDB_get_side(from, to, position);
    record.one_way = line.one_way ? static_cast<std::uint8_t>(direction) : gcTwoWay;
    return record;
}

bool cmp_xlines(const MDB_nrst_xline_type& a, const MDB_nrst_xline_type& b) {
    return std::tie(a.line_type, a.feature_ref) < std::tie(b.line_type, b.feature_ref);
}

bool IsOneRoad(const std::vector<MDB_nrst_xline_type>& lines) {
    // A line without a net_ofs can't be shown to be of the same road, so it makes the answer
    // false. An empty list gives true, which lets the caller treat "no crossing" and "one road
    // only" alike.
    return std::ranges::all_of(lines, [&](const MDB_nrst_xline_type& line) {
        return line.net_ofs != gcNone && line.net_ofs == lines.front().net_ofs;
    });
}

// Holds references to the caller's lines and result, so what one pass leaves in them is there for
// the next. It is built from a plain list of values, so the order of the fields counts, and
// `cosLat` must come after `position`.
struct Search_t {
    // One pass at the current level. With `roads`, only their lines count, and the base line stays
    // one of its road.
    Status_t get_nrst_xlines(const std::vector<MDB_nrst_xline_type>& roads) {
        const Restored_t restored(wa.srch_bbox);
        result = {};
        UNT_TRY(FindBaseLine(!roads.empty()));
        Status_t status = Status_t::Ok;
        for (auto step = MDB_get_1st_line_ex; status == Status_t::Ok; step = MDB_get_nxt_line_ex) {
            status =
                wa.IsCancelled() ? Status_t::Cancelled : step(wa, other, mode, nullptr, nullptr);
            if (status == Status_t::Ok && other.shape.feature_ref != base.shape.feature_ref &&
                (roads.empty() ||
                 std::ranges::count(roads, other.net_ofs, &MDB_nrst_xline_type::net_ofs) > 0)) {
                ConsiderOtherLine();
            }
        }
        // NotFound is the regular end of the walk. A failure or a cancel is passed on as it is,
        // and a crossing of one road with itself becomes NotFound; either way no lines are left in
        // the result.
        if (status != Status_t::NotFound || IsOneRoad(result.lines)) {
            result.lines.clear();
            return status;
        }
        // Sorted only now, because Note relies on the base line being in front.
        std::ranges::sort(result.lines, cmp_xlines);
        return Status_t::Ok;
    }

    Status_t FindBaseLine(bool ofSameRoad) {
        MDB_nrst_linfo_type nearest;
        if (how == CrossingMode_t::GivenBaseLine) {
            return MDB_get_nrst_linfo(position, cosLat, nullptr, base, nearest)
                       ? Status_t::Ok
                       : Status_t::NotFound;
        }
        // Made before the search, which writes the line it finds into `base`.
        const mdb_dsrd_id_info_type road{mdb_dsrd_id_info_type::OfLink, base.net_ofs};
        UNT_TRY(mdb_get_nrst_lines(wa, position, base, mode, {&nearest, 1},
                                   ofSameRoad ? &road : nullptr));
        // The crossing may lie at the far end of the base line, outside the caller's box.
        wa.srch_bbox = MDB_combine_bbxs(wa.srch_bbox, base.shape.bbox);
        return Status_t::Ok;
    }

    void ConsiderOtherLine() {
        for (std::size_t i = 0; i < base.shape.points.size(); ++i) {
            const auto meeting = FindMeeting(base.shape.points, i, other.shape.points,
                                             how == CrossingMode_t::InsideSegments);
            if (meeting && MDB_pnt_in_bbx(wa.srch_bbox, meeting->at)) {
                Note(i, *meeting);
            }
        }
    }

    void Note(std::size_t baseIndex, const Meeting_t& meeting) {
        const scposn_type& at = meeting.at;
        const std::uint32_t dist = mdb_seglen(at.lon - position.lon, at.lat - position.lat, cosLat);
        // On a tie the earlier crossing stays. The base line takes the first slot of the new one,
        // and the other line is added below.
        if (dist < result.dist) {
            MDB_tighten_bbx(wa.srch_bbox, position, cosLat, dist + cBoxMargin);
            result = {at, dist, {Describe(base, baseIndex, at, position)}};
        }
        // A closed base line has the same point at both ends. Comparing the index as well keeps
        // the other line from being listed once for each end.
        if (!result.lines.empty() && result.lines.size() < most && at == result.xpnt &&
            baseIndex == result.lines.front().pnt_ndx) {
            result.lines.push_back(Describe(other, meeting.otherIndex, at, position));
        }
    }

    MDB_work_area_type& wa;
    const scposn_type position;
    MDB_uline_type& base;
    MDB_uline_type& other;
    const std::uint16_t mode;
    MDB_nrst_xinfo_type& result;
    const std::uint16_t most;
    const CrossingMode_t how;
    const std::int32_t cosLat = CosOfLatitude(position.lat);
};

}  // namespace

Status_t MDB_get_nrst_xlines(MDB_work_area_type& wa, const scposn_type& position,
                             MDB_uline_type& baseLine, MDB_uline_type& otherLine,
                             std::uint16_t mode, MDB_nrst_xinfo_type& crossing, std::uint16_t most,
                             CrossingMode_t how) {
    // The base line takes one of the slots, so a crossing needs at least two.
    if (most < 2) {
        return Status_t::NotFound;
    }
    Search_t search{wa, position, baseLine, otherLine, mode, crossing, most, how};
    UNT_TRY(search.get_nrst_xlines({}));
    if (how != CrossingMode_t::SecondPass || wa.cur_lvl == wa.min_lvl ||
        crossing.lines.front().net_ofs == gcNone) {
        return Status_t::Ok;
    }
    const Restored_t restored(wa.cur_lvl, wa.line_fltr);
    wa.cur_lvl = wa.min_lvl;
    wa.line_fltr = {};
    // A copy, since the second pass clears the result before it walks the lines.
    const std::vector<MDB_nrst_xline_type> roads = crossing.lines;
    UNT_TRY(search.get_nrst_xlines(roads));
    for (MDB_nrst_xline_type& line : crossing.lines) {
        line.label_ref = gcNone;
    }
    return Status_t::Ok;
}

}  // namespace unt
