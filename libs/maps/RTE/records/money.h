#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "UNT/core/status.h"

namespace unt {

// Where a fee comes from: a toll database, or else the map.
enum class FeeKind_t : std::uint8_t { None = 0, Database = 1, Fixed = 2, ByEntry = 3 };

// The sum of the fees of one kind and currency. One without either is empty.
struct MDB_detailed_fee_info_t {
    std::uint32_t amount = 0;
    std::uint16_t currency = 0;
    FeeKind_t kind = FeeKind_t::None;

    friend bool operator==(const MDB_detailed_fee_info_t&,
                           const MDB_detailed_fee_info_t&) = default;
};

// What the tolls of a trip come to. The caller keeps it from one leg to the next, because the fee
// for leaving a toll system depends on where that was entered.
struct MDB_rte_monetary_cost_wa_type {
    static constexpr std::int16_t cNotCounted = -1;

    // The systems that were entered, in two rising runs: before this calculation, and since.
    std::vector<std::uint32_t> items;
    std::uint32_t count_at_entry = 0;
    bool failed = false;  // some fees could not be added

    std::uint32_t total = 0;
    std::uint16_t currency = 0;                        // of the last fee that had one
    std::int16_t fee_count = 0;                        // or cNotCounted
    std::span<MDB_detailed_fee_info_t> detailed_fees;  // the caller's; may be too few
};

inline void MDB_rte_init_monetary_cost_wa(MDB_rte_monetary_cost_wa_type& money) {
    money = {};
}

// Failure when some fees could not be added.
inline Status_t MDB_rte_destroy_monetary_cost_wa(MDB_rte_monetary_cost_wa_type& money) {
    money.items = std::vector<std::uint32_t>();
    money.count_at_entry = 0;
    return money.failed ? Status_t::Failure : Status_t::Ok;
}

}  // namespace unt
