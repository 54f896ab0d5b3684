#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "RTE/tuning/regions.h"
#include "UNT/core/status.h"

// What the tunings of the search are chosen by, beside the region: the memory that it has, and
// which main roads it must keep off.
namespace unt {

enum class rte_routing_level_switching_style_tag : std::uint8_t {
    Normal = 0,
    AvoidsMainRoads = 1,
    AvoidsTolls = 2,
};
using SwitchingStyle_t = rte_routing_level_switching_style_tag;

template <typename Value>
using PerStyle_t = std::array<Value, 3>;
template <typename Value>
using PerRegion_t = std::array<Value, gcTuningRegionCount>;

// The entry of a table for a style or a region.
template <typename Value, std::size_t count>
const Value& EntryFor(const std::array<Value, count>& table, auto styleOrRegion) {
    const auto index = static_cast<std::size_t>(styleOrRegion);
    MDB_utl_assert_impl(index < count);
    return table[index < count ? index : 0];
}

inline constexpr std::uint64_t gcMebibyte = 1 << 20;

namespace Mdb {

// Values for searches that have at least so many bytes.
template <typename Value>
class MemorySizeMap {
public:
    struct Pair_t {
        std::uint64_t size;
        Value value;
    };

    // By rising size.
    template <std::size_t count>
    constexpr explicit MemorySizeMap(const Pair_t (&pairs)[count]) : mPairs(pairs) {}

    // A size below all gets the first.
    constexpr Value GetBestValueForMemorySize(std::uint64_t size) const {
        Value best = mPairs.front().value;
        for (const Pair_t& pair : mPairs) {
            if (pair.size <= size) {
                best = pair.value;
            }
        }
        return best;
    }

private:
    std::span<const Pair_t> mPairs;
};

}  // namespace Mdb
}  // namespace unt
