#include <cmath>

#include "UDB/testing.h"
#include "UDB/vehicles/boat.h"

using namespace udb;
using namespace udb::testing;
using Points_t = VehicleIntf_t::FuelFlowPoints_t;

namespace {

struct Flow_t {
    Points_t points;
    double speed;
    double flow;
};

void ExpectFlows(VehicleIntf_t&& vehicle, const std::vector<Flow_t>& cases) {
    for (const Flow_t& c : cases) {
        vehicle.FuelFlowPoints(c.points);
        EXPECT_NEAR(vehicle.CalculateFuelFlow(c.speed), c.flow, c.flow * 1e-6)
            << c.points.size() << " points, speed " << c.speed;
    }
}

}  // namespace

TEST(Vehicle, IsLinearBetweenItsPointsAndFlatBeyond) {
    const Points_t two = {{3, 30}, {1, 10}};
    ExpectFlows(Vehicle_t(), {{{}, 2, 0},
                              {{{1, 10}}, 7, 10},
                              {two, 2.5, 25},
                              {two, 0.5, 10},
                              {two, 3, 30},
                              {two, 5, 30},
                              {{{2.000001, 1}, {2.000005, 9}}, 2.000003, 1},
                              {{{2, 5}, {2, 4}}, 2, 5}});
}

TEST(Boat, IsGeometricBetweenItsPointsAndCubicBeyond) {
    const Points_t usual = Boat_t().FuelFlowPoints();
    const Points_t two = {{2, 1}, {4, 4}};
    ExpectFlows(Boat_t(), {{usual, 2.778, 0.0028},
                           {usual, 5.556, 0.0224},
                           {usual, 0, 0.000555556},
                           {{}, 5.556, 0.0224},
                           {two, 3, 2},
                           {two, 8, 32},
                           {two, 1, 0.125},
                           {two, 0, 0.01701866},  // as at one knot
                           {{{2, 0.0001}}, 1, 0.0001}});
}

TEST(Boat, KeepsPointsThatItCannotComputeWith) {
    Boat_t boat;
    boat.FuelFlowPoints({{NAN, 1}, {4, 4}, {3, 0}, {0, 5}, {2.5, INFINITY}, {2, 1}, {-1, 1}});
    EXPECT_EQ(boat.FuelFlowPoints().size(), 7u);
    EXPECT_DOUBLE_EQ(boat.CalculateFuelFlow(3), 2);
    EXPECT_DOUBLE_EQ(boat.CalculateFuelFlow(1), 0.125);
}

TEST(Boat, IsStoredWithItsPointsInOrder) {
    Boat_t boat(L"Möwe");
    boat.IsDefault(true);
    boat.FuelFlowPoints({{2, 4}, {1, 0.5}});
    boat.CruisingSpeed(8);
    const std::string bytes = Bytes(R"('Möwe' 0000000000005940 01 02000000
        000000000000f03f 000000000000e03f 0000000000000040 0000000000001040 0000000000002040)");
    EXPECT_EQ(Written(*boat.Clone()), bytes);
    EXPECT_EQ(Written(Read<Boat_t>(bytes)), bytes);

    Boat_t target(L"Old");
    EXPECT_FALSE(ReadInto(target, bytes.substr(0, bytes.size() - 9)));
    EXPECT_EQ(target.Name(), L"Old");
    EXPECT_EQ(target.FuelFlowPoints(), Boat_t().FuelFlowPoints());
}
