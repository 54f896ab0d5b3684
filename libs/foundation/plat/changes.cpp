#include "plat/changes.h"

#include <algorithm>
#include <span>
#include <utility>

namespace plat {

namespace {

bool IsAtOrBelow(const Changes::Path& outer, const Changes::Path& path) {
    return path.size() >= outer.size() && std::equal(outer.begin(), outer.end(), path.begin());
}

// The dictionary at that place. When there is none, it is made if `mayMake`, and takes the place of
// another value if `mayReplace`; else the result is null.
Value::Dictionary* Reach(Value::Dictionary& tree, std::span<const std::string> names, bool mayMake,
                         bool mayReplace) {
    Value::Dictionary* reached = &tree;
    for (const std::string& name : names) {
        const auto entry = reached->find(name);
        const bool isThere = entry != reached->end();
        if (isThere ? entry->second.As<Value::Dictionary>() == nullptr && !mayReplace : !mayMake) {
            return nullptr;
        }
        Value& next = (*reached)[name];
        if (next.As<Value::Dictionary>() == nullptr) {
            next = Value::Dictionary();
        }
        reached = next.As<Value::Dictionary>();
    }
    return reached;
}

}  // namespace

Changes Changes::Set(const Path& path, Value value) {
    Changes changes;
    changes.Add(path, {std::move(value)});
    return changes;
}

Changes Changes::SetDefault(const Path& path, Value value) {
    Changes changes;
    changes.Add(path, {std::move(value), true});
    return changes;
}

Changes Changes::Remove(const Path& path) {
    Changes changes;
    changes.Add(path, {});
    return changes;
}

void Changes::Add(const Changes& later) {
    for (const auto& [path, change] : later.mChanges) {
        Add(path, change);
    }
}

void Changes::MakeIn(Value::Dictionary& tree) const {
    for (const auto& [path, change] : mChanges) {
        const bool isSet = change.value.has_value();
        Value::Dictionary* const holder =
            Reach(tree, std::span(path).first(path.size() - 1), isSet, isSet && !change.isDefault);
        if (holder == nullptr) {
            continue;
        }
        if (!isSet) {
            holder->erase(path.back());
        } else if (change.isDefault) {
            holder->try_emplace(path.back(), *change.value);
        } else {
            holder->insert_or_assign(path.back(), *change.value);
        }
    }
}

// It takes the place of earlier changes to the entry, and to what it held.
void Changes::Add(const Path& path, Change change) {
    const auto first = mChanges.lower_bound(path);
    const auto last = std::find_if(first, mChanges.end(), [&](const auto& earlier) {
        return !IsAtOrBelow(path, earlier.first);
    });
    // Was the entry missing because it had been removed, the other copy may still have it.
    change.isDefault = change.isDefault && !mChanges.contains(path);
    mChanges.erase(first, last);
    mChanges.emplace(path, std::move(change));
}

}  // namespace plat
