#include <gmock/gmock.h>

#include <deque>

#include "RTE/maps/edge_nodes.h"
#include "RTE/maps/transitions.h"
#include "RTE/records/work_area.h"
#include "RTE/transit/testing.h"
#include "UNT/core/testing.h"
#include "UNT/road/graph/testing.h"
#include "UNT/tile/features/records.h"

namespace unt {
namespace {

using enum Status_t;
using Map_t = MDB_rte_nod_wa_type;

TEST(EdgeNodes, AreFoundByTheirExactPosition) {
    // Sorted by signed longitude, with four further bits of each coordinate.
    Map_t map;
    MDB_nod_wa_type& nod = map.nod_wa;
    nod.nod_file = testing::FileOf(testing::Hex(
        "00  ffffff 050000 070000 00  010000 ffff7f 080000 21  010000 020080 090000 01"));
    std::uint32_t node = 0;
    const auto find = [&](scposn_type position, std::uint8_t level = 0) {
        return RTE_find_edge_node(map, position, node, level);
    };
    EXPECT_EQ(NotFound, find({}));
    nod.nod2_len = nod.edge_nodes_ofs = 1;
    nod.edge_nodes_len = 30;
    EXPECT_EQ(Failure, find({}));
    nod.edge_node_rec_sz = 10;
    for (const auto& [position, id] : {std::pair{scposn_type{0x500, -0x100}, 7U},
                                       {{-0xE0, 0x110}, 8U},
                                       {{0x200, 0x110}, 9U},
                                       {{0x201, 0x110}, gcNone}}) {
        EXPECT_EQ(id != gcNone ? Ok : NotFound, find(position));
        EXPECT_EQ(id, node);
    }
    nod.edge_nodes_hl_ofs = 21;
    nod.edge_nodes_hl_len = 20;
    nod.edge_nodes_hl_lvl = 2;
    EXPECT_EQ(Ok, find({0x500, -0x100}, 1));
    EXPECT_EQ(NotFound, find({0x500, -0x100}, 2));
    EXPECT_EQ(Failure, find({0, 0x7000}, 2));
}

// Three tiles of one series in a row, and one of another that overlaps the end of the last.
constexpr char gcRecipe[] = R"(
    tile 1 id=1 family=7
    level 0
    node W 0,0
    node E 1000,0 edge
    road 2 W E class=2 name=road
    tile 2 id=2 family=7 format=2
    level 0
    node W 1000,0 edge
    node E 2000,0 edge
    road 2 W E class=2
    tile 3 id=3 family=7
    level 0
    node W 2000,0 edge
    node E 3000,0 edge
    road 2 W E class=1
    tile 4 id=4 family=8
    level 0
    node W 2900,10
    node E 4000,10
    road 2 W E class=3 speed=5
    road 6 4000,-100 E
)";

// Files can be made to vanish.
struct Host_t : FolderHost_t {
    using FolderHost_t::FolderHost_t;

    File_t OpenMapFile(const std::string& name) override {
        return isGone ? File_t() : FolderHost_t::OpenMapFile(name);
    }

    bool isGone = false;
};

class MapCache : public ::testing::Test {
protected:
    MapCache() {
        search.cfg = &cfg;
        search.stats = &stats;
        search.pos_factor = PositionFactorAt(0);
        search.map_open_cb = Provide;
        search.map_caching = this;
        search.line_buffer = &line;
        search.fwd.target_goal = &target;
        EXPECT_EQ(Ok, rte_create_list_mem(search.list_mem, memory.data(), memory.size() * 8));
        cache = {.maps = slots,
                 .copy_top = reinterpret_cast<Map_t*>(memory.data() + memory.size()),
                 .map_buffer = buffer,
                 .max_open = 4,
                 .max_maps = 4,
                 .buffer_limit = 4};
    }
    ~MapCache() override { RTE_cleanup_work_area(cache, nullptr); }

    Map_t& Opened(int id) {
        MDB_work_area_type tile;
        EXPECT_EQ(Ok, MDB_open(tile, std::to_string(id), "", host));
        EXPECT_EQ(Ok, MDB_open_rte_nod_work_area(tile, opened.emplace_back(), true, true));
        return opened.back();
    }

    int Add(int id, bool copy = true, Status_t expected = Ok) {
        std::int16_t index = gcNoMapIndex;
        EXPECT_EQ(expected, RTE_add_map(search, Opened(id), &index, copy)) << id;
        return index;
    }

