#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>
#include <unordered_map>
#include <vector>

#include "GLO/polygon.h"
#include "base/except.h"

namespace {

using ClipperLib::cInt;

// The clipping library counts in whole numbers, so vertices are moved onto a grid. Its steps are a
// power of two, which keeps whole numbers exact, and nearly as fine as the numbers themselves.
// Coordinates that were given come back unchanged; only those of new corners are rounded.
class Grid_t {
public:
    explicit Grid_t(double largest) { std::frexp(largest, &mExponent); }

    ClipperLib::Path Path(const gpc_vertex_list& contour) {
        ClipperLib::Path path;
        for (int i = 0; i < contour.count; ++i) {
            path.emplace_back(Step(contour.vertices[i].x), Step(contour.vertices[i].y));
        }
        return path;
    }

    std::vector<gpc_vertex> Vertices(const ClipperLib::Path& path) const {
        std::vector<gpc_vertex> vertices;
        for (const ClipperLib::IntPoint& point : path) {
            vertices.push_back({Coordinate(point.X), Coordinate(point.Y)});
        }
        return vertices;
    }

private:
    static constexpr int cBits = 50;

    cInt Step(double coordinate) {
        if (!std::isfinite(coordinate)) {
            throw base::except::OutOfRange_t(__FILE__, __LINE__, L"a vertex lies nowhere");
        }
        const cInt step = std::llround(std::ldexp(coordinate, cBits - mExponent));
        mGiven.emplace(step, coordinate);
        return step;
    }

    double Coordinate(cInt step) const {
        const auto given = mGiven.find(step);
        return given != mGiven.end() ? given->second
                                     : std::ldexp(static_cast<double>(step), mExponent - cBits);
    }

    int mExponent = 0;
    std::unordered_map<cInt, double> mGiven;
};

double LargestCoordinate(const gpc_polygon& polygon) {
    gpc_vertex maximum{};
    gpc_vertex minimum{};
    gpc_polygon_extents(&polygon, &maximum, &minimum);
    return std::max(std::max(std::abs(maximum.x), std::abs(maximum.y)),
                    std::max(std::abs(minimum.x), std::abs(minimum.y)));
}

ClipperLib::Paths Paths(Grid_t& grid, const gpc_polygon& polygon) {
    ClipperLib::Paths paths;
    for (int i = 0; i < polygon.count; ++i) {
        paths.push_back(grid.Path(polygon.contours[i]));
    }
    return paths;
}

ClipperLib::ClipType ClipType(gpc_operation operation) {
    switch (operation) {
        case gpc_difference:
            return ClipperLib::ctDifference;
        case gpc_intersection:
            return ClipperLib::ctIntersection;
        case gpc_exclusive_or:
            return ClipperLib::ctXor;
        case gpc_union:
            return ClipperLib::ctUnion;
    }
    throw base::except::Assert_t(__FILE__, __LINE__);
}

// Outer contours, each with its holes below it.
void Clip(ClipperLib::ClipType operation, const ClipperLib::Paths& subject,
          const ClipperLib::Paths& clip, ClipperLib::PolyTree& result) {
    ClipperLib::Clipper clipper;
    clipper.AddPaths(subject, ClipperLib::ptSubject, true);
    clipper.AddPaths(clip, ClipperLib::ptClip, true);
    ClipperLib::Paths contours;
    clipper.Execute(operation, contours);
    // Where corners touch, a contour may run around its area twice, which the next operation would
    // take for a hole. A union with nothing puts that right.
    clipper.Clear();
    clipper.AddPaths(contours, ClipperLib::ptSubject, true);
    clipper.Execute(ClipperLib::ctUnion, result);
}

// What the rounding of new corners leaves between two edges that were one.
bool IsSliver(const ClipperLib::Path& path) {
    constexpr double cWidth = 2;
    ClipperLib::Path cleaned;
    ClipperLib::CleanPolygon(path, cleaned, cWidth);
    return cleaned.empty();
}

}  // namespace

void gpc_polygon_clip(gpc_operation operation, const gpc_polygon* subject, const gpc_polygon* clip,
                      gpc_polygon* result) {
    Grid_t grid(std::max(LargestCoordinate(*subject), LargestCoordinate(*clip)));
    ClipperLib::PolyTree tree;
    Clip(ClipType(operation), Paths(grid, *subject), Paths(grid, *clip), tree);

    if (result == subject) {
        gpc_free_polygon(result);
    }
    *result = {};
    for (const auto* node = tree.GetFirst(); node != nullptr; node = node->GetNext()) {
        if (!IsSliver(node->Contour)) {
            std::vector<gpc_vertex> vertices = grid.Vertices(node->Contour);
            const gpc_vertex_list contour{static_cast<int>(vertices.size()), vertices.data()};
            gpc_add_contour(result, &contour, node->IsHole());
        }
    }
}
