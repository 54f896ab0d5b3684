#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "UDB/impl/merging.h"
#include "UDB/values/tolerances.h"

namespace udb {

namespace {

// The end of a route that is no waypoint of the user's; the last, if both are such.
std::optional<WaypointId_t> FeatureAtEnd(const Route_t& route) {
    if (!route.empty()) {
        for (const auto& via : {std::prev(route.via_end()), route.via_begin()}) {
            if (!via->key.Type().IsUser()) {
                return via->key;
            }
        }
    }
    return std::nullopt;
}

// Such a name means nothing to the user, so the route can do with another.
bool IsNamedAfterFeature(const RouteId_t& key, const Route_t& route) {
    return key.IsAutoNamed() && FeatureAtEnd(route);
}

std::vector<geo::Position_t> PlacesOf(const Route_t& route, const Database_t& database) {
    std::vector<geo::Position_t> places;
    for (const RouteWaypoint_t& via : route.Vias()) {
        places.push_back(Existing(database.Waypoints(), via.key)->second.Position());
    }
    return places;
}

// Then a chosen name may be our automatic one, as units give it back.
bool HaveSameEnds(const Route_t& ours, const Database_t& destination, const Route_t& theirs,
                  const Database_t& source) {
    const auto places = PlacesOf(ours, destination);
    const auto others = PlacesOf(theirs, source);
    return IsAboutSamePosition(places.front(), others.front()) &&
           IsAboutSamePosition(places.back(), others.back());
}

bool IsStraight(const Route_t& route) {
    const auto isDirect = [](const RoutePointIntf_t& from) {
        return from.Path().type == Path_t::Type_t::Direct;
    };
    return route.IsDirectRoute() && std::ranges::all_of(route, isDirect);
}

// Theirs by our names of its places, if both lead the same way, or theirs came back from a unit in
// straight lines. What it tells of a place that only routes have would be lost with it: a note, and
// the name unless that is one of the user's waypoints here.
Route_t ByOurNames(const Route_t& ours, const Database_t& destination, const Route_t& theirs,
                   const Database_t& source) {
    if (!(IsStraight(theirs) || HaveSameShape(ours, theirs)) ||
        !std::ranges::equal(PlacesOf(ours, destination), PlacesOf(theirs, source),
                            IsAboutSamePosition)) {
        return theirs;
    }
    Route_t renamed = theirs;
    auto own = ours.via_begin();
    for (RouteWaypoint_t& via : renamed.Vias()) {
        const bool isRouteOnly = via.key.Type().IsRouteOnly();
        if (isRouteOnly && Existing(destination.Waypoints(), own->key)
                               ->second.WithNewsOf(Existing(source.Waypoints(), via.key)->second)) {
            return theirs;
        }
        if (!isRouteOnly || own->key.Type().IsUser()) {
            via.key = own->key;
        }
        ++own;
    }
    return renamed;
}

// A place that only routes have comes with its route alone, and so do its details.
void CompletePlaces(const Route_t& ours, Database_t& destination, const Route_t& theirs,
                    const Database_t& source) {
    auto own = ours.via_begin();
    for (const RouteWaypoint_t& via : theirs.Vias()) {
        const auto place = Existing(destination.Waypoints(), (own++)->key);
        if (place->first.Type().IsRouteOnly()) {
            TakeMissingDetails(Existing(source.Waypoints(), via.key)->second, place, destination);
        }
    }
}

// Our route of that key takes another name, because the feature that it is named after does. Gives
// the key of the new route.
RouteId_t DisplaceRoute(RouteId_t key, Route_t theirs, const Database_t& source,
                        Database_t& destination, WaypointRenames_t& renames) {
    destination.MergeRoutePoints(source, theirs, renames, false);
    const rte_iterator ours = destination.rte_find(key);
    const auto feature = ours == destination.rte_end() ? std::nullopt : FeatureAtEnd(ours->second);
    if (feature) {
        const WaypointId_t place = MoveAside(*feature, source, destination);
        for (auto& [theirKey, ourKey] : renames) {  // theirs may have been found to be ours
            if (ourKey.IsKnown() && ourKey.GetValue() == *feature) {
                ourKey = place;
            }
        }
        const wpt_iterator namesake = source.wpt_find(*feature);
        if (namesake != source.wpt_end() && !destination.Waypoints().contains(*feature)) {
            destination.wpt_insert(namesake->first, Duplicated(namesake->second));
        }
    }
    if (!key.IsAutoNamed() && destination.Routes().contains(key)) {  // it has not given way
        Database_t::GloballyUniqueRteKey(key, {&destination, &source});
    }
    return destination.rte_insert(key, theirs)->first;
}

}  // namespace

bool HaveSameShape(const Route_t& a, const Route_t& b) {
    // Of a direct leg, a GPX file gives back only the ends.
    const auto isDirect = [](const Path_t& leg) { return leg.type == Path_t::Type_t::Direct; };
    const auto haveSameLeg = [&](const RoutePointIntf_t& from, const RoutePointIntf_t& other) {
        const geo::Polyline_t& line = from.Path().Polyline();
        const geo::Polyline_t& otherLine = other.Path().Polyline();
        if (isDirect(from.Path()) && isDirect(other.Path()) && !line.empty() &&
            !otherLine.empty()) {
            return IsAboutSamePosition(line.front(), otherLine.front()) &&
                   IsAboutSamePosition(line.back(), otherLine.back());
        }
        return std::ranges::equal(line, otherLine, IsAboutSamePosition);
    };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), haveSameLeg);
}

