#pragma once

#include "UDB/waypoints/waypoint_type.h"

// The groups of waypoint types that units tell apart.
namespace iox {

// Airports and aids to navigation, from a unit's own database.
inline bool IsFacility(udb::WaypointType_t type) {
    return type >= udb::WaypointType_t::Airport && type <= udb::WaypointType_t::DeviceClass7;
}

inline bool IsMapFeature(udb::WaypointType_t type) {
    return type >= udb::WaypointType_t::MapPoint && type <= udb::WaypointType_t::MapLine;
}

}  // namespace iox
