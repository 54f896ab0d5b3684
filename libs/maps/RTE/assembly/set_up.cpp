/*
 * Checks an attempt, divides its one buffer among the tables of a search and gives both directions
 * their starting state. SetUp() carves the fixed tables first and leaves the rest to the lists, so
 * the steps that carve must come before the list memory is made. The configuration is taken over
 * before them because they read it, and the maps are registered last. Preferred links, partition
 * costs and radii may turn out to be unavailable, and the search then goes on without them.
 * EndSearch() closes these and hands the counters to the statistics, while the destructor also
 * releases maps and trail.
 */
#include "RTE/assembly/set_up.h"

#include <algorithm>
#include <numeric>

#include "RTE/costs/preferred.h"
#include "RTE/costs/units.h"
#include "RTE/lists/closed_list.h"
#include "RTE/maps/map_cache.h"
#include "RTE/partitions/via_costs.h"
#include "RTE/rules/speed_services.h"
#include "RTE/travel/speeds.h"
#include "RTE/tuning/heuristic_speed.h"
#include "UNT/core/math/geometry.h"

namespace unt {
namespace {

// Keeps the ranges that later steps rely on: at most 8 hash bits make at most 256 closed lists in
// a table. Vignettes may be missing only if their count is 0.
bool IsValid(const MDB_rte_cfg_type& cfg) {
    constexpr unsigned cTopLevel = 5, cMostHashBits = 8, cMostNodeBits = 31;
    return cfg.hierarchy_level <= cTopLevel && cfg.clist_hash_bits <= cMostHashBits &&
           cfg.node_id_bits != 0 && cfg.node_id_bits <= cMostNodeBits && cfg.map_cache_trim != 0 &&
           cfg.fuel_rates != nullptr && cfg.fuel_accels != nullptr &&
           (cfg.vignettes != nullptr || cfg.vignette_count == 0) &&
           !(cfg.popularity_on && cfg.popularity_activity == gcNoPopularityActivity);
}

// The order decides the answer. Missing pointers come first, since the later tests read through
// them; then an end without a node is NotFound, a buffer that is too small is Full, and a bad
// configuration is Failure.
Status_t Check(const RouteAttempt_t& attempt) {
    const auto isGiven = [](const RouteEnd_t& end) { return end.map && end.goal; };
    const auto hasNode = [](const RouteEnd_t& end) {
        return end.goal->node_a != gcNone || end.goal->node_b != gcNone;
    };
    if (attempt.cfg == nullptr || attempt.buffer.data() == nullptr || !isGiven(attempt.start) ||
        !isGiven(attempt.destination)) {
        return Status_t::Failure;
    }
    const MDB_rte_cfg_type& cfg = *attempt.cfg;
    // Detailed logging needs a trace to write to. Without it, not one of the log switches may be
    // on.
    if (cfg.log_detail ? attempt.trace == nullptr : std::ranges::count(cfg.log_switches, true)) {
        return Status_t::Failure;
    }
    if (!hasNode(attempt.start) || !hasNode(attempt.destination)) {
        return Status_t::NotFound;
    }
    if (attempt.buffer.size() < sizeof(RTE_wa_type)) {
        return Status_t::Full;
    }
    return IsValid(cfg) ? Status_t::Ok : Status_t::Failure;
}

std::uint32_t PaceOfHeuristic(unsigned metresPerSecond) {
    constexpr unsigned cPaceOfOneDmps = 10240;
    // Gives 1/1024 seconds a metre: for 30 m/s, 10240 / 30 = 341 and then 34. Both divisions round
    // down, which keeps the pace on the fast side. A speed of 0 gives 0 instead of a division by
    // zero.
    return metresPerSecond != 0 ? cPaceOfOneDmps / metresPerSecond / 10 : 0;
}

bool UsesStableIds(const RTE_wa_type& wa) {
    return wa.cfg->GoesByStableIds() && wa.g2s_params.provide != nullptr;
}

// Links around both ends that were driven at about the hours of this trip.
MDB_preferred_link_filter_type FilterForTrip(const RTE_wa_type& wa) {
    constexpr std::uint64_t cLeastMargin = 20000 * gcSemicirclesPerMetre;
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const std::uint32_t distance = MDB_flat_dist(wa.start_pos, wa.goal_pos);

    MDB_preferred_link_filter_type filter{.box = MDB_calc_rough_bbox(wa.start_pos, wa.goal_pos, 0)};
    // The margin is 3/16 of the distance but at least 20 km, which decides below about 107 km; a
    // trip of 200 km gets 37.5 km. The product is taken in 64 bits because 32 could overflow.
    MDB_expand_bbox(std::max(cLeastMargin, distance * std::uint64_t{3} / 16), filter.box);
    // Keeps a pointer, not a copy, so the start position must stay where it is as long as the
    // filter is used.
    filter.origin = &wa.start_pos;
    filter.min_travel_time = reinterpret_cast<const std::int32_t*>(cfg.pref_min_traveled);
    filter.min_travel_cnt = cfg.pref_min_count;

    // Up to the full minute: 61 s become 120.
    const auto roundedUp = [](std::int64_t seconds) { return (seconds + 59) / 60 * 60; };
    constexpr std::int64_t cDay = 24 * 60 * 60;
    const std::int64_t departure = utl_cnvt_time_type(*cfg.pref_time);
    filter.day_of_week = mdb_get_day_of_week(*cfg.pref_date);
    filter.start_tod = roundedUp(departure) % cDay;
    // Wraps at midnight: leaving at 23:30 for two hours gives an end of 01:30, which is before the
    // start. The day of the week remains that of the departure.
    filter.end_tod = roundedUp(departure + EstimatedSeconds(wa, MetresOf(distance))) % cDay;
    return filter;
}

// Strong avoidance of main roads goes before that of tolls: a trip that avoids both is treated as
// avoiding main roads. Pedestrians are put there whatever their levels say.
SwitchingStyle_t StyleOf(const MDB_rte_cfg_type& cfg) {
    const auto isAvoided = [](std::uint8_t level) { return level == avoidance::gcAvoidStrongly; };
    if (cfg.vehicle_type == vehicle::gcPedestrian ||
        isAvoided(cfg.road_class_levels[road_category::gcInterstate]) ||
        isAvoided(cfg.road_class_levels[road_category::gcMajorHighway]) ||
        isAvoided(cfg.link_type_levels[link_type::gcInterstate]) ||
        isAvoided(cfg.link_type_levels[link_type::gcStateHighway])) {
        return SwitchingStyle_t::AvoidsMainRoads;
    }
    return isAvoided(cfg.toll_level) || mdb_is_vignette_avoided(cfg) ? SwitchingStyle_t::AvoidsTolls
                                                                     : SwitchingStyle_t::Normal;
}

// The shift for trips that cost less than so many seconds, or metres.
struct TruckShift_t {
    std::uint32_t seconds, metres;
    std::uint8_t shift;
};
constexpr TruckShift_t MDB_prfrd_bit_shifts_distr[] = {
    {144, 3219, 0}, {576, 12875, 1}, {4608, 102999, 2}, {18432, 411993, 3}, {73728, 1647969, 4}};

// The rows must ascend, as the first one that is above the cost wins: 600 s is past 576 but below
// 4608, so the shift is 2. Fuel matches no row and gets the last shift, like trips beyond the
// table.
std::uint8_t TruckShiftFor(CostType_t type, std::uint32_t tripCost) {
    for (const TruckShift_t& row : MDB_prfrd_bit_shifts_distr) {
        if (type != CostType_t::Fuel &&
            tripCost < (type == CostType_t::Time ? row.seconds : row.metres)) {
            return row.shift;
        }
    }
    return std::rbegin(MDB_prfrd_bit_shifts_distr)->shift;
}

std::uint32_t TripMetres(const RTE_wa_type& wa) {
    if (const ShapedRoute_t* const shaped = wa.shaped) {
        // Adds the legs from first_stage up to, but not including, last_stage, in 64 bits before
        // the sum is limited. With two vias LayOutVias() sets last_stage to 3, which takes in the
        // third and last leg.
        const auto legs = shaped->leg_lengths.begin();
        return LimitedCost(std::accumulate(legs + shaped->first_stage, legs + shaped->last_stage,
                                           std::uint64_t{0}));
    }
    return MetresBetween(wa, wa.bwd.target_goal->posn, wa.fwd.target_goal->posn);
}

// Needs the targets and map indices of both directions and the trip's cost to be set already: a
// direction's origin is the opposite one's target, and best_remaining starts from the cost of the
// whole trip.
void init_search_work_area(RTE_wa_type& wa, RTE_srch_wa_type& search) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const RTE_srch_wa_type& other = wa.Opposite(search);
    const MDB_rte_goal_type& origin = *other.target_goal;

