#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "GDI/drawing/render_intf.h"
#include "GDI/point_buffer.h"
#include "GEO/polyline.h"
#include "MAP/paints/font_cache.h"
#include "MAP/symbols/symbol.h"
#include "MPL/factory/map_factory.h"
#include "probe/maps/map_labels.h"
#include "probe/maps/map_paints.h"
#include "probe/maps/plain_view.h"

namespace probe {

// The part of the world that a picture shows, with north up.
struct MapFrame_t {
    geo::Position_t centre;
    double scale = 1;  // semicircles of latitude a pixel
    gdi::Size_t size;

    gdi::Point_t PixelOf(const scposn_type& position) const;
    geo::Box_t Box() const;

private:
    double EastwardScale() const;
};

struct DrawnCounts_t {
    int areas = 0;
    int lines = 0;
    int points = 0;
    int labels = 0;
};

// Draws the maps of a product as a view would: in the layers that the user wants to see, with the
// base map where there is no other. Each thread needs its own.
class MapPainter_t {
public:
    struct Area_t {
        MapPaints_t::AreaPaint_t paint;
        gdi::PointBuffer_t ring;
        std::wstring name;
    };
    struct Line_t {
        MapPaints_t::LinePaint_t paint;
        gdi::PointBuffer_t points;
        std::wstring name;  // of a numbered road: the code of its shield, then the number
    };
    struct Point_t {
        map::Symbol_t symbol;
        gdi::Point_t place;
        std::wstring name;
        TextLook_t text;
    };
    struct Way_t {
        gdi::PointBuffer_t points;
        gdi::Color_t color;
    };
    struct Sheet_t {
        std::vector<gdi::Rect_t> grounds;
        std::vector<Area_t> areas;
        std::vector<Line_t> lines;
    };

    MapPainter_t(std::uint32_t productId, map::TileType_t tile, const MapFrame_t& frame);

    void Read();  // what the maps have there
    // Adds a way of the user's, which lies over the map and below its names.
    void AddWay(const geo::Polyline_t& way, const gdi::Color_t& color);
    DrawnCounts_t Draw(gdi::RenderIntf_t& render) const;

    // What was read, in pixels. Each sheet is drawn over those before.
    const std::vector<Sheet_t>& Sheets() const { return mSheets; }
    const std::vector<Point_t>& Points() const { return mPoints; }

private:
    struct Layers_t {
        map::ZOrder_t areas, lines;
        mpl::Filter_t points{mpl::Filter_t::Exclusive};
    };
    using Maps_t = std::vector<mpl::Map_t>;

    Maps_t OpenMaps(const mpl::MapFactory_t& factory) const;
    void ReadShapes(const Maps_t& maps, const Layers_t& layers);
    // Leaves out points that lie on the maps above.
    void ReadPoints(const Maps_t& maps, const Maps_t& above, const Layers_t& layers);
    gdi::PointBuffer_t PixelsOf(const std::vector<scposn_type>& points) const;

    void FillAreas(const Sheet_t& sheet, gdi::RenderIntf_t& render) const;
    void DrawLines(const Sheet_t& sheet, gdi::RenderIntf_t& render) const;
    void DrawWays(gdi::RenderIntf_t& render) const;
    int DrawPoints(MapLabels_t& labels, gdi::RenderIntf_t& render) const;
    void WriteNames(MapLabels_t& labels) const;

    MapFrame_t mFrame;
    map::TileType_t mTile;
    tdb::ProductSelection_t mSelection;
    PlainView_t mView;
    MapPaints_t mPaints;
    map::FontCache_t mFonts;

    std::uint8_t mResolution;
    std::vector<Sheet_t> mSheets;
    std::vector<Point_t> mPoints;
    std::vector<Way_t> mWays;
};

}  // namespace probe
