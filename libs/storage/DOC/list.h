#pragma once

#include <utility>
#include <vector>

#include "DOC/input.h"
#include "DOC/output.h"

// Lists of whatever has document operators: a 32-bit count, then the elements.
namespace doc {

// Throws base::except::OutOfRange_t when the count does not fit.
template <typename Element>
Output_t& operator<<(Output_t& out, const std::vector<Element>& elements) {
    out << bin::impl::StoredCount(elements.size());
    for (const Element& element : elements) {
        out << element;
    }
    return out;
}

// The count may be damaged, so room is made only as elements arrive. The target changes only when
// all could be read.
template <typename Element>
Input_t& operator>>(Input_t& in, std::vector<Element>& elements) {
    std::vector<Element> read;
    unsigned int count = 0;
    for (in >> count; count > 0 && !in.Failed(); --count) {
        in >> read.emplace_back();
    }
    in.Deliver(std::move(read), elements);
    return in;
}

}  // namespace doc
