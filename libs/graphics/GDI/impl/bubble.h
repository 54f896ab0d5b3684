#pragma once

#include <optional>
#include <vector>

#include "GDI/canvas/path.h"
#include "GDI/geometry.h"

// The geometry of callout bubbles, in a top-down space.
namespace gdi::impl {

struct Callout_t {
    Point_t anchor;
    Size_t textSize;
    double tailGap;  // between the anchor and the tip of the tail
    double radius;   // of the corners
};

struct Bubble_t {
    Rect_t box;
    Rect_t text;
    Path_t outline;  // of the box with its tail
    bool isAtPreferredPlace;
};

// Tries the place above and to the right of the anchor, then places all round it. None when no box
// lies within the bounds and clear of the occupied ones.
std::optional<Bubble_t> PlaceBubble(const Callout_t& callout, const Rect_t& bounds,
                                    const std::vector<Rect_t>& occupied);

}  // namespace gdi::impl
