#pragma once

#include <vector>

namespace dxh {

// An update may give a record another key, or store a copy beside it. So walks go by these.
template <typename Table>
auto KeysOf(const Table& table) {
    std::vector<typename Table::Map_t::key_type> keys;
    for (const auto& [key, record] : table) {
        keys.push_back(key);
    }
    return keys;
}

}  // namespace dxh
