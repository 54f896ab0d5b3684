#include "RTE/assembly/gaps.h"

#include <algorithm>
#include <new>
#include <optional>

#include "RTE/assembly/set_up.h"
#include "RTE/costs/terrain.h"
#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/validation.h"
#include "RTE/search/access_limit.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/expansion.h"
#include "RTE/search/first_entries.h"
#include "RTE/search/progress.h"
#include "RTE/search/search_loop.h"

// While gaps are searched, each half of the route lies in pieces in the earlier lists of its
// direction, with every entry's parent on the side of that half's origin. A piece that was cut off
// begins with an entry without a parent, its stump.
namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;
using Key_t = RTE_seg_id_type;

// Entries move, so a gap names them by their keys.
struct _mdb_rte_gap_stack_entry_t {
    RTE_srch_wa_type* half = nullptr;
    std::optional<Key_t> before;  // the last entry before it; none at the half's origin
    Key_t after;                  // the child of the stump
    _mdb_rte_gap_stack_entry_t* next = nullptr;
};
using Gap_t = _mdb_rte_gap_stack_entry_t;

// A goal, and the index of its map.
struct Origin_t {
    MDB_rte_goal_type* goal = nullptr;
    std::int16_t map = gcNoMapIndex;
};

const Key_t& SideOf(const RTE_wa_type& wa, const RTE_srch_wa_type& search) {
    return wa.IsForward(search) ? wa.best_solution.fwd : wa.best_solution.bwd;
}

// The same link, travelled the other way.
Key_t Reversed(const Key_t& key) {
    return {key.from_node_id, key.node_id, key.link_id};
}

// A goal at the key's node, on its link.
Status_t init_goal_from_seg(RTE_wa_type& wa, const Key_t& key, MDB_rte_goal_type& goal) {
    MDB_adj_node_info_type link;
    const Status_t status = get_adjacency_between_list_entry_nodes(wa, key.from_node_id,
                                                                   key.node_id, key.link_id, link);
    UNT_TRY(status == Status_t::NotFound ? Status_t::Ok : status);
    MDB_rte_nod_wa_type* map = nullptr;
    UNT_TRY(GetMapOf(wa, key.node_id, map));

    mdb_initialize_goal_type(goal, map->map_id);
    goal.node_a = wa.IndexOf(key.node_id);
    goal.access_ok = true;
    if (status == Status_t::Ok) {
        goal.node_b = wa.IndexOf(key.from_node_id);
        goal.net_ofs = key.link_id;
        goal.access_ok = IsOpenToVehicle(*wa.cfg, *map, link);
    }
    return ReadPosition(wa, key.node_id, goal.posn);
}

// Tells a direction what lies behind its first entry, whose link is that of `entry`: the path from
// there on by `step`. A short path fills a part of the table.
Status_t init_prev_adjs(RTE_wa_type& wa, RTE_srch_wa_type& search, const Entry_t& entry,
                        AttributeWalk_t::Step_t step) {
    using Record_t = PreviousAdjacency_t;
    const bool isUpwards = step == &Entry_t::parent;
    const Entry_t* behind = entry.*step;
    for (Record_t& record : search.prev_adjs) {
        if (behind == nullptr || behind->parent == nullptr) {
            break;
        }
        record.node_id = isUpwards ? behind->parent->node_id : behind->node_id;
        record.link_id = behind->link_word.link_id;
        MDB_rte_nod_wa_type* map = nullptr;
        UNT_TRY(GetMapOf(wa, record.node_id, map));
        record.map_id = map->map_id;

        if (MDB_adj_node_info_type link; ReadLinkOf(wa, *behind, link) == Status_t::Ok) {
            const LinkAttrs_t attrs = AttributesOf(wa, search, link);
            record.flags = (attrs.avoidable_detour ? Record_t::cAvoidableDetour : 0) |
                           (link.Direction() == isUpwards ? Record_t::cDirection : 0) |
                           attrs.level << Record_t::cLevelAt | (attrs.ramp ? Record_t::cRamp : 0);
        }
        behind = behind->*step;
    }
    return Status_t::Ok;
}

