/*
 * Carries a search across the edge of a routing map by trying sources of a neighbouring map one
 * after another, until one answers something other than NotFound. The shared crossing keeps the
 * edge's position, the probe for bounds tests, the provider's candidates, and the goal that a
 * successful attempt fills. That goal is then turned into adjacencies that start in the new map.
 * The route search runs five steps and registers what it finds, while the transit search runs a
 * shorter sequence and hands the map back. The provider is asked once per crossing, and later
 * steps reuse its answer.
 */
#include "RTE/maps/transitions.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "RTE/graph/access.h"
#include "RTE/maps/edge_nodes.h"
#include "RTE/snapping/snapping.h"
#include "RTE/transit/tables/tables.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/start_info.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/walk.h"

// A step that looks for the new map answers Ok when it has found it, NotFound to let the next one
// try, and anything else to end the transition.
namespace unt {
namespace {

using Info_t = MDB_rte_map_nod_info_type;
using Map_t = MDB_rte_nod_wa_type;

constexpr std::int32_t gcMetresAhead = 10;
constexpr std::uint32_t gcMetresToOtherSeries = 100;
// On the lowest level, for each direction.
constexpr std::uint8_t gcMostChangesOfSeries = 3;

constexpr std::uint16_t gcMapJumpLineTypes[] = {1,  2,  3,  4,  5,  8,  9,  11,
                                                12, 13, 14, 15, 16, 17, 18, 19};

// Inclusive, so that only roads of the listed types are snapped to when a snap doesn't allow any
// road.
mpl::Filter_t MapJumpFilter() {
    mpl::Filter_t filter(mpl::Filter_t::Inclusive);
    for (const std::uint16_t type : gcMapJumpLineTypes) {
        filter.insert(type);
    }
    return filter;
}

// The maps that a provider opens. They are closed again, but for one that is kept.
class Candidates_t {
public:
    Candidates_t() = default;
    Candidates_t(const Candidates_t&) = delete;
    ~Candidates_t() {
        // The work areas lie in room that belongs to someone else, so only their contents are
        // closed here. The kept map is told apart by its address, not its id, and Keep() must
        // therefore get a pointer into this span.
        for (Map_t& map : mMaps) {
            if (&map != mKept && map.IsAutoClose()) {
                (void)MDB_close_rte_nod_work_area(map);
            }
        }
    }

    // Without a provider or room the span stays empty, and loops over Maps() do nothing. Ask at
    // most once per object: a second answer would replace the span, and the maps of the first
    // would no longer be closed.
    void Ask(MapProvider_t provider, void* user, const RTE_map_cache_type& cache,
             std::span<Map_t> room, const scposn_type& position, std::uint16_t family) {
        if (provider != nullptr && !room.empty()) {
            // The answer is cut to the room there is, because first() must not go beyond the span:
            // a count of 5 for a room of 3 gives 3 maps.
            const std::size_t count = provider(position, cache.mru_head, room, family, user);
            mMaps = room.first(std::min(count, room.size()));
        }
    }

    std::span<Map_t> Maps() const { return mMaps; }
    void Keep(const Map_t* map) { mKept = map; }

private:
    std::span<Map_t> mMaps;
    const Map_t* mKept = nullptr;
};

// Callers may pass a negative number or more than the buffer holds. With a buffer of 8, -2 gives
// no room and 12 gives 8.
std::span<Map_t> RoomFor(int most, const RTE_map_cache_type& cache) {
    return cache.map_buffer.first(
        std::clamp<std::ptrdiff_t>(most, 0, std::ssize(cache.map_buffer)));
}

// The steps that the route search and the transit search share.
struct Crossing_t {
    // The map that is left, whose work area may be taken away meanwhile.
    struct Origin_t {
        explicit Origin_t(const Map_t& map)
            : id(map.map_id), family(map.family_id), series(map.series_id) {}

        // Family and series must both match. It takes cache entries and open maps alike, so that
        // one rule serves both kinds of source.
        bool IsOfSeries(const auto& other) const {
            return other.family_id == family && other.series_id == series;
        }

        std::uint32_t id;
        std::uint16_t family, series;
    };

    RTE_map_cache_type& cache;
    MDB_rte_stats_type* stats;
    Origin_t origin;
    EdgeCrossing_t edge;

