#pragma once

#include "RTE/guide/junction/topology.h"
#include "RTE/guide/walk/pass.h"

// The stretches between a route's nodes: their bearings, and how they are split and merged.
namespace unt::guide {

// The bearing with which the route leaves a node, or else arrives there. Behind a border it arrives
// as it did at the border. It leaves the current node of the work area alone.
Status_t get_outgoing_bearing(Pass_t& pass, std::size_t index, bool leaving, std::uint8_t& bearing);

// The road on which the route came over a border to that node, which is the current one. Null when
// it came otherwise, or the map behind the border can't be read.
const RoadBeyond_t* RoadOverBorder(Pass_t& pass, std::size_t index);

// A node that is the only one of its map becomes two, one for each border.
Status_t DoubleLoneNodes(RouteEditor_t& nodes);

// Inserts the next node of the link ahead, or else of that behind, unless the route has it already.
// `index` stays with its node.
Status_t expand_adjacency(Pass_t& pass, std::size_t& index, bool forward);

// Gives the nodes of the topology's span their maneuver bytes.
Status_t ApplySpan(Pass_t& pass, std::size_t index, const rte_topology_type& topology);

// Whether the two differ by enough to keep both.
bool compare_elevations(std::int16_t a, std::int16_t b, const MDB_rte_cfg_type& cfg);

// Merges a node into the one before it, if it tells nothing that that one does not.
bool MergeIfPlain(Pass_t& pass, std::size_t index);
void MergePlainNodes(Pass_t& pass);

}  // namespace unt::guide
