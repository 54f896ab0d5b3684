// The context's text and bubbles.
#include "GDI/drawing/context.h"
#include "GDI/impl/bubble.h"
#include "GDI/impl/shadow.h"
#include "GDI/text/label.h"

namespace gdi {

namespace {

constexpr double cWrapWidth = 7200;  // wider than any screen: lines break where the text says
constexpr Color_t cHaloColor = gcWhite;
constexpr double cBubbleBorderWidth = 1;

// Gives the share of the text's size that lies before the point: all of it at the far edge, half
// when centred, otherwise none. One template serves both directions, as both enums have a Center.
template <typename Alignment>
double ShareBeforePoint(Alignment alignment, Alignment farEdge) {
    if (alignment == farEdge) {
        return 1;
    }
    return alignment == Alignment::Center ? 0.5 : 0;
}

// A text of 40 by 10 aligned right and centred vertically at {100, 50} starts at {100 - 40, 50 -
// 5}, which is {60, 45}.
Point_t AlignedTopLeft(const Point_t& point, const Size_t& size,
                       RenderIntf_t::HorizontalAlignment_t horizontal,
                       RenderIntf_t::VerticalAlignment_t vertical) {
    const double left = ShareBeforePoint(horizontal, RenderIntf_t::HorizontalAlignment_t::Right);
    const double above = ShareBeforePoint(vertical, RenderIntf_t::VerticalAlignment_t::Bottom);
    return point - Size_t(left * size.width, above * size.height);
}

}  // namespace

void CoreGraphicsContext_t::DrawString(const Point_t& topLeft, const std::wstring& text,
                                       bool halo) {
    DrawLabel(LabelOf(text, halo), topLeft);
}

void CoreGraphicsContext_t::DrawString(const Point_t& point, const std::wstring& text,
                                       HorizontalAlignment_t horizontal,
                                       VerticalAlignment_t vertical) {
    const Label_t label = LabelOf(text);
    const Size_t size = label.TypographicBounds(*this).Size();
    DrawLabel(label, AlignedTopLeft(point, size, horizontal, vertical));
}

void CoreGraphicsContext_t::DrawRotatedString(const Point_t& topLeft, const std::wstring& text,
                                              double degrees, bool halo) {
    DrawLabel(LabelOf(text, halo), topLeft, degrees);
}

// Gives the place of the ink for a text drawn by DrawString with the same alignment. The text is
// aligned by its typographic box, and the ink's offset within that box is then added: ink 1 to the
// right and 3 below the box's corner moves the frame by as much. The bounds type is ignored.
Rect_t CoreGraphicsContext_t::StringFrame(const Point_t& point, const std::wstring& text,
                                          HorizontalAlignment_t horizontal,
                                          VerticalAlignment_t vertical, StringBoundsType_t) {
    const Label_t label = LabelOf(text);
    const Rect_t lines = label.TypographicBounds(*this);
    const Rect_t ink = label.ImageBounds(*this);
    const Point_t topLeft = AlignedTopLeft(point, lines.Size(), horizontal, vertical);
    return {topLeft + (ink.TopLeft() - lines.TopLeft()), ink.Size()};
}

bool CoreGraphicsContext_t::DrawBubbleString(const Point_t& anchor, const std::wstring& text,
                                             const Rect_t& bounds, std::vector<Rect_t>& occupied,
                                             long tailGap, const Color_t& fill,
                                             const Color_t& secondFill, const Color_t& border,
                                             const Color_t& textColor,
                                             const FontDescription_t& font, double radius,
                                             bool shadow) {
    // The font comes first because the measuring uses the current one. It stays set afterwards,
    // even when there is no room for the bubble and false is returned.
    SetFont(font);
    const Size_t size = MeasureString(text, StringBoundsType_t::Typographic);
    const Rect_t place = DrawBubble(anchor, size, bounds, occupied, tailGap, fill, secondFill,
                                    border, radius, shadow);
    if (place.IsEmptyArea()) {
        return false;
    }
    // Has to follow DrawBubble, which sets the brush to the bubble's own fill.
    SetBrush(textColor);
    DrawString(place.TopLeft(), text, false);
    return true;
}

Rect_t CoreGraphicsContext_t::DrawBubble(const Point_t& anchor, const Size_t& textSize,
                                         const Rect_t& bounds, std::vector<Rect_t>& occupied,
                                         long tailGap, const Color_t& fill,
                                         const Color_t& secondFill, const Color_t& border,
                                         double radius, bool shadow) {
    const std::optional<impl::Bubble_t> bubble = impl::PlaceBubble(
        {anchor, textSize, static_cast<double>(tailGap), radius}, bounds, occupied);
    // Without a place nothing is drawn, the current brush and pen stay as they were, and the
    // caller sees an empty rectangle.
    if (!bubble) {
        return {};
    }
    // Optional because the guard may exist only if a state was pushed, and declared out here so
    // that it lives past the if: the shadow must still be set when the outline is drawn.
    std::optional<SmartClip_t> pop;
    if (shadow) {
        PushGraphicsState();
        pop.emplace(*this);
        const bool fallsUpwards = bubble->isAtPreferredPlace && !mIsNormalized;
        mCanvas->SetShadow(fallsUpwards ? -impl::gcShadowOffset : impl::gcShadowOffset,
                           impl::gcShadowBlur);
    }
    SetBrush(bounds, fill, secondFill);
    SetPen(border, cBubbleBorderWidth);
    mCanvas->FillAndStroke(bubble->outline);
    // Only a bubble that was drawn takes up room. Passing the same list to the next call lets its
    // placement take this one into account, so the list must be kept between calls.
    occupied.push_back(bubble->box);
    // The caller gets the text's rectangle, not the whole box, to know where to write.
    return bubble->text;
}

void CoreGraphicsContext_t::SetFont(const FontDescription_t& description) {
    mTools.font = FontCache().CreateOrRetrieveFont(description);
}

void CoreGraphicsContext_t::SetFont(const Font_t& font) {
    // Makes a copy, so the caller's font need not outlive the context.
    mTools.font = new Font_t(font);
}

long CoreGraphicsContext_t::GetFontHeight() {
    // The sample has letters that rise high and letters that hang below the line. The cast drops
    // the fraction, so 14.9 becomes 14.
    return static_cast<long>(MeasureString(L"YBby", StringBoundsType_t::Typographic).height);
}

Size_t CoreGraphicsContext_t::MeasureString(const std::wstring& text, StringBoundsType_t type) {
    switch (type) {
        case StringBoundsType_t::Typographic:
            return LabelOf(text).TypographicBounds(*this).Size();
        case StringBoundsType_t::Image:
            return LabelOf(text).ImageBounds(*this).Size();
    }
    // Reached only by a value outside the enum's two, which then measures as empty.
    return {};
}

// The rectangle is ignored: the text is not wrapped to its width.
Size_t CoreGraphicsContext_t::MeasureString(const std::wstring& text, const Rect_t&) {
    return MeasureString(text, StringBoundsType_t::Typographic);
}

Label_t CoreGraphicsContext_t::LabelOf(const std::wstring& text, bool halo) {
    // A context without a font gets the base font at the first text it measures or draws, and
    // keeps it. Measuring and drawing both come through here, so they agree on font and wrapping.
    if (!mTools.font) {
        SetFont(FontDescription_t{.name = BaseFontName()});
    }
    return {mTools.font, text, cWrapWidth, halo ? cHaloColor : glo::Optional_t<Color_t>()};
}

void CoreGraphicsContext_t::DrawLabel(const Label_t& label, const Point_t& topLeft,
                                      double degrees) {
    const SavedState_t saved(*mCanvas);
    // Transforms apply last first: the label is flipped upright, turned about its corner and only
    // then moved to topLeft. Turning before the move in that sense makes topLeft the pivot; with
    // Translate after Rotate the text would swing around the origin.
    mCanvas->Translate(topLeft.x, topLeft.y);
    mCanvas->Rotate(-degrees);
    mCanvas->Scale(1, -1);
    label.Render(*this, {0, label.TypographicBounds(*this).y});
}

}  // namespace gdi
