#pragma once

// The polygon records of the clipper and what can be done with them. Most code wants the class
// around them, glo::RegionBase_t.
//
// The arrays come from the C library's allocator. Functions that allocate throw std::bad_alloc.
extern "C" {

struct gpc_vertex {
    double x;
    double y;
};

// A contour: it closes from its last vertex to the first.
struct gpc_vertex_list {
    int count;
    gpc_vertex* vertices;  // null when there are none
};

struct gpc_polygon {
    int count;
    int* holes;  // for each contour 1 for a hole, 0 for an outer one; null when there are none
    gpc_vertex_list* contours;
};

enum gpc_operation {
    gpc_difference = 0,
    gpc_intersection = 1,
    gpc_exclusive_or = 2,
    gpc_union = 3,
};

// What is inside is decided by counting: a place within two contours of one polygon is outside of
// it. `result` may be the subject; else it is not freed before. Throws base::except::OutOfRange_t
// for coordinates that are not finite.
void gpc_polygon_clip(gpc_operation operation, const gpc_polygon* subject, const gpc_polygon* clip,
                      gpc_polygon* result);

void gpc_add_contour(gpc_polygon* polygon, const gpc_vertex_list* contour, int hole);
void gpc_free_contour(gpc_vertex_list* contour);
void gpc_free_polygon(gpc_polygon* polygon);
void gpc_copy_polygon(gpc_polygon* destination, const gpc_polygon* source);  // frees nothing before

int gpc_polygon_vertex_count(const gpc_polygon* polygon);
// Without any vertex, both corners stay as they are.
void gpc_polygon_extents(const gpc_polygon* polygon, gpc_vertex* maximum, gpc_vertex* minimum);
// Whether the contours and their vertices match one by one, not whether the areas do.
bool gpc_polygon_equals(const gpc_polygon* a, const gpc_polygon* b);
// Whether the point lies within more outer contours than holes, as on an island in a hole.
bool gpc_pnt_in_polygon(const gpc_polygon* polygon, const gpc_vertex* point);
}

// Lets a range `for` walk the vertices of a contour.
inline const gpc_vertex* begin(const gpc_vertex_list& contour) {
    return contour.vertices;
}
inline const gpc_vertex* end(const gpc_vertex_list& contour) {
    return contour.vertices + contour.count;
}