    // Must stay declared after `edge`, since members are initialised in order and this one is
    // copied from it.
    scposn_type probe = edge.position;  // what a map's bounds must hold
    Candidates_t candidates{};
    // Set only by an attempt that succeeds, whereas `goal` may hold leftovers of one that failed.
    // Read both only after Ok.
    Map_t* found = nullptr;
    MDB_rte_goal_type goal{};

    // Maps of other series overlap, and the one to take is that which the road leads into.
    void LookAhead(const RTE_position_factor_type& factor) {
        if (edge.heading) {
            probe = RTE_estimate_position(factor, edge.position, *edge.heading, gcMetresAhead);
        }
    }

    void AskProvider(MapProvider_t provider, void* user, std::span<Map_t> room) {
        candidates.Ask(provider, user, cache, room, probe, origin.family);
    }

    bool HoldsProbe(const auto& map) const { return MDB_pnt_in_bbx(map.bounds, probe); }

    // A map that can't be opened is passed over.
    Status_t TryCached(bool needsFiles, const auto& isWanted, const auto& tryMap) {
        Status_t status = Status_t::NotFound;
        for (Info_t* info = cache.mru_head; info != nullptr && status == Status_t::NotFound;
             info = info->next) {
            // All three tests need just the cache entry, so a map is opened only after it has
            // passed them. The map being left is skipped, or the road could lead back into it.
            if (info->map_id != origin.id && HoldsProbe(*info) && isWanted(*info)) {
                Map_t* const map = rte_open_cache_map(cache, *info, needsFiles, stats);
                // A null map leaves the status at NotFound, which keeps the loop going; any other
                // answer of `tryMap` ends it.
                status = map != nullptr ? tryMap(*map) : status;
            }
        }
        return status;
    }

    // Unlike TryCached(), this doesn't test the bounds. Where a map must hold the probe,
    // `isWanted` has to ask for it.
    Status_t TryCandidates(const auto& isWanted, const auto& tryMap) {
        for (Map_t& map : candidates.Maps()) {
            const bool isTried = map.map_id != origin.id && isWanted(map);
            if (const Status_t status = isTried ? tryMap(map) : Status_t::NotFound;
                status != Status_t::NotFound) {
                return status;
            }
        }
        return Status_t::NotFound;
    }

    // The returned function points back to this crossing and must not outlive it. It starts each
    // map with a fresh goal and fills `node_a` alone, so such a crossing yields its adjacency from
    // that side.
    auto ByEdgeNode() {
        return [this](Map_t& map) {
            mdb_initialize_goal_type(goal, map.map_id);
            UNT_TRY(RTE_find_edge_node(map, edge.position, goal.node_a, edge.search_level));
            found = &map;
            return Status_t::Ok;
        };
    }

    // On level 0 any road will do; above it, only roads of the map jump types. Nodes that can't be
    // travelled to are dropped in both cases.
    NodeSnap_t SnapWithin(std::uint32_t metres, bool forward) const {
        return {edge.position, forward, edge.heading, metres, edge.road_level == 0, true};
    }

    auto BySnapping(const MDB_rte_cfg_type* cfg, MDB_uline_type* line, MDB_work_area_type& wa,
                    bool forward) {
        // `wa` is captured by reference because it is a shared work area that each attempt may
        // reopen for its own map. The tile has to be open before the snap, which searches in `wa`
        // and not in the routing map.
        return [=, this, &wa](Map_t& map) {
            UNT_TRY(RTE_open_series_map(map, wa));
            UNT_TRY(rte_find_nrst_node(cfg, line, wa, SnapWithin(gcMetresToOtherSeries, forward),
                                       goal));
            found = &map;
            return Status_t::Ok;
        };
    }

