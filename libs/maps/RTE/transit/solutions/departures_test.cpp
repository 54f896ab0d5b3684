/*
 * Checks the lookup of departures on a small set of lines, first for single rides and then for a
 * change between two. The trips that follow go through validation, which takes a stored solution
 * at another time and has to come to a plausible arrival. The last test compares that arrival with
 * the one of a real search.
 */
#include "RTE/transit/solutions/departures.h"

#include "RTE/transit/moves/adjacency.h"
#include "RTE/transit/search/testing.h"
#include "RTE/transit/solutions/testing.h"
#include "RTE/transit/solutions/validation.h"

namespace unt::testing {
namespace {

using enum Status_t;
using Node_t = _MDB_rte_multi_sol_node_type;

// The leg's seconds cover wait and travel, and the limit is inclusive. At 6:05 the ride needs 300
// seconds of waiting and 420 of travel, so 720 finds it and 719 doesn't; the node then keeps 6:05.
// The other rows cross midnight, reach the last departure of a day and the next week, and take a
// line without a timetable, which has a wait but no next departure.
TEST(TransitDepartures, AreThoseThatTheSearchPlannedWith) {
    const Lines_t lines;
    const struct {
        const char* strand;
        std::uint32_t target;
        Moment_t from;
        std::uint32_t seconds;  // for the whole leg
        std::uint32_t wait;
        std::string departure, next;
    } cases[] = {
        {"DAY X Y Z", 2, On(28, 6, 5), 720, 300, "28 6:10", "28 6:20"},
        {"DAY X Y Z", 2, On(28, 20, 0), 420, 0, "28 20:0", "29 6:0"},
        {"NIGHT X Z", 3, On(28, 23, 50), 2400, 900, "29 0:5", "29 0:10"},
        {"NIGHT X Z", 3, On(29, 0, 12), 2400, 180, "29 0:15", "30 0:5"},
        {"WEEKLY X Y", 2, On(28, 12, 0), 540, 0, "28 12:0", "4 12:0"},
        {"ANYTIME X Y", 2, On(28, 12, 0), 540, 240, "28 12:4", "0 0:0"},
        {"DAY X Y Z", 2, On(28, 6, 5), 719, 0, "28 6:5", "0 0:0"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.strand) + " " + Text(c.from));
        // The second node only tells where the ride ends; without a strand it starts no ride of
        // its own.
        std::array nodes{lines.At(1, c.strand, c.from, c.seconds), lines.At(c.target, "", {}, 0)};
        _MDB_rte_multi_config_type cfg;
        EXPECT_EQ(Ok, rte_multimodal_get_departure_times(cfg, lines.tables, nodes));
        EXPECT_EQ(c.wait, nodes[0].leg_wait);
        EXPECT_EQ(c.departure, Text(nodes[0].Moment()));
        EXPECT_EQ(c.next, Text({nodes[0].next_date, nodes[0].next_time}));
    }
}

// Getting out of one line and into another takes 6 minutes.
TEST(TransitDepartures, LeaveTimeToChange) {
    // One is at the stop at 6:05. With 6 minutes to change that is 6:11, too late for 6:10, so
    // 6:20 is taken; its 900 seconds of waiting and 420 of travel just fill the 1320 of the leg.
    const Lines_t lines;
    const auto departure = [&](const _MDB_rte_multi_config_type& cfg, const char* arrivedOn) {
        std::array nodes{lines.At(3, arrivedOn, On(28, 5, 0), 1200),
                         lines.At(1, "DAY X Y Z", On(28, 6, 5), 1320), lines.At(2, "", {}, 0)};
        _RTE_multimodal_adj_type last;
        EXPECT_EQ(Ok, rte_multimodal_get_departure_times(cfg, lines.tables, nodes, &last));
        // What `last` receives has to agree with the node, whose wait was copied from the same
        // ride.
        EXPECT_EQ(std::pair(2u, nodes[1].leg_wait), std::pair(last.target, last.wait));
        return Text(nodes[1].Moment());
    };
    _MDB_rte_multi_config_type cfg;
    EXPECT_EQ("28 6:20", departure(cfg, "NIGHT X Z"));
    EXPECT_EQ("28 6:10", departure(cfg, "DAY X Y Z"));
    EXPECT_EQ("28 6:10", departure(cfg, "")) << "from the street";
    // Setting an arrival time turns the config round: the cost is then taken for the ride's own
    // strand, and the line before it no longer matters.
    std::tie(cfg.arrive_date, cfg.arrive_time) = std::pair(date_type{12, 28, 2026}, time_type{9});
    EXPECT_EQ("28 6:10", departure(cfg, "NIGHT X Z")) << "the time to change is behind it";
}

// The callback gets `this` as its user pointer, so a trip must stay where it was made; a copy
// would still open the tables of the first one.
struct StoredTrip_t : Lines_t {
    StoredTrip_t() {
        wa.open_multimodal = {[](const MDB_rte_goal_type*, std::uint32_t,
                                 _MDB_multi_nod_wa_type& opened, void* user) {
                                  opened = static_cast<StoredTrip_t*>(user)->tables;
                                  return Ok;
                              },
                              this};
    }

