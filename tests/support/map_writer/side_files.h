#pragma once

#include <string>

#include "support/map_writer/recipe.h"

namespace map_writer {

// Subfiles of a tile, to lie at `base` in their file. Empty when the tile has none.
std::string ElevationFile(const Tile_t& tile, std::size_t base);
std::string SeaFile(const Tile_t& tile, std::size_t base);

std::string TypesFile(const Group_t& types);
std::string TrafficFile(const Group_t& traffic);
std::string StableIdsFile(const Group_t& stable);

}  // namespace map_writer
