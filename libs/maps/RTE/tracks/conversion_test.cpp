#include "RTE/tracks/conversion.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

#include "RTE/tracks/entries.h"
#include "RTE/tracks/testing.h"

namespace unt {
namespace {

using namespace testing;
using ::testing::MatchesRegex;
using enum RouteCode_t;
using Kind_t = trk::PointKind_t;

//        D--z--E
//        y     w      p runs 19 m north of a and b, and leads nowhere
//  A--a--B--b--C--c--F (edge) --d--G
std::string Roads(const std::string& b = "") {
    return R"(
    tile 1 id=1 family=7 format=2
    level 0
    node A 0,0
    node B 500,0
    node C 1000,0
    node D 500,500
    node E 1000,500
    node F 1500,0 edge
    road 6 A B name=a
    road 6 B C name=b )" +
           b + R"(
    road 6 C F name=c
    road 6 B D name=y
    road 6 D E name=z
    road 6 E C name=w
    road 6 300,8 700,8 name=p
    point 42 -1000,-1000
    point 42 0,2000
    tile 2 id=2 family=7
    level 0
    node F 1500,0 edge
    node G 2500,0
    road 6 F G name=d
    point 42 2000,-100
    point 42 2000,100)";
}

struct Tracked_t : Land_t {
    explicit Tracked_t(const std::string& recipe = Roads()) : Land_t(recipe) {
        request.start_info.max_dist = 50;
    }

    // A letter an entry: '.' off the roads, '<' and '>' where the route comes onto them and leaves
    // them, and before the link's name 'U' for a turn back and '|' at a map's edge. Or the code.
    std::string Convert(const std::vector<scposn_type>& track, bool exact = false) {
        const MDB_rte_trk_2_arte_opts_type options{exact};
        const RouteCode_t code = MDB_trk_2_arte_opt(request, track.data(), track.size(), &options);
        EXPECT_EQ(0, host.OpenFiles());
        std::string text = code == Ok ? "" : std::to_string(static_cast<int>(code));
        for (const MDB_rte_node_id_type& entry : request.Nodes()) {
            using namespace trk::entry_kind;
            const std::uint8_t kind = trk::KindOf(entry);
            if (kind == gcOffRoad) {
                text += entry.map_id == 0 ? "." : ">";
                continue;
            }
            text += kind == gcOntoRoad ? "<" : kind == gcTurnBack ? "U" : "";
            const auto& links = ids.at(std::to_string(entry.map_id)).links;
            text += entry.link_id == gcNoId24 ? "|" : NameIn(links, entry.link_id);
        }
        return text;
    }

    std::size_t CountAt(const scposn_type& place) const {
        return std::ranges::count_if(request.Nodes(), [&](const auto& entry) {
            return trk::PointAt(entry.position) == place;
        });
    }
};

TEST(Track, FollowsTheRoadsThatItTook) {
    Tracked_t land;
    const Track_t roundTheBlock =
        Track_t(100, 1).To(499, 1).To(499, 501).To(1001, 501).To(1001, 1).To(2400, 1);
    EXPECT_EQ(".<ayzwc|d>.", land.Convert(roundTheBlock));
    EXPECT_NEAR(3300 * 2.3887, land.request.route->total_distance, 30);
    EXPECT_NEAR(3300 * 2.3887 / 11.1, land.request.route->total_time, 15);
    EXPECT_EQ(".<ayzwc|d>.", land.Convert(roundTheBlock, true));

    // For a while it is nearer to the road that leads nowhere.
    EXPECT_EQ(".<abc>.", land.Convert(Track_t(100, 1).To(350, 6).To(650, 6).To(1400, 1)));
    // Few points, far apart.
    EXPECT_EQ(".<abc>.", land.Convert(Track_t(0, 1).To(1400, 1, 200)));
    EXPECT_THAT(land.Convert(Track_t(100, -1).To(900, -1).To(100, -1)),
                MatchesRegex(R"(\.<abUba>\.)"));
}

TEST(Track, AReceiversJitterDoesNotLeadItAstray) {
    Tracked_t land;
    std::mt19937 random(1);
    Track_t track = Track_t(100, 0).To(500, 0).To(500, 500).To(900, 500);
    for (scposn_type& point : track) {
        const auto jitter = [&] { return static_cast<int>(random() % 1024) - 512; };
        point = trk::PointAt({point.lat + jitter(), point.lon + jitter()});
    }
    track.insert(track.begin() + 20, 5, track[20]);
    EXPECT_THAT(land.Convert(track), MatchesRegex(R"(\.+<ayz>\.)"));
}

