/*
 * Gives a node its id across the product and its place on a link, and works out the line of road
 * between two nodes. ShapeBetween() asks PlacesOn() for the places of both nodes, which PointOn()
 * finds, has the link draw a way for each pair and keeps the one whose length comes nearest to the
 * first node's sublinkLength. Whatever it finds, it returns at least two points.
 */
#include "ART/nodes/node.h"

#include <cmath>
#include <iterator>

#include "MPL/exception.h"
#include "RTE/guide/maneuver.h"
#include "UNT/core/lookup/map_id.h"

namespace art {

namespace {

// None when the node is not on the link. Where a road comes back to the junction that it began at,
// that is on it twice, and only the length of a way tells which of the two it leads to.
std::vector<mpl::Link_t::Position_t> PlacesOn(const mpl::Link_t& link, const Node_t& node) {
    const mpl::Link_t::Position_t place = node.PointOn(link);
    if (place.before == link.end()) {
        return {};
    }
    const mpl::Link_t::iterator last = std::prev(link.end());
    const bool isTwice = node.kind == Node_t::Kind_t::Junction && place.before == link.begin() &&
                         place.before != last && *last == place.position;
    return isTwice ? std::vector{place, {last, last, *last}} : std::vector{place};
}

geo::Polyline_t WithoutRepetitions(const geo::Polyline_t& line) {
    geo::Polyline_t shape;
    for (const geo::Position_t& position : line) {
        // Drops a position only when it follows itself: A, A, B, A becomes A, B, A, so a loop
        // keeps its closing point.
        if (shape.empty() || shape.back() != position) {
            shape.push_back(position);
        }
    }
    return shape;
}

double LengthOf(const geo::Polyline_t& line) {
    double metres = 0;
    for (std::size_t i = 1; i < line.size(); ++i) {
        metres += geo::Distance(line[i - 1], line[i]);
    }
    return metres;
}

}  // namespace

bool Node_t::IsEnd() const {
    const auto turn = maneuver.Turn();
    return maneuver.IsMapJump() || turn == udb::Maneuver_t::StartOfLeg ||
           turn == udb::Maneuver_t::EndOfLeg;
}

MDB_qmap_id_type Node_t::QmapId() const {
    namespace flag = unt::route_node_flag;
    const auto has = [this](std::uint32_t mask) { return (flags & mask) != 0; };
    const unt::QmapRouteNode_t fields{
        .map_id = mapId,
        .link_id = linkId,
        .sublink_len = static_cast<std::int32_t>(sublinkLength),
        .node_id = static_cast<std::int32_t>(nodeId),
        .along_dist = static_cast<std::int32_t>(alongLinkDistance),
        .maneuver = maneuver.Byte(),
        .nf1 = has(flag::gcWholeLink),
        .nf2 = has(flag::gcFromBackwardSearch),
        .nf4 = has(flag::gcControlledAccess),
        .nf5 = has(flag::gcLaneGuidance),
        .nf6 = has(flag::gcToll),
        .nf7 = has(flag::gcJunctionView),
        .nf_bits = static_cast<std::uint8_t>(unt::Bits(flags, unt::guide::gcLaneStateAt, 2)),
    };
    MDB_qmap_id_type id;
    // Ends and map jumps get another kind of id than the nodes between.
    mpl::MdbCheck(MDB_bld_qmap_id(
        IsEnd() ? unt::qmap_kind::gcRouteTurn : unt::qmap_kind::gcRouteNode, id, fields));
    return id;
}

mpl::Link_t::Position_t Node_t::PointOn(const mpl::Link_t& link) const {
    if (kind == Kind_t::Junction) {  // lies on several links
        const mpl::Link_t::iterator point = link.find(nodeId);
        return point == link.end() ? mpl::Link_t::Position_t{point, point}
                                   : mpl::Link_t::Position_t{point, point, *point};
    }
    const bool isThere = kind == Kind_t::OnLink && link.Id() == linkId;
    const mpl::Link_t::iterator before = isThere ? link.find(lineIndex, pointIndex) : link.end();
    return {before, std::next(before), scposn_type::cvt(position)};
}

geo::Polyline_t ShapeBetween(const Node_t& from, const Node_t& to, const mpl::Link_t& link) {
    geo::Polyline_t shape;
    if (from.mapId == to.mapId && !link.empty()) {
        // This is the length from the first node to the next, so `to` must be the node that
        // follows `from`.
        const double metres = from.sublinkLength * geo::gcMetersPerSemicircle;
        const auto error = [&](const geo::Polyline_t& way) {
            return std::abs(LengthOf(way) - metres);
        };
        for (const auto& start : PlacesOn(link, from)) {
            for (const auto& end : PlacesOn(link, to)) {
                const geo::Polyline_t way = WithoutRepetitions(link.polyline(start, end));
                // On a loop of 400 m that starts and ends at the junction `from`, a node 100 m
                // along can be reached by 100 m or by 300 m. With a sublinkLength of 300 m the
                // errors are 200 and 0, and the second way wins. Of equal errors the first stays.
                if (shape.empty() || error(way) < error(shape)) {
                    shape = way;
                }
            }
        }
    }
    if (shape.empty()) {
        shape.push_back(from.position);
    }
    // Both steps run when nothing was found, which gives the straight line. One point alone also
    // remains when both nodes lie at the same place.
    if (shape.size() == 1) {
        shape.push_back(to.position);
    }
    return shape;
}

}  // namespace art
