#pragma once

#include <cstdint>
#include <functional>

namespace unt {

// Where an entry lies, seen from the key.
enum class mdb_bscf_rslt_type { Match = 0, After = 1, Before = 2, Stop = 3 };

// Searches the sorted entries `first` to `last`, both included, and answers how many match. `start`
// is the first of them, or else the place where the key would be inserted.
//
// A search that finds something asks about the first match last, so a callback that reads entries
// leaves that one behind. Stop, for an entry that can't be read, ends the search with 0.
std::uint32_t mdb_binary_search(const std::function<mdb_bscf_rslt_type(std::int32_t)>& compare,
                                std::int32_t first, std::int32_t last, std::int32_t& start);

}  // namespace unt
