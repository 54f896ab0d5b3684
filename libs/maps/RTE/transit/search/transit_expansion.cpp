/*
 * Extends the search from one place by the moves of public transport: entering, riding, changing
 * and leaving. The moves are read into ws.transit_adjs, where rides from neighbouring timetable
 * days are put together, and then each is tested, priced and offered to the open list as a new
 * entry. The kind of place decides which moves are read, and the path back through the parents
 * decides which of them make sense. As the array of moves belongs to the workspace, one expansion
 * must end before another begins.
 */
#include <algorithm>

#include "RTE/costs/places.h"
#include "RTE/maps/map_cache.h"
#include "RTE/transit/moment.h"
#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/search/expansion.h"
#include "RTE/transit/search/lists.h"
#include "RTE/transit/search/new_entry.h"
#include "RTE/transit/search/workspace.h"
#include "UNT/core/ok_if.h"

namespace unt {
namespace {

using Adjacency_t = _RTE_multimodal_adj_type;
using Config_t = _MDB_rte_multi_config_type;
using Entry_t = _rte_multi_entry_type;
using Workspace_t = _rte_multimodal_ws_type;

constexpr std::uint32_t gcSecondsPerDay = gcMinutesPerDay * 60;

// The least that a feature of the access costs, or gcForbidden when none may be used.
std::uint32_t PenaltyOf(const Config_t& cfg, const Adjacency_t& adj) {
    // Without a sub kind the features do not matter, and the access is free even if its feature is
    // forbidden.
    if (adj.SubKind() == 0) {
        return 0;
    }
    // Starting from gcForbidden keeps an access barred when it has a sub kind but none of these
    // features. With penalties of 20 and 15 the result is 15.
    std::uint32_t least = gcForbidden;
    const auto consider = [&](bool has, std::uint32_t penalty) {
        least = has ? std::min(least, penalty) : least;
    };
    const bool hasFeature1 = adj.Has(transit_flag::gcFeature1);
    consider(hasFeature1 && adj.SubKind() == 1, cfg.feature_penalty_1a);
    consider(hasFeature1 && adj.SubKind() == 2, cfg.feature_penalty_1b);
    consider(adj.Has(transit_flag::gcFeature2), cfg.feature_penalty_2);
    consider(adj.Has(transit_flag::gcFeature3), cfg.feature_penalty_3);
    return least;
}

// One does not enter a station only to leave it by the same access.
bool AreOfOneKind(TransitPlace_t a, TransitPlace_t b) {
    const auto isAccess = [](TransitPlace_t kind) {
        return kind == TransitPlace_t::WayIn || kind == TransitPlace_t::WayOut;
    };
    return a == b || (isAccess(a) && isAccess(b));
}

// Serves a single entry: the counters and the facts about the path are gathered once and hold for
// all of its moves.
class TransitExpansion_t {
public:
    TransitExpansion_t(Workspace_t& ws, Entry_t& entry, const _RTE_multi_adj_wa_type& places)
        : mWs(ws),
          mCfg(*ws.config),
          mEntry(entry),
          mPlaces(places),
          mCosts(CostsOfChanging(*ws.config, entry.via_key)) {
        // Only the copy is changed, so the caller's places stay as they are.
        mPlaces.multi_wa = &ws.multi_wa;
        mPlaces.pos_factor = &ws.pos_factor;
    }

    Status_t Run() {
        // Follow() relies on the last stop and on whether one has ridden, so the path is examined
        // first.
        LookBack();
        UNT_TRY(ReadMoves());
        for (Adjacency_t& adj : Moves()) {
            UNT_TRY(Follow(adj));
        }
        return Status_t::Ok;
    }

private:
    std::span<Adjacency_t> Moves() { return std::span(mWs.transit_adjs).first(mCount); }

    void LookBack() {
        // Goes back as far as the path ran inside public transport and ends with the first entry
        // that was not reached that way. The last stop is the entry itself when that is one.
        for (const Entry_t* entry = &mEntry; entry != nullptr; entry = entry->parent) {
            if (mLastStop == nullptr && entry->Kind() == TransitPlace_t::Stop) {
                mLastStop = entry;
            }
            mHasRidden |= entry->mode_index != gcWalkingMode;
            if (!entry->via_transit) {
                return;
            }
        }
    }

