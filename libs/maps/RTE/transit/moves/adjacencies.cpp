/*
 * Gathers the moves that public transport offers from a node or a stop into room that the caller
 * provides. A collector runs up to four readers one after another, drops what the filter excludes,
 * sets each move's time and hands it to the store, which thins itself out when it is full. The
 * order of the readers matters, because an error or a full store ends the run and the later ones
 * add nothing. The nearest stop and the pedestrian adjacencies are found separately, without the
 * collector.
 */
#include "RTE/transit/moves/adjacencies.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <tuple>
#include <utility>

#include "RTE/transit/moves/ride_times.h"
#include "RTE/transit/moves/segments.h"
#include "RTE/transit/moves/street_accesses.h"
#include "UNT/road/estimates.h"
#include "UNT/road/graph/node_extras.h"

namespace unt {
namespace {

using Adjacency_t = _RTE_multimodal_adj_type;
using Costs_t = _RTE_multi_adj_cost_type;
using Filter_t = _RTE_multi_adj_filter;
using Places_t = _RTE_multi_adj_wa_type;

// The time is left out, so that a slow and a quick ride on the same line to the same place count
// as one.
auto IdentityOf(const Adjacency_t& adj) {
    return std::tuple(adj.target, adj.link, adj.mode);
}

// The quickest of those that lead to the same place in the same way comes first.
bool cmp_RTE_multimodal_adj(const Adjacency_t& a, const Adjacency_t& b) {
    const auto key = [](const Adjacency_t& adj) {
        // The identity must lead the key, since unique() only drops neighbours. The sum is formed
        // in 64 bits so that a huge time plus a wait does not wrap.
        return std::tuple_cat(IdentityOf(adj), std::tuple(std::uint64_t{adj.time} + adj.wait));
    };
    return key(a) < key(b);
}

// Moves in the caller's room, of which only the best is kept once that is full.
class Found_t {
public:
    // The count is handed out in 8 bits, so more than 255 places would not be countable.
    explicit Found_t(std::span<Adjacency_t> room)
        : mRoom(room.first(
              std::min<std::size_t>(room.size(), std::numeric_limits<std::uint8_t>::max()))) {}

    // In a room of 3 with A in 7 minutes, A in 5 and B in 4, the slower A goes and the new move
    // takes its place. If all three differ in identity the answer is Full. As long as there is
    // room, duplicates stay.
    Status_t Add(const Adjacency_t& adj) {
        if (mCount == mRoom.size()) {
            KeepTheBest();
        }
        if (mCount == mRoom.size()) {
            return Status_t::Full;
        }
        mRoom[mCount++] = adj;
        return Status_t::Ok;
    }

    std::uint8_t Count() const { return static_cast<std::uint8_t>(mCount); }

private:
    void KeepTheBest() {
        // Sorts the whole room, so it may only be called when every place is taken.
        std::ranges::sort(mRoom, cmp_RTE_multimodal_adj);
        mCount -= std::ranges::unique(mRoom, {}, IdentityOf).size();
    }

    std::span<Adjacency_t> mRoom;
    std::size_t mCount = 0;
};

class Collector_t {
public:
    Collector_t(const Places_t& wa, const Filter_t* filter, const Costs_t* costs, Found_t& found)
        : mWa(wa), mFilter(filter), mCosts(costs), mFound(found) {
        // Ride times need both a filter and the tables. Without them Take() uses the duration that
        // the reader gave.
        if (filter != nullptr && wa.multi_wa != nullptr) {
            mRideTimes.emplace(*wa.multi_wa, *filter, costs);
        }
    }

    Status_t Run(std::uint32_t node) {
        const bool arriveBy = mFilter != nullptr && mFilter->arrive_by;
        SegmentWalk_t segments{mWa, node, arriveBy};
        NodeAccessWalk_t nodeAccesses{mWa, node};
        EntranceWalk_t entrances{mWa};
        bool isAtStop = false;
        UNT_TRY(TakeAll(&Filter_t::read_segments, [&](TransitMove_t& move) {
            return get_next_adjacency_segment(segments, move);
        }));
        UNT_TRY(TakeAll(&Filter_t::read_node_accesses, [&](TransitMove_t& move) {
            return get_next_node_access(nodeAccesses, move);
        }));
        UNT_TRY(TakeAll(&Filter_t::read_entrances, [&](TransitMove_t& move) {
            return get_next_adjacency_entrance(entrances, move);
        }));
        return TakeAll(&Filter_t::read_access_stop, [&](TransitMove_t& move) {
            // There is at most one access, so the second call answers NotFound to end the loop in
            // TakeAll().
            return std::exchange(isAtStop, true) ? Status_t::NotFound
                                                 : get_adjacency_access(mWa, node, move);
        });
    }

private:
    // Takes moves until `next` answers NotFound. When Take() does, the file lacks a ride's line.
    // Then no other reader runs.
    Status_t TakeAll(bool Filter_t::*reader, const auto& next) {
        if (mFilter != nullptr && !(mFilter->*reader)) {
            return Status_t::Ok;
        }
        for (TransitMove_t move;;) {
            const Status_t status = next(move);
            if (status != Status_t::Ok) {
                return status == Status_t::NotFound ? Status_t::Ok : status;
            }
            if (IsWanted(move.adj)) {
                UNT_TRY(Take(move));
            }
        }
    }

