/*
 * Keeps a many-to-many relation in two maps that mirror each other, so that it can be looked up
 * from either side. Add and Remove write both maps and Rename is built from them, so a pair is in
 * both or in neither. The lookups hand out copies, which are empty sets for an unknown key.
 */
#pragma once

#include <map>
#include <set>
#include <utility>

namespace udb {

// Which records hold a thing that several can share, and the other way round.
template <typename Thing, typename Owner>
class Owners_t {
public:
    void Add(const Thing& thing, const Owner& owner) {
        mOwners[thing].insert(owner);
        mThings[owner].insert(thing);
    }
    // False when the owner had no such thing.
    bool Remove(const Thing& thing, const Owner& owner) {
        return RemoveFrom(mOwners, thing, owner) && RemoveFrom(mThings, owner, thing);
    }
    void Rename(const Owner& from, const Owner& to) {
        // ThingsOf gives a copy, so the loop may change mThings. Removing comes before adding, or
        // a pair would be lost when both owners compare equal.
        for (const Thing& thing : ThingsOf(from)) {
            Remove(thing, from);
            Add(thing, to);
        }
    }
    void clear() { *this = {}; }

    bool IsOwned(const Thing& thing) const { return mOwners.contains(thing); }
    std::set<Owner> Of(const Thing& thing) const { return FindIn(mOwners, thing); }
    std::set<Thing> ThingsOf(const Owner& owner) const { return FindIn(mThings, owner); }

private:
    template <typename Key, typename Value>
    using Sets_t = std::map<Key, std::set<Value>>;  // no set is empty

    template <typename Key, typename Value>
    static std::set<Value> FindIn(const Sets_t<Key, Value>& sets, const Key& key) {
        const auto entry = sets.find(key);
        return entry == sets.end() ? std::set<Value>() : entry->second;
    }

    template <typename Key, typename Value>
    static bool RemoveFrom(Sets_t<Key, Value>& sets, const Key& key, const Value& value) {
        const auto entry = sets.find(key);
        if (entry == sets.end() || entry->second.erase(value) == 0) {
            return false;
        }
        // IsOwned asks just for the key, so a set has to go with its last value.
        if (entry->second.empty()) {
            sets.erase(entry);
        }
        return true;
    }

    Sets_t<Thing, Owner> mOwners;
    Sets_t<Owner, Thing> mThings;
};

}  // namespace udb
