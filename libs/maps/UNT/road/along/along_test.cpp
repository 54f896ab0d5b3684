/*
 * Checks the search for points, sublinks, nearest places and lines along links, on small maps that
 * are built from text. The fixture runs its tests for both formats and shares one winding road of
 * three lines, 400 + 300 + 400 + 500 = 1600 units long; the tests outside it build maps of their
 * own. Most results become short texts after rounding to units of 256 semicircles, so small
 * differences in the computed positions do not fail a test. LinesOf() walks a way from its first
 * line up to NotFound.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "UNT/core/math/geometry.h"
#include "UNT/road/along/cross_references.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/along/net_lines.h"
#include "UNT/road/links/testing.h"
#include "UNT/tile/regions/walk.h"

namespace unt::testing {
namespace {

using Point_t = mdb_link_pnt_info_tag_type;
using Lines_t = std::vector<std::string>;
constexpr std::uint16_t cMode = shape_mode::gcAllPoints;
// The ring starts and ends at 0,0, so this place lies both at 0 and at 4 * 400 = 1600 along it.
// Two tests below rest on that tie.
constexpr char cRoundabout[] =
    "node B 400,400\n road 12 0,0 400,0 B 0,400 0,0 lines=2 one-way name=ring";

// Rounds to the nearest unit: 383 gives 1 and 384 gives 2. The type is unsigned, so the argument
// must not be below 0.
int Units(std::uint32_t semicircles) {
    return (semicircles + 128) / 256;
}

scposn_type Rounded(const scposn_type& p) {
    return At((p.lon + 128) >> 8, (p.lat + 128) >> 8);
}

// "position line.segment along"
std::string Summary(const Point_t& p) {
    return Described(Rounded(p.posn)) + " " + std::to_string(p.line_ndx) + "." +
           std::to_string(p.seg_ndx) + " " + std::to_string(Units(p.along));
}

std::string Summary(const MDB_sublink_type& s) {
    return std::to_string(s.start_line) + "." + std::to_string(s.start_pnt) + " " +
           std::to_string(s.end_line) + "." + std::to_string(s.end_pnt) + " " +
           std::to_string(Units(s.Length()));
}

class Along : public ::testing::TestWithParam<const char*> {
protected:
    Lines_t LinesOf(const MDB_lnk_dscrptr_type& way, bool inSearchBox = false) {
        MDB_netline_ws_type ws;
        // The same workspace goes through the whole walk, so the choice is made before the first
        // line is asked for. A status other than Ok or NotFound also ends the loop and then fails
        // the test.
        ws.use_srch_box = inSearchBox;
        Lines_t lines;
        Status_t status = MDB_get_1st_net_line(town, line, cMode, way, ws);
        for (; status == Status_t::Ok; status = MDB_get_nxt_net_line(town, line, cMode, way, ws)) {
            std::ranges::transform(line.shape.points, line.shape.points.begin(), Rounded);
            lines.push_back(Described(line.shape.points));
        }
        EXPECT_EQ(Status_t::NotFound, status);
        return lines;
    }

    Town_t town{GetParam(), gcWindingRoad};
    const std::uint32_t main = town.Link("main");
    MDB_uline_type line;
};

INSTANTIATE_TEST_SUITE_P(, Along, ::testing::Values("format=1", "format=2"));

TEST_P(Along, PointsByPositionAndByDistanceWithAndWithoutCache) {
    // The positions lie beside the road and must lead to the same points as the distances. 700,280
    // drops to 700,300, which is 400 + 300 + 300 = 1000 along.
    const struct {
        scposn_type position;
        std::uint32_t distance;
        const char* expected;
    } cases[] = {{At(-30, -30), 0, "0,0 0.0 0"},
                 {At(250, -20), 250, "250,0 0.1 250"},
                 {At(700, 280), 1000, "700,300 1.1 1000"},
                 {At(900, 100), 1300, "800,100 2.0 1300"}};
    std::vector<mdb_line_cache_type> cache;
    // Three passes: without a cache, with an empty one, and with the one that the second pass has
    // used. They must agree, and the cache ends with three elements, as many as the road has
    // lines.
    for (auto* const kept : {decltype(&cache)(), &cache, &cache}) {
        for (const auto& c : cases) {
            const std::uint32_t distance = c.distance * 256;
            for (const LinkPointQueries_t& query :
                 {LinkPointQueries_t{.positions = {&c.position, 1}},
                  LinkPointQueries_t{.distances = {&distance, 1}}}) {
                Point_t found;
                ASSERT_EQ(Status_t::Ok,
                          mdb_get_link_points(town, line, cMode, main, query, {&found, 1}, kept));
                EXPECT_EQ(c.expected, Summary(found));
            }
        }
    }
    EXPECT_EQ(3, cache.size());
}

TEST_P(Along, HintsDecideTiesAndAStrangeLineAnswersNothing) {
    Town_t ring(GetParam(), cRoundabout);
    const scposn_type closing[] = {At(0, 0), At(0, 0), At(0, 0)};
    // The three queries ask for the same place. A hint of 0 picks the start. 900 is 900 from the
    // start but only 700 from the end, so it picks 1600.
    const std::uint32_t hints[] = {0, 900 * 256, 0};
    // The third query names a line that the link does not have. The call still succeeds, and only
    // this point stays unanswered.
    const std::uint32_t refs[] = {gcNone, gcNone, FeatureRef(1, 9)};
    std::array<Point_t, 3> found;
    ASSERT_EQ(Status_t::Ok, mdb_get_link_points(ring, line, cMode, ring.Link("ring"),
                                                {closing, hints, refs}, found));
    EXPECT_EQ("0,0 0.0 0", Summary(found[0]));
    EXPECT_NEAR(gcQuarterTurn, found[0].heading, 1 << 20);
    EXPECT_EQ("0,0 1.1 1600", Summary(found[1]));
    EXPECT_EQ(Point_t::cUnanswered, found[2].dist);
}

TEST_P(Along, ADistanceBeyondTheEndGivesTheLastPoint) {
    // This is 65536 units on a road of 1600. The last piece runs from 800,300 to 800,-200, hence
    // the direction South.
    const std::uint32_t far = 1 << 24;
    Point_t found;
    ASSERT_EQ(Status_t::Ok,
              mdb_get_link_points(town, line, cMode, main, {.distances = {&far, 1}}, {&found, 1}));
    EXPECT_EQ("800,-200 2.1 1600", Summary(found));
    EXPECT_EQ(Direction_t::South, Direction_t(found.one_way));
}

TEST_P(Along, AStartWhereARoundaboutClosesLiesBeforeItsGoal) {
    Town_t ring(GetParam(), cRoundabout);
    MDB_sublink_type sublink;
    // If the start were taken as the closing point at 1600, the way to 400 would be 1200 long and
    // run against the one-way direction.
    ASSERT_EQ(Status_t::Ok, MDB_get_sublink(ring, line, cMode | shape_mode::gcKeepExtraBits,
                                            ring.Link("ring"), {At(0, 0), At(400, 0)}, 0, sublink));
    EXPECT_EQ(400, Units(sublink.Length()));
}

TEST_P(Along, SublinksBetweenSegmentPointsAndNodes) {
    MDB_sublink_type sublink;
    SublinkEnds_t ends;
    // The road has the segment points 0 to 4, which lie at 0, 100, 700, 1100 and 1600. From 4 back
    // to 1 it is 1500; index 5 is beyond the last one and fails.
    ASSERT_EQ(Status_t::Ok,
              MDB_get_sublink_aseg_idxs(town, line, cMode, main, {4, 1}, ends, sublink));
    EXPECT_EQ("2.1 0.1 1500", Summary(sublink));
    EXPECT_EQ((SublinkEnds_t{At(800, -200), At(100, 0)}), ends);
    ASSERT_EQ(Status_t::Ok,
              MDB_get_sublink_aseg_idxs(town, line, cMode, main, {0, 2}, ends, sublink));
    EXPECT_EQ("0.0 1.0 700", Summary(sublink));
    EXPECT_EQ(Status_t::Failure,
              MDB_get_sublink_aseg_idxs(town, line, cMode, main, {0, 5}, ends, sublink));

    // A node, where one is given, takes the place of the position at that end. D lies at 1600 and
    // B at 700, which makes 900. Without nodes, the positions at 250 and 1100 make 850. An unknown
    // node gives a sublink of length 0 and not a failure.
    const struct {
        std::array<std::uint32_t, 2> nodes;
        const char* expected;
    } cases[] = {{{town.Node("D"), town.Node("B")}, "2.1 0.3 900"},
                 {{gcNone, town.Node("C")}, "0.2 1.2 700"},
                 {{gcNone, gcNone}, "0.2 2.0 850"},
                 {{town.Node("A"), 1 << 20}, "0.0 0.0 0"}};
    for (const auto& c : cases) {
        ASSERT_EQ(Status_t::Ok,
                  MDB_get_sublink_nodes(town, line, cMode, main, {At(250, 0), At(800, 300)},
                                        c.nodes, sublink));
        EXPECT_EQ(c.expected, Summary(sublink));
    }

    ASSERT_EQ(Status_t::Ok,
              MDB_get_sublink(town, line, cMode, main, ends, sublink_flag::gcWholeLink, sublink));
    EXPECT_EQ("2.1 0.0 1600", Summary(sublink));

    std::vector<scposn_type> points;
    // The points come in the order of the link, although the segment points are asked for from 3
    // to 1. The stars stand at segment points.
    ASSERT_EQ(Status_t::Ok, MDB_get_link_aseg_line(town, main, 3, 1, true, points));
    EXPECT_EQ("100,0* 400,0 400,300* 600,300 800,300*", Described(points));
}

TEST_P(Along, CrossReferencesDifferInTheirTies) {
    MDB_nrst_linfo_type found{.net_ofs = main};
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_xref(town, At(390, 310), line, cMode, found));
    EXPECT_EQ(std::tuple(0, 2, SegmentPlace_t::Last),
              std::tuple(found.feature_ref, found.seg_ndx, found.seg_pos));
    EXPECT_EQ(Direction_t::North, Direction_t(found.one_way));
    MDB_nrst_aseg_type point;
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_xref_aseg(town, At(390, 310), line, cMode, found, &point));
    EXPECT_EQ(std::tuple(1, 0, SegmentPlace_t::Between),
              std::tuple(found.feature_ref, found.seg_ndx, found.seg_pos));
    EXPECT_EQ(std::tuple(2, SegmentPlace_t::First), std::tuple(point.seg_pnt_cnt, point.aseg_pos));
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_xref_aseg(town, At(410, 100), line, cMode, found, &point));
    EXPECT_EQ(std::tuple(1, SegmentPlace_t::Between),
              std::tuple(point.seg_pnt_cnt, point.aseg_pos));
}

TEST_P(Along, TheLinesOfASublink) {
    // A start or goal beside the road is part of the result, together with its foot on the road:
    // 700,320 is followed by 700,300. Where the line changes, both lines have the shared point,
    // such as 400,300 in the first case.
    const struct {
        SublinkEnds_t ends;
        Lines_t expected;
    } cases[] = {{{At(250, 0), At(800, 100)},
                  {"250,0 400,0 400,300", "400,300 600,300 800,300", "800,300 800,100"}},
                 {{At(700, 320), At(50, -20)},
                  {"700,320 700,300 600,300 400,300", "400,300 400,0 100,0 50,0 50,-20"}},
                 {{At(400, 100), At(200, 0)}, {"400,100 400,0 200,0"}},
                 {{At(300, 10), At(200, 0)}, {"300,10 300,0 200,0"}}};
    for (const auto& c : cases) {
        MDB_sublink_type sublink;
        ASSERT_EQ(Status_t::Ok, MDB_get_sublink(town, line, cMode, main, c.ends, 0, sublink));
        MDB_lnk_dscrptr_type way{
            .start_posn = c.ends[0], .end_posn = c.ends[1], .lnk_id = main, .sublink = &sublink};
        EXPECT_EQ(c.expected, LinesOf(way));
        MDB_set_srch_bbox(town, At(800, 150), 256, 0);
        // Only the first walk passes 800,150, and with the box just one of its lines is given. The
        // address tells which case is running.
        EXPECT_EQ(&c == cases ? 1 : 0, LinesOf(way, true).size());
    }
    // Without a link, the way is one straight line between its two ends.
    EXPECT_EQ(Lines_t{"1,2 3,4"}, LinesOf({.start_posn = At(1, 2), .end_posn = At(3, 4)}));
}

TEST_P(Along, AListOfLinks) {
    Town_t chain(GetParam(),
                 "node M 200,0\n road 6 0,0 100,0 M 300,0 400,0 lines=2 name=a\n"
                 "road 6 400,300 400,0 name=b\n road 6 400,300 500,300 900,300 name=c");
    // LinesOf() uses the fixture's town, so this gets the work area of the chain. Only the base
    // part is assigned.
    static_cast<MDB_work_area_type&>(town) = chain;
    // The second road is drawn from 400,300 to 400,0. Walked backwards, it joins the end of the
    // first to the start of the third.
    const std::uint32_t links[] = {chain.Link("a"), chain.Link("b") | gcLinkIsWalkedBackwards,
                                   chain.Link("c")};
    const MDB_lnk_list_type list{.kind = MDB_lnk_list_type::Kind_t::List,
                                 .start_posn = At(350, 0),
                                 .end_posn = At(600, 300),
                                 .links = links,
                                 .start_dist = 350 * 256,
                                 .end_dist = 200 * 256};
    EXPECT_EQ((Lines_t{"350,0 400,0", "400,0 400,300", "400,300 500,300 600,300"}), LinesOf(list));
    // Distances count from the start of the list, which is 350 along the first road. The place on
    // the third road thus lies at 50 + 300 + 50 = 400.
    for (const auto& [name, at, along] :
         {std::tuple{"a", At(380, 0), 30}, {"b", At(400, 100), 150}, {"c", At(450, 300), 400}}) {
        MDB_nrst_nlinfo_type found{.nrst_pnt = at};
        line.net_ofs = chain.Link(name);
        ASSERT_EQ(Status_t::Ok, get_dist_along_net(town, line, cMode, list, found));
        EXPECT_EQ(along, Units(found.along));
    }
    MDB_nrst_nlinfo_type beside;
    town.srch_bbox = gcWorldBox;
    ASSERT_EQ(Status_t::Ok, MDB_get_dist_along_net(town, At(407, 100), line, cMode, list, beside));
    EXPECT_EQ(150, Units(beside.along));
    EXPECT_EQ(7, Units(beside.dist));
}

TEST(AlongClassic, AListPassesOverLinesWhoseRegionIsOutsideTheSearchBox) {
    Town_t town("", R"(road 6 0,0 100,0 200,0 300,0 400,0 lines=1,2,3 name=a
        road 6 400,0 400,100 400,200 lines=1 name=b)");
    const std::uint32_t links[] = {town.Link("a"), town.Link("b")};
    const MDB_lnk_list_type list{.kind = MDB_lnk_list_type::Kind_t::List,
                                 .start_posn = At(50, 0),
                                 .end_posn = At(400, 150),
                                 .links = links};
    const auto starts = [&](const scposn_type& centre) {
        MDB_set_srch_bbox(town, centre, 256, 0);
        std::vector<scposn_type> points;
        MDB_uline_type line;
        MDB_netline_ws_type ws;
        // The first call must be the one that begins a walk; from then on `step` is the function
        // that continues it.
        for (auto step = MDB_get_1st_net_line; step(town, line, cMode, list, ws) == Status_t::Ok;
             step = MDB_get_nxt_net_line) {
            points.push_back(line.shape.points.front());
        }
        return Described(points);
    };
    EXPECT_EQ("50,0 100,0 200,0 300,0 400,0 400,100", starts(At(200, 50)));
    // The first line, the last of each link and the whole last link are always given.
    EXPECT_EQ("50,0 300,0 400,0 400,100", starts(At(9000, 9000)));
}

TEST(AlongClassic, DistancesAreScaledToTheStoredLength) {
    Town_t town("", "road 6 0,0 400,0 length=2000 unrouted name=road");
    MDB_uline_type line;
    std::uint32_t toNearest = 0, length = 0;
    // The place is at 100 of 400 drawn units, and 209 is a quarter of 837: the share along the
    // drawn line is carried over to the stored length.
    ASSERT_EQ(Status_t::Ok, mdb_get_distances(town, town.Link("road"), At(100, 9), line, cMode,
                                              toNearest, length));
    EXPECT_EQ(std::pair(209, 837), std::pair(Units(toNearest), Units(length)));
}

TEST(AlongClassic, ALineOfAnotherLevelLeadsToThoseOfTheCurrentOne) {
    FolderHost_t host(map_writer::MakeFiles(R"(tile T
        level 1 bits=20
        region
        line 3 0,0 320,0
        level 0
        road 6 0,0 100,0 200,0 300,0 lines=1,2 top=1)"),
                      3);
    MDB_work_area_type wa;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    wa.cur_lvl = 0;
    MDB_uline_type line;
    MDB_nrst_linfo_type found;
    // The named line is of level 1 while level 0 is current, so the answer is the road's line
    // nearest to 150,5. The next call names a line of level 0 and stays with it, although another
    // one is nearer.
    ASSERT_EQ(Status_t::Ok, MDB_xref_line(wa, FeatureRef(1, 2), At(150, 5), line, cMode, found));
    EXPECT_EQ(FeatureRef(2, 2), found.feature_ref);
    EXPECT_EQ("100,0 200,0", Described(line.shape.points));
    ASSERT_EQ(Status_t::Ok, MDB_xref_line(wa, FeatureRef(2, 1), At(150, 5), line, cMode, found));
    EXPECT_EQ(At(100, 0), found.nrst_pnt);
    EXPECT_EQ(Status_t::NotFound,
              MDB_xref_line(wa, FeatureRef(1, 1), At(0, 0), line, cMode, found));
}

// The way has the value 0x12 up to 300 east, and 0x34 from there.
TEST(NetLineSplits, StayWhereTheyAreOnTheGround) {
    // A point is added at 300, with the value of the piece that the walk is leaving: 12 on the way
    // east, 34 on the way back. In the last case the mode has 5 in place of 99; there the point is
    // left out and the values are 0.
    const struct {
        int from, to;
        std::uint16_t points;
        const char* expected;
    } cases[] = {{50, 700, 99, "50:12 200:12 300:12 455:34 700:34"},
                 {700, 50, 99, "700:34 455:34 300:34 200:12 50:12"},
                 {50, 400, 99, "50:12 200:12 300:12 400:34"},
                 {50, 250, 99, "50:12 200:12 250:12"},
                 {350, 700, 99, "350:34 455:34 700:34"},
                 {250, 400, 99, "250:12 300:12 400:34"},
                 {400, 250, 99, "400:34 300:34 250:12"},
                 {50, 700, 5, "50:0 200:0 455:0 700:0"}};
    Town_t town("format=2", "road 6 0,0 200,0 455,0 800,0 name=road");
    MDB_ulnk_hdr_type link = town.Header("road");
    const std::string splits = Hex("34 00 03  12 64 01  02");
    town.net_file = FileOf(town.files.at("T.NET") + splits);
    town.lnk_geo_cb = [](MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t, bool&,
                         void*) {
        line.shape.points = {At(0, 0), At(200, 0), At(455, 0), At(800, 0)};
        // Refers to the last of the appended bytes, counted from lnk2_ofs.
        line.lnk_ref = wa.net_file.Size() - 1 - wa.lnk2_ofs;
        return Status_t::Ok;
    };
    for (const auto& c : cases) {
        MDB_uline_type line;
        MDB_sublink_type sublink;
        const MDB_lnk_dscrptr_type way{.start_posn = At(c.from, 0),
                                       .end_posn = At(c.to, 0),
                                       .lnk_id = link.lnk_id,
                                       .sublink = &sublink};
        ASSERT_EQ(Status_t::Ok, MDB_get_sublink(town, line, cMode, link.lnk_id,
                                                {way.start_posn, way.end_posn}, 0, sublink));
        MDB_netline_ws_type ws;
        ASSERT_EQ(Status_t::Ok, MDB_get_1st_net_line(town, line, c.points | gcWithSplits, way, ws));
        std::ostringstream text;
        for (const scposn_type& p : line.shape.points) {
            // The value is in the low four bits of the coordinates: 0x12 is 1 in lat and 2 in lon,
            // too little to change the rounded position. The base must go back to decimal for
            // every point, as std::hex stays set.
            text << (text.tellp() > 0 ? " " : "") << std::dec << Units(p.lon) << ":" << std::hex
                 << (p.lat % 16 * 16 + p.lon % 16);
        }
        EXPECT_EQ(c.expected, text.str());
    }
}

}  // namespace
}  // namespace unt::testing
