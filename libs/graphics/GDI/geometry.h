#pragma once

#include <vector>

namespace thr {
class Stack_t;
}

// Points, sizes and rectangles of the plane. "Top" is the side with the smaller y.
namespace gdi {

class PointBuffer_t;
class PointBufferList_t;

struct Point_t {
    double x = 0;
    double y = 0;

    friend constexpr bool operator==(const Point_t&, const Point_t&) = default;
};

struct Size_t {
    constexpr Size_t() = default;
    constexpr Size_t(double width, double height) : width(width), height(height) {}

    friend constexpr bool operator==(const Size_t&, const Size_t&) = default;

    double width = 0;
    double height = 0;
};

constexpr Size_t operator-(const Size_t& size) {
    return {-size.width, -size.height};
}
constexpr Size_t operator-(const Point_t& to, const Point_t& from) {
    return {to.x - from.x, to.y - from.y};
}
constexpr Point_t operator+(const Point_t& point, const Size_t& step) {
    return {point.x + step.width, point.y + step.height};
}
constexpr Point_t operator-(const Point_t& point, const Size_t& step) {
    return point + -step;
}
constexpr Point_t& operator+=(Point_t& point, const Size_t& step) {
    return point = point + step;
}
constexpr Point_t& operator-=(Point_t& point, const Size_t& step) {
    return point = point - step;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Size_t& size);
thr::Stack_t& operator>>(thr::Stack_t& stack, Size_t& size);

// A rectangle with its edges. Width and height may be negative; members take them as they are,
// unless they say that they normalise.
//
// There is no null rectangle: (0, 0, 0, 0) is the origin, and counts as that in a union.
struct Rect_t {
    constexpr Rect_t() = default;
    constexpr Rect_t(double x, double y, double width, double height)
        : x(x), y(y), width(width), height(height) {}
    constexpr Rect_t(const Point_t& origin, const Size_t& size)
        : Rect_t(origin.x, origin.y, size.width, size.height) {}
    constexpr Rect_t(const Point_t& topLeft, const Point_t& bottomRight)
        : Rect_t(topLeft, bottomRight - topLeft) {}

    constexpr double GetLeft() const { return x; }
    constexpr double GetTop() const { return y; }
    constexpr double GetRight() const { return x + width; }
    constexpr double GetBottom() const { return y + height; }
    constexpr Point_t TopLeft() const { return {x, y}; }
    constexpr Point_t TopRight() const { return {GetRight(), y}; }
    constexpr Point_t BottomRight() const { return {GetRight(), GetBottom()}; }
    constexpr Point_t BottomLeft() const { return {x, GetBottom()}; }
    constexpr Point_t CenterPoint() const { return {x + width / 2, y + height / 2}; }
    constexpr Size_t Size() const { return {width, height}; }

    constexpr bool IsEmptyArea() const { return width == 0 || height == 0; }
    constexpr bool Equals(const Rect_t& other) const { return *this == other; }
    friend constexpr bool operator==(const Rect_t&, const Rect_t&) = default;

    bool Contains(const Point_t& point) const;
    bool Contains(const Rect_t& other) const;

    void Offset(double dx, double dy);
    void Offset(const Point_t& by) { Offset(by.x, by.y); }
    void DeflateRect(double left, double top, double right, double bottom);
    void NormalizeRect();                // the same area, without a negative width or height
    void Inflate(double dx, double dy);  // normalises, then moves every edge outwards
    void Inflate(const Size_t& by) { Inflate(by.width, by.height); }

    // Normalises both rectangles first. Two that only touch do intersect, in a line or a point.
    void Union(const Rect_t& other);
    void Intersect(const Rect_t& other);  // all zeros when they have nothing in common
    bool IntersectsWith(const Rect_t& other) const;
    bool IntersectsAny(const std::vector<Rect_t>& others) const;

    void Clip(Point_t& point) const;  // moves it to the nearest place inside
    // Appends the pieces of the line that lie inside, each as a buffer of its own.
    void ClipPolyline(const PointBuffer_t& line, PointBufferList_t& pieces) const;

    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;
};

}  // namespace gdi
