#pragma once

#include <span>
#include <vector>

#include "GDI/geometry.h"

namespace gdi {

// An outline of lines and cubic curves, in any number of separate pieces.
class Path_t {
public:
    // A curve is two control points and then its end.
    enum class Step_t { Move, Line, Control, Curve, Close };
    struct Element_t {
        Step_t step;
        Point_t point;
    };

    void MoveTo(const Point_t& point) { mElements.push_back({Step_t::Move, point}); }
    void LineTo(const Point_t& point);  // begins there, if no piece is open
    void CurveTo(const Point_t& control1, const Point_t& control2, const Point_t& end);
    void Close();

    // Part of an ellipse, joined to the open piece by a line. Angles are radians, from the x axis
    // towards the y axis; the arc runs towards greater or smaller ones, at most once round.
    void AddArc(const Point_t& centre, const Size_t& radii, double start, double end,
                bool increasing);
    void AddPolyline(std::span<const Point_t> points);

    static Path_t Polygon(std::span<const Point_t> points);
    static Path_t Line(const Point_t& from, const Point_t& to);
    static Path_t Rectangle(const Rect_t& rect);
    static Path_t Ellipse(const Point_t& centre, const Size_t& radii);

    bool IsEmpty() const { return mElements.empty(); }
    void Clear() { mElements.clear(); }
    const std::vector<Element_t>& Elements() const { return mElements; }

private:
    bool HasOpenPiece() const { return !IsEmpty() && mElements.back().step != Step_t::Close; }

    std::vector<Element_t> mElements;
};

// Adds a piece for each buffer: an open one, or a closed one for a polygon.
void AddPolyPolylineToPath(Path_t& path, const PointBufferList_t& lines);
void AddPolyPolygonToPath(Path_t& path, const PointBufferList_t& rings);

// Adds one corner; all four in this order make a rounded rectangle. A radius that is too large is
// not cut down.
void AddRoundRectangleTopLeftCorner(Path_t& path, const Rect_t& rect, double radius);
void AddRoundRectangleTopRightCorner(Path_t& path, const Rect_t& rect, double radius);
void AddRoundRectangleBottomRightCorner(Path_t& path, const Rect_t& rect, double radius);
void AddRoundRectangleBottomLeftCorner(Path_t& path, const Rect_t& rect, double radius);

}  // namespace gdi
