/*
 * Finds out whether a path of neighbouring nodes is forbidden by a restriction at its anchor, and
 * if not, what the dearest one costs. Both path checks bring their input into a PathQuery_t and
 * hand it to JudgePath(), which reads the anchor and walks the restrictions on its links. A
 * restriction first has to match the path by its nodes, then Counts() reads its details and the
 * time, and only then is it priced. The check for groups shares the reading of the node and
 * Counts(), but has its own test of the nodes and no price.
 */
#include "RTE/restrictions/paths.h"

#include <algorithm>
#include <array>

#include "RTE/maps/map_cache.h"
#include "RTE/restrictions/costs.h"
#include "RTE/restrictions/in_force.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

// A node, with its adjacency to a neighbour if it has one.
struct Approach_t {
    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;

    Status_t Read(const MDB_rte_nod_wa_type& map, RTE_wa_type* wa, std::uint32_t node,
                  const MDB_rte_adj_filter_type& filter) {
        return ReadSiteOfRestrictions(map, wa, node, filter, site, adjs, count);
    }
    // The filters used here name one neighbour, so the first entry is the one wanted. Null when
    // the node has no restrictions, as its adjacencies are then not read, or when none passed the
    // filter.
    const MDB_adj_node_info_type* Adjacency() const { return count != 0 ? adjs.data() : nullptr; }
};

const PathNode_t& AnchorOf(const PathQuery_t& query) {
    return query.forward ? query.nodes.front() : query.nodes.back();
}

// In a path of four nodes this is index 1 forward and index 2 backward. It needs at least two
// nodes, or the index falls outside the path.
const PathNode_t& NeighbourOf(const PathQuery_t& query) {
    return query.nodes[query.forward ? 1 : query.nodes.size() - 2];
}

// When this is false, the callers answer Ok with an empty verdict, before they fetch a map.
bool BeginsOnALink(const PathQuery_t& query) {
    return AnchorOf(query).node != gcNone && AnchorOf(query).map_id == NeighbourOf(query).map_id;
}

std::span<const std::uint32_t> NodesOf(const Restriction_t& restriction) {
    return std::span(restriction.restr_nodes).first(restriction.restr_node_cnt);
}

// Node numbers are the map's own, so the same number in another map is a different node. The maps
// are therefore compared too.
bool IsAmong(const PathQuery_t& query, std::size_t index, std::span<const std::uint32_t> nodes) {
    return index < query.nodes.size() && query.nodes[index].map_id == AnchorOf(query).map_id &&
           std::ranges::count(nodes, query.nodes[index].node) != 0;
}

// The whole chain must match, beginning at the anchor. On the path 7, 8, 9 taken forward, the
// chain 7, 8 matches and 8, 9 does not. With the anchor at the back, 8, 9 matches and 7, 8 does
// not. The chain is in the order of travel in both cases, so it is never reversed.
bool LiesOnPath(const Restriction_t& restriction, const PathQuery_t& query) {
    const std::span<const std::uint32_t> chain = NodesOf(restriction);
    if (query.required && !IsAmong(query, *query.required, chain)) {
        return false;
    }
    if (restriction.IsBothWays()) {
        return restriction.Joins(AnchorOf(query).node, NeighbourOf(query).node);
    }
    // first() and last() below must not be asked for more nodes than the path has.
    if (chain.size() < 2 || chain.size() > query.nodes.size()) {
        return false;
    }
    const auto isSame = [&](std::uint32_t node, const PathNode_t& onPath) {
        return onPath == PathNode_t{AnchorOf(query).map_id, node};
    };
    return std::ranges::equal(
        chain, query.forward ? query.nodes.first(chain.size()) : query.nodes.last(chain.size()),
        isSame);
}

// Only the inner nodes of a chain are passed through: of 7, 8, 9 that is 8 alone. A chain of two
// has no inner node, and so has no cost once a node of interest is set. JudgePath() gets here only
// with two nodes or more, so the subtraction can't wrap.
bool PassesNodeOfInterest(const Restriction_t& restriction, const PathQuery_t& query) {
    const std::span<const std::uint32_t> chain = NodesOf(restriction);
    return !query.of_interest ||
           IsAmong(query, *query.of_interest, chain.subspan(1, chain.size() - 2));
}

// Whether a restriction that lies on the way concerns the vehicle, and is in force.
Status_t Counts(const RTE_wa_type* wa, const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                const Approach_t& at, const Restriction_t& restriction,
                const scposn_type& destination, RestrictionDetails_t& details, bool& counts) {
    bool ignored = false;
    counts = false;
    // What the vehicle may ignore is sorted out before the time is looked at, and leaves `counts`
    // false. The time is judged for the anchor's position, with the span around the estimate.
    UNT_TRY(IsRestrictionIgnored(cfg, map, restriction, at.Adjacency(), &destination, details,
                                 ignored));
    return ignored
               ? Status_t::Ok
               : IsRestrictionInForce(wa, cfg, map, restriction, at.site.node.posn, true, counts);
}

