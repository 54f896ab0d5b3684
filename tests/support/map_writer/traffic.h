#pragma once

#include <string>

#include "support/map_writer/recipe.h"

namespace map_writer {

// A file of traffic locations with all its records.
std::string TrafficRecords(const Group_t& traffic);

}  // namespace map_writer