    std::ranges::fill(ListsOf(search), RTE_closed_list_trp{.owner = &wa});
    search.open_list = {};
    search.open_count = 0;
    search.prev_adjs = {};
    search.prev_dists = {};
    search.best_remaining = wa.goal_distance;
    search.max_route_level = 0;
    search.cost_ceiling = origin.access_ok ? 0 : gcForbidden;
    search.zone_barred = cfg.BarsNoThroughZones();
    search.expansions_while_pending = search.stall_count = search.pending_jump_count = 0;
    search.transition_count = 0;
    search.jumps_added = search.frontier_pruned = false;
    search.origin_in_fallback_map = other.target_map_index == wa.fallback_map_index;

    rte_routing_level_controller_construct(
        search.level_ctl, origin.posn, StyleOf(cfg),
        rte_region_to_rpo_region(rte_region_for_position(wa.bwd.target_goal->posn)),
        cfg.vehicle_type == vehicle::gcBicycle && !cfg.ped_flag, wa.level_ctl_arg);
}

void Add(CacheCounts_t& sum, const CacheCounts_t& more) {
    sum.hits += more.hits;
    sum.misses += more.misses;
}

}  // namespace

SearchSpace_t::~SearchSpace_t() {
    EndSearch();
    RTE_cleanup_work_area(wa.map_cache, nullptr);
    // The configuration is still null when Check() has refused the attempt, and UsesStableIds()
    // reads through it.
    if (wa.cfg != nullptr && UsesStableIds(wa)) {
        (void)wa.g2s_params.provide(wa.g2s_wa, G2sRequest_t::Close, wa.g2s_params.data);
    }
    if (wa.ptrail_wa != nullptr) {
        (void)RTE_ptrail_close_wa(mTrail);
    }
}

