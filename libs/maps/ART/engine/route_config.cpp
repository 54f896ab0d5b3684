/*
 * Translates a user's route preferences into the settings of the routing engine. RouteConfig first
 * turns the vehicle type into the engine's kind and subtype, which decide whether the settings
 * start from an activity's defaults or from a plain vehicle's. The helpers then write to the same
 * settings in turn, and some build on what was set before them: SetAim reads the vehicle type, and
 * Raise leaves a level alone when its avoidance is off. The areas come last, with the settings
 * pointing into a vector that the result owns.
 */
#include "ART/engine/route_config.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "WIN/system_info.h"

namespace art {

namespace {

using Preferences_t = udb::RoutePreferencesIntf_t;
using Vehicle_t = Preferences_t::VehicleType_t;

using namespace unt::avoidance;
namespace category = unt::road_category;
namespace link = unt::link_type;
namespace vehicle = unt::vehicle;

// A traveller in the engine's numbers. The subtype decides how the settings are made: any subtype,
// even 0, makes an activity, and gcNoSubtype makes a plain vehicle.
struct EngineVehicle_t {
    std::uint8_t kind;
    std::uint8_t subtype = vehicle::gcNoSubtype;

    bool IsActivity() const { return subtype != vehicle::gcNoSubtype; }
};

// Kinds can be shared while the setup differs. Atv and OffRoad are both gcOffRoad, but only Atv
// has a subtype, so OffRoad is configured like a car and takes the user's speeds.
EngineVehicle_t VehicleOf(Vehicle_t type) {
    switch (type) {
        case Vehicle_t::Pedestrian:
            return {vehicle::gcPedestrian, 0};
        case Vehicle_t::Hiking:
            return {vehicle::gcPedestrian, 1};
        case Vehicle_t::Mountaineering:
            return {vehicle::gcPedestrian, 2};
        case Vehicle_t::Bicycle:
            return {vehicle::gcBicycle, 0};
        case Vehicle_t::TourBicycle:
            return {vehicle::gcBicycle, 1};
        case Vehicle_t::MountainBike:
            return {vehicle::gcBicycle, 2};
        case Vehicle_t::Atv:
            return {vehicle::gcOffRoad, 0};
        case Vehicle_t::DirtBike:
            return {vehicle::gcOffRoad, 1};
        case Vehicle_t::OffRoad:
            return {vehicle::gcOffRoad};
        case Vehicle_t::Rv:
            return {vehicle::gcTruck};
        default:  // road vehicles have the engine's numbers
            // The range is checked before the cast, so that a stray number can't reach the engine
            // as a vehicle. 8 stays 8, while 19 and -1 become gcCar.
            const bool isKnown = type > Vehicle_t::Automobile && type <= Vehicle_t::Motorcycle;
            return {isKnown ? static_cast<std::uint8_t>(type) : vehicle::gcCar};
    }
}

// Without its fraction. What is no number, or below 0, counts as 0.
std::uint16_t Fitting(double value) {
    constexpr double cLargest = std::numeric_limits<std::uint16_t>::max();
    // The comparison is false for NaN as well. The upper limit has to be applied before the cast,
    // because casting a double that is out of range is undefined. So -4 gives 0, 350.9 gives 350
    // and 1e300 gives 65535.
    return value > 0 ? static_cast<std::uint16_t>(std::min(value, cLargest)) : 0;
}

// When the avoidance is off the level stays as it was, which is how defaults of the engine
// survive.
void Raise(std::uint8_t& level, bool isAvoided, std::uint8_t raised = gcAvoidStrongly) {
    level = isAvoided ? raised : level;
}

void AvoidUnpaved(unt::MDB_rte_cfg_type& cfg) {
    MDB_rte_cfg_set_is_avoiding_unpaved(cfg, true);
}

// An activity comes with avoidances of its own, which preferences only add to.
void ConfigureActivity(const Preferences_t& wanted, unt::MDB_rte_cfg_type& cfg) {
    auto& levels = cfg.link_type_levels;
    // The activity's initialisation has set the vehicle type by now. It makes narrow roads weigh
    // less on foot than for other activities.
    const bool isOnFoot = cfg.vehicle_type == vehicle::gcPedestrian;
    Raise(levels[link::gcClimbingPath], wanted.AvoidClimbingPaths());
    Raise(levels[link::gcCableCar], wanted.AvoidCableCars());
    Raise(levels[link::gcFerry], wanted.AvoidFerries());
    Raise(levels[link::gcRoundabout], wanted.AvoidRoundabouts(), gcAvoid);
    Raise(cfg.narrow_level, wanted.AvoidNarrowRoads(), isOnFoot ? gcAvoid : gcAvoidStrongly);
    // These kinds of road count by link type here, on top of the road classes that
    // SetRoadCategories raises for all travellers.
    Raise(levels[link::gcMajorHighway], wanted.AvoidMajorHighways(), gcAvoid);
    Raise(levels[link::gcStateHighway], wanted.AvoidStateHighways(), gcAvoid);
    Raise(levels[link::gcResidential], wanted.AvoidResidentialRoads(), gcAvoid);
    if (wanted.AvoidUnpavedRoads()) {
        AvoidUnpaved(cfg);
    }
}

void ConfigureVehicle(const Preferences_t& wanted, unt::MDB_rte_cfg_type& cfg) {
    // The user's five speeds are for all but the two slowest classes, the last for two of them.
    constexpr std::size_t cFirstClass = 2;
    // Class 2 takes speed 0 and class 6 takes speed 4. From there on the minimum holds the index
    // at the last speed, so it can't run past the user's values.
    for (std::size_t i = cFirstClass; i < cfg.custom_speeds.size(); ++i) {
        const int category = std::min<int>(i - cFirstClass, Preferences_t::gcSpeedCategories - 1);
        // Rounded first, because Fitting cuts the fraction off: 111.76 becomes 112 and not 111.
        cfg.custom_speeds[i] = Fitting(
            std::round(wanted.CustomSpeed(static_cast<Preferences_t::CustomSpeedCat_t>(category))));
    }

    // Unlike an activity's, these levels are written whether the avoidance is on or off, so
    // nothing remains of their defaults.
    auto& levels = cfg.link_type_levels;
    levels[link::gcClimbingPath] = wanted.AvoidClimbingPaths() ? gcAvoidStrongly : gcOff;
    levels[link::gcCableCar] = wanted.AvoidCableCars() ? gcAvoidStrongly : gcOff;
    levels[link::gcFerry] = wanted.AvoidFerries() ? gcAvoidStrongly : gcOff;
    levels[link::gcRoundabout] = wanted.AvoidRoundabouts() ? gcAvoid : gcOff;
    cfg.narrow_level = wanted.AvoidNarrowRoads() ? gcAvoidStrongly : gcOff;
    if (wanted.AvoidUnpavedRoads()) {
        AvoidUnpaved(cfg);
    }
}

void SetElevationMode(const Preferences_t& wanted, bool isActivity, unt::MDB_rte_cfg_type& cfg) {
    constexpr std::uint8_t cClimbingTime = 1, cByGrade = 2, cByClimb = 3;
    const bool isLowest = wanted.ElevationType() != Preferences_t::ElevationType_t::Standard;
    // An elevation type other than Standard gives 3 to everyone. With Standard an activity gets 2
    // and a vehicle 1.
    cfg.elevation_mode = isLowest ? cByClimb : isActivity ? cByGrade : cClimbingTime;
}

// Serves activities and vehicles alike. A class whose avoidance is off keeps the level it came
// with.
void SetRoadCategories(const Preferences_t& wanted, unt::MDB_rte_cfg_type& cfg) {
    Raise(cfg.road_class_levels[category::gcResidential], wanted.AvoidResidentialRoads());
    Raise(cfg.road_class_levels[category::gcStateHighway], wanted.AvoidStateHighways());
    Raise(cfg.road_class_levels[category::gcMajorHighway], wanted.AvoidMajorHighways());
    Raise(cfg.road_class_levels[category::gcInterstate], wanted.AvoidInterstates());
}

void SetAim(const Preferences_t& wanted, unt::MDB_rte_cfg_type& cfg) {
    // Shorter distance and curvy roads both keep this cost. Only faster time replaces it.
    cfg.cost_type = unt::CostType_t::Distance;
    switch (wanted.CalcType()) {
        case Preferences_t::CalcType_t::ShorterDistance:
            cfg.use_levels = false;
            break;
        case Preferences_t::CalcType_t::CurvyRoads:
            cfg.curvy_roads = true;
            break;
        default:
            // An unknown type is logged and then falls into the case below, so it counts as faster
            // time. That case has to stay directly after this one.
            win::Log(
                L"WARNING: Preference with bad calculation mode passed to art::RouteConfig. "
                L"Setting to eFastest.");
            [[fallthrough]];
        case Preferences_t::CalcType_t::FasterTime:
            cfg.cost_type = unt::CostType_t::Time;
    }
    // On foot distance counts, whatever was wished for. This comes after the switch because faster
    // time would otherwise leave its own cost in place.
    if (cfg.vehicle_type == vehicle::gcPedestrian) {
        cfg.cost_type = unt::CostType_t::Distance;
        cfg.use_levels = false;
    }
}

void SetRules(const Preferences_t& wanted, unt::MDB_rte_cfg_type& cfg) {
    constexpr std::uint8_t cTollFactor = 2, cUnpavedFactor = 20;
    cfg.avoid_carpool = wanted.AvoidCarpoolLanes();
    cfg.allow_u_turns = !wanted.AvoidUTurns();
    cfg.toll_level = wanted.AvoidTollRoads() ? cTollFactor : 1;
    cfg.unpaved_level = wanted.AvoidUnpavedRoads() ? cUnpavedFactor : 1;
    cfg.seasonal_allowed = !wanted.AvoidSeasonalClosures();
    // Only when closures are not avoided are the two settings cleared. Otherwise both keep the
    // defaults that they came with.
    if (cfg.seasonal_allowed) {
        cfg.restr_time_b = 0;
        cfg.undated_restrictions = false;
    }
}

std::uint8_t HazardClassOf(Preferences_t::HazmatType_t type) {
    // Checked before the conversion to eight bits, so that a number outside the enumeration counts
    // as no hazard.
    if (type < Preferences_t::HazmatType_t::None || type > Preferences_t::HazmatType_t::Last) {
        win::Log(
            L"WARNING: Bad hazmat type passed to ART_RouteConfig::GetMDBHazmatFromHazmatType type "
            L"set to default MDB_RTE_TRANSPORT_HAZARD_NONE.");
        return 0;
    }
    const int number = static_cast<int>(type);
    // None stays 0 and the others move up by one: 3 becomes 4.
    return static_cast<std::uint8_t>(number == 0 ? 0 : number + 1);  // the engine's 1 is not used
}

void SetDimensions(const Preferences_t& wanted, unt::MDB_rte_cfg_type& cfg) {
    constexpr double cCentimetres = 100;     // in a metre
    constexpr double cWeightUnits = 0.01;    // in a kilogram
    constexpr std::uint16_t cAnyHeight = 1;  // 0 would leave heights out

    const double sizes[] = {wanted.Height(), wanted.Length(), wanted.Width(), wanted.Weight(),
                            wanted.WeightPerAxle()};
    // One value that is set is enough, be it a size, a trailer or a hazard. The raw values are
    // compared, so a NaN counts as set too, although Fitting turns it into 0 later.
    cfg.has_dimensions = std::ranges::any_of(sizes, [](double size) { return size != 0; }) ||
                         wanted.NumberOfTrailers() != 0 ||
                         wanted.HazmatType() != Preferences_t::HazmatType_t::None;
    if (!cfg.has_dimensions) {
        return;
    }
    cfg.dimension_flag = false;
    // With two trailers and no height this gives 1, and heights still count. A height of 3.509
    // metres is 350.9 centimetres and becomes 350.
    cfg.height_cm = wanted.Height() == 0 ? cAnyHeight : Fitting(wanted.Height() * cCentimetres);
    cfg.length_cm = Fitting(wanted.Length() * cCentimetres);
    cfg.width_cm = Fitting(wanted.Width() * cCentimetres);
    // 40000 kilograms become 400.
    cfg.weight_tenths = Fitting(wanted.Weight() * cWeightUnits);
    cfg.axle_weight = Fitting(wanted.WeightPerAxle() * cWeightUnits);
    cfg.trailers = wanted.NumberOfTrailers();
    cfg.hazmat_class = HazardClassOf(wanted.HazmatType());
}

void SetAreas(const Preferences_t& wanted, RouteConfig_t& cfg) {
    for (const geo::Box_t& box : wanted.AvoidAreaBoundingBoxes()) {
        // The count below has sixteen bits. Boxes past the 65535th are dropped, as the cast would
        // otherwise wrap.
        if (!box.empty() && cfg.areas.size() < std::numeric_limits<std::uint16_t>::max()) {
            cfg.areas.push_back(unt::MDB_bbox_type::cvt(box));
        }
    }
    if (!cfg.areas.empty()) {
        // Taken only when the vector is complete, because push_back may move its elements. Whoever
        // adds an area later must set the pointer and the count again.
        cfg.avoid_areas = cfg.areas.data();
        cfg.avoid_area_count = static_cast<std::uint16_t>(cfg.areas.size());
        cfg.avoid_area_cost = unt::gcForbiddenSigned;
    }
}

}  // namespace

glo::AutoPtr<RouteConfig_t> RouteConfig(const Preferences_t& preferences) {
    constexpr std::uint16_t cLeastMaps = 255;  // that one search may load

    glo::AutoPtr<RouteConfig_t> result(new RouteConfig_t);
    RouteConfig_t& cfg = *result;
    const EngineVehicle_t traveller = VehicleOf(preferences.VehicleType());
    if (traveller.IsActivity()) {
        // Has to run before ConfigureActivity, which reads the vehicle type and builds on the
        // levels that are set here.
        MDB_init_route_config_activity(cfg, traveller.kind, traveller.subtype);
        ConfigureActivity(preferences, cfg);
    } else {
        cfg.vehicle_type = traveller.kind;
        ConfigureVehicle(preferences, cfg);
    }
    SetElevationMode(preferences, traveller.IsActivity(), cfg);
    SetRoadCategories(preferences, cfg);
    SetAim(preferences, cfg);
    SetRules(preferences, cfg);
    // Raises a smaller limit to 255 and keeps a larger one.
    cfg.map_cache_max = std::max(cfg.map_cache_max, cLeastMaps);
    cfg.maneuver_flag = 1;
    cfg.spare_flag = true;
    // VehicleOf makes a motor home a truck too, so it has dimensions. For other kinds the sizes in
    // the preferences are ignored.
    if (traveller.kind == vehicle::gcTruck) {
        SetDimensions(preferences, cfg);
    }
    SetAreas(preferences, cfg);
    return result;
}

}  // namespace art
