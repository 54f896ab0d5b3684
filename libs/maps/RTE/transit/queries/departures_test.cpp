/*
 * Checks the departure queries on a small network that is written as a recipe. Its strands cover
 * the cases that differ: a loop that passes a stop twice, rides at 24:00, rides without a
 * timetable, and a walk that must not be listed. The tests go from the plain list of a stop to the
 * shortened list of a point and then to the lines. The last test builds a larger network to fill
 * the internal buffer with departures from two timetables.
 */
#include "RTE/transit/queries/departures.h"

#include <array>
#include <sstream>

#include "RTE/transit/tables/stops.h"
#include "RTE/transit/tables/strands.h"
#include "RTE/transit/testing.h"

namespace unt::testing {
namespace {

using enum Status_t;

// 2026-12-28 is a Monday.
constexpr date_type cMonday{12, 28, 2026};

// Loops pass the stops twice, half an hour apart: at 8:00 and 8:30, 9:00 and 9:30.
struct Station_t : TransitPlaces_t {
    // Stops are numbered in the order of the recipe, so X is 1, Y is 2 and Z is 3. The twelve
    // rides from 06:00 leave X for the last time at 7:50. The loop runs on the Monday of the tests
    // but not on the Tuesday after.
    Station_t()
        : TransitPlaces_t(R"(
            road 6 0,0 1000,0
            point 42 500,50 label=INN
            stop X 0,10
            stop Y 500,10
            stop Z 1000,10
            transit CITY.MMR
            service CITY
            service LOOP
            service ANYTIME
            strand LOOP X Y X Y minutes=15 at=08:00,09:00 days=2
            strand CITY X Z Y minutes=7 from=06:00 every=10 count=12
            strand CITY X Y minutes=9 at=07:00,24:00
            strand ANYTIME X Z minutes=5
            walk X Y)") {}

