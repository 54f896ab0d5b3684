/*
 * Computes sines, cosines, arctangents, ratios and roots on whole numbers, mostly through 64-bit
 * products shifted back to 32 bits. A sine or cosine is folded to within an eighth of a turn of
 * the nearest axis and then summed as a series. For an arctangent the point is brought into the
 * first quadrant, the smaller side is divided by the larger, the ratio is moved near 0, and the
 * signs are put back at the end. The inner helpers do not check their ranges, so their callers
 * have to keep them.
 */
#include "UNT/core/math/fixed_point.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>

#include "UNT/core/bytes.h"

namespace unt {

namespace {

constexpr std::int32_t cEighthTurn = gcQuarterTurn / 2;
constexpr std::int32_t cHalfTurn = gcQ31MinusOne;
constexpr std::int32_t cQ31Half = 1 << 30;

constexpr std::int32_t Low32(std::int64_t value) {
    return static_cast<std::int32_t>(value);
}

// 1 / n as factor / 2^shift.
struct Reciprocal_t {
    std::int64_t factor;
    int shift;
};

// The Taylor series in Horner's form, 1 - x²/a (1 - x²/b (1 - ...)), from the innermost divisor.
constexpr Reciprocal_t cSineDivisors[] = {
    {0x69069069, 38},  // 13 × 12
    {0x4A7904A7, 37},  // 11 × 10
    {0x71C71C71, 37},  // 9 × 8
    {0x61861861, 36},  // 7 × 6
    {0x66666666, 35},  // 5 × 4
    {0x55555555, 33},  // 3 × 2
};
constexpr Reciprocal_t cCosineDivisors[] = {
    {0x7C1F07C2, 38},  // 12 × 11
    {0x5B05B05B, 37},  // 10 × 9
    {0x49249249, 36},  // 8 × 7
    {0x44444444, 35},  // 6 × 5
    {0x55555555, 34},  // 4 × 3
};

// `square` is x² in Q31. Each round wraps one more bracket around the sum, so a table has to run
// from the highest power down to the lowest.
std::int64_t Series(std::int64_t square, std::span<const Reciprocal_t> divisors) {
    std::int64_t term = square;
    std::int64_t sum = 0;
    for (const Reciprocal_t& divisor : divisors) {
        sum = Low32(gcQ31One - (term * divisor.factor >> divisor.shift));
        term = sum * square >> 31;
    }
    return sum;
}

std::int64_t Q31Radians(std::int32_t angle) {
    constexpr std::int64_t cPiQ32 = 0x3243F6A88;
    // The product only fits 64 bits near an axis: at an eighth of a turn it is about 2^62.7, at a
    // quarter turn it would overflow.
    return angle * cPiQ32 >> 32;
}

// These two are for angles within an eighth of a turn from 0.
std::int32_t one_4th_sin(std::int32_t angle) {
    const std::int64_t x = Q31Radians(angle);
    return Low32(Series(x * x >> 31, cSineDivisors) * x >> 31);
}

std::int32_t one_4th_cos(std::int32_t angle) {
    const std::int64_t x = Q31Radians(angle);
    const std::int64_t square = x * x >> 31;
    // Shifting by 32 instead of 31 also halves the term. That is the 1/2 of x²/2, which the table
    // therefore leaves out.
    return Low32(gcQ31One - (Series(square, cCosineDivisors) * square >> 32));
}

// Twice the arctangent of half of `v`, for |v| up to 1/2. With x = v / 2 it uses
// atan x ≈ x (945 + 735 x² + 64 x⁴) / (945 + 1050 x² + 225 x⁴).
std::int32_t one_16th_atan(std::int32_t v) {
    constexpr std::int64_t c945 = 945 << 21;
    constexpr std::int64_t c735 = 735 << 21;
    // 1050 << 21 would not fit an int. This one has a bit less, and its product below is shifted
    // by 33 instead of 34.
    constexpr std::int64_t c1050 = 1050 << 20;
    constexpr std::int64_t c225 = 225 << 21;
    constexpr std::int64_t cOneOverPiQ32 = 1367130550;

    // `w` is x in Q34, `square` is x² in Q34 and `fourth` is x⁴ in Q38.
    const std::int64_t w = std::int64_t{4} * v;
    const std::int64_t square = v * w >> 32;
    const std::int64_t fourth = Low32(square * square >> 30);
    const std::int64_t numerator = Low32((square * c735 >> 34) + (fourth >> 11) + c945);
    // At the limit x = 1/4 this is about 1011.5 in Q21, just below the 1024 that would no longer
    // fit 32 bits.
    const std::int64_t denominator = Low32((square * c1050 >> 33) + (fourth * c225 >> 38) + c945);
    const std::int64_t radians = Low32((numerator << 30) / denominator * w >> 32);
    return Low32(radians * cOneOverPiQ32 >> 32);
}

// For ratios from 0 to 1. Goes out from the nearest k of 0, 1/2 and 1, by
// atan t = atan k + atan ((t - k) / (1 + t k)).
std::int32_t one_8th_atan(std::int32_t t) {
    constexpr std::int32_t cAtanOfHalf = 0x12E4051D;
    if (t < cQ31Half / 2) {
        return one_16th_atan(2 * t) / 2;
    }
    // The divisor is half of 1 + t k, so the quotient comes out doubled, as one_16th_atan wants
    // it. For t = 1/4 it is -1/4 / (9/16) = -0.44, still within 1/2.
    if (t < cQ31Half + cQ31Half / 2) {
        return one_16th_atan(mdb_fxd_div_s32(t - cQ31Half, (t >> 2) + cQ31Half)) / 2 + cAtanOfHalf;
    }
    return one_16th_atan(mdb_fxd_div_s32(t + gcQ31MinusOne, (t >> 1) + cQ31Half)) / 2 + cEighthTurn;
}

std::int32_t FirstQuadrantAngle(std::int32_t x, std::int32_t y) {
    // Also catches (0, 0), which has no ratio.
    if (x == 0) {
        return gcQuarterTurn;
    }
    if (x == y) {
        return cEighthTurn;
    }
    return y < x ? one_8th_atan(mdb_fxd_div_s32(y, x))
                 : gcQuarterTurn - one_8th_atan(mdb_fxd_div_s32(x, y));
}

std::int32_t SaturatedAbs(std::int32_t value) {
    // The lowest number has no positive counterpart in 32 bits, so it is raised by one first.
    return std::abs(std::max(value, -gcQ31One));
}

}  // namespace

std::int32_t mdb_fxd_div_s32(std::int32_t a, std::int32_t b) {
    // Takes in b = 0, which counts as positive. Past this check the quotient is below 2^31 and
    // fits.
    if (std::abs(std::int64_t{a}) >= std::abs(std::int64_t{b})) {
        return (a < 0) == (b < 0) ? gcQ31One : gcQ31MinusOne;
    }
    return Low32((std::int64_t{a} << 31) / b);
}

std::int32_t MDB_scale_s32(std::int32_t a, std::int32_t b, std::int32_t c) {
    if (c == 0) {
        return 0;
    }
    // Doubling keeps the half for the rounding: 5 × 1 / 2 gives (5 + 1) >> 1 = 3, and -5 × 1 / 2
    // gives (-5 + 1) >> 1 = -2.
    const std::int64_t doubled = std::int64_t{a} * b * 2;
    // Dividing the lowest number by -1 would trap.
    return Low32(((c == -1 ? -doubled : doubled / c) + 1) >> 1);
}

std::uint32_t mdb_fxd_sqrt_u64(std::uint64_t value) {
    // The floating-point root is at most one off, and the whole numbers have the last word.
    constexpr std::uint64_t cHighestRoot = 0xFFFFFFFF;
    std::uint64_t root =
        std::min(static_cast<std::uint64_t>(std::sqrt(static_cast<double>(value))), cHighestRoot);
    if (root * root > value) {
        --root;
    }
    // (root + 1/2)² is root² + root + 1/4, so a remainder above `root` means the next number is
    // nearer.
    const std::uint64_t remainder = value - root * root;
    return static_cast<std::uint32_t>(remainder > root ? root + 1 : root);
}

std::int32_t mdb_fxd_sin_s32(std::int32_t angle) {
    // The eighth of a turn added below centres each case on an axis. 60° falls into case 1 and
    // becomes the cosine of -30° from the y axis.
    const std::int32_t fromAxis = SignExtended(angle, 30);
    switch (static_cast<std::uint32_t>(angle + cEighthTurn) / gcQuarterTurn) {
        case 0:
            return one_4th_sin(fromAxis);
        case 1:
            return one_4th_cos(fromAxis);
        case 2:
            return -one_4th_sin(fromAxis);
        default:
            return -one_4th_cos(fromAxis);
    }
}

std::int32_t mdb_fxd_cos_s32(std::int32_t angle) {
    return mdb_fxd_sin_s32(angle + gcQuarterTurn);
}

std::int32_t mdb_fxd_atan2_s32(std::int32_t x, std::int32_t y) {
    std::int32_t angle = FirstQuadrantAngle(SaturatedAbs(x), SaturatedAbs(y));
    if (x < 0) {
        angle = cHalfTurn - angle;
    }
    if (y < 0) {
        angle = -angle;
    }
    // The lowest number is never returned, so every result can be negated.
    return angle == cHalfTurn ? cHalfTurn + 1 : angle;
}

scposn_type mdb_fxd_rot_to_latlon(const scposn_type& source, std::int32_t a, std::int32_t b,
                                  std::int32_t cosine, std::int32_t sine, std::int32_t scale,
                                  std::int32_t cosLat) {
    // For (50, 100), cosine 3, sine 4 and scale 5: north is 40 + 60 = 100 and east 30 - 80 = -50,
    // which a `cosLat` of 1/2 widens to -100.
    const std::int32_t north = MDB_scale_s32(a, sine, scale) + MDB_scale_s32(b, cosine, scale);
    const std::int32_t east = MDB_scale_s32(a, cosine, scale) - MDB_scale_s32(b, sine, scale);
    return {source.lat + north, source.lon + mdb_fxd_div_s32(east, cosLat)};
}

}  // namespace unt
