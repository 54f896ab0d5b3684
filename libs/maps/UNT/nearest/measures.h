#pragma once

#include <algorithm>
#include <cstdint>
#include <numbers>

#include "UNT/road/estimates.h"

// The searches measure in semicircles of latitude.
namespace unt {

inline constexpr std::uint32_t gcMetre = gcSemicirclesPerMetre;

// Half the way round the earth at most.
constexpr std::uint32_t RadiusOf(std::uint32_t metres) {
    return std::min<std::uint64_t>(std::uint64_t{metres} * gcMetre, gcEastmost);
}

// Of the largest square inside a circle.
constexpr std::uint32_t HalfSideOfInnerSquare(std::uint32_t radius) {
    return static_cast<std::uint32_t>(radius / std::numbers::sqrt2);
}

}  // namespace unt
