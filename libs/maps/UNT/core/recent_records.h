#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace unt {

struct CacheCounts_t {
    std::uint32_t hits = 0;
    std::uint32_t misses = 0;
};

// Keeps the records that were used last, the most recent first. The room is an array, or a span of
// the caller's memory; without any it keeps nothing.
template <typename Room>
struct RecentRecords_t {
    using Record_t = typename Room::value_type;

    Room records{};
    std::size_t count = 0;

    // Brings the first record that matches to the front. Null when there is none.
    const Record_t* Find(const auto& matches) {
        const auto end = records.begin() + count;
        const auto found = std::find_if(records.begin(), end, matches);
        if (found == end) {
            return nullptr;
        }
        if (found != records.begin()) {
            PutFirst(found - records.begin(), *found);
        }
        return &records.front();
    }

    // In a full cache the oldest record makes way.
    void Add(const Record_t& record) {
        if (!records.empty()) {
            count = std::min(count + 1, records.size());
            PutFirst(count - 1, record);
        }
    }

private:
    // The records before `replaced` move up into its place.
    void PutFirst(std::size_t replaced, Record_t record) {
        std::copy_backward(records.begin(), records.begin() + replaced,
                           records.begin() + replaced + 1);
        records.front() = record;
    }
};

}  // namespace unt
