#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "UDB/legacy/waypoint_100to143.h"
#include "UDB/routes/route.h"

// A route as the file versions 1.00 to 1.43 knew it. Its nodes were waypoints like its via points,
// and stand in the same table.
namespace udb {

struct RouteWaypoint100to143_t {
    WaypointId100to143_t key;
    Path_t path;
    RouteWaypoint_t::Time_t arrivalTime;
    RouteWaypoint_t::Span_t layover;
    RouteWaypoint_t::Time_t departureTime;
    glo::Optional_t<double> firstNumber;
    glo::Optional_t<double> secondNumber;
    glo::Optional_t<bool> flag;
};

struct Route100to143_t {
    geo::BoxWithAlt_t box;
    Links_t links;
    Color_t color = Color_t::Magenta;
    std::wstring description;
    glo::Optional_t<RoutePreferences_t> preferences;
    glo::Optional_t<std::int64_t> vehicleKey;
    bool isDirect = false;
    std::vector<RouteWaypoint100to143_t> points;
};

}  // namespace udb