    // The rides of a night stand in the timetable of the day before, which goes on after midnight
    // up to some hour, and in that of the new day.
    Status_t ReadMoves() {
        const std::uint32_t minutes = MinutesFor(mEntry.elapsed);
        // Only rides depend on the clock. For other places, and without schedules, one read of the
        // start day is enough.
        if (mEntry.Kind() != TransitPlace_t::Stop || !mWs.multi_wa.HasSchedules()) {
            return Read(mWs.start_day, 0);
        }
        return mWs.arrive_by ? ReadArrivals(minutes) : ReadDepartures(minutes);
    }

    // At 0:11 the start day is read at minute 11, and the day before at 11 + 1440 = 1451. There a
    // train of 24:30, minute 1470, is still to come.
    Status_t ReadDepartures(std::uint32_t minutes) {
        const std::uint32_t minute = mWs.start_minute + minutes;
        UNT_TRY(Read(mWs.start_day, minute));
        if (minute < gcMinutesPerDay) {
            // The count marks where the moves of the day before begin, so that only those are
            // filtered.
            const std::size_t count = mCount;
            UNT_TRY(Read(DayOfWeekAfter(mWs.start_day, -1), minute + gcMinutesPerDay));
            KeepNightRides(count);
        }
        return minute >= gcMinutesPerDay || mEntry.near_day_boundary ? ReadNextDay(minute)
                                                                     : Status_t::Ok;
    }

    // At 23:50, minute 1430, midnight is 10 minutes away, so the next day is read from minute 0
    // and its rides wait 600 s more. At 0:04, minute 1444, nothing is left until midnight, and it
    // is read from minute 4. Taking the smaller value keeps the subtraction from wrapping.
    Status_t ReadNextDay(std::uint32_t minute) {
        const std::size_t count = mCount;
        const std::uint32_t untilMidnight = gcMinutesPerDay - std::min(minute, gcMinutesPerDay);
        UNT_TRY(Read(DayOfWeekAfter(mWs.start_day, 1), minute + untilMidnight - gcMinutesPerDay));
        const std::span<Adjacency_t> nextDay = Moves().subspan(count);
        for (Adjacency_t& adj : nextDay) {
            // Only moves to a stop get the extra wait, since one need not wait for midnight to
            // walk out.
            adj.wait += adj.kind == TransitPlace_t::Stop ? untilMidnight * 60 : 0;
        }
        CarryOver(Moves().first(count), nextDay);
        return Status_t::Ok;
    }

    // The clock runs backwards from the arrival. For 2:00 and 4 minutes already used, the start
    // day is read at minute 116 and the day before at 1556.
    Status_t ReadArrivals(std::uint32_t minutes) {
        const bool isOnStartDay = minutes <= mWs.start_minute;
        if (isOnStartDay) {
            UNT_TRY(Read(mWs.start_day, mWs.start_minute - minutes));
        }
        const std::size_t count = mCount;
        UNT_TRY(
            Read(DayOfWeekAfter(mWs.start_day, -1), mWs.start_minute + gcMinutesPerDay - minutes));
        // Near the day boundary the ordinary rides of the evening before are wanted as well, and
        // not just those after midnight.
        if (isOnStartDay && !mEntry.near_day_boundary) {
            KeepNightRides(count);
        }
        // Here the moves of the later day were read first, so the two parts are passed the other
        // way round than for departures.
        CarryOver(Moves().subspan(count), Moves().first(count));
        return Status_t::Ok;
    }

    // Of the moves that follow the first ones, and come from the timetable of the day before.
    void KeepNightRides(std::size_t first) {
        // Departures count in seconds from the midnight at which their timetable begins: 24:30 is
        // 88200 and stays, 23:50 is 85800 and goes. Moves without a departure go too, because the
        // read of the start day has given them already.
        const auto isOther = [](const Adjacency_t& adj) {
            return adj.departure < gcSecondsPerDay || adj.departure == gcNone;
        };
        // The moves that stay are shifted to the front in their order, and lowering the count cuts
        // off the rest.
        mCount -= std::ranges::remove_if(Moves().subspan(first), isOther).size();
    }

