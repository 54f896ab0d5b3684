/*
 * Runs the searches over small maps that are written as text recipes, and compares what comes back
 * with lists worked out by hand. One recipe unit is 256 units of a geo::Position_t, so radii are
 * written as a number of recipe units times 256. The fixture FindNear opens one town, Find() fills
 * the shared queue, and Taken() empties it into strings that show both order and class. The other
 * tests build their own maps to check latitudes, a view's search circle and the city of a base
 * map.
 */
#include "MAP/results/find_near.h"

#include <gmock/gmock.h>

#include <cmath>

#include "MAP/types/filters.h"
#include "MPL/testing.h"
#include "measurement/units.h"

namespace {

using namespace mpl::testing;
using ::testing::ElementsAre;

// Each as its class and its name.
std::vector<std::wstring> Taken(map::NearestResults_t& results) {
    // The queue is used up by this, so a test can look at its results only once.
    std::vector<std::wstring> list;
    while (!results.empty()) {
        const glo::AutoPtr<map::NearestResultIntf_t> result = results.pop();
        // The null pointer only carries the class to the lambda's template parameter and is never
        // read through.
        const auto is = [&]<typename Class>(Class*) {
            return dynamic_cast<const Class*>(result.Get()) != nullptr;
        };
        // What matches none of the four classes is called a crossing, so a new class of result
        // needs its own case here.
        const wchar_t* const kind = is((map::MapPointNearestResult_t*)nullptr)     ? L"point "
                                    : is((map::MapLineNearestResult_t*)nullptr)    ? L"line "
                                    : is((map::MapAreaNearestResult_t*)nullptr)    ? L"area "
                                    : is((map::MapAddressNearestResult_t*)nullptr) ? L"address "
                                                                                   : L"crossing ";
        list.push_back(kind + result->Name());
    }
    return list;
}

// Elm St and Oak St cross at 500,0, where the driveway also ends. The contours run at 12, 20 and
// 30 north, so the one labelled 200 is the nearest to a search from 500,1.
const std::string cTown = R"(leaf 1
    tile T
    nation FRANCE
    town LYON nation=1
    code 69001
    road 6 label="ELM ST" numbers=1-99/2-98 towns=1 codes=1 0,0 500,0 1000,0
    road 6 label="OAK ST" 500,-500 500,0 500,500
    road 7 label=DRIVEWAY 0,1 500,0
    line 0x20 label=100 0,20 1000,20
    line 0x21 label=200 0,12 1000,12
    line 0x22 label=300 0,30 1000,30
    line 0x24 0,5 1000,5               # without a depth
    line 0x24 label=40 0,15 1000,15
    line 0x18 label=BROOK 0,18 1000,18
    area 3 label=TOWN -9,-600 1009,-600 1009,600 -9,600
    area 0x17 label=PARK 400,-100 600,-100 600,100 400,100
    point 0x2A label=INN number=7 street="ELM ST" town=1 code=1 phone=123 504,4)";

class FindNear : public ::testing::Test {
protected:
    FindNear() {
        // The expected names of contours are in metres, so the units must be set before a search
        // makes the names.
        measurement::Units().UpdateAll(measurement::SystemOf(measurement::SystemType_t::Metric));
    }
    void Find(int east, int north) {
        const map::Nearest_t nearest({At(east, north), 40 * 256}, {{mMap}}, unt::gcFullResolution);
        map::FindNear(nearest, At(east, north), mResults, {}, {}, {});
    }

    // The family is a temporary, and the map is used after it has gone.
    const mpl::Map_t mMap = MadeFamily_t(gcProduct + cTown).Open();
    map::NearestResults_t mResults;
};

TEST_F(FindNear, ACrossingStandsForItsRoads) {
    Find(500, 1);
    // Kinds come in a fixed order, and contours follow the other lines: the brook is 17 away and
    // still comes before the contour at 11. The label 200 is in feet, 200 * 0.3048 = 60.96, shown
    // as 61 m. The depth line without a label is not expected at all.
    EXPECT_THAT(Taken(mResults),
                ElementsAre(L"point Inn", L"crossing Elm St & Oak St & Driveway", L"line Driveway",
                            L"line Brook", L"line 61 m Contour", L"line 12.2 m Depth Contour",
                            L"area Park", L"area Town"));
}

TEST_F(FindNear, AnAddressTellsItsTown) {
    // One unit south of Elm St, on the side numbered 2 to 98, so the house number is even.
    Find(100, -1);
    ASSERT_FALSE(mResults.empty());
    const glo::SmartPtr_t<map::NearestResultIntf_t> first(mResults.pop().Release());
    const auto* const address = dynamic_cast<map::MapAddressNearestResult_t*>(first.Get());
    ASSERT_NE(nullptr, address);
    EXPECT_EQ(L"22 Elm St", address->Name());
    EXPECT_EQ(L"22 Elm St", address->Street());
    EXPECT_EQ(L"Lyon", address->City());
    EXPECT_EQ(L"69001", address->Zip());
    EXPECT_EQ(unt::gcNone, address->FeatureId());
    EXPECT_FALSE(address->Elevation().IsKnown() || address->HasImage());
    // An address has no image, so the call ends the process. EXPECT_DEATH runs it in a child
    // process, and the test goes on.
    EXPECT_DEATH(address->Image(), "");
}

TEST_F(FindNear, APointHasASymbolAndPerhapsAnAddress) {
    Find(500, 1);
    const glo::SmartPtr_t<map::NearestResultIntf_t> first(mResults.pop().Release());
    const auto* const inn = dynamic_cast<map::MapPointNearestResult_t*>(first.Get());
    ASSERT_NE(nullptr, inn);
    EXPECT_TRUE(inn->HasImage());
    EXPECT_FALSE(inn->ImageRect().IsEmptyArea());
    EXPECT_EQ(L"7 Elm St", inn->Street());
    EXPECT_EQ(L"123", inn->Phone());
    // The position is that of the point itself, not the 500,1 that was searched from.
    EXPECT_EQ(At(504, 4), inn->NearestPosition().GetValue());
}

