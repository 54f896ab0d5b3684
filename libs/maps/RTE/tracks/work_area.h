#pragma once

#include <cstdint>

#include "RTE/search/progress.h"
#include "RTE/tracks/alternatives.h"
#include "RTE/tracks/entries.h"

namespace unt::trk {

// What all steps of one conversion share.
struct trk_wa_t {
    MDB_rte_srch_wa_type& req;
    Points_t points;
    bool exact_track;
    std::uint8_t last_percent;
    RoadFinder_t roads;
    Entries_t entries;

    Index_t Count() const { return std::ssize(points); }
    bool Is(Index_t at, PointKind_t kind) const {
        return at >= 0 && at < Count() && KindOf(points[at]) == kind;
    }

    // Tells the caller, who is taken to bear with `trouble` unless it cancels. Without a callback
    // the trouble stands.
    Status_t ReportProgress(Index_t at, Status_t trouble) const {
        if (req.notify_cb == nullptr) {
            return trouble;
        }
        const auto percent = static_cast<std::uint8_t>((at > 0 ? at : 0) * last_percent / Count());
        return req.notify_cb(progress_phase::gcSearching, nullptr, nullptr, percent,
                             req.notify_user)
                   ? Status_t::Ok
                   : Status_t::Cancelled;
    }
};

}  // namespace unt::trk
