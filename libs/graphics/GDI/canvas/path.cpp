/*
 * Builds outlines as a flat list of steps that others read through Elements(). Whether a piece is
 * open depends only on the last step in mElements, so the order of calls decides what gets joined.
 * Arcs become cubic curves of at most a quarter turn, and ellipses and rounded corners are made of
 * arcs. Each arc is joined to an open piece by a line, which gives a rounded rectangle its sides;
 * the caller closes the last one.
 */
#include "GDI/canvas/path.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "GDI/point_buffer.h"

namespace gdi {

namespace {

constexpr double cFullTurn = 2 * std::numbers::pi;
constexpr double cQuarterTurn = cFullTurn / 4;

// How far one turns from an angle up to another.
double TurnBetween(double from, double to) {
    // An end more than a full turn ahead is cut to one turn; an end below the start is raised by
    // whole turns. From 270 to 0 degrees the difference is -270, the floor gives -1, and the
    // result is 90.
    const double turn = to - from;
    return turn >= 0 ? std::min(turn, cFullTurn) : turn - cFullTurn * std::floor(turn / cFullTurn);
}

void AddCorner(Path_t& path, const Point_t& centre, double radius, int quarter) {
    path.AddArc(centre, {radius, radius}, quarter * cQuarterTurn, (quarter + 1) * cQuarterTurn,
                true);
}

}  // namespace

void Path_t::LineTo(const Point_t& point) {
    mElements.push_back({HasOpenPiece() ? Step_t::Line : Step_t::Move, point});
}

void Path_t::CurveTo(const Point_t& control1, const Point_t& control2, const Point_t& end) {
    mElements.push_back({Step_t::Control, control1});
    mElements.push_back({Step_t::Control, control2});
    mElements.push_back({Step_t::Curve, end});
}

void Path_t::Close() {
    // On an empty or closed path nothing is added, so a polygon without points stays empty.
    if (HasOpenPiece()) {
        mElements.push_back({Step_t::Close, {}});
    }
}

void Path_t::AddArc(const Point_t& centre, const Size_t& radii, double start, double end,
                    bool increasing) {
    const double turn = increasing ? TurnBetween(start, end) : -TurnBetween(end, start);
    // Negated so that NaN angles end here too, before the path is touched.
    if (!(std::abs(turn) <= cFullTurn)) {
        return;
    }
    // The place at an angle, moved along the tangent there.
    const auto at = [&](double angle, double along = 0) {
        return centre + Size_t(radii.width * (std::cos(angle) - along * std::sin(angle)),
                               radii.height * (std::sin(angle) + along * std::cos(angle)));
    };
    LineTo(at(start));
    // One curve follows a circle closely for up to a quarter of it.
    const int curves = static_cast<int>(std::ceil(std::abs(turn) / cQuarterTurn));
    for (int i = 0; i < curves; ++i) {
        const double from = start + turn * i / curves;
        const double to = start + turn * (i + 1) / curves;
        // About 0.552 of the radius for a quarter turn. It is negative when angles decrease, which
        // keeps the control points between the two ends.
        const double handle = 4.0 / 3 * std::tan((to - from) / 4);
        CurveTo(at(from, handle), at(to, -handle), at(to));
    }
}

void Path_t::AddPolyline(std::span<const Point_t> points) {
    // Begins a new piece even when one is open, unlike LineTo.
    Step_t step = Step_t::Move;
    for (const Point_t& point : points) {
        mElements.push_back({step, point});
        step = Step_t::Line;
    }
}

Path_t Path_t::Polygon(std::span<const Point_t> points) {
    Path_t path;
    path.mElements.reserve(points.size() + 1);
    path.AddPolyline(points);
    path.Close();
    return path;
}

Path_t Path_t::Line(const Point_t& from, const Point_t& to) {
    Path_t path;
    path.mElements = {{Step_t::Move, from}, {Step_t::Line, to}};
    return path;
}

Path_t Path_t::Rectangle(const Rect_t& rect) {
    const Point_t corners[] = {rect.TopLeft(), rect.TopRight(), rect.BottomRight(),
                               rect.BottomLeft()};
    return Polygon(corners);
}

Path_t Path_t::Ellipse(const Point_t& centre, const Size_t& radii) {
    Path_t path;
    path.AddArc(centre, radii, 0, cFullTurn, true);
    path.Close();
    return path;
}

void AddPolyPolylineToPath(Path_t& path, const PointBufferList_t& lines) {
    for (const PointBuffer_t* line : lines) {
        path.AddPolyline(*line);
    }
}

void AddPolyPolygonToPath(Path_t& path, const PointBufferList_t& rings) {
    for (const PointBuffer_t* ring : rings) {
        path.AddPolyline(*ring);
        path.Close();
    }
}

void AddRoundRectangleTopLeftCorner(Path_t& path, const Rect_t& rect, double radius) {
    // Quarter 2 runs from 180 to 270 degrees: from the left side to the top, with y growing
    // downwards.
    AddCorner(path, rect.TopLeft() + Size_t(radius, radius), radius, 2);
}

void AddRoundRectangleTopRightCorner(Path_t& path, const Rect_t& rect, double radius) {
    AddCorner(path, rect.TopRight() + Size_t(-radius, radius), radius, 3);
}

void AddRoundRectangleBottomRightCorner(Path_t& path, const Rect_t& rect, double radius) {
    AddCorner(path, rect.BottomRight() + Size_t(-radius, -radius), radius, 0);
}

void AddRoundRectangleBottomLeftCorner(Path_t& path, const Rect_t& rect, double radius) {
    AddCorner(path, rect.BottomLeft() + Size_t(radius, -radius), radius, 1);
}

}  // namespace gdi
