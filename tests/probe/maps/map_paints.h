#pragma once

#include "MAP/paints/brush_cache.h"
#include "MAP/paints/pen_cache.h"
#include "MPL/text/custom_draw_types.h"
#include "probe/maps/looks.h"

namespace probe {

// The brushes, pens and texts of a map view: a product's own for the types that it draws in its own
// way, and the usual ones for all others. For one thread, until another product is selected.
class MapPaints_t {
public:
    struct AreaPaint_t {
        const gdi::CoreGraphicsBrush_t* brush = nullptr;  // null where nothing is drawn
        TextLook_t text;
    };
    struct LinePaint_t {
        const gdi::CoreGraphicsPen_t* fill = nullptr;
        const gdi::CoreGraphicsPen_t* outline = nullptr;  // only of a road
        TextLook_t text;
    };

    MapPaints_t(const tdb::ProductSelection_t& selection, const map::Scale_t& scale,
                map::TileType_t tile)
        : mSelection(selection),
          mTile(tile),
          mBrushes(selection, scale),
          mPens(selection, scale, false) {}

    const gdi::CoreGraphicsBrush_t& Ground() const { return mBrushes.find(GroundBrush(mTile)); }
    AreaPaint_t PaintOf(const mpl::Area_t& area);
    LinePaint_t PaintOf(const mpl::Line_t& line);
    TextLook_t TextOf(const mpl::Point_t& point) const;

private:
    const mpl::CustomDrawTypes_t& ProductTypes() const;
    const gdi::CoreGraphicsPen_t* ProductPen(const unt::MDB_typ_cline_tag_type& line,
                                             const map::PenCache_t::CustomPen_t& key);

    const tdb::ProductSelection_t& mSelection;
    map::TileType_t mTile;
    map::BrushCache_t mBrushes;
    map::PenCache_t mPens;
};

}  // namespace probe
