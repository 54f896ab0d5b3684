/*
 * Checks the readers of moves on small places described as text: entrances on a street, rides with
 * and without a timetable, the search for the next departure, and damaged segment tables.
 * Network_t keeps the last road node with its block, and the moves of the last answer, so a test
 * that looks at `found` sees what the latest Get() left there. GetEntrances() has to run before
 * anything that reads `node` or `block`. Rides() goes through the same Get() and turns the answer
 * into text that is easy to compare. The segment tables are built byte by byte instead, to break
 * them at chosen places.
 */
#include "RTE/transit/moves/adjacencies.h"

#include <gmock/gmock.h>

#include <sstream>

#include "RTE/transit/queries/entrances.h"
#include "RTE/transit/testing.h"

namespace unt::testing {
namespace {

using enum Status_t;
using Adjacency_t = _RTE_multimodal_adj_type;
using Costs_t = _RTE_multi_adj_cost_type;
using Filter_t = _RTE_multi_adj_filter;

constexpr std::uint8_t cMonday = 2;

struct Network_t : TransitPlaces_t {
    using TransitPlaces_t::TransitPlaces_t;

    // Cuts `found` down to the moves counted, so that its size is the count even after Full.
    // `block` and `node` are handed over as they stand and matter when `from` is a road node.
    Status_t Get(std::uint32_t from, const Filter_t* filter, const Costs_t* costs,
                 std::size_t room = gcMaxTransitAdjacencies) {
        // The size of the vector is the room that the reader sees, so it has to be set before the
        // call; 0 gives an empty span.
        found.resize(room);
        std::uint8_t count = 0;
        const Status_t status = RTE_get_multimodal_adjs(
            {.multi_wa = &tables, .map = &map, .block = &block, .node = &node}, from, filter, costs,
            found, count);
        found.resize(count);
        return status;
    }