TEST(Track, StaysOffARoadThatItOnlyCrossesTouchesOrMayNotTake) {
    Tracked_t land(Roads("one-way"));
    const auto offRoad = MatchesRegex(R"(\.+)");
    EXPECT_THAT(land.Convert(Track_t(200, -500).To(200, 500)), offRoad);
    EXPECT_THAT(land.Convert(Track_t(100, -900).To(100, -1).To(200, -1).To(200, -900)), offRoad);
    EXPECT_EQ(0, land.request.route->total_distance);

    const Track_t wrongWay = Track_t(950, -1).To(750, -1);
    EXPECT_THAT(land.Convert(wrongWay), offRoad);
    land.request.config.vehicle_type = vehicle::gcPedestrian;
    EXPECT_EQ(".<b>.", land.Convert(wrongWay));
}

TEST(Track, LeavesTheRoadForEachVia) {
    Tracked_t land;
    EXPECT_EQ(".<a>>><ab>.", land.Convert(Track_t(50, -1).To(200, -12).Via().To(900, -1)));
    EXPECT_EQ(2, land.CountAt(Place(200, -12)));

    // No probe is used at a junction, so this one is added afterwards.
    EXPECT_THAT(land.Convert(Track_t(50, -1).To(1001, -2).Via().To(1400, -1)),
                MatchesRegex(R"(\.<abc?>>><[bc]c?>\.)"));
    EXPECT_EQ(2, land.CountAt(Place(1001, -2)));
    EXPECT_NEAR(1350 * 2.3887, land.request.route->total_distance, 30);

    // Between it and the next via there may be no probe. It never comes before the one that it
    // follows, even where the way has passed its roads only there.
    EXPECT_EQ(".<abc>>><c>>><c>.",
              land.Convert(Track_t(50, -1).To(1001, -2).Via().To(1040, -1, 99).Via().To(1400, -1)));
    EXPECT_EQ(
        ".<ab>>><bc>.",
        land.Convert(Track_t(50, -1).To(600, -1).Via().To(499, -1, 999).Via().To(1400, -1, 999)));

    EXPECT_EQ(".......", land.Convert(Track_t(0, 900).To(500, 900).Via().To(900, 900)));
    EXPECT_EQ(2, land.CountAt(Place(500, 900)));
}

TEST(Track, SegmentsSayWhereItIsOnTheRoads) {
    Tracked_t land;
    // At an unchanging distance the latch would wait for ever.
    EXPECT_THAT(land.Convert(Track_t(50, -9).To(400, -9)), MatchesRegex(R"(\.+)"));
    Track_t track = Track_t(50, -9).Mark(Kind_t::SegmentStart).To(200, -9);
    EXPECT_EQ("<a>.", land.Convert(track));

    // Off to a via, and back to where it broke off.
    track.Mark(Kind_t::SegmentEnd).To(200, -300, 999).Via().To(200, -9, 999);
    track.Mark(Kind_t::SegmentStart).To(190, -9);
    EXPECT_THAT(land.Convert(Track_t(track).To(50, -9)), MatchesRegex(R"(<a>>><a(Ua)?>\.)"));
    EXPECT_EQ(2, land.CountAt(Place(200, -300)));

    // The points behind a segment's start are passed over up to a mark, which must come.
    track.pop_back();
    EXPECT_EQ("1", land.Convert(track.To(300, -9)));
    track.back().lat |= trk::gcEndsScan;
    EXPECT_EQ("<a>>><ab>.", land.Convert(track.To(900, -9)));
}

// The first map's road and box go on where its area ends. Beyond the two detailed maps there is
// only the base map.
TEST(Track, TakesTheRoadsOfTheMapInWhoseAreaItLies) {
    Tracked_t land(R"(
        tile 1 id=1 family=7 properties=1
        level 0
        road 6 0,0 2000,0 name=a
        area 75 0,-500 0,500 1000,500 1000,-500
        tile 2 id=2 family=8
        level 0
        road 6 1000,2 2000,2 name=b
        point 42 1000,-500
        point 42 1000,500
        tile 9 id=9
        level 0
        road 6 0,1 9000,1 name=c
        point 42 0,-500
        point 42 0,500)");
    for (const bool exact : {false, true}) {
        SCOPED_TRACE(exact);
        EXPECT_EQ(".<a>.", land.Convert(Track_t(100, 1).To(900, 1), exact));
        EXPECT_EQ(".<b>.", land.Convert(Track_t(1200, 1).To(1900, 1), exact));
        EXPECT_EQ(".<c>.", land.Convert(Track_t(3000, 1).To(5000, 1), exact));
    }
}

