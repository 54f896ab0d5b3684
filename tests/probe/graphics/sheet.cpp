/*
 * Lays out sections of labelled cells on one bitmap and has each sample draw into its own cell.
 * DrawSheet adds up the section heights to size the bitmap, then draws the sections with the same
 * measurements, so both passes must go on using Height and Columns. Titles and samples work on a
 * pushed graphics state, so only the shift from section to section lasts.
 */
#include "probe/graphics/sheet.h"

#include <algorithm>

namespace probe {

namespace {

using namespace gdi;

constexpr double cTitleHeight = 30;
constexpr double cLabelHeight = 17;
constexpr double cMargin = 5;

// The division is cut to whole cells; a cell wider than the sheet still gets one column, which
// also keeps later divisions from having a zero divisor.
std::size_t Columns(double width, const SheetSection_t& section) {
    return std::max<std::size_t>(1, width / section.cell.width);
}

double Height(double width, const SheetSection_t& section) {
    const std::size_t columns = Columns(width, section);
    // Rounds up: 50 samples in 8 columns give 57 / 8 = 7 rows, and no samples give none.
    const std::size_t rows = (section.samples.size() + columns - 1) / columns;
    return (section.title.empty() ? 0 : cTitleHeight) + rows * section.cell.height;
}

// The context's origin is the cell's corner.
void DrawSample(CoreGraphicsContext_t& c, const Size_t& cell, const Sample_t& sample) {
    c.Translate(cMargin, cLabelHeight + cMargin);
    c.SetBrush(gcBlack);
    c.DrawString({0, -cLabelHeight}, sample.label, false);
    // Set after the label is drawn, as the label lies above the origin, outside this clip.
    c.SetClip(Rect_t(0, 0, cell.width - 2 * cMargin, cell.height - cLabelHeight - 2 * cMargin));
    c.Clear(gcSheetGround);
    c.SetBrush(gcSheetPaint);
    c.SetPen(gcSheetInk, 3);
    sample.draw(c);
}

void DrawSection(CoreGraphicsContext_t& c, double width, const SheetSection_t& section) {
    if (!section.title.empty()) {
        c.PushGraphicsState();
        const SmartClip_t pop(c);
        c.SetBrush(gcBlack);
        c.SetFont({BaseFontName(), 16});
        c.DrawString({cMargin, cMargin}, section.title, false);
    }
    const double top = section.title.empty() ? 0 : cTitleHeight;
    const std::size_t columns = Columns(width, section);
    for (std::size_t i = 0; i < section.samples.size(); ++i) {
        c.PushGraphicsState();
        const SmartClip_t pop(c);
        // Whole-number arithmetic: with 8 columns, sample 10 goes to column 2 of row 1.
        c.Translate(i % columns * section.cell.width, top + i / columns * section.cell.height);
        DrawSample(c, section.cell, section.samples[i]);
    }
}

}  // namespace

CoreGraphicsImage_t DrawSheet(double width, const std::vector<SheetSection_t>& sections) {
    double height = 0;
    for (const SheetSection_t& section : sections) {
        height += Height(width, section);
    }
    Bitmap_t sheet(width, height);
    CoreGraphicsContext_t c(sheet);
    c.NormalizeOrientation();
    c.Clear(gcWhite);
    for (const SheetSection_t& section : sections) {
        DrawSection(c, width, section);
        c.Translate(0, Height(width, section));
    }
    return CoreGraphicsImage_t(sheet);
}

}  // namespace probe
