#pragma once

#include "RTE/guide/junction/topology.h"
#include "RTE/guide/walk/pass.h"

namespace unt::guide {

// Marks the nodes for which a map knows the lanes, and one node on either side of them.
class LaneRuns_t {
public:
    void SetState(RouteEditor_t& nodes, std::size_t index,
                  const has_lane_info_check_tag_type& check);

private:
    std::uint32_t mNodesLeft = 0;
};

// Where a run starts, the link's node before it is put into the route. `index` stays with its own.
Status_t StartLaneGuidance(Pass_t& pass, std::size_t& index);
void DropLanesWithoutManeuver(RouteEditor_t& nodes);

}  // namespace unt::guide
