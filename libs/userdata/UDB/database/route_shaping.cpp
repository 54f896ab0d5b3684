/*
 * Judges, removes and turns round the polylines that via points suggest for their legs, and tells
 * shaping points from stops. RouteHasPolylineConflicts and CleanUpPolylineConflicts both rest on
 * FitOfPolyline, so they agree on what a conflict is. The functions keep no state of their own and
 * change at most the route they are given.
 */
#include "UDB/database/route_shaping.h"

#include <iterator>
#include <utility>

#include "UDB/database/database.h"

namespace udb {

namespace {

enum class Fit_t { Fits, Conflicts, NothingToJudge };

Fit_t FitOfPolyline(const Route_t& route, Route_t::const_via_iterator via,
                    const Database_t& database) {
    if (!via->suggestedPolyline.IsKnown()) {
        return Fit_t::NothingToJudge;
    }
    const auto next = std::next(via);
    if (next == route.via_end()) {
        return Fit_t::Conflicts;
    }
    const wpt_iterator target = database.wpt_find(next->key);
    if (target == database.wpt_end()) {
        return Fit_t::NothingToJudge;
    }
    const geo::Polyline_t& polyline = via->suggestedPolyline.GetValue();
    // A known but empty polyline has no end to compare, so it conflicts as well.
    const bool fits = !polyline.empty() && polyline.back() == target->second.Position();
    return fits ? Fit_t::Fits : Fit_t::Conflicts;
}

}  // namespace

bool RouteHasPolylineConflicts(const Route_t& route, const Database_t& database) {
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        if (FitOfPolyline(route, via, database) == Fit_t::Conflicts) {
            return true;
        }
    }
    return false;
}

void CleanUpPolylineConflicts(Route_t& route, const Database_t& database) {
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        if (FitOfPolyline(route, via, database) == Fit_t::Conflicts) {
            via->suggestedPolyline.MakeUnknown();
        }
    }
}

// What the last via point holds leads nowhere, and is handed on to the first: the new last one.
void InvertSuggestedPolylines(Route_t& route) {
    if (route.empty()) {
        return;
    }
    // Going backwards, each swap pulls the polyline of the via point before forward. With A, B and
    // C holding p, q and nothing, C gets q reversed, then B gets p reversed, and A is left with
    // nothing.
    for (auto next = std::prev(route.via_end()); next != route.via_begin(); --next) {
        glo::Optional_t<geo::Polyline_t>& polyline = next->suggestedPolyline;
        std::swap(polyline, std::prev(next)->suggestedPolyline);
        if (polyline.IsKnown()) {
            polyline.GetValue().reverse();
        }
    }
}

bool ShouldBeShapingPoint(const WaypointId_t& key) {
    const WaypointType_t::Type_t type = key.Type().Type();
    return type == WaypointType_t::MapArea || type == WaypointType_t::MapIntersection ||
           type == WaypointType_t::MapLine;
}

void SetShapingStatusOfLastVia(Route_t& route) {
    if (route.empty()) {
        return;
    }
    RouteWaypoint_t& last = *std::prev(route.via_end());
    // A sole via point is also the start, so it stays a stop whatever its type.
    const bool isShaping = route.via_size() > 1 && ShouldBeShapingPoint(last.key);
    // This works both ways: a last point marked as shaping becomes a stop again if the rule does
    // not hold for it.
    last.type = isShaping ? RouteWaypoint_t::Type_t::Shaping : RouteWaypoint_t::Type_t::Via;
}

}  // namespace udb