    std::uint32_t Node(int map, const char* name) { return ids[std::to_string(map)].nodes[name]; }

    // Where the map with that index says its eastern node lies; -1 when it can't be had.
    int EastEnd(std::int16_t index) {
        const Map_t* const map = RTE_get_map(search, index);
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = map ? Node(map->map_id, "E") : 0};
        return map && MDB_get_node_info(*map, block, node) == Ok ? node.posn.lon >> 8 : -1;
    }

    int OpenMaps() const {
        return std::ranges::count_if(slots, [](Map_t* map) { return map && map->nod_wa.nod_file; });
    }

    static std::uint8_t Provide(const scposn_type& position, const MDB_rte_map_nod_info_type*,
                                std::span<Map_t> room, std::uint16_t, void* user) {
        MapCache& self = *static_cast<MapCache*>(user);
        ++self.asked;
        std::uint8_t count = 0;
        for (int id = 1; id <= 4 && count < room.size(); ++id) {
            const Map_t& map = self.Opened(id);
            if (map.bounds.Contains(position) && !rte_get_map_cache_info(self.cache, id)) {
                room[count++] = map;
            }
        }
        return count;
    }

    // Eastwards, from the map with that index.
    Status_t Cross(std::int16_t from, int east, std::uint8_t roadLevel = 2,
                   std::uint8_t level = 0) {
        return rte_get_multi_map_adjacency(search, search.fwd, *RTE_get_map(search, from),
                                           {{0, east << 8}, 64, roadLevel, level}, adjs, count,
                                           newIndex);
    }

    map_writer::Ids_t ids;
    Host_t host{map_writer::MakeFiles(gcRecipe, &ids)};
    std::deque<Map_t> opened;
    std::vector<std::uint64_t> memory = std::vector<std::uint64_t>(18 * 200);
    std::array<Map_t*, 4> slots{};
    std::array<Map_t, 4> buffer;
    MDB_uline_type line;
    MDB_rte_goal_type target;
    MDB_rte_cfg_type cfg;
    MDB_rte_stats_type stats;
    RTE_wa_type search;
    RTE_map_cache_type& cache = search.map_cache;

    int asked = 0;
    std::array<MDB_adj_node_info_type, 2> adjs;
    std::uint8_t count = 0;
    std::int16_t newIndex = 0;
};

TEST_F(MapCache, TwoMapsTakeTurnsInOneCopy) {
    cache.max_open = 1;
    cache.max_maps = 2;
    EXPECT_EQ(0, Add(1));
    EXPECT_EQ(1, Add(2));
    for (int turn = 0; turn < 3; ++turn) {
        EXPECT_EQ(1000, EastEnd(0));
        EXPECT_EQ(2000, EastEnd(1));
        EXPECT_EQ(2000, EastEnd(1));
    }
    EXPECT_EQ(std::pair(3U, 6U), std::pair(stats.map_cache_hits, stats.map_cache_opens));

    EXPECT_EQ(0, Add(1));
    EXPECT_EQ(0, Add(1));
    Add(3, true, Failure);
    EXPECT_EQ(std::tuple(2, 1, 1), std::tuple(cache.map_count, cache.copy_count, cache.open_count));
    EXPECT_EQ(nullptr, cache.mru_head->next->next);

    host.isGone = true;
    EXPECT_EQ(-1, EastEnd(1));
    EXPECT_EQ(1000, EastEnd(0));
    host.isGone = false;
    EXPECT_EQ(2000, EastEnd(1));
    EXPECT_EQ(-1, EastEnd(2));
}

TEST_F(MapCache, ClosesTheCopyThatWasUsedLongestAgo) {
    cache.max_open = 3;
    Add(1, false);
    Add(2);
    Add(3);
    EastEnd(1);
    Add(4);
    EXPECT_FALSE(RTE_get_map(search, 2, false)->nod_wa.nod_file);
    EXPECT_EQ(3000, EastEnd(2));
    EXPECT_FALSE(slots[1]->nod_wa.nod_file);
    EXPECT_EQ(3, OpenMaps());

    Map_t copy;
    EXPECT_EQ(NotFound, Rte::GetMapFromRouteWorkAreaById(9, copy, &search));
    EXPECT_EQ(Ok, Rte::GetMapFromRouteWorkAreaById(2, copy, &search));
    EXPECT_TRUE(copy.nod_wa.nod_file);

    MDB_rte_node_id_type nodes[] = {{.map_id = 2}, {.map_id = 3}};
    const MDB_rte_type route{.node_count = 2, .nodes = nodes};
    RTE_cleanup_work_area(cache, &route);
    EXPECT_EQ(2, OpenMaps());
    EXPECT_EQ(2000, EastEnd(1));
    RTE_cleanup_work_area(cache, nullptr);
    EXPECT_EQ(0, OpenMaps());
    EXPECT_EQ(-1, EastEnd(1));
}