std::set<RouteId_t> Database_t::merge_rtes(const Database_t& source, WaypointRenames_t& renames,
                                           RouteRenames_t& routeRenames) {
    std::set<RouteId_t> clashes;
    for (const auto& [key, theirs] : source.mRoutes) {
        const rte_iterator ours = rte_find(key);
        if (theirs.empty()) {
            continue;
        }
        if (ours != rte_end() &&
            (CanStandFor(ours->second, theirs) ||
             CanStandFor(ours->second, ByOurNames(ours->second, *this, theirs, source)))) {
            CompletePlaces(ours->second, *this, theirs, source);
            TakeMissingDetails(theirs, ours, *this);
            continue;
        }
        RouteId_t used = key;
        if (ours == rte_end() || IsNamedAfterFeature(key, theirs)) {
            used = MergeRouteUniqueKey(key, theirs, source, *this, renames);
        } else if (!ours->first.IsReadOnly() && IsNamedAfterFeature(ours->first, ours->second) &&
                   !HaveSameEnds(ours->second, *this, theirs, source)) {
            used = DisplaceRoute(key, theirs, source, *this, renames);
        } else {
            clashes.insert(key);
        }
        if (used != key) {
            routeRenames.insert_or_assign(key, used);
        }
    }
    return clashes;
}

bool CanStandFor(const Route_t& ours, const Route_t& theirs) {
    const auto passSamePlace = [](const RouteWaypoint_t& via, const RouteWaypoint_t& other) {
        return via.key == other.key;
    };
    if ((!ours.Description().empty() && !SaysNothingElse(ours, theirs)) ||
        !std::ranges::equal(ours.Vias(), theirs.Vias(), passSamePlace)) {
        return false;
    }
    if (ours.FuzzyEquals(theirs)) {
        return true;
    }
    Route_t returned = ours;
    if (theirs.Links().empty()) {
        returned.Links({});
    }
    if (theirs.Color() == Route_t().Color()) {
        returned.Color(theirs.Color());
    }
    const auto isPlanned = [](const RouteWaypoint_t& via) {
        return via.HasFixedTime() || via.PlannedStay().IsKnown();
    };
    if (std::ranges::none_of(theirs.Vias(), isPlanned)) {
        for (RouteWaypoint_t& via : returned.Vias()) {
            via.arrivalTime = via.departureTime = {};
            via.layover = via.stopDuration = {};
        }
    }
    // One that leads straight has lost its roads on the way, too.
    return theirs.IsDirectRoute() ? returned.FuzzyEquals(theirs) : returned.Equals(theirs);
}

void TakeMissingDetails(const Route_t& theirs, rte_iterator ours, Database_t& destination) {
    const auto& [key, route] = *ours;
    if (route.Description().empty() && !theirs.Description().empty() && !key.IsReadOnly()) {
        Route_t described = route;
        described.Description(theirs.Description());
        destination.rte_update_noAutoname(RouteId_t(key), described);
    }
}

RouteId_t MergeRouteUniqueKey(const RouteId_t& key, Route_t route, const Database_t& source,
                              Database_t& destination, WaypointRenames_t& renames) {
    destination.MergeRoutePoints(source, route, renames, key.IsAutoNamed());
    // Its automatic name changes with those of its waypoints.
    const auto same =
        key.IsAutoNamed() ? destination.rte_find_autonamed(route) : destination.rte_end();
    if (same != destination.rte_end()) {
        return same->first;
    }
    if (!destination.Routes().contains(key)) {
        return destination.rte_insert_noAutoname(key, route)->first;
    }
    const auto place =
        FindPlace(key, route, source.Routes(), destination.Routes(), NumberedRteKey,
                  [](const Route_t& a, const Route_t& b) { return CanStandFor(a, b); });
    if (place.holdsDuplicate) {
        TakeMissingDetails(route, destination.rte_find(place.key), destination);
    } else {
        destination.rte_insert_noAutoname(place.key, route);
    }
    return place.key;
}

}  // namespace udb
