#pragma once

#include <cstdint>
#include <string>

#include "UDB/exception.h"
#include "UDB/values/name.h"

// What the tables of the database do alike with their keys.
namespace udb {

// The entry of a key that must be there.
template <typename Table, typename Key>
auto Existing(Table& table, const Key& key) {
    const auto entry = table.find(key);
    if (entry == table.end()) {
        throw KeyNotFound_t(key.String(), __FILE__, __LINE__);
    }
    return entry;
}

template <typename Table, typename Key>
void CheckIsFree(const Table& table, const Key& key) {
    if (table.contains(key)) {
        throw KeyExists_t(key, __FILE__, __LINE__);
    }
}

// The entry that is to get a new key. That may be its own name in another case, unless it is
// read-only and so stays beside its copy.
template <typename Table, typename Key>
auto EntryToRename(Table& table, const Key& oldKey, const Key& newKey) {
    if (newKey != oldKey) {
        CheckIsFree(table, newKey);
    }
    const auto entry = Existing(table, oldKey);
    if constexpr (requires { oldKey.IsReadOnly(); }) {
        if (entry->first.IsReadOnly()) {
            CheckIsFree(table, newKey);
        }
    }
    return entry;
}

template <typename Key>
Key Writable(Key key) {
    key.IsReadOnly(false);
    return key;
}

// Names the key by the first number from the counter on that the table lacks.
template <typename Table, typename Key>
void NameByNumber(const Table& table, std::uint32_t& counter, Key& key) {
    do {
        key.Name(Name_t(std::to_wstring(counter++)));
    } while (table.contains(key));
}

// The key itself, or else numbered(key, 1), numbered(key, 2) and so on.
template <typename Key, typename IsTaken, typename Numbered>
Key FirstFreeKey(const Key& key, IsTaken isTaken, Numbered numbered) {
    Key candidate = key;
    for (int number = 1; isTaken(candidate); ++number) {
        candidate = numbered(key, number);
    }
    return candidate;
}

}  // namespace udb