    // On foot for 100 seconds to a station, from X to Y and from there to Z, and out again.
    std::string Validate(const Moment_t& departure, const std::string& second) {
        // The nodes are built anew each time, because a validation writes its times into them.
        nodes = {{.road_node = 1, .leg_time = 100},
                 {.transit_place = 1, .node_flags = transit_node_flag::gcIsAccess, .leg_time = 30},
                 At(1, "DAY X Y Z", {}, 420),
                 At(2, second, {}, 420),
                 At(3, "", {}, 150),
                 {.transit_place = 2, .node_flags = transit_node_flag::gcIsAccess, .leg_time = 50}};
        std::tie(wa.config.depart_date, wa.config.depart_time) =
            std::tie(departure.date, departure.time);
        // The arrival is put into the text after a failure too, where it tells how far the trip
        // came.
        Moment_t arrival;
        const Status_t status = MDB_multimodal_validate(wa, nodes, 60, arrival.time, arrival.date);
        return (status == Ok ? "" : "at ") + Text(arrival);
    }

    MDB_rte_validate_wa_type wa;
    std::vector<Node_t> nodes;
};

// From 6:05, the 60 seconds given and the 130 to the stop end at 6:08:10, counted as 6:09. The
// 6:10 leaves, two legs of 420 seconds end at 6:24, and 200 seconds on foot make it 6:28 in whole
// minutes. At 23:00 the first ride is at 6:00 on the next day, hence 6:18.
TEST(TransitValidation, TakesAStoredTripAtAnotherTime) {
    StoredTrip_t trip;
    EXPECT_EQ("28 6:28", trip.Validate(On(28, 6, 5), "DAY X Y Z"));
    EXPECT_EQ("28 6:10", Text(trip.nodes[2].Moment()));
    EXPECT_EQ("29 6:18", trip.Validate(On(28, 23, 0), "DAY X Y Z"));
    EXPECT_EQ("at 28 6:23", trip.Validate(On(28, 6, 5), "NIGHT X Z")) << "that doesn't stop at Y";
    EXPECT_EQ("28 6:28", trip.Validate(On(28, 6, 5), "")) << "on foot from Y to Z";
    // Without a way to open the tables the trip gets no further than the first stop.
    trip.wa.open_multimodal = {};
    EXPECT_EQ("at 28 6:9", trip.Validate(On(28, 6, 5), "DAY X Y Z"));
    time_type time;
    date_type date;
    EXPECT_EQ(NotFound,
              RTE_multimodal_validate(trip.wa, std::span(trip.nodes).first(2), 0, time, date));
}

// Both have to take the ride at 8:10, yet the arrivals may be a minute apart, as 8:21 and 8:20 are
// here.
TEST(TransitValidation, AgreesWithTheSearch) {
    TransitTrip_t trip(TwoStations());
    ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
    const _MDB_rte_multi_sol_type& solution = *trip.request.solutions;
    const MDB_rte_validate_wa_type wa{.open_multimodal = trip.request.open_multimodal,
                                      .config = trip.cfg};
    // The search counts the way into the first station before its access.
    const std::uint32_t toAccess = solution.start_time - trip.cfg.access_in_time;
    Moment_t arrival;
    EXPECT_EQ(Ok,
              MDB_multimodal_validate(wa, solution.Nodes(), toAccess, arrival.time, arrival.date));
    EXPECT_EQ("28 8:21", Text(arrival));
    EXPECT_EQ("28 8:20", Text(solution.Arrival()));
    EXPECT_EQ("28 8:10", Text(solution.nodes[1].Moment()));
    // Neither the search nor the validation may leave a map file open.
    EXPECT_EQ(0, trip.host.OpenFiles());
}

}  // namespace
}  // namespace unt::testing