    // An adjacency for each node of the goal that serves the level.
    Status_t convert_goal_to_adj(const Map_t& map, RTE_wa_type* search, std::int32_t cosLat,
                                 Adjacencies_t adjs, std::uint8_t& count) const {
        // Appends to `adjs` from `count` on, so the caller sets `count` to zero first. With a
        // search level of 2, a node of level 1 is skipped and one of level 3 is added.
        for (const bool isB : {false, true}) {
            MDB_rte_node_info_type node{.node_id = isB ? goal.node_b : goal.node_a};
            if (node.node_id == gcNone) {
                continue;
            }
            MDB_rte_node_block_type block;
            std::uint8_t level = 0;
            UNT_TRY(rte_get_node_info_ex(map, block, node, search));
            UNT_TRY(RTE_get_node_max_rte_lvl(map, search, block, node, level));
            if (level < edge.search_level) {
                continue;
            }
            // Checked before writing. An adjacency added for the first node stays counted when the
            // second finds no room.
            if (count == adjs.size()) {
                return Status_t::Full;
            }
            adjs[count++] = StepTo(node, level, isB, cosLat);
        }
        return Status_t::Ok;
    }

private:
    // The new map has no link from the crossing to the node, so the length is the estimated
    // distance between the two, and the node stands as its own first node.
    MDB_adj_node_info_type StepTo(const MDB_rte_node_info_type& node, std::uint32_t level, bool isB,
                                  std::int32_t cosLat) const {
        MDB_adj_node_info_type adj;
        adj.node = adj.first_node = node.node_id;
        adj.link_id = gcNone;
        adj.link_idx = gcNoLinkIndex;
        adj.length_m = MetresOf(MDB_estimate_distance_sc(edge.position, node.posn, cosLat));
        // The shifts bind tighter than the joins, so the same level lands in both fields. The
        // direction is set only towards node B, and only if the goal has a net offset.
        adj.flags = level << adj_flag::gcRecordLevelAt | level << adj_flag::gcLinkLevelAt |
                    (isB && goal.net_ofs != gcNone ? adj_flag::gcDirection : 0);
        adj.SetSpeedPair(isB ? goal.SpeedTowardsB() : goal.SpeedTowardsA());
        return adj;
    }
};

// The steps of a route search, in their order.
class Transition_t {
public:
    Transition_t(RTE_wa_type& search, RTE_srch_wa_type& direction, const Map_t& map,
                 const EdgeCrossing_t& edge)
        : mSearch(search),
          mDirection(direction),
          mCrossing{search.map_cache, search.stats, Crossing_t::Origin_t(map), edge} {}

    // Once a step answers anything but NotFound, the remaining ones are passed over. If the second
    // step finds a map, for instance, neither a change of series nor the fallback map is tried.
    Status_t Run(Adjacencies_t adjs, std::uint8_t& count, std::int16_t& newIndex) {
        Status_t status = Status_t::NotFound;
        for (const auto step :
             {&Transition_t::SameSeriesInCache, &Transition_t::SameSeriesFromProvider,
              &Transition_t::OtherSeriesInCache, &Transition_t::OtherSeriesFromProvider,
              &Transition_t::FallbackMap}) {
            status = status == Status_t::NotFound ? (this->*step)() : status;
        }
        UNT_TRY(status);
        newIndex = mIndex;
        // Fetched by index and not through `found`, which the fallback step never sets.
        const Map_t* const map = RTE_get_map(mSearch, mIndex);
        if (map == nullptr) {
            return Status_t::Failure;
        }
        UNT_TRY(
            mCrossing.convert_goal_to_adj(*map, &mSearch, mSearch.pos_factor.cos_lat, adjs, count));
        // A map was found, but none of its nodes serves the search level. `newIndex` names that
        // map even so.
        return count != 0 ? Status_t::Ok : Status_t::NotFound;
    }

private:
    // Compares addresses, so `mDirection` must be one of the search's own two directions and not a
    // copy.
    bool IsForward() const { return &mDirection == &mSearch.fwd; }

    // Keeps the cache steps off the fallback map, which has its own step with stricter conditions
    // at the end.
    bool IsFallback(const Info_t& map) const {
        return mSearch.fallback_map_wa != nullptr && mSearch.fallback_map_wa->map_id == map.map_id;
    }

    // The other direction begins in the fallback map, and would never be met in this one.
    bool HidesTarget(const Map_t& map) const {
        // The flag is taken from the opposite direction, the target from this one. `target_goal`
        // is read only when that flag is set.
        return (IsForward() ? mSearch.bwd : mSearch.fwd).origin_in_fallback_map &&
               MDB_pnt_in_bbx(map.bounds, mDirection.target_goal->posn);
    }

