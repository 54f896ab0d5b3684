/*
 * Builds a random UUID as upper-case hexadecimal text from four random numbers, with the version
 * and variant bits forced into the middle two.
 */
#include "WIN/system_info.h"

#include <cstdio>
#include <random>

namespace win {

std::string CreateGUID() {
    std::random_device random;
    const unsigned first = random();
    const unsigned second = (random() & 0xFFFF0FFF) | 0x4000;      // version 4: random
    const unsigned third = (random() & 0x3FFFFFFF) | 0x80000000u;  // variant of RFC 4122
    const unsigned fourth = random();
    // Holds 32 digits, 4 hyphens and the terminating null.
    char text[37];
    std::snprintf(text, sizeof text, "%08X-%04X-%04X-%04X-%04X%08X", first, second >> 16,
                  second & 0xFFFF, third >> 16, third & 0xFFFF, fourth);
    return text;
}

}  // namespace win
