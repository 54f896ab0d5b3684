/*
 * Builds preferences, has them translated and compares single settings of the result. The tests go
 * from the choice of vehicle or activity, through the avoidances, to the sizes of trucks, and feed
 * in numbers outside the enumerations and values that the engine can't hold. Expected levels are
 * written as plain numbers: 255 for strongly avoided, 254 for avoided and 0 for off.
 */
#include "ART/engine/route_config.h"

#include <gtest/gtest.h>

#include <cmath>
#include <tuple>

#include "UDB/routes/avoidances.h"
#include "UDB/routes/route_preferences.h"

namespace {

using Preferences_t = udb::RoutePreferences_t;
using Vehicle_t = Preferences_t::VehicleType_t;

Preferences_t For(Vehicle_t vehicle) {
    Preferences_t preferences;
    preferences.VehicleType(vehicle);
    return preferences;
}

// All that avoidances change.
auto Avoided(const Preferences_t& preferences) {
    // The tuple holds copies, so it outlives the settings, which are destroyed on return. An
    // avoidance that changes a setting not listed here would look ignored to HeedsEachAvoidance,
    // so a new setting has to be added.
    const auto config = art::RouteConfig(preferences);
    return std::tuple(config->link_type_levels, config->road_class_levels, config->surface_levels,
                      config->narrow_level, config->toll_level, config->avoid_carpool,
                      config->allow_u_turns, config->seasonal_allowed);
}

}  // namespace

TEST(RouteConfig, StartsFromAVehicleOrFromAnActivity) {
    // A subtype of 255 means none. Such rows are plain vehicles, which take the user's speeds and
    // elevation mode 1; the others are activities with mode 2. The numbers 19 and -1 belong to no
    // vehicle and end up as a car.
    const struct {
        Vehicle_t vehicle;
        int kind, subtype;
        unt::CostType_t cost;
        int elevationMode;
        bool hasSpeeds;
    } cases[] = {
        {Vehicle_t::Automobile, 0, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t{8}, 8, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t::Motorcycle, 10, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t::Truck, 6, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t::Rv, 6, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t::OffRoad, 11, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t{19}, 0, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t{-1}, 0, 255, unt::CostType_t::Time, 1, true},
        {Vehicle_t::Pedestrian, 4, 0, unt::CostType_t::Distance, 2, false},
        {Vehicle_t::Hiking, 4, 1, unt::CostType_t::Distance, 2, false},
        {Vehicle_t::Mountaineering, 4, 2, unt::CostType_t::Distance, 2, false},
        {Vehicle_t::Bicycle, 5, 0, unt::CostType_t::Time, 2, false},
        {Vehicle_t::MountainBike, 5, 2, unt::CostType_t::Time, 2, false},
        {Vehicle_t::Atv, 11, 0, unt::CostType_t::Time, 2, false},
        {Vehicle_t::DirtBike, 11, 1, unt::CostType_t::Time, 2, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.vehicle));
        Preferences_t preferences = For(c.vehicle);
        // Rounds to 112 and goes to class 2, the first that takes a user's speed. Activities
        // ignore it, so the value tells which setup was run.
        preferences.CustomSpeed(Preferences_t::CustomSpeedCat_t::First, 111.76);
        const auto config = art::RouteConfig(preferences);
        EXPECT_EQ(c.kind, config->vehicle_type);
        EXPECT_EQ(c.subtype, config->vehicle_subtype);
        EXPECT_EQ(c.cost, config->cost_type);
        // With the default aim only walkers go by distance, and SetAim switches the levels off
        // together with the time.
        EXPECT_EQ(c.cost == unt::CostType_t::Time, config->use_levels);
        EXPECT_EQ(c.elevationMode, config->elevation_mode);
        EXPECT_EQ(c.hasSpeeds, config->custom_speeds[2] == 112);
        EXPECT_LE(255, config->map_cache_max);
    }
}

