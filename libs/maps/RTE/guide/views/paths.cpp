/*
 * Finds the junction view path that fits a route at one of its places. A binary search over
 * bit-packed link records leads from the link by which the route arrives to that link's list of
 * paths. The list is iterated through a LinkPaths_t cursor, and each candidate's moves are
 * replayed through a PathMoves_t reader that steps from node to node in the map itself. Each
 * replayed move is held against the route, and the path that agrees longest wins. Both iterators
 * keep their state in the caller's structure, so the function that starts one has to run before
 * the function that continues it.
 */
#include "RTE/guide/views/paths.h"

#include <bit>

#include "UNT/core/lookup/range_search.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_records.h"

namespace unt {

namespace {

using Path_t = MDB_jcv_path_type;

// Node ids take this width both in a path's header and in a step across a map border.
constexpr unsigned gcNodeBits = 24;

Status_t ReadLinkRecord(const MDB_jcv_wa_type& wa, const MDB_jcv_map_wa_type& map,
                        std::uint32_t index, std::uint32_t& link, std::uint32_t& pathOffset) {
    // Records follow each other without padding, so the position is counted in bits, and in 64 of
    // them to keep the product from overflowing. With links_bit_pos 1000 and records of 37 bits,
    // record 3 begins at bit 1111, which is bit 7 of byte 138.
    const std::uint64_t bit = map.links_bit_pos + std::uint64_t{index} * map.link_record_bits;
    mdb_fbitbuf_tag_type in;
    UNT_TRY(mdb_fbitbuf_init(wa.file, bit / 8, bit % 8, in));
    UNT_TRY(mdb_fbitbuf_fetch(in, link, map.delta_bits));
    link += map.first_link;
    return mdb_fbitbuf_fetch(in, pathOffset, map.path_offset_bits);
}

Status_t ReadPosition(mdb_fbitbuf_tag_type& in, scposn_type& position) {
    constexpr unsigned cBits = 28;
    std::uint32_t lat = 0, lon = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, lat, cBits));
    UNT_TRY(mdb_fbitbuf_fetch(in, lon, cBits));
    // The shift brings the sign of the 28-bit value to bit 31 and leaves the low four bits zero:
    // 0xFFFFFFF becomes 0xFFFFFFF0, which is -16.
    position = {static_cast<std::int32_t>(lat << (32 - cBits)),
                static_cast<std::int32_t>(lon << (32 - cBits))};
    return Status_t::Ok;
}

// Its size stands at `bit`, and counts from the byte in which the area begins.
Status_t ReadArea(const File_t& file, std::uint64_t& bit, Path_t::Area_t& area) {
    mdb_fbitbuf_tag_type in;
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbitbuf_init(file, bit / 8, bit % 8, in));
    UNT_TRY(mdb_fbitbuf_get_var_sz(in, size));
    area.first_bit = mdb_fbitbuf_tell_bit_pos(in);
    // Moves `bit` to the end of the area too, so that the caller can read the next one from there.
    // A first_bit of 83 lies in byte 10, and with a size of 5 the area ends at bit 120. A size of
    // 0 would then end at bit 80, before its own beginning, and the check below refuses it.
    bit = area.end_bit = (area.first_bit / 8 + size) * 8;
    return area.first_bit <= area.end_bit ? Status_t::Ok : Status_t::Failure;
}

Status_t ReadExtras(const File_t& file, std::uint64_t& bit, Path_t& path) {
    std::uint16_t word = 0;
    UNT_TRY(ReadArea(file, bit, path.extras.emplace()));
    UNT_TRY(mdb_fread_number(file, path.extras->first_bit / 8, word));
    // The area handed out begins behind this word. For 0x0305, extra_bits is 5, has_sizes is true
    // and tag_bits is 1.
    path.extras->first_bit += 8 * sizeof word;
    path.extra_bits = Bits(word, 0, 8);
    path.has_sizes = Bit(word, 8);
    path.tag_bits = Bits(word, 9, 2);
    return path.extras->first_bit <= bit ? Status_t::Ok : Status_t::Failure;
}

