/*
 * Builds small maps from a recipe, opens them, and runs single route attempts between goals that
 * are given by node names. The constructor records which name belongs to which map id and node id;
 * goals are made by looking names up, and a found route is turned back into names through that
 * record. An attempt holds pointers to the configuration, statistics, goals and buffer of the
 * object that made it, so that object must outlive it. There is one buffer, one status and one
 * route pointer, so read a result before preparing the next attempt.
 */
#pragma once

#include <gtest/gtest.h>

#include <list>
#include <string>
#include <vector>

#include "RTE/assembly/find_route.h"
#include "RTE/maps/map_cache.h"
#include "UNT/road/graph/testing.h"

// For tests only: single attempts over made tiles, between goals that are placed by hand.
namespace unt::testing {

// Only what links cost, and no short cuts in the search.
inline MDB_rte_cfg_type ExactConfig(CostType_t type = CostType_t::Time) {
    MDB_rte_cfg_type cfg;
    cfg.cost_type = type;
    cfg.road_class_levels = {};
    cfg.class_change_cost = cfg.turn_factor = cfg.walk_limit = cfg.hierarchy_level = 0;
    cfg.use_levels = cfg.detour_enabled = false;
    cfg.heur_speed = cfg.max_solutions = 255;
    cfg.search_quota = 65535;
    return cfg;
}

// The tiles are named by their ids. A node that lies in several has the same name in each.
class Country_t {
public:
    explicit Country_t(const std::string& recipe)
        : mFiles(map_writer::MakeFiles(recipe, &mIds)), mHost(mFiles, 4096) {
        for (const auto& [name, ids] : mIds) {
            MDB_work_area_type tile;
            EXPECT_EQ(Status_t::Ok, MDB_open(tile, name, "", mHost));
            // The work area is opened in its place in the list, because goals and attempts later
            // hold its address.
            EXPECT_EQ(Status_t::Ok, MDB_open_rte_nod_work_area(tile, mMaps.emplace_back(), true));
            for (const auto& [node, id] : ids.nodes) {
                mNames[{tile.map_id, id}] = node;
            }
        }
    }

    // Right at the node, and on none of its links.
    RouteEnd_t At(const std::string& node) {
        // When the node lies in several tiles, the first opened one that has it is taken.
        const auto [map, id] = Find(node);
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type info{.node_id = id};
        EXPECT_EQ(Status_t::Ok, MDB_get_node_info(*map, block, info));
        return {map, &mGoals.emplace_back(MDB_rte_goal_type{.posn = info.posn,
                                                            .node_a = id,
                                                            .goal_flags = goal_flag::gcTowardsA,
                                                            .map_id = map->map_id,
                                                            .access_ok = true})};
    }

    // So many metres from `a` on the two-way link that runs from there to `b`.
    RouteEnd_t Between(const std::string& a, const std::string& b, std::uint32_t metres) {
        // Begins as a goal at `a` and then gets the other end as well. Both names must be found in
        // the same tile, since the id of `b` is searched for among the neighbours that `a` has
        // there. The position stays that of `a`; only the two distances tell where on the link the
        // goal lies.
        const RouteEnd_t end = At(a);
        MDB_rte_goal_type& goal = *end.goal;
        goal.node_b = Find(b).second;
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
        std::uint8_t count = 0;
        EXPECT_EQ(Status_t::Ok, MDB_get_node_adj_list(*end.map, goal.node_a, adjs, count));
        // The result is used unchecked, so the link must exist. Of several links to `b`, the first
        // in the list counts.
        const auto& link = *std::ranges::find(adjs, goal.node_b, &MDB_adj_node_info_type::node);
        goal.net_ofs = link.link_id;
        goal.dist_a = metres * gcSemicirclesPerMetre;
        // The remainder of the link, so `metres` must not exceed its length.
        goal.dist_b = link.length_units - goal.dist_a;
        goal.goal_flags |= goal_flag::gcTowardsB;
        goal.SetSpeedAt(goal_flag::gcSpeedTowardsAAt, link.SpeedPair());
        goal.SetSpeedAt(goal_flag::gcSpeedTowardsBAt, link.SpeedPair());
        return end;
    }

