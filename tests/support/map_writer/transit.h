#pragma once

#include <string>

#include "support/map_writer/map_writer.h"
#include "support/map_writer/recipe.h"

namespace map_writer {

// A file of stops and entrances, and of the lines that run between them. `ids` has those of the
// tiles' points, and gets those of the stops, the lines and their strands.
std::string TransitFile(const Group_t& file, const Recipe_t& recipe, Ids_t& ids);

}  // namespace map_writer
