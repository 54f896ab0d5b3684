#pragma once

#include <cstdint>

#include "UNT/road/graph/adjacencies.h"

// What the readers of the two formats' adjacency lists share.
namespace unt {

// Places in a list are counted in a byte. One that goes on has lost its end.
inline constexpr unsigned gcLongestAdjacencyList = 255;

// A request for a node's list; see MDB_rte_get_node_adj_list().
struct MDB_rte_adj_wa_type {
    const MDB_rte_nod_wa_type& map;
    MDB_rte_adj_link_cache_type* cache;
    const MDB_rte_cfg_type* cfg;
    const MDB_rte_node_info_type& node;
    const MDB_rte_node_block_type& block;
    const MDB_rte_adj_filter_type& filter;
    Adjacencies_t adjs;
    std::uint8_t& count;

    // The record that was stored last, if it runs along that link in that direction.
    MDB_adj_node_info_type* LastIfAlong(std::uint32_t link, bool direction) const {
        MDB_adj_node_info_type* last = count > 0 ? &adjs[count - 1] : nullptr;
        return last && last->link_id == link && last->Direction() == direction ? last : nullptr;
    }

    Status_t Store(const MDB_adj_node_info_type& adj) const {
        if (count >= adjs.size()) {
            return Status_t::Full;
        }
        adjs[count++] = adj;
        return Status_t::Ok;
    }
};

// Lists the adjacencies that are asked for, and leaves the place behind the list in `end`.
Status_t mdb_rte_get_node_adj_list_frmt1(const MDB_rte_adj_wa_type& request, FilePos_t& end);
Status_t MDB_rte_get_node_adj_list_frmt2(const MDB_rte_adj_wa_type& request, FilePos_t& end);

// Reads the record of a link of `block`, and gives the adjacency all that it says. The adjacency
// has its direction already.
Status_t DescribeLink(const MDB_rte_adj_wa_type& request, const MDB_rte_node_block_type& block,
                      std::uint8_t linkIndex, MDB_adj_node_info_type& adj);

constexpr void SetLength(MDB_adj_node_info_type& adj, std::uint32_t semicircles) {
    constexpr std::uint64_t cMetresRoundTheEarth = 40076594;
    adj.length_units = semicircles;
    adj.length_m = static_cast<std::uint32_t>(((semicircles * cMetresRoundTheEarth >> 31) + 1) / 2);
}

// How a stretch bends: the heading of the straight line to its end, and that line's share of its
// length in 1/256.
struct Curve_t {
    static constexpr std::uint8_t cStraight = 255;

    std::uint8_t heading = 0;
    std::uint8_t ratio = cStraight;
};

// A slight curve is one byte, with three bits of the ratio above five of the heading. A strong one
// has five bits of the ratio, and the heading in a byte of its own. `nextByte` answers a status.
Status_t ReadCurve(const auto& nextByte, Curve_t& curve) {
    std::uint8_t byte = 0;
    UNT_TRY(nextByte(byte));
    if (const std::uint8_t ratio = Bits(byte, 5, 3); ratio != 0) {
        curve.heading = static_cast<std::uint8_t>(byte << 3);
        curve.ratio = static_cast<std::uint8_t>(0x80 | ratio << 4);
        return Status_t::Ok;
    }
    curve.ratio = static_cast<std::uint8_t>(byte << 3);
    return nextByte(curve.heading);
}

// A map may add data to every entry of a list, which nobody reads: none, one byte, two, or a count
// and one byte more than that.
Status_t read_opt_adj_data(const MDB_nod_wa_type& nod, const auto& nextByte) {
    constexpr unsigned cCounted = 3;

    unsigned size =
        Bits(nod.nod_flags, graph_flag::gcOptionalDataAt, graph_flag::gcOptionalDataBits);
    std::uint8_t byte = 0;
    if (size == cCounted) {
        UNT_TRY(nextByte(byte));
        size = Bits(byte, 0, 4) + 1;
    }
    for (; size > 0; --size) {
        UNT_TRY(nextByte(byte));
    }
    return Status_t::Ok;
}

}  // namespace unt
