#pragma once

#include <cstdint>

// Which picture stands for a kind of point, as its number in the symbol list.
//
// The pictures are resources. Those up to gcLastOwnImage are "Points/0.png" and so on; the next one
// is "Points/noaa/1.png".
namespace map {

inline constexpr int gcNoImage = 0;  // a blank picture, for points that are only a label
inline constexpr int gcDotImage = 1;
inline constexpr int gcLastOwnImage = 163;
inline constexpr int gcFixedImageCount = 293;

// Types of points that are drawn by more than their type.
namespace point_type {
inline constexpr std::uint16_t gcMarineServices = 0x12;
inline constexpr std::uint16_t gcTideStation = 0x1D;
inline constexpr std::uint16_t gcLight = 0x101;
inline constexpr std::uint16_t gcBuoy = 0x102;
inline constexpr std::uint16_t gcDanger = 0x104;
inline constexpr std::uint16_t gcChartPoint = 0x107;
inline constexpr std::uint16_t gcChartNote = 0x108;
}  // namespace point_type

// A dot for types that have no picture.
int LookupDefaultSymbolImage(std::uint16_t type, std::uint8_t subtype);

// The picture of a light or buoy, in the symbols of either buoyage system; a dot for all else.
int LookupNoaaSymbolImage(std::uint16_t type, std::uint8_t subtype);
int LookupIALASymbolImage(std::uint16_t type, std::uint8_t subtype);

// The picture of the symbol that a map names for a single point; gcNoImage when the point keeps its
// own.
int LookupOverrideSymbolImage(std::uint32_t localSymbol);

}  // namespace map
