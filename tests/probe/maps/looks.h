#pragma once

#include "MAP/colors/colors.h"
#include "MAP/view/layers.h"
#include "MPL/map/features.h"

// With which brushes, pens and fonts the map painter draws each kind of feature. The numbers are
// those of the caches in MAP/paints; `probe draw legend` shows them.
namespace probe {

inline constexpr int gcNoPaint = 0;  // the clear brush, and the clear pen

int GroundBrush(map::TileType_t tile);
int BrushOf(const mpl::Area_t& area, map::TileType_t tile);

// A line with an outline is a road: it is filled over the outlines of all roads, so that these join
// where roads meet.
struct LineLook_t {
    int fill = gcNoPaint;
    int outline = gcNoPaint;
    gdi::Color_t text = map::gcDarkGray;
};
const LineLook_t& LookOf(const mpl::Line_t& line);

struct TextLook_t {
    int font = 0;
    gdi::Color_t color;
    int sizeCode = 0;  // only of the font for a product's own texts
};
TextLook_t TextOf(const mpl::Area_t& area);
TextLook_t TextOf(const mpl::Line_t& line);
TextLook_t TextOf(const mpl::Point_t& point);
TextLook_t TextOnShields();

}  // namespace probe
