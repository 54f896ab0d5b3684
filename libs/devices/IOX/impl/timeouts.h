#pragma once

#include "WIN/timer.h"

namespace iox {

// A unit may look each point of a route up in its map before it takes the next packet.
inline constexpr win::Duration_t gcRouteTimeout = 15000;

}  // namespace iox
