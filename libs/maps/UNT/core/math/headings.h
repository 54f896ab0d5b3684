#pragma once

#include <cstdint>
#include <cstdlib>

// Headings of one byte: in 1/256 of a turn, clockwise from north.
namespace unt {

inline constexpr std::uint8_t gcHalfTurn = 128;

// By the shorter way round, so half a turn at most.
inline int AngleBetween(std::uint8_t a, std::uint8_t b) {
    return std::abs(static_cast<std::int8_t>(a - b));
}

}  // namespace unt
