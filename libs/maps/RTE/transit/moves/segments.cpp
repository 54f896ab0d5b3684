// A segment: u8 flags, its target, its strand, u8 mode, its time or length, its schedule. Targets
// count from 1, stops over their whole table and so do accesses.
#include "RTE/transit/moves/segments.h"

#include "RTE/transit/tables/record.h"
#include "RTE/transit/tables/stops.h"
#include "UNT/road/estimates.h"

namespace unt {
namespace {

using Tables_t = _MDB_multi_nod_wa_type;

namespace segment_flag {
constexpr unsigned cToAccess = 0;
constexpr unsigned cWalk = 1;
constexpr unsigned cSchedule = 2;
// Ends the list, which has no count of its own.
constexpr unsigned cLast = 3;
constexpr unsigned cSeconds = 4;       // otherwise a ride's time is in minutes
constexpr unsigned cStatesLength = 5;  // otherwise a walk is as long as the straight line
}  // namespace segment_flag

struct Segment_t {
    std::uint8_t flags = 0;
    std::uint32_t target = 0;  // 0: none
    std::uint32_t strand = 0;
    std::uint8_t mode = 0;
    // Metres for a walk that states its length, otherwise seconds or minutes for a ride.
    std::uint32_t amount = 0;
    std::uint32_t schedule = 0;

    bool Has(unsigned flag) const { return Bit(flags, flag); }
};

// Fields follow each other without gaps, so each is taken in stored order, even one that the flags
// make meaningless. Skipping one would shift all that come after it.
Segment_t TakeSegment(RecordReader_t& list, std::uint16_t layout) {
    Segment_t segment;
    segment.flags = list.Take(1);
    segment.target = list.Take(WidthAt(layout, 0));
    segment.strand = list.Take(WidthAt(layout, 7));
    segment.mode = list.Take(1);
    segment.amount = list.Take(WidthAt(layout, 2));
    segment.schedule = list.Take(WidthAt(layout, 5));
    return segment;
}

// Prepares the walk on the first call: it opens the list and keeps the stop's position, from which
// straight walks are measured. NotFound means that there are no tables, no reverse segments or no
// list for this stop.
Status_t FindList(SegmentWalk_t& walk) {
    const Tables_t* const tables = walk.wa.multi_wa;
    if (tables == nullptr || (walk.arrive_by && !tables->HasReverseSegments())) {
        return Status_t::NotFound;
    }
    _MDB_multi_stop_node_type stop;
    UNT_TRY(RTE_get_stop_info(*tables, walk.stop, stop));
    const std::uint32_t offset = walk.arrive_by ? stop.rev_segments : stop.fwd_segments;
    if (offset == gcNone) {
        return Status_t::NotFound;
    }
    walk.position = stop.position;
    walk.list.emplace(
        TransitRecord(*tables, walk.arrive_by ? tables->rev_seg_tbl : tables->fwd_seg_tbl, offset));
    return Status_t::Ok;
}

Status_t SetTarget(const Tables_t& tables, const Segment_t& segment,
                   _RTE_multimodal_adj_type& adj) {
    // Stops and accesses share these three fields. Number 0 is no place, so a segment that leads
    // to one is treated as damaged.
    const auto take = [&](const auto& place) {
        adj.target = place.number;
        adj.map_id = place.map_id;
        adj.position = place.position;
        return place.number != 0 ? Status_t::Ok : Status_t::Failure;
    };
    std::uint32_t offset = 0;
    if (segment.Has(segment_flag::cToAccess)) {
        _RTE_multi_access_node_type access;
        // The target counts from 1 over the whole table and must first become an offset.
        UNT_TRY(OffsetInTable(tables.access_tbl, segment.target, offset));
        UNT_TRY(rte_get_access_info_by_offset(tables, offset, access));
        return take(access);
    }
    _MDB_multi_stop_node_type stop;
    UNT_TRY(OffsetInTable(tables.stop_tbl, segment.target, offset));
    UNT_TRY(RTE_get_stop_info_by_offset(tables, offset, stop));
    return take(stop);
}

std::uint32_t StraightMetres(const SegmentWalk_t& walk, const scposn_type& to) {
    const RTE_position_factor_type* const factor = walk.wa.pos_factor;
    // With a position factor its cosine of the latitude is used, and the estimate still has to be
    // converted to metres.
    return factor != nullptr
               ? MetresOf(MDB_estimate_distance_sc(walk.position, to, factor->cos_lat))
               : MDB_estimate_distance(walk.position, to);
}

std::uint32_t SecondsOf(const Segment_t& segment) {
    // The product is formed in 64 bits, so a large number of minutes is limited and does not wrap.
    // 12 minutes give 720 seconds.
    const std::uint64_t unit = segment.Has(segment_flag::cSeconds) ? 1 : 60;
    return Limited(segment.amount * unit);
}

Status_t Describe(const SegmentWalk_t& walk, const Segment_t& segment, TransitMove_t& move) {
    const bool toAccess = segment.Has(segment_flag::cToAccess);
    move = {};
    // Comes before the length of a walk, which may be measured to the position set here.
    UNT_TRY(SetTarget(*walk.wa.multi_wa, segment, move.adj));
    move.adj.kind = toAccess ? TransitPlace_t::WayOut : TransitPlace_t::Stop;
    move.adj.mode = segment.mode;
    // The side has to be set to none explicitly, because 0 stands for a real side.
    move.adj.adj_flags = gcNoAccessSide << transit_flag::gcSideAt;
    // With gcNone here, RideTimes_t does not take the move for a scheduled ride.
    move.schedule = segment.Has(segment_flag::cSchedule) ? segment.schedule : gcNone;
    move.is_walk = segment.Has(segment_flag::cWalk);
    if (move.is_walk) {
        move.metres = segment.Has(segment_flag::cStatesLength)
                          ? segment.amount
                          : StraightMetres(walk, move.adj.position);
    } else {
        move.adj.link = toAccess ? gcNone : segment.strand;
        move.seconds = SecondsOf(segment);
    }
    return Status_t::Ok;
}

}  // namespace

// Each call delivers one move and leaves the walk behind it. Segments without a target are
// skipped, but one of them may still end the list.
Status_t get_next_adjacency_segment(SegmentWalk_t& walk, TransitMove_t& move) {
    if (!walk.list) {
        UNT_TRY(FindList(walk));
    }
    while (!walk.is_over) {
        const Segment_t segment = TakeSegment(*walk.list, walk.wa.multi_wa->seg_layout);
        UNT_TRY(walk.list->Status());
        // Noted before the move is described, so the last segment is still delivered and the next
        // call answers NotFound.
        walk.is_over = segment.Has(segment_flag::cLast);
        if (segment.target != 0) {
            return Describe(walk, segment, move);
        }
    }
    return Status_t::NotFound;
}

}  // namespace unt
