#pragma once

namespace art {

// A program that edits adventures calls this at its start. From then on the routes through a
// waypoint that is moved are calculated anew, on the maps that the thread's factory has open.
void CalculateRoutesOfAdventures();

}  // namespace art
