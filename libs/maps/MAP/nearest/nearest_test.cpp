/*
 * Builds small map families from text recipes and checks what Nearest_t finds around the centre of
 * a circle: points, lines, areas and street crossings. Around puts a tile into a single leaf,
 * while MapsOf opens a map for each leaf, so that a test can let several maps compete. A recipe
 * unit is 256 semicircles, hence the factors of 256 in radii and distances. The last test needs no
 * map and checks two bearing functions on bare positions.
 */
#include "MAP/nearest/nearest.h"

#include <gmock/gmock.h>

#include <numbers>

#include "MAP/types/filters.h"
#include "MPL/testing.h"
#include "measurement/units.h"

namespace {

using namespace mpl::testing;
using map::Nearest_t;
using ::testing::DoubleNear;
using ::testing::ElementsAre;

// One map a leaf, in its order. They stay open after the family is gone.
std::vector<Nearest_t::MapInfo_t> MapsOf(const std::string& leaves) {
    // Expected names such as "30.5 m" are in metres. The units are shared state, so they are set
    // before a map is opened or searched.
    measurement::Units().UpdateAll(measurement::SystemOf(measurement::SystemType_t::Metric));
    const MadeFamily_t family(gcProduct + leaves);
    const mpl::MapFactory_t factory = family.Factory();
    std::vector<Nearest_t::MapInfo_t> maps;
    // The box has to reach around whatever a recipe places, since a leaf outside it would give no
    // map.
    for (const std::uint32_t region :
         factory.FindRegions(BoxFrom(-9999, -9999, 9999, 9999), gcMaps)) {
        // Only the map is given and the rest of MapInfo_t keeps its defaults. Among them is
        // `points`, without which NearestPointList would pass the map over.
        maps.push_back({factory.OpenMap(gcMaps, region, {}, {})});
    }
    return maps;
}

// Radius in the units of recipes.
Nearest_t Around(int east, int north, std::uint32_t radius, const std::string& tile) {
    return {
        {At(east, north), radius * 256}, MapsOf("leaf 1\ntile T\n" + tile), unt::gcFullResolution};
}

template <typename Found>
std::vector<std::wstring> NamesOf(const std::vector<Found>& found) {
    std::vector<std::wstring> names;
    for (const Found& item : found) {
        names.push_back(item.name);
    }
    return names;
}

TEST(NearestPoints, TheSearchGoesOneRingFurtherThanItMust) {
    const Nearest_t nearest = Around(0, 0, 8, R"(
        point 1 label=A 1,0
        point 1 label=B -1,0
        point 1 label=C 0,1
        point 1 label=NEXT 2,0
        point 1 label=FAR 4,0)");
    // The rings end at 46, 92, 184, 368 and 736 semicircles. A, B and C lie at 256, but a search
    // returns at most two records, so C is left out, and the next ring excludes all within 368.
    // That ring still runs although two were found, and adds NEXT at 512. FAR at 1024 is never
    // reached.
    EXPECT_THAT(NamesOf(nearest.NearestPointList({}, {}, 2)), ElementsAre(L"A", L"B", L"Next"));
    // Nine are never found, so the rings go on to the whole radius of 2048. The name matches in
    // either case and inside a label: "a" finds FAR too.
    EXPECT_THAT(NamesOf(nearest.NearestPointList({}, L"a", 9)), ElementsAre(L"A", L"Far"));
    EXPECT_EQ(L"A", nearest.NearestPoint({}, {}).name);
    // No point has type 9, and an empty list gives an item with an empty name instead of an error.
    EXPECT_EQ(L"", nearest.NearestPoint({mpl::Filter_t::Inclusive, 9, 9}, {}).name);
    EXPECT_TRUE(nearest.NearestPointList({}, {}, 0).empty());
}

// The number 100 in a label is in feet: 100 * 0.3048 = 30.48, which a sounding shows as 30.5 m and
// a spot height as 30 m. A label that is no number, or none at all, gives the general name.
TEST(NearestPoints, AreCalledByWhatTheyAre) {
    const struct {
        const char* point;
        const wchar_t* name;
        int keyKind;
    } cases[] = {
        {"5 label=LYON", L"Lyon", 5},
        {"0x20 label=12B", L"Exit 12B", 8},
        {"0x16 label=\"RED BUOY\"", L"RED BUOY", 18},
        {"0x2A label=\"THE INN\"", L"The Inn", 20},
        {"0x1D label=TIDE", L"Tide", 32},
        {"0x62 label=100", L"30.5 m", 18},
        {"0x62 label=DEEP", L"Sounding", 18},
        {"0x63 label=100", L"30 m", 18},
        {"0x63", L"Spot Height", 18},
        {"0x104.1 label=ROCK class=9007", L"Rock - 7.0 m", 18},
        {"0x107.16 label=N5", L"Federal Mineral Block - N5", 18},
    };
    for (const auto& c : cases) {
        // The point lies at the centre, so the first ring finds it. Three more rings follow up to
        // 256 semicircles, and they must not list it again.
        const Nearest_t nearest = Around(0, 0, 1, std::string("point ") + c.point + " 0,0");
        const auto found = nearest.NearestPointList({}, {}, 9);
        ASSERT_THAT(NamesOf(found), ElementsAre(c.name)) << c.point;
        EXPECT_EQ(c.keyKind, found[0].info.key.qid_kind) << c.point;
    }
}

TEST(NearestLines, OneForEachNameAndAddressesWhereThereAreAny) {
    const std::vector<Nearest_t::MapInfo_t> maps = MapsOf(R"(leaf 1
        tile A
        road 6 label="ELM ST" numbers=1-21/2-20 0,0 100,0
        road 6 label="OAK ST" 0,10 100,10
        line 0x16 label=PATH 0,5 100,5
        line 0x22 label=100 0,6 100,6
        line 0x25 0,7 100,7
        line 0x18 label=FAR 0,90 100,90
        leaf 2
        tile B
        line 0x16 label=PATH 0,0 100,0)");
    // The centre is one unit north of Elm Street and halfway along it. The odd numbers 1 to 21 are
    // on that side, so the address is 1 + 20 / 2 = 11. FAR is 89 units away, outside the radius of
    // 20.
    const Nearest_t nearest({At(50, 1), 20 * 256}, maps, unt::gcFullResolution);
    const auto lines = nearest.NearestLineList(true, map::AllLineFilter());
    ASSERT_THAT(NamesOf(lines),
                ElementsAre(L"11 Elm St", L"Path", L"30 m Contour", L"Depth Contour", L"Oak St"));
    EXPECT_TRUE(lines[0].IsAddress());
    EXPECT_EQ(L"Elm St", lines[0].street);
    EXPECT_EQ(1, lines[0].info.key.qid_kind);
    EXPECT_NEAR(At(50, 0).Lon(), lines[0].position.Lon(), 1);
    EXPECT_NEAR(256, lines[0].distance, 1);
    // PATH is 4 units away in the first map and 1 unit in the second. One line is kept for the
    // name, and it is the nearer one.
    EXPECT_NEAR(256, lines[1].distance, 1);  // in the other map
    EXPECT_FALSE(lines[4].IsAddress());
    // The height keeps its full value, 100 feet in metres, while the name rounds it to 30 m.
    EXPECT_THAT(lines[2].height, testing::Eq(std::optional(30.48)));

    // Without addresses the same street comes back under its plain name.
    EXPECT_EQ(L"Elm St", nearest.NearestLine(false).name);
    const Nearest_t elsewhere({At(50, 500), 256}, maps, unt::gcFullResolution);
    EXPECT_EQ(L"", elsewhere.NearestLine(true).name);
}

TEST(NearestAreas, TheTopmostComesFirst) {
    const char* const ring = " 0,0 100,0 100,100 0,100\n";
    const std::string tile = std::string("area 3 label=TOWN") + ring +  //
                             "area 0x17 label=PARK" + ring +            //
                             "area 6 label=HALL" + ring +               //
                             "area 0x83.2 class=B40A14" + ring +        // from 10 to 20 metres
                             "area 0x93.7 label=\"t5 n\"" + ring +      //
                             "area 0x93.9 label=\"sec b\"" + ring;
    const Nearest_t nearest = Around(50, 50, 1, tile);
    // All six areas cover the centre, so only their rank decides. The order is not just the
    // recipe's reversed: the depth area is written before both 0x93 areas and still comes last.
    EXPECT_THAT(NamesOf(nearest.NearestAreaList({})),
                ElementsAre(L"Hall", L"Park", L"Town", L"T5 N", L"SEC B", L"10.0 m - 20.0 m"));
    EXPECT_THAT(NamesOf(nearest.NearestAreaList(map::CityAreaFilter())), ElementsAre(L"Town"));
    // Its type is wanted, so the layers' own subtypes count.
    EXPECT_EQ(2, nearest.NearestAreaList({mpl::Filter_t::Inclusive, {0x93, 13}}).size());
    // An exclusive filter breaks a precondition of NearestAreaList and ends the process, which the
    // death test expects.
    EXPECT_DEATH(nearest.NearestAreaList({mpl::Filter_t::Exclusive, 3, 3}), "");
}

TEST(NearestAreas, ASectionGoesOnInTheNeighbouringMap) {
    // A base map as coarse as this finds both regions on either side of their border.
    const MadeFamily_t family(R"(product 1
        base
        tile BASE
        level 0 bits=16
        point 1 0,0
        leaf 1 0,0 100,100
        tile A id=1
        line 0x18 0,0 190,0
        area 0x4B 0,0 100,0 100,100 0,100  # where the map counts
        area 0x93.9 label=S1 60,20 100,20 100,60 60,60
        area 0x93.11 label=S1 60,20 100,20 100,60 60,60
        leaf 2 100,0 200,100
        tile B id=2
        area 0x93.9 label=S2 100,20 130,20 130,60 100,60
        area 0x93.9 label=S1 100,20 140,20 140,60 100,60)");
    const mpl::MapFactory_t factory = family.Factory();
    const mpl::Map_t map = factory.OpenMap(gcMaps, 1, {}, {});
    const geo::Circle_t circle{At(80, 40), 256};
    // The 1 beside the map names its region, and with it the clip area counts. The last check
    // leaves it out to show the difference.
    const auto areas = Nearest_t(circle, {{map, 1}}, unt::gcFullResolution).NearestAreaList({});
    ASSERT_THAT(NamesOf(areas), ElementsAre(L"S1", L"S1"));
    // Dividing by 256 turns semicircles back into recipe units, so the results can be compared
    // with the corners in the recipe.
    const auto easternmost = [](const Nearest_t::NearestArea_t& found) {
        return std::ranges::max(found.area.points, {}, &scposn_type::lon).lon / 256;
    };
    // Type and subtype are packed into one number, so that a single check covers both.
    EXPECT_EQ(0x93 * 100 + 11, areas[0].info.type * 100 + areas[0].info.subtype);
    // Subtype 11 has no partner across the border and ends there, at 100. The S1 of subtype 9 goes
    // on to 140, since the other leaf has a section of the same subtype and name.
    EXPECT_EQ(100, easternmost(areas[0]));
    EXPECT_EQ(140, easternmost(areas[1]));
    // Without its clip area the map goes on beyond the section.
    EXPECT_EQ(
        100,
        easternmost(Nearest_t(circle, {{map}}, unt::gcFullResolution).NearestAreaList({}).at(1)));
}

TEST(NearestIntersection, NamesEachStreetOnce) {
    const std::string cross = R"(
        road 6 label="ELM ST" 0,0 50,0 100,0
        road 6 label="OAK ST" 50,-50 50,0
        road 6 label="OAK ST" 50,0 50,50
        line 0x16 label=PATH 0,9 50,0)";
    const Nearest_t inOneMap = Around(51, 1, 9, cross);
    const auto found = inOneMap.NearestIntersection();
    ASSERT_TRUE(found.IsKnown());
    // Oak Street is two roads that meet at the crossing, yet it is named once. PATH ends there too
    // but is no street, so it is missing.
    EXPECT_THAT(found.GetValue().streets, ElementsAre(L"Elm St", L"Oak St"));
    EXPECT_EQ(At(50, 0), found.GetValue().position);
    // Whether the crossing is at the start of a line can only be known when a line is passed in,
    // as below.
    EXPECT_FALSE(found.GetValue().isAtStart.IsKnown());
    EXPECT_EQ(15, found.GetValue().info.key.qid_kind);