// Likewise, how far back the last link of each kind lies, as far as its cost reaches.
Status_t get_previous_dists_for_recursive_search(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                                 const Entry_t& entry,
                                                 AttributeWalk_t::Step_t step) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    PreviousDistances_t& dists = search.prev_dists;
    const struct {
        bool counts;
        EntryTest_t test;
        std::uint16_t window;
        std::uint16_t& distance;
    } kinds[] = {
        {cfg.sol_penalty_on, RTE_is_entry_in_restr_group, cfg.group_distances[0],
         dists.restr_group},
        {cfg.sol_penalty_on, RTE_is_entry_in_access_group, cfg.group_distances[1],
         dists.access_group},
        {cfg.elevation_mode == elevation_mode::gcHilly, rte_is_entry_hilly, cfg.hilly_ramp,
         dists.hilly},
        {cfg.curvy_roads, rte_is_entry_curvy, cfg.curvy_ramp, dists.curvy},
        {cfg.curvy_roads && cfg.curvy_strict, rte_is_entry_urban, cfg.curvy_ramp, dists.urban},
    };
    for (const auto& kind : kinds) {
        AttributeWalk_t walk{.first_test = kind.test, .limit = kind.window, .step = step};
        if (kind.counts) {
            UNT_TRY(get_distance_to_youngest_ancestor_with_attr(wa, entry, walk));
        }
        kind.distance = walk.first_hit ? walk.distance : kind.window;
    }
    return Status_t::Ok;
}

class GapRebuilding_t {
public:
    explicit GapRebuilding_t(RTE_wa_type& wa)
        : mWa(wa),
          mStart{wa.bwd.target_goal, wa.bwd.target_map_index},
          mDestination{wa.fwd.target_goal, wa.fwd.target_map_index} {}

    Status_t Run() {
        const Solution_t solution = mWa.best_solution;
        const std::uint8_t solutionCount = mWa.solution_count;
        for (RTE_srch_wa_type* half : {&mWa.bwd, &mWa.fwd}) {
            if (half->frontier_pruned) {
                Closed_t* const end = RTE_clist_find_seg(mWa, *half, SideOf(mWa, *half));
                UNT_TRY(Push({half, std::nullopt, RTE_get_earliest_ancestor(*end).Key()}));
            }
            std::swap(half->clists, half->prev_clists);
        }
        while (mTop != nullptr) {
            const Gap_t gap = Pop();
            const Status_t status = Search(gap);
            UNT_TRY(status == Status_t::NotFound ? Status_t::Full : status);
            UNT_TRY(Splice(gap));
        }

        mWa.gap_srch = nullptr;
        SetStages(0, LastStage());
        init_search_work_areas(mWa, *mStart.goal, mStart.map, *mDestination.goal, mDestination.map);
        for (RTE_srch_wa_type* half : {&mWa.fwd, &mWa.bwd}) {
            std::swap(half->clists, half->prev_clists);
        }
        mWa.best_solution = solution;
        mWa.solution_count = solutionCount;
        return Status_t::Ok;
    }

private:
    Status_t Push(const Gap_t& gap) {
        void* const block = mdb_blk_heap_alloc(mWa.list_mem.heap);
        if (block == nullptr) {
            return Status_t::Full;
        }
        mTop = new (block) Gap_t{gap.half, gap.before, gap.after, mTop};
        return Status_t::Ok;
    }

    Gap_t Pop() {
        const Gap_t gap = *mTop;
        mdb_blk_heap_free(mWa.list_mem.heap, std::exchange(mTop, gap.next));
        return gap;
    }

    Closed_t& Kept(const Gap_t& gap, const Key_t& key) {
        return *RTE_clist_find_seg_in_lists(mWa, EarlierListsOf(*gap.half), key);
    }

    std::uint8_t LastStage() const { return mWa.shaped ? mWa.shaped->vias.size() + 1 : 0; }

    void SetStages(std::uint8_t first, std::uint8_t last) {
        if (mWa.shaped != nullptr) {
            mWa.shaped->first_stage = first;
            mWa.shaped->last_stage = last;
        }
    }

