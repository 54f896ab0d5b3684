#pragma once

#include <functional>
#include <iterator>
#include <map>
#include <utility>
#include <vector>

#include "GEO/spatial_index.h"

namespace geo {

// A map of records that are also found by where they are.
//
// A functor tells the box of a value. To change a value's box, assign() the value; erasing is safe
// even when that was forgotten. One that has no box is given as a place beyond the
// pole, at latitude gcMaxLat + 1, where no search looks.
template <typename Key, typename Value, typename BoxFunctor, typename Less = std::less<Key>,
          typename VolumeFactor = VolumeFactor_t>
class SpatialMap_t {
public:
    using Map_t = std::map<Key, Value, Less>;
    using value_type = typename Map_t::value_type;
    using iterator = typename Map_t::iterator;
    using const_iterator = typename Map_t::const_iterator;
    using Found_t = std::vector<const value_type*>;  // valid until the record is erased

    explicit SpatialMap_t(const BoxFunctor& boxOf) : mBoxOf(boxOf), mIndex({boxOf}) {}
    SpatialMap_t(const SpatialMap_t& other)
        : mBoxOf(other.mBoxOf), mMap(other.mMap), mIndex({other.mBoxOf}) {
        for (auto entry = mMap.cbegin(); entry != mMap.cend(); ++entry) {
            mIndex.Insert(&*entry);
        }
    }
    SpatialMap_t(SpatialMap_t&& other) : SpatialMap_t(other.mBoxOf) { Swap(other); }
    SpatialMap_t& operator=(const SpatialMap_t& other) {
        if (this != &other) {
            SpatialMap_t copy(other);
            Swap(copy);
        }
        return *this;
    }
    SpatialMap_t& operator=(SpatialMap_t&& other) {
        SpatialMap_t taken(std::move(other));
        Swap(taken);
        return *this;
    }

    // Like std::map's: false, and nothing changed, when there is such a key.
    std::pair<iterator, bool> insert(const value_type& entry) { return Index(mMap.insert(entry)); }
    std::pair<iterator, bool> insert(value_type&& entry) {
        return Index(mMap.insert(std::move(entry)));
    }
    std::pair<iterator, bool> try_emplace(const Key& key, Value&& value) {
        return Index(mMap.try_emplace(key, std::move(value)));
    }

    // The entry stays where it is in memory, here and in rekey(), so references to it stay valid.
    // No other entry may have the new key.
    void assign(iterator entry, const Value& value) {
        if (mBoxOf(value) == mBoxOf(entry->second)) {
            entry->second = value;
            return;
        }
        mIndex.Remove(&*entry);
        entry->second = value;
        mIndex.Insert(&*entry);
    }
    iterator rekey(const_iterator entry, Key key) {
        const const_iterator next = std::next(entry);  // often the place of the new key too
        auto node = mMap.extract(entry);
        node.key() = std::move(key);
        return mMap.insert(next, std::move(node));
    }

    void clear() {
        mIndex.RemoveAll();
        mMap.clear();
    }
    std::size_t erase(const Key& key) {
        const auto entry = mMap.find(key);
        if (entry == mMap.end()) {
            return 0;
        }
        erase(entry);
        return 1;
    }
    void erase(const_iterator entry) {  // may be end()
        if (entry != mMap.cend()) {
            mIndex.Remove(&*entry);
            mMap.erase(entry);
        }
    }

    // What meets the box, edges included. A record whose box crosses the 180° meridian may be there
    // twice. Throws base::except::OutOfRange_t for an empty box.
    Found_t find(const Box_t& box) const { return mIndex.Find(box); }

    // For maps of small scale, distances in semicircles: see geo::RTree.
    Found_t FilterByMinDistance(int distance) const {
        return mIndex.Tree().ValuesFilteredByMinDist(distance);
    }
    std::vector<Found_t> GroupByMinDistance(int distance) const {
        return mIndex.Tree().ValuesGroupedByMinDist(distance);
    }

    iterator find(const Key& key) { return mMap.find(key); }
    const_iterator find(const Key& key) const { return mMap.find(key); }
    bool contains(const Key& key) const { return mMap.contains(key); }
    iterator begin() { return mMap.begin(); }
    iterator end() { return mMap.end(); }
    const_iterator begin() const { return mMap.begin(); }
    const_iterator end() const { return mMap.end(); }
    std::size_t size() const { return mMap.size(); }
    bool empty() const { return mMap.empty(); }

private:
    struct FunctorIndirector_t {
        BoxFunctor boxOf;
        BoundingBox_t operator()(const value_type* entry) const { return boxOf(entry->second); }
    };

    std::pair<iterator, bool> Index(const std::pair<iterator, bool>& inserted) {
        const auto& [entry, isNew] = inserted;
        if (isNew) {
            try {
                mIndex.Insert(&*entry);
            } catch (...) {  // a value whose box cannot be told
                mMap.erase(entry);
                throw;
            }
        }
        return inserted;
    }

    void Swap(SpatialMap_t& other) {  // entries stay where they are in memory
        std::swap(mBoxOf, other.mBoxOf);
        mMap.swap(other.mMap);
        std::swap(mIndex, other.mIndex);
    }

    BoxFunctor mBoxOf;
    Map_t mMap;
    SpatialIndex_t<const value_type*, FunctorIndirector_t, VolumeFactor> mIndex;
};

}  // namespace geo
