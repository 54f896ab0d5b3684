#pragma once

#include "RTE/guide/walk/pass.h"

namespace unt::guide {

// Gives the nodes of a route, in their order, their angle, their elevation, and the time that it
// takes to get through them.
class JunctionCosts_t {
public:
    explicit JunctionCosts_t(Pass_t& pass) : mPass(pass) {}

    // The node is the current one of the work area, and has a link.
    Status_t Visit(std::size_t index, const Link_t& arriving);

private:
    Status_t SetAngle(std::size_t index, const Adj_t* back, const Adj_t* onward);
    std::uint32_t ClimbingSeconds(std::size_t index, std::int16_t elevation);

    Pass_t& mPass;
    std::int16_t mElevation = gcUnknownElevation;  // of the node before
};

}  // namespace unt::guide