    std::uint32_t PointOf(std::uint32_t stop) {
        MDB_multi_node_info_type node;
        EXPECT_EQ(Ok, MDB_get_multi_node_info(*this, stop, map.map_id, tables, node, false));
        return node.feature_ref;
    }
};

// Such as "2@28 7:00".
std::string Text(std::span<const MDB_multi_departure_type> departures) {
    // Strand and position are left out. A ride without a known time shows as day 0, such as "3@0
    // 0:0".
    std::ostringstream text;
    for (const auto& [stop, mapId, position, strand, moment] : departures) {
        text << (text.tellp() > 0 ? ", " : "") << stop << '@' << +moment.date.day << ' '
             << moment.time.hours << ':' << +moment.time.minutes;
    }
    return text.str();
}

TEST(TransitQueries, TellWhatLeavesAStop) {
    const Station_t station;
    std::array<MDB_multi_departure_type, 5> found;
    std::uint8_t count = 0;
    // At 6:00:01 the ride of 6:00 is gone and 6:10 is next. At 23:59:30 the ride of 24:00 counts
    // as 0:00 of the 29th. At 0:00 on Tuesday one strand appears twice: at 7:00 by the new
    // timetable, and last at 0:00 by Monday's. Without a time all five rides come, with no
    // moments.
    const struct {
        std::optional<Moment_t> from;
        const char* departures;
    } cases[] = {
        {{{cMonday, {6, 5, 0}}}, "2@28 8:0, 2@28 8:30, 3@28 6:10, 2@28 7:0, 3@0 0:0"},
        {{{{12, 29, 2026}, {6, 0, 1}}}, "3@29 6:10, 2@29 7:0, 3@0 0:0"},
        {{{cMonday, {23, 59, 30}}}, "2@29 0:0, 3@0 0:0"},
        {{{{12, 29, 2026}, {0, 0, 0}}}, "3@29 6:0, 2@29 7:0, 3@0 0:0, 2@29 0:0"},
        {{}, "2@0 0:0, 2@0 0:0, 3@0 0:0, 2@0 0:0, 3@0 0:0"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.departures);
        EXPECT_EQ(Ok, MDB_get_multi_stop_adj(station.tables, 1, found, count, c.from));
        EXPECT_EQ(c.departures, Text(std::span(found).first(count)));
    }
    // `found` still holds the last case, the one without a time, whose third ride goes to Z. One
    // unit of the recipe is 256 units of a position.
    EXPECT_EQ(std::tuple(station.Strand("CITY X Z Y"), station.map.map_id, 1000 * 256),
              std::tuple(found[2].strand, found[2].map_id, found[2].position.lon));

    EXPECT_EQ(Full, MDB_get_multi_stop_adj(station.tables, 1, std::span(found).first(4), count));
    // Only the strand X Z Y leaves Z, and by 20:00 its rides are over.
    EXPECT_EQ(NotFound, MDB_get_multi_stop_adj(station.tables, 3, found, count, {{cMonday, {20}}}));
}

TEST(TransitQueries, TellWhatLeavesAPointFirst) {
    Station_t station;
    std::array<MDB_multi_departure_type, 5> found;
    std::uint8_t count = 0;
    const Moment_t from{cMonday, {8, 10, 0}};
    EXPECT_EQ(Ok, MDB_get_multi_stop_poi_adj(station.tables, station, station.PointOf(1), found,
                                             count, from));
    // The loop offers 9:00 from its first pass of X and 8:30 from its second. Both have the same
    // strand and stop, so only 8:30 stays.
    EXPECT_EQ("2@28 8:30, 2@29 0:0, 3@0 0:0", Text(std::span(found).first(count)));
    EXPECT_EQ(NotFound,
              MDB_get_multi_stop_poi_adj(station.tables, station, 1 << 16 | 1, found, count, from));
}

TEST(TransitQueries, ListTheLinesOfAPoint) {
    Station_t station;
    std::array<MDB_multi_line_info_type, 3> lines;
    std::uint8_t count = 0;
    const auto find = [&](std::uint32_t stop, std::size_t room, std::optional<Moment_t> from = {}) {
        return MDB_get_multi_stop_poi_lines(station.tables, station, station.PointOf(stop),
                                            std::span(lines).first(room), count, from);
    };
    const auto lineOf = [&](const char* strand) {
        MDB_multi_line_info_type line;
        EXPECT_EQ(Ok, FindLineOf(station.Strand(strand), station.tables, line));
        return line.line;
    };
    ASSERT_EQ(Ok, find(1, 3));
    ASSERT_EQ(3, count);
    // Sorted by offset, the lines come in the order of the services in the recipe.
    EXPECT_EQ(std::tuple(lineOf("CITY X Y"), lineOf("LOOP X Y X Y"), lineOf("ANYTIME X Z")),
              std::tuple(lines[0].line, lines[1].line, lines[2].line));
    EXPECT_EQ(Full, find(1, 2));
    // No room at all is Full as well, not an empty success.
    EXPECT_EQ(Full, find(1, 0));

    ASSERT_EQ(Ok, find(1, 3, {{cMonday, {10, 0, 0}}}));
    EXPECT_EQ(2, count) << "the loop has ended";
    // Nothing leaves Z at this hour. The departures would answer NotFound, while the lines answer
    // Ok with a count of zero.
    EXPECT_EQ(Ok, find(3, 3, {{cMonday, {20, 0, 0}}}));
    EXPECT_EQ(0, count);
}

// Each stands in two timetables: that of the day before, and that of the new day.
TEST(TransitQueries, ListAllLinesOfANight) {
    // At 0:10 on Monday each strand leaves at 0:30 by Sunday's timetable and at 6:00 by Monday's.
    // That makes 200 departures, which must fit the internal buffer of 255 before they shrink to
    // 100 lines.
    std::string recipe = "road 6 0,0 1000,0\nstop X 0,10\nstop Y 500,10\ntransit CITY.MMR\n";
    for (int line = 0; line < 100; ++line) {
        const std::string name = "N" + std::to_string(line);
        recipe += "service " + name + "\nstrand " + name + " X Y minutes=9 at=06:00,24:30\n";
    }
    TransitPlaces_t night(recipe);
    MDB_multi_node_info_type stop;
    ASSERT_EQ(Ok, MDB_get_multi_node_info(night, 1, night.map.map_id, night.tables, stop, false));
    std::array<MDB_multi_line_info_type, 100> lines;
    std::uint8_t count = 0;
    EXPECT_EQ(Ok, MDB_get_multi_stop_poi_lines(night.tables, night, stop.feature_ref, lines, count,
                                               {{cMonday, {0, 10, 0}}}));
    EXPECT_EQ(100, count);
}

}  // namespace
}  // namespace unt::testing