    // Above level 0 the number of changes is unlimited. On level 0, counts of 0, 1 and 2 still
    // allow one, and 3 refuses it.
    bool MayChangeSeries() const {
        return mSearch.series_wa != nullptr &&
               (mCrossing.edge.road_level != 0 ||
                mDirection.transition_count < gcMostChangesOfSeries);
    }

    // Adds 1 on level 0 and nothing above it. Called only after a snap has succeeded, so failed
    // attempts don't use up the allowance.
    void CountChangeOfSeries() { mDirection.transition_count += mCrossing.edge.road_level == 0; }

    // Dereferences `series_wa`, so MayChangeSeries() must have agreed first. The callers'
    // conditional expressions see to that, as they evaluate only the chosen branch.
    auto BySnapping() {
        return mCrossing.BySnapping(mSearch.cfg, mSearch.line_buffer, *mSearch.series_wa,
                                    IsForward());
    }

    Status_t TakeCached() {
        mIndex = RTE_get_map_cache_idx(mSearch.map_cache, mCrossing.found->map_id);
        return Status_t::Ok;
    }

    Status_t TakeCandidate() { return RTE_add_map(mSearch, *mCrossing.found, &mIndex, true); }

    Status_t SameSeriesInCache() {
        const auto isWanted = [&](const Info_t& map) {
            return mCrossing.origin.IsOfSeries(map) && !IsFallback(map);
        };
        UNT_TRY(mCrossing.TryCached(true, isWanted, mCrossing.ByEdgeNode()));
        return TakeCached();
    }

    Status_t SameSeriesFromProvider() {
        // Moves the probe for the steps that follow as well; the cache step before this one tested
        // the edge itself. Without a work area for other series there is no change of series to
        // prepare for.
        if (mSearch.series_wa != nullptr) {
            mCrossing.LookAhead(mSearch.pos_factor);
        }
        // The room is limited by the free indexes too, since a found map must still be registered.
        // With 20 indexes, 18 of them taken, and 8 slots, it is for 2 maps; in a full cache the
        // provider isn't asked.
        const int freeIndexes = mSearch.map_cache.max_maps - mSearch.map_cache.map_count;
        mCrossing.AskProvider(
            mSearch.map_open_cb, mSearch.map_caching,
            RoomFor(std::min<int>(freeIndexes, mSearch.cfg->map_slot_count), mSearch.map_cache));
        const auto isWanted = [&](const Map_t& map) {
            return mCrossing.origin.IsOfSeries(map) && !HidesTarget(map);
        };
        UNT_TRY(mCrossing.TryCandidates(isWanted, mCrossing.ByEdgeNode()));
        return TakeCandidate();
    }

    Status_t OtherSeriesInCache() {
        const auto isWanted = [&](const Info_t& map) {
            return !mCrossing.origin.IsOfSeries(map) && !IsFallback(map);
        };
        UNT_TRY(MayChangeSeries() ? mCrossing.TryCached(false, isWanted, BySnapping())
                                  : Status_t::NotFound);
        CountChangeOfSeries();
        return TakeCached();
    }

    // Goes through the maps that SameSeriesFromProvider() obtained, so it has to run after that
    // step. The probe is tested here because TryCandidates() doesn't do it.
    Status_t OtherSeriesFromProvider() {
        const auto isWanted = [&](const Map_t& map) {
            return !mCrossing.origin.IsOfSeries(map) && !HidesTarget(map) &&
                   mCrossing.HoldsProbe(map);
        };
        UNT_TRY(MayChangeSeries() ? mCrossing.TryCandidates(isWanted, BySnapping())
                                  : Status_t::NotFound);
        CountChangeOfSeries();
        return TakeCandidate();
    }

    Status_t FallbackMap() {
        const MDB_rte_cfg_type& cfg = *mSearch.cfg;
        // Only roads of at least the configured edge level may go over to the fallback map.
        if (mSearch.fallback_map_wa == nullptr || mSearch.fallback_map_closed ||
            mCrossing.edge.road_level < cfg.edge_level) {
            return Status_t::NotFound;
        }
        NodeSnap_t snap = mCrossing.SnapWithin(cfg.edge_radius, IsForward());
        // Overrules SnapWithin(), which would allow any road on level 0.
        snap.any_road = false;
        mIndex = mSearch.fallback_map_index;
        return rte_find_nrst_node(&cfg, mSearch.line_buffer, *mSearch.fallback_map_wa, snap,
                                  mCrossing.goal);
    }

