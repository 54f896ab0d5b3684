#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "RTE/partitions/recent_cache.h"
#include "RTE/records/entries.h"
#include "UNT/core/box.h"
#include "UNT/road/goal.h"

namespace unt {

struct MDB_work_area_type;

// For each routing level, the metres from a place within which a search keeps to that level.
inline constexpr std::size_t gcRadiusLevels = 5;
inline constexpr std::uint32_t gcUnlimitedRadius = 0xFFFFFFFF;
using LevelRadii_t = std::array<std::uint32_t, gcRadiusLevels>;
inline constexpr LevelRadii_t gcUnlimitedRadii = {
    gcUnlimitedRadius, gcUnlimitedRadius, gcUnlimitedRadius, gcUnlimitedRadius, gcUnlimitedRadius};

// A via as the search knows it.
struct Via_t : MDB_rte_shape_point_type {
    // The road that a via without a radius was snapped to.
    std::uint32_t node_a = gcNone, node_b = gcNone;
    std::uint32_t map_id = 0;
    std::uint32_t link_id = gcNoId24;

    LevelRadii_t forward_radii = gcUnlimitedRadii, backward_radii = gcUnlimitedRadii;
    std::uint8_t level = 0;  // of the via's road, or the highest in its circle
    MDB_bbox_type bbox{};

    const LevelRadii_t& Radii(SearchDirection_t direction) const {
        return direction == SearchDirection_t::Forward ? forward_radii : backward_radii;
    }
};

struct RegionCostKey_t {
    std::uint32_t partition = 0;
    std::uint8_t stage = 0;
    SearchDirection_t direction = SearchDirection_t::Forward;

    friend bool operator==(const RegionCostKey_t&, const RegionCostKey_t&) = default;
};

// A route with vias. Its points are numbered as stages: the start is 0, the vias follow, and the
// destination is the last. Leg k leads from point k to the next. The arrays are the caller's.
struct ShapedRoute_t {
    // The part that is being searched: all of it, or a gap.
    std::uint8_t first_stage = 0, last_stage = 0;

    std::span<Via_t> vias;
    std::span<std::uint32_t> leg_lengths;     // metres
    std::span<std::uint32_t> leg_costs;       // from a cost file, like `crossing_costs`
    std::span<std::uint32_t> crossing_costs;  // of each via's circle
    RecentCache_t<RegionCostKey_t, std::uint32_t> region_cache;
    MDB_work_area_type* map_wa = nullptr;  // to look at the shapes of links

    // Whether the stage's point lies between the two ends of the part.
    bool IsVia(unsigned stage) const { return first_stage < stage && stage < last_stage; }
    const Via_t& ViaAt(unsigned stage) const { return vias[stage - 1]; }
};

}  // namespace unt
