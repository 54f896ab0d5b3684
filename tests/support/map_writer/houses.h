#pragma once

#include <string>

#include "support/map_writer/recipe.h"

namespace map_writer {

// Turns the tile's `house` lines into the `points` of their roads. Answers the address point table
// if the tile asks for one.
std::string ResolveHouses(Tile_t& tile);

}  // namespace map_writer
