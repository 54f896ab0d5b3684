/*
 * Picks the speed at which the search estimates the rest of a trip, where the configuration leaves
 * it at 0. The start gives the region, the configuration the style and the buffer size the table.
 * Together they select a pair of speeds, and the distance to the goal decides where between the
 * two the result lies.
 */
#include "RTE/tuning/heuristic_speed.h"

#include <algorithm>

#include "UNT/core/math/geometry.h"
#include "UNT/road/estimates.h"

namespace unt {
namespace Rte {
namespace {

using SpeedTable_t = PerRegion_t<RegionHeurSpeedRanges>;
using SpeedTables_t = Mdb::MemorySizeMap<const SpeedTable_t*>;

// A row for each region: the three styles of one variant, then those of the other.
// clang-format off
constexpr SpeedTable_t RegionsHeuristicSpeedRanges3MB = {{
    {{{{{{27, 27}, {24, 27}, {24, 27}}}, {{{27, 27}, {24, 27}, {24, 27}}}}}},
    {{{{{{23, 26}, {11, 12}, {27, 27}}}, {{{23, 23}, {19, 20}, {27, 27}}}}}},
    {{{{{{24, 26}, {8, 14}, {17, 17}}}, {{{17, 17}, {5, 18}, {24, 24}}}}}},
    {{{{{{18, 25}, {17, 17}, {26, 26}}}, {{{17, 19}, {16, 16}, {17, 18}}}}}},
}};
// Each pair holds the speed of a long trip, then that of a short one. In both tables the second is
// nowhere lower than the first, so a longer trip doesn't get a higher speed.
constexpr SpeedTable_t RegionsHeuristicSpeedRanges8MB = {{
    {{{{{{27, 27}, {24, 27}, {24, 27}}}, {{{27, 27}, {24, 27}, {24, 27}}}}}},
    {{{{{{25, 27}, {10, 11}, {27, 27}}}, {{{23, 23}, {19, 20}, {27, 27}}}}}},
    {{{{{{27, 27}, {11, 12}, {11, 16}}}, {{{17, 17}, {5, 18}, {24, 24}}}}}},
    {{{{{{22, 27}, {17, 17}, {21, 24}}}, {{{17, 19}, {16, 16}, {17, 18}}}}}},
}};
// clang-format on

constexpr SpeedTables_t::Pair_t RegionsHeuristicSpeedRangesPairs[] = {
    {3 * gcMebibyte, &RegionsHeuristicSpeedRanges3MB},
    {8 * gcMebibyte, &RegionsHeuristicSpeedRanges8MB}};
// A buffer between the two sizes gets the smaller one's table, and so does one below both: 1 MiB
// and 5 MiB take the table for 3 MiB.
constexpr SpeedTables_t RegionsHeuristicSpeedRangesMap(RegionsHeuristicSpeedRangesPairs);

}  // namespace
}  // namespace Rte

namespace {

constexpr std::int64_t gcMetresPerKm = 1000;

// Up to the first a trip is short, and from the second on it is long.
struct TripLengths_t {
    std::int64_t short_km;
    std::int64_t long_km;
};

// The long length has to exceed the short one, as SpeedFor divides by their difference.
constexpr PerRegion_t<PerStyle_t<TripLengths_t>> regionHeurDistRanges = {{
    {{{1000, 3000}, {1000, 3000}, {1000, 3000}}},
    {{{1000, 3000}, {500, 1000}, {1000, 3000}}},
    {{{1000, 3000}, {250, 900}, {600, 2000}}},
    {{{1000, 3000}, {500, 1000}, {1000, 3000}}},
}};

// The first match wins, so a configuration that strongly avoids both highways and tolls counts as
// avoiding main roads. A highway or toll level other than gcAvoidStrongly changes nothing here.
SwitchingStyle_t StyleOf(const MDB_rte_cfg_type& cfg) {
    if (cfg.cost_type != CostType_t::Time) {
        return SwitchingStyle_t::Normal;
    }
    if (cfg.vehicle_type == vehicle::gcPedestrian ||
        cfg.road_class_levels[road_category::gcInterstate] == avoidance::gcAvoidStrongly ||
        cfg.road_class_levels[road_category::gcMajorHighway] == avoidance::gcAvoidStrongly) {
        return SwitchingStyle_t::AvoidsMainRoads;
    }
    if (cfg.toll_level == avoidance::gcAvoidStrongly || mdb_is_vignette_avoided(cfg)) {
        return SwitchingStyle_t::AvoidsTolls;
    }
    return SwitchingStyle_t::Normal;
}

std::uint8_t SpeedFor(std::int64_t metres, TripLengths_t lengths, Rte::HeurSpeedRange_t speeds) {
    const std::int64_t start = lengths.short_km * gcMetresPerKm;
    const std::int64_t end = lengths.long_km * gcMetresPerKm;
    // Clamping makes the drop 0 up to the short length and complete from the long one on.
    const std::int64_t beyond = std::clamp(metres, start, end) - start;
    const int drop = speeds.short_trip - speeds.long_trip;
    // Cutting the quotient favours the short trip's speed: with {23, 26} and 1000 km beyond the
    // start of a span of 2000, 1000 * 3 / 2000 is cut to 1, which gives 25.
    return static_cast<std::uint8_t>(speeds.short_trip - beyond * drop / (end - start));
}

}  // namespace

void mdb_determine_initial_heuristic_speed(MDB_rte_cfg_type& cfg, const scposn_type& start,
                                           const scposn_type& goal, std::uint64_t bufferSize) {
    if (cfg.heur_speed != 0) {
        return;
    }
    const TuningRegion_t region = rte_region_to_rpo_region(rte_region_for_position(start));
    const SwitchingStyle_t style = StyleOf(cfg);
    const auto& table = *Rte::RegionsHeuristicSpeedRangesMap.GetBestValueForMemorySize(bufferSize);
    cfg.heur_speed = SpeedFor(MDB_flat_dist(start, goal) / gcSemicirclesPerMetre,
                              EntryFor(EntryFor(regionHeurDistRanges, region), style),
                              EntryFor(table, region).RangeForAvoidance(style, gcSearchVariant));
}

}  // namespace unt
