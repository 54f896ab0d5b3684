#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

#include "UNT/core/status.h"
#include "UNT/route/records/stats.h"

namespace unt {

// Keeps the values that were asked for last, in the caller's memory. Without any it keeps nothing.
template <typename Key, typename Value>
struct RecentCache_t {
    struct Entry_t {
        Key key;
        Value value;
    };

    std::span<Entry_t> entries;  // the most recent first
    std::size_t count = 0;

    // What is not kept comes from `read(value)`, which answers a status. `counts` may be null.
    Status_t Get(const Key& key, Value& value, CacheCounts_t* counts, const auto& read) {
        const auto kept = entries.first(count);
        const auto found = std::ranges::find(kept, key, &Entry_t::key);
        if (counts != nullptr) {
            ++(found != kept.end() ? counts->hits : counts->misses);
        }
        if (found != kept.end()) {
            value = found->value;
            PutFirst(found - kept.begin(), {key, value});
            return Status_t::Ok;
        }
        UNT_TRY(read(value));
        if (!entries.empty()) {
            count = std::min(count + 1, entries.size());
            PutFirst(count - 1, {key, value});
        }
        return Status_t::Ok;
    }

private:
    // The entries before `replaced` move up into its place.
    void PutFirst(std::size_t replaced, const Entry_t& entry) {
        std::copy_backward(entries.begin(), entries.begin() + replaced,
                           entries.begin() + replaced + 1);
        entries.front() = entry;
    }
};

}  // namespace unt
