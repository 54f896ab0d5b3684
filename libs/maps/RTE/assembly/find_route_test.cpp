#include "RTE/assembly/find_route.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "RTE/assembly/testing.h"
#include "RTE/search/explain.h"

namespace unt {
namespace {

using enum Status_t;
using testing::Country_t;

//   A--B--C    Fast: AB, BC, CF and FI. Middling: AD and DG. The others are slow.
//   |  |  |
//   D--E--F
//   |  |  |
//   G--H--I
std::string Town(std::map<std::string, std::string> options = {}, const std::string& more = "") {
    std::string recipe = "tile 1 id=1 format=2\nlevel 0\nregion\n";
    for (int i = 0; i < 9; ++i) {
        recipe += std::string("node ") + char('A' + i) + " " + std::to_string(i % 3 * 377) + "," +
                  std::to_string(i / 3 * -293) + "\n";
    }
    for (const std::string road :
         {"AB6", "BC6", "CF6", "IF6", "AD3", "DG3", "DE2", "EF2", "GH2", "IH2", "BE2", "EH2"}) {
        const bool isAcross = std::abs(road[0] - road[1]) == 1;
        recipe += std::string("road 6 ") + road[0] + " " + road[1] + " speed=" + road[2] +
                  (isAcross ? " length=1001 " : " length=800 ") + options[road.substr(0, 2)] + "\n";
    }
    return recipe + more;
}

TEST(FindRoute, TakesTheFastestOrTheShortestWay) {
    Country_t town(Town());
    town.cfg.list_flag_b = true;
    EXPECT_EQ("ABCFI", town.Way("A", "I"));
    EXPECT_EQ(120U, town.stats.solution_cost);
    EXPECT_EQ(3602U, town.route->total_distance);

    town.cfg.cost_type = CostType_t::Distance;
    EXPECT_EQ(5U, town.Way("A", "I").size());
    EXPECT_EQ(3602U, town.stats.solution_cost);

    Country_t closed(Town({{"IF", "one-way"}, {"IH", "one-way"}}));
    EXPECT_EQ("", closed.Way("A", "I"));
    EXPECT_EQ(NotFound, closed.status);
    closed.cfg.vehicle_type = vehicle::gcPedestrian;
    EXPECT_EQ(5U, closed.Way("A", "I").size());
}

// With batches of every size the two directions meet at each node of the chain in turn.
TEST(FindRoute, KeepsToABanWhereverTheDirectionsMeet) {
    for (const char* ban : {"rule 5 B C F", "rule 5 A B C F", "rule 5 A B C F I"}) {
        Country_t town(Town({}, ban));
        for (town.cfg.batch_count = 1; town.cfg.batch_count < 12; ++town.cfg.batch_count) {
            EXPECT_EQ("ABEFI", town.Way("A", "I")) << ban << ", " << +town.cfg.batch_count;
            EXPECT_EQ("IFCBA", town.Way("I", "A"));
        }
    }
}

TEST(FindRoute, LeavesAndReachesClosedRoadsButDoesNotPassThroughThem) {
    Country_t town(Town({{"AB", "access=1"}, {"AD", "access=1"}, {"CF", "access=1"}}));
    const RouteEnd_t inside = town.At("A");
    inside.goal->access_ok = false;
    EXPECT_EQ("ABEFI", town.Way(town.Attempt(inside, town.At("I"))));
    EXPECT_EQ("IFEBA", town.Way(town.Attempt(town.At("I"), inside)));
    EXPECT_EQ("BEF", town.Way("B", "F"));
}

TEST(FindRoute, JoinsNearGoalsWithoutASearch) {
    Country_t town(Town());
    EXPECT_EQ("", town.Way(town.Attempt(town.Between("A", "B", 700), town.Between("A", "B", 100))));
    ASSERT_EQ(Ok, town.status);
    EXPECT_EQ(std::tuple(600U, 20U),
              std::tuple(town.route->total_distance, town.route->total_time));

    EXPECT_EQ("B",
              town.Way(town.Attempt(town.Between("A", "B", 701), town.Between("B", "E", 100))));
    EXPECT_NEAR(400, town.route->total_distance, 2);
    EXPECT_EQ(0U, town.stats.closed_nodes);

    // Against a one-way road it takes the way round the block.
    Country_t oneWay(Town({{"AB", "one-way"}}));
    const RouteEnd_t from = oneWay.Between("A", "B", 700), to = oneWay.Between("A", "B", 100);
    from.goal->goal_flags &= ~goal_flag::gcTowardsA;
    to.goal->goal_flags &= ~goal_flag::gcTowardsB;
    EXPECT_EQ("BEDA", oneWay.Way(oneWay.Attempt(from, to)));
    EXPECT_NEAR(301 + 800 + 1001 + 800 + 100, oneWay.route->total_distance, 2);
}

TEST(FindRoute, PassesViasInTheirOrder) {
    Country_t town(Town());
    const auto onRoad = [&](const char* a, const char* b) {
        const MDB_rte_goal_type& goal = *town.Between(a, b, 1).goal;
        return Via_t{{goal.posn}, goal.node_a, goal.node_b, goal.map_id, goal.net_ofs};
    };
    // Only the middle of the road from G to H lies in it.
    Via_t circle{{{-586 * 256, 188 * 256}, 5000}};
    circle.bbox = MDB_calc_bbox_around_position(circle.posn, circle.radius);

    std::vector vias{circle, onRoad("B", "E")};
    RouteAttempt_t attempt = town.Attempt(town.At("A"), town.At("I"));
    attempt.vias = vias;
    EXPECT_EQ("ADGHEBCFI", town.Way(attempt));
    EXPECT_EQ(2, town.route->shape_match_len);

    std::swap(vias[0], vias[1]);
    EXPECT_EQ("ABEDGHI", town.Way(attempt));
}

TEST(FindRoute, GoesStraightOnAtTheStartIfAskedTo) {
    Country_t town(Town());
    const RouteEnd_t start = town.Between("D", "E", 900);
    start.goal->goal_flags &= ~goal_flag::gcTowardsA;
    EXPECT_EQ("EBA", town.Way(town.Attempt(start, town.At("A"))));
    town.cfg.straight_distance = 500;
    EXPECT_EQ("EFCBA", town.Way(town.Attempt(start, town.At("A"))));
}

TEST(FindRoute, AsksTheCallerAboutSpeeds) {
    Country_t town(Town());
    RouteAttempt_t attempt = town.Attempt(town.At("A"), town.At("I"));
    attempt.services.cost_hooks.dynamic_speed.call = [](MDB_dyn_cost_data_type& link, void*) {
        link.answer =
            link.speed_class == 6 ? MDB_dyn_cost_data_type::Answer_t::NewSpeed : link.answer;
        link.new_speed = 10;
        return Ok;
    };
    EXPECT_EQ("ADGHI", town.Way(attempt));

    // The fast roads are blocked, and the others faster than the vehicle, which drives 20 m/s.
    attempt.services.cost_hooks.dynamic_speed.call = [](MDB_dyn_cost_data_type& link, void*) {
        using enum MDB_dyn_cost_data_type::Answer_t;
        link.answer = link.speed_class == 6 ? Blocked : NewSpeed;
        link.new_speed = 999;
        return Ok;
    };
    town.cfg.max_speed = 200;
    EXPECT_EQ('H', town.Way(attempt).at(3));
    EXPECT_EQ(2U * 50 + 2 * 40, town.stats.solution_cost);
}

TEST(FindRoute, CanBeCancelledAtEveryNotification) {
    Country_t town(Town());
    town.cfg.detour_search = false;
    RouteAttempt_t attempt = town.Attempt(town.At("A"), town.At("I"));
    struct Caller_t {
        int patience = 0, calls = 0;
        std::uint8_t percent = 0;
    } caller;
    attempt.services.notify_user = &caller;
    attempt.services.notify_cb = [](std::uint8_t, const MDB_rte_node_id_type*,
                                    const MDB_rte_node_id_type*, std::uint8_t percent, void* user) {
        Caller_t& self = *static_cast<Caller_t*>(user);
        EXPECT_GE(percent, std::exchange(self.percent, percent));
        return self.calls++ < self.patience;
    };
    while (town.Way(attempt).empty()) {
        ASSERT_EQ(std::tuple(Failure, caller.patience + 1), std::tuple(town.status, caller.calls));
        caller = {caller.patience + 1};
    }
    EXPECT_GT(caller.calls, 20);
    EXPECT_EQ(100, caller.percent);
}

TEST(FindRoute, RefusesWhatItCannotWorkWith) {
    Country_t town(Town());
    const auto statusAfter = [&](const auto& spoil) {
        town.cfg = testing::ExactConfig();
        RouteAttempt_t attempt = town.Attempt(town.At("A"), town.At("I"));
        spoil(attempt);
        town.Route(attempt);
        return town.status;
    };
    EXPECT_EQ(Failure, statusAfter([](auto& a) { a.cfg->clist_hash_bits = 9; }));
    EXPECT_EQ(Failure, statusAfter([](auto& a) { a.cfg->log_switches[1] = true; }));
    EXPECT_EQ(Failure, statusAfter([](auto& a) { a.destination.map = nullptr; }));
    EXPECT_EQ(NotFound, statusAfter([](auto& a) { a.start.goal->node_a = gcNone; }));
    EXPECT_EQ(Ok, statusAfter([](auto& a) { a.buffer = a.buffer.subspan(3); }));
    for (std::size_t size = 1; size < 60000; size += 499) {
        const Status_t status = statusAfter([&](auto& a) { a.buffer = a.buffer.first(size); });
        EXPECT_TRUE(status == Full || status == Ok) << size;
    }
}

TEST(FindRoute, TheDearestRoadIsNotFree) {
    Country_t town(Town({{"CF", "access=1"}}));
    town.cfg.limit_table.fill(0x90000000);
    EXPECT_EQ("ABEFI", town.Way("A", "I"));
}

TEST(ExplainMoves, NamesTheRuleOrTheTerms) {
    Country_t town(Town({{"EH", "toll"}, {"BE", "one-way"}}, "rule 5 D E B"));
    town.cfg.toll_level = 3;
    std::vector<MoveReport_t> moves;
    const RouteEnd_t from = town.At("D"), at = town.At("E");
    ASSERT_EQ(Ok, ExplainMoves(town.Attempt(from, at), from.goal->node_a, at.goal->node_a, moves));

    std::set<std::string> told;
    for (const MoveReport_t& move : moves) {
        std::string line(move.refused_by);
        for (const auto& [name, cost] : move.terms) {
            line += std::string(name) + "=" + std::to_string(cost) + " ";
        }
        told.insert(line);
    }
    EXPECT_EQ(
        (std::set<std::string>{"u-turn", "restriction", "link=90 ", "link=72 avoidance=144 "}),
        told);
}

}  // namespace
}  // namespace unt
