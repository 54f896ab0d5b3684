/*
 * Tests the three steps of guidance one by one and then together. Codes and merging run on nodes
 * made by hand, whose results are written as short texts to compare. The whole is run on small
 * towns described as text, with a search before it, and finally with buffers that are too small.
 */
#include "RTE/transit/solutions/guidance.h"

#include "RTE/guide/route_maneuvers.h"
#include "RTE/transit/search/testing.h"
#include "RTE/transit/solutions/builders.h"
#include "RTE/transit/solutions/merging.h"
#include "RTE/transit/solutions/testing.h"
#include "RTE/transit/solutions/transit_codes.h"

namespace unt::testing {
namespace {

using enum Status_t;
using Node_t = _MDB_rte_multi_sol_node_type;
using Nodes_t = std::vector<Node_t>;

// Each digit is the maneuver of one node. One goes in by an access with 2 and out with 3, boards
// with 4, gets out with 5 and changes with 6. A trip that starts at a stop without a ride has 8
// there, and 0 is for nodes at which there is nothing to do.
TEST(TransitCodes, TellWhatToDoAtStopsAndAccesses) {
    const Lines_t lines;
    constexpr const char *cDay = "DAY X Y Z", *cNight = "NIGHT X Z", *cBack = "DAY Z Y X";
    const Node_t road{.road_node = 1},
        access{.transit_place = 1, .node_flags = transit_node_flag::gcIsAccess};
    // The place is the same for all stops, as these cases differ only in strand and wait.
    const auto stop = [&](const std::string& strand, std::uint32_t wait = 0) {
        Node_t node = lines.At(1, strand, {}, 0);
        node.leg_wait = wait;
        return node;
    };
    // Staying on the same strand is no change, however long the wait. Another strand of the same
    // line counts as staying too while the wait is under 300 seconds: 299 gives 0 and 300 gives 6.
    // Another line is a change even without a wait.
    const struct {
        const char* what;
        Nodes_t nodes;
        std::string codes;
    } cases[] = {
        {"a ride", {road, access, stop(cDay), stop(""), access, road}, "024530"},
        {"a trip between stops", {stop(cDay), stop("")}, "45"},
        {"out of the station of the start", {stop(""), access, road}, "830"},
        {"the same strand", {stop(cDay), stop(cDay, 600), stop("")}, "405"},
        {"another of the line", {stop(cDay), stop(cBack, 299), stop("")}, "405"},
        {"after a longer wait", {stop(cDay), stop(cBack, 300), stop("")}, "465"},
        {"another line", {stop(cDay), stop(cNight), stop("")}, "465"},
        {"a walk between stops", {stop(cDay), stop(""), stop(cNight), stop("")}, "4545"},
        {"past a stop on foot", {stop(cDay), stop(""), stop(""), stop(cNight), stop("")}, "45045"},
        {"first a walk to another stop", {stop(""), stop(cNight), stop("")}, "845"},
        {"past an access", {road, access, road}, "000"},
    };
    for (const auto& c : cases) {
        Nodes_t nodes = c.nodes;
        EXPECT_EQ(Ok, SetTransitCodes(lines.tables, nodes));
        std::string codes;
        for (const Node_t& node : nodes) {
            // The code holds more than the maneuver, such as the side of an access, so the rest is
            // masked out.
            codes += std::to_string(node.transit_code & transit_code::gcManeuver);
        }
        EXPECT_EQ(c.codes, codes) << c.what;
    }
}

// One walks 134 cm in a second.
struct Merged_t {
    // The solution points into this object's own nodes, so it must not be copied. The totals are
    // summed before merging, which lowers them only by what it spares.
    explicit Merged_t(Nodes_t given) : nodes(std::move(given)) {
        solution.nodes = nodes.data();
        solution.node_count = nodes.size();
        for (const Node_t& node : nodes) {
            solution.total_time += node.leg_time;
            solution.total_walk += node.leg_walk;
        }
        // The config has no arrival time, so the origin is never looked at and may be empty.
        MergePlainNodes(cfg, {}, solution);
    }

