#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "GEO/polyline.h"
#include "GEO/qmap_id.h"
#include "GLO/time_span.h"
#include "MPL/factory/link.h"
#include "UDB/maps/maneuver.h"
#include "UNT/core/bytes.h"

namespace art {

// A point of a calculated leg, and the road that leaves it. Lengths are semicircles along the
// ground.
struct Node_t {
    enum class Kind_t : std::uint8_t {
        OffRoad,
        Junction,  // a node of the road network
        OnLink     // between two points of the link's shape
    };

    bool HasLink() const { return linkId != unt::gcNone; }
    bool IsOnMap() const { return mapId != 0; }
    // Whether the point begins or ends a calculated leg, or lies at a jump between maps.
    bool IsEnd() const;

    // The point's id across the product, for the user's data.
    MDB_qmap_id_type QmapId() const;
    // Both iterators are the link's end when it is not on that link.
    mpl::Link_t::Position_t PointOn(const mpl::Link_t& link) const;

    Kind_t kind = Kind_t::OffRoad;
    std::wstring name{};  // what to do there
    geo::Position_t position{};
    udb::Maneuver_t maneuver{udb::Maneuver_t::EndOfLeg};
    std::uint32_t mapId = 0;
    std::uint32_t linkId = unt::gcNone;
    std::uint32_t qmapLinkId = unt::gcNone;  // the link with the flags of a junction
    std::uint32_t nodeId = unt::gcNone;
    std::uint16_t linkType = 0;
    std::uint32_t flags = 0;              // of unt::route_node_flag; only a junction has them
    std::uint32_t sublinkLength = 0;      // to the next point
    std::uint32_t alongLinkDistance = 0;  // from the link's start
    glo::TimeSpan_t travelTime{};

    // Of a point on a link: the shape point before it.
    std::uint16_t lineIndex = 0;
    std::uint16_t pointIndex = 0;
};

using NodeList_t = std::vector<Node_t>;

// The shape of a link from one point to the next, or the straight line when one lies elsewhere or
// the link has no lines.
geo::Polyline_t ShapeBetween(const Node_t& from, const Node_t& to, const mpl::Link_t& link);

}  // namespace art