    // Appends the moves that are possible at that minute. A place with too many has those for which
    // there is room.
    Status_t Read(std::uint8_t day, std::uint32_t minute) {
        // Each kind of place has one sort of move: from the road to entrances, from a way in to
        // stops, from a stop along segments, and from a way out to road nodes.
        const TransitPlace_t kind = mEntry.Kind();
        const _RTE_multi_adj_filter filter{.mode_mask = mWs.mode_mask,
                                           .time_of_day = static_cast<std::uint16_t>(minute),
                                           .day_of_week = day,
                                           .read_node_accesses = kind == TransitPlace_t::WayOut,
                                           .read_entrances = kind == TransitPlace_t::Road,
                                           .read_segments = kind == TransitPlace_t::Stop,
                                           .read_access_stop = kind == TransitPlace_t::WayIn,
                                           .use_schedules = mWs.multi_wa.HasSchedules(),
                                           .arrive_by = mWs.arrive_by};
        std::uint8_t count = 0;
        const Status_t status =
            RTE_get_multimodal_adjs(mPlaces, mWs.PlaceOf(mEntry), &filter, &mCosts,
                                    std::span(mWs.transit_adjs).subspan(mCount), count);
        mCount += count;
        // A place without moves is no error.
        return OkIfSomeOrNone(status);
    }

    // The last ride of a day is followed by one soon after midnight, if there is such.
    static void CarryOver(std::span<Adjacency_t> day, std::span<const Adjacency_t> nextDay) {
        constexpr std::uint32_t cSoon = 3600;
        for (Adjacency_t& adj : day) {
            const auto follows = [&](const Adjacency_t& next) {
                return next.target == adj.target && next.link == adj.link && next.departure < cSoon;
            };
            const auto next = std::ranges::find_if(nextDay, follows);
            // A following ride that the timetable itself has named is kept. Otherwise one at 0:10,
            // 600 s into the next day, is entered as 87000, counted from the same midnight as the
            // rest.
            if (adj.next_departure == gcNone && next != nextDay.end()) {
                adj.next_departure = next->departure + gcSecondsPerDay;
            }
        }
    }

    Status_t Follow(Adjacency_t& adj) {
        // Must come first, as the price, the transfers and the test for boarding again all use the
        // mode that is really taken.
        adj.mode = AllowedMode(mCfg, adj.mode);
        std::int16_t slot = RTE_get_map_cache_idx(mWs.map_cache, adj.map_id);
        const std::uint32_t penalty = PenaltyOf(mCfg, adj);
        const std::uint32_t avoidance =
            rte_get_multimodal_avoid_cost(mWs.avoid_segments, mWs.PlaceOf(mEntry), adj);
        if (adj.target == gcNone || penalty == gcForbidden || avoidance == gcForbidden ||
            IsPointless(adj, slot)) {
            return Status_t::Ok;
        }
        const PathTotals_t totals = AddUp(adj, penalty, avoidance);
        // Getting on another vehicle counts as one transfer, and a move that would exceed the
        // limit is dropped.
        const unsigned transfers = mEntry.transfers + IsTransfer(adj);
        if (transfers > mCfg.max_transfers || !IsWithinLimits(mWs, totals)) {
            return Status_t::Ok;
        }
        // A map is opened only for a move that has passed all the other tests, because room for
        // maps is limited. If it cannot be found, this move is left out and the others are still
        // tried.
        if (slot == gcNoMapIndex) {
            const Status_t status = FindMap(adj, slot);
            if (status != Status_t::Ok) {
                return OkIfNotFound(status);
            }
        }
        return Open(adj, slot, totals, transfers);
    }

    bool IsPointless(const Adjacency_t& adj, std::int16_t slot) const {
        const auto isAtTarget = [&](const Entry_t* entry) {
            // A place whose map is not open cannot be on the path yet.
            return entry != nullptr && slot != gcNoMapIndex &&
                   entry->node_key == mWs.KeyOf(slot, adj.target);
        };
        const Entry_t* const parent = mEntry.parent;
        // Leaving is pointless when the stop was reached from an access and not by a ride. An
        // entry without a parent is exempt, since the trip may begin at a stop.
        const bool leavesUnused = adj.kind == TransitPlace_t::WayOut && parent != nullptr &&
                                  parent->Kind() != TransitPlace_t::Stop;
        // A stop and an access can have the same number, as i1 and s1 do, and so the same key. The
        // kinds are therefore compared as well.
        const bool returns = isAtTarget(parent) && AreOfOneKind(parent->Kind(), adj.kind);
        return leavesUnused || returns ||
               (adj.kind == TransitPlace_t::Stop && isAtTarget(mLastStop)) || BoardsAgain(adj);
    }