Status_t SearchSpace_t::SetUp() {
    UNT_TRY(Check(mAttempt));
    Carver_t carver(mAttempt.buffer);
    carver.Count(wa);
    TakeConfiguration();
    CarveTables(carver);
    ProvideForMaps(carver);
    // Asks for a shortage before services are opened; the carving above does not look at it step
    // by step.
    UNT_TRY(carver.Status());

    // A failure here does not end the set-up. The pointer may have been set before the table
    // failed to fill, so it is cleared to keep the search from using closed links.
    if (OpenPreferredLinks(carver) != Status_t::Ok) {
        (void)MDB_close_preferred_link_wa(mPreferredLinks);
        wa.pref_wa = nullptr;
    }
    OpenPartitionCosts(carver);
    UNT_TRY(OpenTrail(carver));
    UNT_TRY(OpenRadii(carver));
    LayOutVias(carver);
    UNT_TRY(carver.Status());

    const std::span<std::byte> rest = carver.Rest();
    mCarvedSize = rest.data() - mAttempt.buffer.data();
    UNT_TRY(rte_create_list_mem(wa.list_mem, rest.data(), rest.size()));
    // The copies of maps get the end of the same memory as their upper bound, while the lists are
    // given it from its beginning.
    wa.map_cache.copy_top = reinterpret_cast<MDB_rte_nod_wa_type*>(rest.data() + rest.size());
    return RegisterMaps();
}

