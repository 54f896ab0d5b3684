#pragma once

#include <memory>

#include "IOA/protocols.h"

// Makes the record for a data type that a unit lists, such as D110. A number that is no layout of
// the kind throws ioa::DataTypeNotFound_t. An entry that is no data type ends the process.
namespace iox {

class D120WptCat_t;
class RouteHeader_t;
class RteLink_t;
class TrackHeader_t;
class TrackPoint_t;
class Waypoint_t;

// The transfer decides its packet id. Of the unit's list it matters whether it calculates routes.
std::unique_ptr<Waypoint_t> MakeWaypoint(const ioa::Protocol_t& transfer,
                                         const ioa::Protocol_t& type,
                                         const ioa::Protocols_t& protocols);
std::unique_ptr<D120WptCat_t> MakeCategory(const ioa::Protocol_t& type);
std::unique_ptr<RouteHeader_t> MakeRouteHeader(const ioa::Protocol_t& type);
std::unique_ptr<RteLink_t> MakeRouteLink(const ioa::Protocol_t& type);
std::unique_ptr<TrackHeader_t> MakeTrackHeader(const ioa::Protocol_t& type);
std::unique_ptr<TrackPoint_t> MakeTrackPoint(const ioa::Protocol_t& type);

}  // namespace iox
