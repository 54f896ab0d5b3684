#pragma once

#include <optional>

#include "GPXEX/bindings/gpxx3.h"
#include "UDB/values/color.h"

// The schema lists the colours in the order of the palette, which begins with 1.
namespace gpxex {

inline std::optional<gpxx3::DisplayColor_t::value> DisplayColorOf(udb::Color_t color) {
    if (color < udb::Color_t::Black || color > udb::Color_t::Transparent) {
        return std::nullopt;
    }
    return static_cast<gpxx3::DisplayColor_t::value>(static_cast<int>(color) - 1);
}

inline udb::Color_t ColorOf(gpxx3::DisplayColor_t::value color) {
    return udb::Color_t{color + 1};
}

}  // namespace gpxex