    // Loads the node's record and block, which Get() then hands to the reader. No costs are given,
    // so the times come back in metres.
    Status_t GetEntrances(const std::string& name) {
        node = {.node_id = Node(name)};
        EXPECT_EQ(Ok, MDB_get_node_info(map, block, node));
        const Filter_t filter{.mode_mask = gcAllTransitModes, .read_entrances = true};
        return Get(node.node_id, &filter, nullptr);
    }

    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node;
    std::vector<Adjacency_t> found;
};

// 1000 units are 2389 m. The street's nodes are A, M and B.
const std::string cStreet = R"(
    node A 0,0
    node M 400,0
    node B 1000,0
    road 6 name=street A M B
    road 6 M 400,300
    stop X 500,10
    stop Y 1000,10
    entrance X 500,10 off=4 walk=40 side=1 attributes=0x1E3
    entrance - 500,-10
    transit CITY.MMR
)";

TEST(TransitMoves, LeadFromBothEndsOfAStreetToAnEntranceAndBack) {
    Network_t network(cStreet);
    // The plus turns the side into an int, so that a failed comparison prints a number and not a
    // character.
    const auto wayOf = [](const Adjacency_t& adj) {
        return std::tuple(adj.target, adj.time, adj.walk_access, adj.walk_link, adj.Direction(),
                          +adj.AccessSide());
    };
    ASSERT_EQ(Ok, network.GetEntrances("M"));
    ASSERT_EQ(2, network.found.size());
    // From M at 400 to the entrance at 500 are 100 units, 239 m, and the 4 m off the road make
    // 243.
    EXPECT_EQ(std::tuple(1u, 243u, 4u, 239u, true, 1), wayOf(network.found[0]));
    EXPECT_EQ(network.Link("street"), network.found[0].link);
    // Positions are kept in 1/256 of the description's units, so 500 becomes 128000.
    EXPECT_EQ(std::pair(TransitPlace_t::WayIn, 500 * 256),
              std::pair(network.found[0].kind, network.found[0].position.lon));
    EXPECT_EQ(gcNoAccessSide, network.found[1].AccessSide());
    ASSERT_EQ(Ok, network.GetEntrances("B"));
    // From B the same entrance is 500 units away, 1194 m and 4 more. One walks against the link
    // and has the entrance on the other hand, so side 1 becomes 0.
    EXPECT_EQ(std::tuple(1u, 1198u, 4u, 1194u, false, 0), wayOf(network.found[0]));
    EXPECT_EQ(NotFound, network.GetEntrances("A"));

    const Filter_t wayOut{.mode_mask = gcAllTransitModes, .read_node_accesses = true};
    const Costs_t costs{.speeds = SpeedsOf({})};
    // Here 1 is the number of an access and not of a node. The answer has one move for each end of
    // its link.
    ASSERT_EQ(Ok, network.Get(1, &wayOut, &costs));
    ASSERT_EQ(2, network.found.size());
    // 134 cm a second.
    EXPECT_EQ(std::tuple(network.Node("M"), 181u, 4u, 239u, false, 1), wayOf(network.found[0]));
    // 1198 m at 1.34 m a second take 894 s, the fraction dropped. The direction is the reverse of
    // the way in from B, but the side stays the same.
    EXPECT_EQ(std::tuple(network.Node("B"), 894u, 4u, 1194u, true, 0), wayOf(network.found[1]));
    EXPECT_EQ(std::pair(TransitPlace_t::Road, 1000 * 256),
              std::pair(network.found[1].kind, network.found[1].position.lon));
}

TEST(TransitMoves, LeadFromAnEntranceToItsStop) {
    Network_t network(cStreet);
    const Filter_t filter{.mode_mask = gcAllTransitModes, .read_access_stop = true};
    const Costs_t costs{.entry_strand = 5, .speeds = SpeedsOf({})};
    ASSERT_EQ(Ok, network.Get(1, &filter, &costs));
    const Adjacency_t& stop = network.found[0];
    // The 40 m inside the station take 29 s. Nothing is added for the change, as all minutes in
    // the costs are 0.
    EXPECT_EQ(std::tuple(1u, gcNone, 29u, 0u, TransitPlace_t::Stop),
              std::tuple(stop.target, stop.link, stop.time, stop.wait, stop.kind));
    // From the top: 2 in the side field, which is gcNoAccessSide although the entrance has a side
    // on the road; both attributes; sub-kind 1; the three features; and no direction.
    EXPECT_EQ(0b10'1101'1110, stop.adj_flags);
    EXPECT_EQ(NotFound, network.Get(2, &filter, &costs)) << "an entrance without a stop";
    EXPECT_EQ(Failure, network.Get(3, &filter, &costs)) << "no such entrance";
}

TEST(TransitMoves, ListTheEntrancesOfANode) {
    const Network_t network(cStreet);
    std::array<MDB_node_access_adj_type, 2> accesses;
    std::uint8_t count = 0;
    ASSERT_EQ(Ok, MDB_get_node_access_adjs(network.map, network.Node("M"), accesses, count));
    EXPECT_EQ(std::tuple(2, 1u, 4u, 239u, 1),
              std::tuple(count, accesses[0].node, accesses[0].walk_access, accesses[0].walk_link,
                         accesses[0].side));
    EXPECT_EQ(Full, MDB_get_node_access_adjs(network.map, network.Node("M"),
                                             std::span(accesses).first(1), count));
    EXPECT_EQ(NotFound, MDB_get_node_access_adjs(network.map, network.Node("A"), accesses, count));

    std::array<MDB_adj_node_info_type, 2> roads;
    // The same entrances in the form of roads: `node` holds the number of the access, and the
    // length is the sum of 239 and 4.
    ASSERT_EQ(Ok, MDB_get_multi_node_entrances(network.map, network.Node("M"), roads, count));
    EXPECT_EQ(std::tuple(2, 1u, network.Link("street"), 243u),
              std::tuple(count, roads[0].node, roads[0].link_id, roads[0].length_m));
}

TEST(TransitMoves, PedestriansLearnWhereEntrancesAreListed) {
    Network_t network(cStreet + "rule 1 A M B\n");
    for (const auto& [name, hasEntrances] : {std::pair{"M", true}, {"A", false}}) {
        SCOPED_TRACE(name);
        // This must come first even for A, where it finds nothing, because it fills the node and
        // block that the calls below read.
        EXPECT_EQ(hasEntrances ? Ok : NotFound, network.GetEntrances(name));
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> roads;
        std::uint8_t count = 0;
        FilePos_t pos = 0;
        ASSERT_EQ(Ok, rte_get_pedestrian_adjs(network.map, network.node, network.block, nullptr,
                                              roads, count, pos));
        // M has roads to A, to B and to 400,300, and A has the one to M.
        EXPECT_EQ(hasEntrances ? 3 : 1, count);
        // The place noted while the roads were read and the one found afresh have to lead to the
        // same answer.
        EXPECT_EQ(hasEntrances,
                  rte_is_access_available(network.map, network.block, network.node, &pos));
        EXPECT_EQ(hasEntrances, rte_is_access_available(network.map, network.block, network.node));
    }
}

// Most of its 46 roads begin there, and 30 of them are kept.
TEST(TransitMoves, LeaveOutTheLastRoadsOfAGreatSquare) {
    std::string square = R"(
        node SQUARE 0,0
        node SOUTH 0,-100
        node EAST 100,0
        road 6 SOUTH SQUARE
        road 6 SQUARE EAST
        rule 1 SOUTH SQUARE EAST
        entrance - 20,5
)";
    // Every fourth road, 11 of the 44, is described from its far end and runs into the square.
    // With the two above that makes 12 that end there and 34 that begin there.
    for (int i = 0; i < 44; ++i) {
        const std::string end = std::to_string(100 - i * 5) + "," + std::to_string(50 + i);
        square += "road 6 " + (i % 4 == 0 ? end + " SQUARE" : "SQUARE " + end) + "\n";
    }
    for (const char* const form : {"format=2 blocknodes=99", "format=2 compact"}) {
        SCOPED_TRACE(form);
        const Town_t town(form, square);
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = town.Node("SQUARE")};
        ASSERT_EQ(Ok, MDB_get_node_info(town.map, block, node));
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> roads;
        std::uint8_t count = 0;
        FilePos_t pos = 0;
        // The answer is Ok and not Full although 16 roads are left out, so the status does not
        // tell a caller that some are missing.
        EXPECT_EQ(Ok, rte_get_pedestrian_adjs(town.map, node, block, nullptr, roads, count, pos));
        EXPECT_EQ(30, count);
        // Leaving roads out must not spoil `pos`: the accesses have to be found from it all the
        // same.
        EXPECT_TRUE(rte_is_access_available(town.map, block, node, &pos));
        EXPECT_TRUE(rte_is_access_available(town.map, block, node));
    }
}

