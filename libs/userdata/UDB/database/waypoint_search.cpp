/*
 * Finds waypoints by box, circle, ring, text, type or proximity. The box and circle searches hand
 * KeysNear a box and a predicate; KeysNear offers candidates from mWaypoints and the predicate
 * decides. The text search narrows the result of the circle search. The two thinning searches
 * return everything up to a given count, and beyond it they build a small index of boxes and take
 * what FilterByMinDistance leaves.
 */
#include <algorithm>
#include <cstdint>
#include <functional>

#include "UDB/database/database.h"
#include "UDB/impl/projection.h"
#include "UDB/impl/search.h"

namespace udb {

namespace {

constexpr double cNorth = 0;  // bearings, in degrees
constexpr double cEast = 90;
constexpr double cSouth = 180;

geo::Position_t Destination(const geo::Position_t& start, double meters, double bearing) {
    return geo::Line_t(geo::Vector_t(start, meters, bearing)).end;
}

geo::BoundingBox_t PointBox(const geo::Position_t& position) {
    return {position.Lat(), position.Lon(), position.Lat(), position.Lon()};
}

geo::BoundingBox_t CircleBox(const geo::Position_t& centre, double meters) {
    const auto reaches = [&](geo::Semicircle_t pole) {
        return geo::Distance(centre, {pole, centre.Lon()}) <= meters;
    };
    const bool reachesNorthPole = reaches(geo::gcMaxLat);
    const bool reachesSouthPole = reaches(geo::gcMinLat);

    // Starts as the whole world. A circle that reaches a pole crosses all meridians, so its box
    // keeps the full range of longitudes and goes up to that pole. With a centre at 89 degrees
    // north and a radius of 200 km, the pole is about 111 km away, so north, east and west keep
    // their limits and only south is computed.
    geo::BoundingBox_t box(geo::gcMaxLat, geo::gcMaxLon, geo::gcMinLat, geo::gcMinLon);
    // Rounding must not leave the centre outside a tiny circle.
    if (!reachesNorthPole) {
        box.north = std::max(centre.Lat(), Destination(centre, meters, cNorth).Lat());
    }
    if (!reachesSouthPole) {
        box.south = std::min(centre.Lat(), Destination(centre, meters, cSouth).Lat());
    }
    if (!reachesNorthPole && !reachesSouthPole) {
        // Read as signed, a destination that rounds to just west of the centre gives a small
        // negative distance, which counts as 0 instead of nearly a full turn.
        const auto eastward = static_cast<std::int32_t>(
            geo::EastwardDistance(centre.Lon(), Destination(centre, meters, cEast).Lon()));
        const auto halfWidth = static_cast<std::uint32_t>(std::max(eastward, 0));
        box.east = geo::East(centre.Lon(), halfWidth);
        box.west = geo::West(centre.Lon(), halfWidth);
    }
    return box;
}

// Strictly less, so a point exactly on the circle is outside it. A ring from 200 m to 500 m
// therefore includes a point at 200 m and leaves out one at 500 m.
bool IsInside(const geo::Position_t& position, const geo::Circle_t& circle) {
    return geo::Distance(circle.centre, position) < circle.radius.Meters();
}

bool MatchesListing(const GeocacheData_t& cache, const TextPattern_t& matches) {
    const auto text = &GeocacheData_t::Description_t::text;
    return matches(cache.hints) || matches(cache.placedBy) ||
           std::ranges::any_of(cache.shortDescriptions, std::cref(matches), text) ||
           std::ranges::any_of(cache.longDescriptions, std::cref(matches), text);
}

bool Matches(const WaypointId_t& key, const Waypoint_t& waypoint, const TextPattern_t& matches) {
    const auto& cache = waypoint.GeocacheData();
    // A geocache with a name of its own is searched by that name, and the name in the key is then
    // not looked at.
    const bool hasCacheName = cache.IsKnown() && !cache.GetValue().name.empty();
    return matches(hasCacheName ? cache.GetValue().name : key.Name().Str()) ||
           matches(waypoint.Description()) ||
           std::ranges::any_of(waypoint.Links(), std::cref(matches)) ||
           (cache.IsKnown() && MatchesListing(cache.GetValue(), matches));
}

// An index of a few waypoints only, whose nodes are their clusters.
using Clusters_t = Table_t<WaypointId_t, geo::BoundingBox_t, std::identity>;

void AddOneOfEach(const Clusters_t& clusters, geo::Semicircle_t minDistance,
                  std::set<WaypointId_t>& keys) {
    for (const auto& entry : clusters.FilterByMinDistance(minDistance)) {
        keys.insert(entry->first);
    }
}

}  // namespace

geo::BoundingBox_t WaypointProximityBoundingBoxFunctor_t::operator()(
    const Waypoint_t& waypoint) const {
    // A proximity of 0 or less has no circle and gives the box of the point alone, as an unknown
    // one does.
    const auto& radius = waypoint.Proximity();
    return radius.IsKnown() && radius.GetValue() > 0
               ? CircleBox(waypoint.Position(), radius.GetValue())
               : PointBox(waypoint.Position());
}

std::set<WaypointId_t> Database_t::wpt_find(const geo::Box_t& box,
                                            const FilterIntf_t& filter) const {
    return KeysNear(mWaypoints, box, [&](const WaypointId_t& key, const Waypoint_t& waypoint) {
        // KeysNear may offer a waypoint whose position is outside the box. This test drops it,
        // while wpt_findprox keeps it if its proximity is known.
        return filter.HasWaypoint(key) && box.Contains(waypoint.Position());
    });
}

std::set<WaypointId_t> Database_t::wpt_findprox(const geo::Box_t& box,
                                                const FilterIntf_t& filter) const {
    return KeysNear(mWaypoints, box, [&](const WaypointId_t& key, const Waypoint_t& waypoint) {
        return filter.HasWaypoint(key) && waypoint.Proximity().IsKnown();
    });
}

std::set<WaypointId_t> Database_t::wpt_find(const geo::Circle_t& circle,
                                            const glo::Optional_t<geo::Circle_t>& inner,
                                            const FilterIntf_t& filter) const {
    // Only the radii are compared; the centres may differ. Equal radii pass, and with the same
    // centre they find nothing.
    if (inner.IsKnown() && circle.radius < inner.GetValue().radius) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, std::wstring());
    }
    return KeysNear(
        mWaypoints, BoxAround(circle), [&](const WaypointId_t& key, const Waypoint_t& waypoint) {
            return filter.HasWaypoint(key) && IsInside(waypoint.Position(), circle) &&
                   !(inner.IsKnown() && IsInside(waypoint.Position(), inner.GetValue()));
        });
}

