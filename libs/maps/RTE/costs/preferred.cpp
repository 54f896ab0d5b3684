/*
 * Takes something off the cost of a search step for links that were driven before. First a cache
 * is filled with such links, chosen by a filter that is narrowed to a place and a moment unless
 * all are to be cached, and sorted. Then each step is split into its parts, which are looked up
 * there and whose savings are summed. Both stages take the kind of link from `use_ssid`, so it
 * must not change between them.
 */
#include "RTE/costs/preferred.h"

#include <algorithm>
#include <variant>

#include "RTE/costs/units.h"
#include "RTE/graph/access.h"
#include "RTE/restrictions/node_site.h"

namespace unt {
namespace {

using Cache_t = MDB_preferred_link_cache_type;
using Filter_t = MDB_preferred_link_filter_type;
using SsidLinks_t = std::span<MDB_preferred_ssid_link_type>;
using NodeLinks_t = std::span<MDB_preferred_node_link_type>;

constexpr std::uint32_t gcLeastRadius = 20000 * gcSemicirclesPerMetre;

constexpr std::uint64_t gcOneRoutePercent = 75;
constexpr std::int64_t gcMostPercent = 20;
constexpr std::int64_t gcTripsPerRoute = 5;  // what one more route counts for

// Narrows the filter to the surroundings of the position, and to when the vehicle is there.
Status_t AimAt(const RTE_wa_type& wa, const scposn_type& position, Filter_t& filter) {
    const std::uint32_t trip =
        MDB_estimate_distance_sc(wa.start_pos, wa.goal_pos, wa.pos_factor.cos_lat);
    // A trip of 100 km reaches 50 km each way, and one under 40 km gets the least radius. The box
    // is set before the times are checked, since the caller marks it as covered even when this
    // fails.
    filter.box = MDB_calc_bbox_around_position(position, std::max(gcLeastRadius, trip / 2));

    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // `pref_time` decides for both values: once it is set, a missing `pref_date` is a failure,
    // even with a date of departure.
    const date_type* startDate = cfg.pref_time != nullptr ? cfg.pref_date : cfg.depart_date;
    const time_type* startTime = cfg.pref_time != nullptr ? cfg.pref_time : cfg.depart_time;
    if (startDate == nullptr || startTime == nullptr) {
        return Status_t::Failure;
    }
    date_type date = *startDate;
    time_type time = *startTime;
    const std::uint64_t seconds = EstimatedSeconds(wa, MetresBetween(wa, wa.start_pos, position));
    // Rounds to whole minutes: 89 seconds become 1, and 90 become 2. The weekday is read after the
    // shift, since a trip may run past midnight.
    mdb_offset_date_time(date, time, static_cast<std::uint32_t>((seconds + 30) / 60));
    filter.day_of_week = static_cast<std::uint8_t>(mdb_get_day_of_week(date));
    filter.start_tod = filter.end_tod = utl_cnvt_time_type(time);
    return Status_t::Ok;
}

void Sort(auto links, const auto& compare) {
    std::ranges::sort(links, [&](const auto& a, const auto& b) { return compare(a, b) < 0; });
}

Status_t Fill(MDB_pref_link_wa_type& links, const Filter_t& filter, Cache_t& cache) {
    if (links.use_ssid) {
        UNT_TRY(MDB_find_preferred_ssid_links(links.hndl, filter, cache, links));
        // Sorts the cache's own storage, as far as `cnt` goes. std::get throws if the cache holds
        // the other kind of span.
        Sort(std::get<SsidLinks_t>(cache.links).first(cache.cnt), mdb_compare_preferred_ssid_links);
    } else {
        UNT_TRY(MDB_find_preferred_node_links(links.hndl, filter, cache, links));
        Sort(std::get<NodeLinks_t>(cache.links).first(cache.cnt), mdb_compare_preferred_node_links);
    }
    return Status_t::Ok;
}

// 3 trips on 2 routes count as 3 + 5 = 8. With no route the sum can be negative, and the 0 keeps
// it from wrapping in the unsigned product in Add.
std::int64_t Habit(std::int64_t trips, std::int64_t routes) {
    return std::max<std::int64_t>(trips + gcTripsPerRoute * (routes - 1), 0);
}

// What the parts of one step save.
struct Saving_t {
    const MDB_pref_link_wa_type& links;
    std::uint64_t total = 0;
    bool isAnyKnown = false;

    bool FollowsOneRoute() const { return links.filter.route_id != nullptr; }

