#pragma once

#include <string>
#include <vector>

#include "support/map_writer/recipe.h"

namespace map_writer {

// Whether a line of the recipe says when something leaves: `from=06:00 every=10 count=5`, with
// `until=` in place of `count=` if that is easier, or `at=07:00,07:30`, or both; and on which
// `days=`, of which 1 is Sunday.
bool SaysWhen(const Line_t& line);

// The record of a stop that is reached `delay` minutes after the first.
std::string Timetable(const std::vector<Line_t>& departures, int delay);

}  // namespace map_writer
