#pragma once

#include <cstdint>
#include <string>

#include "ART/nodes/links.h"
#include "ART/nodes/node.h"

namespace art {

// Writes into the name of each point of a leg what to do there; the last one gets no text. Where
// signs stand, the text tells what the traveller will read on them. `vehicle` is the engine's.
void WriteDirections(NodeList_t& nodes, std::uint8_t vehicle, Links_t& links);

// The first step of WriteDirections(): what to do at each point.
void BuildRouteDirections(NodeList_t& nodes, std::uint8_t vehicle, Links_t& links);
// The second step of WriteDirections(): what the traveller will read on signs.
void AddRoadSignDirections(NodeList_t& nodes, Links_t& links);

// The road that a maneuver leads to, behind the ramps that lead there. Empty without one, and where
// that has no name.
std::wstring GetNodeStreetName(const NodeList_t& nodes, std::size_t index, Links_t& links);

}  // namespace art