TEST(TransitMoves, FindTheNearestStop) {
    Network_t network(R"(
        node A 0,0
        road 6 A 1000,0
        stop X 200,100
        stop Y 300,0
        entrance - 250,5
        entrance X 200,5
        entrance Y 300,5
        transit CITY.MMR)");
    (void)network.GetEntrances("A");
    Adjacency_t stop;
    std::uint32_t metres = 0;
    // Neither a factor nor the place of the accesses is given, so the call has to manage without
    // the one and find the other.
    const _RTE_multi_adj_wa_type places{.multi_wa = &network.tables,
                                        .map = &network.map,
                                        .block = &network.block,
                                        .node = &network.node};
    // The second number is the one along the road. From 350 to Y at 300 are 50 units, 119 m; X is
    // farther off, and the entrance without a stop has none to offer.
    ASSERT_EQ(Ok, RTE_get_nearest_stop(places, {0, 350 << 8}, stop, metres));
    EXPECT_EQ(std::tuple(2u, gcNone, 119u), std::tuple(stop.target, stop.link, metres));
    ASSERT_EQ(Ok, RTE_get_nearest_stop(places, {100 << 8, 200 << 8}, stop, metres));
    EXPECT_EQ(1, stop.target);
}

// The rides that leave a stop, such as "2@6:10+300".
std::string Rides(Network_t& network, std::uint32_t stop, Filter_t filter,
                  const Costs_t* costs = nullptr) {
    // The filter is a copy, so these settings override the caller's without changing them there.
    filter.mode_mask = gcAllTransitModes;
    filter.read_segments = filter.use_schedules = true;
    filter.day_of_week = cMonday;
    const Status_t status = network.Get(stop, &filter, costs);
    std::ostringstream text;
    // NotFound is an answer without rides and gives an empty text. Any other trouble adds a word
    // that no expected text has, so it cannot pass for "no rides".
    text << (status == Ok || status == NotFound ? "" : "error ");
    for (const Adjacency_t& ride : network.found) {
        // 22200 s are minute 370, written 6:10. Minutes are not padded, so six o'clock reads 6:0.
        const std::uint32_t minute = ride.departure / 60;
        text << (text.tellp() > 0 ? " " : "") << ride.target << '@' << minute / 60 << ':'
             << minute % 60 << '+' << ride.wait;
    }
    return text.str();
}

