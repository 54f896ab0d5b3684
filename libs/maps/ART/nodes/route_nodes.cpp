/*
 * Turns the nodes that a route search returns into a list of Node_t, in travel order.
 * NodesOfRoute() puts the two ends around them, while NodesOfTrack() takes the nodes as they are
 * and also knows points off the road. Both sort the nodes by the ids they have and hand them to
 * one Reader_t, which reads links and maps through Links_t and appends to the list. The reader
 * looks back at the last point for a missing link and takes the jump records one after the other,
 * so the nodes must come in the route's order.
 */
#include "ART/nodes/route_nodes.h"

#include <cmath>
#include <span>

#include "ART/exception.h"
#include "MPL/exception.h"
#include "RTE/guide/maneuver.h"
#include "RTE/search/first_entries.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/graph/link_nodes.h"

namespace art {

namespace {

using Id_t = unt::MDB_rte_node_id_type;
using Maneuver_t = udb::Maneuver_t;
using Kind_t = Node_t::Kind_t;

// The route's ids have a 24-bit mark for none, while HasLink() and the checks below compare with
// the 32-bit gcNone.
constexpr std::uint32_t WideId(std::uint32_t id) {
    return id == unt::gcNoId24 ? unt::gcNone : id;
}

std::uint32_t SemicirclesIn(std::uint32_t metres) {
    return static_cast<std::uint32_t>(std::llround(metres / geo::gcMetersPerSemicircle));
}

// Gives bit `to` when a bit of the mask is set, or else 0.
std::uint32_t Moved(std::uint32_t flags, std::uint32_t mask, unsigned to) {
    return (flags & mask) != 0 ? 1u << to : 0;
}

// The user's data keeps a junction's link with flags above its 22 bits.
std::uint32_t WithFlags(const mpl::Link_t& link, std::uint32_t flags) {
    using namespace unt::route_node_flag;
    // Bit 23 is set when gcAlongLink is missing, hence the inverted flags. Link 5 with gcWholeLink
    // and gcAlongLink alone gives 0x400005, and without gcAlongLink 0xC00005, if its header has
    // rte_flag_b clear.
    return link.Id() | Moved(flags, gcWholeLink, 22) | Moved(~flags, gcAlongLink, 23) |
           (link.Header().rte_flag_b ? 1u << 24 : 0) | Moved(flags, gcControlledAccess, 25) |
           Moved(flags, gcLaneGuidance, 26) | Moved(flags, gcToll, 27) |
           unt::Bits(flags, unt::guide::gcLaneStateAt, 2) << 28 | Moved(flags, gcJunctionView, 30);
}

// An end of the route, which the search has put on its road. `neighbour` is the route's node next
// to it.
Node_t NodeAtEnd(const unt::MDB_rte_goal_type& goal, std::uint32_t neighbour, bool isStart,
                 std::uint32_t seconds) {
    // The length runs to the end of the link at which the neighbour lies, not to the other one.
    const bool isTowardsA = unt::IsEndA(goal, neighbour);
    return {.kind = Kind_t::OnLink,
            .position = goal.posn,
            .maneuver = Maneuver_t(isStart ? Maneuver_t::StartOfLeg : Maneuver_t::EndOfLeg),
            .mapId = goal.map_id,
            .linkId = goal.net_ofs,
            .qmapLinkId = goal.net_ofs,
            .nodeId = goal.NodeAt(!isTowardsA),
            .linkType = static_cast<std::uint16_t>(goal.line_type),
            .sublinkLength = goal.DistanceTo(isTowardsA),
            .alongLinkDistance = goal.link_dist,
            .travelTime = glo::TimeSpan_t(seconds),
            .lineIndex = goal.line_ndx,
            .pointIndex = goal.seg_ndx};
}

// Appends the points of one route after the other.
class Reader_t {
public:
    Reader_t(const unt::MDB_rte_type& route, Links_t& links, NodeList_t& nodes)
        : mLinks(links),
          mNodes(nodes),
          mJumps(route.jump_records, route.jump_records == nullptr ? 0 : route.map_change_count) {}

    void AddJunction(const Id_t& id) {
        Node_t node = NodeFrom(id);
        node.kind = Kind_t::Junction;
        node.flags = id.flags;
        if (node.HasLink()) {
            const mpl::Link_t& link = mLinks.Get(node.mapId, node.linkId);
            // A junction can't do without lines, unlike a point on a link, for which
            // AddPointOnLink() leaves the place out.
            mpl::MdbAssert(!link.empty(), __FILE__, __LINE__, node.mapId);
            node.linkType = link.Type();
            // An end keeps the plain link id in qmapLinkId and gets its distance along the link
            // instead.
            if (node.IsEnd()) {
                node.alongLinkDistance =
                    mLinks.Map(node.mapId).Map().GetNodeSegpoint(node.linkId, node.nodeId).len;
            } else {
                node.qmapLinkId = WithFlags(link, id.flags);
            }
        }
        mNodes.push_back(std::move(node));
    }

    // Where the route comes onto a road of the next map, or leaves one of the last.
    void AddJump(const Id_t& id) {
        Node_t node = NodeFrom(id);
        if (node.HasLink()) {
            node.linkType = mLinks.Get(node.mapId, node.linkId).Type();
        }
        // Only such a node takes a jump record. Another keeps its own position and the kind
        // OffRoad.
        if (node.maneuver.IsMapJump() && node.maneuver.MapJump() != 0) {
            PlaceAtJump(node);
        }
        mNodes.push_back(std::move(node));
    }