    // Who comes along Elm Street is told of Oak Street first.
    const auto ahead = inOneMap.NearestIntersection(inOneMap.NearestLine(false), At(40, 0), 90);
    ASSERT_TRUE(ahead.IsKnown());
    EXPECT_EQ(L"Oak St&Elm St", ahead.GetValue().name);
    EXPECT_TRUE(ahead.GetValue().isAtStart.IsKnown());

    // The nearest road ends 150 units away, far beyond the radius of 9.
    EXPECT_FALSE(Around(51, 200, 9, cross).NearestIntersection().IsKnown());
}

TEST(NearestIntersection, LiesInTheOneMapOrTheOther) {
    const std::vector<Nearest_t::MapInfo_t> maps = MapsOf(R"(leaf 1
        tile A
        road 6 label=A 0,0 50,0 99,0
        road 6 label=B 50,0 50,50
        leaf 2
        tile B
        road 6 label=C 0,9 70,9 99,9
        road 6 label=D 70,9 70,50)");
    // Both crossings are within the radius of 40, so the distance must decide between the maps.
    // From 55,3 it is 5.8 units to A&B and 16.2 to C&D; from 62,7 it is 13.9 and 8.2.
    for (const auto& [place, name, ahead] :
         {std::tuple(At(55, 3), L"A&B", L"B&A"), {At(62, 7), L"C&D", L"D&C"}}) {
        const Nearest_t nearest({place, 40 * 256}, maps, unt::gcFullResolution);
        EXPECT_EQ(name, nearest.NearestIntersection().GetValue().name);
        EXPECT_EQ(
            ahead,
            nearest.NearestIntersection(nearest.NearestLine(false), place, 90).GetValue().name);
    }
}

