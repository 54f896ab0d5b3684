#pragma once

#include <span>

#include "UNT/core/recent_records.h"
#include "UNT/core/status.h"

namespace unt {

template <typename Key, typename Value>
struct RecentEntry_t {
    Key key;
    Value value;
};

// Keeps the values that were asked for last, in the caller's memory. Without any it keeps nothing.
template <typename Key, typename Value>
struct RecentCache_t : RecentRecords_t<std::span<RecentEntry_t<Key, Value>>> {
    using Entry_t = RecentEntry_t<Key, Value>;

    // What is not kept comes from `read(value)`, which answers a status. `counts` may be null.
    Status_t Get(const Key& key, Value& value, CacheCounts_t* counts, const auto& read) {
        const Entry_t* kept = this->Find([&key](const Entry_t& entry) { return entry.key == key; });
        if (counts != nullptr) {
            ++(kept != nullptr ? counts->hits : counts->misses);
        }
        if (kept != nullptr) {
            value = kept->value;
            return Status_t::Ok;
        }
        UNT_TRY(read(value));
        this->Add({key, value});
        return Status_t::Ok;
    }
};

}  // namespace unt
