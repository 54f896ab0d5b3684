/*
 * Builds small towns from a few lines of text and checks what the graph functions answer about
 * them: single adjacencies with their segments and stable ids, routing levels, the way straight
 * on, and walks along it. Most tests run once for each of gcGraphForms, so the expected answers
 * may not depend on the form of the graph. Nodes and links are looked up by the names in the text.
 * The fixture gives the search just its configuration; a test that needs a level controller or a
 * file of stable ids sets it up before the call.
 */
#include <memory>

#include "RTE/graph/access.h"
#include "RTE/graph/straight.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/testing.h"
#include "UNT/road/start_info.h"
#include "UNT/tile/features/records.h"

namespace unt::testing {
namespace {

using Adjacency_t = MDB_adj_node_info_type;

class SearchGraph : public ::testing::TestWithParam<const char*> {
protected:
    SearchGraph() { search->cfg = &cfg; }

    // Declared ahead of `search`, which keeps a pointer to it, so that it is destroyed after it.
    MDB_rte_cfg_type cfg;
    const std::unique_ptr<RTE_wa_type> search = std::make_unique<RTE_wa_type>();
};

INSTANTIATE_TEST_SUITE_P(Town, SearchGraph, ::testing::ValuesIn(gcGraphForms));

// The main road runs over A, B and C, and its higher level also has an adjacency that passes over
// B. C lies in a block of its own, and the trail gives B a link that does not lead to C.
const std::string cHighway = R"(
    node A 0,0
    node B 100,0
    node C 400,0 new-block
    node N 100,50
    road 2 name=main class=3 skips A B C
    road 22 name=trail access=0x41 B N)";

TEST_P(SearchGraph, FindsOneAdjacency) {
    const Town_t town(GetParam(), cHighway);
    const std::uint32_t a = town.Node("A"), b = town.Node("B"), c = town.Node("C");
    const std::uint32_t main = town.Link("main");
    Adjacency_t adj;
    // False goes against the order in which the road lists its nodes: from B that leads to A,
    // while A, the first node, has nothing that way.
    ASSERT_EQ(Status_t::Ok, RTE_get_node_adjacency_along_link(town.map, b, main, false, adj));
    EXPECT_EQ(a, adj.node);
    EXPECT_EQ(main, RTE_get_link_id_from_node(&search->link_cache, town.map, b, adj.link_idx));
    // The index found by the call before now stands in for the link's id. It is passed by value,
    // so `adj` can take the result of the same call.
    EXPECT_EQ(Status_t::Ok, RTE_get_node_adjacency(town.map, b, c, adj.link_idx, true, adj));
    // An index beyond the node's links is a Failure, unlike a link that exists but does not lead
    // to the target, which is NotFound.
    EXPECT_EQ(Status_t::Failure, RTE_get_node_adjacency(town.map, b, c, 255, true, adj));
    EXPECT_EQ(Status_t::NotFound, RTE_get_node_adjacency_along_link(town.map, a, main, false, adj));
    EXPECT_EQ(Status_t::NotFound,
              RTE_get_node_adjacency(town.map, b, c, town.Link("trail"), false, adj));

    // This adjacency skips B, so it has two segments in the direction of travel: 300 of its 400
    // units from C to B, which is 75 percent, and the other 100 from B to A.
    ASSERT_EQ(Status_t::Ok,
              rte_get_node_adjacency_ex(search.get(), town.map, c, a, main, false, adj));
    MDB_adjacency_segs_type segs;
    ASSERT_EQ(Status_t::Ok,
              rte_get_segs_for_adjacency(search.get(), town.map, {.node_id = c}, adj, segs));
    ASSERT_EQ(2, segs.count);
    EXPECT_EQ(std::tuple(c, b, 75u, a, 25u),
              std::tuple(segs.segs[0].from, segs.segs[0].to, segs.segs[0].percent, segs.segs[1].to,
                         segs.segs[1].percent));
}

TEST_P(SearchGraph, KeepsTheFirstFiftySegments) {
    std::string nodes, road = "road 2 class=3 skips";
    for (int i = 0; i < 60; ++i) {
        nodes += "node N" + std::to_string(i) + " " + std::to_string(10 * i) + ",0\n";
        road += " N" + std::to_string(i);
    }
    const Town_t town(GetParam(), nodes + road);
    // The filter leaves out the short steps of the lower levels, so the first adjacency is the one
    // that runs over all the nodes.
    const Adjacency_t whole = town.Adjacencies("N0", {.min_level = 3}).at(0);
    MDB_adjacency_segs_type segs;
    ASSERT_EQ(Status_t::Ok, rte_get_segs_for_adjacency(nullptr, town.map,
                                                       {.node_id = town.Node("N0")}, whole, segs));
    // Sixty nodes make 59 steps. The fiftieth goes from N49 to N50, and the rest are dropped
    // without an error.
    EXPECT_EQ(std::pair(50, town.Node("N50")), std::pair(+segs.count, segs.segs.back().to));
}

TEST_P(SearchGraph, ReadsTheNodeOfAnEntryAndItsLevels) {
    const Town_t town(GetParam(), cHighway);
    // The entry's level is worked out with the direction's level controller, which therefore has
    // to be constructed before the fetch.
    rte_routing_level_controller_construct(search->fwd.level_ctl, {0, 0}, {}, {}, false, 1 << 24);
    for (const auto& [name, highest] : {std::pair{"B", 3}, {"N", 0}}) {
        RTE_olist_entry_type entry;
        // An entry names its node by map and id in one number; here the map is 5, and the fetch
        // has to get the node's own id back out of it.
        entry.node_id = NodeId(5, town.Node(name), cfg.node_id_bits);
        EXPECT_TRUE(RTE_is_node_valid(*search, entry.node_id));
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node;
        // Neither call may answer 9, so a level that was left unwritten would show.
        std::uint8_t level = 9;
        ASSERT_EQ(Status_t::Ok,
                  rte_fetch_node_info_and_route_level(*search, search->fwd, town.map, node, block,
                                                      level, entry, true));
        // B and N both lie 100 units east, at 256 to the unit, so one longitude serves for both.
        EXPECT_EQ(std::pair(100 * 256, 0), std::pair(node.posn.lon, +level));
        EXPECT_EQ(Status_t::Ok, RTE_get_node_max_rte_lvl(town.map, nullptr, block, node, level));
        EXPECT_EQ(highest, level);
    }
    // The same 5 on top with all the bits below it set: the index that stands for no node.
    EXPECT_FALSE(RTE_is_node_valid(*search, 0x05FFFFFF));
}

TEST_P(SearchGraph, AsksForStableIdsInTheBlockWhereTheLinkComesFrom) {
    const Town_t town(GetParam(), cHighway);
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type b{.node_id = town.Node("B")}, c{.node_id = town.Node("C")};
    // The block ids are needed before the file can be written, and reading the node fills them in.
    ASSERT_EQ(Status_t::Ok, MDB_get_node_info(town.map, block, b));
    ASSERT_EQ(Status_t::Ok, MDB_get_node_info(town.map, block, c));
    using std::to_string;
    // The ids are stored once, under B's block and from B to C. The query below starts at C, in
    // another block, and must still find them.
    FolderHost_t host(map_writer::MakeFiles("stable S map=1 block=" + to_string(b.blk_id) +
                                            "\nadjacency link=" + to_string(town.Link("main")) +
                                            " from=" + to_string(b.node_id) +
                                            " to=" + to_string(c.node_id) + " 1005 1007"));
    ASSERT_EQ(Status_t::Ok, MDB_g2s_open_wa(host.OpenMapFile("S"), search->g2s_wa));
    search->g2s_params.provide = [](auto&, auto, void*) { return Status_t::NotFound; };

    MDB_adjacency_ssids_type ssids;
    ASSERT_EQ(Status_t::Ok, rte_get_ssids_for_adjacency(*search, town.map, c,
                                                        town.Adjacencies("C")[0], false, ssids));
    EXPECT_EQ(2, ssids.count);
    // The list still holds the two ids from the call before, so a count of 0 shows that it was
    // emptied.
    EXPECT_EQ(Status_t::NotFound, rte_get_ssids_for_adjacency(
                                      *search, town.map, b, town.Adjacencies("B")[1], true, ssids));
    EXPECT_EQ(0, ssids.count);
}

TEST(SearchGraph, TrailsAreForWalkersAndCyclists) {
    const Town_t town("format=2", cHighway + "\nroad 22 access=1 B 100,-50");
    for (const auto& [vehicleType, left] :
         {std::pair{vehicle::gcCar, 3}, {vehicle::gcBicycle, 4}, {vehicle::gcPedestrian, 4}}) {
        // The list is read afresh for each vehicle, because the call changes it in place.
        std::vector<Adjacency_t> adjs = town.Adjacencies("B");
        std::uint8_t count = adjs.size();
        rte_remove_inaccessible_trails(vehicleType, adjs, count);
        EXPECT_EQ(left, count);
        // A is the last of B's four adjacencies. Finding it at index 2 once a car has lost a trail
        // shows that the others move up and keep their order.
        EXPECT_EQ(town.Node("A"), adjs[count - 1].node);
    }
}

// One comes from W, heading east.
TEST_P(SearchGraph, GoesStraightOnUnlessInDoubt) {
    const std::string in = "road 6 W X\n";
    // `straight` is the name of the road expected, or a dash when there must be no answer.
    const struct {
        const char* what;
        std::string roads;
        const char* straight;
    } cases[] = {
        {"a bend of any angle", in + "road 6 name=on X -90,40", "on"},
        {"a fork that is too wide", in + "road 6 X 90,100\nroad 6 X 0,-100", "-"},
        {"a side road", in + "road 6 X 0,100\nroad 6 name=on X 100,30", "on"},
        {"two that are alike", in + "road 6 X 100,10\nroad 6 X 100,-15", "-"},
        {"a ramp is no rival", in + "road 9 X 100,0\nroad 6 name=on X 100,30", "on"},
        {"but from a ramp", "road 8 W X\nroad 9 name=on X 100,0\nroad 6 X 0,100", "on"},
        {"nor is a closed road", in + "road 6 one-way 100,0 X\nroad 6 name=on X 100,30", "on"},
        {"the same link beats a lower road", "road 6 X 100,0\nroad 3 name=on class=2 W X 100,30",
         "on"},
        {"but not its equal", "road 6 class=2 X 100,0\nroad 3 class=2 W X 100,30", "-"},
    };
    // Turns are in 1/256 of a circle from due east. The road to 90,100 turns by about 34, more
    // than the 32 allowed. Those to 100,10 and 100,-15 turn by about 4 and 6, too close to choose
    // between. The one to 100,30 turns by about 12, and the side road at 64 is too far off to
    // rival it.
    for (const auto& c : cases) {
        Town_t town(GetParam(), "node W -100,0\nnode X 0,0\n" + c.roads);
        const std::vector<Adjacency_t> adjs = town.Adjacencies("X");
        const auto back = std::ranges::find(adjs, town.Node("W"), &Adjacency_t::node);
        MDB_ulnk_hdr_type link;
        std::uint8_t index = 0;
        const bool isFound = MDB_find_straight_adj(town, adjs, link, back - adjs.begin(), index);
        EXPECT_EQ(c.straight, town.LinkName(isFound ? adjs[index].link_id : gcNone)) << c.what;
    }
}

TEST_P(SearchGraph, MatchesAHeadingAtTheEdgeOfAMap) {
    Town_t town(GetParam(), R"(node X 0,0
                               road 3 name=out class=2 one-way X 100,0
                               road 3 name=in class=2 one-way 100,100 X
                               road 6 name=low X 100,-30)");
    std::vector<Adjacency_t> adjs = town.Adjacencies("X");
    // Seen from X, `out` heads 64, `in` 32 and `low` about 76. Heading 62 takes `out`, since `low`
    // is of a lower level and no rival. Heading 12 in reverse may use `in`, 20 away, against its
    // one-way direction. Heading 200 has nothing within 32.
    const auto match = [&](std::uint8_t heading, bool reverse) {
        MDB_ulnk_hdr_type link;
        std::uint8_t index = 0;
        const bool isFound = MDB_map_transition_best_match_adj_ex(
            town, adjs, link, 2, heading, link_kind::gcPlain, reverse, index);
        return town.LinkName(isFound ? adjs[index].link_id : gcNone);
    };
    EXPECT_EQ("out", match(62, false));
    EXPECT_EQ("-", match(76, false));  // the lower road fits best, but has a rival
    EXPECT_EQ("in", match(12, true));
    EXPECT_EQ("-", match(200, false));

    Adjacency_t& low = *std::ranges::find(adjs, town.Link("low"), &Adjacency_t::link_id);
    // Without a node, `low` may count with its record's level, now 3. That is above the 2 of
    // `out`, which stops being a rival.
    low.node = gcNone;
    low.flags |= 3 << adj_flag::gcRecordLevelAt;
    EXPECT_EQ("low", match(76, false));
}

// 239 m, 24 m, 239 m, and then a junction without a way straight on.
const std::string cStreet = R"(
    node A 0,0
    node B 100,0
    node C 110,0
    node D 210,0
    road 6 name=first one-way A B
    road 6 B C D
    road 6 210,-50 D 210,50)";

