#pragma once

#include <optional>

#include "GDI/geometry.h"

namespace gdi::impl {

struct Segment_t {
    Point_t start;
    Point_t end;
};

// The part of the segment that lies in the rectangle. An end that lies inside comes back exactly.
std::optional<Segment_t> Clipped(const Segment_t& segment, const Rect_t& rect);

}  // namespace gdi::impl
