/*
 * Adds numbered waypoints to a database for routes to pass through, and writes out a finished
 * route with one line of seven fields for each point.
 */
#include "probe/maps/route_points.h"

#include "probe/words.h"

namespace probe {
namespace {

std::string MetresWord(const glo::Optional_t<double>& metres) {
    return metres.IsKnown() ? NumberWord(metres.GetValue()) : "none";
}

}  // namespace

udb::RouteWaypoint_t NewVia(const geo::Position_t& position, udb::Database_t& database) {
    // The number is the count before the insertion plus one: with 4 waypoints stored, the new one
    // is named `5`. The key therefore has to be made before `wpt_insert` runs.
    const udb::WaypointId_t key(udb::Name_t(std::to_wstring(database.Waypoints().size() + 1)),
                                udb::WaypointType_t::User);
    database.wpt_insert(key, udb::Waypoint_t(position));
    return {key, {}};
}

void ListRoutePoints(const udb::Route_t& route, const udb::RoutePointPositionIntf_t& waypoints,
                     Answer_t& answer) {
    for (const udb::RoutePointIntf_t& point : route) {
        // Only a route node is asked for its maneuver and altitude. Any other point puts `via` and
        // `none` in their places, so the columns stay aligned.
        const bool isNode = point.IsRouteNode();
        const udb::Path_t& way = point.Path();
        answer.Line(PositionWord(point.Position(waypoints)),
                    isNode ? HexWord(point.Maneuver().Byte(), 2) : "via",
                    TextWord(point.TurnDirections()),
                    isNode ? MetresWord(point.RouteNode().altitude) : "none",
                    NumberWord(way.Length()), MetresWord(way.ascent), MetresWord(way.descent));
    }
}

}  // namespace probe
