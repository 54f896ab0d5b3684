/*
 * Turns a waypoint lookup into a position, so that a key without a waypoint ends in an exception
 * and not in a null pointer.
 */
#include "UDB/routes/waypoint_source.h"

#include "UDB/exception.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"

namespace udb {

geo::Position_t WaypointSourceIntf_t::Position(const WaypointId_t& key) const {
    const Waypoint_t* waypoint = FindWaypoint(key);
    if (!waypoint) {
        throw KeyNotFound_t(key.String(), __FILE__, __LINE__);
    }
    return waypoint->Position();
}

}  // namespace udb
