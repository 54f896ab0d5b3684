/*
 * Searches from both ends at once and joins the two halves where they meet. In each round the
 * active direction either takes the root of its open list, yields to the other one, or deals with
 * having run out of entries. An entry whose node is already in the other direction's closed list
 * is tried as a meeting. After the first solution the search goes on for a limited number of
 * steps, in case a cheaper one turns up. The lists, counters and best solution live in the work
 * area, while the loop object holds only whose turn it is and how the search may end.
 */
#include "RTE/search/search_loop.h"

#include <algorithm>

#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/validation.h"
#include "RTE/maps/map_cache.h"
#include "RTE/search/closing.h"
#include "RTE/search/expansion.h"
#include "RTE/search/meeting.h"
#include "RTE/search/progress.h"

namespace unt {
namespace {

bool IsDry(const RTE_srch_wa_type& search) {
    return RTE_open_list_is_empty(search.open_list);
}

bool HoldsJumps(const RTE_srch_wa_type& search) {
    return search.pending_jump_count != 0 && !search.jumps_added;
}

// The list must not be empty, as its root is read without a test. Callers ask `IsDry` first.
std::uint32_t NextPriority(const RTE_srch_wa_type& search) {
    return PriorityOf(*search.open_list.root);
}

// A state takes several bytes of its map, so this lets each be closed many times over.
Status_t CheckClosingLimit(RTE_wa_type& wa) {
    constexpr std::uint64_t cLeastForMap = 4096;
    const std::uint64_t stages = 1 + (wa.shaped != nullptr ? wa.shaped->vias.size() : 0);
    while (wa.maps_in_limit < wa.map_cache.map_count) {
        if (const MDB_rte_nod_wa_type* const map = RTE_get_map(wa, wa.maps_in_limit++, false)) {
            const MDB_nod_wa_type& nod = map->nod_wa;
            wa.closing_limit += stages * (cLeastForMap + std::max(nod.nod1_len, nod.nod2_len));
        }
    }
    return wa.closing_count < wa.closing_limit ? Status_t::Ok : Status_t::Full;
}

class SearchLoop_t {
public:
    // Members are initialised in the order of their declaration. `mCfg` must stay ahead of
    // `mQuota` and `mFewBlocks`, which read it, and `mWa` ahead of them all.
    explicit SearchLoop_t(RTE_wa_type& wa)
        : mWa(wa),
          mCfg(*wa.cfg),
          mQuota(mCfg.search_quota * (wa.long_route ? 2 : 1)),
          mFirstProgress(wa.progress),
          mFewBlocks(std::max(100 - mCfg.jump_memory_percent, 0) * wa.list_mem.heap.block_count /
                     100) {}

    Status_t Run() {
        while (!mIsFinished) {
            UNT_TRY(ReportPercent());
            CountTurn();
            // Yielding is tested before the other cases, so even a direction without entries can
            // hand over here. A round that yields expands nothing.
            if (ShouldLetOtherCatchUp()) {
                Yield();
            } else if (HasTakenTooLong()) {
                return Status_t::NotFound;
            } else if (IsDry(*mActive)) {
                UNT_TRY(GoOnWithoutEntries());
            } else {
                UNT_TRY(TakeNextEntry());
                mIsFinished = HasSolution() && HasDoneEnough();
            }
        }
        return Status_t::Ok;
    }

private:
    bool HasSolution() const { return mWa.solution_count != 0; }
    bool HasTakenTooLong() const {
        // The cap on closings applies only while there is no solution and no gap search. After a
        // solution, `HasDoneEnough` decides when to stop.
        return mWa.closing_count >= mWa.most_closings && !HasSolution() && mWa.gap_srch == nullptr;
    }

    Status_t ReportPercent() {
        if (mWa.progress_cb == nullptr && mWa.progress_cb_ex == nullptr) {
            return Status_t::Ok;
        }
        const unsigned cap = mWa.progress_cap;
        const bool isPruned = mWa.fwd.frontier_pruned || mWa.bwd.frontier_pruned;
        // Until the first solution, progress follows the distance covered from both sides and
        // stops at the cap. After it, the rest up to 100 is filled by the steps used of the quota:
        // with a cap of 80 and 50 of 200 steps, 80 + 20 * 50 / 200 = 85.
        if (!HasSolution() && mWa.progress < cap && mWa.goal_distance != 0) {
            mWa.progress = std::min<std::uint64_t>(PercentByDistance(), cap);
        } else if (HasSolution() && !isPruned && mWa.gap_srch == nullptr) {
            mWa.progress = mQuota != 0 ? cap + (100 - cap) * mWa.post_solution_steps / mQuota : 100;
        }
        return ReportProgress(mWa, progress_phase::gcSearching);
    }

