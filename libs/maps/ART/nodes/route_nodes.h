#pragma once

#include "ART/nodes/links.h"
#include "ART/nodes/node.h"
#include "RTE/records/route.h"
#include "UNT/road/goal.h"

namespace art {

// The points of the engine's route, from the start on its road to the destination on its own. They
// have no directions yet.
NodeList_t NodesOfRoute(const unt::MDB_rte_type& route, const unt::MDB_rte_goal_type& start,
                        const unt::MDB_rte_goal_type& destination, Links_t& links);

// The points of a track that was made a route. Parts of it may lead off the roads.
NodeList_t NodesOfTrack(const unt::MDB_rte_type& route, Links_t& links);

}  // namespace art
