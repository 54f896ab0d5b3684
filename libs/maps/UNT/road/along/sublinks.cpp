/*
 * Finds the lines and points of a road link that lie between two ends, and the length of the way
 * between them. Ends given as positions go to a search for the nearest points, while segment point
 * numbers and node ids are matched in a walk over the link's points that stops once both are
 * found. The walk hands each vertex to a visitor, where Ends_t notes the two ends in whichever
 * order they come and sums the distances between. The walk reads its points out of `line`, so a
 * visitor must not load another line into it.
 */
#include "UNT/road/along/sublinks.h"

#include <algorithm>
#include <optional>

#include "UNT/core/math/geometry.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/links/link_lines.h"

namespace unt {
namespace {

// An end that is nearer than this lies on the link.
constexpr std::uint32_t cOnTheLink = 50;

// The length shares its field with the level: 100 at level 3 becomes 100 * 16 + 3 = 1603. It has
// to fit into the upper 28 bits.
void SetExtent(const TreFields_t& tre, const SublinkEnds_t& ends, std::uint32_t length,
               MDB_sublink_type& sublink) {
    sublink.len_lvl = length << 4 | Bits(tre.min_lvl, 0, 4);
    sublink.bbox = MDB_calc_rough_bbox(ends[0], ends[1], length);
}

// A point of one of a link's lines.
struct Vertex_t {
    // Without its mark, which `isMarked` tells instead, so that positions can be compared.
    scposn_type at;
    std::uint16_t line, index;
    bool isMarked, endsLine, endsLink;
};

// Goes on while `visit(vertex, isDone)` answers Ok and leaves `isDone` clear.
Status_t ForEachVertex(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                       std::uint16_t mode, auto visit) {
    UNT_TRY(CountLinkLines(wa, link));
    bool isDone = false;
    for (std::uint16_t number = 0; number < link.lvl_line_cnt && !isDone; ++number) {
        // The extra bits are asked for whatever the caller's mode is, because IsSegmentPoint needs
        // them to see the marks.
        UNT_TRY(MDB_get_line_from_lnk_feat_ndx(wa, link, number, line,
                                               mode | shape_mode::gcKeepExtraBits));
        const std::vector<scposn_type>& points = line.shape.points;
        for (std::size_t i = 0; i < points.size() && !isDone; ++i) {
            const bool endsLine = i + 1 == points.size();
            UNT_TRY(visit(Vertex_t{Unmarked(points[i]), number, static_cast<std::uint16_t>(i),
                                   IsSegmentPoint(points[i]), endsLine,
                                   endsLine && number + 1 == link.lvl_line_cnt},
                          isDone));
        }
    }
    return Status_t::Ok;
}

// Numbers the segment points as a walk passes them. A mark at the end of a line counts at the
// start of the next.
class SegmentPointCounter_t {
public:
    // Gives a number only to a segment point, and counts the link's last point even without a
    // mark. With the lines A B* C* and C D, where * is a mark, A gets 0 and B gets 1. The C that
    // ends the first line gets none, the C that starts the second gets 2, and D gets 3.
    std::optional<std::uint32_t> Pass(const Vertex_t& vertex) {
        const bool isMarked = std::exchange(mIsPending, false) || vertex.isMarked;
        if (vertex.endsLine && !vertex.endsLink) {
            mIsPending = isMarked;
            return std::nullopt;
        }
        return isMarked || vertex.endsLink ? std::optional(mNext++) : std::nullopt;
    }

private:
    bool mIsPending = true;  // the first point is one
    std::uint32_t mNext = 0;
};

// Notes the two ends of a sublink as a walk finds them, in either order, and the way between.
class Ends_t {
public:
    // The distance is added before the ends are noted, so the vertex of the first end adds nothing
    // and that of the second adds the last piece. One vertex can be both ends, with a length of 0.
    void Pass(const Vertex_t& vertex, bool isStart, bool isEnd) {
        if (mStart || mEnd) {
            mLength += MDB_flat_dist(mLast, vertex.at);
        }
        mLast = vertex.at;
        mStart = isStart ? vertex : mStart;
        mEnd = isEnd ? vertex : mEnd;
    }

    bool AreFound() const { return mStart && mEnd; }
    // Only to be called once AreFound() holds, since both ends are dereferenced.
    SublinkEnds_t Positions() const { return {mStart->at, mEnd->at}; }