    bool IsWanted(const Adjacency_t& adj) const {
        constexpr unsigned cModesInMask = 16;
        return mFilter == nullptr ||
               (adj.mode < cModesInMask && Bit(mFilter->mode_mask, adj.mode) &&
                adj.link == mFilter->strand_filter.value_or(adj.link) &&
                adj.target == mFilter->target_filter.value_or(adj.target));
    }

    Status_t Take(TransitMove_t& move) {
        move.adj.day = mFilter != nullptr ? mFilter->day_of_week : 0;
        if (move.is_walk) {
            // Of 120 metres with 20 of access, 100 remain for the link. The access must be part of
            // the total, or the difference wraps.
            move.adj.walk_access = move.access_metres;
            move.adj.walk_link = move.metres - move.access_metres;
        }
        if (!mRideTimes || move.adj.kind != TransitPlace_t::Stop) {
            move.adj.time = move.is_walk ? WalkingTime(move, mCosts) : move.seconds;
            return mFound.Add(move.adj);
        }
        // A ride with a timetable that has no suitable departure is left out without an error.
        if (mRideTimes->IsScheduled(move)) {
            bool runs = false;
            UNT_TRY(mRideTimes->SetDeparture(move, runs));
            return runs ? mFound.Add(move.adj) : Status_t::Ok;
        }
        // The move is added before the status is returned, so it is kept even when its time could
        // not be set fully.
        const Status_t status = mRideTimes->SetTime(move);
        UNT_TRY(mFound.Add(move.adj));
        return status;
    }

    const Places_t& mWa;
    const Filter_t* mFilter;
    const Costs_t* mCosts;
    Found_t& mFound;
    std::optional<RideTimes_t> mRideTimes;
};

}  // namespace

Status_t RTE_get_multimodal_adjs(const Places_t& wa, std::uint32_t node, const Filter_t* filter,
                                 const Costs_t* costs, std::span<Adjacency_t> adjs,
                                 std::uint8_t& count) {
    count = 0;
    if (adjs.empty()) {
        return Status_t::Full;
    }
    Found_t found(adjs);
    const Status_t status = Collector_t(wa, filter, costs, found).Run(node);
    // Set before the status is examined, so that the caller also learns what was found before an
    // error.
    count = found.Count();
    // NotFound from the run is no error by itself: with moves in the room the answer is Ok.
    if (status != Status_t::Ok && status != Status_t::NotFound) {
        return status;
    }
    return count != 0 ? Status_t::Ok : Status_t::NotFound;
}

Status_t RTE_get_nearest_stop(const Places_t& wa, const scposn_type& position, Adjacency_t& stop,
                              std::uint32_t& distance) {
    EntranceWalk_t entrances{wa};
    Status_t status = Status_t::Ok;
    distance = gcNone;
    for (TransitMove_t entrance;
         (status = get_next_adjacency_entrance(entrances, entrance)) == Status_t::Ok;) {
        TransitMove_t move;
        // The entrance only leads to the stop. The distance is measured to the position that the
        // stop's access gives, and an entrance without one is passed over.
        const Status_t found = get_adjacency_access(wa, entrance.adj.target, move);
        if (found == Status_t::NotFound) {
            continue;
        }
        UNT_TRY(found);
        const std::uint32_t metres = MDB_estimate_distance(position, move.adj.position);
        // On equal distances the first stop stays. Since `distance` starts as gcNone, the same
        // value tells at the end that there was none.
        if (metres < distance) {
            distance = metres;
            stop = move.adj;
        }
    }
    if (status != Status_t::NotFound) {
        return status;
    }
    return distance != gcNone ? Status_t::Ok : Status_t::NotFound;
}

Status_t rte_get_pedestrian_adjs(const MDB_rte_nod_wa_type& map, const MDB_rte_node_info_type& node,
                                 const MDB_rte_node_block_type& block,
                                 MDB_rte_adj_link_cache_type* cache, Adjacencies_t adjs,
                                 std::uint8_t& count, FilePos_t& accessPos) {
    const Status_t status =
        MDB_rte_get_node_adj_list(map, cache, nullptr, node, block, adjs, count, &accessPos);
    // Full is not passed on: the position behind the adjacencies is then found by a separate pass,
    // as the references and what follows are read from there.
    UNT_TRY(status == Status_t::Full ? mdb_move_past_adjacencies(map, block, node, accessPos)
                                     : status);
    return MovePastReferences(map, block, node, accessPos);
}

bool rte_is_access_available(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                             const MDB_rte_node_info_type& node, const FilePos_t* accessPos) {
    NodeEntrances_t entrances;
    // A failed read counts as no access, since the answer has no room for an error.
    return FindNodeEntrances(map, block, node, accessPos, entrances) == Status_t::Ok &&
           entrances.count != 0;
}

}  // namespace unt
