#pragma once

#include <cstddef>
#include <iterator>
#include <list>
#include <map>
#include <utility>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

// Caches that own a fixed number of values, at least one, and evict the least recently used one.
// They have no lock.
namespace glo {

// What a cache does with a value that leaves it, before the value is deleted or parked.
template <typename Key, typename Value>
struct MRURemovingNoOp_t {
    void operator()(const Key& /*key*/, Value& /*value*/) const {}
};
template <typename Key, typename Value>
using PointerMRURemovingNoOp_t = MRURemovingNoOp_t<Key, Value>;

// What MRUCache_t and PointerMRUCache_t have in common.
template <typename Key, typename Value, typename RemovingPolicy>
class MRUCacheBase_t : public NonCopyable_t {
public:
    // Null when the key is not cached. A lookup counts as a use.
    Value* Find(const Key& key) {
        const auto found = mIndex.find(key);
        if (found == mIndex.end()) {
            return nullptr;
        }
        mEntries.splice(mEntries.begin(), mEntries, found->second);
        return mEntries.front().value.Get();
    }

    // Empties the cache, the least recently used value first.
    void clear() {
        mIndex.clear();
        while (!mEntries.empty()) {
            RemovingPolicy()(mEntries.back().key, *mEntries.back().value);
            mEntries.pop_back();
        }
    }

protected:
    explicit MRUCacheBase_t(std::size_t capacity) : mCapacity(capacity == 0 ? 1 : capacity) {}
    ~MRUCacheBase_t() { clear(); }

    // Returns the evicted value, if the cache was full.
    AutoPtr<Value> InsertImpl(const Key& key, AutoPtr<Value> value) {
        if (mEntries.size() < mCapacity) {
            mEntries.push_front({key, std::move(value)});
            mIndex[key] = mEntries.begin();
            return {};
        }
        // The oldest entry and its place in the index are used again, so nothing is allocated.
        mEntries.splice(mEntries.begin(), mEntries, std::prev(mEntries.end()));
        Entry_t& entry = mEntries.front();
        RemovingPolicy()(entry.key, *entry.value);
        auto indexed = mIndex.extract(entry.key);
        indexed.key() = entry.key = key;
        mIndex.insert(std::move(indexed));
        return std::exchange(entry.value, std::move(value));
    }

private:
    struct Entry_t {
        Key key;
        AutoPtr<Value> value;
    };
    std::size_t mCapacity;
    std::list<Entry_t> mEntries;  // the last used one first
    std::map<Key, typename std::list<Entry_t>::iterator> mIndex;
};

// Deletes a value as soon as it is evicted.
template <typename Key, typename Value, typename RemovingPolicy = MRURemovingNoOp_t<Key, Value>>
class MRUCache_t : public MRUCacheBase_t<Key, Value, RemovingPolicy> {
public:
    explicit MRUCache_t(std::size_t capacity)
        : MRUCacheBase_t<Key, Value, RemovingPolicy>(capacity) {}

    // The key must not be cached yet.
    Value& Insert(const Key& key, AutoPtr<Value> value) {
        Value& inserted = *value;
        this->InsertImpl(key, std::move(value));
        return inserted;
    }
};

// Keeps ("parks") the last evicted value until the next eviction. So a value survives one more
// insertion, and its memory can be reused.
template <typename Key, typename Value,
          typename RemovingPolicy = PointerMRURemovingNoOp_t<Key, Value>>
class PointerMRUCache_t : public MRUCacheBase_t<Key, Value, RemovingPolicy> {
public:
    explicit PointerMRUCache_t(std::size_t capacity)
        : MRUCacheBase_t<Key, Value, RemovingPolicy>(capacity) {}

    // The key must not be cached yet. The cache owns the value from now on.
    Value& Insert(const Key& key, Value* value) {
        AutoPtr<Value> evicted = this->InsertImpl(key, AutoPtr<Value>(value));
        if (evicted) {
            mParked = std::move(evicted);
        }
        return *value;
    }

    AutoPtr<Value> TakeParked() { return std::move(mParked); }

    void clear() {
        MRUCacheBase_t<Key, Value, RemovingPolicy>::clear();
        mParked.Reset();
    }

private:
    AutoPtr<Value> mParked;
};

}  // namespace glo