    MDB_sublink_type Sublink(const TreFields_t& tre, const SublinkEnds_t& ends) const {
        MDB_sublink_type sublink;
        if (AreFound()) {
            sublink.start_line = mStart->line;
            sublink.start_pnt = mStart->index;
            sublink.end_line = mEnd->line;
            sublink.end_pnt = mEnd->index;
            SetExtent(tre, ends, mLength, sublink);
        }
        return sublink;
    }

private:
    std::optional<Vertex_t> mStart, mEnd;
    scposn_type mLast{};
    std::uint32_t mLength = 0;
};

Status_t get_link(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                  std::uint32_t linkId, const SublinkEnds_t& ends, bool isForwards,
                  MDB_sublink_type& sublink) {
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, linkId, link, true));
    std::uint32_t length = link.lnk_len, unused = 0;
    // The length in the link's header stands only while `lnk2_sz` is 0; otherwise the measured one
    // replaces it.
    if (wa.lnk2_sz != 0) {
        UNT_TRY(MeasureLink(wa, linkId, ends[0], line, mode, unused, length));
    }
    UNT_TRY(MDB_get_lnk_1st_line(wa, link, line, mode));
    (isForwards ? sublink.end_line : sublink.start_line) = link.lvl_line_cnt - 1;
    (isForwards ? sublink.end_pnt : sublink.start_pnt) = line.shape.points.size() - 1;
    SetExtent(wa, ends, length, sublink);
    return Status_t::Ok;
}

Status_t get_sublink(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                     std::uint32_t linkId, const SublinkEnds_t& ends, MDB_sublink_type& sublink) {
    std::array<mdb_link_pnt_info_tag_type, 2> found;
    UNT_TRY(mdb_get_link_points(wa, line, mode, linkId, {.positions = ends}, found));
    auto& [start, end] = found;
    // An end within 50 of the link leaves its position unset, which tells that no extra piece
    // leads from the link to it.
    sublink.start_posn = start.dist > cOnTheLink ? start.posn : sublink.start_posn;
    sublink.end_posn = end.dist > cOnTheLink ? end.posn : sublink.end_posn;
    const bool isOneSegment = start.line_ndx == end.line_ndx && start.seg_ndx == end.seg_ndx;
    // An interpolated end lies between the points `seg_ndx` and `seg_ndx` + 1, so seen from the
    // lower end the first point passed is the next one. With ends in the segments 2 and 5 of a
    // line the sublink passes the points 3 to 5. The upper end needs no change, as its `seg_ndx`
    // is already the last point before it.
    if (auto& lower = start.along < end.along ? start : end;
        !isOneSegment && start.along != end.along && lower.interp) {
        ++lower.seg_ndx;
    }
    // No point lies between ends on one segment, so the marker takes the place of the start's
    // line, which is then to be read from `end_line`.
    sublink.start_line = isOneSegment ? MDB_sublink_type::cOneSegment : start.line_ndx;
    sublink.start_pnt = start.seg_ndx;
    sublink.end_line = end.line_ndx;
    sublink.end_pnt = end.seg_ndx;
    // Going backwards the start has the larger `along`, so the two are put in order before
    // subtracting.
    const auto [lower, upper] = std::minmax(start.along, end.along);
    SetExtent(wa, {start.posn, end.posn}, upper - lower, sublink);
    return Status_t::Ok;
}

// An end without a node lies where `byPosition` has it.
Status_t FindNodes(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                   MDB_ulnk_hdr_type& link, const std::array<std::uint32_t, 2>& nodes,
                   const MDB_sublink_type& byPosition, Ends_t& found) {
    const std::uint16_t startLine = byPosition.start_line != MDB_sublink_type::cOneSegment
                                        ? byPosition.start_line
                                        : byPosition.end_line;
    // Steps from node to node beside the walk over the points: one step at the link's first point,
    // at each later marked point and at the link's end. A step too many or too few would give all
    // later points the wrong node.
    mdb_lnk_node_ws_type walk{&link};
    return ForEachVertex(wa, link, line, mode, [&](const Vertex_t& vertex, bool& isDone) {
        std::uint32_t node = gcNone;
        if (vertex.line == 0 && vertex.index == 0) {
            UNT_TRY(mdb_get_1st_lnk_node(wa, walk, node));
        } else if (vertex.isMarked || vertex.endsLink) {
            UNT_TRY(mdb_get_nxt_lnk_node(wa, walk, node));
        }
        // Plain points keep gcNone as their node, so a wanted gcNone must not be compared with it,
        // or it would match at each of them.
        const auto isAt = [&](std::uint32_t wanted, std::uint16_t atLine, std::uint16_t atPoint) {
            return wanted != gcNone ? node == wanted
                                    : vertex.line == atLine && vertex.index == atPoint;
        };
        found.Pass(vertex, isAt(nodes[0], startLine, byPosition.start_pnt),
                   isAt(nodes[1], byPosition.end_line, byPosition.end_pnt));
        isDone = found.AreFound();
        return Status_t::Ok;
    });
}

}  // namespace

