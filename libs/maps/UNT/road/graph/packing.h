#pragma once

#include <cstdint>

namespace unt {

// Hands out the bits of `stored`, the lowest first, to the places that are set in `mask`.
constexpr std::uint32_t SpreadBits(std::uint32_t stored, std::uint32_t mask) {
    std::uint32_t value = 0;
    for (; mask != 0; mask &= mask - 1, stored >>= 1) {
        value |= (stored & 1) != 0 ? mask & ~(mask - 1) : 0;
    }
    return value;
}

}  // namespace unt
