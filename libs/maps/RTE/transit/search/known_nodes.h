#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "UNT/road/graph/adjacency.h"
#include "UNT/road/graph/records.h"

namespace unt {

// What a way has come to. Without one it is as bad as can be.
struct WayTotals_t {
    std::uint16_t cost = 0xFFFF, elapsed = 0xFFFF, walk_distance = 0xFFFF;
    std::uint8_t transfers = 0xFF;

    bool IsAsGoodAs(const WayTotals_t& other) const {
        return cost <= other.cost && elapsed <= other.elapsed &&
               walk_distance <= other.walk_distance && transfers <= other.transfers;
    }
};

// A road node as it was read, and what one side of the search has done from there.
struct KnownNode_t {
    static constexpr std::size_t cMostRoads = 4;  // nodes with more are read each time

    std::uint32_t key = gcNone;
    std::uint8_t side = 0;
    std::uint8_t road_count = 0;
    std::uint16_t last_cost = 0;  // of the entry that was expanded last
    FilePos_t accesses = 0;       // where the list of them begins; 0: not known
    MDB_rte_node_info_type node;
    std::array<MDB_adj_node_info_type, cMostRoads> roads;

    // The lists have, or had, an entry for each road that is at least as good as this. So they
    // would not take a worse one.
    std::array<WayTotals_t, cMostRoads> followed;
    // As `followed`, for someone who went from here into all stations.
    WayTotals_t entered;
};

// The nodes that a search expanded lately. It expands a node once for each way that leads there,
// and most of these follow each other soon.
struct KnownNodes_t {
    std::span<KnownNode_t> records;

    // The record of the node or, if there is none, the one to use for it. Null without any records.
    KnownNode_t* PlaceFor(std::uint32_t key, std::uint8_t side) const {
        constexpr std::size_t cPlaces = 4;  // for each node
        if (records.size() < cPlaces) {
            return nullptr;
        }
        constexpr std::uint64_t cSpread = 0x9E3779B97F4A7C15;
        const std::size_t first = (key * cSpread >> 32) % (records.size() - cPlaces + 1);
        const auto places = records.subspan(first, cPlaces);
        const auto known = std::ranges::find_if(
            places, [&](const KnownNode_t& each) { return each.key == key && each.side == side; });
        // Costs rise in the course of a search.
        return known != places.end()
                   ? &*known
                   : &*std::ranges::min_element(places, {}, &KnownNode_t::last_cost);
    }
};

}  // namespace unt
