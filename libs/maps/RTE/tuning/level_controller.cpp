/*
 * Decides the road level at which the search works at a node, rising with the way from the origin
 * or a via. With a radius file, the level follows from the radii of a partition and comes down
 * again near a via. Without one, the controller learns: closing a node records how far each
 * direction has been reached and what connections to higher levels cost. From both it derives a
 * radius for each level, which later lookups compare with the cost. Constructing comes first, as
 * it sets the slices that the costs are kept in.
 */
#include "RTE/tuning/level_controller.h"

#include <algorithm>

#include "RTE/partitions/radius_file.h"
#include "RTE/tuning/heuristic_speed.h"
#include "UNT/core/math/geometry.h"
#include "UNT/road/estimates.h"

namespace unt {
namespace Rte {
namespace {

using CountTable_t = PerRegion_t<RegionConnectionCounts>;
using CountTables_t = Mdb::MemorySizeMap<const CountTable_t*>;

// A row for each region, with its three styles.
constexpr CountTable_t RegionsConnectionCounts3MB = {{
    {{{110, 35, 80, 60}, {110, 100, 80, 60}, {110, 35, 80, 60}}},
    {{{31, 40, 23, 168}, {171, 987, 210, 167}, {488, 494, 31, 462}}},
    {{{90, 59, 31, 59}, {22, 372, 682, 215}, {58, 23, 328, 775}}},
    {{{26, 45, 97, 882}, {26, 957, 898, 15}, {23, 163, 85, 661}}},
}};
constexpr CountTable_t RegionsConnectionCounts8MB = {{
    {{{110, 35, 80, 60}, {110, 100, 80, 60}, {110, 35, 80, 60}}},
    {{{19, 44, 76, 958}, {35, 980, 528, 243}, {42, 150, 546, 275}}},
    {{{117, 32, 47, 61}, {45, 861, 552, 710}, {254, 15, 507, 478}}},
    {{{10, 64, 101, 644}, {17, 946, 925, 55}, {21, 131, 81, 626}}},
}};

// The slices of a row share one array of fixed size, and NoteConnection writes there without a
// test of its own. A table that asks for too much therefore has to fail at compile time.
constexpr bool FitsController(const CountTable_t& table) {
    return std::ranges::all_of(table, [](const RegionConnectionCounts& region) {
        return std::ranges::all_of(region, [](const RoutingLevelConnectionCounts& counts) {
            return counts.slice_start.back() <= gcMaxConnections;
        });
    });
}
static_assert(FitsController(RegionsConnectionCounts3MB) &&
              FitsController(RegionsConnectionCounts8MB));

constexpr CountTables_t::Pair_t RegionsConnectionCountsPairs[] = {
    {3 * gcMebibyte, &RegionsConnectionCounts3MB}, {8 * gcMebibyte, &RegionsConnectionCounts8MB}};
constexpr CountTables_t RegionsConnectionCountsMap(RegionsConnectionCountsPairs);

}  // namespace
}  // namespace Rte

namespace {

using Controller_t = rte_routing_level_controller_tag;

// The top five bits of an angle.
constexpr unsigned gcSectorShift = 27;
static_assert(gcSectorCount == 1 << (32 - gcSectorShift));

// The last third of a level's capacity is too few connections to judge by.
constexpr std::uint32_t gcLeastShareToJudge = 3;

// How much of the disc within that cost the search has explored, in Q31.
std::int32_t CoverageWithin(const Controller_t& controller, std::uint32_t cost) {
    std::uint64_t reached = 0;
    // Each sector adds the part of `cost` that it has reached. With 16 of 32 sectors past it and
    // the others at 0, the result is 16 * 2^26 = 2^30, one half.
    for (const std::uint32_t reach : controller.sector_reach) {
        reached += std::min(reach, cost);
    }
    // A full disc would come to 2^31, too large for the result. This also catches a cost of 0
    // before the division.
    if (reached == std::uint64_t{cost} * gcSectorCount) {
        return gcQ31One;
    }
    constexpr std::uint64_t cOneSector = (std::uint64_t{1} << 31) / gcSectorCount;
    return static_cast<std::int32_t>(reached * cOneSector / cost);
}

void NoteReach(Controller_t& controller, const scposn_type& position, std::uint32_t cost) {
    // Unsigned, so that directions with a negative angle give a valid sector index too.
    const std::uint32_t angle = mdb_fxd_atan2_s32(position.lon - controller.origin.lon,
                                                  position.lat - controller.origin.lat);
    std::uint32_t& reach = controller.sector_reach[angle >> gcSectorShift];
    if (cost <= reach) {
        return;
    }
    reach = cost;
    // A longer reach changes the coverage, on which each level's radius depends, even where the
    // level gains no connection.
    for (unsigned level = 0; level < gcLearnedLevels; ++level) {
        routing_level_controller_update_search_radius(controller, level);
    }
}

// A full level keeps its cheapest.
void NoteConnection(Controller_t& controller, unsigned level, std::uint32_t cost) {
    const std::span slice =
        std::span(controller.conn_costs)
            .subspan(controller.slice_start[level], controller.capacities[level]);
    std::uint32_t& count = controller.conn_count[level];
    // The costs are in ascending order. The place is the slice's end only when the level is full
    // and nothing in it costs more.
    const auto place = std::upper_bound(slice.begin(), slice.begin() + count, cost);
    if (place == slice.end()) {
        return;
    }
    // The count grows first to give the shift room. In a full level the dearest falls out: {5, 7,
    // 9} with 6 becomes {5, 6, 7}.
    count = std::min<std::size_t>(count + 1, slice.size());
    std::shift_right(place, slice.begin() + count, 1);
    *place = cost;
    routing_level_controller_update_search_radius(controller, level);
}

// A step into another map has no link, and so perhaps no level but its record's.
unsigned HighestLevelOf(std::span<const MDB_adj_node_info_type> adjacencies) {
    std::uint8_t highest = 0;
    for (const MDB_adj_node_info_type& adjacency : adjacencies) {
        highest = std::max(highest, adjacency.LinkLevel());
        if (!adjacency.HasLink()) {
            highest = std::max(highest, adjacency.RecordLevel());
        }
    }
    // The cap also protects NoteConnection: a level below this result is below gcLearnedLevels,
    // and so a valid index.
    return std::min<unsigned>(highest, gcLearnedLevels);
}

std::uint8_t LearnedLevel(const Controller_t& controller, std::uint32_t cost) {
    std::uint8_t level = 0;
    // A cost equal to the radius is already past it: with radii of 100 and 300, a cost of 100
    // gives level 1. The climb ends at the first larger radius, whatever the levels above have.
    while (level < gcLearnedLevels && controller.level_radius[level] <= cost) {
        ++level;
    }
    return level;
}

// A path never goes down again on its way out from the origin or a via.
Status_t LevelByFile(MDB_rlr_wa_type& rlr, const scposn_type& position, SearchDirection_t direction,
                     RTE_olist_entry_type& entry, std::uint8_t& level) {
    // The partition is looked up once and then kept in the entry.
    if (entry.stage_anchor == gcNoPartition) {
        entry.stage_anchor = MDB_ntp_get_partition_from_point(rlr.tree, position);
    }
    LevelRadii_t radii;
    UNT_TRY(MDB_rlr_get_radii_for_partition(rlr, entry.stage_anchor, gcSearchVariant, direction,
                                            radii));
    // Starting from the parent's level is what keeps a path from going down. An entry without a
    // parent starts at 0.
    level = entry.parent != nullptr ? entry.parent->entry_flags.route_level : 0;
    while (level < gcRadiusLevels && entry.stage_distance >= radii[level]) {
        ++level;
    }
    return Status_t::Ok;
}

// But it must get down to the roads of the via that it nears.
std::uint8_t LevelNearVia(const Via_t& via, const scposn_type& position,
                          SearchDirection_t direction, std::uint8_t level) {
    // Signed, since the difference is negative inside the via's radius. That counts as 0 metres,
    // and a via of level 2 then brings level 4 down to 1.
    const std::int64_t outside = std::int64_t{MDB_flat_dist(position, via.posn)} - via.radius;
    const std::uint32_t metres = MetresOf(std::max<std::int64_t>(outside, 0));
    const LevelRadii_t& radii = via.Radii(direction);
    // The level above those with a radius goes by the last one.
    while (level > 0 && level >= via.level &&
           metres <= radii[std::min<std::size_t>(level, gcRadiusLevels - 1)]) {
        --level;
    }
    return level;
}

}  // namespace

void rte_routing_level_controller_construct(Controller_t& controller, const scposn_type& origin,
                                            SwitchingStyle_t style, TuningRegion_t region,
                                            bool noLevels, std::uint64_t memorySize) {
    const auto& table = *Rte::RegionsConnectionCountsMap.GetBestValueForMemorySize(memorySize);
    const Rte::RoutingLevelConnectionCounts& counts = EntryFor(EntryFor(table, region), style);
    // Assigning a whole new value drops what an earlier search has learned. The two pointers refer
    // to constant tables, which outlive the controller.
    controller = {.origin = origin,
                  .capacities = counts.capacities.data(),
                  .slice_start = counts.slice_start.data(),
                  .no_levels = noLevels};
}

Status_t rte_routing_level_controller_get_routing_level_for_node(
    Controller_t& controller, const ShapedRoute_t* shaped, MDB_rlr_wa_type* rlr,
    const scposn_type& position, SearchDirection_t direction, RTE_olist_entry_type& entry,
    bool levelsAllowed, std::uint8_t& level) {
    level = 0;
    // Once a call has disallowed levels, the flag stays set. If no_levels is set as well, that
    // call and the later ones give level 0.
    controller.levels_frozen |= !levelsAllowed;
    if (controller.no_levels && controller.levels_frozen) {
        return Status_t::Ok;
    }
    if (rlr == nullptr) {
        level = LearnedLevel(controller, entry.cost);
        return Status_t::Ok;
    }
    UNT_TRY(LevelByFile(*rlr, position, direction, entry, level));
    if (const unsigned stage = entry.stage_byte.shape_stage; shaped && shaped->IsVia(stage)) {
        level = LevelNearVia(shaped->ViaAt(stage), position, direction, level);
    }
    return Status_t::Ok;
}

void rte_routing_level_controller_notify_of_closing_node(
    Controller_t& controller, const RTE_olist_entry_type& entry, const scposn_type& position,
    std::span<const MDB_adj_node_info_type> adjacencies, const MDB_rlr_wa_type* rlr) {
    if (rlr != nullptr) {
        return;
    }
    // The reach goes first: it makes this node's sector cover the node's cost, so that
    // CoverageWithin isn't 0 when NoteConnection leads to a division by it.
    NoteReach(controller, position, entry.cost);
    if (const unsigned level = entry.link_attrs.level; level < HighestLevelOf(adjacencies)) {
        NoteConnection(controller, level, entry.cost);
    }
}

std::uint32_t routing_level_controller_get_connection_cost(const Controller_t& controller,
                                                           unsigned level, std::uint32_t index) {
    // Goes by the capacity, not by the count, so a slot that isn't filled yet passes. Callers keep
    // to the count themselves.
    const bool exists = level < gcLearnedLevels && index < controller.capacities[level];
    MDB_utl_assert_impl(exists);
    return exists ? controller.conn_costs[controller.slice_start[level] + index] : 0;
}

void routing_level_controller_update_search_radius(Controller_t& controller, unsigned level) {
    const std::uint32_t count = controller.conn_count[level];
    const std::uint32_t capacity = controller.capacities[level];
    // This stands when even the cheapest connection fails the test below, or when there are too
    // few to judge by.
    controller.level_radius[level] = gcUnlimitedRadius;
    for (std::uint32_t i = 0; i < count && count - i >= capacity / gcLeastShareToJudge; ++i) {
        const std::uint32_t cost =
            routing_level_controller_get_connection_cost(controller, level, i);
        // Takes the connections from this one up and scales them to a disc explored in full. With
        // a capacity of 60, 40 connections and half the disc explored, index 10 leaves 30, which
        // makes 60 and sets the radius. Index 11 makes 58 and ends the search.
        const std::uint32_t expected = mdb_fxd_div_s32(count - i, CoverageWithin(controller, cost));
        if (expected < capacity) {
            return;
        }
        controller.level_radius[level] = cost;
    }
}

}  // namespace unt