TEST(RouteConfig, AvoidsWhatTheUserAvoids) {
    Preferences_t preferences;
    const auto lenient = art::RouteConfig(preferences);
    EXPECT_EQ(0, lenient->link_type_levels[unt::link_type::gcFerry]);
    EXPECT_EQ(0, lenient->narrow_level);
    EXPECT_EQ(1, lenient->toll_level);
    EXPECT_TRUE(lenient->allow_u_turns && lenient->seasonal_allowed);
    // Seasonal roads are allowed here, so SetRules has cleared this and the time below.
    EXPECT_FALSE(lenient->undated_restrictions);
    EXPECT_EQ(0u, lenient->restr_time_b);

    preferences.AvoidFerries(true);
    preferences.AvoidRoundabouts(true);
    preferences.AvoidNarrowRoads(true);
    preferences.AvoidTollRoads(true);
    preferences.AvoidUnpavedRoads(true);
    preferences.AvoidUTurns(true);
    preferences.AvoidSeasonalClosures(true);
    preferences.AvoidMajorHighways(true);
    const auto strict = art::RouteConfig(preferences);
    EXPECT_EQ(255, strict->link_type_levels[unt::link_type::gcFerry]);
    EXPECT_EQ(254, strict->link_type_levels[unt::link_type::gcRoundabout]);
    // For a car, major highways are avoided by road class and not by link type. So this level
    // stays off, while the third class below rises from 128 to 255.
    EXPECT_EQ(0, strict->link_type_levels[unt::link_type::gcMajorHighway]);
    EXPECT_EQ((std::array<std::uint8_t, 4>{128, 128, 255, 128}), strict->road_class_levels);
    EXPECT_EQ(255, strict->narrow_level);
    EXPECT_EQ(2, strict->toll_level);
    EXPECT_EQ(20, strict->unpaved_level);
    EXPECT_FALSE(strict->allow_u_turns || strict->seasonal_allowed);
    // The default, which stays because closures are avoided. The lenient settings had it cleared
    // to 0.
    EXPECT_EQ(600u, strict->restr_time_b);

    // The same wishes on foot: narrow roads drop from 255 to 254, and major highways now count by
    // link type as well.
    preferences.VehicleType(Vehicle_t::Hiking);
    const auto hike = art::RouteConfig(preferences);
    EXPECT_EQ(254, hike->narrow_level);
    EXPECT_EQ(254, hike->link_type_levels[unt::link_type::gcMajorHighway]);
    EXPECT_EQ(255, hike->link_type_levels[unt::link_type::gcUnpaved]);
}

TEST(RouteConfig, HeedsEachAvoidance) {
    // Sets one avoidance at a time through the table's pointer to its setter. One that is added to
    // the table but not translated leaves the settings equal to the defaults and fails here by
    // name.
    for (const udb::Avoidance_t& avoidance : udb::gcAvoidances) {
        Preferences_t preferences;
        (preferences.*avoidance.set)(true);
        EXPECT_NE(Avoided({}), Avoided(preferences)) << avoidance.name;
    }
}

TEST(RouteConfig, OnlyTrucksAndMotorHomesHaveDimensions) {
    Preferences_t preferences = For(Vehicle_t::Truck);
    // With no size, trailer or hazard set, even a truck has no dimensions.
    EXPECT_FALSE(art::RouteConfig(preferences)->has_dimensions);
    preferences.NumberOfTrailers(2);
    // The trailers alone turn the dimensions on, and the missing height becomes 1.
    EXPECT_EQ(1, art::RouteConfig(preferences)->height_cm);

    // Each value tries another edge of the conversion. 350.9 centimetres lose their fraction, the
    // negative length and the NaN become 0, and the axle weight stops at the largest sixteen-bit
    // number.
    preferences.Height(3.509);
    preferences.Length(-4);
    preferences.Width(std::nan(""));
    preferences.Weight(40000);
    preferences.WeightPerAxle(1e300);
    preferences.HazmatType(Preferences_t::HazmatType_t{3});
    for (const Vehicle_t vehicle : {Vehicle_t::Truck, Vehicle_t::Rv}) {
        preferences.VehicleType(vehicle);
        const auto config = art::RouteConfig(preferences);
        EXPECT_TRUE(config->has_dimensions);
        EXPECT_EQ(2, config->trailers);
        EXPECT_EQ(350, config->height_cm);
        EXPECT_EQ(0, config->length_cm);
        EXPECT_EQ(0, config->width_cm);
        EXPECT_EQ(400, config->weight_tenths);
        EXPECT_EQ(65535, config->axle_weight);
        // Type 3 moves up by one, past the number that the engine does not use.
        EXPECT_EQ(4, config->hazmat_class);
    }
    // Lies beyond the last type and counts as no hazard.
    preferences.HazmatType(Preferences_t::HazmatType_t{10});
    EXPECT_EQ(0, art::RouteConfig(preferences)->hazmat_class);
    // The sizes are still set, but a car never gets to SetDimensions.
    preferences.VehicleType(Vehicle_t::Automobile);
    EXPECT_FALSE(art::RouteConfig(preferences)->has_dimensions);
}
