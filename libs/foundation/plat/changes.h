#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "plat/value.h"

namespace plat {

// Changes of single entries in a tree of dictionaries: made in one copy of the tree and noted here,
// they can be made in another copy too, and leave alone what differs there otherwise. So several
// programs can change one file.
class Changes {
public:
    using Path = std::vector<std::string>;  // names, from the outermost dictionary to the entry

    static Changes Set(const Path& path, Value value);  // with the dictionaries on the way
    // Sets an entry that was missing. What the other copy has in its place stays.
    static Changes SetDefault(const Path& path, Value value);
    static Changes Remove(const Path& path);  // a dictionary with all that it holds

    void Add(const Changes& later);
    bool IsEmpty() const { return mChanges.empty(); }

    void MakeIn(Value::Dictionary& tree) const;

private:
    struct Change {
        std::optional<Value> value;  // none: it is removed
        bool isDefault = false;
    };
    void Add(const Path& path, Change change);

    std::map<Path, Change> mChanges;  // in this order, a dictionary comes before what it holds
};

}  // namespace plat