TEST(Track, CrossesTheMeridiansAtWhichLongitudesChangeTheirSign) {
    for (const int meridian : {0, 8388608}) {
        Tracked_t land("tile 1 id=1\nlevel 0\nroad 6 name=a " + std::to_string(meridian - 500) +
                       ",0 " + std::to_string(meridian + 500) + ",0");
        EXPECT_EQ(".<a>.", land.Convert(Track_t(meridian - 15, 0).To(meridian + 405, 0)));
        EXPECT_EQ(".<a>.", land.Convert(Track_t(meridian - 405, 0).To(meridian + 45, 0), true));
    }
}

TEST(Track, KeepsTheShapeOfALongWayAcrossCountryOrAsksForMoreRoom) {
    Tracked_t land;
    Track_t track = Track_t(0, 9000).To(70000, 9000, 1).To(70000, 9500).To(0, 9000, 1000);
    ASSERT_THAT(land.Convert(track), MatchesRegex(R"(\.{5,6})"));
    EXPECT_EQ(1, land.CountAt(Place(70000, 9000)));
    EXPECT_EQ(1, land.CountAt(Place(70000, 9500)));

    Track_t zigzag(0, 9000);
    for (int i = 1; i < 1000; ++i) {
        zigzag.To(i * 10, 9000 + i % 2 * 10, 99);
    }
    land.request.SetBufferSize(50'000);
    EXPECT_EQ("2", land.Convert(zigzag));
}

TEST(Track, InEverLessMemoryItIsWholeOrAsksForMore) {
    Tracked_t land;
    const Track_t track = Track_t(100, 1).To(499, 1).To(499, 501).To(900, 501);
    std::set<std::string> answers;
    for (std::size_t size = 100'000; size > 0; size = size * 9 / 10) {
        land.request.SetBufferSize(size);
        answers.insert(land.Convert(track));
    }
    EXPECT_THAT(answers, ::testing::ElementsAre(".<ayz>.", "2"));
}

TEST(Track, ReportsItsProgressAndCanBeCancelled) {
    Tracked_t land;
    const Track_t track = Track_t(100, 1).To(400, 1).To(400, -3000);
    static std::vector<int> percents;
    static std::size_t patience;
    land.request.notify_cb = [](std::uint8_t, auto*, auto*, std::uint8_t percent, void*) {
        percents.push_back(percent);
        return percents.size() < patience;
    };
    const auto convert = [&](std::uint32_t count, std::size_t calls) {
        percents.clear();
        patience = calls;
        return MDB_trk_2_arte_opt(land.request, track.data(), count);
    };
    ASSERT_EQ(Ok, convert(track.size() | gcQuarterProgress, 9999));
    EXPECT_EQ(24, percents.back());
    for (std::size_t calls = 1; calls < 9; ++calls) {
        EXPECT_EQ(Failure, convert(track.size(), calls));
        EXPECT_EQ(calls, percents.size());
    }
    EXPECT_EQ(Failure, convert(1, 9999));
    land.request.notify_cb = nullptr;
    EXPECT_EQ("3", land.Convert(track));
}

// Whatever the marks, the conversion ends, reads no point beyond the track, and ends where that
// does.
TEST(Track, TakesAnyMarksAnywhere) {
    Tracked_t land;
    std::mt19937 random(7);
    for (int round = 0; round < 400; ++round) {
        std::vector<scposn_type> track(2 + random() % 12);
        int east = 440, north = 0;
        for (scposn_type& point : track) {
            east += random() % 3 * 15;
            north = random() % 8 == 0 ? -60 : random() % 2;
            point = Place(east, north);
            point.lat |= random() % 2 == 0 ? random() % 32 : 0;
        }
        if (const std::string text = land.Convert(track, round % 2 == 0); text != "1") {
            ASSERT_NE(nullptr, land.request.route) << round << ": " << text;
            EXPECT_EQ(track.back(), land.request.Nodes().back().position);
        }
    }
}

}  // namespace
}  // namespace unt
