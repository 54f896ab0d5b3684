/*
 * Finds a node in its section by its shifted id and turns the small differences stored there into
 * a full position, relative to that of its block. `MDB_get_node_info` goes through the cache, if
 * there is one, to `ReadNode`, which chooses the format. In format 2 the block follows from the id
 * and is read first; in format 1 the node's first byte is needed to find it. Both readers leave
 * the length of the node's header in the record, and `AdjacencyListPos` relies on that, so a node
 * has to be read before its adjacencies can be found.
 */
#include "UNT/road/graph/nodes.h"

#include <array>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/graph/blocks.h"

namespace unt {
namespace {

using Block_t = MDB_rte_node_block_type;
using Node_t = MDB_rte_node_info_type;

constexpr unsigned cLeastCoordinateBits = 24;  // and all that format 1 has

// Fails unless the node begins inside its section; an offset equal to the length is already
// outside.
Status_t NodePos(const MDB_nod_wa_type& nod, std::uint32_t node, FilePos_t& pos) {
    const FilePos_t offset = NodeOffset(nod, node);
    pos = offset + (nod.IsFormat2() ? nod.nod2_ofs : nod.nod1_ofs);
    return offset < (nod.IsFormat2() ? nod.nod2_len : nod.nod1_len) ? Status_t::Ok
                                                                    : Status_t::Failure;
}

// To `bits` of each coordinate, 1 to 31.
scposn_type Rounded(const scposn_type& position, unsigned bits) {
    // Adding half a step before cutting rounds to the nearest, and halves upwards. With 24 bits a
    // step is 256 and half of it 128: 1000 becomes 1128, and then 1024.
    const std::int32_t half = 1 << (31 - bits);
    const std::int32_t mask = -1 << (32 - bits);
    return {(position.lat + half) & mask, (position.lon + half) & mask};
}

Status_t ReadNode(const MDB_rte_nod_wa_type& map, MDB_rte_adj_link_cache_type* cache,
                  Block_t& block, Node_t& node) {
    // Set before reading, as the cache tells nodes of different maps apart by it.
    node.map_id = map.map_id;
    if (!map.nod_wa.IsFormat2()) {
        return mdb_rte_get_node_info_frmt1(map, cache, block, node);
    }
    block.blk_id = MDB_rte_get_node_blk_id(map, node.node_id, 0);
    UNT_TRY(MDB_rte_get_node_block_header(map, block, cache));
    return mdb_rte_get_node_info_frmt2(map.nod_wa, block, node, map.rsltn);
}

}  // namespace

Status_t MDB_get_node_info(const MDB_rte_nod_wa_type& map, Block_t& block, Node_t& node,
                           MDB_rte_adj_link_cache_type* cache) {
    if (cache == nullptr) {
        return ReadNode(map, nullptr, block, node);
    }
    // The same id can occur in several maps, so both have to match.
    const auto isWanted = [id = node.node_id, &map](const Node_t& kept) {
        return kept.node_id == id && kept.map_id == map.map_id;
    };
    bool hasBlock = false;
    // `read` is `node` itself, so its id is already set when `ReadNode` runs. A miss fills the
    // block on the way, but a hit brings only the node, and the block is then fetched by the
    // node's `blk_id`.
    UNT_TRY(cache->nodes.Get(isWanted, node, [&](Node_t& read) {
        hasBlock = true;
        return ReadNode(map, cache, block, read);
    }));
    block.blk_id = node.blk_id;
    return hasBlock ? Status_t::Ok : MDB_rte_get_node_block_header(map, block, cache);
}

Status_t RTE_get_cached_node_blk_by_node(std::uint32_t node, const MDB_rte_nod_wa_type& map,
                                         Block_t& block, MDB_rte_adj_link_cache_type* cache) {
    if (map.nod_wa.IsFormat2()) {
        block.blk_id = MDB_rte_get_node_blk_id(map, node, 0);
        return MDB_rte_get_node_block_header(map, block, cache);
    }
    // In format 1 the id alone does not give the block, so the whole node is read.
    Node_t info{.node_id = node};
    return MDB_get_node_info(map, block, info, cache);
}

//     u8  how many block units lie between the node's own and its block's header
//     u8  bits 0-4: flags; bit 5: wide differences; bit 6: adjacencies follow
//         the differences from the block in longitude and latitude: 12 bits each, or 16
Status_t mdb_rte_get_node_info_frmt1(const MDB_rte_nod_wa_type& map,
                                     MDB_rte_adj_link_cache_type* cache, Block_t& block,
                                     Node_t& node) {
    constexpr unsigned cFlagBits = 5, cWideBit = 5, cHasListBit = 6;
    constexpr std::size_t cHeadSize = 2;
    // One step of a difference, 256. A 12-bit difference of 0xFFE is -2 and moves the position by
    // -512. Its negative serves as a mask that clears the low byte.
    constexpr std::int32_t cUnit = 1 << (32 - cLeastCoordinateBits);

    FilePos_t pos = 0;
    UNT_TRY(NodePos(map.nod_wa, node.node_id, pos));
    std::array<std::uint8_t, cHeadSize> head;
    UNT_TRY(mdb_fread(map.nod_wa.nod_file, pos, head));
    const unsigned width = Bit(head[1], cWideBit) ? 16 : 12;
    // Both differences fit one number of 3 or 4 bytes, with the longitude in the lower half.
    const std::size_t size = 2 * width / 8;
    std::uint32_t differences = 0;
    UNT_TRY(mdb_fread_number(map.nod_wa.nod_file, pos + cHeadSize, differences, size));

    node.frmt1_n1 = head[0];
    node.flags = Bits(head[1], 0, cFlagBits);
    node.hdr_len = Bit(head[1], cHasListBit) ? cHeadSize + size : 0;
    block.blk_id = node.blk_id = MDB_rte_get_node_blk_id(map, node.node_id, node.frmt1_n1);
    // Has to precede the position, which is counted from the block's.
    UNT_TRY(MDB_rte_get_node_block_header(map, block, cache));

    // The low bytes of the block's position serve another purpose.
    node.posn = {(block.posn.lat & -cUnit) + SignExtended(differences >> width, width) * cUnit,
                 (block.posn.lon & -cUnit) + SignExtended(differences, width) * cUnit};
    // At 24 bits or more there is nothing to round, as the positions of this format have no finer
    // bits.
    const bool isCoarser = map.rsltn != 0 && map.rsltn < cLeastCoordinateBits;
    node.posn_rounded = isCoarser ? Rounded(node.posn, map.rsltn) : node.posn;
    return Status_t::Ok;
}

//     3 bits  the widths of the differences, as in the table
//     5 bits  flags
//             the differences from the block in longitude and latitude
//             by its flag: for each the further bits down to 16 semicircles
Status_t mdb_rte_get_node_info_frmt2(const MDB_nod_wa_type& nod, const Block_t& block, Node_t& node,
                                     std::uint8_t roundBits) {
    constexpr struct {
        unsigned lon, lat;
    } cWidths[] = {{12, 12}, {8, 16}, {16, 8}, {16, 16}, {12, 20}, {20, 12}, {20, 20}};
    constexpr std::uint32_t cWidthCode = 0b111;
    constexpr unsigned cFinestBits = 28;

    FilePos_t pos = 0;
    UNT_TRY(NodePos(nod, node.node_id, pos));
    mdb_fbitbuf_tag_type in;
    UNT_TRY(mdb_fbitbuf_init(nod.nod_file, pos, 0, in));
    std::uint32_t head = 0, lon = 0, lat = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, head, 8));
    // Seven codes have widths; the eighth would reach behind the table.
    if ((head & cWidthCode) >= std::size(cWidths)) {
        return Status_t::Failure;
    }
    const auto& widths = cWidths[head & cWidthCode];
    UNT_TRY(mdb_fbitbuf_fetch(in, lon, widths.lon));
    UNT_TRY(mdb_fbitbuf_fetch(in, lat, widths.lat));

    const unsigned bits =
        cLeastCoordinateBits +
        Bits(nod.nod_flags, graph_flag::gcCoordinateWidthAt, graph_flag::gcCoordinateWidthBits);
    // The shift brings a difference to the map's resolution. With 26 bits it is 6, so -3 becomes
    // -192.
    node.posn = {block.posn.lat + (SignExtended(lat, widths.lat) << (32 - bits)),
                 block.posn.lon + (SignExtended(lon, widths.lon) << (32 - bits))};
    node.blk_id = block.blk_id;
    // The flags keep their places in the byte, which is why those of format 2 start at bit 3.
    node.flags = head & ~cWidthCode;
    node.frmt1_n1 = 0;
    // In every row of the table the two widths add up to whole bytes: 12 and 12 bits give a header
    // of 4 bytes, 20 and 20 one of 6.
    node.hdr_len = 1 + (widths.lon + widths.lat) / 8;
    // `gcExtraPrecision` and `gcOnEdge` are the same bit, so the map's flag has to be asked before
    // further bits are read.
    if (!nod.HasFlag(graph_flag::gcNoExtraPrecision) && node.Has(node_flag::gcExtraPrecision)) {
        // With 26 bits, two more follow for each coordinate. A value of 3 adds 48, which stays
        // below the coarse step of 64.
        UNT_TRY(mdb_fbitbuf_fetch(in, lon, cFinestBits - bits));
        UNT_TRY(mdb_fbitbuf_fetch(in, lat, cFinestBits - bits));
        node.posn.lon |= lon << (32 - cFinestBits);
        node.posn.lat |= lat << (32 - cFinestBits);
        // The further bits take at most 4 for each coordinate, so one byte holds them; fewer still
        // count as a whole byte.
        ++node.hdr_len;
    }
    // Equal resolutions are rounded too, since the further bits may have made the position finer
    // than `bits`.
    node.posn_rounded =
        roundBits != 0 && roundBits <= bits ? Rounded(node.posn, roundBits) : node.posn;
    return Status_t::Ok;
}

FilePos_t NodeOffset(const MDB_nod_wa_type& nod, std::uint32_t node) {
    constexpr FilePos_t cBeyondEverySection = FilePos_t{1} << 63;
    // The id is widened before the shift, so no bits are lost. A shift of 32 or more gives an
    // offset that `NodePos` refuses.
    return nod.node_shift < 32 ? FilePos_t{node} << nod.node_shift : cBeyondEverySection;
}

Status_t AdjacencyListPos(const MDB_nod_wa_type& nod, const Node_t& node, FilePos_t& pos) {
    UNT_TRY(NodePos(nod, node.node_id, pos));
    // `hdr_len` must come from a reader above. If it is 0 the node has no adjacencies, and `pos`
    // is merely the node's own place.
    pos += node.hdr_len;
    return Status_t::Ok;
}

}  // namespace unt
