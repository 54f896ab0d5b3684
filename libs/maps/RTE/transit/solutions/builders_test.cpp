/*
 * Checks the nodes, times and totals that both solution functions make of hand-written halves,
 * against a small transit file with a line between two stations. Half() turns short rows into
 * search entries, Trip_t supplies the configuration, map, file and memory, and its Nodes() prints
 * the result as text, so that a whole way can be compared at once. Two tests follow a complete
 * trip, one departing and one arriving by a time; the others look at the wait behind the last ride
 * and at too little memory.
 */
#include "RTE/transit/solutions/builders.h"

#include <gtest/gtest.h>

#include "RTE/transit/search/found_way.h"
#include "RTE/transit/search/records.h"
#include "RTE/transit/solutions/solution.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"
#include "support/transit_towns.h"

namespace unt::testing {
namespace {

using enum Status_t;
using enum TransitPlace_t;
using Entry_t = _rte_multi_entry_type;

// One entry of a half. Seconds and distances count from the start of its side, so they never rise
// from the first row, the meeting place, to the last.
struct Place_t {
    TransitPlace_t kind;
    std::uint32_t id;
    std::uint32_t via;
    std::uint16_t elapsed, walked;
    bool direction = false;
    bool knows_side = false;
};

HalfWay_t Half(const std::vector<Place_t>& places) {
    HalfWay_t half;
    for (const Place_t& place : places) {
        Entry_t entry;
        entry.node_key = place.id;
        entry.via_key = place.via;
        entry.SetKind(place.kind);
        entry.elapsed = place.elapsed;
        entry.walk_distance = place.walked;
        entry.direction = place.direction;
        // A side that is known is also set, so an access marked with it gets both bits, which
        // print as 48.
        entry.access_side_known = entry.access_side = place.knows_side;
        half.push_back(entry);
    }
    return half;
}

// The line takes seven minutes, and leaves at 10:00, 10:10 and so on.
struct Trip_t : _RTE_multimodal_wa_type {
    // The base's pointers lead to members of this same object, so a copy would still refer to the
    // first one's configuration, map and memory.
    explicit Trip_t(std::size_t room = 10000)
        : host(map_writer::MakeFiles(TwoStations().recipe, &ids)), block(room) {
        config = &cfg;
        map.map_id = 1;
        // The entries use bare ids as keys, which leaves the map index in them at 0, so the map
        // has to be found under 0.
        map.cache_idx = 0;
        map_cache.mru_head = &map;
        multimodal_wa.file = host.OpenMapFile("CITY.MMR");
        EXPECT_EQ(Ok, MDB_open_multimodal_wa(multimodal_wa));
        free_memory = block;
    }

    std::uint32_t Strand(const std::string& name) const {
        // An unknown name throws, so a misspelt line can't pass as some other strand.
        return ids.at("CITY.MMR").strands.at(name);
    }

    // A line gives kind and id, link, direction, leg time, wait, walk, transit code and time of
    // day. "access 2 70> 60 0 90 48 0:0" is access 2, left over link 70 in its direction, with 60
    // seconds, no wait, a walk of 90 and a known side.
    std::vector<std::string> Nodes() const {
        std::vector<std::string> lines;
        for (const _MDB_rte_multi_sol_node_type& node : solutions->Nodes()) {
            const auto word = [](std::uint32_t number) { return " " + std::to_string(number); };
            lines.push_back((node.IsRoad()     ? "road" + word(node.road_node)
                             : node.IsAccess() ? "access" + word(node.transit_place)
                                               : "stop" + word(node.transit_place)) +
                            (node.leg_link == gcNone ? " -" : word(node.leg_link)) +
                            (node.Has(transit_node_flag::gcDirection) ? ">" : "<") +
                            word(node.leg_time) + word(node.leg_wait) + word(node.leg_walk) +
                            word(node.transit_code) + word(node.node_time.hours) + ":" +
                            std::to_string(node.node_time.minutes));
        }
        return lines;
    }

