/*
 * Compares two sets of route preferences and translates between the older road preference and five
 * of the avoidance flags. One table serves both directions: migration finds a row by its
 * preference, and the way back finds one by its flags, so the flags of the rows must stay
 * distinct. Values pass through the virtual accessors, so the two sides may be of different
 * implementations.
 */
#include "UDB/routes/route_preferences_intf.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "UDB/routes/avoidances.h"

namespace udb {

namespace {

using RoadPref_t = RoutePreferencesIntf_t::RoadPref_t;

constexpr double cSameSpeed = 1.3;  // tenths of a metre a second

// RoadPrefsFromAvoids fills this by position, so the order of the fields must match its list of
// getters.
struct RoadAvoids_t {
    bool unpaved = false;
    bool interstates = false;
    bool majorHighways = false;
    bool stateHighways = false;
    bool residential = false;

    bool operator==(const RoadAvoids_t&) const = default;
};

constexpr struct {
    RoadPref_t preference;
    RoadAvoids_t avoids;
} cRoadPrefs[] = {
    {RoadPref_t::MinorRoadsOnly,
     {.interstates = true, .majorHighways = true, .stateHighways = true}},
    {RoadPref_t::PreferMinorRoads, {.interstates = true}},
    {RoadPref_t::PreferMajorRoads, {.unpaved = true}},
    {RoadPref_t::MajorRoadsOnly, {.unpaved = true, .residential = true}},
};

RoadAvoids_t AvoidsOf(RoadPref_t preference) {
    for (const auto& row : cRoadPrefs) {
        if (row.preference == preference) {
            return row.avoids;
        }
    }
    return {};
}

// These are compared exactly. A further preference that is not an avoidance has to be added here
// to count in Equals.
auto Others(const RoutePreferencesIntf_t& of) {
    return std::tuple(of.UseAutoroute(), of.CalcType(), of.VehicleType(), of.ElevationType(),
                      of.Height(), of.Length(), of.Width(), of.Weight(), of.WeightPerAxle(),
                      of.NumberOfTrailers(), of.HazmatType(), of.TruckType());
}

}  // namespace

bool RoutePreferencesIntf_t::Equals(const RoutePreferencesIntf_t& other) const {
    for (int number = 0; number < gcSpeedCategories; ++number) {
        const CustomSpeedCat_t category{number};
        // The negated test makes a NaN difference count as unequal. Speeds of 10 and 11 match, as
        // do 11 and 12, but 10 and 12 do not.
        if (!(std::abs(CustomSpeed(category) - other.CustomSpeed(category)) < cSameSpeed)) {
            return false;
        }
    }
    const auto isAlike = [&](const Avoidance_t& avoidance) {
        return (this->*avoidance.get)() == (other.*avoidance.get)();
    };
    return std::ranges::all_of(gcAvoidances, isAlike) && Others(*this) == Others(other);
}

void RoutePreferencesIntf_t::MigrateAvoidsFromRoadPrefs(RoadPref_t preference) {
    const RoadAvoids_t avoids = AvoidsOf(preference);
    // All five are set, so a flag that was on before is turned off unless the row holds it.
    AvoidUnpavedRoads(avoids.unpaved);
    AvoidInterstates(avoids.interstates);
    AvoidMajorHighways(avoids.majorHighways);
    AvoidStateHighways(avoids.stateHighways);
    AvoidResidentialRoads(avoids.residential);
}

RoadPref_t RoutePreferencesIntf_t::RoadPrefsFromAvoids() const {
    const RoadAvoids_t avoids{AvoidUnpavedRoads(), AvoidInterstates(), AvoidMajorHighways(),
                              AvoidStateHighways(), AvoidResidentialRoads()};
    for (const auto& row : cRoadPrefs) {
        // Only an exact match counts: avoiding both unpaved roads and interstates fits no row and
        // gives Neutral.
        if (row.avoids == avoids) {
            return row.preference;
        }
    }
    return RoadPref_t::Neutral;
}

}  // namespace udb