void SearchSpace_t::EndSearch() {
    if (MDB_rte_stats_type* const stats = wa.stats) {
        const _RTE_list_mem_ws_type& mem = wa.list_mem;
        // Exchanging the counters for empty ones lets this run again, as it does from the
        // destructor, without adding them twice.
        Add(stats->block_cache, std::exchange(wa.link_cache.blocks.counts, {}));
        Add(stats->link_cache, std::exchange(wa.link_cache.links.counts, {}));
        Add(stats->node_cache, std::exchange(wa.link_cache.nodes.counts, {}));
        Add(stats->rlr_cache, std::exchange(mRadii.cache_counts, {}));
        stats->open_bytes = stats->peak_open_entries * mem.heap.block_size;
        stats->closed_bytes = stats->closed_nodes * mem.clist_entry_size;
        stats->carved_bytes = mCarvedSize;
        stats->map_count = wa.map_cache.map_count;
        stats->map_copy_count = wa.map_cache.copy_count;
        stats->solution_count = wa.solution_count;
    }
    // The view is dropped before the maps it looks at are cleared.
    wa.map_cache.map_buffer = {};
    mCandidateMaps.clear();
    // The pointers and the flag double as marks that something is open. Resetting them while
    // testing closes it once, even when this is called again.
    if (std::exchange(wa.pref_wa, nullptr) != nullptr) {
        (void)MDB_close_preferred_link_wa(mPreferredLinks);
    }
    if (std::exchange(wa.ppd_on, false)) {
        (void)MDB_close_ppd_wa(wa.ppd_wa);
    }
    if (std::exchange(wa.rlr_wa, nullptr) != nullptr) {
        (void)MDB_rlr_close_work_area(mRadii);
    }
}

void SearchSpace_t::TakeConfiguration() {
    MDB_rte_cfg_type& cfg = *mAttempt.cfg;
    wa.cfg = &cfg;
    wa.stats = mAttempt.stats;
    wa.trace = mAttempt.trace;
    // The size of the buffer reaches the level controllers of both directions through this value.
    wa.level_ctl_arg = mAttempt.buffer.size();
    wa.most_closings = mAttempt.most_closings;
    wa.start_pos = mAttempt.start.goal->posn;
    wa.goal_pos = mAttempt.destination.goal->posn;

    const RouteServices_t& services = mAttempt.services;
    wa.map_open_cb = services.map_open_cb;
    wa.map_caching = services.map_caching;
    wa.progress_cb = services.notify_cb;
    wa.progress_cb_ex = services.notify_cb_ex;
    wa.progress_user = services.notify_user;
    wa.cost_hooks = services.cost_hooks;
    wa.custom_h_cb = services.custom_h_cb;
    wa.custom_h_user = services.custom_h_user;
    wa.jcv_cb = services.jcv_cb;
    wa.money_ids = services.money_ids;
    wa.g2s_params = services.g2s_params;

    // Reads the configuration that was stored above, so it cannot come earlier.
    rte_fill_speed_tables(wa);
    wa.heur_time_factor = PaceOfHeuristic(cfg.heur_speed);
    wa.mean_class_level =
        std::accumulate(cfg.road_class_levels.begin(), cfg.road_class_levels.end(), 0) /
        road_category::gcCount;
    wa.straight_dist_left = StraightDistanceFrom(cfg, *mAttempt.start.goal);
    wa.elev_on = cfg.elevation_mode != 0;
    wa.ext_info_on = cfg.traffic_flag && cfg.cost_type == CostType_t::Time;
    // The correction is set up only if the switch is on, and a failure merely leaves it off.
    wa.speed_corr_on = cfg.drv_switch_b && MDB_init_speed_correction_wa() == Status_t::Ok;
}

void SearchSpace_t::CarveTables(Carver_t& carver) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // A power of two, so that count - 1 serves as a mask: 8 bits give 256 lists and the mask 255.
    const std::size_t listCount = std::size_t{1} << cfg.clist_hash_bits;
    const bool mayJump = mAttempt.base_map != nullptr;
    for (RTE_srch_wa_type* search : {&wa.fwd, &wa.bwd}) {
        search->clists = carver.Array<RTE_closed_list_trp>(listCount).data();
        search->prev_clists = carver.Array<RTE_closed_list_trp>(listCount).data();
        search->clist_hash_mask = listCount - 1;
        // Without a base map no room is spent on jumps, and their pointer is left as it was.
        if (mayJump) {
            search->pending_jumps = carver.Array<RTE_olist_entry_type*>(cfg.jump_capacity).data();
        }
    }
    carver.Give(wa.link_cache.blocks.records, cfg.drv_bits[0]);
    carver.Give(wa.link_cache.links.records, cfg.drv_bits[1]);
    carver.Give(wa.link_cache.nodes.records, cfg.drv_bits[2]);
}

