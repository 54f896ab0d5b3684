#pragma once

#include <cstdint>
#include <optional>

#include "RTE/records/route.h"
#include "UNT/road/graph/adjacency.h"
#include "UNT/road/rte_work_area.h"

// A route that the caller has already, in a form of its own. It is a row of nodes, and the leg from
// one to the next follows one link, perhaps past other nodes and to the edge of its map.
namespace unt {

struct MDB_rte_node_iter_info_tag_type {
    std::uint32_t map_id = 0;
    std::uint32_t node = gcNone;
    std::uint32_t link_id = gcNoId24;  // by which the route leaves the node
    std::uint32_t leg_index = 0;       // of the leg that starts here
    bool direction = false;            // along that link
};

namespace Mdb {

// Steps from node to node along one link. NotFound at its end, and Failure when it goes round.
class LinkWalk_t {
public:
    Status_t Step(const MDB_rte_nod_wa_type& map, std::uint32_t node, std::uint32_t link,
                  bool direction, MDB_adj_node_info_type& adj);

private:
    std::uint32_t mStart = gcNone;
    std::uint32_t mSteps = 0;
};

// Stands at a node of the route. Copies move on their own.
class RouteNodeIterator {
public:
    // Moves the handle. Before the first node it answers NotFound.
    using Step_t = Status_t (*)(std::uint32_t& handle, bool backward, void* user);
    using Info_t = Status_t (*)(const std::uint32_t& handle, MDB_rte_node_iter_info_tag_type& info,
                                void* user);

    RouteNodeIterator(std::uint32_t at, Step_t step, void* stepUser, Info_t info, void* infoUser)
        : handle(at), step_fn(step), step_user(stepUser), info_fn(info), info_user(infoUser) {}
    // None unless both functions are there.
    static std::optional<RouteNodeIterator> Create(std::uint32_t at, Step_t step, void* stepUser,
                                                   Info_t info, void* infoUser);

    Status_t StepForward() { return step_fn(handle, false, step_user); }
    Status_t StepBackward() { return step_fn(handle, true, step_user); }
    std::optional<MDB_rte_node_iter_info_tag_type> GetNodeInfo() const;

private:
    std::uint32_t handle;
    Step_t step_fn;
    void* step_user;
    Info_t info_fn;
    void* info_user;
};

// Goes along the route from each node of the graph to the next. It begins at a node of the route,
// and has a segment from its first step on.
class RouteExpansionIterator {
public:
    // In the order of travel. The step into another map has gcNoId24 for its link, and no length.
    struct ExpandedRouteSegment {
        std::uint32_t from_node = gcNone, to_node = gcNone;
        std::uint32_t link_id = gcNoId24;
        std::uint32_t length_m = 0;
        std::uint32_t from_map_id = 0, to_map_id = 0;

        friend bool operator==(const ExpandedRouteSegment&, const ExpandedRouteSegment&) = default;
    };

    RouteExpansionIterator(const RouteNodeIterator& at, MapLookup_t lookup, void* user)
        : leg_start{at}, map_fn(lookup), map_user(user) {}
    // None unless the node and its map can be had.
    static std::optional<RouteExpansionIterator> Create(const RouteNodeIterator& at,
                                                        MapLookup_t lookup, void* user);

    // Failure where the route does not fit the graph. Otherwise it answers as the callbacks do.
    Status_t StepForward() { return MoveIterator(true); }
    Status_t StepBackward() { return MoveIterator(false); }

    const std::optional<ExpandedRouteSegment>& GetExpandedSegment() const { return segment; }
    std::uint32_t GetRouteLegIndex() const { return leg_start.info.leg_index; }
    bool IsStartOfLeg() const;
    bool IsEndOfLeg() const;

private:
    struct LegEnd_t {
        RouteNodeIterator at;
        MDB_rte_node_iter_info_tag_type info{};
    };

    Status_t MoveIterator(bool forward);
    Status_t MoveLeg(bool forward);
    Status_t FollowLink(std::uint32_t node, bool forward);
    Status_t GetLastNodeOnCurrentRouteLegLink(std::uint32_t& node) const;
    void CrossFrom(std::uint32_t node);

    MDB_rte_nod_wa_type leg_map;  // of the leg's start; shares the files of the one looked up
    LegEnd_t leg_start;
    std::optional<LegEnd_t> leg_end;
    std::optional<ExpandedRouteSegment> segment;
    MapLookup_t map_fn;
    void* map_user;

    LinkWalk_t walk;  // since the leg or the direction has changed
    bool walks_forward = true;
};

// None when a step fails before the route's beginning.
std::optional<RouteNodeIterator> FindFirstRouteNode(RouteNodeIterator at);

// The start of the first leg from `at` on that follows the link.
std::optional<RouteNodeIterator> FindStartOfMatchingLinkIdRouteLeg(RouteNodeIterator at,
                                                                   std::uint32_t linkId,
                                                                   std::uint32_t mapId);
// Looks for the segment from `at` on. Its length does not count.
std::optional<RouteExpansionIterator> FindSegmentOnRoute(
    const RouteNodeIterator& at, MapLookup_t lookup, void* user,
    RouteExpansionIterator::ExpandedRouteSegment wanted);

}  // namespace Mdb
}  // namespace unt
