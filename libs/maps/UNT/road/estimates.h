#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/box.h"

// Quick estimates of positions, distances and times. Headings are in 1/256 of a turn, clockwise
// from north.
namespace unt {

inline constexpr std::int32_t gcSemicirclesPerMetre = 107;

constexpr std::uint32_t MetresOf(std::uint32_t semicircles) {
    constexpr std::uint64_t cMetresPerTurn = 40076594;
    return static_cast<std::uint32_t>(((semicircles * cMetresPerTurn >> 31) + 1) >> 1);
}

// In Q31.
struct Bearing_t {
    std::int32_t cosine = 0;
    std::int32_t sine = 0;
};

// What mdb_fxd_cos_s32() and mdb_fxd_sin_s32() give from 90° down to 0°, in steps of 5.625°.
using Bearings_t = std::array<Bearing_t, 17>;
inline constexpr Bearings_t gcBearings = {{
    {0, 2147483647},
    {210490207, 2137142927},
    {418953278, 2106220352},
    {623381599, 2055013723},
    {821806414, 1984016188},
    {1012316785, 1893911494},
    {1193077991, 1785567396},
    {1362349205, 1660027308},
    {1518500250, 1518500250},
    {1660027309, 1362349203},
    {1785567397, 1193077990},
    {1893911494, 1012316783},
    {1984016189, 821806412},
    {2055013723, 623381597},
    {2106220352, 418953276},
    {2137142927, 210490205},
    {2147483647, 0},
}};

// The table is constant, so there is nothing to prepare.
constexpr void MDB_util_init() {}

// What a search needs to take the earth as flat around one latitude.
struct RTE_position_factor_type {
    std::int32_t cos_lat = 0;      // Q31
    std::int64_t inv_cos_lat = 0;  // Q31 too, so it needs more bits
    Bearings_t bearings = gcBearings;
};

RTE_position_factor_type PositionFactorAt(std::int32_t lat);

// Where one gets to by going straight on. Headings are cut to steps of 4 towards north or south.
scposn_type MDB_estimate_position(const scposn_type& from, std::uint8_t heading,
                                  std::int32_t metres);
scposn_type RTE_estimate_position(const RTE_position_factor_type& factor, const scposn_type& from,
                                  std::uint8_t heading, std::int32_t metres);
// As if meridians lay as far apart as at the equator.
scposn_type MDB_estimate_flat_position(const scposn_type& from, std::uint8_t heading,
                                       std::int32_t metres);

// Takes an octagon for the circle, and so is up to 0.8 % too long or 3 % too short. In semicircles;
// `cosLat` is that of `from` unless it is given.
std::uint32_t MDB_estimate_distance_sc(const scposn_type& from, const scposn_type& to,
                                       std::int32_t cosLat);
std::uint32_t MDB_estimate_distance_sc(const scposn_type& from, const scposn_type& to);
// In metres.
std::uint32_t MDB_estimate_distance(const scposn_type& from, const scposn_type& to);

// Widens the box to hold the position, by the plain numbers: not across the 180° meridian.
void MDB_update_bbox(MDB_bbox_type& box, const scposn_type& position);

// The square around a circle of `radius` semicircles.
MDB_bbox_type MDB_calc_bbox_around_position(const scposn_type& centre, std::int32_t radius);

// The span in which a trip may end: from 0.7 to 1.6 times the estimate, in the estimate's unit.
struct TimeWindow_t {
    std::uint32_t lower = 0;
    std::uint32_t length = 0;
};

TimeWindow_t rte_calculate_time_estimate_window(std::uint32_t estimate,
                                                std::uint32_t longestWindow = 0xFFFFFFFF);

}  // namespace unt
