#pragma once

#include <string>

#include "support/map_writer/recipe.h"

namespace map_writer {

// The SID file of a `costs` or `radii` line.
std::string PartitionFile(const Partitions_t& recipe);

}  // namespace map_writer
