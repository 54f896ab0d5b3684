/*
 * Prices a restriction, first as a delay in seconds and then in whatever the search minimises.
 * get_restriction_time_cost picks a rule by restriction type, and get_restriction_cost passes its
 * answer to CostOfDelay, which multiplies by a fuel rate or a speed unless time itself is
 * minimised. gcForbidden goes through unmultiplied, so a closed road stays closed under each cost
 * type. Nothing is remembered between calls, and the one thing written is the zone that the
 * passage points to.
 */
#include "RTE/restrictions/costs.h"

#include <algorithm>

#include "RTE/records/work_area.h"
#include "RTE/restrictions/tolls.h"
#include "RTE/travel/fuel.h"
#include "UNT/road/restrictions/payloads.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

// Multiplied by the toll level, so level 3 makes a booth cost 120 seconds.
constexpr std::uint32_t gcBoothSecondsPerLevel = 40;
constexpr std::uint32_t gcNoticeSeconds = 900;
constexpr std::uint32_t gcTunnelCategorySeconds = 5000;
// Used where the configuration gives no speed, which also keeps the division in TollCost from
// being by zero.
constexpr std::uint32_t gcUsualMetresPerSecond = 27;

constexpr std::uint8_t gcNoLocalAccessMode = 1;

// A road with this bit in its subtype is open from May to September.
constexpr unsigned gcSeasonalBit = 0;
constexpr std::uint8_t gcFirstOpenMonth = 5;
constexpr std::uint8_t gcLastOpenMonth = 9;

// Indices into cfg.dimension_costs, so the values must follow the order of that table.
enum DimensionCost_t { gcWeightCost = 0, gcSizeCost = 1 };

// The link takes `level` times as long.
std::uint32_t TollCost(const MDB_rte_cfg_type& cfg, std::uint8_t level,
                       const MDB_adj_node_info_type* adj) {
    if (level == avoidance::gcAvoidStrongly) {
        return gcForbidden;
    }
    // Without an adjacency the length is 0, and the cost below falls back on its minimum of one
    // second per extra level.
    const std::uint32_t metres = adj != nullptr ? adj->length_units / gcSemicirclesPerMetre : 0;
    const std::uint64_t seconds =
        metres / (cfg.heur_speed != 0 ? cfg.heur_speed : gcUsualMetresPerSecond);
    // The link's own time is already paid elsewhere, so only the extra is added: at level 3 a link
    // of 100 seconds costs 200 more. Levels 0 and 1 cost nothing, and the test also keeps level -
    // 1 from going below zero. At least one second is counted, as a short link would otherwise
    // divide down to nothing.
    return level > 1 ? LimitedCost((level - 1) * std::max<std::uint64_t>(seconds, 1)) : 0;
}

std::uint32_t BoothCost(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                        const Restriction_t& booth) {
    // The level is tested first, which spares reading the map when tolls do not matter. If the map
    // cannot be read, the booth counts as free.
    bool isFree = false;
    if (cfg.toll_level <= 1 ||
        rte_is_non_costed_toll_booth(nullptr, cfg, map, booth, isFree) != Status_t::Ok || isFree) {
        return 0;
    }
    return cfg.toll_level == avoidance::gcAvoidStrongly ? gcForbidden
                                                        : cfg.toll_level * gcBoothSecondsPerLevel;
}

std::uint32_t VignetteCost(const MDB_rte_cfg_type& cfg, std::uint32_t id,
                           const MDB_adj_node_info_type* adj) {
    // The pointer has to be checked before the span is made from it.
    if (!cfg.toll_paid || cfg.vignettes == nullptr) {
        return 0;
    }
    const std::span vignettes(cfg.vignettes, cfg.vignette_count);
    const auto found = std::ranges::find(vignettes, id, &Vignette_t::id);
    // The level is the vignette's own and not cfg.toll_level. An id that is not in the list costs
    // nothing, and of two equal ids the first counts.
    return found != vignettes.end() ? TollCost(cfg, found->level, adj) : 0;
}

