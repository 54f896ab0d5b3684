// The extended information of a format-2 node:
//
//     u8  X. Bits 0-4: count of entrances; 5 and 6: it has elevations of kind 0 and 1; 7: Y follows
//     u8  if those five bits are all set: what is to be added to them
//         the numbers of the entrances
//     u8  Y. Bit 0: it has an elevation of kind 2
//         the elevations' offsets, packed bit by bit
#include "UNT/road/graph/node_extras.h"

#include <array>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/subfile.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/restrictions/reader.h"

namespace unt {
namespace {

using Block_t = MDB_rte_node_block_type;
using Node_t = MDB_rte_node_info_type;

// A node and its block: the caller's, or read here.
class NodeAndBlock_t {
public:
    // Either pointer may be null until `Complete` has run.
    NodeAndBlock_t(const Block_t* block, const Node_t* node) : block(block), node(node) {}

    // The block has to come first, because reading the node needs it. Afterwards both pointers are
    // set, and what was read here is pointed to inside this very object, so a copy would still
    // point into the original.
    Status_t Complete(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId) {
        if (block == nullptr) {
            mBlock.blk_id = MDB_rte_get_node_blk_id(map, nodeId, 0);
            UNT_TRY(mdb_get_node_block_header_cached_frmt2(map.nod_wa, mBlock));
            block = &mBlock;
        }
        if (node == nullptr) {
            mNode.node_id = nodeId;
            UNT_TRY(mdb_rte_get_node_info_frmt2(map.nod_wa, *block, mNode, map.rsltn));
            node = &mNode;
        }
        return Status_t::Ok;
    }