Status_t JudgePath(const PathQuery_t& query, const MDB_rte_cfg_type& cfg, RTE_wa_type* wa,
                   const MDB_rte_nod_wa_type& map, PathVerdict_t& verdict) {
    Approach_t at;
    UNT_TRY(at.Read(map, wa, AnchorOf(query).node,
                    {.all_segments = true, .node = NeighbourOf(query).node}));
    const auto judge = [&](const Restriction_t& restriction) {
        // A restriction for both ways must have exactly two nodes. One that has not skips the
        // tests against the path, but fails the check only if it concerns the vehicle and is in
        // force.
        const bool isMalformed = restriction.IsBothWays() && restriction.restr_node_cnt != 2;
        if (!isMalformed && (!LiesOnPath(restriction, query) ||
                             (query.skip_single_links && restriction.restr_node_cnt == 2))) {
            return Status_t::Ok;
        }
        RestrictionDetails_t details;
        bool counts = false;
        UNT_TRY(Counts(wa, cfg, map, at, restriction, query.destination, details, counts));
        if (counts && isMalformed) {
            return Status_t::Failure;
        }
        if (!counts || IsFirmDirectionOfTravel(cfg, restriction)) {
            return Status_t::Ok;
        }
        const std::uint32_t cost =
            get_restriction_time_cost(cfg, query.factor, query.destination, restriction, details,
                                      map, {at.Adjacency(), at.site.node.posn});
        if (cost == gcForbidden) {
            // NotFound stops the walk, and ForEachLinkRestriction() turns it into Ok. The cost
            // then covers only the restrictions visited so far, so `restricted` takes precedence
            // over it. A node of interest has no say in this.
            verdict.restricted = true;
            return Status_t::NotFound;
        }
        if (PassesNodeOfInterest(restriction, query)) {
            // Costs are not added up: restrictions of 60 and 90 seconds give 90.
            verdict.cost = std::max(verdict.cost, cost);
        }
        return Status_t::Ok;
    };
    return ForEachLinkRestriction(map, wa, at.site, MDB_rte_restr_type_mask_all, judge);
}

}  // namespace

Status_t rte_is_path_restricted(RTE_wa_type& wa, std::span<const std::uint32_t> nodeIds,
                                std::size_t first, std::size_t last, bool skipSingleLinks,
                                PathVerdict_t& verdict, std::uint32_t nodeOfInterest) {
    verdict = {};
    std::array<PathNode_t, Restriction_t::cMaxNodes> nodes;
    const auto [low, high] = std::minmax(first, last);
    // The difference counts steps, which are one fewer than the nodes. With room for 32 nodes, 31
    // steps still fit and 32 do not.
    if (low == high || high >= nodeIds.size() || high - low >= nodes.size()) {
        MDB_utl_assert_impl(false);
        return Status_t::Failure;
    }
    // The nodes are stored from the lower index up, whichever end is the anchor. With `first` 5
    // and `last` 2 they are those of indexes 2 to 5, and the anchor is the last of them.
    PathQuery_t query{.nodes = std::span(nodes).first(high - low + 1),
                      .forward = first < last,
                      .skip_single_links = skipSingleLinks,
                      .destination = wa.goal_pos,
                      .factor = &wa.pos_factor};
    for (std::size_t i = 0; i < query.nodes.size(); ++i) {
        // Maps are only told apart here, so their indexes serve as ids.
        const std::uint32_t id = nodeIds[low + i];
        // gcNone is kept as it is instead of being turned into an index, because BeginsOnALink()
        // looks for it.
        nodes[i] = {static_cast<std::uint32_t>(wa.MapOf(id)), id == gcNone ? id : wa.IndexOf(id)};
        if (id == nodeOfInterest && id != gcNone) {
            query.of_interest = i;
        }
    }
    if (!BeginsOnALink(query)) {
        return Status_t::Ok;
    }
    const MDB_rte_nod_wa_type* map = RTE_get_map(wa, wa.MapOf(nodeIds[first]));
    UNT_TRY(map != nullptr ? JudgePath(query, *wa.cfg, &wa, *map, verdict) : Status_t::Failure);
    // JudgePath() works in seconds. The conversion is for the search alone, and is done once, on
    // the highest cost.
    verdict.cost = CostOfDelay(wa, verdict.cost);
    return Status_t::Ok;
}

Status_t RTE_is_generic_path_restricted(const PathQuery_t& query, const MDB_rte_cfg_type& cfg,
                                        RTE_wa_type* wa, MapLookup_t lookup, void* user,
                                        PathVerdict_t& verdict) {
    verdict = {};
    // This comes before BeginsOnALink(), which already reads the anchor's neighbour.
    if (query.nodes.size() < 2 || lookup == nullptr) {
        return Status_t::Failure;
    }
    if (!BeginsOnALink(query)) {
        return Status_t::Ok;
    }
    MDB_rte_nod_wa_type map;
    UNT_TRY(lookup(AnchorOf(query).map_id, map, user));
    return JudgePath(query, cfg, wa, map, verdict);
}

Status_t RTE_is_seg_in_restr_group(RTE_wa_type& wa, std::int16_t mapIndex, std::uint32_t node,
                                   std::uint32_t previous, std::uint32_t link, bool& inGroup) {
    inGroup = false;
    const MDB_rte_nod_wa_type* map = RTE_get_map(wa, mapIndex);
    if (map == nullptr) {
        return Status_t::Failure;
    }
    Approach_t at;
    UNT_TRY(at.Read(*map, &wa, node, {.all_segments = true, .node = previous, .link_id = link}));
    const auto look = [&](const Restriction_t& restriction) {
        // The nodes are compared first, as Counts() has to read the details. A match that is
        // ignored or not in force leaves `inGroup` false, and the walk goes on to the next.
        if (restriction.IsInGroup() && restriction.HoldsFromTo(previous, node, link)) {
            RestrictionDetails_t details;
            UNT_TRY(Counts(&wa, *wa.cfg, *map, at, restriction, wa.goal_pos, details, inGroup));
        }
        return inGroup ? Status_t::NotFound : Status_t::Ok;
    };
    return ForEachLinkRestriction(*map, &wa, at.site, MDB_rte_restr_type_mask_all, look);
}

}  // namespace unt
