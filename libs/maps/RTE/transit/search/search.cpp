/*
 * Runs a transit search from both ends and has solutions built from the best way. SearchLoop_t
 * takes entries from the two open lists in batches; where an entry finds one of the other side at
 * the same place, the two halves make a way. It ends when enough ways have met, when the
 * expansions allowed after the first are used up, or when no entries are left. The best way is
 * then copied out, and the maps and transit tables pass from the workspace to the caller's work
 * area, which CloseSearch() clears.
 */
#include "RTE/transit/search/search.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "RTE/maps/map_cache.h"
#include "RTE/transit/search/expansion.h"
#include "RTE/transit/search/lists.h"
#include "RTE/transit/search/progress.h"
#include "RTE/transit/search/seeds.h"
#include "RTE/transit/search/workspace.h"
#include "RTE/transit/solutions/builders.h"

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using WorkArea_t = _RTE_multimodal_wa_type;
using Workspace_t = _rte_multimodal_ws_type;

class SearchLoop_t {
public:
    // The seeds of both sides may have met already, which counts as the first meeting. With
    // max_meetings at 1, Run() then takes no entry at all. If the timed half is set, the walking
    // half must be too.
    explicit SearchLoop_t(Workspace_t& ws) : mWs(ws), mCfg(*ws.config) {
        if (const auto [timed, walking] = ws.best_meeting; timed != nullptr) {
            mBestCost = timed->cost + walking->cost;
            mMeetings = 1;
            mIsOver = mMeetings >= mCfg.max_meetings;
        }
    }

    Status_t Run() {
        while (!mIsOver) {
            ChooseSide();
            if (Entry_t* const entry = mWs.CurrentSide().open_list.root) {
                UNT_TRY(Take(*entry));
            } else if (IsOtherSideOver()) {
                break;
            } else {
                // This side has run dry but the other has not. A full count makes ChooseSide()
                // switch at once.
                mTurns = mWs.route_config->batch_count;
            }
        }
        return HasMet() ? Status_t::Ok : Status_t::NotFound;
    }

private:
    bool HasMet() const { return mMeetings != 0; }

    MultimodalSide_t& OtherSide() { return mWs.sides[1 - mWs.current_side]; }

    void ChooseSide() {
        // Counted before the comparison. With a batch_count of 3 the first side takes 2 entries,
        // and after that each batch has 3, as the count restarts at 0 with the switch.
        if (++mTurns >= mWs.route_config->batch_count) {
            mTurns = 0;
            mWs.current_side = 1 - mWs.current_side;
        }
        // Comes last, so that it overrides the switch once the walking side has ended.
        if (mWs.one_sided) {
            mWs.current_side = gcTimedSide;
        }
    }

    bool IsOtherSideOver() { return mWs.one_sided || OtherSide().open_list.root == nullptr; }

    Status_t Take(Entry_t& entry) {
        UNT_TRY(ReportApproach(entry));
        bool hasMet = false;
        UNT_TRY(Meet(entry, hasMet));
        // An entry that has met is not expanded: it has left its list, or is gone altogether.
        if (hasMet) {
            return Status_t::Ok;
        }
        // Read first, so that nothing here touches the entry after its expansion.
        const bool isByTransit = entry.via_transit;
        const Status_t status = rte_expand_multi_open_root(mWs, entry);
        if (HasMet()) {
            UNT_TRY(CountExtra(isByTransit));
        }
        return status;
    }

    // On the way to the first meeting, by how near one side has come to its target.
    Status_t ReportApproach(const Entry_t& entry) {
        constexpr std::uint32_t cAtTarget = 90;
        // Both sides share this minimum, so only an entry nearer to its target than all before is
        // reported.
        if (entry.heuristic >= mWs.min_heuristic) {
            return Status_t::Ok;
        }
        mWs.min_heuristic = entry.heuristic;
        const std::uint32_t whole = mWs.initial_estimate;
        // Capped, so the subtraction can't go below 0. With 1000 seconds for the whole trip and
        // 400 left, 36 is taken from 90, which gives 54 percent.
        const std::uint32_t left = std::min<std::uint32_t>(entry.heuristic, whole);
        mWs.percent = whole != 0 ? cAtTarget - left * cAtTarget / whole : 0;
        return rte_multimodal_update_progress(mWs, transit_phase::gcPercent);
    }

    // Looks for entries of the other side at the same place. With `hasMet` the entry has left its
    // list, but is part of a way; or it is gone, because all these ways would arrive too late.
    Status_t Meet(Entry_t& entry, bool& hasMet) {
        const RTE_multi_closed_list_avl& others = OtherSide().closed_list;
        bool isTooLate = false;
        for (const Entry_t* other = nullptr;
             (other = rte_multimodal_clist_find_next_node(others, entry.node_key, other));) {
            // Equal keys are not enough, since places of different kinds may have the same one.
            if (other->kind_bits != entry.kind_bits) {
                continue;
            }
            if (mWs.arrive_by && IsTooLate(mCfg, entry.elapsed + other->elapsed)) {
                isTooLate = true;
                continue;
            }
            // Several entries may fit, but this one can leave its list only once. It is not freed,
            // because best_meeting may point to it.
            if (!std::exchange(hasMet, true)) {
                RTE_multi_open_list_remove(mWs.CurrentSide().open_list, &entry);
            }
            KeepBetter(entry, *other);
            UNT_TRY(rte_multimodal_update_progress(mWs, transit_phase::gcMeeting, &entry));
            // Every meeting in time counts, even one that is no better than the best.
            mIsOver |= ++mMeetings >= mCfg.max_meetings;
        }
        // All partners were too late. The entry is freed, and hasMet keeps Take() from expanding
        // it; mMeetings stays as it was.
        if (isTooLate && !hasMet) {
            DropOpenEntry(mWs, mWs.CurrentSide(), &entry);
            hasMet = true;
        }
        return Status_t::Ok;
    }