std::set<WaypointId_t> Database_t::wpt_search_for(
    const std::wstring& text, const geo::Circle_t& circle,
    const glo::Optional_t<geo::Circle_t>& inner) const {
    const TextPattern_t pattern(text);
    std::set<WaypointId_t> keys = wpt_find(circle, inner, Filter_t());
    std::erase_if(keys, [&](const WaypointId_t& key) {
        const bool isSearched = key.Type().IsUser() || key.Type() == WaypointType_t::DeviceClass13;
        return !isSearched || !Matches(key, wpt_find(key)->second, pattern);
    });
    return keys;
}

// maxCount only decides whether to thin, not how many keys come back. With a maxCount of 100, 100
// waypoints are returned as they are, and 101 are thinned to whatever minDistance leaves.
// isThinned is only ever set to true, so the caller has to give it its start value.
std::set<WaypointId_t> Database_t::wpt_find_distfiltered(const geo::Box_t& box,
                                                         geo::Semicircle_t minDistance,
                                                         unsigned int maxCount,
                                                         bool& isThinned) const {
    std::set<WaypointId_t> keys =
        KeysNear(mWaypoints, box, [](const WaypointId_t&, const Waypoint_t&) { return true; });
    if (keys.size() <= maxCount) {
        return keys;
    }
    Clusters_t clusters;
    for (const auto& entry : mWaypoints.find(box)) {
        clusters.insert({entry->first, WaypointProximityBoundingBoxFunctor_t()(entry->second)});
    }
    // AddOneOfEach only adds to the set, so the full result has to go first.
    keys.clear();
    AddOneOfEach(clusters, minDistance, keys);
    isThinned = true;
    return keys;
}

std::set<WaypointId_t> Database_t::wpt_find_distfiltered(
    const geo::Box_t& box, geo::Semicircle_t minDistance, unsigned int maxCount,
    const std::set<WaypointId_t>& preferred, unsigned int preferredCount, bool& isThinned,
    const FilterIntf_t& filter) const {
    std::set<WaypointId_t> all = wpt_find(box, filter);
    if (all.size() <= maxCount) {
        return all;
    }
    // Preferred keys taken here stay in the result, however close they lie to other waypoints,
    // because the thinned ones are only added to them.
    std::set<WaypointId_t> keys;
    for (const WaypointId_t& key : all) {
        if (keys.size() <= preferredCount && preferred.contains(key)) {
            keys.insert(key);
        }
    }
    Clusters_t clusters;
    for (const auto& entry : mWaypoints.find(box)) {
        if (entry->first.Type().IsUser()) {
            clusters.insert({entry->first, PointBox(entry->second.Position())});
        }
    }
    AddOneOfEach(clusters, minDistance, keys);
    isThinned = true;
    return keys;
}

std::set<WaypointId_t> Database_t::WaypointsOfType(const WaypointType_t::Type_t& type) const {
    std::set<WaypointId_t> keys;
    for (const auto& [key, waypoint] : mWaypoints) {
        if (key.Type() == type) {
            // The hint saves a search as long as the keys come in ascending order. In another
            // order the set would still be right, only slower to fill.
            keys.insert(keys.end(), key);
        }
    }
    return keys;
}

bool Database_t::wpt_UserEmpty() const {
    // An empty table gives true, and so does one that holds only other types of waypoint.
    return std::ranges::none_of(mWaypoints,
                                [](const auto& entry) { return entry.first.Type().IsUser(); });
}

bool Database_t::prx_empty() const {
    return std::ranges::none_of(
        mWaypoints, [](const auto& entry) { return entry.second.Proximity().IsKnown(); });
}

bool Database_t::HasGeoTaggedPhotos() const {
    return std::ranges::any_of(
        mWaypoints, [](const auto& entry) { return entry.first.Type() == WaypointType_t::Photo; });
}

}  // namespace udb
