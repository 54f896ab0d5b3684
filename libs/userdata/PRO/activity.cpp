/*
 * Derives what is fixed about an activity from one constant table with a row per activity. The
 * first call that needs a name or default preferences builds a whole list from that table and
 * keeps it, and later calls hand out references into it. The way back, from a vehicle to its
 * activity, searches the same table, so a row's vehicle serves both directions. The rules on what
 * a user may change rest partly on that search.
 */
#include "PRO/activity.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <vector>

#include "UDB/routes/avoidances.h"
#include "UDB/routes/vehicle_codes.h"
#include "WIN/files/workspace.h"
#include "base/except.h"
#include "base/resource.h"

namespace pro {

namespace {

using Property_t = Preferences_t::Property_t;
using Vehicle_t = Preferences_t::VehicleType_t;

// Gives each property number its own bit, so that a row can hold its avoidances in one unsigned
// int. The numbers must stay below the width of that type.
constexpr unsigned int Bit(Property_t property) {
    return 1u << static_cast<int>(property);
}

constexpr unsigned int cUnpaved = Bit(Property_t::AvoidUnpavedRoads);
constexpr unsigned int cUTurns = Bit(Property_t::AvoidUTurns);
constexpr unsigned int cInterstates = Bit(Property_t::AvoidInterstates);
constexpr unsigned int cHighways = cInterstates | Bit(Property_t::AvoidMajorHighways);
constexpr unsigned int cClimbing = Bit(Property_t::AvoidClimbingPaths);
constexpr unsigned int cNarrow = Bit(Property_t::AvoidNarrowRoads);

// What everybody avoids who travels on foot, on wheels, and with an engine.
constexpr unsigned int cOnFoot = Bit(Property_t::AvoidCarpoolLanes) |
                                 Bit(Property_t::AvoidFerries) | Bit(Property_t::AvoidCableCars);
constexpr unsigned int cOnWheels = cOnFoot | cClimbing | Bit(Property_t::AvoidSeasonalClosures);
constexpr unsigned int cWithEngine = cOnWheels | cUTurns | cNarrow;

struct Activity_t {
    const wchar_t* neutralName;
    const char* textKey;
    // MakeDefaults gives this to the preferences, and OwnerOf searches it to get back to the
    // activity. Rows may share a vehicle, as Automotive and Direct do; the earlier row then owns
    // it.
    Vehicle_t vehicle;
    unsigned int avoids;
};

// By ProfileVehicleType_t.
// clang-format off
constexpr Activity_t cActivities[] = {
    {L"Unknown",         "IDS_PRO_PROFILEUNKNOWN",        Vehicle_t::Automobile,     cWithEngine | cUnpaved},
    {L"Automotive",      "IDS_PRO_PROFILEAUTOMOTIVE",     Vehicle_t::Automobile,     cWithEngine | cUnpaved},
    {L"Motorcycling",    "IDS_PRO_PROFILEMOTORCYCLING",   Vehicle_t::Motorcycle,     cWithEngine | cUnpaved | cHighways},
    {L"Walking",         "IDS_PRO_PROFILEWALKING",        Vehicle_t::Pedestrian,     cOnFoot | cClimbing | cInterstates},
    {L"Bicycling",       "IDS_PRO_PROFILEBICYCLING",      Vehicle_t::Bicycle,        cOnWheels | cUnpaved | cHighways | cNarrow},
    {L"Trucking",        "IDS_PRO_PROFILETRUCKING",       Vehicle_t::Truck,          cWithEngine | cUnpaved},
    {L"Direct",          "IDS_PRO_PROFILEDIRECT",         Vehicle_t::Automobile,     0},
    {L"Hiking",          "IDS_PRO_PROFILEHIKING",         Vehicle_t::Hiking,         cOnFoot | cClimbing | cHighways},
    {L"Mountaineering",  "IDS_PRO_PROFILEMOUNTAINEERING", Vehicle_t::Mountaineering, cOnFoot | cHighways},
    {L"Tour Cycling",    "IDS_PRO_PROFILETOURCYCLING",    Vehicle_t::TourBicycle,    cOnWheels | cHighways | cNarrow},
    {L"Mountain Biking", "IDS_PRO_PROFILEMOUNTAINBIKING", Vehicle_t::MountainBike,   cOnWheels | cHighways},
    {L"ATV",             "IDS_PRO_PROFILEATV",            Vehicle_t::Atv,            cWithEngine | cHighways},
    {L"Dirt Biking",     "IDS_PRO_PROFILEDIRTBIKING",     Vehicle_t::DirtBike,       cWithEngine | cInterstates},
    {L"RV",              "IDS_PRO_PROFILERV",             Vehicle_t::Rv,             cWithEngine | cUnpaved},
    {L"Off Roading",     "IDS_PRO_PROFILEOFFROAD",        Vehicle_t::OffRoad,        cWithEngine | cHighways},
};
// clang-format on
static_assert(std::size(cActivities) == static_cast<int>(ProfileVehicleType_t::Last) + 1);

// 25, 35, 45, 58 and 67 miles an hour.
constexpr double cSpeeds[Preferences_t::gcSpeedCategories] = {111.76, 156.464, 201.168, 259.2832,
                                                              299.5168};

bool IsOneOf(Vehicle_t vehicle, std::initializer_list<Vehicle_t> vehicles) {
    return std::ranges::find(vehicles, vehicle) != vehicles.end();
}

// These vehicles begin with the shorter distance, and CanChangeRoutePreferenceProperty keeps their
// calculation type fixed.
bool IsOnFoot(Vehicle_t vehicle) {
    return IsOneOf(vehicle, {Vehicle_t::Pedestrian, Vehicle_t::Hiking, Vehicle_t::Mountaineering});
}

// Runs while Known builds its list, so it must work from cActivities alone. Calling Known or
// DefaultRoutePreferences from here would enter the initialization of the same static again, which
// is undefined.
udb::RoutePreferences_t MakeDefaults(ProfileVehicleType_t activity) {
    const Activity_t& row = cActivities[static_cast<int>(activity)];
    udb::RoutePreferences_t defaults;
    // Each avoidance in the list is written, the false ones too, so the result doesn't depend on
    // what a new object holds. Mountaineering, for example, lacks cClimbing, so its
    // AvoidClimbingPaths is set to false.
    for (const udb::Avoidance_t& avoidance : udb::gcAvoidances) {
        (defaults.*avoidance.set)((row.avoids & Bit(avoidance.property)) != 0);
    }
    defaults.UseAutoroute(activity != ProfileVehicleType_t::Direct);
    defaults.CalcType(IsOnFoot(row.vehicle) ? Preferences_t::CalcType_t::ShorterDistance
                                            : Preferences_t::CalcType_t::FasterTime);
    defaults.VehicleType(row.vehicle);
    for (int number = 0; number < Preferences_t::gcSpeedCategories; ++number) {
        defaults.CustomSpeed(Preferences_t::CustomSpeedCat_t{number}, cSpeeds[number]);
    }
    return defaults;
}

// What is handed out by reference.
struct Known_t {
    std::wstring name;
    std::wstring neutralName;
    udb::RoutePreferences_t defaults;
};

const Known_t& Known(ProfileVehicleType_t activity) {
    // Built once, even when several threads make the first call, and never freed, so the
    // references handed out stay valid until the process ends. The names stay as the text table
    // gives them at that moment.
    static const auto& known = *[] {
        constexpr base::string::TextTable_t Text("pro");
        auto* const all = new std::vector<Known_t>;
        for (const Activity_t& row : cActivities) {
            // The size before the push is the number of the row being added, 3 for Walking, so the
            // rows must stand in the order of the enum.
            const auto next = static_cast<ProfileVehicleType_t>(all->size());
            all->push_back({Text(row.textKey), row.neutralName, MakeDefaults(next)});
        }
        return all;
    }();
    // Must come before the indexing, which checks no bounds.
    base::Assert(IsActivity(activity));
    return known[static_cast<int>(activity)];
}

// Unknown for a vehicle that is no activity's own.
ProfileVehicleType_t OwnerOf(Vehicle_t vehicle) {
    // Starts after the Unknown row, whose vehicle is Automobile too. The first match wins, so
    // Automobile gives Automotive at 1 and not Direct at 6.
    const auto* const row =
        std::ranges::find(cActivities + 1, std::end(cActivities), vehicle, &Activity_t::vehicle);
    return row == std::end(cActivities) ? ProfileVehicleType_t::Unknown
                                        : static_cast<ProfileVehicleType_t>(row - cActivities);
}

}  // namespace

const std::wstring& ActivityName(ProfileVehicleType_t activity) {
    return Known(activity).name;
}

const std::wstring& NeutralActivityName(ProfileVehicleType_t activity) {
    return Known(activity).neutralName;
}

const Preferences_t& DefaultRoutePreferences(ProfileVehicleType_t activity) {
    // Replaces other values before Known sees them, because Known asserts on a value such as 99.
    const bool hasOwn = IsActivity(activity) && activity != ProfileVehicleType_t::Unknown;
    return Known(hasOwn ? activity : ProfileVehicleType_t::Automotive).defaults;
}

double DefaultProfileSpeed(Preferences_t::CustomSpeedCat_t category) {
    return DefaultRoutePreferences(ProfileVehicleType_t::Automotive).CustomSpeed(category);
}

void GetProfileVehicleType(const Vehicle_t& vehicle, ProfileVehicleType_t& activity) {
    // Vehicle -1 meets neither condition and leaves the activity untouched, so callers set it
    // beforehand.
    if (IsFurtherAutomobile(vehicle)) {
        activity = ProfileVehicleType_t::Automotive;
    } else if (OwnerOf(vehicle) != ProfileVehicleType_t::Unknown) {
        activity = OwnerOf(vehicle);
    }
}

void GetProfileIdFromVehicleType(const Vehicle_t& vehicle, int& id) {
    ProfileVehicleType_t activity = ProfileVehicleType_t::Unknown;
    GetProfileVehicleType(vehicle, activity);
    id = BuiltInProfileId(activity);
}

bool IsFurtherAutomobile(Vehicle_t vehicle) {
    // Relies on the numbers of the enum: of the vehicles between Automobile, 0, and Motorcycle,
    // 10, those with a row in the table, such as Bicycle, 5, are left out.
    return vehicle > Vehicle_t::Automobile && vehicle < Vehicle_t::Motorcycle &&
           OwnerOf(vehicle) == ProfileVehicleType_t::Unknown;
}

void GetMdbVehicleType(ProfileVehicleType_t activity, unsigned char& vehicleClass,
                       unsigned char& subType) {
    udb::GetMdbVehicleType(DefaultRoutePreferences(activity).VehicleType(), vehicleClass, subType);
}

bool CanChangeRoutePreferenceProperty(const Preferences_t& preferences,
                                      const Property_t& property) {
    if (!preferences.UseAutoroute()) {
        return false;
    }
    switch (const Vehicle_t vehicle = preferences.VehicleType(); property) {
        case Property_t::CalcType:
            return !IsOnFoot(vehicle);
        case Property_t::ElevationType:
            return !IsOneOf(vehicle, {Vehicle_t::Automobile, Vehicle_t::Motorcycle});
        case Property_t::Other:
            // Vehicles without a row of their own pass here: the further automobiles, but also
            // numbers that are no vehicle.
            return vehicle == Vehicle_t::Motorcycle ||
                   OwnerOf(vehicle) == ProfileVehicleType_t::Unknown;
        default:
            return true;
    }
}

const std::wstring& ActivityImagesFilePath() {
    // Never freed, so the reference stays valid even while other statics are destroyed.
    static const auto& path =
        *new std::wstring(win::AppWorkspace() + gcActivityImagesFolder + L"/");
    return path;
}

}  // namespace pro
