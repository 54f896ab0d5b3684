#pragma once

#include <span>

#include "GDI/canvas/path.h"
#include "GDI/paints/line_dash.h"

namespace gdi::impl {

// Adds the dashes of a polyline to a path, each as a piece of its own, as far as they lie in the
// visible rectangle. So the work is bounded, however long the line is.
//
// Qt's own dashes won't do: it measures them in pen widths, but for thin pens in pixels.
void AddDashes(Path_t& dashes, std::span<const Point_t> line, const CoreGraphicsLineDash_t& dash,
               const Rect_t& visible);

}  // namespace gdi::impl
