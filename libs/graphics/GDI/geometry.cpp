/*
 * Does the arithmetic of rectangles, and passes sizes over a stack. Unions and intersections work
 * on normalised copies, so their operands may have negative sides, whereas Contains, Offset and
 * Clip take the sides as they are. A polyline is cut one segment at a time, and the cut segments
 * are joined again where they meet.
 */
#include "GDI/geometry.h"

#include <algorithm>
#include <optional>

#include "GDI/impl/segment.h"
#include "GDI/point_buffer.h"
#include "THR/stack.h"

namespace gdi {

namespace {

Rect_t Normalized(Rect_t rect) {
    rect.NormalizeRect();
    return rect;
}

std::optional<Rect_t> Intersection(const Rect_t& first, const Rect_t& second) {
    const Rect_t a = Normalized(first);
    const Rect_t b = Normalized(second);
    // Inclusive on every side, so touching counts. A NaN fails its comparison, and then nothing
    // meets.
    const bool meet =
        a.x <= b.GetRight() && b.x <= a.GetRight() && a.y <= b.GetBottom() && b.y <= a.GetBottom();
    if (!meet) {
        return std::nullopt;
    }
    return Rect_t(
        Point_t{std::max(a.x, b.x), std::max(a.y, b.y)},
        Point_t{std::min(a.GetRight(), b.GetRight()), std::min(a.GetBottom(), b.GetBottom())});
}

}  // namespace

thr::Stack_t& operator<<(thr::Stack_t& stack, const Size_t& size) {
    return stack << size.width << size.height;
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Size_t& size) {
    // A stack gives back the last value first, so the height comes off before the width.
    return stack >> size.height >> size.width;
}

bool Rect_t::Contains(const Point_t& point) const {
    // With a negative side the right or bottom edge lies before the left or top one, so no point
    // fits.
    return x <= point.x && point.x <= GetRight() && y <= point.y && point.y <= GetBottom();
}

bool Rect_t::Contains(const Rect_t& other) const {
    return Contains(other.TopLeft()) && Contains(other.BottomRight());
}

void Rect_t::Offset(double dx, double dy) {
    x += dx;
    y += dy;
}

void Rect_t::DeflateRect(double left, double top, double right, double bottom) {
    Offset(left, top);
    // Taking more than there is leaves a negative side: a width of 10 less 6 and 6 becomes -2.
    width -= left + right;
    height -= top + bottom;
}

void Rect_t::NormalizeRect() {
    if (width < 0) {
        // Moves the origin before the sign is lost: x 10 with width -6 becomes x 4 with width 6.
        x += width;
        width = -width;
    }
    if (height < 0) {
        y += height;
        height = -height;
    }
}

void Rect_t::Inflate(double dx, double dy) {
    NormalizeRect();
    DeflateRect(-dx, -dy, -dx, -dy);
}

void Rect_t::Union(const Rect_t& other) {
    const Rect_t a = Normalized(*this);
    const Rect_t b = Normalized(other);
    *this = Rect_t(
        Point_t{std::min(a.x, b.x), std::min(a.y, b.y)},
        Point_t{std::max(a.GetRight(), b.GetRight()), std::max(a.GetBottom(), b.GetBottom())});
}

void Rect_t::Intersect(const Rect_t& other) {
    *this = Intersection(*this, other).value_or(Rect_t());
}

bool Rect_t::IntersectsWith(const Rect_t& other) const {
    return Intersection(*this, other).has_value();
}

bool Rect_t::IntersectsAny(const std::vector<Rect_t>& others) const {
    return std::ranges::any_of(others, [&](const Rect_t& other) { return IntersectsWith(other); });
}

void Rect_t::Clip(Point_t& point) const {
    // With the coordinate as the first argument, NaN stays NaN.
    point.x = std::max(std::min(point.x, GetRight()), x);
    point.y = std::max(std::min(point.y, GetBottom()), y);
}

void Rect_t::ClipPolyline(const PointBuffer_t& line, PointBufferList_t& pieces) const {
    // A single point has no segment, so the loop below would miss it.
    if (line.size() == 1 && Contains(line.front())) {
        pieces.Append().push_back(line.front());
    }
    PointBuffer_t* piece = nullptr;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const std::optional<impl::Segment_t> inside = impl::Clipped({line[i - 1], line[i]}, *this);
        if (!inside) {
            // Forgets the piece, so that a line coming back through the very point where it left
            // still starts a new one.
            piece = nullptr;
            continue;
        }
        // Two neighbouring segments can also leave and return at different places, with their
        // shared corner outside. The ends then differ, and a new piece begins.
        if (piece == nullptr || piece->back() != inside->start) {
            piece = &pieces.Append();
            piece->push_back(inside->start);
        }
        piece->push_back(inside->end);
    }
}

}  // namespace gdi