    std::uint64_t PercentByDistance() const {
        const std::uint64_t whole = mWa.goal_distance;
        // Both directions count. With a goal distance of 1000 and 600 and 700 remaining, 700 is
        // done, which with a cap of 80 gives 56 percent. The sum can exceed the whole distance, so
        // the caller limits the result.
        const std::uint64_t done = 2 * whole - mWa.fwd.best_remaining - mWa.bwd.best_remaining;
        return mWa.gap_srch == nullptr ? done * mWa.progress_cap / whole
                                       : mFirstProgress + done * mWa.progress_span / whole;
    }

    // A direction that begins in the fallback map gets on faster, and has half the turns.
    void CountTurn() {
        ++mTurns;
        // The count goes up before the work of the round. After a swap, a direction with a
        // `batch_count` of 10 therefore works at counts 0 to 9, and one that began in the fallback
        // map at 0 to 5.
        if (mTurns >= mCfg.batch_count ||
            (mActive->origin_in_fallback_map && mTurns > mCfg.batch_count / 2U)) {
            std::swap(mActive, mOther);
            mTurns = 0;
        }
    }

    // Fills up the batch, so that the next `CountTurn` swaps the directions before anything else
    // is done.
    void Yield() { mTurns = mCfg.batch_count; }

    // The two can only meet on the same kind of map, and on the same routing level.
    bool ShouldLetOtherCatchUp() const {
        const RTE_srch_wa_type& a = *mActive;
        const RTE_srch_wa_type& b = *mOther;
        if (IsDry(b)) {
            return false;
        }
        const bool isInFallbackMap = a.origin_in_fallback_map || a.jumps_added;
        if (isInFallbackMap && !b.origin_in_fallback_map && !b.jumps_added) {
            return true;
        }
        // The reverse of the case above. This direction is the one behind, so it works on whatever
        // the levels and priorities say.
        if ((b.origin_in_fallback_map && !a.origin_in_fallback_map) ||
            (b.jumps_added && !a.jumps_added)) {
            return false;
        }
        if (a.max_route_level != b.max_route_level) {
            return b.max_route_level < a.max_route_level;
        }
        // A lead of up to a quarter is tolerated. Against a next priority of 100, this direction
        // goes on at 125 (500 is not above 500) and yields at 126. The test for entries has to
        // come first, because `NextPriority` reads the root.
        return mWa.ppd_on && !IsDry(a) &&
               NextPriority(a) * std::uint64_t{4} > NextPriority(b) * std::uint64_t{5};
    }

    Status_t GoOnWithoutEntries() {
        // Pending jumps are a reserve that refills an empty list, so they are used up, first this
        // direction's and then the other's, before the search may be given up.
        if (HoldsJumps(*mActive)) {
            return rte_add_bmap_jumps_to_open_list(mWa, *mActive);
        }
        if (HoldsJumps(*mOther)) {
            Yield();
            return rte_add_bmap_jumps_to_open_list(mWa, *mOther);
        }
        if (IsDry(*mOther)) {
            mIsFinished = true;
            return HasSolution() ? Status_t::Ok : Status_t::NotFound;
        }
        // The other one may yet come up to the level, or into the map, that this one ended in.
        const bool hasJumped =
            mWa.fallback_map_wa != nullptr && mWa.map_cache.map_count > 1 && mActive->jumps_added;
        const bool mayStillMeet =
            HasSolution() || mActive->max_route_level > mOther->max_route_level || hasJumped;
        // The first time that a direction runs dry without hope of a meeting is forgiven, and the
        // other one gets its turn. The second time ends the search. The flag is set only if
        // `mayStillMeet` is false, as the exchange is otherwise not reached.
        if (!mayStillMeet && std::exchange(mHasRunDry, true)) {
            return Status_t::NotFound;
        }
        Yield();
        return Status_t::Ok;
    }