// In the form of recipes.
std::string Place(const geo::Position_t& centre, int distance, double bearing) {
    const double north = distance * std::cos(bearing);
    // Meridians draw together away from the equator, so the same distance spans more longitude. At
    // 85 degrees the cosine is about 0.087, and 20 units to the east become about 229.
    const double east = distance * std::sin(bearing) / std::cos(centre.LatRadians());
    return ' ' + std::to_string(std::lround(centre.Lon() / 256 + east)) + ',' +
           std::to_string(std::lround(centre.Lat() / 256 + north));
}

TEST(NearAPlace, NothingIsMissingAtAnyLatitude) {
    constexpr int cDegree = 46603;
    constexpr int cStep = 20;
    for (const auto& [latitude, longitude] : {std::pair(0, 10.0),
                                             {52, -10.0},
                                             {-60, 179.99},
                                             {75, -179.99},
                                             {-85, 10.0},
                                             {85, 180.0}}) {
        // Points and roads on spirals, numbered outwards. Each map has every other one.
        const geo::Position_t centre =
            At(static_cast<int>(longitude * cDegree), latitude * cDegree);
        std::string recipe = gcProduct;
        std::vector<std::wstring> expected, roads;
        for (const int map : {1, 2}) {
            recipe += "leaf " + std::to_string(map) + "\ntile T" + std::to_string(map) + '\n';
            // Number i lies i * 20 units out, and each bearing is 2.4 radians on from the last, so
            // neighbours in number lie in different directions. A road starts at that distance and
            // runs 6 units outwards, so its start is its nearest end and it stops short of the
            // next number's distance.
            for (int i = map; i <= 50; i += 2) {
                const std::string label = " label=" + std::to_string(i);
                recipe += "point 0x2A" + label + Place(centre, i * cStep, i * 2.4) + "\nroad 6" +
                          label + Place(centre, i * cStep, i * 2.4 + 1) +
                          Place(centre, i * cStep + cStep / 3, i * 2.4 + 1) + '\n';
            }
            // The radius below is 30 * 20 + 10 = 610, which takes in road 30 at 600 and leaves out
            // road 31 at 620. Lines are expected map by map, the odd numbers and then the even
            // ones.
            for (int i = map; i <= 30; i += 2) {
                roads.push_back(L"line " + std::to_wstring(i));
            }
        }
        // Points are expected in order of distance across both maps. Point 26, at 520, is inside
        // the circle, so it is the limit of 25 that ends the list.
        for (int i = 1; i <= 25; ++i) {
            expected.push_back(L"point " + std::to_wstring(i));
        }
        expected.insert(expected.end(), roads.begin(), roads.end());

        const MadeFamily_t family(recipe);
        const std::uint32_t radius = (30 * cStep + cStep / 2) * 256;
        const map::Nearest_t nearest({centre, radius}, {{family.Open(1)}, {family.Open(2)}},
                                     unt::gcFullResolution);
        map::NearestResults_t results;
        map::FindNear(nearest, centre, results, {}, {}, {});
        EXPECT_EQ(expected, Taken(results)) << latitude << ' ' << longitude;
    }
}

struct View_t : map::DisplayIntf_t {
    explicit View_t(const mpl::Map_t& map) : map(map) {}
    void FindNear(const geo::Circle_t& circle, const geo::Position_t& position,
                  map::NearestResults_t& results) const override {
        // The member called map does not get in the way, as only namespaces and types are looked
        // up before a "::".
        map::FindNear({circle, {{map}}, unt::gcFullResolution}, position, results, {}, {}, {});
    }
    mpl::Map_t map;
};

TEST_F(FindNear, ASearchAreaHasItsPointsAndAreas) {
    std::vector<glo::SmartPtr_t<map::MapAreaNearestResult_t>> areas;
    std::vector<glo::SmartPtr_t<map::MapPointNearestResult_t>> points;
    map::NearestResultsForSearchArea({At(500, 1), 40 * 256}, View_t(mMap), areas, points);
    // Park and Town. The crossing and the lines that the view also finds are dropped.
    EXPECT_EQ(2, areas.size());
    ASSERT_EQ(1, points.size());
    EXPECT_EQ(L"Inn", points[0]->Name());
}

TEST(BaseMapCityName, OnlyACityNamesIt) {
    const auto city = [](const std::string& features) {
        const MadeFamily_t family("product 1\nbase\ntile BASE\n" + features +
                                  "\nleaf 1\ntile T\npoint 1 0,0");
        // Family and factory are both held in variables, so they live until the search has
        // returned.
        const mpl::MapFactory_t factory = family.Factory();
        return map::BaseMapCityName({At(0, 0), 9 * 256});
    };
    const std::string others = "point 0x2A label=INN 0,0\nline 1 label=A1 0,0 99,0\n";
    EXPECT_EQ(L"", city(others));
    EXPECT_EQ(L"Lyon", city(others + "point 5 label=LYON 1,1"));
    // The area is preferred to the point, although both are in the circle.
    EXPECT_EQ(L"Paris", city(others + "point 5 label=LYON 1,1\n"
                                      "area 1 label=PARIS -9,-9 9,-9 9,9 -9,9"));
    // The search widens by squares, and comes to a corner before what is nearer.
    EXPECT_EQ(L"Nice", city("point 5 label=LYON 5,5\npoint 5 label=NICE 6,0"));
}

}  // namespace
