#pragma once

#include <deque>
#include <set>
#include <utility>
#include <vector>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

// Containers that own the objects they point to.
namespace glo {

// Holds any container of pointers and deletes the objects when it is destroyed.
template <typename Container>
class Pointers_t : public NonCopyable_t {
public:
    Pointers_t() = default;
    ~Pointers_t() { Clear(); }
    Container& Get() { return mPointers; }
    const Container& Get() const { return mPointers; }
    void Clear() {
        for (auto* element : mPointers) {
            delete element;
        }
        mPointers.clear();
    }

private:
    Container mPointers;
};

template <typename Element>
class PointerVector_t : public NonCopyable_t {
public:
    PointerVector_t() = default;
    virtual ~PointerVector_t() = default;

    // Stores a copy of the argument's own type, so that a vector of an interface takes any of its
    // implementations.
    template <typename Actual>
    void push_back(const Actual& element) {
        push_back(AutoPtr<Actual>(new Actual(element)));
    }
    // Takes the object over and leaves the pointer empty.
    template <typename Actual>
    void push_back(AutoPtr<Actual>& element) {
        mPointers.Get().push_back(element.Get());
        element.Release();
    }
    template <typename Actual>
    void push_back(AutoPtr<Actual>&& element) {
        push_back(element);
    }
    void clear() { mPointers.Clear(); }

    bool empty() const { return mPointers.Get().empty(); }
    std::size_t size() const { return mPointers.Get().size(); }
    Element* operator[](std::size_t index) const { return mPointers.Get()[index]; }
    Element* front() const { return mPointers.Get().front(); }
    Element* back() const { return mPointers.Get().back(); }
    auto begin() const { return mPointers.Get().begin(); }
    auto end() const { return mPointers.Get().end(); }

private:
    Pointers_t<std::vector<Element*>> mPointers;
};

template <typename Element, typename Less>
class PointerSet_t : public NonCopyable_t {
public:
    using Set_t = std::set<Element*, Less>;
    using iterator = typename Set_t::iterator;

    explicit PointerSet_t(const Less& less = Less()) { mPointers.Get() = Set_t(less); }

    // Takes the object over. When an equal one is there already, the new one is deleted.
    std::pair<iterator, bool> insert(AutoPtr<Element>& element) {
        const auto result = mPointers.Get().insert(element.Get());
        if (result.second) {
            element.Release();
        } else {
            element.Reset();
        }
        return result;
    }
    // Hands the element over and gives the next position.
    iterator erase(iterator position, AutoPtr<Element>& element) {
        element.Reset(*position);
        return mPointers.Get().erase(position);
    }
    void clear() { mPointers.Clear(); }

    template <typename Key>
    iterator find(const Key& key) const {
        return mPointers.Get().find(key);
    }
    bool empty() const { return mPointers.Get().empty(); }
    std::size_t size() const { return mPointers.Get().size(); }
    iterator begin() const { return mPointers.Get().begin(); }
    iterator end() const { return mPointers.Get().end(); }

private:
    Pointers_t<Set_t> mPointers;
};

// First in, first out.
template <typename Element>
class PointerQueue_t : public NonCopyable_t {
public:
    void push(AutoPtr<Element> element) {
        mPointers.Get().push_back(element.Get());
        element.Release();
    }
    AutoPtr<Element> pop() {
        base::Assert(!empty());
        AutoPtr<Element> front(mPointers.Get().front());
        mPointers.Get().pop_front();
        return front;
    }
    void clear() { mPointers.Clear(); }
    bool empty() const { return mPointers.Get().empty(); }
    std::size_t size() const { return mPointers.Get().size(); }

private:
    Pointers_t<std::deque<Element*>> mPointers;
};

}  // namespace glo
