#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <span>

#include "RTE/records/entries.h"
#include "RTE/records/vias.h"
#include "RTE/tuning/tables.h"
#include "UNT/road/graph/adjacency.h"

// Keeps a search on ever higher roads, the farther it gets from its origin.
//
// A connection is a node where a path could go up from the routing level that it came on. Once
// enough of them are known for a level, that level gets a radius, and entries that cost more keep
// to the levels above. A search does not spread evenly, so the count is scaled up by how little of
// the disc around the origin it has seen. A radius file, if there is one, replaces all that.
namespace unt {

struct MDB_rlr_wa_type;

inline constexpr std::size_t gcLearnedLevels = 4;
inline constexpr std::size_t gcSectorCount = 32;
inline constexpr std::size_t gcMaxConnections = 2168;

template <typename Value>
using PerLearnedLevel_t = std::array<Value, gcLearnedLevels>;

namespace Rte {

// How many connections are enough for each level.
struct RoutingLevelConnectionCounts {
    constexpr RoutingLevelConnectionCounts(std::uint32_t level0, std::uint32_t level1,
                                           std::uint32_t level2, std::uint32_t level3)
        : capacities{level0, level1, level2, level3} {
        std::partial_sum(capacities.begin(), capacities.end(), slice_start.begin() + 1);
    }

    PerLearnedLevel_t<std::uint32_t> capacities;
    std::array<std::uint32_t, gcLearnedLevels + 1> slice_start{};  // the sums of those before
};

using RegionConnectionCounts = PerStyle_t<RoutingLevelConnectionCounts>;

}  // namespace Rte

// Each direction of a search has its own. Reaches and radii are costs.
struct rte_routing_level_controller_tag {
    scposn_type origin{};
    std::array<std::uint32_t, gcSectorCount> sector_reach{};  // of the dearest node closed there
    PerLearnedLevel_t<std::uint32_t> conn_count{};
    std::array<std::uint32_t, gcMaxConnections> conn_costs{};  // a rising slice for each level
    PerLearnedLevel_t<std::uint32_t> level_radius = {gcUnlimitedRadius, gcUnlimitedRadius,
                                                     gcUnlimitedRadius, gcUnlimitedRadius};
    const std::uint32_t* capacities = nullptr;
    const std::uint32_t* slice_start = nullptr;
    bool levels_frozen = false;  // it was once asked without `levelsAllowed`
    bool no_levels = false;      // from then on every level is 0
};

void rte_routing_level_controller_construct(rte_routing_level_controller_tag& controller,
                                            const scposn_type& origin, SwitchingStyle_t style,
                                            TuningRegion_t region, bool noLevels,
                                            std::uint64_t memorySize);

// The lowest level on which the entry, whose node lies at `position`, may go on: 0 to 4, with a
// radius file to 5. That file also fills in the entry's `stage_anchor`. The pointers may be null.
Status_t rte_routing_level_controller_get_routing_level_for_node(
    rte_routing_level_controller_tag& controller, const ShapedRoute_t* shaped, MDB_rlr_wa_type* rlr,
    const scposn_type& position, SearchDirection_t direction, RTE_olist_entry_type& entry,
    bool levelsAllowed, std::uint8_t& level);

// For an entry that is about to be closed, with the position and the adjacencies of its node.
void rte_routing_level_controller_notify_of_closing_node(
    rte_routing_level_controller_tag& controller, const RTE_olist_entry_type& entry,
    const scposn_type& position, std::span<const MDB_adj_node_info_type> adjacencies,
    const MDB_rlr_wa_type* rlr);

std::uint32_t routing_level_controller_get_connection_cost(
    const rte_routing_level_controller_tag& controller, unsigned level, std::uint32_t index);

// The radius becomes the largest cost from which on enough connections are still to be expected.
void routing_level_controller_update_search_radius(rte_routing_level_controller_tag& controller,
                                                   unsigned level);

}  // namespace unt
