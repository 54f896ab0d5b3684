#include "GDI/impl/segment.h"

#include <algorithm>

namespace gdi::impl {

namespace {

// A stretch of a segment, in fractions of its length. It is narrowed edge by edge, after Liang and
// Barsky.
struct Stretch_t {
    double first = 0;
    double last = 1;

    // Keeps what lies on the inner side of an edge. The segment starts `room` inside of it and
    // moves `outwards` towards it; both may be negative. False when nothing is left.
    bool KeepInside(double room, double outwards) {
        if (outwards < 0) {
            first = std::max(first, room / outwards);
        } else if (outwards > 0) {
            last = std::min(last, room / outwards);
        } else if (room < 0) {
            return false;
        }
        return first <= last;
    }
};

}  // namespace

std::optional<Segment_t> Clipped(const Segment_t& segment, const Rect_t& rect) {
    const Point_t& start = segment.start;
    const Size_t step = segment.end - start;
    Stretch_t inside;
    if (!inside.KeepInside(start.x - rect.GetLeft(), -step.width) ||
        !inside.KeepInside(rect.GetRight() - start.x, step.width) ||
        !inside.KeepInside(start.y - rect.GetTop(), -step.height) ||
        !inside.KeepInside(rect.GetBottom() - start.y, step.height)) {
        return std::nullopt;
    }
    const auto at = [&](double fraction) {
        return start + Size_t(fraction * step.width, fraction * step.height);
    };
    return Segment_t{inside.first > 0 ? at(inside.first) : start,
                     inside.last < 1 ? at(inside.last) : segment.end};
}

}  // namespace gdi::impl