// Behind a step into another map, a node on the edge is left by a link.
Status_t ArriveAt(PathMoves_t& moves, std::uint32_t nodeId, bool hasCrossed) {
    MDB_rte_node_info_type node{.node_id = nodeId};
    UNT_TRY(MDB_get_node_info(moves.map, moves.block, node));
    // An edge node is left by a crossing, which the next read takes from the stream as a map and a
    // node. No adjacencies are loaded for it, so ReadMove must not run while is_on_edge is set.
    moves.is_on_edge = node.Has(node_flag::gcOnEdge) && !hasCrossed;
    return moves.is_on_edge ? Status_t::Ok
                            : RTE_get_node_adj_list(moves.map, node, moves.block, moves.adjs,
                                                    moves.adj_count, nullptr);
}

Status_t ReadMove(PathMoves_t& moves, PathMove_t& move) {
    std::uint32_t index = 0;
    // The count goes down here and not in the caller, so steps across a border don't use up
    // moves_left.
    if (--moves.moves_left == 0 && moves.ends_with_link) {
        // The low eight bits are the link's index in the node's block and bit 8 is the direction:
        // 0x105 is link 5 with direction true. move.node stays gcNone.
        UNT_TRY(mdb_fbitbuf_fetch(moves.in, index, 9));
        MDB_rte_link_info_frmt2_type link{.blk_id = moves.block.blk_id,
                                          .lnk_ndx = static_cast<std::uint8_t>(index)};
        UNT_TRY(MDB_rte_get_link_info_by_index(moves.map, link, &moves.block, nullptr, true));
        move.link = link.lnk_id;
        move.direction = Bit(index, 8);
        return Status_t::Ok;
    }

    // The index takes just the bits that the number of adjacencies needs: three for five of them,
    // none for a single one. Three bits can also hold 5 to 7, hence the range check. Zero has to
    // be ruled out first, as adj_count - 1U would wrap.
    if (moves.adj_count == 0 ||
        mdb_fbitbuf_fetch(moves.in, index, std::bit_width(moves.adj_count - 1U)) != Status_t::Ok ||
        index >= moves.adj_count) {
        return Status_t::Failure;
    }
    const MDB_adj_node_info_type& adj = moves.adjs[index];
    move = {move.map_id, adj.node, adj.link_id, adj.Direction()};
    return Status_t::Ok;
}

// One more than the moves that the route follows, or 0 when it leaves the path.
Status_t Match(const MDB_jcv_wa_type& wa, const MDB_jcv_map_wa_type& map, const Path_t& path,
               RoutePlace_t place, RoutePlace_t::Node_t node, unsigned& count) {
    PathMoves_t moves;
    PathMove_t move;
    // The junction itself counts as one, so a path without moves, for which the init returns
    // NotFound, still matches with 1. A path of three moves without a border, followed to its end,
    // gives 4.
    count = 1;
    Status_t status = mdb_jcv_path_adj_read_init(wa, map, path, place.open, moves);
    while (status == Status_t::Ok &&
           (status = mdb_jcv_path_adj_read_next(moves, move)) == Status_t::Ok) {
        // For a step into another map move.link is gcNone, which agrees only with a route node
        // that has no leaving link either.
        if (!move.Takes(node.leaving_link, node.leaving_direction)) {
            count = 0;
            return Status_t::Ok;
        }
        std::uint32_t position = place.position;
        RoutePlace_t::Node_t next;
        if ((status = place.advance(position)) == Status_t::NotFound) {
            // The route ends here. The path still fits if this was its last move, and the count
            // then leaves that move out; with moves left over it doesn't fit.
            count = moves.moves_left == 0 ? count : 0;
        } else if (status == Status_t::Ok &&
                   (status = place.read(position, next)) == Status_t::Ok) {
            ++count;
            // `place` is a copy, so the walk doesn't disturb the caller's position. A closing link
            // move has no node and is counted without moving on.
            if (next.node == move.node) {
                node = next;
                place.position = position;
            }
        } else {
            count = 0;
        }
    }

    return status == Status_t::NotFound ? Status_t::Ok : status;
}

}  // namespace