    Status_t TakeNextEntry() {
        UNT_TRY(CheckClosingLimit(mWa));
        RTE_olist_entry_type& entry = *mActive->open_list.root;
        // An attempt at a meeting may fail without an error, so only a higher count shows that
        // this entry gave a solution. Such an entry is closed as part of it and not expanded.
        const std::uint8_t solutionsBefore = mWa.solution_count;
        if (rte_clist_find_first_node(mWa, *mOther, entry.node_id) != nullptr) {
            UNT_TRY(rte_eval_solution(mWa, *mActive, entry));
        }
        if (mWa.solution_count > solutionsBefore) {
            return rte_clist_close_root(mWa, *mActive, entry, EntryState_t::OnSolution);
        }
        if (mWa.fallback_map_closed && mWa.MapOf(entry.node_id) == mWa.fallback_map_index) {
            return rte_clist_close_root(mWa, *mActive, entry, EntryState_t::Closed);
        }
        UNT_TRY(rte_olist_expand_root(mWa, *mActive));
        if (HoldsJumps(*mActive)) {
            ++mActive->expansions_while_pending;
            if (AreJumpsDue()) {
                return rte_add_bmap_jumps_to_open_list(mWa, *mActive);
            }
        }
        return Status_t::Ok;
    }

    // Being stuck counts only from `jump_progress_a` on. Each of the other four conditions is
    // enough by itself.
    bool AreJumpsDue() const {
        constexpr std::uint8_t cHighestLocalLevel = 2;
        const bool isStuck = mActive->expansions_while_pending >= mCfg.jump_expansion_limit ||
                             mActive->stall_count >= mCfg.jump_stall_limit;
        return (isStuck && mWa.progress >= mCfg.jump_progress_a) ||
               mWa.progress >= mCfg.jump_progress_b || HasSolution() ||
               mWa.list_mem.heap.free_count < mFewBlocks ||
               mActive->max_route_level > cHighestLocalLevel;
    }

    // Called only once there is a solution. Both directions must be unable to improve on it,
    // because one with a cheaper next entry might still lead to a better meeting.
    bool HasDoneEnough() {
        const auto canDoNoBetter = [&](const RTE_srch_wa_type& search) {
            return IsDry(search) || NextPriority(search) >= mWa.best_solution.best_cost;
        };
        if ((canDoNoBetter(mWa.fwd) && canDoNoBetter(mWa.bwd)) ||
            mWa.solution_count >= mCfg.max_solutions) {
            return true;
        }
        if (mWa.post_solution_steps < mQuota) {
            ++mWa.post_solution_steps;
            return false;
        }
        // With the quota used up, a closed fallback map keeps the search going until one of the
        // tests above ends it.
        return !mWa.fallback_map_closed;
    }

    RTE_wa_type& mWa;
    const MDB_rte_cfg_type& mCfg;
    const std::uint32_t mQuota;  // of steps after the first solution
    const std::uint8_t mFirstProgress;
    // With a `jump_memory_percent` of 80 and 1000 blocks this is 200. At 100 or more it is 0, and
    // low memory then never brings the jumps in.
    const std::uint64_t mFewBlocks;

    RTE_srch_wa_type* mActive = &mWa.fwd;
    RTE_srch_wa_type* mOther = &mWa.bwd;
    unsigned mTurns = 0;  // of the active direction's batch
    bool mHasRunDry = false;
    bool mIsFinished = false;
};

Status_t KeepOnlyBestSolution(RTE_wa_type& wa) {
    release_olist_entries(wa, wa.fwd);
    release_olist_entries(wa, wa.bwd);
    AssertListsIfAsked(wa);
    UNT_TRY(release_clist_entries(wa, wa.fwd));
    UNT_TRY(release_clist_entries(wa, wa.bwd));
    // The first status other than Ok ends the loop and is not passed on.
    while (rte_clist_defrag_block(wa) == Status_t::Ok) {
    }
    AssertListsIfAsked(wa);
    return Status_t::Ok;
}

}  // namespace

Status_t RTE_calc_route(RTE_wa_type& wa) {
    wa.solution_count = wa.fallback_solution_count = 0;
    wa.fallback_map_closed = false;
    const Status_t status = SearchLoop_t(wa).Run();
    // Running out of room after a first solution is no failure, as the best one so far is kept.
    // Any other error returns here, before the lists are cleaned up.
    if (status != Status_t::Full || wa.solution_count == 0) {
        UNT_TRY(status);
    }
    return KeepOnlyBestSolution(wa);
}

}  // namespace unt
