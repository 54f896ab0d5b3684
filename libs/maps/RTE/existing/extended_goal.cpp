/*
 * Seeds the backward search with a route the caller holds, so that the search starts from a whole
 * line of states without cost. AddRouteAsExtendedGoal() opens and expands a goal entry at one end
 * of the destination's link, walks along that link to the route's last node, and then follows the
 * route's segments back. Each state is looked up by its node, the node before it and the link
 * between them, so SearchZeroCostEntryAdder carries the last node from call to call, and the nodes
 * must come in this order. A relaxed copy of the configuration is in force during the expansions.
 */
#include "RTE/existing/extended_goal.h"

#include <algorithm>
#include <utility>

#include "RTE/lists/open_list.h"
#include "RTE/maps/map_cache.h"
#include "RTE/search/expansion.h"
#include "RTE/search/first_entries.h"

namespace unt::Rte {
namespace {

// In `limit_table`.
constexpr std::size_t gcThroughTrafficLimit = 8;
constexpr std::size_t gcUnusedLimit = 10;

// Lets the search go wherever the route goes, for as long as it lives.
class RelaxedConfig_t {
public:
    // The members are initialised in the order of their declaration, so mRelaxed copies the
    // configuration before std::exchange() points wa.cfg at the copy.
    explicit RelaxedConfig_t(RTE_wa_type& wa)
        : mWa(wa), mRelaxed(*wa.cfg), mStrict(std::exchange(wa.cfg, &mRelaxed)) {
        constexpr std::uint8_t cHighestLevel = 100;
        constexpr std::uint32_t cHighestLimit = 0x7FFFFFFF;
        // Caps values and leaves lower ones alone: a level of 120 becomes 100, and one of 40 stays
        // 40.
        const auto lower = [](auto& values, auto highest) {
            for (auto& value : values) {
                value = std::min(value, highest);
            }
        };
        mRelaxed.avoid_carpool = mRelaxed.forbid_ferries = mRelaxed.toll_paid = false;
        mRelaxed.ped_restrictions = mRelaxed.seasonal_allowed = true;
        mRelaxed.toll_level = std::min(mRelaxed.toll_level, cHighestLevel);
        mRelaxed.narrow_level = std::min(mRelaxed.narrow_level, cHighestLevel);
        lower(mRelaxed.link_type_levels, cHighestLevel);
        lower(mRelaxed.surface_levels, cHighestLevel);
        std::ranges::replace(mRelaxed.road_class_levels, avoidance::gcAvoidStrongly,
                             avoidance::gcTriple);
        lower(mRelaxed.limit_table, cHighestLimit);
        // These two are set after the cap, which would otherwise have the last word on them.
        mRelaxed.limit_table[gcThroughTrafficLimit] = 0;
        mRelaxed.limit_table[gcUnusedLimit] = gcForbidden;
    }
    // wa.cfg points into this very object, and the destructor must put the old pointer back just
    // once.
    RelaxedConfig_t(const RelaxedConfig_t&) = delete;
    RelaxedConfig_t& operator=(const RelaxedConfig_t&) = delete;
    ~RelaxedConfig_t() { mWa.cfg = mStrict; }

private:
    RTE_wa_type& mWa;
    MDB_rte_cfg_type mRelaxed;
    MDB_rte_cfg_type* mStrict;
};

// The node of the destination's link from which the route is reached, or gcNone.
std::uint32_t FirstNodeFor(const MDB_rte_goal_type& goal, std::uint32_t routeNode) {
    if (routeNode == goal.node_a || routeNode == goal.node_b) {
        return routeNode;
    }
    // A route that ends at neither node needs exactly one of the flags. Both or none lead to
    // gcNone, on which the caller gives up.
    switch (goal.goal_flags & (goal_flag::gcTowardsA | goal_flag::gcTowardsB)) {
        case goal_flag::gcTowardsA:
            return goal.node_a;
        case goal_flag::gcTowardsB:
            return goal.node_b;
        default:
            return gcNone;
    }
}

Status_t AddGoalLink(RTE_wa_type& wa, std::uint32_t node,
                     const MDB_rte_node_iter_info_tag_type& route, SearchZeroCostEntryAdder& add) {
    const std::uint32_t link = wa.fwd.target_goal->net_ofs;
    Mdb::LinkWalk_t walk;
    // Goes against the direction of travel, and adds nothing if the route already stands at
    // `node`. A state that isn't found is a failure here, unlike in AddLegs(), because the route
    // would not be joined to the destination.
    while (node != route.node) {
        const MDB_rte_nod_wa_type* map = RTE_get_map(wa, wa.fwd.target_map_index);
        MDB_adj_node_info_type adj;
        UNT_TRY(map != nullptr ? walk.Step(*map, node, link, !route.direction, adj)
                               : Status_t::Failure);
        node = adj.node;
        const Status_t status = add(link, node, map->map_id);
        UNT_TRY(status == Status_t::NotFound ? Status_t::Failure : status);
    }
    return Status_t::Ok;
}

// The part that could not be added is left to the search.
void AddLegs(Mdb::RouteExpansionIterator legs, SearchZeroCostEntryAdder& add) {
    while (legs.StepBackward() == Status_t::Ok) {
        // Segments keep the order of travel even when walked backward, so from_node is the new
        // one. For a route A, B, C followed back from C, B is added first and then A.
        const auto& segment = *legs.GetExpandedSegment();
        if (add(segment.link_id, segment.from_node, segment.from_map_id) != Status_t::Ok) {
            return;
        }
    }
}

}  // namespace

Status_t SearchZeroCostEntryAdder::operator()(std::uint32_t linkId, std::uint32_t node,
                                              std::uint32_t mapId) {
    const std::int16_t mapIndex = RTE_get_map_cache_idx(mWa.map_cache, mapId);
    if (mapIndex == gcNoMapIndex) {
        return Status_t::NotFound;
    }
    const std::uint32_t nodeId = NodeId(mapIndex, node, mWa.cfg->node_id_bits);
    RTE_olist_entry_type* entry =
        RTE_open_list_search(mSearch.open_list, {nodeId, prev_node_id, linkId}, gcSearchExact);
    if (entry == nullptr) {
        return Status_t::NotFound;
    }
    entry->cost = entry->h_cost = 0;
    RTE_open_list_propagate(mSearch.open_list, entry);
    // The expansion takes whatever stands at the root. If an equal entry stayed there, the wrong
    // node would be expanded.
    if (mSearch.open_list.root != entry) {
        return Status_t::Failure;
    }
    UNT_TRY(rte_olist_expand_root(mWa, mSearch));
    prev_node_id = nodeId;
    return Status_t::Ok;
}

Status_t AddRouteAsExtendedGoal(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                const Mdb::RouteNodeIterator& route, MapLookup_t lookup,
                                void* user) {
    const auto last = route.GetNodeInfo();
    const std::uint32_t first = last ? FirstNodeFor(*wa.fwd.target_goal, last->node) : gcNone;
    if (first == gcNone) {
        return Status_t::Failure;
    }
    RTE_olist_entry_type* entry = nullptr;
    UNT_TRY(RTE_init_goal_entry(wa, search, first, entry));
    SearchZeroCostEntryAdder add(wa, search, RTE_olist_add_entry(wa, search, entry)->node_id);

    // Must come before the first expansion, which would otherwise not open the links that the
    // caller's configuration forbids.
    const RelaxedConfig_t relaxed(wa);
    UNT_TRY(rte_olist_expand_root(wa, search));
    UNT_TRY(AddGoalLink(wa, first, *last, add));
    // Without legs the goal entry and the destination's link are still in the search, so this is
    // no failure.
    if (const auto legs = Mdb::RouteExpansionIterator::Create(route, lookup, user)) {
        AddLegs(*legs, add);
    }
    return Status_t::Ok;
}

}  // namespace unt::Rte
