#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"

namespace unt {

// Bits of `info_flags` that tell what the tile holds. The others repeat its properties.
namespace info_flag {
inline constexpr std::uint32_t gcCityIndex = 1u << 0;
inline constexpr std::uint32_t gcLinks = 1u << 1;
inline constexpr std::uint32_t gcLinkLocations = 1u << 2;
inline constexpr std::uint32_t gcNetLines = 1u << 3;
inline constexpr std::uint32_t gcPoiIndex = 1u << 4;
inline constexpr std::uint32_t gcHighways = 1u << 8;
inline constexpr std::uint32_t gcPostalCodes = 1u << 9;
inline constexpr std::uint32_t gcMarkedSortOrder = 1u << 11;
inline constexpr std::uint32_t gcRouting = 1u << 14;
inline constexpr std::uint32_t gcMarkedVersion = 1u << 16;
inline constexpr std::uint32_t gcCities = 1u << 17;
inline constexpr std::uint32_t gcPois = 1u << 18;
inline constexpr std::uint32_t gcSeries = 1u << 19;
}  // namespace info_flag

inline constexpr std::uint16_t gcMarineChartKind = 18;

// A summary of a tile.
struct MDB_map_info_tag_type {
    std::uint8_t rsltn_cnt = 0;
    PerLevel_t<std::uint8_t> rsltn{};  // of the levels that have features, the most detailed first
    std::uint8_t info_b10 = 0, info_b11 = 0;
    std::uint16_t map_kind = 0;
    std::uint8_t scale_byte = 0;  // 255 less twenty times the scale's logarithm; 0: not stated
    std::uint8_t first_bits = 0;  // of the finest coordinates, extra resolution included
    std::uint32_t map_id = 0;
    std::uint32_t info_flags = 0;
    MDB_bbox_type bbox;
    std::uint16_t date_code = 0;  // years since 1900, times 16, plus the month
    std::uint16_t map_family = 0;
    std::uint32_t info_w44 = 0;  // bits 0-23 describe the elevation data; the others are flags
    std::uint32_t info_w48 = 0;  // not known, like `info_b11`
    std::uint32_t info_w52 = 0;  // more flags
    std::uint8_t crtn_day = 0, crtn_hour = 0, crtn_min = 0, crtn_sec = 0;

    // Of several maps of a place, the highest comes first.
    constexpr std::uint8_t DrawPriority() const { return info_b10; }
};

// `copyrights` receives the labels of the first copyright notices; entries beyond the last notice
// stay as they are. After a failure `info` keeps what was found, the family at least.
Status_t MDB_get_map_info(MDB_work_area_type& wa, MDB_map_info_tag_type& info,
                          std::span<std::uint32_t> copyrights = {});

// Finds only the resolutions, the family and the kind.
Status_t MDB_get_map_fam_ser_rsltn(const MDB_work_area_type& wa, MDB_map_info_tag_type& info);

// The `date_code` of a chart: the later of two dates in its record, or 0 without one.
std::uint16_t ChartDateCode(const MDB_work_area_type& wa);

// Whether the tile lists a point of one of the types at the current level.
bool is_nrst_srch_pssbl(const MDB_work_area_type& wa, std::span<const std::uint16_t> types);

}  // namespace unt
