#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/side/sql/named_trails.h"

namespace unt {

// Knows which links belong to one named trail. It reads them a square of about 5 km at a time, and
// keeps the squares that were used last in the caller's memory.
struct RTE_ptrail_wa_tag {
    static constexpr std::size_t cLeastSize = 2056;  // bytes that hold no square

    std::span<std::byte> squares;  // one behind the other, each with its links
    std::size_t used = 0;
    std::uint32_t clock = 0;
    std::uint8_t square_count = 0;

    std::uint32_t trail_id = 0;
    MDB_named_trail_wa_type trails;
};

// The memory is aligned to eight bytes. Failure for the id 0, or for too little of it.
Status_t RTE_ptrail_open_wa(RTE_ptrail_wa_tag& wa, std::span<std::byte> memory,
                            std::uint32_t trailId, HostIntf_t& host);
Status_t RTE_ptrail_close_wa(RTE_ptrail_wa_tag& wa);

// Looks for the link, in either direction, among those that begin in the square of `position`.
Status_t RTE_ptrail_adj_is_ptrail(RTE_ptrail_wa_tag& wa, const MDB_trail_adj_type& link,
                                  const scposn_type& position, bool& isOnTrail);

}  // namespace unt