Status_t mdb_jcv_find_info_for_link(const MDB_jcv_wa_type& wa, const MDB_jcv_map_wa_type& map,
                                    std::uint32_t link, LinkPaths_t& paths) {
    using enum mdb_bscf_rslt_type;
    Status_t status = Status_t::Ok;
    std::uint32_t id = 0, offset = 0, flags = 0;
    const auto compare = [&](std::int32_t index) {
        status = ReadLinkRecord(wa, map, index, id, offset);
        // A failed read stops the search, and `status` keeps the reason, so that it isn't mistaken
        // for a missing link. `offset` holds what the latest comparison read.
        return status != Status_t::Ok ? Stop : id == link ? Match : id > link ? After : Before;
    };

    if (std::int32_t first = 0;
        map.link_count == 0 || mdb_binary_search(compare, 0, map.link_count - 1, first) == 0) {
        return status == Status_t::Ok ? Status_t::NotFound : status;
    }
    // Bits 0 and 3 tell of the two groups, and bits 1 and 2 the size of a path's flags.
    const unsigned flagsSize = Bits(wa.jcv_flags, 0, 2) + 1;
    UNT_TRY(mdb_fread_number(wa.file, map.path_base + offset, flags, flagsSize));
    paths = {.file = wa.file,
             .first = map.path_base + offset + flagsSize,
             .flags_size = static_cast<std::uint8_t>(Bits(flags, 1, 2) + 1),
             .first_group = !Bit(flags, 0),
             .last_group = Bit(flags, 3) && wa.with_second_group};
    return paths.first_group <= paths.last_group ? Status_t::Ok : Status_t::NotFound;
}

Status_t mdb_jcv_get_first_path_for_link(LinkPaths_t& paths, Path_t& path) {
    paths.next = paths.first;
    paths.group = paths.first_group;
    return mdb_jcv_get_next_path_for_link(paths, path);
}

// A path:
//
//     its size
//     flags: bit 0: a position follows; 1: the last move is a link's index; 2-6: the moves; 7: the
//         last of its group; 8-12: the width of an image's level; 13: extras follow; 14: special
//     the node, the direction, the position; the areas of moves, images and extras
Status_t mdb_jcv_get_next_path_for_link(LinkPaths_t& paths, Path_t& path) {
    mdb_fbitbuf_tag_type in;
    std::uint32_t size = 0, flags = 0, direction = 0;
    // The path is cleared even when the iteration then ends with NotFound, so a caller has to copy
    // one that it wants to keep.
    path = {};
    UNT_TRY(paths.group > paths.last_group ? Status_t::NotFound
                                           : mdb_fbitbuf_init(paths.file, paths.next, 0, in));
    UNT_TRY(mdb_fbitbuf_get_var_sz(in, size));
    // The size counts from the byte reached after reading it. This gives the start of the next
    // path without depending on how the rest is parsed.
    paths.next = mdb_fbitbuf_tell_bit_pos(in) / 8 + size;
    // With one byte of flags, bits 8 to 14 come out as 0: no level bits, no extras, not special.
    UNT_TRY(mdb_fbitbuf_fetch(in, flags, 8 * paths.flags_size));
    UNT_TRY(mdb_fbitbuf_fetch(in, path.node, gcNodeBits));
    UNT_TRY(mdb_fbitbuf_fetch(in, direction, 1));
    UNT_TRY(Bit(flags, 0) ? ReadPosition(in, path.position.emplace()) : Status_t::Ok);
    path.direction = direction != 0;
    path.ends_with_link = Bit(flags, 1);
    path.move_count = Bits(flags, 2, 5);
    path.is_last = Bit(flags, 7);
    path.level_bits = Bits(flags, 8, 5);
    path.is_special = Bit(flags, 14);
    path.group = paths.group;
    // The last path of a group moves the cursor to the next group, and past last_group the next
    // call returns NotFound.
    paths.group += path.is_last;

    std::uint64_t bit = mdb_fbitbuf_tell_bit_pos(in);
    UNT_TRY(path.move_count > 0 ? ReadArea(paths.file, bit, path.moves) : Status_t::Ok);
    // The images begin on a whole byte. This matters when there are no moves: a header that ends
    // at bit 61 is followed by images at bit 64.
    bit = (bit + 7) / 8 * 8;
    UNT_TRY(ReadArea(paths.file, bit, path.images));
    UNT_TRY(Bit(flags, 13) ? ReadExtras(paths.file, bit, path) : Status_t::Ok);
    return bit / 8 <= paths.next ? Status_t::Ok : Status_t::Failure;
}

