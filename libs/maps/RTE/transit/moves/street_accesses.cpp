// The record of an access in a routing map; the last three widths are the map's:
//
//     u8   bit 0: it also reaches the road's next node; bit 1: its direction; bits 2-3: its side;
//          bits 4-5: how far it is from the road, if no byte says so
//     u24  road node
//     u8   link
//          metres to the road, metres along it, position
#include "RTE/transit/moves/street_accesses.h"

#include <algorithm>

#include "RTE/transit/tables/record.h"
#include "RTE/transit/tables/stops.h"
#include "UNT/core/subfile.h"
#include "UNT/road/config/multimodal.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

using Record_t = _rte_entrance_record_type;

// From the road's other end the access lies on the other side. Sides 0 and 1 change places, and no
// side stays no side.
std::uint8_t OppositeOf(std::uint8_t side) {
    return side == gcNoAccessSide ? gcNoAccessSide : side == 0 ? 1 : 0;
}

void SetWay(TransitMove_t& move, bool direction, std::uint8_t side) {
    move.adj.mode = gcWalkingMode;
    // Replaces all flags, so a caller that has more to add must do so afterwards.
    move.adj.adj_flags =
        (direction ? transit_flag::gcDirection : 0) | side << transit_flag::gcSideAt;
}

// Between the access and the node that its record names.
void SetNearWay(TransitMove_t& move, const Record_t& record, bool direction) {
    SetWay(move, direction, record.side);
    move.access_metres = record.access_metres;
    // An access 8 metres off the road and 120 metres along it is 128 metres from the node.
    move.metres = Limited(std::uint64_t{record.access_metres} + record.link_metres);
}

// Between the access and the road's next node, which lies `length` from the first.
void SetFarWay(TransitMove_t& move, const Record_t& record, bool direction, std::uint32_t length) {
    SetWay(move, direction, OppositeOf(record.side));
    move.access_metres = record.access_metres;
    // What is left of the road beyond the access. With a length of 300, 120 metres along it and 8
    // to the road, that is 8 + 300 - 120 = 188. Should the stored distance exceed the length, the
    // stretch counts as 0 and does not wrap.
    move.metres = Limited(std::uint64_t{record.access_metres} + length -
                          std::min(length, record.link_metres));
}

// Describes the way from the walk's node to the access. That node is either the one the record
// names or the next one along the road, and this decides the length, the side and the direction.
Status_t DescribeEntrance(const _RTE_multi_adj_wa_type& wa, const Record_t& record,
                          TransitMove_t& move) {
    const MDB_rte_nod_wa_type& map = *wa.map;
    move = {};
    move.adj.target = record.number;
    move.adj.map_id = map.map_id;
    move.adj.position = record.position;
    move.adj.kind = TransitPlace_t::WayIn;
    if (record.node == wa.node->node_id) {
        move.adj.link = RTE_get_link_id_from_node(nullptr, map, record.node, record.link_index);
        // The direction is the reverse of the one in get_next_node_access, which goes from the
        // access to the road.
        SetNearWay(move, record, !record.towards_node);
        return move.adj.link != gcNone ? Status_t::Ok : Status_t::Failure;
    }
    MDB_adj_node_info_type road;
    // The record gives the distance from its own node, so the road is looked up from there to find
    // its full length.
    UNT_TRY(
        RTE_get_node_adjacency(map, record.node, wa.node->node_id, record.link_index, true, road));
    move.adj.link = road.link_id;
    SetFarWay(move, record, record.towards_node, road.length_m);
    return Status_t::Ok;
}

// The stretch of road on which the access lies. The link may pass through the node, and then goes
// on to both sides.
Status_t FindRoad(const MDB_rte_nod_wa_type& map, const Record_t& record,
                  MDB_adj_node_info_type& road) {
    const std::uint32_t link =
        RTE_get_link_id_from_node(nullptr, map, record.node, record.link_index);
    if (link == gcNone) {
        return Status_t::Failure;
    }
    const auto find = [&](bool direction) {
        return RTE_get_node_adjacency_along_link(map, record.node, link, direction, road);
    };
    // The side away from the record's node is tried first. The other one is tried after NotFound
    // alone, and any other error is passed on.
    const Status_t status = find(!record.towards_node);
    return status == Status_t::NotFound ? find(record.towards_node) : status;
}

// Fills in the place and leaves the link and flags of the move as they are. The node is looked up
// first, since its position is needed and a missing node must fail.
Status_t SetRoadNode(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId,
                     _RTE_multimodal_adj_type& adj) {
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = nodeId};
    UNT_TRY(MDB_get_node_info(map, block, node));
    adj.target = nodeId;
    adj.map_id = map.map_id;
    adj.position = node.posn;
    adj.kind = TransitPlace_t::Road;
    return Status_t::Ok;
}

std::uint16_t FlagsOf(std::uint16_t attributes) {
    // Takes the number of a bit in the attributes, but a ready mask for the flags.
    const auto moved = [&](unsigned from, std::uint16_t to) {
        return Bit(attributes, from) ? to : 0;
    };
    return moved(access_attr::gcAttribute1, transit_flag::gcAttribute1) |
           moved(access_attr::gcAttribute2, transit_flag::gcAttribute2) |
           moved(access_attr::gcFirstSubKind, 1 << transit_flag::gcSubKindAt) |
           moved(access_attr::gcFeature1, transit_flag::gcFeature1) |
           moved(access_attr::gcFeature2, transit_flag::gcFeature2) |
           moved(access_attr::gcFeature3, transit_flag::gcFeature3);
}

}  // namespace

