#pragma once

#include "IOA/protocols.h"

// The transfers of user data, as a unit lists them. The layouts of their records follow them there.
namespace iox {

inline constexpr ioa::Protocol_t gcA100{'A', 100};  // waypoints
inline constexpr ioa::Protocol_t gcA101{'A', 101};  // the names of their categories
inline constexpr ioa::Protocol_t gcA200{'A', 200};  // routes: header, points
inline constexpr ioa::Protocol_t gcA201{'A', 201};  // routes: header, points, links between those
inline constexpr ioa::Protocol_t gcA300{'A', 300};  // one track log: points
inline constexpr ioa::Protocol_t gcA301{'A', 301};  // tracks: header, points
inline constexpr ioa::Protocol_t gcA302{'A', 302};  // the same, of a unit that takes none
inline constexpr ioa::Protocol_t gcA400{'A', 400};  // waypoints with a proximity alarm

}  // namespace iox
