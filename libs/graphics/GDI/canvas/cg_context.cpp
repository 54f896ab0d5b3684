/*
 * Draws paths, gradients and pictures into a raster's memory with QPainter, in a user space whose
 * y axis points up. CGContext forwards to Painter_t, which holds the painter and the state that
 * QPainter lacks. Stroke and Fill turn a path into a Qt path, drop parts too far away to show
 * where that is possible, and paint shadow, area and line in this order. Gradients and pictures go
 * straight to the painter and cast no shadow. SaveState and RestoreState move two stacks, Qt's and
 * savedStates, in step.
 */
#include "GDI/canvas/cg_context.h"

#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "GDI/impl/dasher.h"
#include "GDI/impl/distant_parts.h"
#include "GDI/impl/shadow.h"

namespace gdi {

namespace {

constexpr double cLargestCoordinate = 1e100;  // Qt refuses paths that reach much further
constexpr double cMiterLimit = 10;            // in line widths
constexpr double cStepsPerPixel = 4;          // for the straight lines that dashed curves become
constexpr double cDotLength = 1.0 / 64;       // in pixels

// Both are in the units of the untransformed space: later scaling or turning does not affect them.
struct Shadow_t {
    Size_t offset;
    double blur;
};

// What QPainter does not keep for us.
struct State_t {
    QBrush fill{Qt::black};
    QPen pen{Qt::black, 1, Qt::SolidLine, Qt::FlatCap, Qt::SvgMiterJoin};
    CoreGraphicsLineDash_t dash;
    std::optional<Shadow_t> shadow;
};

// Also false for NaN, as every comparison with it fails.
bool IsDrawable(const Point_t& point) {
    return std::abs(point.x) < cLargestCoordinate && std::abs(point.y) < cLargestCoordinate;
}

// Whether the path is a line that never leaves its first point.
bool IsDot(const Path_t& path) {
    const std::vector<Path_t::Element_t>& elements = path.Elements();
    // A lone first point is no line. The others are compared with the first, so checking that one
    // for size is enough.
    return elements.size() > 1 && IsDrawable(elements.front().point) &&
           std::ranges::all_of(elements, [&](const Path_t::Element_t& element) {
               return element.step == Path_t::Step_t::Close ||
                      element.point == elements.front().point;
           });
}

QPointF ToQt(const Point_t& point) {
    return {point.x, point.y};
}

QColor ToQt(const Color_t& color) {
    return QColor::fromRgba(color.GetValue());
}

// Points that cannot be drawn are skipped and their neighbours joined: a move to (0,0), a line to
// NaN and a line to (2,0) give one line from (0,0) to (2,0). A curve with such a control point
// becomes a straight line.
QPainterPath ToQt(const Path_t& path, FillRule_t rule = FillRule_t::NonZero) {
    using enum Path_t::Step_t;
    const std::vector<Path_t::Element_t>& elements = path.Elements();
    QPainterPath result;
    result.reserve(static_cast<int>(elements.size()));
    result.setFillRule(rule == FillRule_t::NonZero ? Qt::WindingFill : Qt::OddEvenFill);
    bool hasBegun = false;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        const auto& [step, point] = elements[i];
        // A move ends the current piece even if its own point is skipped. The next drawable point
        // then begins a new one.
        hasBegun = hasBegun && step != Move;
        if (step == Control || !IsDrawable(point)) {
            continue;
        }
        if (step == Close) {
            // Closing ends the piece too, so a second close in a row does nothing.
            if (std::exchange(hasBegun, false)) {
                result.closeSubpath();
            }
        } else if (!std::exchange(hasBegun, true)) {
            result.moveTo(ToQt(point));
        } else if (step == Curve && IsDrawable(elements[i - 2].point) &&
                   IsDrawable(elements[i - 1].point)) {
            result.cubicTo(ToQt(elements[i - 2].point), ToQt(elements[i - 1].point), ToQt(point));
        } else {
            result.lineTo(ToQt(point));
        }
    }
    return result;
}

// Painting on this image changes the raster, as long as the image has no copy.
QImage SurfaceOf(const Raster_t& raster) {
    // The image neither copies nor owns the pixels, so the raster must outlive it. The rows must
    // follow each other without gaps.
    return {reinterpret_cast<uchar*>(raster.Pixels().data()), raster.Width(), raster.Height(),
            QImage::Format_ARGB32_Premultiplied};
}

// Qt keeps brushes for a while, so the image holds on to its picture.
QImage ToQt(const CGImageRef& picture) {
    // Balanced by RemoveRef in the cleanup function, which Qt calls when the last copy of the
    // image is gone.
    picture->AddRef();
    return {reinterpret_cast<const uchar*>(picture->Pixels().data()),
            picture->Width(),
            picture->Height(),
            QImage::Format_ARGB32_Premultiplied,
            [](void* held) { static_cast<const CGImage*>(held)->RemoveRef(); },
            const_cast<CGImage*>(picture.Get())};
}

QBrush ToQt(const CGPattern& pattern) {
    // Such a pattern paints nothing.
    if (!pattern.tile || !IsDrawable(pattern.origin) || !std::isfinite(pattern.angle)) {
        return Qt::NoBrush;
    }
    QBrush brush(ToQt(pattern.tile));
    // Read from the last step to the first: a pixel is mirrored unless flip is set, since picture
    // rows run down while y points up. Then it is scaled to the tile size, turned and moved to the
    // origin. A tile of 32 pixels for a width of 16 is scaled by 0.5.
    brush.setTransform(QTransform::fromTranslate(pattern.origin.x, pattern.origin.y)
                           .rotateRadians(pattern.angle)
                           .scale(pattern.tileSize.width / pattern.tile->Width(),
                                  pattern.tileSize.height / pattern.tile->Height())
                           .scale(1, pattern.flip ? 1 : -1));
    return brush;
}

// Qt's smoothing mixes in a trace of the neighbours even where a picture is only flipped or turned
// by a quarter. Such a copy must be exact, so it is made without.
void SmoothUnlessPixelForPixel(QPainter& painter, const QTransform& pictureToUser) {
    // Maps picture pixels to raster pixels. A picture 200 pixels wide on 100 units, at 2 pixels
    // per unit, gives 0.5 * 2 = 1 and counts as exact.
    const QTransform t = pictureToUser * painter.transform();
    const auto isUnit = [](double along, double across) {
        return qFuzzyCompare(std::abs(along), 1.0) && qFuzzyIsNull(across);
    };
    const bool isExact = (isUnit(t.m11(), t.m12()) && isUnit(t.m22(), t.m21())) ||
                         (isUnit(t.m12(), t.m11()) && isUnit(t.m21(), t.m22()));
    painter.setRenderHint(QPainter::SmoothPixmapTransform, !isExact);
}

// Measures a user space vector in pixels. Moving does not matter, as both ends move alike.
double LengthOf(const QTransform& transform, double dx, double dy) {
    return transform.map(QLineF(0, 0, dx, dy)).length();
}

// Qt mixes only neighbouring pixels, which loses thin lines when a picture shrinks by more than
// half.
int SideToDrawFrom(int side, double drawnSide) {
    // A side of 100 drawn over 30 pixels is first reduced to 30; drawn over 60 it stays 100.
    // Rounding up keeps a tiny picture at one pixel or more.
    return drawnSide < side / 2.0 ? static_cast<int>(std::ceil(drawnSide)) : side;
}

}  // namespace

