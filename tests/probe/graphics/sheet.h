#pragma once

#include <functional>
#include <string>
#include <vector>

#include "GDI/drawing/context.h"

namespace probe {

// A labelled cell. The picture may cover what the cell has below its label; the pen and the brush
// have colours that show on its ground.
struct Sample_t {
    std::wstring label;
    std::function<void(gdi::CoreGraphicsContext_t&)> draw;
};
using Samples_t = std::vector<Sample_t>;

struct SheetSection_t {
    std::wstring title;  // empty for none
    gdi::Size_t cell;
    Samples_t samples;
};

inline constexpr gdi::Color_t gcSheetInk(21, 67, 140);
inline constexpr gdi::Color_t gcSheetPaint(255, 183, 77);
inline constexpr gdi::Color_t gcSheetGround(226, 231, 236);

// A picture to be judged by eye: each section in rows as wide as the sheet.
gdi::CoreGraphicsImage_t DrawSheet(double width, const std::vector<SheetSection_t>& sections);

}  // namespace probe
