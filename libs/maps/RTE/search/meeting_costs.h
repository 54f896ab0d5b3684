#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// What joining two paths costs beyond their sum: all that an expansion would have charged across
// the node where they meet. Only the judging of meetings includes this.
namespace unt {

struct Meeting_t {
    RTE_wa_type& wa;
    RTE_srch_wa_type& search;  // of the open entry
    const RTE_olist_entry_type& open;
    RTE_clist_entry_type* closed = nullptr;  // the other direction's, at the same node
    bool is_in_fallback_map = false;

    std::int64_t sum = 0;
    bool is_refused = false;

    bool IsForward() const { return wa.IsForward(search); }
    const RTE_list_entry_base_type& Forward() const { return IsForward() ? Open() : *closed; }
    const RTE_list_entry_base_type& Backward() const { return IsForward() ? *closed : Open(); }

    std::uint32_t Cost() const { return LimitedCost(sum); }
    bool IsBestSoFar() const {
        return wa.solution_count == 0 || Cost() < wa.best_solution.best_cost;
    }

private:
    const RTE_list_entry_base_type& Open() const { return open; }
};

// For entering an environmental zone right there.
Status_t AddZonePenalty(Meeting_t& meeting);
// For entering a group of links right there.
Status_t AddGroupPenalties(Meeting_t& meeting);
// For the stretch behind the last hilly or curvy link that the backward search has not paid yet.
Status_t AddTerrainCosts(Meeting_t& meeting);

// Sets `curvy_prop` as the expansion had it. A closed entry doesn't keep it, and needs it when its
// meeting is judged again.
Status_t RestoreCurvyWindow(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                            RTE_olist_entry_type& entry);

// May refuse the meeting. One that can't be the best anyway is left alone.
Status_t AddTurnCosts(Meeting_t& meeting);
// May refuse the meeting.
Status_t AddRestrictionCost(Meeting_t& meeting);

}  // namespace unt
