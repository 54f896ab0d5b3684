#pragma once

#include "RTE/guide/walk/pass.h"

// What shows only over several nodes, once all have their maneuvers and their distances in metres.
namespace unt::guide {

// U-turns of two turns, turns through a connector, jogs, keeps just before a turn, and junction
// views without a maneuver. None of it is for walkers.
Status_t FuseManeuvers(Pass_t& pass);
// The base map has no ramps, so a turn onto or off a fast road gets a code of its own there.
Status_t MarkTurnsOfBaseMap(Pass_t& pass);

}  // namespace unt::guide
