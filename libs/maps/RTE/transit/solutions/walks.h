#pragma once

#include <cstddef>
#include <span>

#include "RTE/records/route.h"
#include "RTE/records/work_area.h"
#include "RTE/transit/solutions/solution.h"
#include "UNT/road/goal.h"

namespace unt {

// Gives the stretches on foot of a solution their maneuvers. Each becomes a route of its own, whose
// ends are those of the trip, or the stations that it joins.
class WalkGuide_t {
public:
    // `room` must hold a route node for each of the solution's, and more for those that the
    // maneuver pass puts in.
    WalkGuide_t(RTE_wa_type& wa, std::span<_MDB_rte_multi_sol_node_type> nodes,
                const MDB_rte_goal_type& origin, const MDB_rte_goal_type& destination,
                std::span<std::byte> room)
        : mWa(wa), mNodes(nodes), mOrigin(origin), mDestination(destination), mRoom(room) {}

    Status_t GuideAll();

private:
    // The solution's nodes from `first` to before `end`.
    Status_t Guide(std::size_t first, std::size_t end);
    Status_t create_goal(const _MDB_rte_multi_sol_node_type& from,
                         const _MDB_rte_multi_sol_node_type& to, MDB_rte_goal_type& goal);
    Status_t SetTurns(MDB_rte_type& route, const MDB_rte_goal_type& start,
                      const MDB_rte_goal_type& destination);
    std::byte* RoomEnd() const { return mRoom.data() + mRoom.size(); }

    RTE_wa_type& mWa;
    const std::span<_MDB_rte_multi_sol_node_type> mNodes;
    const MDB_rte_goal_type &mOrigin, &mDestination;
    const std::span<std::byte> mRoom;
};

}  // namespace unt