    // The configuration is passed by address, so changes to `cfg` count until the attempt is run.
    // Filling the buffer with a value other than zero keeps a search from finding cleared memory
    // there.
    RouteAttempt_t Attempt(RouteEnd_t from, RouteEnd_t to, std::size_t size = 2 << 20) {
        mBuffer.assign(size, std::byte{0xA5});
        stats = {};
        return {.start = from,
                .destination = to,
                .buffer = mBuffer,
                .cfg = &cfg,
                .stats = &stats,
                .services = {.map_open_cb = Provide, .map_caching = this}};
    }

    // The names of the route's nodes; none when `status` is not Ok.
    std::vector<std::string> Route(const RouteAttempt_t& attempt) {
        std::vector<std::string> names;
        status = mdb_find_route(attempt, route);
        for (std::uint32_t i = 0; status == Status_t::Ok && i < route->node_count; ++i) {
            const std::string& name = mNames.at({route->nodes[i].map_id, +route->nodes[i].node_id});
            // Crossing into another tile repeats the node under that tile's ids. A, B in one tile
            // and then B, C in the next give A, B, C.
            if (names.empty() || names.back() != name) {
                names.push_back(name);
            }
        }
        return names;
    }

    // For names of one letter.
    std::string Way(const RouteAttempt_t& attempt) {
        std::string way;
        for (const std::string& name : Route(attempt)) {
            way += name;
        }
        return way;
    }
    std::string Way(const std::string& from, const std::string& to) {
        return Way(Attempt(At(from), At(to)));
    }

    MDB_rte_cfg_type cfg = ExactConfig();
    MDB_rte_stats_type stats;
    Status_t status = Status_t::Ok;
    MDB_rte_type* route = nullptr;

private:
    // The name must occur in some tile, as the result is used without a check.
    std::pair<MDB_rte_nod_wa_type*, std::uint32_t> Find(const std::string& node) {
        const auto map = std::ranges::find_if(
            mMaps, [&](const auto& each) { return mIds.at(each.map_name).nodes.contains(node); });
        return {&*map, mIds.at(map->map_name).nodes.at(node)};
    }

    // Stands in for the caller's map service: `user` is the object that Attempt passed as
    // `map_caching`. It fills `room` with opened tiles around the position and returns how many it
    // put there.
    static std::uint8_t Provide(const scposn_type& position, const MDB_rte_map_nod_info_type* known,
                                std::span<MDB_rte_nod_wa_type> room, std::uint16_t, void* user) {
        RTE_map_cache_type cache;
        // Wrapping the chain of known maps in a local cache lets the search's own lookup by id
        // work on it.
        cache.mru_head = const_cast<MDB_rte_map_nod_info_type*>(known);
        std::uint8_t count = 0;
        for (const MDB_rte_nod_wa_type& map : static_cast<Country_t*>(user)->mMaps) {
            // Tiles that are already known are left out, and once `room` is full the rest are
            // passed over.
            if (count < room.size() && map.bounds.Contains(position) &&
                rte_get_map_cache_info(cache, map.map_id) == nullptr) {
                room[count++] = map;
            }
        }
        return count;
    }

    // Must stay ahead of `mFiles`, whose initialiser fills it, and `mFiles` ahead of `mHost`,
    // which is built from it.
    map_writer::Ids_t mIds;
    map_writer::Files_t mFiles;
    FolderHost_t mHost;
    // Lists, because pointers to the elements are handed out and must stay good while more are
    // added.
    std::list<MDB_rte_nod_wa_type> mMaps;
    std::list<MDB_rte_goal_type> mGoals;
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::string> mNames;
    std::vector<std::byte> mBuffer;
};

}  // namespace unt::testing
