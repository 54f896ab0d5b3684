#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

namespace unt {

// Puts an entry among the first `taken` slots, which are ordered by `dist`, behind those that are
// as near. When all slots are taken, the farthest falls out.
template <typename Entry>
void InsertByDistance(std::span<Entry> slots, std::size_t& taken, const Entry& entry) {
    const auto place = std::ranges::upper_bound(slots.first(taken), entry.dist, {}, &Entry::dist);
    if (place != slots.end()) {
        taken = std::min(taken + 1, slots.size());
        std::shift_right(place, slots.begin() + taken, 1);
        *place = entry;
    }
}

}  // namespace unt
