#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

namespace thr {
class Stack_t;
}

// The filter belongs to the map products above the engine, hence its namespace. It lives here
// because every work area holds three.
namespace mpl {

// A feature type and some of its subtypes. Subtype numbers count modulo 32.
struct FilterElement_t {
    static constexpr std::uint32_t gcAllSubtypes = 0xFFFFFFFF;

    static constexpr std::uint32_t BitOf(std::uint8_t subtype) { return 1u << subtype % 32; }
    static FilterElement_t Whole(std::uint16_t type);  // with every subtype

    FilterElement_t() = default;
    FilterElement_t(std::uint16_t type, std::uint8_t subtype);
    FilterElement_t(std::uint16_t type, std::span<const std::uint8_t> subtypeList);
    FilterElement_t(std::uint16_t type, std::initializer_list<std::uint8_t> subtypeList);

    void insert(std::uint32_t bits) { subtypes |= bits; }
    void erase(std::uint32_t bits) { subtypes &= ~bits; }
    void All() { subtypes = gcAllSubtypes; }
    bool has(std::uint8_t subtype) const { return (subtypes & BitOf(subtype)) != 0; }
    bool empty() const { return subtypes == 0; }

    // `other` must have the same type.
    FilterElement_t& operator+=(const FilterElement_t& other);

    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

    friend bool operator==(const FilterElement_t&, const FilterElement_t&) = default;

    std::uint16_t type = 0;
    std::uint32_t subtypes = 0;  // bit n stands for subtype n
};

// Says which features a query is about: those of the listed types, or all but those.
//
// An empty filter passes everything in either mode, also one that erase() has emptied.
class Filter_t {
public:
    enum Clusive_t : std::uint32_t { Exclusive = 0, Inclusive = 1 };

    // The order of the elements.
    struct ListPredicate_t {
        bool operator()(const FilterElement_t& a, const FilterElement_t& b) const {
            return a.type < b.type;
        }
    };
    using const_iterator = std::vector<FilterElement_t>::const_iterator;

    Filter_t() = default;
    explicit Filter_t(Clusive_t mode) : mMode(mode) {}
    Filter_t(Clusive_t mode, const FilterElement_t& element);
    // Every subtype of the types from `first` to `last`, both included.
    Filter_t(Clusive_t mode, std::uint16_t first, std::uint16_t last);
    // Of two elements of one type the first counts; they are not merged.
    Filter_t(Clusive_t mode, std::span<const FilterElement_t> elements);
    Filter_t(Clusive_t mode, std::initializer_list<FilterElement_t> elements);

    std::size_t size() const { return mElements.size(); }
    bool empty() const { return mElements.empty(); }
    bool exclusive() const { return mMode == Exclusive; }
    const_iterator begin() const { return mElements.begin(); }  // by ascending type
    const_iterator end() const { return mElements.end(); }

    // An exclusive filter that lists only some subtypes of the type does not have the type.
    bool has(std::uint16_t type) const;
    bool has(std::uint16_t type, std::uint8_t subtype) const {
        return empty() || Lists(type, subtype) != exclusive();
    }

    // insert() and erase() take a type without a subtype for all of its subtypes. An element that
    // loses its last subtype goes.
    void insert(const FilterElement_t& element);
    void insert(std::uint16_t type) { insert(FilterElement_t::Whole(type)); }
    void insert(std::uint16_t type, std::uint8_t subtype) {
        insert(FilterElement_t(type, subtype));
    }
    void erase(const FilterElement_t& element);
    void erase(std::uint16_t type) { erase(FilterElement_t::Whole(type)); }
    void erase(std::uint16_t type, std::uint8_t subtype) { erase(FilterElement_t(type, subtype)); }

    void clear() { mElements.clear(); }  // the mode stays
    void make_inclusive() { mMode = Inclusive; }
    void make_exclusive() { mMode = Exclusive; }

    // Inserts the elements of a filter of the same mode, and erases those of the other mode.
    Filter_t operator+=(const Filter_t& other);
    // `other` must have the same mode.
    Filter_t operator+(const Filter_t& other) const;

    bool Equals(const Filter_t& other) const { return *this == other; }
    friend bool operator==(const Filter_t&, const Filter_t&) = default;

    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

private:
    const FilterElement_t* Find(std::uint16_t type) const;
    bool Lists(std::uint16_t type, std::uint8_t subtype) const;

    Clusive_t mMode = Exclusive;
    std::vector<FilterElement_t> mElements;  // sorted, one at most for each type
};

thr::Stack_t& operator<<(thr::Stack_t& stack, const FilterElement_t& element);
thr::Stack_t& operator>>(thr::Stack_t& stack, FilterElement_t& element);
thr::Stack_t& operator<<(thr::Stack_t& stack, const Filter_t& filter);
thr::Stack_t& operator>>(thr::Stack_t& stack, Filter_t& filter);

}  // namespace mpl