// The index counts from 0, while the record's number and its row in the table count from 1.
Status_t read_nod_access_record(const MDB_nod_wa_type& nod, std::uint32_t index, Record_t& record) {
    // A width of 0 means that the records have no byte for the metres to the road. The width along
    // the road is stored less one, so it is 1 to 4 bytes.
    const unsigned accessWidth = Bits(nod.access_flags, 0, 2);
    const unsigned linkWidth = Bits(nod.access_flags, 2, 2) + 1;
    const Table_t table = TableOf(nod.access_ofs, nod.access_rec_sz, nod.access_len);
    RecordReader_t stored(nod.nod_file, table, index + 1);
    Record_t read{.number = index + 1};
    const std::uint32_t flags = stored.Take(1);
    read.reaches_next_node = Bit(flags, 0);
    read.towards_node = Bit(flags, 1);
    read.side = Bits(flags, 2, 2);
    read.node = stored.Take(3);
    read.link_index = stored.Take(1);
    // Without a stored value, the two bits give 1, 2, 4 or 8 metres: bits of 3 mean 1 << 3 = 8.
    read.access_metres = stored.TakeIf(accessWidth != 0, accessWidth, 1 << Bits(flags, 4, 2));
    read.link_metres = stored.Take(linkWidth);
    read.position = TakePosition(stored);
    return stored.Deliver(read, record);
}

// Delivers one entrance of the node for each call. The first call finds where their indexes are
// stored, and the walk then keeps the place and the number left.
Status_t get_next_adjacency_entrance(EntranceWalk_t& walk, TransitMove_t& move) {
    const _RTE_multi_adj_wa_type& wa = walk.wa;
    if (wa.map == nullptr || wa.block == nullptr || wa.node == nullptr) {
        return Status_t::NotFound;
    }
    if (!walk.has_begun) {
        UNT_TRY(FindNodeEntrances(*wa.map, *wa.block, *wa.node, wa.access_pos, walk.rest));
        walk.has_begun = true;
    }
    if (walk.rest.count == 0) {
        return Status_t::NotFound;
    }
    std::uint32_t index = 0;
    Record_t record;
    UNT_TRY(mdb_fread_number(wa.map->nod_wa.nod_file, walk.rest.pos, index, walk.rest.index_size));
    UNT_TRY(read_nod_access_record(wa.map->nod_wa, index, record));
    // The walk moves on before the entrance is described, so one that cannot be described is
    // passed over by the next call. After a failed read the same one is tried again.
    --walk.rest.count;
    walk.rest.pos += walk.rest.index_size;
    return DescribeEntrance(wa, record, move);
}

// From an access, delivers the ways to the nodes at both ends of its road: first the node its
// record names, then the next one if the record says that it is reached. Number 0 means no access.
Status_t get_next_node_access(NodeAccessWalk_t& walk, TransitMove_t& move) {
    if (walk.wa.map == nullptr || walk.access == 0) {
        return Status_t::NotFound;
    }
    const MDB_rte_nod_wa_type& map = *walk.wa.map;
    // Counted even if the step fails, so a further call does not repeat it.
    const unsigned step = walk.delivered++;
    move = {};
    if (step == 0) {
        // The record is kept in the walk because the second call works from it without reading it
        // again.
        UNT_TRY(read_nod_access_record(map.nod_wa, walk.access - 1, walk.record));
        move.adj.link =
            RTE_get_link_id_from_node(nullptr, map, walk.record.node, walk.record.link_index);
        SetNearWay(move, walk.record, walk.record.towards_node);
        return move.adj.link != gcNone ? SetRoadNode(map, walk.record.node, move.adj)
                                       : Status_t::Failure;
    }
    if (step > 1 || !walk.record.reaches_next_node) {
        return Status_t::NotFound;
    }
    MDB_adj_node_info_type road;
    UNT_TRY(FindRoad(map, walk.record, road));
    move.adj.link = road.link_id;
    SetFarWay(move, walk.record, !walk.record.towards_node, road.length_m);
    // This is the neighbour found along the link, not the node of the record.
    return SetRoadNode(map, road.node, move.adj);
}

// An access leads to one stop, so this is a single answer and not a walk.
Status_t get_adjacency_access(const _RTE_multi_adj_wa_type& wa, std::uint32_t number,
                              TransitMove_t& move) {
    if (wa.multi_wa == nullptr || wa.map == nullptr) {
        return Status_t::NotFound;
    }
    _RTE_multi_access_node_type access;
    _MDB_multi_stop_node_type stop;
    const Status_t status = RTE_get_access_info(*wa.multi_wa, number, wa.map->map_id, access);
    if (status != Status_t::Ok) {
        // An access that was found but belongs to no stop is no error, and the caller just gets no
        // move. Other failures keep their status.
        return access.number != 0 && access.stop == 0 ? Status_t::NotFound : status;
    }
    UNT_TRY(RTE_get_stop_info_by_offset(*wa.multi_wa, access.stop, stop));
    move = {};
    move.adj.target = stop.number;
    move.adj.map_id = stop.map_id;
    move.adj.position = stop.position;
    move.adj.kind = TransitPlace_t::Stop;
    move.metres = access.access_value;
    SetWay(move, false, gcNoAccessSide);
    // Added after SetWay, which would have overwritten them.
    move.adj.adj_flags |= FlagsOf(access.access_attr);
    return stop.number != 0 ? Status_t::Ok : Status_t::Failure;
}

}  // namespace unt