TEST_F(MapCache, CopesWithAFullHeapAndWideNodeIds) {
    mdb_blk_heap_wa_type& heap = search.list_mem.heap;
    cfg.node_id_bits = 4;
    Add(1, true, Failure);
    cfg.node_id_bits = 24;

    std::vector<void*> blocks;
    while (void* const block = mdb_blk_heap_alloc(heap)) {
        blocks.push_back(block);
    }
    Add(1, true, Full);
    mdb_blk_heap_free(heap, blocks[0]);
    Add(1, true, Full);
    EXPECT_EQ(1, heap.free_count);

    // Room for one copy, which the second map has to share.
    for (std::size_t i = 1; i <= sizeof(Map_t) / heap.block_size + 1; ++i) {
        mdb_blk_heap_free(heap, blocks[blocks.size() - i]);
    }
    mdb_blk_heap_free(heap, blocks[1]);
    EXPECT_EQ(0, Add(1));
    mdb_blk_heap_free(heap, blocks[2]);
    EXPECT_EQ(1, Add(2));
    EXPECT_EQ(1, cache.copy_count);
    EXPECT_LE(heap.BlockAt(heap.block_count), reinterpret_cast<std::byte*>(cache.copy_top));
    EXPECT_EQ(1000, EastEnd(0));
}

TEST_F(MapCache, ARoadGoesOnAtTheEdgeNodeOfItsSeries) {
    cache.max_open = 1;
    Add(1);
    ASSERT_EQ(Ok, Cross(0, 1000));
    EXPECT_EQ(std::tuple(1, 1, 1), std::tuple(newIndex, count, asked));
    EXPECT_EQ(std::tuple(Node(2, "W"), gcNone, 0U, 2),
              std::tuple(adjs[0].node, adjs[0].link_id, adjs[0].length_m, adjs[0].LinkLevel()));
    EXPECT_FALSE(buffer[0].nod_wa.nod_file);

    ASSERT_EQ(Ok, Cross(1, 1000));
    EXPECT_EQ(std::tuple(0, Node(1, "E"), 1), std::tuple(newIndex, adjs[0].node, asked));

    search.bwd.origin_in_fallback_map = true;
    target.posn = {0, 2500 << 8};
    EXPECT_EQ(NotFound, Cross(1, 2000));
    EXPECT_FALSE(buffer[0].nod_wa.nod_file);
    search.bwd.origin_in_fallback_map = false;
    EXPECT_EQ(NotFound, Cross(1, 2000, 2, 2));
    EXPECT_EQ(Ok, Cross(1, 2000, 2, 1));
    EXPECT_EQ(NotFound, Cross(2, 3000));  // only another series is there

    RTE_list_entry_base_type parent, entry;
    parent.node_id = NodeId(0, Node(1, "W"), 24);
    entry.node_id = NodeId(0, Node(1, "E"), 24);
    entry.link_word.link_id = ids["1"].links["road"];
    EXPECT_EQ(NotFound, rte_get_adjacency_for_entry(search, entry, adjs[0]));
    entry.parent = &parent;
    ASSERT_EQ(Ok, rte_get_adjacency_for_entry(search, entry, adjs[0]));
    EXPECT_NEAR(2389, adjs[0].length_m, 3);
}

TEST_F(MapCache, ARoadIsSnappedIntoAnotherSeriesAFewTimes) {
    MDB_work_area_type tile;
    search.series_wa = &tile;
    Add(3);
    ASSERT_EQ(Ok, Cross(0, 3000, 0));
    EXPECT_EQ(std::tuple(1, 4U, 1), std::tuple(newIndex, slots[1]->map_id, asked));
    ASSERT_GE(count, 1);
    const MDB_adj_node_info_type& onwards = adjs[count - 1];
    EXPECT_EQ(std::tuple(Node(4, "E"), 3, 5, true),
              std::tuple(onwards.node, onwards.LinkLevel(), onwards.SpeedPair().speed_class,
                         onwards.Direction()));
    EXPECT_NEAR(2389, onwards.length_m, 3);
    EXPECT_TRUE(tile.line_fltr.empty());

    EXPECT_EQ(Ok, Cross(0, 3000, 0));
    EXPECT_EQ(Ok, Cross(0, 3000, 0));
    EXPECT_EQ(NotFound, Cross(0, 3000, 0));
    EXPECT_EQ(Ok, Cross(0, 3000, 1));
    EXPECT_EQ(2, cache.map_count);
}