class CGContext::Painter_t {
public:
    Painter_t(Raster_t memory, double pixelsPerUnit)
        : raster(std::move(memory)), pixelsPerUnit(pixelsPerUnit) {
        qt.setRenderHint(QPainter::Antialiasing);
        // Puts the origin at the lower left. With a height of 100 and 2 pixels per unit, (10, 10)
        // lands on pixel (20, 80).
        qt.setTransform(QTransform(pixelsPerUnit, 0, 0, -pixelsPerUnit, 0, raster.Height()));
        state.pen.setMiterLimit(cMiterLimit);
    }

    // The picture's area in user space, or a little more.
    QRectF VisibleArea() const { return qt.transform().inverted().mapRect(QRectF(surface.rect())); }

    QPainterPath LineToStroke(const Path_t& path) const {
        // Qt would draw a pen of width 0 one pixel wide; here it means no line.
        if (state.pen.widthF() == 0) {
            return {};
        }
        // Comes before the dashes, so a dot shows whatever the dash pattern is. With flat caps it
        // has no ends to show.
        if (IsDot(path) && state.pen.capStyle() != Qt::FlatCap) {
            // Qt drops a line without length, and its two ends with it.
            const Point_t place = path.Elements().front().point;
            return ToQt(Path_t::Line(place, place + Size_t(cDotLength / Zoom(), 0)));
        }
        if (!state.dash.IsSolid()) {
            // The dashes are made here, so the pen itself stays solid.
            return ToQt(DashesOf(ToQt(path)));
        }
        constexpr double cThinnest = 1.01;  // Qt takes another way for lines up to a pixel wide
        const QPainterPath line = ToQt(path);
        return CanLeaveOutDistantParts(line) && state.pen.widthF() * Zoom() > cThinnest
                   ? impl::WithoutDistantLines(line, AreaOfLines())
                   : line;
    }

