#pragma once

#include <cstdint>

#include "RTE/transit/moves/move.h"
#include "RTE/transit/moves/schedules.h"
#include "RTE/transit/tables/lines.h"

namespace unt {

// The departure of a ride next to the wanted time, or NotFound.
Status_t FindDeparture(const _MDB_multi_nod_wa_type& tables, std::uint32_t schedule,
                       const WantedTime_t& wanted, Departure_t& departure);

// Works out how long the moves take that end at stops, and when rides leave.
class RideTimes_t {
public:
    // `costs` may be null.
    RideTimes_t(const _MDB_multi_nod_wa_type& tables, const _RTE_multi_adj_filter& filter,
                const _RTE_multi_adj_cost_type* costs)
        : mTables(tables), mFilter(filter), mCosts(costs) {}

    bool IsScheduled(const TransitMove_t& move) const {
        return mFilter.use_schedules && move.schedule != gcNone;
    }

    // For a scheduled ride. `runs` tells whether there is one at that time.
    Status_t SetDeparture(TransitMove_t& move, bool& runs);

    // For any move but a scheduled ride. Whatever it answers, the move has some time.
    Status_t SetTime(TransitMove_t& move);

private:
    struct Change_t {
        bool is_same_line = true;
        std::uint32_t system_minutes = 0;
    };
    Status_t ChangeTo(std::uint32_t strand, Change_t& change);
    Status_t DelayByChange(std::uint32_t strand, std::uint32_t& minute);
    std::uint32_t SecondsOf(const TransitMove_t& move) const;

    const _MDB_multi_nod_wa_type& mTables;
    const _RTE_multi_adj_filter& mFilter;
    const _RTE_multi_adj_cost_type* mCosts;

    // Most rides that leave a stop one after the other are of one strand.
    struct KnownLine_t {
        std::uint32_t strand = gcNone;
        MDB_multi_line_info_type line{};
    };
    Status_t Find(std::uint32_t strand, KnownLine_t& known) const;
    KnownLine_t mEntryLine, mLastLine;
};

}  // namespace unt
