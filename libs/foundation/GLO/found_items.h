#pragma once

#include <cstddef>
#include <iterator>
#include <memory>
#include <utility>

#include "GLO/auto_ptr.h"

// The results of a search, found one by one as a loop asks for them.
//
//     for (const Area_t& area : map.FindAreas(criteria)) ...
//
// The searched object provides two functions: one starts a search and returns the first item, the
// other replaces it with the next item, or with nothing at the end. `State` holds what the search
// must remember between the calls.
namespace glo {

template <typename Source, typename Item, typename State, typename Criteria>
class GetFirst_t {
public:
    using Operation_t = AutoPtr<Item> (Source::*)(State&, const Criteria&) const;

    GetFirst_t(const Source& source, Operation_t operation)
        : mSource(&source), mOperation(operation) {}
    AutoPtr<Item> operator()(State& state, const Criteria& criteria) const {
        return (mSource->*mOperation)(state, criteria);
    }

private:
    const Source* mSource;
    Operation_t mOperation;
};

template <typename Source, typename Item, typename State>
class GetNext_t {
public:
    using Operation_t = void (Source::*)(AutoPtr<Item>&, State&) const;

    GetNext_t() = default;
    GetNext_t(const Source& source, Operation_t operation)
        : mSource(&source), mOperation(operation) {}
    void operator()(AutoPtr<Item>& item, State& state) const {
        (mSource->*mOperation)(item, state);
    }

private:
    const Source* mSource = nullptr;
    Operation_t mOperation = nullptr;
};

// An iterator that owns its current result. A copy continues the search independently.
template <typename Item, typename State, typename Criteria, typename First, typename Next>
class SearchIter_t {
public:
    using iterator_category = std::input_iterator_tag;
    using value_type = Item;
    using difference_type = std::ptrdiff_t;
    using pointer = Item*;
    using reference = Item&;

    SearchIter_t() = default;  // the end of every search
    SearchIter_t(const Criteria& criteria, const First& getFirst, const Next& getNext)
        : mGetNext(getNext), mItem(getFirst(mState, criteria)) {}
    SearchIter_t(const SearchIter_t& other)
        : mGetNext(other.mGetNext),
          mState(other.mState),
          mItem(other.mItem ? new Item(*other.mItem) : nullptr) {}
    SearchIter_t(SearchIter_t&&) noexcept = default;
    SearchIter_t& operator=(SearchIter_t other) noexcept {
        std::swap(mGetNext, other.mGetNext);
        std::swap(mState, other.mState);
        std::swap(mItem, other.mItem);
        return *this;
    }

    Item& operator*() const { return *mItem; }
    Item* operator->() const { return mItem.Get(); }
    SearchIter_t& operator++() {
        mGetNext(mItem, mState);
        return *this;
    }
    void operator++(int) { ++*this; }
    void Destroy() { mItem.Reset(); }

    bool operator==(const SearchIter_t& other) const { return mItem.Get() == other.mItem.Get(); }

private:
    Next mGetNext;
    State mState{};
    AutoPtr<Item> mItem;
};

// The constructor starts the search: it finds the first item, and throws when the search can't
// start.
template <typename Source, typename Item, typename State, typename Criteria>
class FoundItems_t {
public:
    using First_t = GetFirst_t<Source, Item, State, Criteria>;
    using Next_t = GetNext_t<Source, Item, State>;
    using iterator = SearchIter_t<Item, State, Criteria, First_t, Next_t>;

    FoundItems_t(const Source& source, const Criteria& criteria,
                 typename First_t::Operation_t getFirst, typename Next_t::Operation_t getNext)
        : mBegin(criteria, First_t(source, getFirst), Next_t(source, getNext)) {}

    iterator begin() const { return mBegin; }
    iterator end() const { return {}; }
    bool empty() const { return mBegin == iterator(); }

private:
    iterator mBegin;
};

}  // namespace glo