// The stops are numbered from 1 in this order, so "2@" in a text means Y and "3@" means Z.
const std::string cStops = R"(
    road 6 0,0 1000,0
    stop X 0,10
    stop Y 1000,10
    stop Z 2000,10
    transit CITY.MMR
)";

TEST(TransitRides, LeaveByTheTimetable) {
    Network_t network(cStops + "service L\nstrand L X Y minutes=7 from=06:00 every=10 count=5\n");
    // The rides leave from 6:00 to 6:40. Minute 365 is 6:05, 300 s before the one at 6:10. To
    // arrive by minute 392, 6:32, a ride of 7 minutes must leave by 6:25; the one at 6:20 does,
    // and 300 s are left over.
    const struct {
        std::uint16_t minute;
        bool arriveBy;
        const char* rides;
    } cases[] = {
        {365, false, "2@6:10+300"},
        {360, false, "2@6:0+0"},
        {400, false, "2@6:40+0"},
        {401, false, ""},
        {392, true, "1@6:20+300"},
        {387, true, "1@6:20+0"},
        {367, true, ""},
        {5, true, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.minute);
        // Arriving by a time, one searches backwards from stop 2, and the moves lead to stop 1.
        // The departure is still the one from stop 1.
        EXPECT_EQ(c.rides, Rides(network, c.arriveBy ? 2 : 1,
                                 {.time_of_day = c.minute, .arrive_by = c.arriveBy}));
    }
    Rides(network, 1, {.time_of_day = 380});
    EXPECT_EQ(std::pair(420u, 6u * 3600 + 30 * 60),
              std::pair(network.found[0].time, network.found[0].next_departure));
    // Minute 400 is the last departure, 6:40, and nothing follows it in this timetable.
    Rides(network, 1, {.time_of_day = 400});
    EXPECT_EQ(gcNone, network.found[0].next_departure);
}

// A change costs 6 minutes, another company 1 more, and another system 2.
constexpr Costs_t CostsFrom(std::uint32_t strand) {
    // A wait shows by its size what it is made of: 3 for staying, 4 for getting to the platform, 6
    // for a change, 7 with another company and 8 with another system.
    return {.entry_strand = strand,
            .transfer_minutes = 6,
            .access_in_minutes = 4,
            .same_system_minutes = 1,
            .other_system_minutes = 2,
            .stay_minutes = 3};
}

const std::string cFourLines = R"(
    company C
    company D
    system S
    system T
    service OWN company=C system=S
    service SISTER company=C system=S
    service RIVAL company=D system=S
    service OTHER company=C system=T
)";

TEST(TransitRides, WaitForThoseWhoChange) {
    // A ride leaves each minute from 6:00 to 10:59, so the waits below are the time to change and
    // not time lost until the next ride.
    const std::string times = " minutes=10 from=06:00 every=1 count=300\n";
    Network_t network(cStops + cFourLines + "strand OWN X Y" + times + "strand OWN X Z" + times +
                      "strand SISTER X Y" + times + "strand RIVAL X Y" + times +
                      "strand OTHER X Y" + times);
    const Costs_t costs = CostsFrom(network.Strand("OWN X Y"));
    // Neither strand of the own service costs a change here. Backwards, RIVAL leaves at 7:45,
    // arrives at 7:55 and keeps 6 - 1 = 5 minutes for changing; the strand to Z does not end at
    // stop 2 and is missing.
    EXPECT_EQ("2@7:0+0 3@7:0+0 2@7:6+360 2@7:7+420 2@7:8+480",
              Rides(network, 1, {.time_of_day = 420}, &costs));
    // Arriving by eight, one leaves the own line at ten to, and the others earlier. The time for
    // another company or system is given back.
    EXPECT_EQ("1@7:50+0 1@7:44+360 1@7:45+300 1@7:46+240",
              Rides(network, 2, {.time_of_day = 480, .arrive_by = true}, &costs));
}

