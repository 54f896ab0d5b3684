/*
 * Draws one sheet that shows the brushes, pens, fonts, point images and road shields of maps by
 * number, followed by symbols put together for lights, buoys and dangers. MapLegend sets up the
 * caches, and a function for each section turns its source into samples, each a label with a
 * function that draws it. Nothing is drawn until DrawSheet runs those functions. They hold
 * references to the caches and image lists, which must therefore stay alive until DrawSheet has
 * returned.
 */
#include "probe/maps/legend.h"

#include "MAP/paints/brush_cache.h"
#include "MAP/paints/font_cache.h"
#include "MAP/paints/pen_cache.h"
#include "MAP/symbols/image_broadcaster.h"
#include "MAP/symbols/symbol.h"
#include "MAP/symbols/symbol_tables.h"
#include "MPL/map/map.h"
#include "probe/graphics/sheet.h"
#include "probe/maps/plain_view.h"

namespace probe {

namespace {

using Context_t = gdi::CoreGraphicsContext_t;

constexpr double cWidth = 1440;
constexpr double cScale = 826;  // at which roads have their usual width
constexpr gdi::Point_t cCorner(5, 3);
// The half units matter for the outline: a pen of width 1 is centred on the edge, so an edge at
// 0.5 covers 0 to 1 exactly instead of straddling two rows.
constexpr gdi::Rect_t cSwatch(0.5, 0.5, 69, 62);

// The label is the type's own number, so leaving out the unused type makes a gap in the numbering
// and does not shift the later ones.
SheetSection_t Brushes(const map::BrushCache_t& brushes) {
    SheetSection_t section{L"Brushes", {80, 90}, {}};
    // The highest type is itself valid, hence <= here and in the loops over pens and fonts.
    for (int type = 0; type <= map::BrushCache_t::cHighestType; ++type) {
        if (type != map::BrushCache_t::cUnusedType) {
            // The type is captured by value because the loop variable has moved on by the time the
            // sample is drawn; the cache is captured by reference and not copied.
            section.samples.push_back({std::to_wstring(type), [&brushes, type](Context_t& c) {
                                           c.SetBrush(brushes.find(type));
                                           c.SetPen(gcSheetInk, 1);
                                           // Filled first and outlined second, since the fill
                                           // would otherwise cover the inner half of the outline.
                                           c.FillRectangle(cSwatch);
                                           c.DrawRectangle(cSwatch);
                                       }});
        }
    }
    return section;
}

SheetSection_t Pens(const map::PenCache_t& pens) {
    SheetSection_t section{L"Pens", {120, 60}, {}};
    for (int type = 0; type <= map::PenCache_t::cHighestType; ++type) {
        section.samples.push_back({std::to_wstring(type), [&pens, type](Context_t& c) {
                                       c.SetPen(pens.find(type));
                                       // Two slopes, two bends and a level stretch show each pen
                                       // at several angles and at its joins.
                                       c.DrawPolyLine({{5, 25}, {35, 8}, {60, 16}, {105, 16}});
                                   }});
    }
    return section;
}

// Numbered types come first, all with 0 as the descriptor's first value. The three named samples
// share the custom type and differ only in that value: 2, 0 and 4.
SheetSection_t Fonts(const map::FontCache_t& fonts) {
    using Font_t = map::FontCache_t::FontDescriptor_t;
    SheetSection_t section{L"Fonts", {180, 60}, {}};
    // This helper refers to the local section and is used only within this function. The inner
    // function copies font, because the parameter is gone when the sample is drawn.
    const auto add = [&](const std::wstring& label, Font_t font) {
        section.samples.push_back({label, [&fonts, font](Context_t& c) {
                                       c.SetFont(fonts.find(font));
                                       c.SetBrush(gdi::gcBlack);
                                       c.DrawString(cCorner, L"Harbour Road", true);
                                   }});
    };
    for (int type = 0; type <= map::FontCache_t::cHighestType; ++type) {
        add(std::to_wstring(type), {0, type});
    }
    add(L"small", {2, map::FontCache_t::cCustomType});
    add(L"normal", {0, map::FontCache_t::cCustomType});
    add(L"large", {4, map::FontCache_t::cCustomType});
    return section;
}

SheetSection_t Points(const map::ImageList_t& images) {
    SheetSection_t section{L"Points", {48, 60}, {}};
    // The bound is a count, so it is excluded here, unlike the highest types above. Only the fixed
    // images at the front of the list are shown.
    for (int i = 0; i < map::gcFixedImageCount; ++i) {
        section.samples.push_back({std::to_wstring(i), [&images, i](Context_t& c) {
                                       c.DrawImage(cCorner, images.ImageItem(i)->Image());
                                   }});
    }
    return section;
}

SheetSection_t Shields(const map::RoadShieldImages_t& shields) {
    SheetSection_t section{L"Road shields", {80, 60}, {}};
    for (unsigned int i = 0; i < map::RoadShieldImages_t::cCount; ++i) {
        section.samples.push_back({std::to_wstring(i), [&shields, i](Context_t& c) {
                                       // The rectangle takes the size of this shield, so the
                                       // number is centred on the shield and not on the cell. A
                                       // shield of 40 by 30 at (5, 3) would have its centre at
                                       // (25, 18).
                                       const gdi::Rect_t plate(cCorner, shields.GetImage(i).Size());
                                       // The shield goes down before the number, which would
                                       // otherwise be hidden under it.
                                       shields.Draw(c, i, cCorner);
                                       c.SetBrush(gdi::gcBlack);
                                       c.SetFont({gdi::BaseFontName(), 10});
                                       c.DrawString(plate.CenterPoint(), L"42",
                                                    Context_t::HorizontalAlignment_t::Center,
                                                    Context_t::VerticalAlignment_t::Center);
                                   }});
    }
    return section;
}

// Makes a sample from a made-up point instead of a stored image. The point is a local and is
// copied into the drawing function; the image list is only referred to. The subtype is narrowed to
// a byte, which is enough for the callers here, whose largest is 22.
Sample_t PointSample(map::ImageList_t& images, const std::wstring& label, std::uint16_t type,
                     int subtype, const unt::MDB_aux_info_type& details) {
    mpl::Point_t point;
    point.type = type;
    point.subtype = static_cast<std::uint8_t>(subtype);
    point.aux = details;
    return {label, [&images, point](Context_t& c) {
                // The symbol is worked out at drawing time, with an empty map, from the point's
                // type, subtype and details alone. The temporary lives until DrawImage has
                // returned.
                c.DrawImage(cCorner, map::Symbol_t(mpl::Map_t(), point, images).Image());
            }};
}

SheetSection_t Lights(map::ImageList_t& images) {
    constexpr const wchar_t* cNames[] = {L"red",    L"green",  L"white", L"blue",
                                         L"yellow", L"violet", L"amber", L"orange"};
    SheetSection_t section{L"Lights", {60, 60}, {}};
    // Incremented before use, so red gets 1 and orange 8. The names must stay in the order of the
    // colour codes, or the labels will be wrong.
    std::uint8_t color = 0;
    for (const wchar_t* name : cNames) {
        unt::ClassLight_t light;
        light.lt_colour = ++color;
        section.samples.push_back(PointSample(images, name, map::point_type::gcLight, 0,
                                              {unt::ClassKind_t::Light, light}));
    }
    return section;
}

// Each shape unlit, and then with a few of the colours.
SheetSection_t Buoys(map::ImageList_t& images) {
    SheetSection_t section{L"Buoys: kind, colours, light", {80, 60}, {}};
    // Eight kinds with nine colour pairs each give 72 samples. The pair {1, 0} is the unlit one,
    // and a label such as "6: 13, 3" reads kind, body colour, light colour.
    for (const int subtype : {0, 6, 7, 9, 13, 19, 20, 22}) {
        constexpr std::uint8_t cColors[][2] = {{1, 0},  {2, 2},  {3, 5},  {6, 3}, {13, 3},
                                               {18, 1}, {28, 4}, {34, 3}, {45, 6}};
        for (const auto& [body, light] : cColors) {
            unt::ClassBuoy_t buoy;
            buoy.by_buoy_colour = body;
            buoy.by_light_colour = light;
            const std::wstring label = std::to_wstring(subtype) + L": " + std::to_wstring(body) +
                                       L", " + std::to_wstring(light);
            section.samples.push_back(PointSample(images, label, map::point_type::gcBuoy, subtype,
                                                  {unt::ClassKind_t::Buoy, buoy}));
        }
    }
    return section;
}

SheetSection_t Dangers(map::ImageList_t& images) {
    SheetSection_t section{L"Dangers: kind, what is known", {60, 60}, {}};
    // Seven kinds with three codes each give 21 samples. Only id_b is set from the code; the label
    // "4, 2" means kind 4 with code 2.
    for (const int subtype : {1, 2, 4, 5, 7, 8, 10}) {
        for (const std::uint8_t code : {0, 2, 5}) {
            unt::ClassDanger_t danger;
            danger.id_b = code;
            const std::wstring label = std::to_wstring(subtype) + L", " + std::to_wstring(code);
            section.samples.push_back(PointSample(images, label, map::point_type::gcDanger, subtype,
                                                  {unt::ClassKind_t::IsolatedDanger, danger}));
        }
    }
    return section;
}

}  // namespace

gdi::CoreGraphicsImage_t MapLegend() {
    const tdb::ProductSelection_t selection;
    // Brushes and pens are both looked up for this one view, so cScale applies to both.
    const PlainView_t view(cScale);
    const map::BrushCache_t brushes(selection, view);
    const map::PenCache_t pens(selection, view, false);
    const map::FontCache_t fonts;
    // This list belongs to the broadcaster and is shared, so it is taken by reference; the three
    // caches above are locals.
    map::ImageList_t& images = map::ImageBroadcaster().GetMapImageList();
    // The sections appear on the sheet in the order given here. The list of them is a temporary
    // that lasts until DrawSheet returns, just as the caches do.
    return DrawSheet(cWidth, {Brushes(brushes), Pens(pens), Fonts(fonts), Points(images),
                              Shields(map::ImageBroadcaster().GetRoadIconImageList()),
                              Lights(images), Buoys(images), Dangers(images)});
}

}  // namespace probe
