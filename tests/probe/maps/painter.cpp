/*
 * Draws a map picture in two stages: Read collects what the frame shows and turns it into pixels,
 * and Draw paints that store without going back to the maps. Shapes are kept in sheets, the base
 * map's first and then one for the detailed maps if there are any, so that the later sheet covers
 * the earlier. MapFrame_t converts positions to pixels and also gives the box to search in. Read
 * must come before Draw, because the names are taken from the last sheet. Ways are added
 * separately and survive another Read.
 */
#include "probe/maps/painter.h"

#include <algorithm>
#include <cmath>

#include "GDI/region.h"
#include "GEO/semicircle.h"
#include "MAP/symbols/image_broadcaster.h"
#include "MAP/symbols/symbol_tables.h"
#include "MAP/view/resolution.h"
#include "TDB/product/product.h"
#include "UNT/tile/label_options.h"

namespace probe {

namespace {

constexpr auto cMaps = mpl::ContentCategory_t::Maps;

constexpr std::uint32_t cAsShown = unt::lbl_option::gcTitleCase;

// The bound is tested before the narrowing, or a wide letter such as U+0106 would be cut to 0x06
// and could pass for a shield.
bool IsShield(wchar_t letter) {
    return letter < L' ' && unt::IsShieldCode(static_cast<char>(letter));
}

// Title case would take the code of the shield away.
std::wstring NameOf(const mpl::Map_t& map, mpl::Line_t& line) {
    const std::wstring stored = map.GetLabelAndId(line, unt::lbl_option::gcKeepMarks).first;
    return !stored.empty() && IsShield(stored.front()) ? stored
                                                       : map.GetLabelAndId(line, cAsShown).first;
}

}  // namespace

// Meridians draw together away from the equator, so a pixel spans more longitude there: at 60° the
// cosine is 0.5 and the scale doubles.
double MapFrame_t::EastwardScale() const {
    return scale / std::cos(centre.LatRadians());
}

gdi::Point_t MapFrame_t::PixelOf(const scposn_type& position) const {
    // The signed cast turns a distance of more than half the world eastwards into a negative one.
    // Places to the west thus land left of the centre, even across the 180° meridian.
    const double east =
        static_cast<std::int32_t>(geo::EastwardDistance(centre.Lon(), position.lon));
    // Taken as doubles, since the difference of two latitudes can be too large for 32 bits. It is
    // subtracted below because pixel rows count downwards.
    const double north = static_cast<double>(position.lat) - centre.Lat();
    return {size.width / 2 + east / EastwardScale(), size.height / 2 - north / scale};
}

geo::Box_t MapFrame_t::Box() const {
    // The whole circle is 2^32 semicircles, so half a box never needs more than 2^31 - 1. The
    // limit is applied before the cast, as a double too large for the integer would be undefined
    // behaviour. 800 pixels at 100 semicircles each give 40000.
    constexpr double cHalfTheWorld = 1u << 31;
    const auto half = [](double pixels, double semicirclesAPixel) {
        return static_cast<std::uint32_t>(
            std::min(pixels / 2 * semicirclesAPixel, cHalfTheWorld - 1));
    };
    return {centre, half(size.width, EastwardScale()), half(size.height, scale)};
}

// mResolution is worked out from mView, and mPaints is built from mSelection and mView, so the
// class must declare those two ahead of them.
MapPainter_t::MapPainter_t(std::uint32_t productId, map::TileType_t tile, const MapFrame_t& frame)
    : mFrame(frame),
      mTile(tile),
      mView(frame.scale),
      mPaints(mSelection, mView, tile),
      mResolution(map::CalculateResolution(mView)) {
    mSelection.CurrentProduct(productId);
}

void MapPainter_t::Read() {
    mpl::MapFactory_t factory = mpl::MapFactory();
    factory.ChangeProduct(mSelection.CurrentProduct().Id());
    factory.OpenBaseMap(mFrame.centre, mResolution, {});
    const Maps_t base{factory.BaseMap()};
    const Maps_t maps = OpenMaps(factory);
    Layers_t layers;
    map::GenerateFilters(mSelection, layers.areas, layers.lines, layers.points, mTile);
    // Only what was read from maps is dropped, so a second Read replaces the picture's contents
    // instead of adding to them.
    mSheets.clear();
    mPoints.clear();
    ReadShapes(base, layers);
    // An empty sheet must not be added: WriteNames looks at the last sheet only, and the base map
    // would lose its names.
    if (!maps.empty()) {
        ReadShapes(maps, layers);
    }
    // The detailed maps' points go first because DrawPoints gives the room to whoever asks first.
    // The base map's points then fill in where no detailed map lies.
    ReadPoints(maps, {}, layers);
    ReadPoints(base, maps, layers);
}

// The way needs at least one position, as DrawWays takes its first and last point. Pixels are
// worked out here, with the frame given to the constructor.
void MapPainter_t::AddWay(const geo::Polyline_t& way, const gdi::Color_t& color) {
    Way_t& added = mWays.emplace_back(Way_t{{}, color});
    for (const geo::Position_t& position : way) {
        added.points.push_back(mFrame.PixelOf(scposn_type::cvt(position)));
    }
}

// Those that have something to show at this scale.
auto MapPainter_t::OpenMaps(const mpl::MapFactory_t& factory) const -> Maps_t {
    Maps_t maps;
    for (const std::uint32_t region : factory.FindRegions(mFrame.Box(), cMaps)) {
        const mpl::Map_t map = factory.OpenMap(cMaps, region, {}, {});
        if (map.MinResolution() <= mResolution) {
            maps.push_back(map);
        }
    }
    return maps;
}

void MapPainter_t::ReadShapes(const Maps_t& maps, const Layers_t& layers) {
    Sheet_t& sheet = mSheets.emplace_back();
    for (const mpl::Map_t& map : maps) {
        // North-west and south-east are the top left and bottom right corners in pixels. A map
        // without extents gets no ground.
        if (const geo::Box_t box = map.Extents(); !box.empty()) {
            sheet.grounds.push_back({mFrame.PixelOf({box.North(), box.West()}),
                                     mFrame.PixelOf({box.South(), box.East()})});
        }
    }
    // The layers are the outer loop, so one layer of all maps is stored, and later painted, before
    // the next. With the loops swapped, a low layer of one map could cover a higher one of its
    // neighbour.
    for (const mpl::Filter_t& layer : layers.areas) {
        for (const mpl::Map_t& map : maps) {
            for (mpl::Area_t& area : map.FindAreas({mResolution, mFrame.Box(), layer})) {
                // Areas without a brush are left out here, so FillAreas can use the pointer
                // unchecked and Draw does not count them. Lines are stored even if they have no
                // pen.
                if (const auto paint = mPaints.PaintOf(area); paint.brush != nullptr) {
                    sheet.areas.push_back(
                        {paint, PixelsOf(area.points), map.GetLabel(area, cAsShown)});
                }
            }
        }
    }
    for (const mpl::Filter_t& layer : layers.lines) {
        for (const mpl::Map_t& map : maps) {
            for (mpl::Line_t& line : map.FindLines({mResolution, mFrame.Box(), layer})) {
                sheet.lines.push_back(
                    {mPaints.PaintOf(line), PixelsOf(line.shape.points), NameOf(map, line)});
            }
        }
    }
}

void MapPainter_t::ReadPoints(const Maps_t& maps, const Maps_t& above, const Layers_t& layers) {
    map::ImageList_t& images = map::ImageBroadcaster().GetMapImageList();
    for (const mpl::Map_t& map : maps) {
        for (const mpl::Point_t& point :
             map.FindPoints({mResolution, mFrame.Box(), layers.points})) {
            const auto hasPoint = [&point](const mpl::Map_t& other) {
                return other.Extents().Contains(mpl::ToPosition(point.posn));
            };
            // A point is dropped if it lies within the extents of any map above, whether or not
            // that map shows the same place. With nothing above, every point stays.
            if (std::ranges::none_of(above, hasPoint)) {
                mPoints.push_back({map::Symbol_t(map, point, images), mFrame.PixelOf(point.posn),
                                   map.GetLabel(point, cAsShown), mPaints.TextOf(point)});
            }
        }
    }
}

gdi::PointBuffer_t MapPainter_t::PixelsOf(const std::vector<scposn_type>& points) const {
    gdi::PointBuffer_t pixels;
    for (const scposn_type& point : points) {
        pixels.push_back(mFrame.PixelOf(point));
    }
    return pixels;
}

// Ways go over all sheets, and symbols and names over the ways. Symbols come before names so that
// they claim their room first, and the labels are counted once both have been written.
DrawnCounts_t MapPainter_t::Draw(gdi::RenderIntf_t& render) const {
    DrawnCounts_t counts;
    render.SetBrush(mPaints.Ground());
    render.FillRectangle({gdi::Point_t(), mFrame.size});
    for (const Sheet_t& sheet : mSheets) {
        FillAreas(sheet, render);
        DrawLines(sheet, render);
        counts.areas += sheet.areas.size();
        counts.lines += sheet.lines.size();
    }
    DrawWays(render);
    MapLabels_t labels(render, mFonts);
    counts.points = DrawPoints(labels, render);
    WriteNames(labels);
    counts.labels = labels.Count();
    return counts;
}

// The ground under each map of this sheet is painted first and hides what an earlier sheet drew
// there; otherwise the base map would show between the areas of a detailed one.
void MapPainter_t::FillAreas(const Sheet_t& sheet, gdi::RenderIntf_t& render) const {
    render.SetBrush(mPaints.Ground());
    for (const gdi::Rect_t& ground : sheet.grounds) {
        render.FillRectangle(ground);
    }
    for (const Area_t& area : sheet.areas) {
        render.SetBrush(*area.paint.brush);
        render.FillPolygon(area.ring);
    }
}

void MapPainter_t::DrawLines(const Sheet_t& sheet, gdi::RenderIntf_t& render) const {
    const auto draw = [&](const gdi::CoreGraphicsPen_t* pen, const Line_t& line) {
        if (pen != nullptr) {
            render.SetPen(*pen);
            render.DrawPolyLine(line.points);
        }
    };
    // An outline is what marks a road. All outlines are drawn before the first road's fill, so at
    // a junction no rim cuts across another road. Lines without an outline are drawn before both
    // and end up beneath the roads.
    const auto isRoad = [](const Line_t& line) { return line.paint.outline != nullptr; };
    for (const Line_t& line : sheet.lines) {
        if (!isRoad(line)) {
            draw(line.paint.fill, line);
        }
    }
    for (const Line_t& line : sheet.lines) {
        draw(line.paint.outline, line);
    }
    for (const Line_t& line : sheet.lines) {
        if (isRoad(line)) {
            draw(line.paint.fill, line);
        }
    }
}

void MapPainter_t::DrawWays(gdi::RenderIntf_t& render) const {
    constexpr double cWidth = 5, cRimWidth = 8;
    constexpr int cEndRadius = 6;
    // All rims come before all colours, so where ways cross no white edge cuts through a coloured
    // line. Widths of 8 and 5 leave 1.5 pixels of white on each side.
    for (const Way_t& way : mWays) {
        render.SetPen(map::gcWhite, cRimWidth);
        render.DrawPolyLine(way.points);
    }
    for (const Way_t& way : mWays) {
        render.SetPen(way.color, cWidth);
        render.DrawPolyLine(way.points);
    }
    for (const Way_t& way : mWays) {
        for (const gdi::Point_t& end : {way.points.front(), way.points.back()}) {
            render.SetBrush(map::gcWhite);
            render.FillCircle(end, cEndRadius);
            render.SetPen(way.color, cWidth / 2);
            render.DrawCircle(end, cEndRadius);
        }
    }
}

int MapPainter_t::DrawPoints(MapLabels_t& labels, gdi::RenderIntf_t& render) const {
    int count = 0;
    for (const Point_t& point : mPoints) {
        const gdi::Size_t size = point.symbol.Size();
        // The symbol is centred on its place: 16 by 16 pixels at 100,100 start at 92,92.
        const gdi::Rect_t room(point.place - gdi::Size_t(size.width / 2, size.height / 2), size);
        // A point without an image is just text at its place and is not counted. A symbol whose
        // room is taken is skipped together with its name.
        if (point.symbol.Index() == map::gcNoImage) {
            labels.WriteAt(point.place, point.name, point.text);
        } else if (labels.Claim(room)) {
            render.DrawImage(room.TopLeft(), point.symbol.Image());
            labels.WriteBeside(room, point.name, point.text);
            ++count;
        }
    }
    return count;
}

void MapPainter_t::WriteNames(MapLabels_t& labels) const {
    const map::RoadShieldImages_t& shields = map::ImageBroadcaster().GetRoadIconImageList();
    // Only the top sheet is named, so the base map's names do not appear once detailed maps are
    // drawn over it.
    const Sheet_t& sheet = mSheets.back();
    for (const Line_t& line : sheet.lines) {
        if (!line.name.empty() && IsShield(line.name.front())) {
            labels.DrawShield(line.points, line.name, shields);
        } else {
            labels.WriteAlong(line.points, line.name, line.paint.text);
        }
    }
    for (const Area_t& area : sheet.areas) {
        if (area.name.empty()) {
            continue;
        }
        const gdi::Region_t region(area.ring, false);
        // The name goes to the middle of the visible part: an area from -200 to 100 across is seen
        // from 0 to 100 and named at 50. If that spot is outside the area itself, as in the hollow
        // of a horseshoe, no name is written.
        gdi::Rect_t visible = region.BoundingRect();
        visible.Intersect({gdi::Point_t(), mFrame.size});
        if (region.Contains(visible.CenterPoint())) {
            labels.WriteAt(visible.CenterPoint(), area.name, area.paint.text);
        }
    }
}

}  // namespace probe