    void AddPointOnLink(const Id_t& id) {
        Node_t node = NodeFrom(id);
        // Without lines, the link has no point that it could lie at.
        if (node.HasLink() && !mLinks.Get(node.mapId, node.linkId).empty()) {
            const mpl::Map_t& map = mLinks.Map(node.mapId).Map();
            unt::mdb_link_pnt_info_tag_type place;
            map.GetLinkPoint(node.linkId, id.position, place);
            node.kind = Kind_t::OnLink;
            node.linkType = mLinks.Get(node.mapId, node.linkId).Type();
            node.alongLinkDistance = place.along;
            node.lineIndex = place.line_ndx;
            node.pointIndex = place.seg_ndx;
        }
        mNodes.push_back(std::move(node));
    }

    void AddOffRoad(const Id_t& id) { mNodes.push_back({.position = id.position}); }

private:
    // Reads the last node through LinkOf(), so it must run before the new one is appended. The
    // kind stays OffRoad until the caller sets it.
    Node_t NodeFrom(const Id_t& id) const {
        const std::uint32_t link = LinkOf(id);
        return {.position = id.position,
                .maneuver = Maneuver_t(id.maneuver),
                .mapId = id.map_id,
                .linkId = link,
                .qmapLinkId = link,
                .nodeId = WideId(id.node_id),
                .sublinkLength = SemicirclesIn(id.distance),
                .travelTime = glo::TimeSpan_t(id.travel_time)};
    }

    // A node at the border of its map is left by no link of that, but it lies on the last one.
    std::uint32_t LinkOf(const Id_t& id) const {
        const std::uint32_t own = WideId(id.link_id);
        // After a node on link 40 of map 9, one without a link on map 9 gets 40, and one on map 10
        // stays without.
        const bool isOnLast =
            own == unt::gcNone && !mNodes.empty() && mNodes.back().mapId == id.map_id;
        return isOnLast ? mNodes.back().linkId : own;
    }

    void PlaceAtJump(Node_t& node) {
        mpl::MdbAssert(mNextJump < mJumps.size() && node.HasLink(), __FILE__, __LINE__, node.mapId);
        const unt::MDB_rte_jump_type& jump = mJumps[mNextJump++];
        const mpl::Link_t& link = mLinks.Get(node.mapId, node.linkId);
        node.kind = Kind_t::OnLink;
        node.position = jump.position;
        node.lineIndex =
            mLinks.Map(node.mapId).Map().GetLinkLineIndex(link.Header(), jump.feature_ref);
        const bool isSegmentEnd = (jump.flags & unt::MDB_rte_jump_type::cAtSecondNode) != 0;
        // pointIndex names the shape point before the position: a seg_ndx of 5 with the flag gives
        // 4, without it 5.
        node.pointIndex = static_cast<std::uint16_t>(jump.seg_ndx - isSegmentEnd);
    }

    Links_t& mLinks;
    NodeList_t& mNodes;
    std::span<const unt::MDB_rte_jump_type> mJumps;
    std::size_t mNextJump = 0;
};

}  // namespace

NodeList_t NodesOfRoute(const unt::MDB_rte_type& route, const unt::MDB_rte_goal_type& start,
                        const unt::MDB_rte_goal_type& destination, Links_t& links) {
    const std::span ids(route.nodes, route.node_count);
    NodeList_t nodes;
    nodes.reserve(ids.size() + 2);
    // The start goes in before the reader begins, so a first node without a link can take the
    // start's if it is on the same map. With no nodes between, node_a stands in for the neighbour.
    nodes.push_back(
        NodeAtEnd(start, ids.empty() ? start.node_a : ids.front().node_id, true, route.base_time));
    Reader_t reader(route, links, nodes);
    for (const Id_t& id : ids) {
        // Here a node without an id is taken for a jump, whatever its maneuver.
        if (WideId(id.node_id) == unt::gcNone) {
            reader.AddJump(id);
        } else {
            reader.AddJunction(id);
        }
    }
    nodes.push_back(
        NodeAtEnd(destination, ids.empty() ? destination.node_a : ids.back().node_id, false, 0));
    return nodes;
}

NodeList_t NodesOfTrack(const unt::MDB_rte_type& route, Links_t& links) {
    NodeList_t nodes;
    Reader_t reader(route, links, nodes);
    for (const Id_t& id : std::span(route.nodes, route.node_count)) {
        const bool isNode = WideId(id.node_id) != unt::gcNone;
        if (!isNode && WideId(id.link_id) == unt::gcNone && id.map_id == 0) {
            reader.AddOffRoad(id);
        } else if (isNode) {
            // This comes before the test for borders, so a border node with an id becomes a
            // junction.
            reader.AddJunction(id);
        } else if (id.maneuver == Maneuver_t::BeforeMapBorder ||
                   id.maneuver == Maneuver_t::AfterMapBorder) {
            reader.AddJump(id);
        } else {
            reader.AddPointOnLink(id);
        }
    }
    return nodes;
}

}  // namespace art
