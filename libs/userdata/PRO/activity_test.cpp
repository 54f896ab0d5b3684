/*
 * Checks the activity table through the public functions. Defaults are flattened into short
 * strings, and lookups run over a range of vehicle numbers that includes some that are no vehicle,
 * so a changed row or enum number shows up as a difference in an expected value.
 */
#include "PRO/activity.h"

#include <gtest/gtest.h>

#include <utility>

#include "UDB/routes/avoidances.h"

namespace pro {
namespace {

using Vehicle_t = Preferences_t::VehicleType_t;
using Property_t = Preferences_t::Property_t;

// The fourteen avoidances and "along roads" as digits, then calculation type and vehicle.
std::string Describe(const Preferences_t& preferences) {
    // The digits follow the order of udb::gcAvoidances, so a change of that order changes the
    // strings expected below.
    std::string text;
    for (const udb::Avoidance_t& avoidance : udb::gcAvoidances) {
        text += (preferences.*avoidance.get)() ? '1' : '0';
    }
    return text + (preferences.UseAutoroute() ? "1 " : "0 ") +
           std::to_string(static_cast<int>(preferences.CalcType())) + " " +
           std::to_string(static_cast<int>(preferences.VehicleType()));
}

TEST(Activity, HasItsDefaults) {
    EXPECT_EQ("011111000011011 0 0", Describe(AutomotiveRoutePreferences_t()));
    EXPECT_EQ("011111110011011 0 10", Describe(MotorcycleRoutePreferences_t()));
    EXPECT_EQ("010111110011011 0 5", Describe(BicycleRoutePreferences_t()));
    EXPECT_EQ("000111110011011 0 13", Describe(TourBicycleRoutePreferences_t()));
    EXPECT_EQ("000111110011001 0 14", Describe(MountainBikeRoutePreferences_t()));
    EXPECT_EQ("000110100011001 1 4", Describe(PedestrianRoutePreferences_t()));
    EXPECT_EQ("000110110011001 1 11", Describe(HikingRoutePreferences_t()));
    EXPECT_EQ("000110110001001 1 12", Describe(MountaineeringRoutePreferences_t()));
    EXPECT_EQ("001111110011011 0 15", Describe(AtvRoutePreferences_t()));
    EXPECT_EQ("001111100011011 0 16", Describe(DirtBikeRoutePreferences_t()));
    EXPECT_EQ("011111000011011 0 6", Describe(TruckingRoutePreferences_t()));
    EXPECT_EQ("011111000011011 0 17", Describe(RVRoutePreferences_t()));
    EXPECT_EQ("001111110011011 0 18", Describe(OffRoadRoutePreferences_t()));
    EXPECT_EQ("000000000000000 0 0", Describe(DirectRoutePreferences_t()));
    // Compares addresses: 99 must give the very object of Automotive, not just equal values.
    EXPECT_EQ(&DefaultRoutePreferences(ProfileVehicleType_t::Automotive),
              &DefaultRoutePreferences(ProfileVehicleType_t{99}));
    // 67 miles an hour are 67 * 1609.344 metres in 3600 seconds; dividing by 360 instead gives
    // tenths of a metre a second, 299.5168.
    EXPECT_NEAR(67 * 1609.344 / 360, DefaultProfileSpeed(Preferences_t::CustomSpeedCat_t::Last),
                1e-9);
}

TEST(Activity, IsFoundForEveryVehicle) {
    std::vector<int> ids;
    for (int vehicle = -1; vehicle <= 19; ++vehicle) {
        // The new element is passed by reference and filled by the call. Its -1 must be replaced
        // even for a number that is no vehicle, where 0 is expected.
        GetProfileIdFromVehicleType(Vehicle_t{vehicle}, ids.emplace_back(-1));
    }
    EXPECT_EQ((std::vector{0, 1, 1, 1, 1, 3, 4, 5, 1, 1, 1, 2, 7, 8, 9, 10, 11, 12, 13, 14, 0}),
              ids);
}

TEST(Activity, HasCodesForTheMapEngine) {
    const auto codes = [](int activity) {
        // 77 is none of the expected codes, so an output left unwritten would fail the comparison.
        unsigned char vehicleClass = 77;
        unsigned char subType = 77;
        GetMdbVehicleType(ProfileVehicleType_t{activity}, vehicleClass, subType);
        return std::pair<int, int>(vehicleClass, subType);
    };
    EXPECT_EQ(std::pair(4, 2), codes(8));
    EXPECT_EQ(std::pair(11, 1), codes(12));
    EXPECT_EQ(std::pair(6, 255), codes(13));
    EXPECT_EQ(std::pair(0, 255), codes(6));
    EXPECT_EQ(std::pair(0, 255), codes(15));
}

TEST(Activity, FixesSomePreferences) {
    const auto vehiclesThatMayChange = [](Property_t property) {
        std::string marks;
        // Automotive follows roads, without which every mark would be a dot. Only the vehicle
        // changes in the loop.
        AutomotiveRoutePreferences_t preferences;
        for (int vehicle = 0; vehicle <= 19; ++vehicle) {
            preferences.VehicleType(Vehicle_t{vehicle});
            marks += CanChangeRoutePreferenceProperty(preferences, property) ? 'x' : '.';
        }
        return marks;
    };
    // The position of a mark is the vehicle's number: the dots at 4, 11 and 12 are the vehicles on
    // foot.
    EXPECT_EQ("xxxx.xxxxxx..xxxxxxx", vehiclesThatMayChange(Property_t::CalcType));
    EXPECT_EQ(".xxxxxxxxx.xxxxxxxxx", vehiclesThatMayChange(Property_t::ElevationType));
    EXPECT_EQ(".xxx...xxxx........x", vehiclesThatMayChange(Property_t::Other));
    EXPECT_FALSE(
        CanChangeRoutePreferenceProperty(DirectRoutePreferences_t(), Property_t::AvoidFerries));
}

}  // namespace
}  // namespace pro
