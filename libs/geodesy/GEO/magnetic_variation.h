#pragma once

#include "GEO/position.h"
#include "GLO/time.h"

namespace geo {

// Where a compass points: degrees from true north, east positive. From a table for one year.
double AutoMagVar(const Position_t& position);
glo::Time_t MagVarDate();

}  // namespace geo