    // An entry's stage is that of the via that its direction has to pass next.
    void SetStagesFor(const Gap_t& gap) {
        const std::uint8_t atStump = Kept(gap, gap.after).parent->stage_byte.shape_stage;
        if (mWa.IsForward(*gap.half)) {
            SetStages(gap.before ? gap.before->shape_stage - 1 : 0, atStump);
        } else {
            SetStages(atStump, gap.before ? gap.before->shape_stage + 1 : LastStage());
        }
    }

    // The half's own direction searches from the near end of the gap, the other from the stump.
    Status_t Search(const Gap_t& gap) {
        RTE_srch_wa_type& own = *gap.half;
        RTE_srch_wa_type& other = mWa.Opposite(own);
        UNT_TRY(ReadyDirections(gap));
        UNT_TRY(gap.before ? Seed(own, gap, *gap.before, &Entry_t::parent)
                           : setup_goal_entries(mWa, own));
        UNT_TRY(Seed(other, gap, gap.after, &Entry_t::first_child));
        UNT_TRY(Announce());
        for (RTE_srch_wa_type* search : {&mWa.fwd, &mWa.bwd}) {
            if (search->open_list.root->entry_flags.from_clist_goal) {
                UNT_TRY(rte_olist_expand_root(mWa, *search));
            }
        }
        return RTE_calc_route(mWa);
    }

    Status_t ReadyDirections(const Gap_t& gap) {
        const bool isForward = mWa.IsForward(*gap.half);
        Origin_t near = isForward ? mStart : mDestination;
        if (gap.before) {
            UNT_TRY(init_goal_from_seg(mWa, *gap.before, mNearGoal));
            near = {&mNearGoal, mWa.MapOf(gap.before->node_id)};
        }
        UNT_TRY(init_goal_from_seg(mWa, Reversed(gap.after), mFarGoal));
        const Origin_t far{&mFarGoal, mWa.MapOf(gap.after.from_node_id)};

        const Origin_t& from = isForward ? near : far;
        const Origin_t& to = isForward ? far : near;
        SetStagesFor(gap);
        init_search_work_areas(mWa, *from.goal, from.map, *to.goal, to.map);
        mWa.gap_srch = gap.half;
        mWa.best_solution = {};
        mWa.solution_count = 0;
        mWa.post_solution_steps = mWa.cfg->search_quota / 2;
        mWa.straight_node_count = 0;
        mWa.straight_dist_left =
            from.goal == mStart.goal ? StraightDistanceFrom(*mWa.cfg, *from.goal) : 0;
        return Status_t::Ok;
    }

    // Starts a direction on the link of a kept entry. `behind` leads away from the gap.
    Status_t Seed(RTE_srch_wa_type& search, const Gap_t& gap, const Key_t& key,
                  AttributeWalk_t::Step_t behind) {
        UNT_TRY(init_prev_adjs(mWa, search, Kept(gap, key), behind));
        UNT_TRY(get_previous_dists_for_recursive_search(mWa, search, Kept(gap, key), behind));
        RTE_olist_entry_type* entry = nullptr;
        UNT_TRY(RTE_init_clist_goal_entry(mWa, search, &search == gap.half ? key : Reversed(key),
                                          entry));
        RTE_olist_add_entry(mWa, search, entry);
        return Status_t::Ok;
    }

    // Each search gets half of the percents that are left.
    Status_t Announce() {
        if (mWa.stats != nullptr) {
            ++mWa.stats->gap_searches;
        }
        mWa.progress_span = (100 - mWa.progress) / 2;
        mWa.progress_cap = mWa.progress + mWa.progress_span;
        return ReportProgress(mWa, progress_phase::gcGapSearch);
    }

    // Moves the solution into the half. What its own pruning has lost becomes new gaps.
    Status_t Splice(const Gap_t& gap) {
        RTE_srch_wa_type& own = *gap.half;
        RTE_srch_wa_type& other = mWa.Opposite(own);
        Entry_t* const ownFirst = TakeOutHalf(own);
        Entry_t* const otherFirst = TakeOutHalf(other);

        Closed_t* last = nullptr;
        UNT_TRY(AppendOwnHalf(gap, *AsClosed(ownFirst), last));
        UNT_TRY(rte_flip_reverse_entries(gap, *AsClosed(otherFirst), last));
        AssertListsIfAsked(mWa, {.earlier_lists = true});
        return Status_t::Ok;
    }

