/*
 * Checks how a map hands out its roads: as links that join stored lines into one run of points, as
 * polylines between two places on a link, and through nodes, labels, house numbers, exits and
 * nearest-feature searches. The fixture builds a small map family from a text recipe and opens it
 * afresh for each test. LineNear sets the map's search box and asks for the nearest line, and
 * HighStreet turns that answer into a link. Tests that need another layout make a family of their
 * own instead of changing the shared recipe.
 */
#include <gmock/gmock.h>

#include "MPL/exception.h"
#include "MPL/factory/link.h"
#include "MPL/factory/map_reference.h"
#include "MPL/testing.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/crossings.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/graph/link_nodes.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::ElementsAre;

// In the second format a road is stored as one line for each stretch between nodes.
class Roads : public ::testing::Test {
protected:
    template <typename Points>
    static std::vector<int> Eastings(const Points& points) {
        std::vector<int> units;
        for (const geo::Position_t point : points) {
            // A unit of the recipe is 256 units of the map, so the recipe's 100 is stored as 25600
            // and comes back as 100. The division drops any remainder.
            units.push_back(point.Lon() / 256);
        }
        return units;
    }

    // The box is narrowed to 50 recipe units around the position and stays so after the return,
    // which matters to a later search of the same map. A miss is noted with EXPECT, because ASSERT
    // can't be used in a function that returns a value.
    unt::MDB_nrst_linfo_type LineNear(const geo::Position_t& position) const {
        unt::MDB_uline_type line;
        unt::MDB_nrst_linfo_type nearest;
        mMap.SearchCircle({position, 50 * 256});
        EXPECT_TRUE(mMap.GetNrstLines(position, line, nearest, 25));
        return nearest;
    }
    // The place is beside the first stretch, but net_ofs names the link as a whole, so the second
    // stretch comes with it.
    Link_t HighStreet(Link_t::Direction_t direction) const {
        return {mReference, LineNear(At(50, 0)).net_ofs, unt::gcFullResolution, direction};
    }

    // The order of these three members matters: the map is opened from the family, and the
    // reference is made from the map. High Street has a node at 200,0, where the second road
    // begins, and so is stored as two lines of three and four points.
    const MadeFamily_t mFamily{gcProduct + R"(
        leaf 1
        tile T format=2
        road 6 label="HIGH ST" numbers=1-21/2-20,23-41/22-40 0,0 100,9 200,0 300,9 400,9 500,0
        road 9 200,0 200,400
        area 1 label=TOWN -50,-50 600,-50 600,500 -50,500
        area 2 label=PARK 0,0 90,0 90,90 0,90
        point 0x2A label="CAFÉ" 110,20
        point 0x2A label=INN 60,20)"};
    const Map_t mMap = mFamily.Open();
    const MapReference_t mReference{mMap};
};

TEST_F(Roads, ALinkIsOneRunOfPointsInEitherDirection) {
    const Link_t link = HighStreet(Link_t::AsStored);
    // The node at 200 appears twice, since both lines store it: 3 + 4 = 7 points.
    EXPECT_THAT(Eastings(link), ElementsAre(0, 100, 200, 200, 300, 400, 500));
    EXPECT_EQ(7, link.max_size());
    EXPECT_EQ(L"High St", link.Label());
    EXPECT_FALSE(link.IsRamp() || link.IsUnnamed());
    EXPECT_EQ(At(500, 0), link.back());
    // Stepping beyond either end leaves the iterator where it is.
    EXPECT_EQ(link.begin(), --link.begin());
    EXPECT_EQ(link.end(), ++link.end());
    EXPECT_EQ(link.end(), link.find(0, 3));
    EXPECT_EQ(link.end(), link.find(2, 0));
    EXPECT_THAT(Eastings(HighStreet(Link_t::Reversed)),
                ElementsAre(500, 400, 300, 200, 200, 100, 0));

    const Link_t ramp(mReference, LineNear(At(200, 300)).net_ofs, unt::gcFullResolution,
                      Link_t::AsStored);
    EXPECT_TRUE(ramp.IsRamp() && ramp.IsUnnamed());
}

// Only a damaged map has such lines, so the test empties them itself.
TEST_F(Roads, LinesWithoutPointsAreSteppedOver) {
    const std::vector<int> remaining[] = {{200, 300, 400, 500}, {0, 100, 200}};
    for (const int emptied : {0, 1}) {
        // A new link in each pass, so that the line emptied in the first pass is whole again in
        // the second.
        Link_t link = HighStreet(Link_t::AsStored);
        const_cast<unt::MDB_uline_type&>(link.lines_begin()[emptied]).shape.points.clear();
        std::vector<int> expected = remaining[emptied];
        EXPECT_EQ(expected, Eastings(link));
        EXPECT_EQ(link.begin(), --link.begin());
        std::ranges::reverse(expected);
        // Both ends of a polyline are included, so the walk starts at the last real point and not
        // at end().
        EXPECT_EQ(expected, Eastings(link.polyline(--link.end(), link.begin())));
    }
}

