/*
 * Fills, compares, logs and stores the calculated points of a route. Reading and writing go
 * through the fields in one order, which has to stay the same on both sides, and each asserts that
 * the document version is not too old. The altitude joins the record from version 151 on. Reading
 * fills a fresh node and delivers it at the end.
 */
#include "UDB/routes/route_node.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "UDB/doc_info.h"
#include "UDB/impl/stored_form.h"
#include "WIN/debug_server.h"
#include "plat/utf8.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithAltitude = 151;

// Rounds to the nearest second and keeps the result in 32 bits: 12.5 gives 13, a negative span
// gives 0, and anything too long gives 4294967295.
std::uint32_t WholeSeconds(const glo::TimeSpan_t& span) {
    constexpr double cMost = std::numeric_limits<std::uint32_t>::max();
    const double seconds = std::round(span.Seconds());
    return seconds > 0 ? static_cast<std::uint32_t>(std::min(seconds, cMost)) : 0;
}

// The types from Photo on have no text.
std::string TypeText(WaypointType_t type) {
    return type < WaypointType_t(WaypointType_t::Photo) ? plat::ReadableUtf8(type.String())
                                                        : std::to_string(type.Type());
}

}  // namespace

// The leg is not among the arguments; path stays at its default until it is set separately.
RouteNode_t::RouteNode_t(const geo::Position_t& position, const glo::Optional_t<double>& altitude,
                         WaypointType_t type, std::uint32_t mapId, std::uint32_t linkId,
                         std::uint32_t nodeId, const ExtFeatureId_t& extFeatureId,
                         std::uint16_t featureClass, const glo::TimeSpan_t& travelTime,
                         const std::wstring& turnDirections, Maneuver_t maneuver)
    : position(position),
      type(type),
      mapId(mapId),
      linkId(linkId),
      extFeatureId(extFeatureId),
      featureClass(featureClass),
      travelTime(travelTime),
      turnDirections(turnDirections),
      maneuver(maneuver),
      nodeId(nodeId),
      altitude(altitude) {}

const RouteWaypoint_t& RouteNode_t::RouteWaypoint() const {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

void RouteNode_t::DebugPrint() const {
    win::DebugServer_t& log = win::DebugServer();
    log.PrintLine("\n\t\t\tRouteNode_t Debug Info:");
    log.PrintLine("\t\t\t\tType String: ", TypeText(type));
    log.PrintLine("\t\t\t\tLat: ", position.Lat(), "\tLon: ", position.Lon());
}

// Travel time, directions, maneuver, path, node id and altitude are not compared, so nodes that
// differ in these alone are equal.
bool RouteNode_t::Equal(const RouteNode_t& other) const {
    return position == other.position && type == other.type && mapId == other.mapId &&
           linkId == other.linkId && extFeatureId == other.extFeatureId &&
           featureClass == other.featureClass;
}

void RouteNode_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    UseUtf8(in);
    // Keeps its defaults for what the document lacks: nodeId is not stored at all, and altitude is
    // missing before version 151.
    RouteNode_t read;
    in >> read.position >> read.type >> read.mapId >> read.linkId >> read.extFeatureId;
    in >> read.featureClass;
    read.travelTime = glo::TimeSpan_t(ReadValue<std::uint32_t>(in));
    in >> read.turnDirections >> read.maneuver >> read.path;
    if (in.DataVersion() >= cFirstVersionWithAltitude) {
        in >> read.altitude;
    }
    in.Deliver(std::move(read), *this);
}

void RouteNode_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcOldestRecordVersion);
    UseUtf8(out);
    out << position << type << mapId << linkId << extFeatureId;
    out << featureClass << WholeSeconds(travelTime) << turnDirections << maneuver << path;
    if (out.DataVersion() >= cFirstVersionWithAltitude) {
        out << altitude;
    }
}

}  // namespace udb
