/*
 * Loosens a configuration by one step at a time, for a route search that found its wishes too
 * strict. relax_avoids() walks a fixed table of rungs; each looks at its own fields and, where
 * something is still forbidden, swaps that for a price and answers the matching bits. The first
 * answer other than 0 ends the walk. No place in the table is remembered: what a rung has changed
 * in the configuration makes it answer 0 next time, so a repeated call with the same configuration
 * gets to a later rung.
 */
#include "RTE/calculation/relaxing.h"

#include <algorithm>
#include <utility>

#include "RTE/calculation/request.h"
#include "RTE/costs/places.h"

namespace unt {
namespace {

using namespace relaxed;
using avoidance::gcAvoidStrongly;

// The prices, in seconds.
constexpr std::uint32_t gcTwoMinutes = 120;
constexpr std::uint32_t gcTenMinutes = 600;
constexpr std::uint32_t gcHalfAnHour = 1800;
constexpr std::uint32_t gcAnHour = 3600;

constexpr std::uint8_t gcDearTollLevel = 5;

// Rungs take this by value, but it only refers to the caller's configuration and vignettes, so
// their changes last.
struct Avoids_t {
    MDB_rte_cfg_type& cfg;
    std::span<Vignette_t> vignettes;
};

constexpr std::uint32_t When(bool changed, std::uint32_t bits) {
    return changed ? bits : 0;
}

// These answer whether something was forbidden.

template <typename Cost>
bool Price(Cost& cost, std::uint32_t price) {
    // The forbidden value is narrowed to the field's own type, so one test serves the byte levels
    // and the 32-bit costs.
    const bool isForbidden = cost == static_cast<Cost>(gcForbidden);
    cost = isForbidden ? static_cast<Cost>(price) : cost;
    return isForbidden;
}

bool Allow(std::span<std::uint8_t> levels) {
    // Counted before the replacement, which would wipe out the evidence.
    const bool isForbidden = std::ranges::count(levels, gcAvoidStrongly) != 0;
    std::ranges::replace(levels, gcAvoidStrongly, avoidance::gcAvoid);
    return isForbidden;
}

bool Allow(std::uint8_t& level) {
    return Allow(std::span(&level, 1));
}

// The rungs

std::uint32_t Areas(Avoids_t a) {
    return When(a.cfg.avoid_area_count != 0 && Price(a.cfg.avoid_area_cost, gcPriceOfArea),
                gcAreas);
}

std::uint32_t RoadCategories(Avoids_t a) {
    auto& levels = a.cfg.road_class_levels;
    // The plain | has no short cut, so all four categories are opened in one step, each with its
    // own bit.
    return When(Allow(levels[road_category::gcInterstate]), gcInterstates) |
           When(Allow(levels[road_category::gcMajorHighway]), gcMajorHighways) |
           When(Allow(levels[road_category::gcStateHighway]), gcStateHighways) |
           When(Allow(levels[road_category::gcResidential]), gcResidentialRoads);
}

std::uint32_t Ferries(Avoids_t a) {
    // Cleared on a line of its own, because the || below skips its right side once the link type
    // was forbidden.
    const bool areForbidden = std::exchange(a.cfg.forbid_ferries, false);
    return When(Allow(a.cfg.link_type_levels[link_type::gcFerry]) || areForbidden, gcFerries);
}

std::uint32_t Tolls(Avoids_t a) {
    return When(Price(a.cfg.toll_level, gcDearTollLevel), gcTolls);
}

std::uint32_t Vignettes(Avoids_t a) {
    bool changed = false;
    for (Vignette_t& vignette : a.vignettes) {
        // |= evaluates its right side even when `changed` is set already, so one step prices all
        // forbidden vignettes.
        changed |= a.cfg.toll_paid && Price(vignette.level, gcDearTollLevel);
    }
    return When(changed, gcVignettes);
}

std::uint32_t Propane(Avoids_t a) {
    return When(a.cfg.propane_flag && Price(a.cfg.propane_cost, gcTenMinutes), gcPropane);
}

std::uint32_t WeightLimits(Avoids_t a) {
    return When(a.cfg.has_dimensions && Price(a.cfg.dimension_costs[0], gcHalfAnHour),
                gcWeightLimits);
}

std::uint32_t CarpoolLanes(Avoids_t a) {
    return When(std::exchange(a.cfg.avoid_carpool, false), gcCarpoolLanes);
}

std::uint32_t LinkTypes(Avoids_t a) {
    return When(Allow(a.cfg.link_type_levels), gcLinkTypes);
}

std::uint32_t Surfaces(Avoids_t a) {
    const std::span levels(a.cfg.surface_levels);
    // The last surface is held back for the next rung, which has its own bit.
    return When(Allow(levels.first(levels.size() - 1)), gcSurfaces);
}

std::uint32_t LastSurface(Avoids_t a) {
    return When(Allow(a.cfg.surface_levels.back()), gcLastSurface);
}

// Some classes stay shut out, and more of them for a large vehicle.
std::uint32_t CommonAccessLimits(Avoids_t a) {
    auto& table = a.cfg.limit_table;
    const std::size_t own = a.cfg.vehicle_type + 1;
    if (table[0] != gcForbidden && (own >= table.size() || table[own] != gcForbidden)) {
        return 0;
    }
    constexpr std::uint32_t o = gcTenMinutes;
    const std::uint32_t x = a.cfg.has_dimensions ? gcForbidden : o;
    const auto before = table;
    table = {o, o, o, o, o, x, x, o, o, o, gcForbidden, x, x, o};
    // Compared with the old table because an entry may stay forbidden. With `vehicle_type` 9,
    // `own` is 10, which is shut before and after; a second call then finds the table unchanged
    // and answers 0, so the ladder can go on.
    return When(table != before, gcAccessLimits);
}

std::uint32_t SizeLimits(Avoids_t a) {
    return When(a.cfg.has_dimensions && Price(a.cfg.dimension_costs[1], gcAnHour), gcSizeLimits);
}

std::uint32_t ClosuresAndUTurns(Avoids_t a) {
    const std::uint32_t bits =
        When(a.cfg.ClosureCost() == gcForbidden, gcClosures) | When(!a.cfg.allow_u_turns, gcUTurns);
    // Either one brings both changes, while the bits name only what was forbidden before.
    if (bits != 0) {
        a.cfg.restr_time_c = gcTwoMinutes;
        a.cfg.allow_u_turns = true;
    }
    return bits;
}

std::uint32_t DynamicCosts(Avoids_t a) {
    return When(a.cfg.dyn_cost_on && Price(a.cfg.dyn_cost_default, gcHalfAnHour), gcDynamicCosts);
}

std::uint32_t AllAccessLimits(Avoids_t a) {
    // Entry 0 can be left out: had it been forbidden, CommonAccessLimits would have priced it
    // first.
    const std::span limits = std::span(a.cfg.limit_table).subspan(1);
    if (std::ranges::count(limits, gcForbidden) == 0) {
        return 0;
    }
    std::ranges::fill(limits, gcTenMinutes);
    return gcAccessLimits;
}

// The order matters. Ferries go before LinkTypes, which would open them too, under another bit;
// AllAccessLimits comes last and opens what CommonAccessLimits kept shut.
constexpr std::uint32_t (*gcRungs[])(Avoids_t) = {
    Areas,        RoadCategories,    Ferries,      Tolls,           Vignettes,   Propane,
    WeightLimits, CarpoolLanes,      LinkTypes,    Surfaces,        LastSurface, CommonAccessLimits,
    SizeLimits,   ClosuresAndUTurns, DynamicCosts, AllAccessLimits,
};

}  // namespace

std::uint32_t relax_avoids(MDB_rte_cfg_type& cfg, std::span<Vignette_t> vignettes) {
    for (const auto rung : gcRungs) {
        if (const std::uint32_t bits = rung({cfg, vignettes}); bits != 0) {
            return bits;
        }
    }
    return 0;
}

}  // namespace unt
