#pragma once

#include <string>

#include "GEO/position.h"

namespace geo::impl {

// Latitude and longitude from a text, in degrees. Throws base::except::InvalidUserInput_t.
FloatPosition_t ReadLatLon(const std::wstring& text);

}  // namespace geo::impl