    // Each node's id with the direction, seconds and metres of its leg.
    std::string Text() const {
        // A leg along the road's direction shows as > and one against it as <. A star marks an
        // access whose side was flipped, as Walk gives none of them a side.
        std::string text;
        for (const Node_t& node : solution.Nodes()) {
            text += (node.IsRoad() ? " r" + std::to_string(node.road_node)
                                   : " t" + std::to_string(node.transit_place)) +
                    (node.Has(transit_node_flag::gcDirection) ? ">" : "<") +
                    std::to_string(node.leg_time) + "/" + std::to_string(node.leg_walk) +
                    ((node.transit_code & transit_code::gcSide) != 0 ? "*" : "");
        }
        // Cutting off the leading space needs at least one node; on an empty text substr would
        // throw.
        return text.substr(1) + " " + std::to_string(solution.total_time) + "/" +
               std::to_string(solution.total_walk);
    }

    Nodes_t nodes;
    _MDB_rte_multi_config_type cfg;
    _MDB_rte_multi_sol_type solution;
};

Node_t Walk(bool isRoad, std::uint32_t id, std::uint32_t link, bool direction, std::uint32_t metres,
            std::uint8_t maneuver = 0) {
    // Both members have one type, so the choice between them can be assigned to.
    Node_t node;
    (isRoad ? node.road_node : node.transit_place) = id;
    node.leg_link = link;
    node.node_flags = (direction ? transit_node_flag::gcDirection : 0) |
                      (isRoad ? 0 : transit_node_flag::gcIsAccess);
    node.leg_walk = metres;
    // Whole seconds, rounded down; the lengths used here are multiples of 67 metres and come out
    // even, such as 268 metres in 200 seconds.
    node.leg_time = metres * 100 / 134;
    node.maneuver = maneuver;
    node.transit_code = isRoad ? 0 : transit_code::gcSideKnown;
    return node;
}

// Going 134 metres out and 402 back passes the access, so 268 metres remain in the other direction
// and the first access changes sides. With 402 out and 134 back the direction stays, and the
// access one comes to changes sides. Inside a trip only the walk gets shorter and the 400 seconds
// in total stay; at the destination the total time drops to 200 as well.
TEST(TransitMerging, TakesOutNodesAtWhichNothingHappens) {
    const auto road = [](auto... leg) { return Walk(true, leg...); };
    const auto access = [](auto... leg) { return Walk(false, leg...); };
    const struct {
        const char* what;
        Nodes_t nodes;
        std::string merged;
    } cases[] = {
        {"along a road",
         {road(1, 7, true, 134), road(2, 7, true, 268), road(3, 7, true, 67)},
         "r1>300/402 r3>50/67 350/469"},
        {"with a maneuver",
         {road(1, 7, true, 134), road(2, 7, true, 134, 3), road(3, 8, true, 134)},
         "r1>100/134 r2>100/134 r3>100/134 300/402"},
        {"to a corner and back past the access",
         {access(1, 7, true, 134), road(2, 7, false, 402), access(3, 9, true, 0)},
         "t1<200/268* t3>0/0 400/268"},
        {"to a corner and back up to the access",
         {access(1, 7, true, 402), road(2, 7, false, 134), access(3, 9, true, 0)},
         "t1>200/268 t3>0/0* 400/268"},
        {"on to the destination",
         {access(1, 7, true, 134), road(2, 7, true, 134)},
         "t1>200/268 200/268"},
        {"back past the access to the destination",
         {access(1, 7, true, 134), road(2, 7, false, 402)},
         "t1<200/268* 200/268"},
        {"back up to it", {access(1, 7, true, 402), road(2, 7, false, 134)}, "t1>200/268 200/268"},
        {"a single node", {road(1, 7, true, 134)}, "r1>100/134 100/134"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.merged, Merged_t(c.nodes).Text()) << c.what;
    }
}

// The maneuvers on roads, and in stations.
std::string ManeuversOf(const _MDB_rte_multi_sol_type& solution) {
    // A question mark shows a road node without a maneuver, or a stop or access that has one, so
    // either makes the comparison fail.
    std::string text;
    for (const Node_t& node : solution.Nodes()) {
        text += node.IsRoad() ? " r" + std::to_string(node.maneuver)
                              : " t" + std::to_string(node.transit_code & 0xF);
        text += node.IsRoad() == (node.maneuver == Node_t::cNoManeuver) ? "?" : "";
    }
    return text.substr(1);
}

// A--B--C   At B one turns from one street into another, and at D out of that.
//    |
// G--D--F
std::string StreetsAt(int east, const std::string& station, map_writer::Position_t entrance) {
    // The second quarter uses the same streets, moved east by a fixed distance.
    const auto at = [&](int x, int y) {
        return " " + std::to_string(east + x) + "," + std::to_string(y);
    };
    return "road 6 label=FIRST" + at(0, 0) + at(126, 0) + at(252, 0) + "\nroad 6 label=OAK" +
           at(126, 0) + at(126, -126) + "\nroad 6 label=SECOND" + at(0, -126) + at(126, -126) +
           at(252, -126) + "\nstop " + station + at(entrance.east, entrance.north) + "\nentrance " +
           station + at(entrance.east, entrance.north) + "\n";
}

// From AB to DF, over the same streets twice, with a ride between.
TransitTown_t TwoQuarters(map_writer::Position_t firstStation,
                          map_writer::Position_t secondStation) {
    // The start lies halfway between A and B of the first quarter, the destination halfway between
    // D and F of the second. They are far enough apart for the ride to be worth taking.
    constexpr int cFar = 4000;
    return {"tile 1 id=1 format=2 kinds\nlevel 0\nregion\n" + StreetsAt(0, "WEST", firstStation) +
                StreetsAt(cFar, "EAST", secondStation) +
                "transit CITY.MMR\nservice L\nstrand L WEST EAST minutes=7\n",
            {63, 0},
            {cFar + 189, -126}};
}

// A station between D and F is two turns from the start, at B and D, while one halfway down OAK is
// a single turn away. In the second quarter it is the other way round: from a station on AB both
// turns are still ahead. No r0 may show up, as such nodes are merged away.
TEST(TransitGuidance, TellsTheTurnsBetweenStreetsAndStations) {
    const struct {
        const char* what;
        TransitTown_t town;
        std::string maneuvers;
    } cases[] = {
        {"two turns to the station, and two from it", TwoQuarters({189, -126}, {63, 0}),
         "r2 r6 t2 t4 t5 t3 r2 r6"},
        {"one each", TwoQuarters({126, -63}, {126, -63}), "r2 t2 t4 t5 t3 r6"},
        {"all on one street", TwoStations(), "t2 t4 t5 t3"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        TransitTrip_t trip(c.town);
        ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
        EXPECT_EQ(c.maneuvers, ManeuversOf(*trip.request.solutions));
        // A trip planned by its arrival has to tell the same turns in the same order.
        trip.ArriveBy({10, 0, 0});
        ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
        EXPECT_EQ(c.maneuvers, ManeuversOf(*trip.request.solutions));
    }
}

// The solution is built by hand up to the step before guidance, which can then be called with any
// amount of room.
TEST(TransitGuidance, LeavesASolutionAloneWithoutRoomToWork) {
    TransitTrip_t trip(TwoQuarters({189, -126}, {63, 0}));
    ASSERT_EQ(Ok, trip.Find());
    ASSERT_EQ(Ok, rte_multimodal_process_forward_solution(trip.wa, trip.way));
    _MDB_rte_multi_sol_type& solution = *trip.wa.solutions;
    const std::string before = ManeuversOf(solution);
    // With no room the scratch memory fails; with just the fixed parts nothing is left for the
    // node ids, and the last size is one byte short of them.
    constexpr std::size_t cParts = sizeof(RTE_wa_type) + gcManeuverScratchSize;
    for (const std::size_t room :
         {std::size_t{0}, cParts,
          cParts + solution.node_count * sizeof(MDB_rte_node_id_type) - 1}) {
        EXPECT_EQ(Full, RTE_get_multimodal_guidance(trip.wa.map_cache, trip.wa.multimodal_wa,
                                                    solution, trip.request.start_goal,
                                                    trip.request.goal_goal, trip.request.config,
                                                    trip.cfg, trip.wa.free_memory.first(room)));
        // Equal texts show that neither maneuvers nor codes were written and no node was taken
        // out.
        EXPECT_EQ(before, ManeuversOf(solution));
    }
}

}  // namespace
}  // namespace unt::testing