std::uint32_t ReservedUseCost(const MDB_rte_cfg_type& cfg, const Restriction_t& restriction,
                              const MDB_adj_node_info_type* adj) {
    // Comes first because a congestion charge is paid like a toll and has nothing to do with
    // carpools.
    if (IsCongestionCharge(restriction)) {
        return PaysCongestionCharges(cfg) ? TollCost(cfg, cfg.toll_level, adj) : 0;
    }
    return cfg.avoid_carpool && cfg.vehicle_type != vehicle::gcCarpool ? cfg.ClosureCost() : 0;
}

// The table begins with an entry that is no class's.
std::uint32_t ClosedRoadCost(const MDB_rte_cfg_type& cfg) {
    // Type 0 reads entry 1, so a table of {1, 2} gives 2. A type beyond the table is shut out and
    // not let through.
    const std::size_t entry = cfg.vehicle_type + 1;
    return entry < cfg.limit_table.size() ? cfg.limit_table[entry] : gcForbidden;
}

bool IsOpenSeason(const date_type* date) {
    // Looks at the month alone, both ends included. An unknown date is not in season.
    return date != nullptr && gcFirstOpenMonth <= date->month && date->month <= gcLastOpenMonth;
}

std::uint32_t AccessCost(const MDB_rte_cfg_type& cfg, const Restriction_t& restriction) {
    const bool isSeasonal = Bit(restriction.restr_subtype, gcSeasonalBit);
    // The order matters: seasonal_allowed overrides even a timed rule, and a timed rule is priced
    // before the season is looked at. What remains is closed, unless it is seasonal and the date
    // falls from May to September.
    if (isSeasonal && cfg.seasonal_allowed) {
        return 0;
    }
    if (restriction.IsTimed()) {
        return cfg.TimedRuleCost();
    }
    return isSeasonal && IsOpenSeason(cfg.depart_date) ? 0 : ClosedRoadCost(cfg);
}

// A truck near its destination may go where local traffic may.
std::uint32_t LocalAccessCost(const MDB_rte_cfg_type& cfg, const Restriction_t& restriction,
                              const MDB_adj_node_info_type* adj) {
    // Unlike in AccessCost, a missing date does not close the road by itself; undated_restrictions
    // decides.
    if (Bit(restriction.restr_subtype, gcSeasonalBit) && !cfg.seasonal_allowed) {
        const bool isClosed =
            cfg.depart_date != nullptr ? !IsOpenSeason(cfg.depart_date) : cfg.undated_restrictions;
        return isClosed ? ClosedRoadCost(cfg) : 0;
    }
    // A mask of vehicle classes. If trucks are not in it the road is free; if trucks are but local
    // traffic is not, the smaller local_access_cost is due; if both are, the road is closed.
    const std::uint16_t shutOut = ClassesShutOutBy(restriction, adj);
    if (!Bit(shutOut, vehicle::gcTruck)) {
        return 0;
    }
    return Bit(shutOut, vehicle::gcLocalAccess) ? ClosedRoadCost(cfg) : cfg.local_access_cost;
}

bool IsTruckNearDestination(const MDB_rte_cfg_type& cfg, const RTE_position_factor_type* factor,
                            const scposn_type& destination, const RestrictionPassage_t& passage) {
    if (passage.mode == gcNoLocalAccessMode || cfg.vehicle_type != vehicle::gcTruck) {
        return false;
    }
    const std::uint32_t metres =
        factor != nullptr
            ? MetresOf(MDB_estimate_distance_sc(destination, passage.position, factor->cos_lat))
            : MDB_estimate_distance(destination, passage.position);
    // Strictly less, so with a local_access_dist of 0 no truck is near, not even at the
    // destination itself.
    return metres < cfg.local_access_dist;
}

std::uint32_t TransportCost(const MDB_rte_cfg_type& cfg, const Restriction_t& restriction,
                            const RestrictionDetails_t& details) {
    using namespace transport_type;
    const std::uint8_t type = TransportTypeOf(restriction);
    // Everything numbered below gcLoad goes by the size cost, as do the two axle types that lie
    // outside that range.
    if (type < gcLoad || type == gcAxles || type == gcWeightByAxles) {
        return cfg.dimension_costs[gcSizeCost];
    }
    // Must stand before the test for truck bans, which would otherwise give a tunnel category the
    // weight cost.
    if (type == gcLoad && details.transport && IsTunnelCategory(details.transport->subtype)) {
        return gcTunnelCategorySeconds;
    }
    if (type <= gcLastTruckBan) {
        return cfg.dimension_costs[gcWeightCost];
    }
    return type == gcWarning ? cfg.WarningCost() : 0;
}

