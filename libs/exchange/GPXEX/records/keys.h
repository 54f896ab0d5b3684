#pragma once

#include <map>
#include <set>

#include "UDB/values/name.h"

namespace gpxex {

// Gives the records of one kind in a file their keys. The first with a name keeps it. A later one
// gets a numbered name, and one without any a new name, that no other record of the file has.
template <typename Key>
class FreeKeys_t {
public:
    // For each name in the file, before the first Take().
    void Reserve(const udb::Name_t& name) { mReserved.insert(name.UpperStr()); }

    // `table` holds the keys taken so far. `makeNew(key)` names a key; `numbered(key, number)`
    // gives another for one that is taken.
    template <typename Table, typename MakeNew, typename Numbered>
    Key Take(const Key& wanted, const Table& table, MakeNew makeNew, Numbered numbered) {
        const bool isUnnamed = wanted.Name().Str().empty();
        if (!isUnnamed && !table.contains(wanted)) {
            return wanted;
        }
        Key key = wanted;
        do {
            if (isUnnamed) {
                makeNew(key);
            } else {
                key = numbered(wanted, ++mLastNumbers[wanted]);
            }
        } while (table.contains(key) || mReserved.contains(key.Name().UpperStr()));
        return key;
    }

private:
    std::set<std::wstring> mReserved;
    std::map<Key, int> mLastNumbers;  // some files have thousands of one name
};

}  // namespace gpxex