void SearchSpace_t::ProvideForMaps(Carver_t& carver) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    RTE_map_cache_type& cache = wa.map_cache;
    carver.Give(cache.maps, cfg.map_cache_max);
    cache.max_maps = cfg.map_cache_max;
    // Limited to what 16 signed bits hold: a setting of 40000 would become 32767.
    cache.max_open = std::min<int>(cfg.map_cache_trim, std::numeric_limits<std::int16_t>::max());
    if (wa.map_open_cb != nullptr) {
        mCandidateMaps.resize(cfg.map_slot_count);
        cache.map_buffer = mCandidateMaps;
        // The candidates live in their own container, yet as many bytes are taken from the buffer,
        // so they count against its size.
        carver.Bytes(cache.map_buffer.size_bytes());
    }

    // Writes into the caller's configuration: points that were resolved for an earlier attempt
    // must not be taken for places in this one.
    for (MDB_rte_avoid_seg_type& segment : std::span(cfg.avoid_segs, cfg.avoid_seg_count)) {
        segment.point_a = segment.point_b = segment.cUnresolved;
    }
    const bool needsShapes = cfg.avoid_seg_count != 0 || cfg.avoid_area_count != 0 ||
                             cfg.forbid_area_count != 0 || wa.cost_hooks.dynamic_cost ||
                             wa.cost_hooks.dynamic_speed;
    const bool goesStraight = wa.straight_dist_left != 0;
    // One tile serves shapes, mixed series and the straight start, and is counted once even if
    // several need it. The pointers below may thus be equal, and none of the users can rely on
    // finding the tile as it was left.
    if (needsShapes || goesStraight || cfg.mixed_series) {
        carver.Count(mTile);
    }
    wa.shapes_wa = needsShapes ? &mTile : nullptr;
    wa.series_wa = cfg.mixed_series ? &mTile : nullptr;
    wa.straight_wa = goesStraight ? &mTile : nullptr;
    wa.straight_link_hdr = goesStraight ? carver.Count(mLink) : nullptr;
    wa.line_buffer = carver.Count(mLine);
}

// When all fit, both directions share one table. Otherwise each reads those around it as it goes.
Status_t SearchSpace_t::OpenPreferredLinks(Carver_t& carver) {
    constexpr std::size_t cShareOfMemory = 10;
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const bool byStableIds = UsesStableIds(wa);
    // Answers Ok with pref_wa unset when there is nothing to apply: links are off, the date or
    // time is missing, or stable ids are wanted without a provider.
    if (!cfg.pref_links_on || !cfg.pref_date || !cfg.pref_time ||
        cfg.GoesByStableIds() != byStableIds) {
        return Status_t::Ok;
    }
    MDB_pref_link_wa_type& links = mPreferredLinks;
    UNT_TRY(MDB_init_preferred_link_wa(links, Host(), mAttempt.services.pref_route_id,
                                       mAttempt.services.use_pref_route_id, byStableIds));
    links.filter = FilterForTrip(wa);
    UNT_TRY(MDB_count_preferred_links(links.hndl, links.filter, links.stats, links));
    UNT_TRY(links.stats.link_cnt != 0 ? Status_t::Ok : Status_t::NotFound);

    const auto carveTables = [&]<typename Link>(const Link&) {
        // The tables may take a tenth of what is left. With room for 1000 links, 800 are held in
        // one table of 800, while 1500 get two tables of 500. The invalid boxes mark both as not
        // yet covering an area.
        links.cache_len = carver.Rest().size() / cShareOfMemory / sizeof(Link);
        links.all_cached = links.stats.link_cnt <= links.cache_len;
        const std::size_t room = links.all_cached ? links.stats.link_cnt : links.cache_len / 2;
        links.first_cache = {MDB_invalid_bbox, MDB_invalid_bbox, 0, carver.Array<Link>(room)};
        links.second_cache = {MDB_invalid_bbox, MDB_invalid_bbox, 0,
                              carver.Array<Link>(links.all_cached ? 0 : room)};
    };
    // The arguments only choose the type of link, and with it how many fit.
    byStableIds ? carveTables(MDB_preferred_ssid_link_type{})
                : carveTables(MDB_preferred_node_link_type{});
    wa.pref_wa = carver.Count(links);
    return links.all_cached ? rte_update_preferred_link_cache(wa, wa.start_pos, links.first_cache)
                            : Status_t::Ok;
}

