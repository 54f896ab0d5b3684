/*
 * Sets up a work area around one small town map, so that tests can call search code without
 * running a search. The constructor ties the work area to the object's own members; the helpers
 * then turn letters into node ids, adjacencies, node sites and chains of entries.
 */
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "RTE/graph/access.h"
#include "RTE/maps/map_cache.h"
#include "RTE/restrictions/node_site.h"
#include "RTE/travel/speeds.h"
#include "UNT/road/graph/testing.h"

// For tests only: a search in a town whose nodes have one letter each, with entries made by hand.
namespace unt::testing {

// `wa` points to members of the same object, so a copy's work area would still use the first
// one's.
struct SearchedTown_t : Town_t {
    explicit SearchedTown_t(const std::string& roads, const MDB_rte_cfg_type& config = {},
                            const std::string& tileOptions = "format=2")
        : Town_t(tileOptions, roads), cfg(config) {
        wa.cfg = &cfg;
        wa.pos_factor = PositionFactorAt(0);
        wa.shapes_wa = &shapes;
        rte_fill_speed_tables(wa);
        EXPECT_EQ(Status_t::Ok, rte_create_list_mem(wa.list_mem, memory.data(), memory.size() * 8));
        wa.map_cache = {.maps = slots, .map_buffer = {}, .max_open = 1, .max_maps = 1};
        EXPECT_EQ(Status_t::Ok, RTE_add_map(wa, map, nullptr, false));
    }
    ~SearchedTown_t() { RTE_cleanup_work_area(wa.map_cache, nullptr); }

    using Town_t::Node;
    std::uint32_t Node(char name) const { return Node(std::string{name}); }

    MDB_adj_node_info_type Adjacency(char from, char to) const {
        const auto found = Adjacencies(std::string{from}, {.all_segments = true, .node = Node(to)});
        EXPECT_EQ(1U, found.size()) << from << to;
        // EXPECT_EQ goes on after a failure, so at() is needed to throw when nothing was found.
        return found.at(0);
    }

    NodeSite_t Site(char name) {
        NodeSite_t site;
        std::uint8_t count = 0;
        EXPECT_EQ(Status_t::Ok, ReadNodeSite(map, &wa, Node(name), {}, site, wa.adjs, count));
        return site;
    }

    // The last of the entries for those nodes, of which the first is the origin.
    RTE_olist_entry_type& Path(const std::string& nodes) {
        // For "ab", b gets a as its parent and the link from a to b, while a has neither. The
        // string must not be empty, as back() needs an entry.
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            RTE_olist_entry_type* const parent = i != 0 ? &entries.back() : nullptr;
            RTE_olist_entry_type& entry = entries.emplace_back();
            entry.node_id = Node(nodes[i]);
            entry.parent = parent;
            entry.link_word.link_id = parent ? Adjacency(nodes[i - 1], nodes[i]).link_id : gcNoId24;
        }
        return entries.back();
    }

    MDB_rte_cfg_type cfg;
    RTE_wa_type wa;
    MDB_work_area_type shapes;
    std::vector<std::uint64_t> memory = std::vector<std::uint64_t>(1024);
    std::array<MDB_rte_nod_wa_type*, 1> slots{};
    // A deque leaves its elements in place when it grows at the end, so parent pointers and
    // returned references stay valid.
    std::deque<RTE_olist_entry_type> entries;
};

}  // namespace unt::testing