    // Of many routes a link saves 10 to 20 percent, by how it compares with the most used one.
    void Add(std::uint64_t share, const auto& link) {
        if (link.travel_cnt == 0) {
            return;
        }
        isAnyKnown = true;
        const std::int64_t own = Habit(link.travel_cnt, link.route_cnt);
        const std::int64_t most = Habit(links.stats.max_travel_cnt, links.stats.max_route_cnt);
        // With an own of 6 and a most of 10 the measure is 10, so a share of 1000 saves 1000 * 6 *
        // 20 / 10 = 12000 hundredths, which is 120. An own of 0 makes the measure 0, hence the 1
        // in the division below.
        const std::int64_t measure = most >= 4 * own ? 4 * own / 3 : std::min(most, 2 * own);
        const std::uint64_t hundredths =
            FollowsOneRoute() ? share * gcOneRoutePercent
                              : share * own * gcMostPercent / std::max<std::int64_t>(measure, 1);
        total += std::min((hundredths + 50) / 100, share);
    }
};

Status_t SaveByStableIds(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const Cache_t& cache,
                         const LinkStep_t& step, std::uint64_t cost, Saving_t& saving) {
    MDB_adjacency_ssids_type ids;
    // A backward step is driven against the way in which the search takes it, so the flag is
    // turned round.
    UNT_TRY(rte_get_ssids_for_adjacency(wa, map, step.node, step.adj,
                                        step.adj.Direction() == step.IsForward(), ids));
    for (std::size_t i = 0; i < ids.count; ++i) {
        MDB_preferred_ssid_link_type link{static_cast<std::uint32_t>(ids.ssids[i]),
                                          static_cast<std::uint32_t>(ids.ssids[i] >> 32)};
        if (MDB_get_preferred_ssid_link(cache, link) == Status_t::Ok) {
            // Shares are parts of 0xFFFF: 0x7FFF of a cost of 1000 is 499.
            saving.Add(cost * ids.shares[i] / 0xFFFF, link);
        }
    }
    return Status_t::Ok;
}

Status_t SaveByNodes(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const Cache_t& cache,
                     const LinkStep_t& step, std::uint64_t cost, Saving_t& saving) {
    MDB_adjacency_segs_type segments;
    UNT_TRY(rte_get_segs_for_adjacency(&wa, map, step.node, step.adj, segments));
    for (const auto& segment : std::span(segments.segs).first(segments.count)) {
        // The key names the nodes in driving order, so a backward step swaps them.
        MDB_preferred_node_link_type link{
            .map_id = segments.map_id,
            .node_id = step.IsForward() ? segment.to : segment.from,
            .from_node_id = step.IsForward() ? segment.from : segment.to,
            .link_id = segments.link_id};
        if (MDB_get_preferred_node_link(cache, link) == Status_t::Ok) {
            saving.Add(cost * segment.percent / 100, link);
        }
    }
    return Status_t::Ok;
}

}  // namespace

Status_t rte_update_preferred_link_cache(RTE_wa_type& wa, const scposn_type& position,
                                         Cache_t& cache) {
    MDB_pref_link_wa_type& links = *wa.pref_wa;
    Filter_t filter = links.filter;
    filter.origin = &position;
    Status_t status = links.all_cached ? Status_t::Ok : AimAt(wa, position, filter);
    cache.srch_box = filter.box;
    if (status == Status_t::Ok) {
        status = Fill(links, filter, cache);
    }
    if (status != Status_t::Ok) {  // so that it is not tried again at every step
        cache.cnt = 0;
        cache.cvrd_box = filter.box;
    }
    return status;
}

Status_t rte_apply_preferred_link_cost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                       const Cache_t& cache, const LinkStep_t& step,
                                       std::uint32_t& cost, bool& isPreferred) {
    isPreferred = false;
    if (cache.cnt == 0 || !step.adj.HasLink()) {
        return Status_t::Ok;
    }
    Saving_t saving{*wa.pref_wa};
    const auto save = wa.pref_wa->use_ssid ? SaveByStableIds : SaveByNodes;
    // Finding nothing is no failure. Other failures leave here, before the cost is touched.
    UNT_TRY(OkIfNotFound(save(wa, map, cache, step, cost, saving)));
    // Keeps the unsigned cost from wrapping if the parts together save more than it.
    cost -= std::min<std::uint64_t>(saving.total, cost);
    isPreferred = saving.isAnyKnown && saving.FollowsOneRoute();
    return Status_t::Ok;
}

}  // namespace unt