void SearchSpace_t::OpenPartitionCosts(Carver_t& carver) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // The conditions are tested from left to right, so nothing is opened for a short trip, and the
    // flag is true only if the opening succeeded. EndSearch() relies on that.
    wa.ppd_on = cfg.use_ppd &&
                MDB_estimate_distance(wa.start_pos, wa.goal_pos) >= cfg.ppd_min_distance &&
                MDB_ppd_open_work_area(Host(), Trip(), wa.ppd_wa) == Status_t::Ok;
    // With vias this cache gets no room; LayOutVias() provides a region cache instead.
    if (wa.ppd_on && mAttempt.vias.empty()) {
        carver.Give(wa.ppd_wa.cache.records, cfg.ppd_cache_size);
    }
}

Status_t SearchSpace_t::OpenTrail(Carver_t& carver) {
    if (wa.cfg->trail_id == 0) {
        return Status_t::Ok;
    }
    const std::span<std::byte> memory = carver.Bytes(wa.cfg->trail_memory);
    // The memory must be known to be there before the trail is opened in it.
    UNT_TRY(carver.Status());
    UNT_TRY(RTE_ptrail_open_wa(mTrail, memory, wa.cfg->trail_id, Host()));
    // Set only after the opening has succeeded, as the destructor closes the trail by this mark.
    wa.ptrail_wa = &mTrail;
    return Status_t::Ok;
}

Status_t SearchSpace_t::OpenRadii(Carver_t& carver) {
    // Vias ask for radii even if the setting is off.
    if (mAttempt.vias.empty() && !wa.cfg->use_rlr) {
        return Status_t::Ok;
    }
    if (const Status_t status = MDB_rlr_open_work_area(Host(), Trip(), mRadii);
        status != Status_t::Ok) {
        // Having no radii for this trip is no error: the vias keep the values they came with.
        // Other failures end the set-up.
        return status == Status_t::NotFound ? Status_t::Ok : status;
    }
    wa.rlr_wa = carver.Count(mRadii);
    carver.Give(mRadii.cache.records, wa.cfg->rlr_cache_size);

    const auto lookUp = [&](const Via_t& via, SearchDirection_t direction, LevelRadii_t& radii) {
        // A via that stands for a region is looked up by the box around its radius, a point by its
        // position alone.
        return via.IsRegion() ? MDB_rlr_get_radii_for_bbox(
                                    mRadii, MDB_calc_bbox_around_position(via.posn, via.radius),
                                    gcSearchVariant, direction, radii)
                              : MDB_rlr_get_radii_for_point(mRadii, via.posn, gcSearchVariant,
                                                            direction, radii);
    };
    for (Via_t& via : mAttempt.vias) {
        UNT_TRY(lookUp(via, SearchDirection_t::Forward, via.forward_radii));
        UNT_TRY(lookUp(via, SearchDirection_t::Backward, via.backward_radii));
    }
    return Status_t::Ok;
}

void SearchSpace_t::LayOutVias(Carver_t& carver) {
    const std::span<Via_t> vias = mAttempt.vias;
    if (vias.empty()) {
        return;
    }
    wa.shaped = carver.Count(mShaped);
    mShaped.vias = vias;
    // One more leg than vias, but a crossing for each via only.
    mShaped.last_stage = vias.size() + 1;
    mShaped.map_wa = carver.Count(mViaTile);
    carver.Give(mShaped.leg_lengths, vias.size() + 1);
    carver.Give(mShaped.leg_costs, vias.size() + 1);
    carver.Give(mShaped.crossing_costs, vias.size());
    // Depends on whether partition costs are on, so OpenPartitionCosts() has to run first.
    carver.Give(mShaped.region_cache.records, wa.ppd_on ? wa.cfg->ppd_region_cache_size : 0);

    for (std::size_t leg = 0; leg < mShaped.leg_lengths.size(); ++leg) {
        // With one via, leg 0 leads from the start to it and leg 1 from there to the goal.
        const scposn_type& from = leg > 0 ? vias[leg - 1].posn : wa.start_pos;
        const scposn_type& to = leg < vias.size() ? vias[leg].posn : wa.goal_pos;
        mShaped.leg_lengths[leg] = MetresOf(MDB_flat_dist(from, to));
    }
}