TEST_F(MapCache, OnlyHigherRoadsJumpIntoTheFallbackMap) {
    MDB_work_area_type base;
    ASSERT_EQ(Ok, MDB_open(base, "4", "", host));
    Add(3);
    search.fallback_map_index = Add(4, false);
    search.fallback_map_wa = &base;
    EXPECT_EQ(NotFound, Cross(0, 3000, 1));
    ASSERT_EQ(Ok, Cross(0, 3000, 2));
    EXPECT_EQ(std::pair(Node(4, "E"), 1), std::pair(adjs[count - 1].node, +newIndex));
    cfg.edge_radius = 10;
    EXPECT_EQ(NotFound, Cross(0, 3000, 2));
    cfg.edge_radius = 1000;
    search.fallback_map_closed = true;
    EXPECT_EQ(NotFound, Cross(0, 3000, 2));
}

TEST_F(MapCache, TheTransitSearchRegistersWhatItIsGiven) {
    Add(1);
    const MultimodalMaps_t maps{cache, search.pos_factor, &cfg, Provide, this};
    const EdgeCrossing_t edge{{0, 1000 << 8}, 64};
    Map_t* found = nullptr;
    EXPECT_EQ(Full, rte_get_edge_adjacency(maps, *slots[0], edge, {}, count, found));
    ASSERT_EQ(Ok, rte_get_edge_adjacency(maps, *slots[0], edge, adjs, count, found));
    EXPECT_EQ(std::tuple(2U, Node(2, "W"), 1),
              std::tuple(found->map_id, adjs[0].node, cache.map_count));
    EXPECT_TRUE(found->nod_wa.nod_file);

    ASSERT_EQ(Ok, rte_get_matching_map(maps, 3, {0, 2000 << 8}, found));
    EXPECT_EQ(&buffer[1], found);
    EXPECT_TRUE(found->nod_wa.nod_file && !buffer[0].nod_wa.nod_file);
    EXPECT_EQ(NotFound, rte_get_matching_map(maps, 4, {0, 2000 << 8}, found));
    ASSERT_EQ(Ok, rte_get_matching_map(maps, 1, {}, found));
    EXPECT_EQ(slots[0], found);
}

TEST_F(MapCache, TheTransitSearchSnapsIntoAnotherSeries) {
    Add(3);
    MultimodalMaps_t maps{cache, search.pos_factor, &cfg, Provide, this};
    const EdgeCrossing_t edge{{0, 3000 << 8}, 64};
    Map_t* found = nullptr;
    EXPECT_EQ(NotFound, rte_get_edge_adjacency(maps, *slots[0], edge, adjs, count, found));

    MDB_work_area_type tile;
    maps.series_wa = &tile;
    maps.line = &line;
    ASSERT_EQ(Ok, rte_get_edge_adjacency(maps, *slots[0], edge, adjs, count, found));
    EXPECT_EQ(std::tuple(4U, 1, Node(4, "E")), std::tuple(found->map_id, +count, adjs[0].node));
    EXPECT_TRUE(found->nod_wa.nod_file);
}

TEST_F(MapCache, TheMapsOfATransitFileCountAsOneSeries) {
    Add(1);
    slots[0]->family_id = 9;
    MultimodalMaps_t maps{cache, search.pos_factor, &cfg, Provide, this};
    const EdgeCrossing_t edge{{0, 1000 << 8}, 64};
    Map_t* found = nullptr;
    EXPECT_EQ(NotFound, rte_get_edge_adjacency(maps, *slots[0], edge, adjs, count, found));

    testing::TransitFile_t file;
    file.Table(testing::Maps, testing::StoredMap(2, 0, 0, 0, 0), testing::Stored(20, 2));
    const _MDB_multi_nod_wa_type network = file.Opened();
    maps.network = &network;
    ASSERT_EQ(Ok, rte_get_edge_adjacency(maps, *slots[0], edge, adjs, count, found));
    EXPECT_EQ(std::pair(2U, Node(2, "W")), std::pair(found->map_id, adjs[0].node));
}

}  // namespace
}  // namespace unt