    // A strand that one has left is not taken a second time.
    bool BoardsAgain(const Adjacency_t& adj) const {
        // Staying on the strand of the last move is no new boarding.
        if (adj.link == mEntry.via_key || adj.link == gcNone || adj.mode == gcWalkingMode) {
            return false;
        }
        // The search goes back only through the part inside public transport, so a strand ridden
        // before a walk on the road may be taken again.
        for (const Entry_t* entry = &mEntry; entry != nullptr && entry->via_transit;
             entry = entry->parent) {
            if (entry->via_key == adj.link && entry->mode_index == adj.mode) {
                return true;
            }
        }
        return false;
    }

    bool IsTransfer(const Adjacency_t& adj) const {
        if (adj.mode == gcWalkingMode) {
            return false;
        }
        // After a walk, boarding is a transfer only if one has ridden before. When one steps from
        // ride to ride, another mode or another strand makes it one.
        return mEntry.mode_index == gcWalkingMode
                   ? mHasRidden
                   : mEntry.mode_index != adj.mode || mEntry.via_key != adj.link;
    }

    // Cost ranks the ways, and elapsed is the time on the clock. A penalty for an access goes into
    // both: 20 s turn 340 into 360. The weight of the mode, avoidance and the charge for getting
    // off at once affect only the cost, and so does the discount.
    PathTotals_t AddUp(const Adjacency_t& adj, std::uint32_t penalty,
                       std::uint32_t avoidance) const {
        const MoveTime_t time = TimeOf(mWs, adj, adj.time);
        const bool alightsAtOnce = adj.kind == TransitPlace_t::WayOut && mEntry.parent == nullptr;
        // Summed in 64 bits, so that large charges do not wrap before the limits are checked.
        const std::uint64_t surcharge = WeightedCost(mWs, adj.mode, adj.time) + avoidance +
                                        (alightsAtOnce ? mCfg.start_alight_cost : 0);
        return {
            .cost = mEntry.cost + time.seconds - time.discount + penalty + surcharge,
            .elapsed = mEntry.elapsed + time.seconds + penalty,
            .walk_distance = std::uint64_t{mEntry.walk_distance} + adj.walk_link + adj.walk_access,
            .heuristic = SecondsToTarget(mWs, adj.position,
                                         adj.mode == gcWalkingMode ? mWs.walk_heuristic_speed
                                                                   : mWs.transit_heuristic_speed)};
    }

    Status_t FindMap(const Adjacency_t& adj, std::int16_t& slot) {
        MDB_rte_nod_wa_type* map = nullptr;
        UNT_TRY(rte_get_matching_map(MapsOf(mWs), adj.map_id, adj.position, map));
        return rte_multimodal_add_map(mWs, *map, true, slot);
    }

    Status_t Open(const Adjacency_t& adj, std::int16_t slot, const PathTotals_t& totals,
                  unsigned transfers) {
        // A target that does not fit beside the slot would share its key with another place, so
        // the search ends with Failure.
        if (!mWs.FitsKey(adj.target)) {
            return Status_t::Failure;
        }
        Entry_t* next = nullptr;
        UNT_TRY(MakeEntry(mWs, totals, next));
        next->node_key = mWs.KeyOf(slot, adj.target);
        next->transfers = transfers;
        // The parent is what LookBack() and BoardsAgain() follow when this entry is expanded in
        // turn.
        next->parent = &mEntry;
        SetMove(*next, adj);
        // Has an effect only when the list has taken the new entry, and only for stops.
        if (rte_multimodal_insert_open_entry(mWs, next) && adj.kind == TransitPlace_t::Stop) {
            LeaveClosedRoads(mWs);
        }
        return Status_t::Ok;
    }

    Workspace_t& mWs;
    const Config_t& mCfg;
    Entry_t& mEntry;
    // A copy, because the constructor fills in pointers to the workspace.
    _RTE_multi_adj_wa_type mPlaces;
    const _RTE_multi_adj_cost_type mCosts;
    std::size_t mCount = 0;  // of the moves that were read

    // On the path to here.
    const Entry_t* mLastStop = nullptr;
    bool mHasRidden = false;
};

}  // namespace

Status_t expand_multi_adjs(Workspace_t& ws, Entry_t& entry, const _RTE_multi_adj_wa_type& places) {
    return TransitExpansion_t(ws, entry, places).Run();
}

}  // namespace unt
