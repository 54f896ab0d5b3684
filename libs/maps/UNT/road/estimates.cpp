/*
 * Estimates positions, distances, boxes and time windows in fixed point, without keeping any state
 * between calls. The three position functions share Advance() and differ in the factor that widens
 * the eastward part: worked out for the start, taken from a prepared factor, or none. The distance
 * functions build on each other, from a given cosine up to metres.
 */
#include "UNT/road/estimates.h"

#include <algorithm>
#include <cstdlib>

#include "UNT/core/math/geometry.h"

namespace unt {
namespace {

constexpr int gcEast = 64;
constexpr int gcSouth = 128;
constexpr int gcWest = 192;
constexpr int gcFullTurn = 256;
constexpr int gcHeadingsPerBearing = 4;

// One in Q31, which no longer fits 32 bits. Advance() tests for it and skips the product, which
// would lose the lowest bit: 10593 would become 10592.
constexpr std::int64_t gcNoWidening = std::int64_t{1} << 31;

// In 1/4096 of the estimate.
constexpr std::uint64_t gcWindowStart = 2867;
constexpr std::uint64_t gcWindowLength = 3686;
constexpr std::uint64_t gcWindowScale = 4096;

// Q62 divided by Q31 leaves Q31: a cosine of 0.25 is 2^29 and gives 2^33, which is 4. The cosine
// must not be zero.
std::int64_t ReciprocalOf(std::int32_t cosine) {
    return (std::int64_t{1} << 62) / cosine;
}

// The table covers a quarter turn, and the other three are its mirror images.
scposn_type Advance(const Bearings_t& bearings, std::int64_t invCosLat, const scposn_type& from,
                    std::uint8_t heading, std::int32_t metres) {
    // Folds the heading into 0 to 64 from the nearer end of the meridian. 160 is 96 from north on
    // the west side, so 32 from south, which is entry 8 of the table.
    const bool westward = heading > gcSouth;
    const bool southward = heading > gcEast && heading <= gcWest;
    const int fromNorth = westward ? gcFullTurn - heading : heading;
    const int fromMeridian = southward ? gcSouth - fromNorth : fromNorth;
    const Bearing_t bearing = bearings[fromMeridian / gcHeadingsPerBearing];

    const std::int32_t north = mdb_fxd_mul_s32(metres, bearing.sine) * gcSemicirclesPerMetre;
    const std::int32_t flatEast = mdb_fxd_mul_s32(metres, bearing.cosine) * gcSemicirclesPerMetre;
    // Halving the factor first leaves the 64-bit product one more bit of room. Doubling afterwards
    // makes the result even.
    const std::int32_t east =
        invCosLat == gcNoWidening
            ? flatEast
            : static_cast<std::int32_t>((flatEast * (invCosLat / 2) >> 31) * 2);
    return {from.lat + (southward ? -north : north), from.lon + (westward ? -east : east)};
}

}  // namespace

RTE_position_factor_type PositionFactorAt(std::int32_t lat) {
    const std::int32_t cosine = CosOfLatitude(lat);
    return {cosine, ReciprocalOf(cosine)};
}

scposn_type MDB_estimate_position(const scposn_type& from, std::uint8_t heading,
                                  std::int32_t metres) {
    return Advance(gcBearings, ReciprocalOf(CosOfLatitude(from.lat)), from, heading, metres);
}

// Widens by the factor's latitude, not that of `from`, which saves a division for each position.
scposn_type RTE_estimate_position(const RTE_position_factor_type& factor, const scposn_type& from,
                                  std::uint8_t heading, std::int32_t metres) {
    return Advance(factor.bearings, factor.inv_cos_lat, from, heading, metres);
}

scposn_type MDB_estimate_flat_position(const scposn_type& from, std::uint8_t heading,
                                       std::int32_t metres) {
    return Advance(gcBearings, gcNoWidening, from, heading, metres);
}

std::uint32_t MDB_estimate_distance_sc(const scposn_type& from, const scposn_type& to,
                                       std::int32_t cosLat) {
    const std::int64_t dx = std::abs(std::int64_t{from.lon - to.lon} * cosLat >> 31);
    const std::int64_t dy = std::abs(std::int64_t{from.lat} - to.lat);
    // std::minmax() returns references, so dx and dy have to be named variables.
    const auto [shorter, longer] = std::minmax(dx, dy);
    // For 300 and 400 the second term is (700 + 300) / 2 = 500. Along an axis it would give only
    // 7/8 of the length, so there the longer side wins.
    return static_cast<std::uint32_t>(std::max(longer, (7 * longer / 4 + shorter) / 2));
}

std::uint32_t MDB_estimate_distance_sc(const scposn_type& from, const scposn_type& to) {
    return MDB_estimate_distance_sc(from, to, mdb_fxd_cos_s32(from.lat));
}

std::uint32_t MDB_estimate_distance(const scposn_type& from, const scposn_type& to) {
    return MetresOf(MDB_estimate_distance_sc(from, to));
}

void MDB_update_bbox(MDB_bbox_type& box, const scposn_type& position) {
    box = MDB_add_bbxs(box, {position.lat, position.lon, position.lat, position.lon});
}

MDB_bbox_type MDB_calc_bbox_around_position(const scposn_type& centre, std::int32_t radius) {
    return MDB_calc_srch_bbox(centre, std::max(radius, 0), CosOfLatitude(centre.lat));
}

TimeWindow_t rte_calculate_time_estimate_window(std::uint32_t estimate,
                                                std::uint32_t longestWindow) {
    // The parts are 64 bits wide so that the product cannot overflow: 100 * 2867 / 4096 is cut to
    // 69.
    const auto share = [estimate](std::uint64_t parts) {
        return static_cast<std::uint32_t>(estimate * parts / gcWindowScale);
    };
    return {share(gcWindowStart), std::min(share(gcWindowLength), longestWindow)};
}

}  // namespace unt
