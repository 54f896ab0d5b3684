#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>

#include "UNT/core/subfile_fields.h"

// Runs of records, and the searches that find them. Records count from 1.
namespace unt {

struct RecordRun_t {
    std::uint32_t first = 1;  // of an empty run: where its records would stand
    std::uint32_t count = 0;

    std::uint32_t End() const { return first + count; }
    std::uint32_t Last() const { return End() - 1; }
    bool IsEmpty() const { return count == 0; }
    bool Contains(std::uint32_t number) const { return number - first < count; }

    // From `first` up to just before `end`.
    static RecordRun_t Between(std::uint32_t first, std::uint32_t end) {
        return {first, std::max(first, end) - first};
    }
    static RecordRun_t Of(const Table_t& table) { return {1, table.cnt}; }

    // The part of this run that lies in `other`.
    RecordRun_t Within(RecordRun_t other) const {
        return Between(std::clamp(first, other.first, other.End()), std::min(End(), other.End()));
    }

    friend bool operator==(const RecordRun_t&, const RecordRun_t&) = default;
};

// For ends that a file states: Failure unless they rise and lie in a table of `count` records.
Status_t CheckedRun(std::uint32_t first, std::uint32_t end, std::uint32_t count, RecordRun_t& run);

// Sets `order` below 0 when the key sorts before the record, and above 0 when after it. A record
// for which it answers NotFound can't be read, and counts as the next one that can.
using CompareWithRecord_t = std::function<Status_t(std::uint32_t number, int& order)>;

template <typename Value>
int OrderOf(const Value& key, const Value& stored) {
    return (key > stored) - (key < stored);
}

// The records of a sorted run that equal the key.
Status_t FindRun(RecordRun_t within, const CompareWithRecord_t& compare, RecordRun_t& found);

// The records of a sorted run that equal the key, found with few comparisons when `hint` holds
// them. A wrong hint only costs time.
Status_t FindRun(RecordRun_t within, RecordRun_t hint, const CompareWithRecord_t& compare,
                 RecordRun_t& found);

// May answer NotFound for a record that can't be read, which then counts as the next one that can.
using TestOfRecord_t = std::function<Status_t(std::uint32_t number, bool& answer)>;

// The run around a record of those that are like it. They must lie together.
Status_t FindRunAround(RecordRun_t within, std::uint32_t number, const TestOfRecord_t& isAlike,
                       RecordRun_t& found);

// The run around a record of those that are like it, in a table that marks the first record of each
// such run.
Status_t FindMarkedRun(RecordRun_t within, std::uint32_t number, const TestOfRecord_t& isMarked,
                       RecordRun_t& found);

// Many tables say for each of their records where its slice of another table begins, and the slice
// ends where the next begins. `startOf` answers 0 for a record that begins none; for the owner that
// is NotFound. The last slice ends with record `lastRecord` of the other table.
using StartOfSlice_t = std::function<Status_t(std::uint32_t owner, std::uint32_t& start)>;
Status_t FindSliceEnd(RecordRun_t laterOwners, const StartOfSlice_t& startOf,
                      std::uint32_t lastRecord, std::uint32_t& end);
Status_t FindSlice(const Table_t& owners, std::uint32_t owner, const StartOfSlice_t& startOf,
                   std::uint32_t lastRecord, RecordRun_t& slice);

}  // namespace unt
