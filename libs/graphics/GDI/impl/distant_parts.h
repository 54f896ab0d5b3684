#pragma once

class QPainterPath;
class QRectF;

// What a path has far outside the picture costs much and shows nothing: Qt walks along each edge
// pixel by pixel, wherever it is. Without that, these paths look the same within the area, to the
// last bit where edges are smooth. So an edge that comes near is never cut, which would shift it by
// a trace. The area needs a margin of some pixels. Paths with curves stay whole, or go whole.
namespace gdi::impl {

// The path for stroking. The area also needs room for joins and caps around what is visible.
QPainterPath WithoutDistantLines(const QPainterPath& path, const QRectF& area);

// The path for filling: distant corners move to the edge of the area.
QPainterPath WithoutDetours(const QPainterPath& path, const QRectF& area);

}  // namespace gdi::impl
