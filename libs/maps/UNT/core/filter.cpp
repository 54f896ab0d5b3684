/*
 * Decides by type and subtype which features pass, from a sorted list with a 32-bit mask of
 * subtypes for each type. Lookups and edits find their element by binary search, so whatever
 * changes the list must keep it sorted and free of duplicates. Filters travel on a stack that
 * gives back the last value first, hence Pop() reads in the reverse order of Push().
 */
#include "UNT/core/filter.h"

#include <algorithm>

#include "THR/stack.h"
#include "base/except.h"

namespace mpl {
namespace {

// Where the element of the type is, or belongs.
template <typename Elements>
auto PlaceOf(Elements& elements, std::uint16_t type) {
    // The predicate compares types alone, so the mask of the sought element doesn't matter.
    // Without a match this is the next higher type or the end, which callers must rule out before
    // they use it.
    return std::lower_bound(elements.begin(), elements.end(), FilterElement_t::Whole(type),
                            Filter_t::ListPredicate_t());
}

}  // namespace

FilterElement_t FilterElement_t::Whole(std::uint16_t type) {
    FilterElement_t element(type, 0);
    element.All();
    return element;
}

FilterElement_t::FilterElement_t(std::uint16_t type, std::uint8_t subtype)
    : type(type), subtypes(BitOf(subtype)) {}

FilterElement_t::FilterElement_t(std::uint16_t type, std::span<const std::uint8_t> subtypeList)
    : type(type) {
    for (const std::uint8_t subtype : subtypeList) {
        insert(BitOf(subtype));
    }
}

FilterElement_t::FilterElement_t(std::uint16_t type,
                                 std::initializer_list<std::uint8_t> subtypeList)
    : FilterElement_t(type, std::span(subtypeList)) {}

FilterElement_t& FilterElement_t::operator+=(const FilterElement_t& other) {
    base::Assert(other.type == type);
    insert(other.subtypes);
    return *this;
}

void FilterElement_t::Push(thr::Stack_t& stack) const {
    stack << subtypes << type;
}

void FilterElement_t::Pop(thr::Stack_t& stack) {
    stack >> type >> subtypes;
}

Filter_t::Filter_t(Clusive_t mode, const FilterElement_t& element)
    : mMode(mode), mElements{element} {}

Filter_t::Filter_t(Clusive_t mode, std::uint16_t first, std::uint16_t last) : mMode(mode) {
    // The counter is wider than the type: with 16 bits it would wrap from 0xFFFF to 0 and the loop
    // would not end when `last` is 0xFFFF. If `first` is above `last`, the filter stays empty.
    for (std::uint32_t type = first; type <= last; ++type) {
        insert(static_cast<std::uint16_t>(type));
    }
}

Filter_t::Filter_t(Clusive_t mode, std::span<const FilterElement_t> elements) : mMode(mode) {
    for (const FilterElement_t& element : elements) {
        // Asks first because insert() would merge the masks: of {0x21, 1} and {0x21, 2}, subtype 1
        // alone is kept.
        if (Find(element.type) == nullptr) {
            insert(element);
        }
    }
}

Filter_t::Filter_t(Clusive_t mode, std::initializer_list<FilterElement_t> elements)
    : Filter_t(mode, std::span(elements)) {}

bool Filter_t::has(std::uint16_t type) const {
    // A listed type passes if the mode is inclusive, an unlisted one if it is exclusive. Without
    // the test for empty(), an empty inclusive filter would pass nothing.
    return empty() || (Find(type) != nullptr) != exclusive();
}

void Filter_t::insert(const FilterElement_t& element) {
    const auto place = PlaceOf(mElements, element.type);
    if (place != mElements.end() && place->type == element.type) {
        *place += element;
    } else {
        // The place is that of the next higher type, so 7 goes between 3 and 0x21 and the order
        // holds.
        mElements.insert(place, element);
    }
}

void Filter_t::erase(const FilterElement_t& element) {
    const auto place = PlaceOf(mElements, element.type);
    if (place == mElements.end() || place->type != element.type) {
        return;
    }
    place->erase(element.subtypes);
    // Left in the list with an empty mask, the type would still count as listed in has(type) and
    // in size().
    if (place->empty()) {
        mElements.erase(place);
    }
}

Filter_t Filter_t::operator+=(const Filter_t& other) {
    for (const FilterElement_t& element : other) {
        if (other.mMode == mMode) {
            insert(element);
        } else {
            // What one mode lists, the other shuts out. Inclusive with all of 0x20, plus exclusive
            // with subtype 5 of 0x20, leaves 0x20 without subtype 5.
            erase(element);
        }
    }
    return *this;
}

Filter_t Filter_t::operator+(const Filter_t& other) const {
    base::Assert(other.mMode == mMode);
    return Filter_t(*this) += other;
}

void Filter_t::Push(thr::Stack_t& stack) const {
    stack << mMode;
    for (const FilterElement_t& element : mElements) {
        stack << element;
    }
    // The count goes last because Pop() needs it first, to know how many elements to take before
    // the mode.
    stack << std::uint64_t{size()};
}

void Filter_t::Pop(thr::Stack_t& stack) {
    clear();
    std::uint64_t count = 0;
    for (stack >> count; count > 0; --count) {
        FilterElement_t element;
        stack >> element;
        // The elements come back with the highest type first; insert() restores the ascending
        // order.
        insert(element);
    }
    stack >> mMode;
}

const FilterElement_t* Filter_t::Find(std::uint16_t type) const {
    const auto place = PlaceOf(mElements, type);
    // The pointer leads into the vector, so it holds until the list next changes.
    return place != mElements.end() && place->type == type ? &*place : nullptr;
}

bool Filter_t::Lists(std::uint16_t type, std::uint8_t subtype) const {
    const FilterElement_t* const element = Find(type);
    return element != nullptr && element->has(subtype);
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const FilterElement_t& element) {
    element.Push(stack);
    return stack;
}

thr::Stack_t& operator>>(thr::Stack_t& stack, FilterElement_t& element) {
    element.Pop(stack);
    return stack;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Filter_t& filter) {
    filter.Push(stack);
    return stack;
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Filter_t& filter) {
    filter.Pop(stack);
    return stack;
}

}  // namespace mpl