TEST_F(Roads, LinesAreCountedInTheStoredOrderAndOnlyWhereTheyAreDrawn) {
    const MadeFamily_t family(gcProduct + R"(
        leaf 1
        tile T
        level 2 bits=16 inherited
        region
        level 1 bits=20
        line 1 0,0 160,160
        level 0
        road 6 lines=1 0,0 100,9 200,0)");
    const MapReference_t reference(family.Open());
    const Map_t& map = reference.Map();
    std::vector<Line_t> lines;
    for (const Line_t& line : map.FindLines({unt::gcFullResolution, unt::gcWorldBox})) {
        lines.push_back(line);
    }
    const std::uint32_t linkId = lines.at(0).net_ofs;
    unt::MDB_ulnk_hdr_type header;
    map.GetLnkHdr(linkId, true, header);
    // The two lines found at full resolution belong to one link, and their indexes follow the
    // order in which the search met them. A reference to none of the link's lines throws.
    EXPECT_EQ(0, map.GetLinkLineIndex(header, lines.at(0).shape.feature_ref));
    EXPECT_EQ(1, map.GetLinkLineIndex(header, lines.at(1).shape.feature_ref));
    EXPECT_THROW(map.GetLinkLineIndex(header, unt::FeatureRef(9, 9)), MdbException_t);

    // At 20 bits the link can still be opened but has no line. Its type and label then have blank
    // values, while front and back, which need a point, throw.
    const Link_t undrawn(reference, linkId, 20, Link_t::AsStored);
    EXPECT_TRUE(undrawn.empty() && undrawn.begin() == undrawn.end());
    EXPECT_EQ(0, undrawn.Type());
    EXPECT_EQ(L"", undrawn.Label());
    EXPECT_THROW(undrawn.front(), MdbException_t);
    EXPECT_THROW(undrawn.back(), MdbException_t);
}

TEST_F(Roads, PolylinesRunEitherWay) {
    const Link_t link = HighStreet(Link_t::AsStored);
    // These are the points at 100 and at 400, the latter being the third point of the second line.
    const auto first = link.find(0, 1), second = link.find(1, 2);
    EXPECT_THAT(Eastings(link.polyline(first, second)), ElementsAre(100, 200, 200, 300, 400));
    EXPECT_THAT(Eastings(link.polyline(second, link.begin())),
                ElementsAre(400, 300, 200, 200, 100, 0));

    // A place between two stored points is given by the iterators on both sides of it and its
    // exact position.
    const auto place = [](Link_t::iterator before, int east) {
        return Link_t::Position_t{before, std::next(before), {0, east * 256}};
    };
    const auto a = place(link.begin(), 50), b = place(link.find(1, 1), 350);
    EXPECT_THAT(Eastings(link.polyline(a, b)), ElementsAre(50, 100, 200, 200, 300, 350));
    EXPECT_THAT(Eastings(link.polyline(b, a)), ElementsAre(350, 300, 200, 200, 100, 50));
    // Both places lie between the points at 0 and 100, so no stored point comes between them.
    EXPECT_THAT(Eastings(link.polyline(a, place(link.begin(), 20))), ElementsAre(50, 20));
}

TEST_F(Roads, NodesAreFoundInEitherDirection) {
    unt::MDB_ulnk_hdr_type header;
    mMap.GetLnkHdr(LineNear(At(50, 0)).net_ofs, false, header);
    std::uint32_t last = 0;
    // High Street has nodes at 0, 200 and 500, so index 2 is the last one. Finding it by its id
    // must give the same place in both directions, though it is the first point of the reversed
    // link.
    ASSERT_EQ(unt::Status_t::Ok, MDB_get_aseg_node(mMap.WorkArea(), header, 2, last));
    EXPECT_EQ(2, mMap.GetNodeSegpointIdx(header.lnk_id, last));
    for (const auto direction : {Link_t::AsStored, Link_t::Reversed}) {
        const Link_t link = HighStreet(direction);
        EXPECT_EQ(At(500, 0), *link.find(last));
    }
}

TEST_F(Roads, ALineLearnsItsLabelAndItsPlaceOnTheLink) {
    unt::MDB_uline_type line;
    unt::MDB_nrst_linfo_type nearest;
    unt::MDB_nrst_adrs_type address, again;
    // The place is about 98% of the way along the second line, whose numbers run 23-41 and 22-40,
    // so the estimates come out at the last ones, 41 and 40.
    ASSERT_TRUE(mMap.GetNrstLines(At(495, 0), line, nearest, 1, address));
    EXPECT_EQ(41, address.side[0].number);
    ASSERT_TRUE(mMap.GetNrstAddressInfo(line, nearest, again));
    EXPECT_EQ(40, again.side[1].number);

    // With the reference cleared, the label has to be found anew, and GetLabelAndId also writes
    // its id back into the line.
    line.shape.label_ref = unt::gcNone;
    const auto [text, id] = mMap.GetLabelAndId(line, 0);
    EXPECT_EQ(L"HIGH ST", text);
    EXPECT_EQ(text, mMap.GetLabel(line.shape.label_ref, 0));
    EXPECT_EQ(id, line.shape.label_ref);

    unt::mdb_link_pnt_info_tag_type point;
    mMap.GetLinkPoint(nearest.net_ofs, {40 * 256, 350 * 256}, point);
    EXPECT_THAT((std::array{point.line_ndx, point.seg_ndx}), ElementsAre(1, 1));
    EXPECT_NEAR(350 * 256, point.posn.lon, 2);
}

