#pragma once

#include <cstdint>
#include <optional>

#include "RTE/transit/moves/move.h"
#include "UNT/index/record_reader.h"

// The moves that leave a stop, or in reverse those that reach it: rides to other stops, and walks
// to stops and accesses.
namespace unt {

// The first three are set by the caller.
struct SegmentWalk_t {
    const _RTE_multi_adj_wa_type& wa;
    std::uint32_t stop = 0;
    bool arrive_by = false;

    scposn_type position{};  // of the stop
    std::optional<RecordReader_t> list{};
    bool is_over = false;
};

// NotFound behind the last.
Status_t get_next_adjacency_segment(SegmentWalk_t& walk, TransitMove_t& move);

}  // namespace unt
