#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "GDI/canvas/path.h"
#include "GDI/geometry.h"
#include "GDI/text/font.h"

// What Qt does for text: finding fonts, breaking lines, and the outlines of glyphs.
namespace gdi::impl {

// Qt ends the process when it is asked for a font without its application object. This throws
// FontCreationException_t instead.
void RequireApplication(const std::wstring& fontName);

bool IsInstalled(const std::wstring& family);
std::optional<Typeface_t> LoadFontFile(const std::string& path);

// The glyphs of a line, from the start of its baseline, with y growing upwards.
struct Glyphs_t {
    Path_t outlines;
    Rect_t ink;
};

struct TextLine_t {
    double width;  // with the blanks at its end
    double ascent;
    double descent;
    double leading;
    // The glyphs are made on demand, since measuring needs none; only on the thread that set the
    // line.
    std::function<Glyphs_t()> glyphs;

    double Advance() const { return ascent + descent + leading; }
};

std::vector<TextLine_t> Typeset(const Font_t& font, const std::wstring& text, double wrapWidth);

}  // namespace gdi::impl