    // Has to be declared before `host`: members are initialised in this order, and the files made
    // for `host` fill in the ids.
    map_writer::Ids_t ids;
    FolderHost_t host;
    std::vector<std::byte> block;
    _MDB_rte_multi_config_type cfg;
    MDB_rte_map_nod_info_type map;
};

// From the street to WEST, by train to EAST, and on along the street.
TEST(TransitSolution, LeadsFromTheOriginOn) {
    Trip_t trip;
    trip.cfg.depart_date = {12, 28, 2026};
    trip.cfg.depart_time = {10, 2, 0};
    const std::uint32_t line = trip.Strand("LINE WEST EAST");
    // The first half reads from the bottom up: road 5, access 1, stops 1 and 2, access 2, and road
    // 9, where the second half takes over. Road 9 is in both halves but makes one node.
    const FoundWay_t way{Half({{Road, 9, 70, 1090, 260, true, true},
                               {WayOut, 2, gcNone, 1030, 170},
                               {Stop, 2, line, 890, 150},
                               {Stop, 1, gcNone, 350, 150},
                               {WayIn, 1, 60, 330, 120, true},
                               {Road, 5, 60, 30, 40}}),
                         Half({{Road, 9, 71, 100, 134}, {Road, 8, 72, 40, 54, true}})};
    ASSERT_EQ(Ok, rte_multimodal_process_forward_solution(trip, way));
    // Stop 1 is reached after 350 seconds, at 10:08 when rounded up. The train leaves at 10:10, so
    // the leg of 540 seconds is a wait of 120 and a ride of 420. Access 2 has its side from road
    // 9, the entry before it in the half; access 1 is left without one.
    const std::vector<std::string> nodes{"road 5 60> 300 0 80 0 0:0",
                                         "access 1 -< 20 0 30 0 0:0",
                                         "stop 1 " + std::to_string(line) + "< 540 120 0 0 10:10",
                                         "stop 2 -< 140 0 20 0 0:0",
                                         "access 2 70> 60 0 90 48 0:0",
                                         "road 9 71> 60 0 80 0 0:0",
                                         "road 8 72< 40 0 54 0 10:21"};
    EXPECT_EQ(nodes, trip.Nodes());
    const _MDB_rte_multi_sol_type& solution = *trip.solutions;
    // The total is 1090 + 100 seconds, of which 19 whole minutes count, so 10:02 becomes 10:21.
    // The last node, at 1150 seconds, would round up to 10:22 and is held to the arrival.
    EXPECT_EQ(std::tuple(1190u, 394u, 30u, 40u, (time_type{10, 21, 0})),
              std::tuple(solution.total_time, solution.total_walk, solution.start_time,
                         solution.start_walk, solution.sol_time));
}

TEST(TransitSolution, LeadsUpToTheArrival) {
    Trip_t trip;
    trip.cfg.arrive_date = {12, 28, 2026};
    trip.cfg.arrive_time = {10, 30, 0};
    const std::uint32_t line = trip.Strand("LINE WEST EAST");
    // The timed half now begins at the destination, so it reads from the top down in travelling
    // order. Access 1 gets its side from road 5, while access 2 knows its own.
    const FoundWay_t way{Half({{Road, 5, 60, 1520, 400, false, true},
                               {WayOut, 1, gcNone, 1460, 320},
                               {Stop, 1, line, 1200, 300},
                               {Stop, 2, gcNone, 300, 300},
                               {WayIn, 2, 70, 280, 270, false, true},
                               {Road, 9, 70, 100, 134}}),
                         Half({{Road, 5, 61, 90, 120, true}, {Road, 4, 61, 30, 40}})};
    ASSERT_EQ(Ok, rte_multimodal_process_reverse_solution(trip, way));
    // The ride's leg was 1200 - 300 = 900 seconds, with 300 more behind it, so it leaves 15 + 5
    // minutes before 10:30. Of the 900 seconds the train needs 420. Directions of the timed half
    // come out turned round, and that of road 4 as it was stored.
    const std::vector<std::string> nodes{
        "road 4 61> 60 0 80 0 0:0",    "road 5 60> 60 0 80 0 0:0",
        "access 1 -> 260 0 20 48 0:0", "stop 1 " + std::to_string(line) + "> 420 0 0 0 10:10",
        "stop 2 -> 20 0 30 0 0:0",     "access 2 70> 180 0 136 48 0:0",
        "road 9 70> 100 0 134 0 10:28"};
    EXPECT_EQ(nodes, trip.Nodes());
    const _MDB_rte_multi_sol_type& solution = *trip.solutions;
    // The halves add up to 1520 + 90 = 1610 seconds, less the 480 cut from the last ride.
    EXPECT_EQ(std::tuple(1130u, 520u, (time_type{10, 30, 0})),
              std::tuple(solution.total_time, solution.total_walk, solution.sol_time));
    // The walking half has two entries, and the second node is already the meeting place.
    EXPECT_TRUE(solution.nodes[0].Has(transit_node_flag::gcOriginHalf));
    EXPECT_FALSE(solution.nodes[1].Has(transit_node_flag::gcOriginHalf));
}

// The train takes seven minutes of the fourteen. From EAST one walks on to another stop.
TEST(TransitSolution, DoesNotWaitBehindTheLastRide) {
    Trip_t trip;
    trip.cfg.arrive_date = {12, 28, 2026};
    trip.cfg.arrive_time = {10, 30, 0};
    // Between stops 2 and 3 there is no line, so the search for the last ride has to step back
    // over that leg to the one from stop 1.
    const FoundWay_t way{Half({{Road, 5, 60, 1520, 400},
                               {WayOut, 1, gcNone, 1460, 320},
                               {Stop, 1, trip.Strand("LINE WEST EAST"), 1200, 300},
                               {Stop, 2, gcNone, 360, 300},
                               {Stop, 3, gcNone, 300, 200},
                               {WayIn, 3, 70, 280, 170},
                               {Road, 9, 70, 100, 134}}),
                         Half({{Road, 5, 61, 90, 120}, {Road, 4, 61, 30, 40}})};
    ASSERT_EQ(Ok, rte_multimodal_process_reverse_solution(trip, way));
    // Node 3 is stop 1, behind roads 4 and 5 and access 1. Its leg was 1200 - 360 = 840 seconds.
    EXPECT_EQ(420, trip.solutions->nodes[3].leg_time);
    EXPECT_EQ(1520 + 90 - 420, trip.solutions->total_time);
}

// Two entries in each half share one, which makes the three nodes counted in cNeeded.
TEST(TransitSolution, NeedsRoomForAllItsNodes) {
    const FoundWay_t way{Half({{Road, 9, 70, 100, 134}, {Road, 5, 60, 30, 40}}),
                         Half({{Road, 9, 71, 100, 134}, {Road, 8, 72, 40, 54}})};
    constexpr std::size_t cNeeded =
        sizeof(_MDB_rte_multi_sol_type) + 3 * sizeof(_MDB_rte_multi_sol_node_type);
    // The bare sum of the sizes is expected to be too little, and 64 bytes more to be enough.
    Trip_t fits(cNeeded + 64), misses(cNeeded);
    EXPECT_EQ(Ok, rte_multimodal_process_forward_solution(fits, way));
    EXPECT_EQ(Failure, rte_multimodal_process_forward_solution(misses, way));
    // The count is set only once the nodes are filled, so a failure leaves it at 0.
    EXPECT_EQ(0, misses.solution_count);
}

}  // namespace
}  // namespace unt::testing