TEST(NearestIntersection, SquareCrossingsSuitATravellerBest) {
    // The bonus is 15 degrees. A street at right angles to the heading starts from a delta of 0,
    // one along it or against it from 90 degrees. All but the one from the left have the bonus
    // taken off, which leaves 75 degrees for the last two.
    constexpr double cBonus = std::numbers::pi / 12;
    const geo::Position_t crossing = At(0, 0);
    const struct {
        double heading;
        geo::Position_t from;
        double delta;
    } cases[] = {
        {0, At(-100, 0), 0},                              // from the left
        {0, At(100, 0), -cBonus},                         // from the right
        {0, At(0, -100), std::numbers::pi / 2 - cBonus},  // the same way
        {std::numbers::pi, At(0, -100), std::numbers::pi / 2 - cBonus},
    };
    for (const auto& c : cases) {
        EXPECT_THAT(map::CalculateXRoadDelta(c.heading, c.from, crossing),
                    DoubleNear(c.delta, 1e-4));
    }
    // Across the 180° meridian.
    const geo::Position_t west(0, geo::gcMaxLon - 99), east(0, geo::gcMinLon + 100);
    // The positions are some 200 semicircles apart over the meridian, but almost a full turn apart
    // by plain subtraction. East is 90 degrees, or 1 << 30, as 180 degrees are 1 << 31; west is
    // the negative of it.
    EXPECT_NEAR(1 << 30, map::LineBearing(west, east), 1);
    EXPECT_NEAR(-(1 << 30), map::LineBearing(east, west), 1);
}

}  // namespace