TEST(TransitRides, NeverArriveTooLate) {
    Network_t network(cStops + cFourLines +
                      "strand OWN X Y minutes=1 from=00:01 every=1 count=9\n"
                      "strand OTHER X Y minutes=1 from=00:01 every=1 count=9\n");
    const Costs_t costs = CostsFrom(network.Strand("OWN X Y"));
    // Both rides leave at 0:04 and end at 0:05 sharp. The change of 6 minutes is longer than the
    // time since midnight, and the ride of the other system is listed without a wait.
    EXPECT_EQ("1@0:4+0 1@0:4+0", Rides(network, 2, {.time_of_day = 5, .arrive_by = true}, &costs));
}

TEST(TransitRides, WithoutATimetableTakeTheUsualTimes) {
    Network_t network(cStops + cFourLines + R"(
        strand OWN X Y minutes=10
        strand OWN X Z seconds=90
        strand SISTER X Y minutes=1
        strand RIVAL X Y minutes=1
        strand OTHER X Y minutes=1
        walk X Y metres=134)");
    const auto waits = [&](std::uint32_t strand) {
        const Costs_t costs = CostsFrom(strand);
        // `use_schedules` stays off, so the waits come from the costs alone.
        const Filter_t filter{.mode_mask = gcAllTransitModes, .read_segments = true};
        EXPECT_EQ(Ok, network.Get(1, &filter, &costs));
        std::vector<std::uint32_t> minutes;
        for (const Adjacency_t& ride : network.found) {
            minutes.push_back(ride.wait / 60);
        }
        return minutes;
    };
    using ::testing::ElementsAre;
    // The order is that of the description. The strand one is on costs the 3 minutes for staying,
    // SISTER 6, RIVAL 7, OTHER 8, and the walk nothing.
    EXPECT_THAT(waits(network.Strand("OWN X Y")), ElementsAre(3, 9, 6, 7, 8, 0));
    // This reads the answer that the call above left in `found`, so it has to stand before the
    // next call.
    EXPECT_EQ(std::pair(600u, 90u), std::pair(network.found[0].time, network.found[1].time));
    EXPECT_THAT(waits(gcNone), ElementsAre(4, 4, 4, 4, 4, 4));
}

TEST(TransitRides, CanBeFilteredAndThinned) {
    Network_t network(cStops + R"(
        service L
        strand L X Y mode=3 minutes=9
        strand L X Z mode=5 minutes=9
        walk X Z metres=500
        walk X Z metres=134
        walk X Y)");
    const Costs_t costs{.speeds = SpeedsOf({})};
    // Gives the status as a number, then target and mode: "0 2/3" is Ok and a ride of mode 3 to
    // stop 2.
    const auto targets = [&](const Filter_t& filter, std::size_t room) {
        const Status_t status = network.Get(1, &filter, &costs, room);
        std::string text = std::to_string(static_cast<int>(status));
        for (const Adjacency_t& adj : network.found) {
            text += " " + std::to_string(adj.target) + "/" + std::to_string(adj.mode);
        }
        return text;
    };
    // The bits let mode 3 and the walks, mode 1, through, so the ride of mode 5 to Z is left out.
    Filter_t filter{.mode_mask = 1 << 3 | 1 << 1, .read_segments = true};
    // With room for all four, both walks to Z are kept; one of them gives way when room runs
    // short.
    EXPECT_EQ("0 2/3 3/1 3/1 2/1", targets(filter, 4));
    EXPECT_EQ("0 2/3 3/1 2/1", targets(filter, 3)) << "only the quicker walk";
    // 134 m at 134 cm a second; the walk of 500 m would take 373 s.
    EXPECT_EQ(100, network.found[1].time);
    // Three different moves for two places give Full, and the walk to Y is the one left out.
    EXPECT_EQ("2 2/3 3/1", targets(filter, 2));
    EXPECT_EQ("2", targets(filter, 0));
    filter.target_filter = 3;
    EXPECT_EQ("0 3/1 3/1", targets(filter, 9));
    // This is a new filter, so the mode mask and the target from above no longer hold. Walks do
    // not belong to the strand and drop out too.
    filter = {.mode_mask = gcAllTransitModes,
              .read_segments = true,
              .strand_filter = network.Strand("L X Z")};
    EXPECT_EQ("0 3/5", targets(filter, 9));
}

