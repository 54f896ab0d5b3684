#pragma once

#include <vector>

#include "RTE/transit/search/entry.h"

// What a transit search hands to the solution.
namespace unt {

// One side's part of the way, from where the sides met back to that side's seed. The entries are
// copies, and their pointers are null.
using HalfWay_t = std::vector<_rte_multi_entry_type>;

// Both halves begin with the same place. Departing at a time, the timed half ends at the origin;
// arriving by one, at the destination.
struct FoundWay_t {
    HalfWay_t timed, walking;
};

}  // namespace unt