Status_t SearchSpace_t::RegisterMaps() {
    std::int16_t startMap = gcNoMapIndex, destinationMap = gcNoMapIndex;
    UNT_TRY(RTE_add_map(wa, *mAttempt.start.map, &startMap, false));
    UNT_TRY(RTE_add_map(wa, *mAttempt.destination.map, &destinationMap, false));
    // The base map is a fallback only if it is there and open. Its index must be known before the
    // directions are initialised, since they note whether their origin lies in it.
    if (MDB_work_area_type* const base = mAttempt.base_map; base != nullptr && base->IsOpen()) {
        UNT_TRY(MDB_open_rte_nod_work_area(*base, mFallbackMap));
        UNT_TRY(RTE_add_map(wa, mFallbackMap, &wa.fallback_map_index, false));
        wa.fallback_map_wa = base;
    }
    init_search_work_areas(wa, *mAttempt.start.goal, startMap, *mAttempt.destination.goal,
                           destinationMap);
    return Status_t::Ok;
}

Trip_t SearchSpace_t::Trip() const {
    return {wa.start_pos, wa.goal_pos, mAttempt.vias, mAttempt.start.map->family_id};
}

std::byte* RoutePlaceIn(std::span<std::byte> buffer) {
    return AlignedPart(buffer).data();
}

void init_search_work_areas(RTE_wa_type& wa, MDB_rte_goal_type& start, std::int16_t startMap,
                            MDB_rte_goal_type& destination, std::int16_t destinationMap) {
    constexpr std::uint32_t cLongRoute = 250000;
    // Links that were driven before cost less, which the estimate must allow for.
    constexpr unsigned cFasterWithPreferredLinks = 10;
    const MDB_rte_cfg_type& cfg = *wa.cfg;

    wa.fwd.target_goal = &destination;
    wa.fwd.target_map_index = destinationMap;
    wa.bwd.target_goal = &start;
    wa.bwd.target_map_index = startMap;
    // std::midpoint cannot overflow, which a plain sum of the two latitudes might.
    wa.pos_factor = PositionFactorAt(std::midpoint(start.posn.lat, destination.posn.lat));
    if (cfg.heur_speed != 0 && wa.pref_wa != nullptr) {
        // From 30 to 40 m/s the pace drops from 34 to 25. It has to be set before the trip's
        // length is turned into a cost below.
        wa.heur_time_factor = PaceOfHeuristic(cfg.heur_speed + cFasterWithPreferredLinks);
    }

    const std::uint32_t metres = TripMetres(wa);
    wa.long_route = metres > cLongRoute;
    wa.goal_distance = rte_distance_to_time_or_fuel_cost_using_heuristic(wa, metres);
    wa.truck_shift = TruckShiftFor(cfg.cost_type, wa.goal_distance);
    init_search_work_area(wa, wa.fwd);
    init_search_work_area(wa, wa.bwd);

    if (wa.ppd_on) {
        wa.ppd_wa.start_partition = MDB_ppd_find_partition(wa.ppd_wa, start.posn);
        wa.ppd_wa.goal_partition = MDB_ppd_find_partition(wa.ppd_wa, destination.posn);
    }
    // Looks up the partitions of both ends first. If the costs for the vias cannot be worked out,
    // partition costs are closed at once, and the cleared flag keeps EndSearch() from closing them
    // again.
    if (wa.ppd_on && wa.shaped != nullptr &&
        RTE_precalc_ppd_costs_for_shaped_routing(wa) != Status_t::Ok) {
        wa.ppd_on = false;
        (void)MDB_close_ppd_wa(wa.ppd_wa);
    }
}

std::uint32_t StraightDistanceFrom(const MDB_rte_cfg_type& cfg, const MDB_rte_goal_type& start) {
    // When both ways or neither may be used, there is no single way out to go straight along, so
    // nothing is required.
    if (start.MayUse(true) == start.MayUse(false)) {
        return 0;
    }
    const std::uint32_t toNode = start.DistanceTo(start.MayUse(true)) / gcSemicirclesPerMetre;
    // What remains beyond the first node: of 300 m, 120 to the node leave 180. Taking the minimum
    // first keeps the unsigned difference from wrapping when the node is further away, and gives
    // 0.
    return cfg.straight_distance - std::min(toNode, cfg.straight_distance);
}

}  // namespace unt