    // Empties the direction's lists, and answers the first entry of what they held.
    Entry_t* TakeOutHalf(RTE_srch_wa_type& search) {
        Entry_t* first = nullptr;
        for (RTE_closed_list_trp& list : ListsOf(search)) {
            ClosedTreap_t::Drain(list.root, [&](Closed_t* entry) {
                first = entry->parent == nullptr ? entry : first;
            });
        }
        return first;
    }

    // A route that would take a link twice in the same stage has no place in the lists.
    Status_t Append(const Gap_t& gap, Closed_t& entry, Closed_t*& last) {
        entry.parent = last;
        entry.first_child = entry.next_sibling = nullptr;
        entry.entry_flags.child_cnt = entry.entry_flags.from_clist_goal = 0;
        AttachToParent(mWa, entry);
        last = RTE_closed_list_insert(ListFor(EarlierListsOf(*gap.half), entry.node_id), &entry);
        return last == &entry ? Status_t::Ok : Status_t::Full;
    }

    void Free(Entry_t* entry) {
        rte_free_clist_entry_without_validation(mWa.list_mem, AsClosed(entry));
    }

    Status_t AppendOwnHalf(const Gap_t& gap, Closed_t& first, Closed_t*& last) {
        const bool isWhole = first.Is(EntryState_t::Origin);
        Entry_t* next = &first;
        if (!isWhole) {
            UNT_TRY(Push({gap.half, gap.before, first.first_child->Key()}));
        } else if (gap.before) {
            // The origin and the first entry only stood for what the half has already.
            last = &Kept(gap, *gap.before);
            Free(std::exchange(next, next->first_child));
            Free(std::exchange(next, next->first_child));
        }
        while (next != nullptr) {
            UNT_TRY(Append(gap, *AsClosed(std::exchange(next, next->first_child)), last));
        }
        return Status_t::Ok;
    }

    // Turns the other direction's entries round, from the meeting on: each then leads to the node
    // that it came from. It keeps its `backward`, which tells from where its link was read.
    Status_t rte_flip_reverse_entries(const Gap_t& gap, Closed_t& first, Closed_t* last) {
        const bool isWhole = first.Is(EntryState_t::Origin);
        const int stageShift = mWa.shaped == nullptr ? 0 : mWa.IsForward(*gap.half) ? 1 : -1;
        Entry_t* const end = isWhole ? first.first_child : &first;
        Entry_t* entry = end;
        while (entry->first_child != nullptr) {
            entry = entry->first_child;
        }
        while (entry != end) {
            Entry_t* const from = entry->parent;
            entry->node_id = from->node_id;
            entry->stage_byte = {};
            entry->stage_byte.shape_stage = from->stage_byte.shape_stage + stageShift;
            UNT_TRY(Append(gap, *AsClosed(std::exchange(entry, from)), last));
        }
        Free(end);
        if (!isWhole) {
            return Push({gap.half, last->Key(), gap.after});
        }
        Free(&first);
        ReplaceStump(gap, *last);
        return Status_t::Ok;
    }

    // Both are at the same node, so the key behind them stays.
    void ReplaceStump(const Gap_t& gap, Closed_t& last) {
        Closed_t* const stump = AsClosed(Kept(gap, gap.after).parent);
        RTE_closed_list_remove(ListFor(EarlierListsOf(*gap.half), stump->node_id), stump);
        rte_transfer_clist_entry_children(mWa, *stump, last);
        Free(stump);
    }

    RTE_wa_type& mWa;
    const Origin_t mStart, mDestination;
    MDB_rte_goal_type mNearGoal, mFarGoal;
    Gap_t* mTop = nullptr;
};

}  // namespace

Status_t RebuildGaps(RTE_wa_type& wa) {
    const bool hasGaps = wa.fwd.frontier_pruned || wa.bwd.frontier_pruned;
    return hasGaps ? GapRebuilding_t(wa).Run() : Status_t::Ok;
}

}  // namespace unt
