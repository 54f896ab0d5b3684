// The context's lines and shapes.
#include <cmath>
#include <numbers>

#include "GDI/drawing/context.h"
#include "GDI/impl/shadow.h"
#include "GDI/region.h"
#include "GLO/blackbox.h"
#include "WIN/system_info.h"

namespace gdi {

namespace {

// The cost of stroking a path grows faster than its length, so a long line goes in pieces.
constexpr std::size_t cSegmentsPerStroke = 100;

// Tells whether a segment can be drawn and logs it if not, so callers just skip it and go on. Only
// NaN is rejected; infinite coordinates pass.
bool CheckSegment(const Point_t& from, const Point_t& to) {
    if (!std::isnan(from.x) && !std::isnan(from.y) && !std::isnan(to.x) && !std::isnan(to.y)) {
        return true;
    }
    win::Log(L"WARNING: Attempted to draw polyline with NaN point value");
    glo::Blackbox().Add("Attempted to draw polyline with NaN point value");
    return false;
}

// Our arcs count degrees from the top, those of a path radians from the right.
double PathAngle(double degrees) {
    // The top, 0 degrees, becomes -pi/2, and 90 degrees becomes 0, which points right.
    return (degrees - 90) * (std::numbers::pi / 180);
}

Path_t EllipseIn(const Rect_t& rect) {
    return Path_t::Ellipse(rect.CenterPoint(), {rect.width / 2, rect.height / 2});
}

Path_t PolygonsOf(const PointBufferList_t& rings) {
    Path_t path;
    AddPolyPolygonToPath(path, rings);
    return path;
}

// The corners are added in turn around the rectangle to one outline, so their order matters; Close
// then joins the last to the first.
Path_t RoundedRectangle(const Rect_t& rect, double radius) {
    Path_t path;
    AddRoundRectangleTopLeftCorner(path, rect, radius);
    AddRoundRectangleTopRightCorner(path, rect, radius);
    AddRoundRectangleBottomRightCorner(path, rect, radius);
    AddRoundRectangleBottomLeftCorner(path, rect, radius);
    path.Close();
    return path;
}

}  // namespace

void CoreGraphicsContext_t::DrawLine(const Point_t& from, const Point_t& to) {
    // Round ends make a line without length visible as a dot. They also lengthen dashes: with a
    // pen of width 4, a dash from 10 to 34 covers 8 to 36. The cap is not restored here, so it
    // stays on the canvas unless the caller has saved the state.
    mCanvas->SetLineCap(LineCap_t::Round);
    mCanvas->Stroke(Path_t::Line(from, to));
}

void CoreGraphicsContext_t::DrawBlendedLine(const Point_t& from, const Point_t& to) {
    DrawLine(from, to);
}

void CoreGraphicsContext_t::DrawBlendedGradientLine(const Point_t& from, const Point_t& to) {
    DrawLine(from, to);
}

void CoreGraphicsContext_t::DrawBlendedGradientLines(const PointBuffer_t& line) {
    DrawPolyLine(line);
}

void CoreGraphicsContext_t::DrawDashLine(const Point_t& from, const Point_t& to) {
    // UseDash changes the canvas's stroke settings, and restoring them lets the next plain line be
    // solid again.
    const SavedState_t saved(*mCanvas);
    UseDash(CoreGraphicsLineDash_t::Dash());
    DrawLine(from, to);
}

void CoreGraphicsContext_t::DrawDashPolyLine(const PointBuffer_t& line) {
    const SavedState_t saved(*mCanvas);
    UseDash(CoreGraphicsLineDash_t::Dash());
    DrawPolyLine(line);
}

void CoreGraphicsContext_t::DrawDotLine(const Point_t& from, const Point_t& to) {
    const SavedState_t saved(*mCanvas);
    UseDash(CoreGraphicsLineDash_t::Dot());
    DrawLine(from, to);
}

void CoreGraphicsContext_t::DrawDotPolyLine(const PointBuffer_t& line) {
    const SavedState_t saved(*mCanvas);
    UseDash(CoreGraphicsLineDash_t::Dot());
    DrawPolyLine(line);
}

void CoreGraphicsContext_t::UseDash(const CoreGraphicsLineDash_t& dash) {
    CoreGraphicsPen_t(dash, mTools.pen.Width(), mTools.pen.Color()).SetForContext(mCanvas.Get());
}

void CoreGraphicsContext_t::DrawPolyLine(const PointBuffer_t& line) {
    // A pattern has to be turned anew for each segment, which a single stroke over many segments
    // cannot do.
    if (mTools.pen.Pattern()) {
        DrawPatternLine(line);
        return;
    }
    Path_t batch;
    for (std::size_t end = 1; end < line.size(); ++end) {
        if (CheckSegment(line[end - 1], line[end])) {
            // The batch is empty at the start and after each stroke, so a new piece begins at the
            // point where the last one ended. A NaN point inside a batch is bridged by the next
            // LineTo, while one at the edge between two batches leaves a gap.
            if (batch.IsEmpty()) {
                batch.MoveTo(line[end - 1]);
            }
            batch.LineTo(line[end]);
        }
        // With 151 points this strokes at end 100 and at end 150. The test stands outside the
        // segment check, so that a NaN in the last point does not lose the segments already
        // gathered. A line of no points or one never enters the loop.
        if (end % cSegmentsPerStroke == 0 || end + 1 == line.size()) {
            mCanvas->Stroke(batch);
            batch.Clear();
        }
    }
}

void CoreGraphicsContext_t::DrawPatternLine(const PointBuffer_t& line) {
    // Patterns are drawn only with a fully opaque pen; at alpha 254 nothing appears. The loop
    // still runs, so NaN points are logged either way.
    const bool isVisible = mTools.pen.Color().GetAlpha() == Color_t::cOpaque;
    const SavedState_t saved(*mCanvas);
    for (std::size_t end = 1; end < line.size(); ++end) {
        const Point_t& from = line[end - 1];
        const Point_t& to = line[end];
        if (CheckSegment(from, to) && isVisible) {
            // The pattern is turned to the segment's direction and anchored at its start. From
            // {50, 20} to {50, 60} the angle is atan2(40, 0), a quarter turn. Each segment needs
            // its own stroke, since the next one replaces the pattern.
            const double angle = std::atan2(to.y - from.y, to.x - from.x);
            mCanvas->SetStroke(*mTools.pen.GetRotatedPattern(angle, from));
            mCanvas->Stroke(Path_t::Line(from, to));
        }
    }
}

void CoreGraphicsContext_t::DrawPolyPolyline(const PointBufferList_t& lines) {
    for (const PointBuffer_t* line : lines) {
        DrawPolyLine(*line);
    }
}

// Does no smoothing and leaves the points unchanged, although it takes them by a non-const
// reference.
void CoreGraphicsContext_t::DrawSmoothLine(PointBuffer_t& line) {
    DrawPolyLine(line);
}

void CoreGraphicsContext_t::DrawEllipse(const Rect_t& rect) {
    mCanvas->Stroke(EllipseIn(rect));
}

void CoreGraphicsContext_t::FillEllipse(const Rect_t& rect) {
    mCanvas->Fill(EllipseIn(rect));
}

void CoreGraphicsContext_t::DrawArc(const Point_t& centre, double radius, double start, double end,
                                    bool forward) {
    DrawArc(centre, Size_t(radius, radius), start, end, forward);
}

void CoreGraphicsContext_t::DrawArc(const Point_t& centre, const Size_t& radii, double start,
                                    double end, bool forward) {
    Path_t path;
    // With forward set, 0 to 90 draws the upper right quarter; without it, the same angles give
    // the other three quarters.
    path.AddArc(centre, radii, PathAngle(start), PathAngle(end), forward);
    mCanvas->Stroke(path);
}

void CoreGraphicsContext_t::DrawCircle(const Point_t& centre, int radius) {
    mCanvas->Stroke(Path_t::Ellipse(centre, Size_t(radius, radius)));
}

void CoreGraphicsContext_t::DrawCircles(const PointBuffer_t& centres, int radius) {
    for (const Point_t& centre : centres) {
        DrawCircle(centre, radius);
    }
}

void CoreGraphicsContext_t::FillCircle(const Point_t& centre, int radius) {
    mCanvas->Fill(Path_t::Ellipse(centre, Size_t(radius, radius)));
}

void CoreGraphicsContext_t::FillCircles(const PointBuffer_t& centres, int radius) {
    for (const Point_t& centre : centres) {
        FillCircle(centre, radius);
    }
}

void CoreGraphicsContext_t::DrawPolygon(const PointBuffer_t& ring) {
    mCanvas->Stroke(Path_t::Polygon(ring));
}

void CoreGraphicsContext_t::DrawPolyPolygon(const PointBufferList_t& rings) {
    mCanvas->Stroke(PolygonsOf(rings));
}

void CoreGraphicsContext_t::FillPolygon(const PointBuffer_t& ring) {
    FillWithGradientOrBrush(Path_t::Polygon(ring));
}

void CoreGraphicsContext_t::FillPolyPolygon(const PointBufferList_t& rings) {
    mCanvas->Fill(PolygonsOf(rings));
}

void CoreGraphicsContext_t::DrawAndFillPolyPolygon(const PointBufferList_t& rings) {
    mCanvas->FillAndStroke(PolygonsOf(rings));
}

void CoreGraphicsContext_t::DrawRegion(const Region_t& region) {
    DrawPolyPolygon(*region.CreatePointBufferList());
}

void CoreGraphicsContext_t::FillRegion(const Region_t& region) {
    // With even-odd, an area enclosed twice stays empty, so holes and the middle of a
    // self-crossing star are left out. Polygons are filled by the canvas's default rule instead.
    mCanvas->Fill(PolygonsOf(*region.CreatePointBufferList()), FillRule_t::EvenOdd);
}

void CoreGraphicsContext_t::DrawRectangle(const Rect_t& rect) {
    mCanvas->Stroke(Path_t::Rectangle(rect));
}

void CoreGraphicsContext_t::FillRectangle(const Rect_t& rect) {
    FillWithGradientOrBrush(Path_t::Rectangle(rect));
}

// Of the fills here, FillPolygon and FillRectangle come through this method; the others use the
// canvas's own fill even while a gradient is set.
void CoreGraphicsContext_t::FillWithGradientOrBrush(const Path_t& path) {
    if (!mGradient) {
        mCanvas->Fill(path);
        return;
    }
    const SavedState_t saved(*mCanvas);
    // The gradient is drawn by itself and knows nothing of the shape, so the clip cuts it to the
    // path. Without the saved state the clip would also limit later drawing.
    mCanvas->Clip(path);
    mGradient->Draw(mCanvas.Get());
}

void CoreGraphicsContext_t::DrawRoundedRectangle(const Rect_t& rect, int radius) {
    mCanvas->Stroke(RoundedRectangle(rect, radius));
}

void CoreGraphicsContext_t::FillRoundedRectangle(const Rect_t& rect, int radius, bool shadow) {
    // Saved even without a shadow, which costs little; with one, it keeps later fills from casting
    // a shadow too.
    const SavedState_t saved(*mCanvas);
    if (shadow) {
        mCanvas->SetShadow(impl::gcShadowOffset, impl::gcShadowBlur);
    }
    mCanvas->Fill(RoundedRectangle(rect, radius));
}

}  // namespace gdi
