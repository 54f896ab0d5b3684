#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

#include "base/except.h"

// Small constant tables.
namespace glo {

// Translates both ways, for instance between the codes of a protocol and our enumerators. A value
// that occurs twice on one side ends the process when the table is made.
template <typename First, typename Second, typename FirstEqual = std::equal_to<First>,
          typename SecondEqual = std::equal_to<Second>>
class TwoWayLookupTable_t {
public:
    using Pair_t = std::pair<First, Second>;
    using const_iterator = typename std::vector<Pair_t>::const_iterator;

    TwoWayLookupTable_t(const Pair_t* pairs, std::size_t count) {
        InsertRange(pairs, pairs + count);
    }

    template <typename Iterator>
    void InsertRange(Iterator first, Iterator last) {
        for (; first != last; ++first) {
            if (FindByFirst(first->first) != end() || FindBySecond(first->second) != end()) {
                throw base::except::Assert_t(__FILE__, __LINE__);
            }
            mPairs.push_back(*first);
        }
    }

    // The pair with that value, or `end()`.
    const_iterator FindByFirst(const First& value) const {
        return std::find_if(begin(), end(),
                            [&](const Pair_t& pair) { return FirstEqual()(pair.first, value); });
    }
    const_iterator FindBySecond(const Second& value) const {
        return std::find_if(begin(), end(),
                            [&](const Pair_t& pair) { return SecondEqual()(pair.second, value); });
    }

    // The pairs, in the order in which they were given.
    const_iterator begin() const { return mPairs.begin(); }
    const_iterator end() const { return mPairs.end(); }

private:
    std::vector<Pair_t> mPairs;
};

// Values by key, with a default for unknown keys. Of pairs with the same key the first counts. A
// value may be a table of its own.
template <typename Key, typename Value>
class LookupTable_t {
public:
    using Pair_t = std::pair<Key, Value>;

    LookupTable_t(const Value& otherwise, const Pair_t* pairs, std::size_t count)
        : LookupTable_t(otherwise, std::vector<Pair_t>(pairs, pairs + count)) {}
    LookupTable_t(const Value& otherwise, std::vector<Pair_t> pairs)
        : mOtherwise(otherwise), mPairs(std::move(pairs)) {
        std::stable_sort(mPairs.begin(), mPairs.end(),
                         [](const Pair_t& a, const Pair_t& b) { return a.first < b.first; });
    }

    const Value& find(const Key& key) const {
        const auto pair = std::lower_bound(
            mPairs.begin(), mPairs.end(), key,
            [](const Pair_t& pair, const Key& wanted) { return pair.first < wanted; });
        return pair == mPairs.end() || key < pair->first ? mOtherwise : pair->second;
    }

private:
    Value mOtherwise;
    std::vector<Pair_t> mPairs;
};

}  // namespace glo