    QPainterPath AreaToFill(const Path_t& path, FillRule_t rule = FillRule_t::NonZero) const {
        const QPainterPath area = ToQt(path, rule);
        return CanLeaveOutDistantParts(area) ? impl::WithoutDetours(area, AreaWithMargin()) : area;
    }

    // Either path may be empty.
    void Paint(const QPainterPath& area, const QPainterPath& line) {
        // The shadow comes first so that the shape lies over it.
        if (state.shadow) {
            PaintShadow(area, line);
        }
        PaintOn(qt, area, line);
    }

    // The order of these members matters: the surface uses the raster's memory and the painter the
    // surface. Destruction runs backwards, so painting ends before the pixels go.
    const Raster_t raster;
    const double pixelsPerUnit;
    QImage surface = SurfaceOf(raster);
    QPainter qt{&surface};
    State_t state;
    std::vector<State_t> savedStates;

private:
    // The mean scale if the axes differ: factors of 2 and 8 give 4.
    double Zoom() const { return std::sqrt(std::abs(qt.transform().determinant())); }
    // How far the tip of a sharp corner can lie from the line: a width of 2 reaches 10 units.
    double StrokeReach() const { return state.pen.widthF() * cMiterLimit / 2; }

    // A shadow may fall into the picture from outside. And without smooth edges, the pixels of one
    // depend a little on all others.
    bool CanLeaveOutDistantParts(const QPainterPath& path) const {
        constexpr double cFarthest = 4e6;  // Qt cuts what goes on much further by itself
        const QRectF reach = qt.transform().mapRect(path.controlPointRect());
        // The area to keep is found by inverting the transformation, so one that flattens
        // everything rules this out.
        return !state.shadow && qt.testRenderHint(QPainter::Antialiasing) &&
               qt.transform().isInvertible() &&
               std::max({-reach.left(), -reach.top(), reach.right(), reach.bottom()}) < cFarthest;
    }

    // Dashes begin anew at the edge of the visible area, so that one has no margin.
    QRectF AreaWithMargin() const {
        constexpr double cMargin = 4;  // in pixels
        return qt.transform().inverted().mapRect(QRectF(surface.rect()) + (QMarginsF() + cMargin));
    }

    // No line outside it shows, however wide it is.
    QRectF AreaOfLines() const { return AreaWithMargin() + (QMarginsF() + StrokeReach()); }

    Path_t DashesOf(const QPainterPath& path) const {
        const QRectF area = VisibleArea();
        Rect_t visible(area.x(), area.y(), area.width(), area.height());
        // A dash outside the picture may still reach into it with its width or corners.
        visible.Inflate(StrokeReach(), StrokeReach());

        // Curves are split into straight lines at four times the raster's resolution and the
        // points scaled back below. At a zoom of 2, a point at 1 passes through 8.
        const double zoom = cStepsPerPixel * Zoom();
        Path_t dashes;
        std::vector<Point_t> line;
        for (const QPolygonF& piece : path.toSubpathPolygons(QTransform::fromScale(zoom, zoom))) {
            line.clear();
            for (const QPointF& point : piece) {
                line.push_back({point.x() / zoom, point.y() / zoom});
            }
            impl::AddDashes(dashes, line, state.dash, visible);
        }
        return dashes;
    }

    // Takes the painter as a parameter so that the shadow's image gets the very same shape. The
    // line goes over the area.
    void PaintOn(QPainter& painter, const QPainterPath& area, const QPainterPath& line) const {
        const auto prepare = [&](const QBrush& brush) {
            if (brush.style() == Qt::TexturePattern) {
                SmoothUnlessPixelForPixel(painter, brush.transform());
            }
        };
        // Smoothing is one setting of the painter, so it is chosen again before each use of a
        // picture. Plain colours leave it alone.
        prepare(state.fill);
        painter.fillPath(area, state.fill);
        prepare(state.pen.brush());
        painter.strokePath(line, state.pen);
    }