    RTE_wa_type& mSearch;
    RTE_srch_wa_type& mDirection;
    Crossing_t mCrossing;
    std::int16_t mIndex = gcNoMapIndex;
};

// While indexes are free, their number is the limit. In a full cache the room is what the copy
// space holds, but only without a configuration: space for three maps and a buffer limit of 6 give
// 3, and with a configuration it is 0.
int MostCandidates(const MultimodalMaps_t& maps) {
    const RTE_map_cache_type& cache = maps.cache;
    const int freeIndexes = cache.max_maps - cache.map_count;
    const int whenFull = maps.cfg != nullptr ? 0 : cache.copy_space / sizeof(Map_t);
    return std::min<int>(cache.buffer_limit, freeIndexes > 0 ? freeIndexes : whenFull);
}

// Tries cached maps of the series, then the provider's, and then snaps into the provider's maps of
// other series. Cached maps of other series aren't tried. An answer other than NotFound skips what
// is left.
Status_t FindForTransit(const MultimodalMaps_t& maps, Crossing_t& crossing) {
    // A map of another series counts as the same one only if the network lookup succeeds and also
    // reports it as covered.
    const auto isOfSeries = [&](const auto& map) {
        bool isCovered = false;
        return crossing.origin.IsOfSeries(map) ||
               (maps.network != nullptr &&
                MDB_is_multi_rte_map(*maps.network, map.map_id, isCovered) == Status_t::Ok &&
                isCovered);
    };
    const auto isOther = [&](const Map_t& map) {
        return !crossing.origin.IsOfSeries(map) && crossing.HoldsProbe(map);
    };
    crossing.LookAhead(maps.factor);
    Status_t status = crossing.TryCached(true, isOfSeries, crossing.ByEdgeNode());
    if (status == Status_t::NotFound) {
        crossing.AskProvider(maps.provider, maps.provider_data,
                             RoomFor(MostCandidates(maps), maps.cache));
        status = crossing.TryCandidates(isOfSeries, crossing.ByEdgeNode());
    }
    if (status == Status_t::NotFound && maps.series_wa != nullptr) {
        status = crossing.TryCandidates(
            isOther, crossing.BySnapping(maps.cfg, maps.line, *maps.series_wa, true));
    }
    return status;
}

}  // namespace

Status_t RTE_open_series_map(const Map_t& map, MDB_work_area_type& wa) {
    // The handle is needed only for opening, so a map without one still works if `wa` already
    // holds it.
    if (!wa.IsOpen() || wa.map_id != map.map_id) {
        UNT_TRY(map.user_hndl != nullptr ? MDB_open(wa, map.map_name, "", *map.user_hndl)
                                         : Status_t::Failure);
    }
    // Set on reuse too, since the work area may have been left at another resolution.
    MDB_set_rsltn(wa, gcFullResolution, 0);
    return Status_t::Ok;
}

Status_t rte_find_nrst_node(const MDB_rte_cfg_type* cfg, MDB_uline_type* line,
                            MDB_work_area_type& wa, const NodeSnap_t& snap,
                            MDB_rte_goal_type& goal) {
    if (line == nullptr) {
        return Status_t::Failure;
    }
    // Heading 0 is a valid value, so `use_heading` and not the number tells whether there is one.
    const MDB_rte_start_info_type start{.posn = snap.position,
                                        .max_dist = snap.metres,
                                        .snap_flag = snap.forward,
                                        .heading = snap.heading.value_or(0),
                                        .use_heading = snap.heading.has_value(),
                                        .rte_cfg = cfg};
    mpl::Filter_t saved =
        std::exchange(wa.line_fltr, snap.any_road ? RoadFilter() : MapJumpFilter());
    MDB_nrst_linfo_type nearest;
    const Status_t status =
        MDB_get_nrst_nodes(wa, start, *line, shape_mode::gcAllPoints, nearest, goal);
    // Put back before the status is examined, because an early return would otherwise leave the
    // caller's work area with the filter of this snap.
    wa.line_fltr = std::move(saved);
    UNT_TRY(status);
    // If only the flag towards A is set, `node_b` becomes gcNone, and convert_goal_to_adj() then
    // makes no adjacency for it.
    if (snap.usable_only) {
        goal.node_a = (goal.goal_flags & goal_flag::gcTowardsA) != 0 ? goal.node_a : gcNone;
        goal.node_b = (goal.goal_flags & goal_flag::gcTowardsB) != 0 ? goal.node_b : gcNone;
    }
    return Status_t::Ok;
}

Status_t rte_get_multi_map_adjacency(RTE_wa_type& search, RTE_srch_wa_type& direction,
                                     const Map_t& map, const EdgeCrossing_t& crossing,
                                     Adjacencies_t adjs, std::uint8_t& count,
                                     std::int16_t& newIndex) {
    // Reset first, so that a transition that finds no map leaves no adjacencies and no index from
    // an earlier call.
    count = 0;
    newIndex = gcNoMapIndex;
    return Transition_t(search, direction, map, crossing).Run(adjs, count, newIndex);
}

void VisitEdgeNodes(RTE_wa_type& search, const Map_t& map, const scposn_type& position,
                    const std::function<void(const Map_t&, std::uint32_t)>& visit) {
    // Behind a search, there is none in its cache.
    std::vector<Map_t> room(search.map_open_cb != nullptr ? search.cfg->map_slot_count : 0);
    // Must be declared after `room`: it is then destroyed first, and its candidates are closed
    // while their work areas still exist.
    Crossing_t crossing{search.map_cache, search.stats, Crossing_t::Origin_t(map), {position}};
    const auto isWanted = [&](const auto& other) {
        const bool isBaseMap =
            search.fallback_map_wa != nullptr && search.fallback_map_wa->map_id == other.map_id;
        return crossing.origin.IsOfSeries(other) && !isBaseMap;
    };
    const auto visitNode = [&](Map_t& other) {
        // A map without an edge node at the position is passed over in silence, whatever the
        // reason.
        if (std::uint32_t node = gcNone;
            RTE_find_edge_node(other, position, node, 0) == Status_t::Ok) {
            visit(other, node);
        }
        return Status_t::NotFound;  // and so the next one is tried
    };
    (void)crossing.TryCached(true, isWanted, visitNode);
    crossing.AskProvider(search.map_open_cb, search.map_caching, room);
    (void)crossing.TryCandidates(isWanted, visitNode);
}

Status_t rte_get_edge_adjacency(const MultimodalMaps_t& maps, const Map_t& map,
                                const EdgeCrossing_t& edge, Adjacencies_t adjs, std::uint8_t& count,
                                Map_t*& newMap) {
    count = 0;
    newMap = nullptr;
    // The levels stay 0, so any road may be snapped to and no node is dropped for its level.
    Crossing_t crossing{
        maps.cache, nullptr, Crossing_t::Origin_t(map), {edge.position, edge.heading}};
    UNT_TRY(FindForTransit(maps, crossing));
    UNT_TRY(
        crossing.convert_goal_to_adj(*crossing.found, nullptr, maps.factor.cos_lat, adjs, count));
    // Comes last, so that on an earlier return every candidate is subject to closing and `newMap`
    // is still null. For a map from the cache, the pointer matches no candidate.
    crossing.candidates.Keep(newMap = crossing.found);
    return Status_t::Ok;
}

Status_t rte_get_matching_map(const MultimodalMaps_t& maps, std::uint32_t mapId,
                              const scposn_type& position, Map_t*& map) {
    map = rte_get_map_by_id(maps.cache, mapId, true, nullptr);
    if (map != nullptr) {
        return Status_t::Ok;
    }
    constexpr std::uint16_t cAnyFamily = 0;
    Candidates_t candidates;
    candidates.Ask(maps.provider, maps.provider_data, maps.cache,
                   RoomFor(MostCandidates(maps), maps.cache), position, cAnyFamily);
    // Points into the cache's buffer, so the map outlasts `candidates` once it is kept; the others
    // are released on return.
    const auto found = std::ranges::find(candidates.Maps(), mapId, &Map_t::map_id);
    if (found == candidates.Maps().end()) {
        return Status_t::NotFound;
    }
    candidates.Keep(map = &*found);
    return Status_t::Ok;
}

}  // namespace unt
