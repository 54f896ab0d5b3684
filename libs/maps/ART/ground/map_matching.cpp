/*
 * Finds the feature of a waypoint again when its ids come from another map, and returns the
 * position to route to. UpdateWaypointMapMatching decides whether a search is needed, and Match
 * picks the function for the waypoint's type. A hit writes new ids to the waypoint and, except for
 * areas, a new position. A miss clears the ids and leaves the position. The entrance of a point is
 * looked up last, with the ids as the search left them.
 */
#include "ART/ground/map_matching.h"

#include <algorithm>
#include <optional>

#include "MAP/nearest/nearest.h"
#include "MAP/types/filters.h"
#include "MPL/exception.h"
#include "UNT/core/lookup/map_id.h"

namespace art {

namespace {

using Nearest_t = map::Nearest_t;
using udb::MapIds_t;

// Fills the class of ids that carry a key and no feature.
constexpr std::uint16_t gcNoClass = 0;

// Everything of its type, unless the feature has a subtype.
mpl::Filter_t CreateFilterFromMapIds(const MapIds_t& ids) {
    const mpl::FilterElement_t type =
        ids.featureSubClass == 0 ? mpl::FilterElement_t::Whole(ids.featureClass)
                                 : mpl::FilterElement_t(ids.featureClass, ids.featureSubClass);
    return {mpl::Filter_t::Inclusive, type};
}

MapIds_t IdsOf(const Nearest_t::FeatureInfo_t& info) {
    return {info.type, info.subtype, info.index, info.key};
}

// Both sets go together, so that no id of the old map outlasts a failed search.
void Forget(udb::Waypoint_t& waypoint) {
    waypoint.DestinationMapIds({});
    waypoint.ShapingMapIds({});
}

void MatchPoint(const Nearest_t& nearest, udb::Waypoint_t& waypoint) {
    constexpr std::uint16_t cMost = 25;
    const auto points =
        nearest.NearestPointList(CreateFilterFromMapIds(waypoint.DestinationMapIds()), {}, cMost);
    if (points.empty()) {
        return Forget(waypoint);
    }
    waypoint.DestinationMapIds(IdsOf(points.front().info));
    waypoint.Position(points.front().point.posn);
}

// An area is large: the waypoint stays where it is.
void MatchArea(const Nearest_t& nearest, udb::Waypoint_t& waypoint) {
    const auto areas =
        nearest.NearestAreaList(CreateFilterFromMapIds(waypoint.DestinationMapIds()));
    if (areas.empty()) {
        return Forget(waypoint);
    }
    waypoint.DestinationMapIds(IdsOf(areas.front().info));
}

void MatchIntersection(const Nearest_t& nearest, udb::Waypoint_t& waypoint) {
    const Nearest_t::Intersection_t crossing = nearest.NearestIntersection();
    if (!crossing.IsKnown()) {
        return Forget(waypoint);
    }
    // Just the key of the crossing is stored. The class and the index say that there is no single
    // feature behind it.
    waypoint.ShapingMapIds({gcNoClass, 0, MapIds_t::gcNoId, crossing.GetValue().info.key});
    waypoint.Position(crossing.GetValue().position);
}

void MatchAddress(const Nearest_t& nearest, const mpl::Map_t& map, udb::Waypoint_t& waypoint) {
    const auto lines = nearest.NearestLineList(true, map::AllLineFilter());
    // The first line may be one without an address, so the list is searched for one that has it.
    const auto line = std::ranges::find_if(lines, &Nearest_t::NearestLine_t::IsAddress);
    if (line == lines.end()) {
        return Forget(waypoint);
    }
    const scposn_type& place = line->lineInfo.nrst_pnt;
    // The destination gets the line's own key and nothing else about the line.
    waypoint.DestinationMapIds({gcNoClass, 0, MapIds_t::gcNoId, line->info.key});
    waypoint.Position(place);

    MDB_qmap_id_type key;
    // The shaping ids name the line itself, but with a key built for this very place on it, which
    // is why the position goes in along with the map and the line's index. MdbCheck throws if the
    // key can't be built.
    mpl::MdbCheck(MDB_bld_qmap_id(
        unt::qmap_kind::gcAddress, key,
        unt::QmapFeature_t{.map_id = map.Id(), .posn = place, .feature_ref = line->info.index}));
    waypoint.ShapingMapIds({line->info.type, line->info.subtype, line->info.index, key});
}

void MatchLine(const Nearest_t& nearest, udb::Waypoint_t& waypoint) {
    // Lines keep their ids in the shaping set, where points and areas use the destination's. The
    // filter has to read the same set that is written below.
    const auto lines =
        nearest.NearestLineList(false, CreateFilterFromMapIds(waypoint.ShapingMapIds()));
    if (lines.empty()) {
        return Forget(waypoint);
    }
    waypoint.ShapingMapIds(IdsOf(lines.front().info));
    waypoint.Position(lines.front().position);
}

void Match(const mpl::Map_t& map, udb::WaypointType_t::Type_t type, udb::Waypoint_t& waypoint) {
    constexpr std::uint32_t cRadius = 1607;  // 15 metres
    // Centred on the position that the waypoint has now and limited to the given map. The
    // functions below may move the waypoint afterwards.
    const Nearest_t nearest({waypoint.Position(), cRadius}, {{map}}, unt::gcFullResolution);
    switch (type) {
        case udb::WaypointType_t::MapPoint:
            return MatchPoint(nearest, waypoint);
        case udb::WaypointType_t::MapArea:
            return MatchArea(nearest, waypoint);
        case udb::WaypointType_t::MapIntersection:
            return MatchIntersection(nearest, waypoint);
        case udb::WaypointType_t::MapAddress:
            return MatchAddress(nearest, map, waypoint);
        case udb::WaypointType_t::MapLine:
            return MatchLine(nearest, waypoint);
        // Other types have no feature to look for, and keep their ids and position.
        default:
            return;
    }
}

// The first, if there is one. A new edition of a map may no longer have the point.
std::optional<geo::Position_t> EntranceOf(const mpl::Map_t& map, std::uint32_t point) {
    try {
        const auto entrances = map.GetEntryPoints(map.Point(point));
        return entrances.empty() ? std::nullopt : std::optional(entrances.front().position);
    } catch (const mpl::MdbException_t&) {
        return std::nullopt;
    }
}

}  // namespace

geo::Position_t UpdateWaypointMapMatching(const mpl::Map_t& map, const udb::WaypointId_t& key,
                                          udb::Waypoint_t& waypoint) {
    const udb::WaypointType_t::Type_t type = key.Type().Type();
    const bool isMatched =
        waypoint.DestinationMapIds().IsValid() || waypoint.ShapingMapIds().IsValid();
    // Ids of this very map still hold and need no search. A waypoint without valid ids was not
    // tied to a feature, so it is not tied to one now.
    if (isMatched && waypoint.MapId() != map.Id()) {
        Match(map, type, waypoint);
    }
    // Read after Match, which may have replaced the ids or dropped them.
    const bool isPoint =
        type == udb::WaypointType_t::MapPoint && waypoint.FeatureId() != MapIds_t::gcNoId;
    // The entrance is only returned. The waypoint keeps its own position, which is also the answer
    // when there is no entrance.
    return (isPoint ? EntranceOf(map, waypoint.FeatureId()) : std::nullopt)
        .value_or(waypoint.Position());
}

}  // namespace art
