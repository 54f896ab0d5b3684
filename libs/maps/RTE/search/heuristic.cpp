/*
 * Estimates what is left of a trip, in the unit that the search counts its costs in.
 * EstimateRest() adds up the metres to the target over the vias still to come and a track cost,
 * converts the sum, raises it to what the cost file knows, and adds the surcharge for dull
 * stretches last, so that this also covers the raised value. A trail or the caller's own function
 * replaces parts of that path.
 */
#include "RTE/search/heuristic.h"

#include <algorithm>
#include <numeric>

#include "RTE/costs/places.h"
#include "RTE/costs/terrain.h"
#include "RTE/costs/units.h"
#include "RTE/partitions/via_costs.h"

namespace unt {
namespace {

// A route that is to be hilly or curvy pays for its dull stretches, which are taken to be 55 %.
std::uint32_t WithDullStretches(const MDB_rte_cfg_type& cfg, std::uint32_t estimate) {
    // With an estimate of 1000 the dull part is 550. A factor equal to the divisor adds all of it,
    // giving 1550, and hilly and curvy together give 2100.
    const std::uint64_t dull = estimate * std::uint64_t{55} / 100;
    const bool isHilly = cfg.elevation_mode == elevation_mode::gcHilly;
    return LimitedCost(estimate + (isHilly ? dull * cfg.hilly_factor / gcRampDivisor : 0) +
                       (cfg.curvy_roads ? dull * cfg.curvy_factor / gcRampDivisor : 0));
}

}  // namespace

std::uint32_t rte_calculate_distance_h_cost(const RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                            std::uint8_t stage, const scposn_type& position) {
    const ShapedRoute_t* const shaped = wa.shaped;
    if (shaped == nullptr || !shaped->IsVia(stage)) {
        return MetresBetween(wa, position, search.target_goal->posn);
    }
    const auto legs = shaped->leg_lengths.begin();
    const std::uint64_t toVia = MetresBetween(wa, position, shaped->ViaAt(stage).posn);
    // From stage 2 the forward search adds the legs from 2 up to but not including `last_stage`,
    // and the backward one those from `first_stage` up to but not including 2.
    return LimitedCost(wa.IsForward(search)
                           ? std::accumulate(legs + stage, legs + shaped->last_stage, toVia)
                           : std::accumulate(legs + shaped->first_stage, legs + stage, toVia));
}

Status_t RaiseToPartitionCost(RTE_wa_type& wa, const RTE_srch_wa_type& search, std::uint8_t stage,
                              const scposn_type& position, std::uint32_t& estimate) {
    std::uint32_t known = 0;
    if (wa.ppd_on && wa.cfg->cost_type == CostType_t::Time) {
        UNT_TRY(rte_calc_ppd_cost(wa, position, stage, wa.DirectionOf(search), known));
    }
    estimate = std::max(estimate, known);
    return Status_t::Ok;
}

Status_t EstimateRest(RTE_wa_type& wa, const RTE_srch_wa_type& search, std::uint8_t stage,
                      const scposn_type& position, std::uint8_t level, std::uint32_t& estimate) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (cfg.trail_id != 0 && cfg.trail_shift != 0) {
        estimate = 0;  // a trail does not care where the target lies
        return Status_t::Ok;
    }
    // The caller's function serves only the forward search outside a gap. Its metres are converted
    // like the others, but get neither a track cost nor the cost file's value.
    const bool isCustom = wa.custom_h_cb && wa.IsForward(search) && wa.gap_srch == nullptr;
    const std::uint32_t metres =
        isCustom ? wa.custom_h_cb(position, wa.custom_h_user)
                 : LimitedCost(std::uint64_t{rte_get_trk_cost(wa, position)} +
                               rte_calculate_distance_h_cost(wa, search, stage, position));
    estimate = rte_distance_to_time_or_fuel_cost_using_heuristic(wa, metres);
    if (!isCustom && level != 0) {
        UNT_TRY(RaiseToPartitionCost(wa, search, stage, position, estimate));
    }
    estimate = WithDullStretches(cfg, estimate);
    return Status_t::Ok;
}

}  // namespace unt
