/*
 * Reads the marine routing graph of a tile from its MAR subfile: layers by depth, and in a layer
 * the nodes, adjacencies, vertices, radii and bridge heights. mdb_mar_read_header() comes first,
 * as it fills the work area and opens layer 0; mdb_mar_open_layer_at_depth() may then change the
 * layer. The other readers take tables and field widths from `wa.cur_lyr`, so indices and nodes
 * from one layer mean nothing in another. To walk the graph, read a node, put it in the walk
 * state, and take its adjacencies one by one, first its own and then those that lead back to it.
 */
#include "UNT/side/marine/sea_graph.h"

#include <algorithm>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/host.h"
#include "UNT/core/lookup/record_search.h"
#include "UNT/core/subfile.h"

namespace unt {
namespace {

constexpr std::size_t cHeaderSize = 53;
constexpr std::size_t cLayerHeaderSize = 92;
constexpr unsigned cVertexShift = 4;  // from a stored coordinate to semicircles

// A number takes as many bytes as the count of what it refers to.
Status_t read_sized_record_num(mdb_fbuf_type& in, const Table_t& of, std::uint32_t& value) {
    return mdb_fbuf_fetch(in, value, BytesFor(of.cnt));
}

// Returns the bit and clears it, so that the rest is a plain number: bit 15 of 0x8005 gives true
// and leaves 5.
bool TakeBit(std::uint32_t& value, unsigned number) {
    const bool isSet = Bit(value, number);
    value &= ~(1u << number);
    return isSet;
}

// The first adjacency, the first back-adjacency, and the bit where the radii begin. A record with a
// byte to spare gives it to the first field, to make room for markers.
Status_t ReadNodeRecord(const mdb_mar_wa_t& wa, std::uint32_t index, mdb_mar_node_t& node) {
    const mdb_mar_lyr_info_t& layer = wa.cur_lyr;
    const unsigned backSize = BytesFor(layer.bk.cnt);
    // `rad_pos` counts bits, so the size is multiplied by 8. The limit keeps that product within
    // 32 bits.
    const unsigned radiusSize = BytesFor(std::min(layer.rad_sz, gcNone / 8) * 8);
    unsigned adjSize = BytesFor(layer.adj.cnt);
    // With sizes 2, 1 and 2, a record of 6 bytes has one to spare, and the adjacency takes 3. Four
    // is the most that its u32 can hold.
    if (layer.node.rec_sz == adjSize + backSize + radiusSize + 1) {
        adjSize = std::min(adjSize + 1, 4u);
    }
    mdb_fbuf_type in{wa.file, layer.node.RecordPos(index)};
    UNT_TRY(mdb_fbuf_fetch(in, node.adj_first, adjSize));
    UNT_TRY(mdb_fbuf_fetch(in, node.bk_first, backSize));
    UNT_TRY(mdb_fbuf_fetch(in, node.rad_pos, radiusSize));

    unsigned radiusBits = 8 * radiusSize;
    switch (layer.marker_kind) {
        case MarkerKind_t::None:
            node.marker = false;
            break;
        case MarkerKind_t::Radius:
            // The decrement comes first: it names the top bit, and it also narrows the test for
            // "no radii" below. With two bytes the marker is bit 15, and 0x7FFF means none.
            node.marker = TakeBit(node.rad_pos, --radiusBits);
            break;
        case MarkerKind_t::Adjacency:
            node.marker = TakeBit(node.adj_first, 8 * adjSize - 1);
            break;
        case MarkerKind_t::BackAdjacency:
            node.marker = TakeBit(node.bk_first, 8 * backSize - 1);
            break;
    }
    // The bit below the top one of the adjacency, whichever field holds the first marker. In a
    // layer without second markers it is part of the number and must stay.
    node.marker2 = layer.has_marker2 && TakeBit(node.adj_first, 8 * adjSize - 2);
    // All ones in the stored width mean that the node has no radii. One value for every width
    // spares the readers from knowing it.
    node.rad_pos = node.rad_pos == Bits(gcNone, 0, radiusBits) ? gcNone : node.rad_pos;
    return Status_t::Ok;
}

}  // namespace

//     21  u32  the layer headers      29  u32  size of one      37  u32  size of all
Status_t mdb_mar_read_header(mdb_mar_wa_t& wa, const std::string& tileName, HostIntf_t& host,
                             std::uint32_t mapId) {
    wa = {};
    bool isContainer = false;
    std::uint32_t base = 0;
    UNT_TRY(mdb_is_qmp_file(host, isContainer));
    // NotFound means that there is no such subfile to read, while Failure below means that its
    // header is not one this code understands.
    if (!isContainer || mdb_open_db_file(host, tileName, ".MAR", wa.file, base) != Status_t::Ok) {
        return Status_t::NotFound;
    }
    Header_t header;
    UNT_TRY(header.ReadFixed(wa.file, base, cHeaderSize));
    if (!header.HasSignature("MAR") || header.Version() != 1) {
        return Status_t::Failure;
    }
    wa.map_id = mapId;
    wa.lyr_tbl = TableOf(header.U32(21), header.U32(29), header.U32(37));
    // A tile without layers is still Ok, but then no layer is open.
    return wa.lyr_tbl.cnt > 0 ? mdb_mar_read_layer_header(wa, 0, wa.cur_lyr) : Status_t::Ok;
}

// A table is three u32: its offset, the size of a record, and its size.
//
//      0  s32    depth          32  table  vertex blocks       76  table  bridges
//      4  u32    markers        44  table  adjacencies         88  u8     bits of a vertex's index
//      8  table  nodes          56  table  back-adjacencies    89  u8     and of its block's
//     20  table  vertices       68  2 × u32  radii, size       90  2 × u8 a radius' bits, scale
Status_t mdb_mar_read_layer_header(const mdb_mar_wa_t& wa, std::uint32_t index,
                                   mdb_mar_lyr_info_t& layer) {
    if (index >= wa.lyr_tbl.cnt) {
        return Status_t::Failure;
    }
    std::array<std::uint8_t, cLayerHeaderSize> bytes{};
    UNT_TRY(mdb_fread(wa.file, wa.lyr_tbl.RecordPos(index), bytes));
    const auto tableAt = [&](std::size_t at) {
        return TableOf(U32At(bytes, at), U32At(bytes, at + 4), U32At(bytes, at + 8));
    };
    // `layer` can be `wa.cur_lyr` itself, as in mdb_mar_read_header(), so what is needed from the
    // file is read before this assignment.
    layer = {.index = index,
             .depth = static_cast<std::int32_t>(U32At(bytes, 0)),
             .marker_kind = static_cast<MarkerKind_t>(Bits(bytes[4], 0, 2)),
             .has_marker2 = Bit(bytes[4], 2),
             .node = tableAt(8),
             .adj = tableAt(44),
             .bk = tableAt(56),
             .vblk = tableAt(32),
             .brg = tableAt(76),
             .vtx = tableAt(20),
             .rad_ofs = U32At(bytes, 68),
             .rad_sz = U32At(bytes, 72),
             .vtx_ndx_bits = bytes[88],
             .vblk_bits = bytes[89],
             .rad_bits = bytes[90],
             .rad_scale = bytes[91]};
    return Status_t::Ok;
}

Status_t mdb_mar_open_layer_at_depth(mdb_mar_wa_t& wa, std::int32_t depth) {
    // Only an exact match saves the search. If 300 opened a layer of 500, asking for 300 again
    // searches again.
    if (wa.cur_lyr.index != gcNone && wa.cur_lyr.depth == depth) {
        return Status_t::Ok;
    }
    for (std::uint32_t i = 0; i < wa.lyr_tbl.cnt; ++i) {
        mdb_mar_lyr_info_t layer;
        UNT_TRY(mdb_mar_read_layer_header(wa, i, layer));
        // The first layer that is deep enough is taken, so the result is the closest one only if
        // depths rise with the index: of 200, 500 and 1000, a request for 300 opens 500. If none
        // fits, the open layer stays.
        if (layer.depth >= depth) {
            wa.cur_lyr = layer;
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// A node's adjacencies end where those of the next one begin.
Status_t mdb_mar_read_node(const mdb_mar_wa_t& wa, mdb_mar_node_t& node) {
    const mdb_mar_lyr_info_t& layer = wa.cur_lyr;
    // The caller sets `node_ndx` before the call; the other members are filled here.
    if (node.node_ndx >= layer.node.cnt) {
        return Status_t::Failure;
    }
    UNT_TRY(ReadNodeRecord(wa, node.node_ndx, node));
    // The last node has no next record, so its lists end with the tables.
    mdb_mar_node_t next{.adj_first = layer.adj.cnt, .bk_first = layer.bk.cnt};
    if (node.node_ndx + 1 < layer.node.cnt) {
        UNT_TRY(ReadNodeRecord(wa, node.node_ndx + 1, next));
    }
    // The counts are unsigned, and a list that ended before its beginning would give a huge one.
    // Starts of 10 and 14 give four adjacencies, 10 to 13.
    if (next.adj_first < node.adj_first || next.bk_first < node.bk_first) {
        return Status_t::Failure;
    }
    node.adj_cnt = next.adj_first - node.adj_first;
    node.bk_cnt = next.bk_first - node.bk_first;
    return Status_t::Ok;
}

// Its two nodes, counted from 1 and 0 for none, and the references of its two vertices.
Status_t mdb_mar_read_adj(const mdb_mar_wa_t& wa, std::uint32_t index, std::uint32_t fromNode,
                          mdb_mar_adj_t& adj) {
    const mdb_mar_lyr_info_t& layer = wa.cur_lyr;
    if (index >= layer.adj.cnt) {
        return Status_t::Failure;
    }
    mdb_fbuf_type in{wa.file, layer.adj.RecordPos(index)};
    std::uint32_t first = 0, second = 0;
    UNT_TRY(read_sized_record_num(in, layer.node, first));
    UNT_TRY(read_sized_record_num(in, layer.node, second));
    for (std::size_t i = 0; i < adj.vtx.size(); ++i) {
        std::uint32_t reference = 0;
        // Index and block together, rounded up to whole bytes: 10 + 13 bits take 3.
        UNT_TRY(mdb_fbuf_fetch(in, reference, (layer.vtx_ndx_bits + layer.vblk_bits + 7) / 8));
        UNT_TRY(mar_read_vtx(wa, reference, adj.vtx[i], adj.vtx_flags[i]));
    }
    // Nodes are stored from 1, so a stored 0 wraps to all ones and the mask makes it gcNoMarNode.
    adj.other_node = (second - 1) & gcNoMarNode;
    if (adj.other_node != fromNode) {
        return Status_t::Ok;
    }
    // The second node is the one we come from, so the adjacency is walked against its stored
    // direction. Vertices and flags are swapped together to match, and the first node becomes the
    // other one.
    std::swap(adj.vtx[0], adj.vtx[1]);
    std::swap(adj.vtx_flags[0], adj.vtx_flags[1]);
    adj.other_node = first != 0 ? (first - 1) & gcNoMarNode : 0;
    // Without a first node there is nowhere to go, and the 0 in `other_node` is not a node then.
    return first != 0 ? Status_t::Ok : Status_t::NotFound;
}

Status_t mdb_mar_read_bk_adj(const mdb_mar_wa_t& wa, std::uint32_t index, std::uint32_t fromNode,
                             mdb_mar_adj_t& adj) {
    if (index >= wa.cur_lyr.bk.cnt) {
        return Status_t::Failure;
    }
    // A back-adjacency is just the number of an adjacency. The shared reader finds the direction
    // from `fromNode`.
    mdb_fbuf_type in{wa.file, wa.cur_lyr.bk.RecordPos(index)};
    std::uint32_t adjacency = 0;
    UNT_TRY(read_sized_record_num(in, wa.cur_lyr.adj, adjacency));
    return mdb_mar_read_adj(wa, adjacency, fromNode, adj);
}

Status_t mdb_mar_read_frst_adj(const mdb_mar_wa_t& wa, mdb_mar_adj_read_wa_t& walk,
                               mdb_mar_adj_t& adj) {
    // Summed in 64 bits, since two counts of 32 bits may exceed one. The node must have been read
    // before, as its counts come from there.
    walk.remaining = std::uint64_t{walk.node.adj_cnt} + walk.node.bk_cnt;
    return mdb_mar_read_nxt_adj(wa, walk, adj);
}

Status_t mdb_mar_read_nxt_adj(const mdb_mar_wa_t& wa, mdb_mar_adj_read_wa_t& walk,
                              mdb_mar_adj_t& adj) {
    if (walk.remaining == 0) {
        return Status_t::NotFound;
    }
    const mdb_mar_node_t& node = walk.node;
    // With 3 adjacencies and 2 back-adjacencies, 5 remaining is number 0, and 2 remaining is
    // number 3, the first back-adjacency. The count drops even if the read then fails, so the next
    // call moves on.
    const auto done = static_cast<std::uint32_t>(node.adj_cnt + node.bk_cnt - walk.remaining--);
    return done < node.adj_cnt
               ? mdb_mar_read_adj(wa, node.adj_first + done, node.node_ndx, adj)
               : mdb_mar_read_bk_adj(wa, node.bk_first + done - node.adj_cnt, node.node_ndx, adj);
}

// A block: u32 offset of its vertices, s32 longitude, s32 latitude. A vertex: latitude and
// longitude from there, which share the record's bits but for the last one, the flag.
Status_t mar_read_vtx(const mdb_mar_wa_t& wa, std::uint32_t reference, scposn_type& position,
                      bool& flag) {
    const mdb_mar_lyr_info_t& layer = wa.cur_lyr;
    // The reference has to fit its u32, and with at most 8 bytes a coordinate gets no more than 31
    // bits.
    if (layer.vtx_ndx_bits + layer.vblk_bits > 32 || layer.vtx.rec_sz > 8) {
        return Status_t::Failure;
    }
    // The index is in the low bits with the block above it: with 8 and 4 bits, 0x305 is vertex 5
    // of block 3.
    const std::uint32_t index = Bits(reference, 0, layer.vtx_ndx_bits);
    // Without block bits the block is 0. The index may then use all 32 bits, leaving nothing above
    // it to extract.
    const std::uint32_t block =
        layer.vblk_bits > 0 ? Bits(reference, layer.vtx_ndx_bits, layer.vblk_bits) : 0;
    if (block >= layer.vblk.cnt || index >= layer.vtx.cnt) {
        return Status_t::Failure;
    }
    std::array<std::uint8_t, 12> base{};
    UNT_TRY(mdb_fread(wa.file, layer.vblk.RecordPos(block), base));
    // One bit is set aside for the flag and the rest is halved: 4 bytes give 31 / 2 = 15 bits for
    // each coordinate, and the flag comes right after them.
    const unsigned width = (layer.vtx.rec_sz * 8 - 1) / 2;
    mdb_fbitbuf_tag_type in;
    std::uint32_t north = 0, east = 0, bit = 0;
    // The index counts from the start of the block's vertices, so the block's offset is added to
    // the position in the table.
    UNT_TRY(mdb_fbitbuf_init(wa.file, layer.vtx.RecordPos(index) + U32At(base, 0), 0, in));
    UNT_TRY(mdb_fbitbuf_fetch(in, north, width));
    UNT_TRY(mdb_fbitbuf_fetch(in, east, width));
    UNT_TRY(mdb_fbitbuf_fetch(in, bit, 1));
    // Unsigned sums let a negative base work as two's complement: -10 and 4 give -6, and the shift
    // makes it -96.
    position.lat = static_cast<std::int32_t>((U32At(base, 8) + north) << cVertexShift);
    position.lon = static_cast<std::int32_t>((U32At(base, 4) + east) << cVertexShift);
    flag = bit != 0;
    return Status_t::Ok;
}

// An entry is a bit that tells whether a value follows.
Status_t mdb_mar_read_radius(const mdb_mar_wa_t& wa, const mdb_mar_node_t& node,
                             std::uint32_t entry, std::uint8_t& radius) {
    // A node without radii gives gcNoRadius for any entry. One that has them gives 0 when no entry
    // is asked for.
    radius = node.rad_pos == gcNone ? gcNoRadius : 0;
    if (node.rad_pos == gcNone || entry == gcNone) {
        return Status_t::Ok;
    }
    const mdb_mar_lyr_info_t& layer = wa.cur_lyr;
    mdb_fbitbuf_tag_type in;
    UNT_TRY(mdb_fbitbuf_init(wa.file, FilePos_t{layer.rad_ofs} + node.rad_pos / 8, node.rad_pos % 8,
                             in));
    std::uint32_t isThere = 0, value = 0;
    // Entries differ in length, so the ones before must be read to find this one. After the loop
    // both variables belong to `entry`.
    for (std::uint32_t i = 0; i <= entry; ++i) {
        UNT_TRY(mdb_fbitbuf_fetch(in, isThere, 1));
        UNT_TRY(mdb_fbitbuf_fetch(in, value, isThere ? layer.rad_bits : 0));
    }
    // With no bits for a value the division below would be by zero.
    if (isThere && layer.rad_bits == 0) {
        return Status_t::Failure;
    }
    const std::uint64_t largest = gcNoRadius - layer.rad_scale;
    // The stored value is scaled so that the largest one becomes `largest`, and 0 counts as 1.
    // With 4 bits, 15 gives all of `largest` and 5 a third of it. `largest` has 64 bits, so the
    // product cannot overflow.
    radius = isThere ? std::max(value, 1u) * largest / Bits(gcNone, 0, layer.rad_bits) : gcNoRadius;
    return Status_t::Ok;
}

// Records of a node and its height, sorted by node.
Status_t mdb_mar_read_bridge_height(const mdb_mar_wa_t& wa, std::uint32_t node,
                                    std::uint32_t& height) {
    const Table_t& bridges = wa.cur_lyr.brg;
    const unsigned keySize = BytesFor(wa.cur_lyr.node.cnt);
    RecordRange_t found;
    UNT_TRY(FindRecordsByKey(wa.file, bridges, keySize, node, found));
    // A node has at most one height. The second test keeps the subtraction below from wrapping.
    if (found.count > 1 || bridges.rec_sz < keySize) {
        return Status_t::Failure;
    }
    // The height takes whatever the key leaves of the record.
    const std::uint32_t size = bridges.rec_sz - keySize;
    UNT_TRY(mdb_fread_number(wa.file, bridges.RecordPos(found.first) + keySize, height, size));
    // All ones in the stored width mean no height: with two bytes, 0xFFFF becomes gcNone.
    height = height == Bits(gcNone, 0, 8 * size) ? gcNone : height;
    return Status_t::Ok;
}

}  // namespace unt
