/*
 * Manages polygons held in C arrays: growing, copying and freeing them, and answering questions
 * about their vertices. Storage is obtained in Resize and given back with std::free, so arrays
 * from `new` must not be mixed in. A zeroed gpc_polygon is a valid empty one, and the freeing
 * functions return to that state. The counts say how much of the arrays may be read, which is why
 * they are raised after the arrays have grown.
 */
#include "GLO/polygon.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <new>
#include <span>

namespace {

// The cast is needed because braces do not let an int narrow to an unsigned size. A count of 0
// with a null array gives an empty span.
std::span<const gpc_vertex_list> Contours(const gpc_polygon& polygon) {
    return {polygon.contours, static_cast<std::size_t>(polygon.count)};
}

std::span<const gpc_vertex> Vertices(const gpc_vertex_list& contour) {
    return {contour.vertices, static_cast<std::size_t>(contour.count)};
}

// Makes room for `count` elements in an array that came from here, or for a new one. New elements
// are zero.
template <typename Element>
void Resize(Element*& array, int oldCount, int count, const char* what) {
    // `count` must be above zero, since realloc may answer a size of 0 with null, which would pass
    // for a failure. On a real failure the old block stays valid and `array` still points to it.
    void* memory = std::realloc(array, count * sizeof(Element));
    if (memory == nullptr) {
        std::fprintf(stderr, "gpc malloc failure: %s\n", what);
        throw std::bad_alloc();
    }
    array = static_cast<Element*>(memory);
    std::fill(array + oldCount, array + count, Element{});
}

// Expects a zeroed destination: an empty source leaves it untouched, and its null array makes
// Resize allocate a new one.
void CopyVertices(gpc_vertex_list& destination, const gpc_vertex_list& source) {
    if (source.count == 0) {
        return;
    }
    Resize(destination.vertices, 0, source.count, "copy polygon contour vertices");
    std::copy_n(source.vertices, source.count, destination.vertices);
    destination.count = source.count;
}

// The tolerance is absolute, about 2.2e-16. From 2 upwards neighbouring doubles lie further apart
// than that, so there it amounts to plain equality.
bool IsNear(double a, double b) {
    return std::abs(a - b) <= std::numeric_limits<double>::epsilon();
}

bool AreNear(const gpc_vertex& a, const gpc_vertex& b) {
    return IsNear(a.x, b.x) && IsNear(a.y, b.y);
}

// Whether a ray from the point in the direction of growing x meets the edge.
bool Crosses(const gpc_vertex& point, const gpc_vertex& from, const gpc_vertex& to) {
    // An end exactly at the point's height counts as above it. So a corner where the contour
    // passes through that height is met once and not twice, and level edges are never met.
    if ((from.y >= point.y) == (to.y >= point.y)) {
        return false;
    }
    if ((from.x >= point.x) == (to.x >= point.x)) {
        return from.x >= point.x;
    }
    // The x of the edge at the point's height. From (0,0) to (4,2) with the point (1,1): 4 - (-4 *
    // 1 / -2) = 2, which is not left of 1, so the ray meets it. The first test has ruled out equal
    // heights and thus a division by zero.
    return to.x - (from.x - to.x) * (to.y - point.y) / (from.y - to.y) >= point.x;
}

// Each crossing flips the answer, so an odd number means inside. The edge for vertex 0 comes from
// the last vertex, which closes the contour.
bool IsInside(const gpc_vertex_list& contour, const gpc_vertex& point) {
    bool isInside = false;
    for (int i = 0; i < contour.count; ++i) {
        const gpc_vertex& from = contour.vertices[i == 0 ? contour.count - 1 : i - 1];
        isInside ^= Crosses(point, from, contour.vertices[i]);
    }
    return isInside;
}

}  // namespace

// The count goes up last, so a failed allocation leaves the polygon as it was, and it can still be
// freed. `contour` must not be an element of this polygon's own array, which Resize may move.
void gpc_add_contour(gpc_polygon* polygon, const gpc_vertex_list* contour, int hole) {
    const int count = polygon->count;
    Resize(polygon->holes, count, count + 1, "copy polygon hole");
    Resize(polygon->contours, count, count + 1, "copy polygon contours");
    CopyVertices(polygon->contours[count], *contour);
    polygon->holes[count] = hole;
    polygon->count = count + 1;
}

void gpc_free_contour(gpc_vertex_list* contour) {
    std::free(contour->vertices);
    *contour = {};
}

void gpc_free_polygon(gpc_polygon* polygon) {
    for (int i = 0; i < polygon->count; ++i) {
        gpc_free_contour(&polygon->contours[i]);
    }
    std::free(polygon->holes);
    std::free(polygon->contours);
    *polygon = {};
}

void gpc_copy_polygon(gpc_polygon* destination, const gpc_polygon* source) {
    const int count = source->count;
    *destination = {};
    if (count == 0) {
        return;
    }
    Resize(destination->holes, 0, count, "copy polygon hole");
    std::copy_n(source->holes, count, destination->holes);
    Resize(destination->contours, 0, count, "copy polygon contours");
    // Set before the vertices are copied: the contours are zeroed by now, so if a copy throws,
    // gpc_free_polygon can release what is there.
    destination->count = count;
    for (int i = 0; i < count; ++i) {
        CopyVertices(destination->contours[i], source->contours[i]);
    }
}

int gpc_polygon_vertex_count(const gpc_polygon* polygon) {
    int count = 0;
    for (const gpc_vertex_list& contour : Contours(*polygon)) {
        count += contour.count;
    }
    return count;
}

void gpc_polygon_extents(const gpc_polygon* polygon, gpc_vertex* maximum, gpc_vertex* minimum) {
    bool isFirst = true;
    for (const gpc_vertex_list& contour : Contours(*polygon)) {
        for (const gpc_vertex& vertex : Vertices(contour)) {
            // The first vertex seeds both corners. Starting from zero would draw the origin into
            // the box.
            if (isFirst) {
                *maximum = *minimum = vertex;
                isFirst = false;
            }
            *maximum = {std::max(maximum->x, vertex.x), std::max(maximum->y, vertex.y)};
            *minimum = {std::min(minimum->x, vertex.x), std::min(minimum->y, vertex.y)};
        }
    }
}

bool gpc_polygon_equals(const gpc_polygon* a, const gpc_polygon* b) {
    const auto areEqual = [](const gpc_vertex_list& first, const gpc_vertex_list& second) {
        return std::ranges::equal(Vertices(first), Vertices(second), AreNear);
    };
    // The contours are compared first because that also proves the counts equal, without which
    // b->holes might be read past its end.
    return std::ranges::equal(Contours(*a), Contours(*b), areEqual) &&
           std::equal(a->holes, a->holes + a->count, b->holes);
}

// A point in a hole of an outer contour gets 1 - 1 = 0 and is outside. Being a sum, the depth does
// not depend on the order of the contours.
bool gpc_pnt_in_polygon(const gpc_polygon* polygon, const gpc_vertex* point) {
    int depth = 0;
    for (int i = 0; i < polygon->count; ++i) {
        if (IsInside(polygon->contours[i], *point)) {
            depth += polygon->holes[i] != 0 ? -1 : 1;
        }
    }
    return depth > 0;
}
