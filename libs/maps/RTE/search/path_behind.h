#pragma once

#include <cstddef>
#include <cstdint>

#include "RTE/records/work_area.h"

namespace unt {

// Goes back along the path by which a search has come to an entry. Behind a goal that was made from
// a closed entry it goes on in the search's `prev_adjs`. It points at entries, so it is stale after
// any allocation.
class PathBehind_t {
public:
    PathBehind_t(const RTE_srch_wa_type& search, const RTE_list_entry_base_type& entry)
        : mSearch(&search), mEntry(&entry) {}

    std::uint32_t NodeId() const {
        return mRecord == 0 ? mEntry->node_id : mSearch->prev_adjs[mRecord - 1].node_id;
    }

    // The link over which the node was reached, or gcNoId24.
    std::uint32_t LinkId() const {
        if (!mIsBehindGoal) {
            return mEntry->link_word.link_id;
        }
        return HasRecord() ? mSearch->prev_adjs[mRecord].link_id : gcNoId24;
    }

    // False at the beginning of the path.
    bool StepBack() {
        if (mIsBehindGoal) {
            const bool moves = HasRecord();
            mRecord += moves;
            return moves;
        }
        if (mEntry->parent == nullptr) {
            return false;
        }
        mIsBehindGoal = mEntry->entry_flags.from_clist_goal;
        mEntry = mEntry->parent;
        return true;
    }

private:
    bool HasRecord() const {
        return mRecord < mSearch->prev_adjs.size() && mSearch->prev_adjs[mRecord].node_id != gcNone;
    }

    const RTE_srch_wa_type* mSearch;
    const RTE_list_entry_base_type* mEntry;
    bool mIsBehindGoal = false;
    std::size_t mRecord = 0;
};

// A search has gone from `from` to `to` over a link, perhaps past other nodes. Reads the adjacency
// of `to` that leads back to its next neighbour.
Status_t ReadWayBackBetween(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, std::uint32_t from,
                            std::uint32_t to, std::uint32_t link, MDB_adj_node_info_type& back);

}  // namespace unt
