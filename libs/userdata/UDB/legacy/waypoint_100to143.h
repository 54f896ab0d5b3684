#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <tuple>

#include "GEO/with_alt.h"
#include "UDB/legacy/geocache_100to143.h"
#include "UDB/maps/maneuver.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"

// A waypoint and its key as the file versions 1.00 to 1.43 knew them. WaypointId_t and Waypoint_t
// are each made from both, because fields have moved from the one to the other since.
namespace udb {

struct WaypointId100to143_t {
    // The nodes of routes were waypoints too.
    bool IsRouteNode() const { return extFeatureId.IsRouteNode(); }

    // By name, whatever the case. Nodes may share a name, so then by their feature.
    friend bool operator<(const WaypointId100to143_t& a, const WaypointId100to143_t& b) {
        const auto byName = a.name.Compare(b.name);
        return byName != 0 ? byName < 0
                           : std::tie(a.mapId, a.linkId, a.extFeatureId.Bytes()) <
                                 std::tie(b.mapId, b.linkId, b.extFeatureId.Bytes());
    }

    Name_t name;
    WaypointType_t type;
    std::wstring spareCountry;  // for a waypoint that has none

    std::uint16_t featureClass = 0;
    std::uint32_t mapId = 0;
    std::uint32_t linkId = MapIds_t::gcNoId;
    ExtFeatureId_t extFeatureId;
};

struct Waypoint100to143_t {
    geo::PositionWithAlt_t position;
    std::wstring description;
    Waypoint_t::Number_t proximity;
    DisplayMode_t displayMode = DisplayMode_t::SymbolAndName;
    Symbol_t symbol = Symbol_t::BlueFlag;
    Waypoint_t::Number_t temperature;
    Waypoint_t::Time_t time;  // of its creation and of its last change alike
    std::wstring city;
    std::wstring state;
    Waypoint_t::Number_t depth;
    std::wstring address;
    Links_t links;
    Waypoint_t::Categories_t categories;
    Waypoint_t::ContactInfos_t contactInfos;
    std::wstring country;
    std::wstring postalCode;
    Thumbnail_t thumbnail;
    glo::Optional_t<std::int32_t> samples;
    Waypoint_t::Time_t expiration;
    std::optional<GeocacheData100to143_t> geocacheData;

    // Stands in for an empty address or city, and has no field of its own any more.
    std::wstring spareAddress;
    std::wstring spareCity;

    std::uint8_t featureSubClass = 0;
    std::uint32_t featureId = MapIds_t::gcNoId;

    // What only the node of a route has.
    glo::TimeSpan_t travelTime;
    std::wstring turnDirections;
    std::optional<Maneuver_t> maneuver;
};

using WaypointTable100to143_t = std::map<WaypointId100to143_t, Waypoint100to143_t>;

}  // namespace udb