TEST_F(Roads, IdsFromAStoredRouteMayBeWrong) {
    unt::MDB_ulnk_hdr_type header;
    EXPECT_THROW(mMap.GetLnkHdr(unt::gcNone, false, header), MdbException_t);
    EXPECT_THROW(Link_t(mReference, 70000, unt::gcFullResolution, Link_t::AsStored),
                 MdbException_t);
    EXPECT_THROW(mMap.GetNodeSegpointIdx(LineNear(At(50, 0)).net_ofs, unt::gcNone), MdbException_t);
}

TEST_F(Roads, TheNextExitIsThatOfTheJunctionAhead) {
    const MadeFamily_t family(gcProduct + R"(
        leaf 1
        tile T format=2
        node B 0,400
        road 1 0,0 B 0,800 name=main exit=12A route=M1,M2 towards=OLATHE
        road 9 B 60,800 sign=main,0,0)");
    const Map_t map = family.Open();
    const geo::Position_t here = At(0, 200);
    unt::MDB_uline_type line;
    unt::MDB_nrst_linfo_type road;
    map.SearchCircle({here, 50 * 256});
    ASSERT_TRUE(map.GetNrstLines(here, line, road, 25));
    std::wstring exit, roads, places;
    bool isRamp = false;
    // Facing 0, the node at 0,400 is ahead and its exit is found. Facing 180 it lies behind, and
    // the texts and the flag of the former call are cleared.
    EXPECT_TRUE(map.GetNextExit(road, here, 0, exit, roads, places, isRamp));
    EXPECT_THAT((std::array{exit, roads, places}), ElementsAre(L"12A", L"M1", L"Olathe"));
    EXPECT_TRUE(isRamp);
    EXPECT_FALSE(map.GetNextExit(road, here, 180, exit, roads, places, isRamp));
    EXPECT_TRUE(exit.empty() && !isRamp);
}

TEST_F(Roads, SearchesFindWhatIsNearest) {
    const geo::Position_t here = At(50, 20);
    unt::MDB_nrst_linfo_type nearest = LineNear(here);
    EXPECT_EQ(L"HIGH ST", mMap.GetLabel(nearest, 0));
    unt::MDB_uline_type line, other;
    // `nearest` still describes the first line. XrefLine moves it to the stretch beside 350, whose
    // segment starts at 300,9.
    EXPECT_TRUE(mMap.XrefLine(At(350, 20), line, nearest));
    EXPECT_EQ(At(300, 9), nearest.seg_start);

    // The crossing at 200,0 is about 151 units away, outside the box of 50 that LineNear left
    // behind.
    mMap.SearchCircle({here, 300 * 256});
    unt::MDB_nrst_xinfo_type crossing;
    ASSERT_TRUE(mMap.GetNrstXLines(here, line, other, crossing, 5 | Map_t::cSecondPass));
    EXPECT_EQ(At(200, 0), crossing.xpnt);

    unt::MDB_upnt_type point;
    Map_t::PointResults_t results(2);
    // The search is an argument of this call, so it has already filled `point` when the body reads
    // the label.
    const auto label = [&](bool isFound) { return isFound ? mMap.GetLabel(point, 0) : L"(none)"; };
    EXPECT_EQ(L"INN", label(mMap.GetNrstPoints(here, point, results, {})));
    // The text may match inside a name and in another case, so the nearer INN is passed over.
    EXPECT_EQ(L"CAFÉ", label(mMap.GetNrstPoints(here, point, results, L"afé")));
    EXPECT_EQ(L"(none)", label(mMap.GetNrstPoints(here, point, results, L"bar")));
    // The route runs north along 110 east, through CAFÉ. INN is nearer to `here` but 50 units off
    // the route.
    const Map_t::RoutePoints_t route{{{0, 110 * 256}, 0}, {{90 * 256, 110 * 256}, 90 * 256}};
    EXPECT_EQ(L"CAFÉ",
              label(mMap.GetNrstPointsAlongRoute(route, {}, here, 9 * 256, point, results, {})));

    std::vector<std::wstring> areas;
    for (Area_t& area : mMap.FindNrstAreas({mMap.AreaCriteria(), here})) {
        areas.push_back(mMap.GetLabel(area, 0));
    }
    EXPECT_THAT(areas, ::testing::UnorderedElementsAre(L"TOWN", L"PARK"));
}

}  // namespace
