#pragma once

#include "MAP/nearest/nearest.h"

namespace map::impl {

// What an area is called: its label, or else its depth. Charts are called by their names.
std::wstring AreaName(const mpl::Area_t& area, const mpl::Map_t& map);

// Townships and sections of the public land survey are often cut off where a map ends. This joins
// them with what the neighbouring maps have of them.
void CompleteSurveyAreas(std::vector<Nearest_t::NearestArea_t>& areas, std::uint8_t resolution);

}  // namespace map::impl
