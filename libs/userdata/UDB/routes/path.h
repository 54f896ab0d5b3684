#pragma once

#include <cstdint>
#include <string>

#include "DOC/fwd.h"
#include "GEO/box.h"
#include "GEO/line.h"
#include "GEO/polyline.h"
#include "GLO/optional.h"
#include "UDB/maps/map_ids.h"

namespace udb {

class Database_t;
class WaypointId_t;

// A leg: the way from one point of a route to the next, and the road that it takes.
class Path_t {
public:
    enum class Type_t : int {
        Shaped = 0,      // along a given line
        Calculated = 1,  // along a road
        Other = 2,       // only carried along
        Direct = 3       // along the great circle
    };
    enum class Direction_t : int { None = 0, Forward = 1, Backward = 2 };

    Path_t() = default;  // direct, without points
    Path_t(Type_t type, std::uint32_t linkId, const ExtFeatureId_t& extFeatureId,
           std::uint32_t mapId, std::uint16_t linkType, Direction_t direction,
           const geo::Polyline_t& polyline);
    Path_t(const geo::Position_t& from, const geo::Position_t& to);
    // Throws KeyNotFound_t when the database lacks one of the waypoints.
    Path_t(const WaypointId_t& from, const WaypointId_t& to, const Database_t& database);
    // The shape is what lies between the two ends.
    Path_t(const geo::Position_t& from, const geo::Position_t& to, const geo::Polyline_t& shape);

    // A new line also changes the box, and nothing else.
    const geo::Polyline_t& Polyline() const { return mPolyline; }
    void Polyline(const geo::Polyline_t& polyline);
    void BuildFromDirect(const geo::Position_t& from, const geo::Position_t& to);
    const geo::Box_t& BoundingBox() const { return mBox; }

    double Length() const;                          // metres; of a direct leg from end to end
    glo::Optional_t<geo::Vector_t> Vector() const;  // from end to end
    void Reverse();                                 // ascent and descent stay as they are

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    std::wstring ident;  // a device's name for it
    Type_t type = Type_t::Direct;
    std::uint32_t linkId = MapIds_t::gcNoId;
    ExtFeatureId_t extFeatureId;
    std::uint32_t mapId = 0;
    std::uint16_t linkType = 0;
    Direction_t direction = Direction_t::None;
    glo::Optional_t<double> ascent;  // metres
    glo::Optional_t<double> descent;

private:
    void ReadLine(doc::Input_t& in);
    void WriteLine(doc::Output_t& out) const;

    geo::Polyline_t mPolyline;
    geo::Box_t mBox;
};

}  // namespace udb
