#include "ART/nodes/node.h"

#include <iterator>

#include "MPL/exception.h"
#include "UNT/core/lookup/map_id.h"
#include "UNT/guide/maneuver.h"

namespace art {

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
        const auto start = from.PointOn(link), end = to.PointOn(link);
        if (start.before != link.end() && end.before != link.end()) {
            for (const geo::Position_t& position : link.polyline(start, end)) {
                if (shape.empty() || shape.back() != position) {
                    shape.push_back(position);
                }
            }
        }
    }
    if (shape.empty()) {
        shape.push_back(from.position);
    }
    if (shape.size() == 1) {
        shape.push_back(to.position);
    }
    return shape;
}

}  // namespace art
