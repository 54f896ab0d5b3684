/*
 * Derives from the configuration how keys are divided, whether and when a trip must arrive, and
 * what a change costs in whole minutes.
 */
#include "RTE/transit/search/records.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "RTE/transit/moment.h"

namespace unt {

std::uint8_t NodeBitsOf(const _MDB_rte_multi_config_type& cfg) {
    constexpr unsigned cKeyBits = 32;
    // Counts at least two maps, so 0 can't wrap and a slot has at least one bit. With 8 maps the
    // highest slot is 7, which needs 3 bits and leaves 29.
    const unsigned highestSlot = std::max<unsigned>(cfg.max_maps, 2) - 1;
    return std::min<unsigned>(cfg.node_shift, cKeyBits - std::bit_width(highestSlot));
}

bool IsArriveBy(const _MDB_rte_multi_config_type& cfg) {
    return Moment_t{cfg.depart_date, cfg.depart_time}.IsBefore({cfg.arrive_date, cfg.arrive_time});
}

bool IsTooLate(const _MDB_rte_multi_config_type& cfg, std::uint32_t elapsedSeconds) {
    const Moment_t departure{cfg.depart_date, cfg.depart_time};
    return Moment_t{cfg.arrive_date, cfg.arrive_time}.IsBefore(departure + elapsedSeconds / 60);
}

_RTE_multi_adj_cost_type CostsOfChanging(const _MDB_rte_multi_config_type& cfg,
                                         std::uint32_t entryStrand) {
    const auto minutes = [](std::uint64_t seconds) {
        // Longer times stay at 65535 minutes instead of wrapping in the cast.
        constexpr std::uint16_t cMost = std::numeric_limits<std::uint16_t>::max();
        return static_cast<std::uint16_t>(std::min<std::uint64_t>(seconds / 60, cMost));
    };
    return {.entry_strand = entryStrand,
            .transfer_minutes = minutes(std::uint64_t{cfg.access_in_time} + cfg.access_out_time),
            .access_in_minutes = minutes(cfg.access_in_time),
            .same_system_minutes = minutes(cfg.transfer_time_same_system),
            .other_system_minutes = minutes(cfg.transfer_time_other_system),
            .stay_minutes = minutes(cfg.stay_time),
            .speeds = SpeedsOf(cfg)};
}

}  // namespace unt