    void PaintShadow(const QPainterPath& area, const QPainterPath& line) {
        const double blur = state.shadow->blur * pixelsPerUnit;
        // Turned round because pixel rows run down while y points up.
        const QPointF shift(state.shadow->offset.width, -state.shadow->offset.height);
        // The shift comes after the drawing transformation, so shadows fall the same way however
        // the shape is turned. At 2 pixels per unit, an offset of (3, -4) moves them 6 pixels
        // right and 8 down.
        const QTransform cast =
            qt.transform() *
            QTransform::fromTranslate(shift.x() * pixelsPerUnit, shift.y() * pixelsPerUnit);
        const QRectF shape =
            (area.controlPointRect() | line.controlPointRect()) + (QMarginsF() + StrokeReach());
        const QMarginsF reach = QMarginsF() + impl::ShadowReach(blur);
        // Limits the extra image to what can show. The surface is widened too, since blur carries
        // a shape from just outside into the picture.
        const QRect place =
            ((cast.mapRect(shape) + reach) & (QRectF(surface.rect()) + reach)).toAlignedRect();
        if (place.isEmpty()) {
            return;
        }

        const Raster_t shadow(place.width(), place.height());
        QImage image = SurfaceOf(shadow);
        {
            // Lives in its own block because painting must have ended before the pixels are
            // changed directly.
            QPainter painter(&image);
            painter.setRenderHints(qt.renderHints());
            painter.setTransform(cast * QTransform::fromTranslate(-place.x(), -place.y()));
            PaintOn(painter, area, line);
        }
        impl::TurnIntoShadow(shadow, blur);

        qt.save();
        qt.resetTransform();
        // Without blending, the transparent parts of the image would wipe out what lies under
        // them.
        qt.setCompositionMode(QPainter::CompositionMode_SourceOver);
        qt.drawImage(place.topLeft(), image);
        qt.restore();
    }
};

CGContext::CGContext(Raster_t raster, double pixelsPerUnit)
    : mPainter(std::make_unique<Painter_t>(std::move(raster), pixelsPerUnit)) {}

// Stands here because Painter_t is complete only in this file.
CGContext::~CGContext() = default;

const Raster_t& CGContext::Raster() const {
    return mPainter->raster;
}

double CGContext::PixelsPerUnit() const {
    return mPainter->pixelsPerUnit;
}

void CGContext::SaveState() {
    mPainter->savedStates.push_back(mPainter->state);
    mPainter->qt.save();
}

void CGContext::RestoreState() {
    // Each call needs an earlier SaveState.
    base::Assert(!mPainter->savedStates.empty());
    mPainter->qt.restore();
    mPainter->state = std::move(mPainter->savedStates.back());
    mPainter->savedStates.pop_back();
}

void CGContext::Translate(double dx, double dy) {
    mPainter->qt.translate(dx, dy);
}

void CGContext::Scale(double sx, double sy) {
    mPainter->qt.scale(sx, sy);
}

// Counterclockwise for positive angles while y points up.
void CGContext::Rotate(double degrees) {
    mPainter->qt.rotate(degrees);
}

void CGContext::Shear(double yPerX, double xPerY) {
    // Qt wants the horizontal share first. With yPerX at 0.5 and xPerY at 0, the point (2, 0)
    // moves to (2, 1).
    mPainter->qt.shear(xPerY, yPerX);
}

void CGContext::Clip(const Path_t& path) {
    // Can only narrow the clip; a wider one comes back through RestoreState.
    mPainter->qt.setClipPath(ToQt(path), Qt::IntersectClip);
}

void CGContext::SetAntialias(bool smooth) {
    // Switching this off also keeps distant parts in the paths.
    mPainter->qt.setRenderHint(QPainter::Antialiasing, smooth);
}

void CGContext::SetBlending(bool blend) {
    mPainter->qt.setCompositionMode(blend ? QPainter::CompositionMode_SourceOver
                                          : QPainter::CompositionMode_Source);
}

void CGContext::SetShadow(const Size_t& offset, double blur) {
    // Lasts until RestoreState brings back a state without it.
    mPainter->state.shadow = {offset, blur};
}

void CGContext::SetFill(const Color_t& color) {
    mPainter->state.fill = ToQt(color);
}

void CGContext::SetFill(const CGPattern& pattern) {
    mPainter->state.fill = ToQt(pattern);
}

void CGContext::SetStroke(const Color_t& color) {
    mPainter->state.pen.setBrush(ToQt(color));
}