Status_t mdb_jcv_path_adj_read_init(const MDB_jcv_wa_type& wa, const MDB_jcv_map_wa_type& map,
                                    const Path_t& path, const MapOpener_t& open,
                                    PathMoves_t& moves) {
    moves.moves_left = path.move_count;
    moves.ends_with_link = path.ends_with_link;
    moves.end_bit = path.moves.end_bit;
    moves.open = open;
    UNT_TRY(path.move_count == 0 ? Status_t::NotFound
                                 : mdb_fbitbuf_init(wa.file, path.moves.first_bit / 8,
                                                    path.moves.first_bit % 8, moves.in));
    UNT_TRY(open(map.map_id, moves.map));
    // The map must be open before this, since the node is looked up in it. A path may itself begin
    // with a crossing, hence false.
    return ArriveAt(moves, path.node, false);
}

Status_t mdb_jcv_path_adj_read_next(PathMoves_t& moves, PathMove_t& move) {
    // A crossing that comes out in the same map is not reported. The loop takes it and goes on to
    // the real move behind it, so it runs at most twice.
    for (bool staysInMap = true; staysInMap;) {
        if (moves.moves_left == 0) {
            return Status_t::NotFound;
        }
        move = {.map_id = moves.map.map_id};
        const bool crosses = moves.is_on_edge;
        if (crosses) {
            UNT_TRY(mdb_fbitbuf_fetch(moves.in, move.map_id, 32));
            UNT_TRY(mdb_fbitbuf_fetch(moves.in, move.node, gcNodeBits));
        } else {
            UNT_TRY(ReadMove(moves, move));
        }
        // A damaged stream could read on into the images, so the position is checked after each
        // read.
        if (mdb_fbitbuf_tell_bit_pos(moves.in) > moves.end_bit) {
            return Status_t::Failure;
        }
        staysInMap = crosses && move.map_id == moves.map.map_id;
        UNT_TRY(crosses && !staysInMap ? moves.open(move.map_id, moves.map) : Status_t::Ok);
        // After the last move there is nothing more to read, and a closing link move has no node
        // to arrive at. A crossing leaves moves_left above 0, so its far side is always loaded.
        UNT_TRY(moves.moves_left > 0 ? ArriveAt(moves, move.node, crosses) : Status_t::Ok);
    }

    return Status_t::Ok;
}

Status_t mdb_jcv_get_path_for_rte_node(MDB_jcv_wa_type& wa, const RoutePlace_t& place,
                                       Path_t& path) {
    MDB_jcv_wa_type copy = wa;
    RoutePlace_t::Node_t node;
    MDB_jcv_map_wa_type map;
    LinkPaths_t paths;
    UNT_TRY(place.read(place.position, node));
    UNT_TRY(find_jcv_map_wa(node.map_id, copy, map, place.files, place.wanted));
    UNT_TRY(mdb_jcv_find_info_for_link(copy, map, node.entering_link, paths));
    Path_t candidate;
    unsigned best = 0;
    Status_t status = mdb_jcv_get_first_path_for_link(paths, candidate);
    for (; status == Status_t::Ok; status = mdb_jcv_get_next_path_for_link(paths, candidate)) {
        unsigned count = 0;
        UNT_TRY(candidate.BeginsAt(node.node, node.entering_direction)
                    ? Match(copy, map, candidate, place, node, count)
                    : Status_t::Ok);
        // Of paths that match equally far, the first one stays.
        if (count > best) {
            best = count;
            path = candidate;
        }
    }

    // NotFound is the normal end of the iteration, and with no match it is also the answer. After
    // another status `path` may already hold a candidate, but `wa` is unchanged.
    if (status != Status_t::NotFound || best == 0) {
        return status;
    }
    wa = copy;
    return Status_t::Ok;
}

}  // namespace unt
