#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "UNT/core/math/splits.h"

namespace unt {

// A line on its way to becoming a part of a sublink. Its splits stay where they are on the ground.
// Here a split ends the way that has its value, and the last one lies on the last point.
struct SplitLine_t {
    std::vector<scposn_type>& points;
    Splits_t& splits;

    void Reverse();

    // Behind point `last` the line goes on to `onLink`, unless that is unset, and ends at `end`.
    void EndAt(std::size_t last, const scposn_type& onLink, const scposn_type& end);
    // The line begins at `start`, passes `onLink`, unless that is unset, and goes on with point
    // `first`.
    void StartAt(const scposn_type& start, const scposn_type& onLink, std::size_t first);

    // Makes splits of those that were found around a point before the line was cut.
    void TakeSplits(const split_spec_type& spec);

    // Puts the splits into the points, if that makes fewer than `limit` of them.
    void EncodeSplits(std::size_t limit);
};

}  // namespace unt
