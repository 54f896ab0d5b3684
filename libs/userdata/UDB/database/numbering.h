#pragma once

#include <map>

namespace udb {

// Finds free keys for many records in a row. A file or a device may have thousands of one name, and
// the database itself counts from 1 for each of them.
template <typename Key>
class Numbering_t {
public:
    // The key itself if the table lacks it, else the first free numbered(n) behind the last number
    // that its name got.
    template <typename Table, typename Numbered>
    Key FreeKey(Key key, const Table& table, Numbered numbered) {
        for (int& number = mLastNumbers[key]; table.contains(key);) {
            key = numbered(++number);
        }
        return key;
    }

private:
    std::map<Key, int> mLastNumbers;
};

}  // namespace udb
