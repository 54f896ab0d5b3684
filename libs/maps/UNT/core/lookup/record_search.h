#pragma once

#include <cstdint>
#include <functional>

#include "UNT/core/subfile_fields.h"

// Searches in a sorted table of a file. NotFound when no record matches; a record that can't be
// read ends the search with its status.
namespace unt {

struct RecordRange_t {
    std::uint32_t first = 0, count = 0;
};

// `compare` sets `order` below 0 for a record that comes before those wanted, above 0 for one
// after.
Status_t FindRecords(const Table_t& table,
                     const std::function<Status_t(FilePos_t record, int& order)>& compare,
                     RecordRange_t& found);

// For records that begin with an unsigned key of `keySize` bytes.
Status_t FindRecordsByKey(const File_t& file, const Table_t& table, unsigned keySize,
                          std::uint32_t key, RecordRange_t& found);

}  // namespace unt
