/*
 * Measures and draws text that is broken into lines once, when the label is made. Both kinds of
 * bounds and the drawing walk the same lines and step by the same advance, so they agree on where
 * a line lies. Measuring uses a y axis that grows downwards, drawing one that grows upwards, hence
 * the changes of sign.
 */
#include "GDI/text/label.h"

#include <algorithm>
#include <span>
#include <utility>

#include "GDI/drawing/context.h"
#include "GDI/impl/typesetter.h"

namespace gdi {

namespace {

// The stroke is centred on the outline, so 1.25 of it shows outside the glyph.
constexpr double cHaloWidth = 2.5;
constexpr double cUnderlineDepth = 2;  // below the baseline
constexpr double cUnderlineWidth = 1;
// Shows half a unit on either side of the underline.
constexpr double cUnderlineHaloWidth = 2;

void Stroke(CGContext& canvas, const Path_t& path, const Color_t& color, double width,
            LineCap_t cap) {
    canvas.SetStroke(color);
    canvas.SetLineWidth(width);
    canvas.SetLineCap(cap);
    canvas.Stroke(path);
}

}  // namespace

Label_t::Label_t(glo::SmartPtr_t<Font_t> font, const std::wstring& text, double wrapWidth,
                 const glo::Optional_t<Color_t>& halo)
    : mFont(std::move(font)), mHalo(halo), mLines(impl::Typeset(*mFont, text, wrapWidth)) {}

// Defined here because the header only declares TextLine_t, and destroying the vector needs the
// whole type.
Label_t::~Label_t() = default;

Rect_t Label_t::TypographicBounds(const CoreGraphicsContext_t&) const {
    if (mLines.empty()) {
        return {};
    }
    const impl::TextLine_t& first = mLines.front();
    // The top lies one ascent above the baseline. Further lines add their advance: two lines of
    // 13.97 give 27.94.
    Rect_t bounds(0, -first.ascent, first.width, first.ascent + first.descent);
    for (const impl::TextLine_t& line : std::span(mLines).subspan(1)) {
        bounds.width = std::max(bounds.width, line.width);
        bounds.height += line.Advance();
    }
    return bounds;
}

Rect_t Label_t::TypographicBounds(const RenderIntf_t& context) const {
    const auto* ours = dynamic_cast<const CoreGraphicsContext_t*>(&context);
    return ours != nullptr ? TypographicBounds(*ours) : Rect_t();
}

Rect_t Label_t::ImageBounds(const CoreGraphicsContext_t&) const {
    if (mLines.empty()) {
        return {};
    }
    Rect_t bounds = mLines.front().glyphs().ink;
    // Ink is measured with y upwards, so the top edge is negated: a box from -3 to 9 starts at -9
    // here.
    bounds.y = -(bounds.y + bounds.height);
    for (const impl::TextLine_t& line : std::span(mLines).subspan(1)) {
        bounds.width = std::max(bounds.width, line.glyphs().ink.width);
        bounds.height += line.Advance();
    }
    return bounds;
}

void Label_t::Render(CoreGraphicsContext_t& context, const Point_t& start) const {
    CGContext& canvas = context.Canvas();
    // Taken before the canvas is changed, as the dash, the join and the origin set below are for
    // this label alone.
    const SavedState_t saved(canvas);
    canvas.SetLineDash(CoreGraphicsLineDash_t::Solid());  // the caller's pen may be dashed
    canvas.SetLineJoin(LineJoin_t::Bevel);
    canvas.Translate(start.x, start.y);
    for (const impl::TextLine_t& line : mLines) {
        const Path_t glyphs = line.glyphs().outlines;
        const Path_t underline =
            mFont->Underline() ? Path_t::Line({0, -cUnderlineDepth}, {line.width, -cUnderlineDepth})
                               : Path_t();
        // Both halos go down before the fill and the underline, or they would cover the line's own
        // glyphs.
        if (mHalo.IsKnown()) {
            Stroke(canvas, underline, mHalo.GetValue(), cUnderlineHaloWidth, LineCap_t::Round);
            Stroke(canvas, glyphs, mHalo.GetValue(), cHaloWidth, LineCap_t::Square);
        }
        canvas.Fill(glyphs);
        Stroke(canvas, underline, gcBlack, cUnderlineWidth, LineCap_t::Round);
        // The shifts add up, so each line is drawn from an origin on its own baseline.
        canvas.Translate(0, -line.Advance());
    }
}

}  // namespace gdi