Status_t MDB_get_sublink(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                         std::uint32_t linkId, const SublinkEnds_t& ends, std::uint32_t flags,
                         MDB_sublink_type& sublink) {
    const DetailedLevel_t level(wa);
    // Cleared first because the helpers set only some of the fields.
    sublink = {};
    if ((flags & sublink_flag::gcWholeLink) != 0) {
        return get_link(wa, line, mode, linkId, ends, (flags & sublink_flag::gcForwards) != 0,
                        sublink);
    }
    return get_sublink(wa, line, mode, linkId, ends, sublink);
}

Status_t MDB_get_sublink_aseg_idxs(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                                   std::uint32_t linkId,
                                   const std::array<std::uint16_t, 2>& segmentPoints,
                                   SublinkEnds_t& ends, MDB_sublink_type& sublink) {
    const DetailedLevel_t level(wa);
    sublink = {};
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, linkId, link));
    SegmentPointCounter_t counter;
    Ends_t found;
    UNT_TRY(ForEachVertex(wa, link, line, mode, [&](const Vertex_t& vertex, bool& isDone) {
        const std::optional<std::uint32_t> number = counter.Pass(vertex);
        // A vertex without a number equals neither of the two, as an empty optional differs from
        // each value.
        found.Pass(vertex, number == segmentPoints[0], number == segmentPoints[1]);
        isDone = found.AreFound();
        return Status_t::Ok;
    }));
    if (!found.AreFound()) {
        return Status_t::Failure;
    }
    ends = found.Positions();
    sublink = found.Sublink(wa, ends);
    return Status_t::Ok;
}

Status_t MDB_get_sublink_nodes(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                               std::uint32_t linkId, const SublinkEnds_t& ends,
                               const std::array<std::uint32_t, 2>& nodes,
                               MDB_sublink_type& sublink) {
    const DetailedLevel_t level(wa);
    sublink = {};
    if (nodes[0] == gcNone || nodes[1] == gcNone) {
        UNT_TRY(get_sublink(wa, line, mode | shape_mode::gcKeepExtraBits, linkId, ends, sublink));
        // Here at least one node is gcNone, so equal nodes mean that both are, and the positions
        // alone decide.
        if (nodes[0] == nodes[1]) {
            return Status_t::Ok;
        }
    }
    MDB_ulnk_hdr_type link;
    Ends_t found;
    UNT_TRY(ReadLink(wa, linkId, link));
    UNT_TRY(FindNodes(wa, line, mode, link, nodes, sublink, found));
    const MDB_sublink_type byNodes = found.Sublink(wa, ends);
    // For two given nodes `sublink` is still zeros and the nodes decide. If the positions lie on
    // one segment, a result by nodes counts only when its points are two or more apart: 4 and 5
    // keep the one segment, 4 and 7 replace it.
    if (sublink.start_line != MDB_sublink_type::cOneSegment ||
        std::abs(byNodes.start_pnt - byNodes.end_pnt) >= 2) {
        sublink = byNodes;
    }
    return Status_t::Ok;
}

Status_t MDB_get_link_aseg_line(MDB_work_area_type& wa, std::uint32_t linkId, std::uint16_t from,
                                std::uint16_t to, bool keepMarks,
                                std::vector<scposn_type>& points) {
    // `points` must come in empty, because whether it is still empty after the walk tells success
    // from failure.
    if (from == to || !points.empty()) {
        return Status_t::Failure;
    }
    const DetailedLevel_t level(wa);
    MDB_ulnk_hdr_type link;
    MDB_uline_type line;
    UNT_TRY(ReadLink(wa, linkId, link));
    SegmentPointCounter_t counter;
    std::vector<scposn_type> found;
    const auto collect = [&](const Vertex_t& vertex, bool& isDone) {
        const std::optional<std::uint32_t> number = counter.Pass(vertex);
        // The next line repeats the point that ended the last one, so it replaces that point
        // rather than following it. Collecting starts at the lower number, so 3 and 1 give the
        // same points as 1 and 3.
        if (!found.empty() && vertex.index == 0 && Unmarked(found.back()) == vertex.at) {
            found.pop_back();  // where two lines meet
            found.push_back(vertex.at);
        } else if (!found.empty() || number == std::min(from, to)) {
            found.push_back(vertex.at);
        }
        // An empty number is not greater than 0, so plain points stay unmarked, as do the link's
        // first and last points.
        if (keepMarks && !found.empty() && number > 0u && !vertex.endsLink) {
            found.back().lat |= gcSegmentMark;
        }
        isDone = number == std::max(from, to);
        // Handed over only when the higher number is reached; a link that ends before it leaves
        // `points` empty.
        if (isDone) {
            points = std::move(found);
        }
        return Status_t::Ok;
    };
    UNT_TRY(ForEachVertex(wa, link, line, shape_mode::gcEveryPoint, collect));
    return points.empty() ? Status_t::Failure : Status_t::Ok;
}

}  // namespace unt
