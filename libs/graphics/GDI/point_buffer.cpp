/*
 * Limits and thins out polylines in place, and grows lists of them.
 */
#include "GDI/point_buffer.h"

#include <algorithm>
#include <cmath>

namespace gdi {

namespace {

double SquaredLength(const Size_t& step) {
    return step.width * step.width + step.height * step.height;
}

bool Matters(const Point_t& before, const Point_t& point, const Point_t& after, double tolerance) {
    const Size_t onwards = after - point;
    const Size_t shortcut = after - before;
    // The cross product of two sides. For (0, 0), (5, 1), (10, 0) it is 10, an area of 5, so the
    // middle point stays up to a tolerance of 5.
    const double twiceTheArea =
        std::abs(onwards.height * shortcut.width - onwards.width * shortcut.height);
    return twiceTheArea >= 2 * tolerance || SquaredLength(point - before) > SquaredLength(shortcut);
}

}  // namespace

void PointBuffer_t::Clip(double lowest, double highest) {
    const auto limited = [&](double value) {
        return highest < value ? highest : std::max(value, lowest);
    };
    for (Point_t& point : *this) {
        point = {limited(point.x), limited(point.y)};
    }
}

void PointBuffer_t::Simplify(double tolerance) {
    if (tolerance == 0 || size() < 3) {
        return;
    }
    auto kept = begin();
    for (auto point = begin() + 1; point + 1 != end(); ++point) {
        // Measures from the last point kept, not from the last one visited, so that small bends
        // add up along a curve.
        if (Matters(*kept, *point, *(point + 1), tolerance)) {
            *++kept = *point;
        }
    }
    // Spares the last point, which the loop never tests.
    erase(kept + 1, end() - 1);
}

PointBuffer_t& PointBufferList_t::Append() {
    push_back(PointBuffer_t());
    return *back();
}

}  // namespace gdi
