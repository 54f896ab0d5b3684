#pragma once

#include "RTE/guide/walk/pass.h"
#include "RTE/maps/transitions.h"

namespace unt::guide {

// Where a route passes from one map into another. Between maps of one series that is a plain
// border. Otherwise the node of one map is snapped to a road of the other, as the search did it,
// and the route has a jump record for that.
class Jumps_t {
public:
    explicit Jumps_t(Pass_t& pass) : mPass(pass) {}

    // Gives the node its code if it lies before or behind a border. Its map is open.
    Status_t Visit(std::size_t index);
    // After the walk: the snapped place of each jump becomes a node without an id.
    Status_t Materialise();

private:
    JumpKind_t KindBetween(const Node_t& border, const Node_t& next) const;
    Status_t AtBorder(std::size_t index);
    Status_t BehindTheBorder(std::size_t index);
    Status_t setup_to_map_jump(std::size_t index, JumpKind_t kind);
    Status_t SnapFrom(std::size_t node, bool ahead, bool toBaseMap, NodeSnap_t& snap);
    void JumpOnto(const MDB_rte_goal_type& goal, bool isA, bool ahead, Node_t& border);

    Pass_t& mPass;
    std::size_t mUsedRecords = 0;
    std::uint8_t mBearing = 0;  // in which the road of the latest jump comes to its node
};

}  // namespace unt::guide
