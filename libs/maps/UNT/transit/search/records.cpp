/*
 * Splits a search key of 32 bits between map slot and node number, and compares a trip's times
 * with its wanted arrival.
 */
#include "UNT/transit/search/records.h"

#include <algorithm>
#include <bit>

#include "UNT/transit/moment.h"

namespace unt {

std::uint8_t NodeBitsOf(const _MDB_rte_multi_config_type& cfg) {
    constexpr unsigned cKeyBits = 32;
    // Counting at least two maps keeps one bit for the slot. Five maps use slots 0 to 4, thus
    // three bits, and leave 29 for the node.
    const unsigned highestSlot = std::max<unsigned>(cfg.max_maps, 2) - 1;
    return std::min<unsigned>(cfg.node_shift, cKeyBits - std::bit_width(highestSlot));
}

bool IsArriveBy(const _MDB_rte_multi_config_type& cfg) {
    return Moment_t{cfg.depart_date, cfg.depart_time}.IsBefore({cfg.arrive_date, cfg.arrive_time});
}

bool IsTooLate(const _MDB_rte_multi_config_type& cfg, std::uint32_t elapsedSeconds) {
    const Moment_t departure{cfg.depart_date, cfg.depart_time};
    // Whole minutes count: 119 s are one, and the wanted minute itself is still in time.
    return Moment_t{cfg.arrive_date, cfg.arrive_time}.IsBefore(departure + elapsedSeconds / 60);
}

}  // namespace unt