void CGContext::SetStroke(const CGPattern& pattern) {
    mPainter->state.pen.setBrush(ToQt(pattern));
}

void CGContext::SetLineWidth(double width) {
    constexpr double cWidest = 32767;  // Qt ignores a width beyond this
    // Negative widths and NaN become 0, and LineToStroke then draws nothing.
    mPainter->state.pen.setWidthF(width > 0 ? std::min(width, cWidest) : 0);
}

void CGContext::SetLineCap(LineCap_t cap) {
    // Indexed by the enumerator, so the order must match LineCap_t, as cJoins must match
    // LineJoin_t.
    constexpr Qt::PenCapStyle cCaps[] = {Qt::FlatCap, Qt::RoundCap, Qt::SquareCap};
    mPainter->state.pen.setCapStyle(cCaps[static_cast<int>(cap)]);
}

void CGContext::SetLineJoin(LineJoin_t join) {
    constexpr Qt::PenJoinStyle cJoins[] = {Qt::SvgMiterJoin, Qt::RoundJoin, Qt::BevelJoin};
    mPainter->state.pen.setJoinStyle(cJoins[static_cast<int>(join)]);
}

void CGContext::SetLineDash(CoreGraphicsLineDash_t dash) {
    mPainter->state.dash = std::move(dash);
}

void CGContext::Stroke(const Path_t& path) {
    mPainter->Paint({}, mPainter->LineToStroke(path));
}

void CGContext::Fill(const Path_t& path, FillRule_t rule) {
    mPainter->Paint(mPainter->AreaToFill(path, rule), {});
}

void CGContext::FillAndStroke(const Path_t& path) {
    // One call for both, so they share one shadow. Fill followed by Stroke would cast the line's
    // shadow onto the area.
    mPainter->Paint(mPainter->AreaToFill(path), mPainter->LineToStroke(path));
}

void CGContext::DrawLinearGradient(const Point_t& start, const Point_t& end, const Color_t& first,
                                   const Color_t& second) {
    const QLineF axis(ToQt(start), ToQt(end));
    // Without a length the axis has no direction to spread the colours along, and the division
    // below would fail.
    if (!IsDrawable(start) || !IsDrawable(end) || axis.isNull()) {
        return;
    }
    QLinearGradient gradient(axis.p1(), axis.p2());
    gradient.setInterpolationMode(QGradient::ComponentInterpolation);
    gradient.setStops({{0, ToQt(first)}, {1, ToQt(second)}});

    // Qt's gradients go on beyond their ends. So only a band across the axis is filled, long enough
    // to reach every corner of the picture.
    const QRectF visible = mPainter->VisibleArea();
    const double reach =
        QLineF(axis.p1(), visible.center()).length() + visible.width() + visible.height();
    // Makes the vector across the axis at least as long as the reach: an axis of 10 and a reach of
    // 205 give 21, hence 210 to either side.
    const double stretch = std::ceil(reach / axis.length());
    const Size_t across(-axis.dy() * stretch, axis.dx() * stretch);
    const Point_t band[] = {start - across, start + across, end + across, end - across};
    mPainter->qt.fillPath(ToQt(Path_t::Polygon(band)), gradient);
}

void CGContext::DrawImage(Rect_t rect, const CGImageRef& picture) {
    // Lets callers pass negative sizes.
    rect.NormalizeRect();
    if (!picture || rect.IsEmptyArea() || !IsDrawable(rect.TopLeft()) ||
        !IsDrawable(rect.BottomRight())) {
        return;
    }
    QPainter& qt = mPainter->qt;
    // Width and height are judged apart, so a picture may be reduced along one side alone.
    const CGImageRef source = picture->Resized(
        SideToDrawFrom(picture->Width(), LengthOf(qt.transform(), rect.width, 0)),
        SideToDrawFrom(picture->Height(), LengthOf(qt.transform(), 0, rect.height)));
    qt.save();
    // From this corner y is turned downwards, so the rows of the picture come out in their own
    // order.
    qt.translate(ToQt(rect.BottomLeft()));
    qt.scale(1, -1);
    // Must follow the two changes above, as it reads the painter's transformation. The restore
    // below also brings back the smoothing.
    SmoothUnlessPixelForPixel(
        qt, QTransform::fromScale(rect.width / source->Width(), rect.height / source->Height()));
    qt.drawImage(QRectF(0, 0, rect.width, rect.height), ToQt(source));
    qt.restore();
}

}  // namespace gdi
