#pragma once

#include <cstdint>

namespace unt {

enum class FeatureKind_t : std::uint8_t { Area = 0, Line = 2, Point = 4 };

// The first extended type of each kind. The standard types lie below it.
inline constexpr std::uint16_t gcFirstExtAreaType = 0x80;
inline constexpr std::uint16_t gcFirstExtLineType = 0x40;
inline constexpr std::uint16_t gcFirstExtPointType = 0x100;

// A feature reference names an area, a line or a point of a tile. User data stores it.
//
//     bits 16-31  the region, from 1
//     bit  15     the feature lies in the region's extended section
//     bit  13     the line lies in the region's road references
//     bits 0-11   the record in its section, from 1
inline constexpr std::uint32_t gcRefExtended = 0x8000;
inline constexpr std::uint32_t gcRefRoad = 0x2000;
inline constexpr std::uint16_t gcMaxRefIndex = 0x0FFF;

constexpr std::uint32_t FeatureRef(std::uint16_t region, std::uint16_t index,
                                   std::uint32_t section = 0) {
    return std::uint32_t{region} << 16 | section | (index & gcMaxRefIndex);
}
constexpr std::uint16_t RefRegion(std::uint32_t ref) {
    return static_cast<std::uint16_t>(ref >> 16);
}
constexpr std::uint16_t RefIndex(std::uint32_t ref) {
    return ref & gcMaxRefIndex;
}
constexpr bool IsExtendedRef(std::uint32_t ref) {
    return (ref & gcRefExtended) != 0;
}
constexpr bool IsRoadRef(std::uint32_t ref) {
    return (ref & gcRefRoad) != 0;
}

}  // namespace unt