TEST_P(SearchGraph, FollowsTheRoadAhead) {
    Town_t town(GetParam(), cStreet);
    // With 20 m left at B, the 24 m piece is too short to end on and the walk stays on AB. With 25
    // m it is passed, and the last metre leads onto CD. At D both roads turn by 64, so even 100000
    // m end there.
    for (const auto& [metres, stretch] :
         {std::pair{0u, "AB"}, {20u, "AB"}, {25u, "CD"}, {100000u, "CD"}}) {
        RoadAhead_t ahead{town.Link("first"), town.Node("A"), town.Node("B")};
        EXPECT_EQ(Status_t::Ok, FollowRoad(town, metres, ahead));
        EXPECT_EQ(stretch, town.NodeName(ahead.prev_node) + town.NodeName(ahead.node)) << metres;
    }
}

TEST_P(SearchGraph, ProjectsAStartInTheDirectionOfItsHeading) {
    Town_t town(GetParam(), cStreet);
    const auto project = [&](int east, std::uint32_t metres, bool headsEast) {
        // The start lies one unit beside the road, so it has to be snapped first.
        MDB_rte_start_info_type start{.posn = {256, east * 256}, .max_dist = 50, .snap_flag = true};
        start.heading = 64;
        start.use_heading = headsEast;
        MDB_uline_type line;
        RoadAhead_t ahead;
        EXPECT_EQ(Status_t::Ok, MDB_project_dist_along_road(town, metres, start, line,
                                                            shape_mode::gcAllPoints, ahead));
        return town.NodeName(ahead.prev_node) + town.NodeName(ahead.node);
    };
    EXPECT_EQ("AB", project(83, 25, true));  // 40 m before the node
    // Of the 100 m, 40 lead to B and 24 to C, and the remaining 36 end on CD.
    EXPECT_EQ("CD", project(83, 100, true));
    EXPECT_EQ("--", project(160, 100, false));  // either way is open
}

TEST(SearchGraph, ARingWithoutLengthEndsTheWalk) {
    Town_t town("format=2 compact", R"(node A 0,0
                                       node B 9,0
                                       road 6 name=one length=0 A B
                                       road 6 length=0 B 5,5 A)");
    // The test means something only if the lengths really are zero.
    ASSERT_EQ(0u, town.Adjacencies("B")[0].length_m);
    RoadAhead_t ahead{town.Link("one"), town.Node("A"), town.Node("B")};
    EXPECT_EQ(Status_t::Ok, FollowRoad(town, 7, ahead));
    // Each step uses up one metre although the links have no length. Seven steps from B, going
    // back and forth between the two nodes, end at A.
    EXPECT_EQ("A", town.NodeName(ahead.node));
}

}  // namespace
}  // namespace unt::testing