    void KeepBetter(const Entry_t& entry, const Entry_t& other) {
        const std::uint32_t cost = entry.cost + other.cost;
        // Among equal costs the first way found stays.
        if (cost < mBestCost) {
            mBestCost = cost;
            mWs.best_meeting[mWs.current_side] = &entry;
            mWs.best_meeting[1 - mWs.current_side] = &other;
        }
    }

    // A better way may follow the first, so the search goes on for a while.
    Status_t CountExtra(bool isByTransit) {
        ++(isByTransit ? mExtraByTransit : mExtraOnFoot);
        // Either limit alone ends the search. A limit of 0 does so right here, so `most` can't be
        // 0 in the division below.
        if (mExtraOnFoot >= mCfg.extra_walk_expansions ||
            mExtraByTransit >= mCfg.extra_transit_expansions) {
            mIsOver = true;
            return Status_t::Ok;
        }
        const std::uint32_t most = mCfg.extra_walk_expansions + mCfg.extra_transit_expansions;
        const std::uint32_t left = 10 * (mExtraOnFoot + mExtraByTransit) / most;
        mWs.percent = std::max<std::uint32_t>(mWs.percent, 100 - left);
        return rte_multimodal_update_progress(mWs, transit_phase::gcPercent);
    }

    Workspace_t& mWs;
    const _MDB_rte_multi_config_type& mCfg;
    std::uint32_t mTurns = 0;  // of the current side
    // Includes a meeting of the seeds.
    std::uint32_t mMeetings = 0;
    std::uint32_t mBestCost = gcNone;
    std::uint32_t mExtraOnFoot = 0, mExtraByTransit = 0;  // expansions after the first meeting
    bool mIsOver = false;
};

Status_t Search(Workspace_t& ws, const WorkArea_t& wa) {
    UNT_TRY(SetUp(ws, wa));
    UNT_TRY(rte_multimodal_init_lists(ws));
    // The loop's constructor reads best_meeting, so the lists must have been set up before.
    return SearchLoop_t(ws).Run();
}

// Goes from the meeting place back to the side's seed, so the seed comes last. Null gives an empty
// way.
HalfWay_t WayBackFrom(const Entry_t* entry) {
    HalfWay_t way;
    for (; entry != nullptr; entry = entry->parent) {
        way.push_back(*entry);
        // These would point into memory that the solutions may overwrite.
        way.back().parent = way.back().left = way.back().right = way.back().trp_parent = nullptr;
    }
    return way;
}

// The entries lie in the memory that is given back.
void HandOver(Workspace_t& ws, WorkArea_t& wa, FoundWay_t& way) {
    way = {WayBackFrom(ws.best_meeting[gcTimedSide]), WayBackFrom(ws.best_meeting[gcWalkingSide])};
    RTE_map_cache_type& cache = ws.map_cache;
    // What lies from copy_top on stays with the cache and is left out of the free part.
    wa.free_memory =
        ws.memory.first(reinterpret_cast<std::byte*>(cache.copy_top) - ws.memory.data());
    // The buffer belongs to the workspace, which is gone when FindTransitWay() returns.
    cache.map_buffer = {};
    cache.copy_space = 0;
    wa.map_cache = cache;
    wa.multimodal_wa = std::move(ws.multi_wa);
}

}  // namespace

Status_t RTE_multimodal_calc(WorkArea_t& wa) {
    FoundWay_t way;
    UNT_TRY(FindTransitWay(wa, way));
    const Status_t status = IsArriveBy(*wa.config)
                                ? rte_multimodal_process_reverse_solution(wa, way)
                                : rte_multimodal_process_forward_solution(wa, way);
    // The search had succeeded, so the work area already holds the maps and tables and must give
    // them up.
    if (status != Status_t::Ok) {
        CloseSearch(wa);
    }
    return status;
}

Status_t FindTransitWay(WorkArea_t& wa, FoundWay_t& way) {
    const auto ws = std::make_unique<Workspace_t>();
    const Status_t status = Search(*ws, wa);
    if (status == Status_t::Ok) {
        HandOver(*ws, wa, way);
    } else {
        // Nothing has been handed over yet, so the cache to clean up is still the workspace's own.
        RTE_cleanup_work_area(ws->map_cache, nullptr);
    }
    return status;
}

void CloseSearch(WorkArea_t& wa) {
    // Cleaned up before it is reset, as the reset forgets what there is to give back.
    RTE_cleanup_work_area(wa.map_cache, nullptr);
    wa.map_cache = {};
    wa.multimodal_wa = {};
}

}  // namespace unt
