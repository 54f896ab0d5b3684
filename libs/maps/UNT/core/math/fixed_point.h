#pragma once

#include <bit>
#include <cstdint>

#include "GEO/position.h"

// Arithmetic on whole numbers that gives the same bits on every machine, since distances and boxes
// decide what a search finds.
//
// An angle is in semicircles and wraps: 2^32 is a full turn. A ratio, sine or cosine is in Q31:
// 2^31 would be 1, and gcQ31One is the nearest to it.
namespace unt {

inline constexpr std::int32_t gcQ31One = 0x7FFFFFFF;
inline constexpr std::int32_t gcQ31MinusOne = -gcQ31One - 1;
inline constexpr std::int32_t gcQuarterTurn = 1 << 30;

constexpr std::int32_t mdb_fxd_mul_s32(std::int32_t a, std::int32_t b) {
    return static_cast<std::int32_t>(std::int64_t{a} * b >> 31);
}

// a / b in Q31, cut towards 0. What does not fit becomes ±1, also for b = 0.
std::int32_t mdb_fxd_div_s32(std::int32_t a, std::int32_t b);

// a × b / c with halves rounded up; 0 for c = 0.
std::int32_t MDB_scale_s32(std::int32_t a, std::int32_t b, std::int32_t c);

// Rounded to the nearest.
std::uint32_t mdb_fxd_sqrt_u64(std::uint64_t value);

std::int32_t mdb_fxd_sin_s32(std::int32_t angle);
std::int32_t mdb_fxd_cos_s32(std::int32_t angle);

// The angle from the x axis to (x, y), towards y. Half a turn is given as 0x80000001, and (0, 0)
// has a quarter turn.
std::int32_t mdb_fxd_atan2_s32(std::int32_t x, std::int32_t y);

// The position that lies (a, b) from `source`, turned by the angle whose cosine and sine are
// `cosine` and `sine` in units of 1 / `scale`. Unturned, `a` goes east and `b` north. `cosLat` is
// the cosine of the latitude.
scposn_type mdb_fxd_rot_to_latlon(const scposn_type& source, std::int32_t a, std::int32_t b,
                                  std::int32_t cosine, std::int32_t sine, std::int32_t scale,
                                  std::int32_t cosLat);

// The number of the lowest set bit; 32 for 0.
constexpr unsigned mdb_bsf(std::uint32_t value) {
    return std::countr_zero(value);
}

// The names by which guidance and drawing know the functions of this header.
inline constexpr auto& MTH_fixd_div_s32 = mdb_fxd_div_s32;
inline constexpr auto& MTH_fixd_sin_s32 = mdb_fxd_sin_s32;
inline constexpr auto& MTH_fixd_cos_s32 = mdb_fxd_cos_s32;
inline constexpr auto& MTH_atan4_l = mdb_fxd_atan2_s32;

}  // namespace unt