std::uint32_t PropaneCost(const MDB_rte_cfg_type& cfg, const RestrictionDetails_t& details) {
    // The details are tested before they are looked into. A rule that neither demands empty tanks
    // nor sets conditions costs nothing.
    const bool costs = cfg.propane_flag && details.propane &&
                       (details.propane->kind == PropaneKind_t::OnlyEmptyTanks ||
                        details.propane->HasConditions());
    return costs ? static_cast<std::uint32_t>(cfg.propane_cost) : 0;
}

}  // namespace

std::uint32_t get_restriction_time_cost(const MDB_rte_cfg_type& cfg,
                                        const RTE_position_factor_type* factor,
                                        const scposn_type& destination,
                                        const Restriction_t& restriction,
                                        const RestrictionDetails_t& details,
                                        const MDB_rte_nod_wa_type& map,
                                        const RestrictionPassage_t& passage) {
    using namespace restr_type;
    const std::size_t subtype = restriction.restr_subtype;
    switch (restriction.restr_type) {
        case gcTollBooth:
            return BoothCost(cfg, map, restriction);
        case gcNotice:
            return subtype != 0 ? gcNoticeSeconds : 0;
        case gcWait:
            // Subtypes beyond the table take its last entry.
            return cfg.window_secs[std::min(subtype, cfg.window_secs.size() - 1)];
        case gcDirectionOfTravel:
            // Against the direction of travel an untimed rule is forbidden outright, while an
            // untimed banned move costs what the configuration says of closures.
            return restriction.IsTimed() ? cfg.TimedDirectionCost() : gcForbidden;
        case gcReservedUse:
            return ReservedUseCost(cfg, restriction, passage.adj);
        case gcBannedMove:
            return restriction.IsTimed() ? cfg.TimedRuleCost() : cfg.ClosureCost();
        case gcAccess:
            return IsTruckNearDestination(cfg, factor, destination, passage)
                       ? LocalAccessCost(cfg, restriction, passage.adj)
                       : AccessCost(cfg, restriction);
        case gcToll:
            return VignetteCost(cfg, restriction.VignetteId(), passage.adj);
        case gcTransportLimit:
            return TransportCost(cfg, restriction, details);
        case gcAvoidable:
            return cfg.avoid_restr20 ? gcForbidden : 0;
        case gcEnvironmentalZone:
            // The zone is reported and not priced; a caller that passes no pointer loses nothing
            // but the report.
            if (passage.zone != nullptr) {
                *passage.zone = ZoneOf(restriction);
            }
            return 0;
        case gcPropane:
            return PropaneCost(cfg, details);
        // A type without a case of its own is passed freely.
        default:
            return 0;
    }
}

std::uint32_t get_restriction_cost(const RTE_wa_type& search, const Restriction_t& restriction,
                                   const RestrictionDetails_t& details,
                                   const MDB_rte_nod_wa_type& map,
                                   const RestrictionPassage_t& passage) {
    return CostOfDelay(search,
                       get_restriction_time_cost(*search.cfg, &search.pos_factor, search.goal_pos,
                                                 restriction, details, map, passage));
}

std::uint32_t CostOfDelay(const RTE_wa_type& search, std::uint32_t seconds) {
    // Has to come before the multiplication, which would turn gcForbidden into an ordinary large
    // number.
    if (seconds == gcForbidden || search.cfg->cost_type == CostType_t::Time) {
        return seconds;
    }
    constexpr SpeedPair_t cCrawling{0, gcClassSpeedStep, true};
    // 64 bits wide, so that the product is limited and does not wrap. For example, 600 seconds at
    // a heur_speed of 20 become 12000.
    const std::uint64_t perSecond = search.cfg->cost_type == CostType_t::Fuel
                                        ? RTE_fuel_get_consumption_rate(search, cCrawling)
                                        : search.cfg->heur_speed;
    return LimitedCost(seconds * perSecond);
}

}  // namespace unt
