#pragma once

#include <type_traits>
#include <vector>

namespace udb {

// The keys of a table of the database. An update may give a record another key, or store a copy
// beside it, so walks that change records go by these.
template <typename Table>
auto KeysOf(const Table& table) {
    std::vector<std::remove_cvref_t<decltype(table.begin()->first)>> keys;
    for (const auto& [key, record] : table) {
        keys.push_back(key);
    }
    return keys;
}

}  // namespace udb