TEST(TransitRides, TheNextOneMayLeaveOnAnotherDay) {
    Network_t network(cStops + R"(
        service L
        strand L X Y minutes=9 at=08:00,23:50 days=2
        strand L X Z minutes=9 at=07:00,25:00 days=4
        departs at=00:40 days=5)");
    // `days` 2, 4 and 5 are Monday, Wednesday and Thursday. 25:00 on Wednesday is 1:00 on
    // Thursday, so after Wednesday's 7:00 the ride at 0:40 comes first, and from 0:41 on the one
    // at 1:00. A target without rides leaves even the seconds alone.
    const struct {
        date_type date;  // 2026-12-28 is a Monday
        time_type time;
        std::optional<std::uint32_t> target;
        date_type nextDate;
        time_type nextTime;
    } cases[] = {
        {{12, 28, 2026}, {7, 59, 30}, {}, {12, 28, 2026}, {8, 0, 0}},
        {{12, 28, 2026}, {23, 50, 1}, {}, {12, 30, 2026}, {7, 0, 0}},
        {{12, 29, 2026}, {12, 0, 0}, 2, {1, 4, 2027}, {8, 0, 0}},
        {{12, 28, 2026}, {8, 0, 0}, 3, {12, 30, 2026}, {7, 0, 0}},
        {{12, 30, 2026}, {8, 0, 0}, 3, {12, 31, 2026}, {0, 40, 0}},
        {{12, 31, 2026}, {0, 41, 0}, 3, {12, 31, 2026}, {1, 0, 0}},
        {{12, 28, 2026}, {8, 0, 9}, 1, {12, 28, 2026}, {8, 0, 9}},
    };
    for (const auto& c : cases) {
        date_type date = c.date;
        time_type time = c.time;
        // NotFound is the regular answer, as the segments are read to their end. Whether there was
        // a ride shows in the date and time.
        EXPECT_EQ(NotFound, RTE_get_multi_adj_next_time(network.tables, date, time, 1, c.target));
        EXPECT_EQ(std::pair(c.nextDate, c.nextTime), std::pair(date, time)) << +c.date.day;
    }
}

// Flags, target, strand, mode, time, schedule.
TEST(TransitSegments, EndWithTheirTable) {
    // `count` tells how many moves were read before the trouble: a table that lacks its end still
    // yields the first ride. A segment to nowhere is passed over without a failure.
    const struct {
        const char* what;
        const char* segments;
        Status_t status;
        std::size_t count;
    } cases[] = {
        {"two rides", "00 02 00 04 07 FF  08 02 00 04 07 FF", Ok, 2},
        {"none that is the last", "00 02 00 04 07 FF", Failure, 1},
        {"cut short", "08 02 00 04 07", Failure, 0},
        {"to nowhere", "00 00 00 04 07 FF  08 02 00 04 07 FF", Ok, 1},
        {"to a stop that is not there", "08 03 00 04 07 FF", Failure, 0},
        {"to an access that is not there", "09 01 00 04 07 FF", Failure, 0},
        {"a timetable that is not there", "0C 02 00 04 07 08", Failure, 0},
        {"a walk with a timetable, and a ride", "06 02 FF 01 07 00  08 02 00 04 07 FF", Ok, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        TransitFile_t file;
        file.Table(Stops, Hex("000000 000000 01 01  000000 000000 00 02"), Stored(8, 2));
        file.Table(Maps, StoredMap(1, 0, 16, 0, 0), Stored(20, 2));
        file.Table(ForwardSegments, Hex(c.segments), Stored(1, 2));
        file.Table(Schedules, Hex("01 7f 01 7f 68298002"));
        const _MDB_multi_nod_wa_type tables = file.Opened();
        const Filter_t filter{.mode_mask = gcAllTransitModes,
                              .day_of_week = cMonday,
                              .read_segments = true,
                              .use_schedules = true};
        const Costs_t costs{.entry_strand = 0, .transfer_minutes = 1};
        std::array<Adjacency_t, 4> adjs;
        std::uint8_t count = 0;
        // Rides need the tables alone, so map, block and node are left out.
        EXPECT_EQ(c.status,
                  RTE_get_multimodal_adjs({.multi_wa = &tables}, 1, &filter, &costs, adjs, count));
        EXPECT_EQ(c.count, count);
    }
}

}  // namespace
}  // namespace unt::testing
