/*
 * Writes a calculated leg into the route: ProcessRoute walks the nodes, WayBetween gives the path
 * from one to the next, and Append inserts each in front of the next via point, which keeps them
 * in order.
 */
#include "ART/builder/leg_writer.h"

#include <iterator>

#include "ART/ground/elevation.h"
#include "THR/throw_if_cancelled.h"

namespace art {

namespace {

udb::Path_t WayBetween(const Node_t& from, const Node_t& to, Links_t& links) {
    // Without a link there is no road shape to fetch, and before a map border none is used, so the
    // way is a straight line.
    if (from.maneuver.Turn() == udb::Maneuver_t::BeforeMapBorder || !from.HasLink()) {
        return {from.position, to.position};
    }
    return {udb::Path_t::Type_t::Calculated,
            from.linkId,
            udb::ExtFeatureId_t(),
            from.mapId,
            from.linkType,
            udb::Path_t::Direction_t::Forward,
            ShapeBetween(from, to, links.Get(from.mapId, from.linkId))};
}

}  // namespace

void LegWriter_t::ProcessRoute(udb::Route_t::via_iterator via, const geo::Position_t& start,
                               const NodeList_t& nodes, const geo::Position_t& end,
                               Links_t& links) {
    mNextVia = std::next(via);
    // A single node has no way to another, so it is dropped and the leg becomes straight, as with
    // an empty list.
    const bool hasNodes = nodes.size() > 1;
    if (hasNodes) {
        Append(nodes.front(), {start, nodes.front().position});
    }
    for (std::size_t i = 1; i < nodes.size(); ++i) {
        ThrowIfCancelled(mCancelled);
        Append(nodes[i], WayBetween(nodes[i - 1], nodes[i], links));
        // 4 nodes give 25, 50 and 75 here. The full leg is left to Progress_t::SegmentCompleted.
        mProgress.ProcessingPercentage(static_cast<std::uint32_t>(100 * i / nodes.size()));
    }
    udb::Path_t last(hasNodes ? nodes.back().position : start, end);
    AddAscentDescent(last, mMaps);
    // The point before the next via point is the last node, or the via point itself where none was
    // inserted.
    std::prev(udb::Route_t::iterator(mNextVia))->Path(last);
}

void LegWriter_t::Append(const Node_t& node, udb::Path_t way) {
    AddAscentDescent(way, mMaps);
    const udb::WaypointType_t type =
        node.IsEnd() ? udb::WaypointType_t::MapLine : udb::WaypointType_t::MapIntersection;
    const udb::RouteNode_t point(node.position, Altitude(node.position, mMaps), type, node.mapId,
                                 node.qmapLinkId, node.nodeId, udb::ExtFeatureId_t(node.QmapId()),
                                 node.linkType, node.travelTime, node.name, node.maneuver);
    mRoute.insert(mNextVia, point, way);
}

}  // namespace art
