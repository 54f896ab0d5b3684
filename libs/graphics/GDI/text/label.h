#pragma once

#include <string>
#include <vector>

#include "GDI/color.h"
#include "GDI/geometry.h"
#include "GDI/text/font.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"

namespace gdi {

class CoreGraphicsContext_t;
class RenderIntf_t;

namespace impl {
struct TextLine_t;
}

// A text set in lines: broken at line feeds, and where it would get wider than the wrap width. A
// halo is an outline under the glyphs that keeps them readable on any ground.
//
// A label stays on the thread that made it.
class Label_t : public glo::RefCounter_t, public glo::NonCopyable_t {
public:
    Label_t(glo::SmartPtr_t<Font_t> font, const std::wstring& text, double wrapWidth,
            const glo::Optional_t<Color_t>& halo);
    ~Label_t() override;

    // Bounds count from the start of the first baseline, with y growing downwards. They are all
    // zeros for an empty text, and for a context that is no CoreGraphicsContext_t.
    Rect_t TypographicBounds(const CoreGraphicsContext_t& context) const;
    Rect_t TypographicBounds(const RenderIntf_t& context) const;
    // The bounds of the first line's ink; as wide as the widest ink, and a whole line higher for
    // each other.
    Rect_t ImageBounds(const CoreGraphicsContext_t& context) const;

    // Draws with the context's brush, in a space where y grows UPWARDS. The first baseline begins
    // at `start`.
    void Render(CoreGraphicsContext_t& context, const Point_t& start) const;

private:
    glo::SmartPtr_t<Font_t> mFont;
    glo::Optional_t<Color_t> mHalo;
    std::vector<impl::TextLine_t> mLines;
};

}  // namespace gdi
