#pragma once

#include <list>
#include <utility>
#include <vector>

#include "DOC/input.h"
#include "DOC/output.h"

// Lists of whatever has document operators: a 32-bit count, then the elements.
namespace doc {

template <typename List>
concept List_t = std::same_as<List, std::vector<typename List::value_type>> ||
    std::same_as<List, std::list<typename List::value_type>>;

// Throws base::except::OutOfRange_t when the count does not fit.
template <List_t List>
Output_t& operator<<(Output_t& out, const List& elements) {
    out << bin::impl::StoredCount(elements.size());
    for (const auto& element : elements) {
        out << element;
    }
    return out;
}

// The count may be damaged, so room is made only as elements arrive. The target changes only when
// all could be read.
template <List_t List>
Input_t& operator>>(Input_t& in, List& elements) {
    List read;
    unsigned int count = 0;
    for (in >> count; count > 0 && !in.Failed(); --count) {
        in >> read.emplace_back();
    }
    in.Deliver(std::move(read), elements);
    return in;
}

}  // namespace doc