    const Block_t* block;
    const Node_t* node;

private:
    Block_t mBlock;
    Node_t mNode;
};

// Without a known place this walks over all that precedes the information, first the adjacencies
// and then the references. Neither has a fixed length, so a caller that already knows the place
// saves both walks.
Status_t FindExtendedInfo(const MDB_rte_nod_wa_type& map, const Block_t& block, const Node_t& node,
                          const FilePos_t* known, FilePos_t& pos) {
    if (known != nullptr) {
        pos = *known;
        return Status_t::Ok;
    }
    UNT_TRY(mdb_move_past_adjacencies(map, block, node, pos));
    return MovePastReferences(map, block, node, pos);
}

// `in` stands behind X, and moves to the first index.
Status_t ReadEntranceCount(const MDB_nod_wa_type& nod, std::uint8_t x, mdb_fbuf_type& in,
                           NodeEntrances_t& entrances) {
    constexpr std::uint8_t cCountMask = 0b11111;

    entrances = {};
    // A map without a table of entrances gives a count of zero whatever the low bits of X say, and
    // the additional byte is not looked for either.
    if (nod.access_rec_sz == 0 || nod.access_len == 0) {
        return Status_t::Ok;
    }
    std::uint8_t more = 0;
    // `more` stays 0 unless all five bits are set. A count of 12 thus stands in X alone, while 31
    // in X and 9 in the next byte make 40.
    UNT_TRY(FetchIf((x & cCountMask) == cCountMask, in, more));
    entrances.count = (x & cCountMask) + more;
    // The width of an index is not stored with the node but follows from the number of records in
    // the map's table.
    entrances.index_size = BytesFor(RecordCount(nod.access_len, nod.access_rec_sz));
    // This must come after the optional byte has been read, or the place would be one byte short.
    entrances.pos = in.fbuf_pos;
    return Status_t::Ok;
}

Status_t ReadExtendedInfo(const MDB_nod_wa_type& nod, const Block_t& block, FilePos_t pos,
                          MDB_rte_node_ext_info_type& info) {
    constexpr unsigned cHasYBit = 7;

    mdb_fbuf_type in;
    UNT_TRY(mdb_fbuf_init(in, nod.nod_file, pos));
    UNT_TRY(mdb_fbuf_fetch(in, info.ext_byte_x));
    NodeEntrances_t entrances;
    UNT_TRY(ReadEntranceCount(nod, info.ext_byte_x, in, entrances));
    // Steps over the indexes to Y. Three entrances with indexes of two bytes move it by 6, and
    // without entrances it stays where it is.
    in.fbuf_pos += entrances.count * entrances.index_size;
    // Y keeps the 0 that the caller gave it if it is not stored, which then says that there is no
    // elevation of kind 2.
    UNT_TRY(FetchIf(Bit(info.ext_byte_x, cHasYBit), in, info.ext_byte_y));
    if (!info.want_elev || !MDB_check_elev_in_node_block(block, info.elev_kind)) {
        return Status_t::Ok;
    }
    mdb_fbitbuf_tag_type offsets;
    // The offsets are not aligned to bytes, so a bit reader takes over at the first byte behind X,
    // the indexes and Y.
    UNT_TRY(mdb_fbitbuf_init(nod.nod_file, in.fbuf_pos, 0, offsets));
    const Status_t status = mdb_get_node_elev_from_buffer(offsets, info.elev_kind, info.ext_byte_x,
                                                          info.ext_byte_y, block, info.elev);
    // A node without this elevation is no failure here. `info.elev` stays unknown, and
    // `MDB_get_node_elev` turns that back into NotFound.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

// Two bits count the groups of four that follow. The first of those bits is the sign.
Status_t read_node_elevation_offset(mdb_fbitbuf_tag_type& reader, std::int32_t& offset) {
    // The field has 0, 4, 8 or 12 bits, so an offset lies between -2047 and 2047. With two groups
    // and a field of 11, the magnitude is 11 >> 1 = 5 and the lowest bit is set, which gives -5.
    // No groups mean an offset of 0.
    std::uint32_t groups = 0, field = 0;
    UNT_TRY(mdb_fbitbuf_fetch(reader, groups, 2));
    UNT_TRY(mdb_fbitbuf_fetch(reader, field, 4 * groups));
    const auto magnitude = static_cast<std::int32_t>(field >> 1);
    offset = Bit(field, 0) ? -magnitude : magnitude;
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_move_past_adjacencies(const MDB_rte_nod_wa_type& map, const Block_t& block,
                                   const Node_t& node, FilePos_t& pos) {
    // No adjacency leads nowhere in a link's direction, so none has to be stored.
    std::uint8_t count = 0;
    // The list is walked for `pos` alone; nothing is collected, and `count` is dropped.
    return RTE_get_node_adj_list(map, node, block, {}, count, &pos,
                                 {.node = gcNone, .direction = true});
}

Status_t MovePastReferences(const MDB_rte_nod_wa_type& map, const Block_t& block,
                            const Node_t& node, FilePos_t& pos) {
    // Without restrictions `pos` does not move, since the extended information then follows the
    // adjacencies directly.
    return node.HasRestrictions() ? mdb_move_past_restrictions(map, block, pos) : Status_t::Ok;
}

Status_t FindNodeEntrances(const MDB_rte_nod_wa_type& map, const Block_t& block, const Node_t& node,
                           const FilePos_t* extPos, NodeEntrances_t& entrances) {
    // Cleared before any return, so that Ok with a count of 0 means a node without entrances.
    entrances = {};
    if (!map.nod_wa.IsFormat2() || !node.Has(node_flag::gcExtendedInfo)) {
        return Status_t::Ok;
    }
    std::uint8_t x = 0;
    mdb_fbuf_type in{map.nod_wa.nod_file};
    // The place goes straight into the reader, so that the fetch of X starts there.
    UNT_TRY(FindExtendedInfo(map, block, node, extPos, in.fbuf_pos));
    UNT_TRY(mdb_fbuf_fetch(in, x));
    return ReadEntranceCount(map.nod_wa, x, in, entrances);
}

Status_t MDB_rte_get_node_ext_info_frmt2(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId,
                                         const Block_t* block, const Node_t* node,
                                         MDB_rte_node_ext_info_type& info,
                                         const FilePos_t* extPos) {
    // Keeps only the caller's two wishes. Whatever an earlier node left in `info` is gone, so a
    // node without the elevation cannot show that of another.
    info = {.want_elev = info.want_elev, .elev_kind = info.elev_kind};
    if (!map.nod_wa.IsFormat2()) {
        return Status_t::Ok;
    }
    NodeAndBlock_t known(block, node);
    UNT_TRY(known.Complete(map, nodeId));
    if (!known.node->Has(node_flag::gcExtendedInfo)) {
        return Status_t::Ok;
    }
    // Not 0 from here on, as the flag just tested is among them.
    info.ext_flags = known.node->flags;
    FilePos_t pos = 0;
    UNT_TRY(FindExtendedInfo(map, *known.block, *known.node, extPos, pos));
    return ReadExtendedInfo(map.nod_wa, *known.block, pos, info);
}

bool MDB_check_elev_in_map(const MDB_nod_wa_type& nod, std::uint8_t kind) {
    // The limit is tested first, since a kind of 3 or more would test a flag of some other
    // meaning.
    return kind < gcElevationKinds && Bit(nod.nod_flags, graph_flag::gcElevationsAt + kind);
}

bool MDB_check_elev_in_node_block(const Block_t& block, std::uint8_t kind) {
    // The three flags are neighbours, so shifting the first by the kind finds the right one: kind
    // 2 gives 1 << 4, which is `gcElevation2`.
    return kind < gcElevationKinds && (block.blk_flags3 & blk_flag3::gcElevation0 << kind) != 0;
}

Status_t MDB_get_node_elev(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId, std::uint8_t kind,
                           std::int16_t& elevation, const Block_t* block, const Node_t* node,
                           const FilePos_t* extPos) {
    // Spares reading the block and the node when the whole map lacks the kind. `elevation` is left
    // alone whenever the answer is not Ok.
    if (!MDB_check_elev_in_map(map.nod_wa, kind)) {
        return Status_t::NotFound;
    }
    MDB_rte_node_ext_info_type info{.want_elev = true, .elev_kind = kind};
    UNT_TRY(MDB_rte_get_node_ext_info_frmt2(map, nodeId, block, node, info, extPos));
    if (info.elev == gcUnknownElevation) {
        return Status_t::NotFound;
    }
    elevation = info.elev;
    return Status_t::Ok;
}

Status_t mdb_get_node_elev_from_buffer(mdb_fbitbuf_tag_type& reader, std::uint8_t kind,
                                       std::uint8_t x, std::uint8_t y, const Block_t& block,
                                       std::int16_t& elevation) {
    const std::array<bool, gcElevationKinds> isThere = {Bit(x, 5), Bit(x, 6), Bit(y, 0)};
    // The limit guards the access to the array. On NotFound the reader has not moved.
    if (kind >= gcElevationKinds || !isThere[kind]) {
        return Status_t::NotFound;
    }
    std::int32_t offset = 0;
    // Offsets differ in length, so those of the lower kinds must be read to get past them. Each
    // overwrites the one before, and the last one read belongs to `kind`. If X has bits 5 and 6
    // set, kind 1 reads two offsets and keeps the second.
    for (std::uint8_t each = 0; each <= kind; ++each) {
        if (isThere[each]) {
            UNT_TRY(read_node_elevation_offset(reader, offset));
        }
    }
    elevation = static_cast<std::int16_t>(block.elev_base[kind] + offset);
    return Status_t::Ok;
}

}  // namespace unt
