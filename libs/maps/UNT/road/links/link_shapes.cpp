/*
 * Turns a format 2 road reference into a line with its type, attributes, points and a handle to
 * its splits. The fetch offers the line to a callback first, then starts a walk over the link's
 * nodes that also yields the record for the attributes. Shape records and walk advance in step,
 * since a stretch is decoded from the position of the node where it starts. In the work area
 * `rr_base` and `rr_lo` pick the block and the record, and `rr_hi` a stretch counted from one, or
 * with zero the whole link. The splits are read later, through the `lnk_ref` left in the line.
 */
#include "UNT/road/links/link_shapes.h"

#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/link_records.h"
#include "UNT/road/links/link_walk.h"
#include "UNT/road/links/shape_records.h"
#include "UNT/tile/shapes.h"

namespace unt {
namespace {

// A `lnk_ref` is a place in the section of links, and above it this bit.
constexpr unsigned cWideSplitsBit = 27;

constexpr std::uint32_t cRoadFlag0 = 1u << 29;

void TakeAttributes(const mdb_lnk_draw_wa_type& walk, MDB_uline_type& line) {
    using namespace lnk_attr;
    const std::uint32_t attributes = walk.link.lnk_attrs;
    line.shape.type = walk.lnk_type;
    line.net_ofs = walk.link.lnk_id;
    line.one_way = (attributes & gcOneWay) != 0;
    line.road_flag0 = (attributes & cRoadFlag0) != 0;
    line.road_flag2 = (attributes & gcTunnel) != 0;
    line.road_attrs[0] = (attributes & gcControlledAccess) != 0;
    // The shift binds tighter than the bitwise or, so the class fills bits 0 to 2, the limit bits
    // 3 to 5 and the miles flag bit 6. Class 2 with limit 5 in miles gives 2 | 13 << 3, which is
    // 106.
    line.road_attrs[1] = Bits(attributes, gcSpeedClassAt, 3) | Bits(attributes, gcSpeedLimitAt, 4)
                                                                   << 3;
    line.road_attrs[2] = walk.link.lnk_ndx;
}

// Splits count the points of one stretch at the most detailed level.
Status_t FindSplits(const MDB_work_area_type& wa, const MDB_rte_link_info_frmt2_type& link,
                    MDB_uline_type& line) {
    if ((link.lnk_attrs & lnk_attr::gcHasSplits) == 0 || wa.cur_lvl != wa.min_lvl) {
        return Status_t::Ok;
    }
    ShapeRecords_t records;
    UNT_TRY(records.Open(wa, link));
    // A line over several stretches gets no splits, because `lnk_ref` leads to the list of a
    // single stretch.
    if (wa.rr_hi == 0 && records.Trailer().Stretches() != 1) {
        return Status_t::Ok;
    }
    FilePos_t pos = 0;
    bool isWide = false;
    const Status_t status = records.FindSplits(wa.rr_hi == 0 ? 0 : wa.rr_hi - 1, pos, isWide);
    // The place must stay below the bit that holds the width. Otherwise `lnk_ref` keeps what
    // MDB_init_line() gave it.
    if (status == Status_t::Ok && pos - wa.lnk2_ofs < 1u << cWideSplitsBit) {
        line.lnk_ref = (pos - wa.lnk2_ofs) | isWide << cWideSplitsBit;
    }
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

// The points of the piece `rr_hi`. A node is marked unless it begins the line or ends the link, so
// that the lines of a link mark each of its inner segment points once.
Status_t ReadPiece(MDB_work_area_type& wa, mdb_lnk_draw_wa_type& walk, std::size_t wanted,
                   std::vector<scposn_type>& points, MDB_uline_node_info_type* nodes) {
    ShapeRecords_t records;
    UNT_TRY(records.Open(wa, walk.link));
    const std::size_t stretches = records.Trailer().Stretches();
    if (stretches == 0 || wa.rr_hi > stretches) {
        return Status_t::NotFound;
    }
    // NotFound, which GoUp() gives for a level beyond those of the record, does not stop the read.
    if (records.GoUp(std::max(wa.cur_lvl - wa.min_lvl, 0)) == Status_t::Failure) {
        return Status_t::Failure;
    }
    // The index is taken before the point is added. A node past the limit is not listed, though
    // its point is still added and cut off at the end. A mark already in the position is removed,
    // so `isMarked` alone decides.
    const auto addNode = [&](bool isMarked) {
        if (nodes != nullptr && points.size() < wanted) {
            nodes->nodes.push_back({walk.node.node_id, static_cast<std::uint16_t>(points.size())});
        }
        const scposn_type at = Unmarked(walk.node.posn_rounded);
        points.push_back({at.lat | (isMarked ? gcSegmentMark : 0), at.lon});
    };
    // The points must be read first, as they start from the node that the walk stands on; then the
    // walk moves to the far end.
    const auto readStretch = [&] {
        UNT_TRY(records.NextStretch(wa, walk.round_bits, walk.node.posn_rounded, points));
        const Status_t status = mdb_get_next_lnk_node_frmt2(walk);
        return status == Status_t::NotFound ? Status_t::Failure : status;  // the graph lacks it
    };
    std::size_t stretch = 0;
    // Shapes and nodes are read in sequence, so the stretches before the wanted one are decoded
    // and dropped. With `rr_hi` 3 this reads stretches 0 and 1 and stops with `stretch` at 2.
    for (; stretch + 1 < wa.rr_hi; ++stretch) {
        UNT_TRY(readStretch());
    }
    points.clear();
    addNode(false);
    for (const std::size_t end = wa.rr_hi != 0 ? wa.rr_hi : stretches;
         stretch < end && points.size() < wanted;) {
        UNT_TRY(readStretch());
        addNode(++stretch < stretches);
    }
    // A stretch is added whole, so the last one can overshoot the limit.
    points.resize(std::min(points.size(), wanted));
    return Status_t::Ok;
}

Status_t ReadShape(MDB_work_area_type& wa, mdb_lnk_draw_wa_type& walk, std::uint16_t mode,
                   mdb_ual_type_tag& shape, MDB_uline_node_info_type* nodes) {
    const std::uint16_t wanted = shape_mode::PointsWanted(mode);
    shape.bbox = gcWorldBox;
    if (wanted == shape_mode::gcNoPoints) {
        return Status_t::Ok;
    }
    UNT_TRY(ReadPiece(wa, walk, wanted, shape.points, nodes));
    // This looks for the marks, so it must come before they are removed.
    shape.extra_bits = std::ranges::any_of(shape.points, IsSegmentPoint);
    if ((mode & shape_mode::gcKeepExtraBits) == 0) {
        std::ranges::transform(shape.points, shape.points.begin(), Unmarked);
    }
    if (wanted != shape_mode::gcFirstPoint) {
        shape.bbox = BoxAround(shape.points);
        // Kept marks are part of `lat` and can reach the southern edge. Clearing the bit cannot
        // raise the edge, so the box still holds its points.
        shape.bbox.south &= ~gcSegmentMark;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_fetch_link_geo_feature_frmt2(MDB_work_area_type& wa, MDB_uline_type& line,
                                          std::uint16_t mode, MDB_uline_optional_info_type* info) {
    MDB_init_line(line, line.shape.feature_ref);
    MDB_uline_node_info_type* const nodes = info != nullptr ? info->node_info.get() : nullptr;
    if (nodes != nullptr) {
        nodes->nodes.clear();
        info->count = 0;
    }
    if (wa.lnk_geo_cb != nullptr) {
        // A callback that leaves this alone has taken the line over, and the fetch ends without a
        // look for splits.
        bool isHandled = true;
        UNT_TRY(wa.lnk_geo_cb(wa, line, mode, isHandled, wa.lnk_geo_data));
        if (isHandled) {
            return Status_t::Ok;
        }
    }
    if (!wa.nod_wa.IsFormat2()) {
        return Status_t::NotFound;
    }
    mdb_lnk_draw_wa_type walk;
    UNT_TRY(mdb_init_lnk_draw_frmt2(wa, wa.rr_base, wa.rr_lo, walk));
    TakeAttributes(walk, line);
    UNT_TRY(ReadShape(wa, walk, mode, line.shape, nodes));
    if (nodes != nullptr) {
        info->count = nodes->nodes.size();
    }
    return FindSplits(wa, walk.link, line);
}

// Backwards: their number (u8), and for each its segment (u8 or u16), fraction and value.
Status_t MDB_get_2d_line_splits(const MDB_work_area_type& wa, std::uint32_t id, Splits_t& splits) {
    splits.clear();
    if (id == gcNone) {
        return Status_t::Ok;
    }
    mdb_fbitbuf_tag_type in;
    std::uint32_t count = 0;
    UNT_TRY(mdb_fbitbuf_rev_init(wa.net_file, FilePos_t{wa.lnk2_ofs} + Bits(id, 0, cWideSplitsBit),
                                 0, in));
    UNT_TRY(mdb_fbitbuf_rev_fetch(in, count, 8));
    while (splits.size() < count) {
        // The bytes 01, 02, 80 and 07 give one split at segment 2 with fraction 128 and value 7. A
        // one-byte segment leaves the second byte zero.
        std::array<std::uint8_t, 2> segment{}, rest{};
        UNT_TRY(mdb_fbitbuf_rev_get_bytes(
            in, std::span(segment).first(Bit(id, cWideSplitsBit) ? 2 : 1)));
        UNT_TRY(mdb_fbitbuf_rev_get_bytes(in, rest));
        splits.push_back({U16At(segment, 0), rest[0], rest[1]});
    }
    return Status_t::Ok;
}

}  // namespace unt
