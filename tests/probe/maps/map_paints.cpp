/*
 * Chooses the brush, pens and text look for each feature of a map view. It first asks the selected
 * product for a drawing of its own for the type; without one, the numbers from the tables of looks
 * lead to the usual brushes and pens. A product's own are made at first use and kept in the same
 * caches under type and subtype. The pointers handed out belong to those caches, so they must not
 * outlive the MapPaints_t object.
 */
#include "probe/maps/map_paints.h"

#include <array>

#include "MAP/paints/font_cache.h"
#include "MAP/paints/product_picture.h"
#include "TDB/product/product.h"

namespace probe {

namespace {

using Brush_t = gdi::CoreGraphicsBrush_t;
using Pen_t = gdi::CoreGraphicsPen_t;

// A product may state the size of a text, its colour, both or neither.
TextLook_t WithProductText(TextLook_t look, const unt::TypText_t& text) {
    // Zero means that no size is stated. The size code has a meaning only together with the custom
    // font, so the two are set as a pair.
    if (text.text_size != 0) {
        look.font = map::FontCache_t::cCustomType;
        look.sizeCode = text.text_size;
    }
    // Transparent stands for a colour that is not stated, and the usual one stays.
    if (text.day_text_clr != unt::gcTransparent) {
        look.color = map::ProductColor(text.day_text_clr);
    }
    return look;
}

glo::AutoPtr<Brush_t> MakeBrush(const mpl::CustomDrawTypes_t& types,
                                const unt::MDB_typ_carea_tag_type& area) {
    // Only the first day colour counts for a solid area. Any other mode is painted with a square
    // pattern.
    if (area.mode == area.Solid) {
        return std::make_unique<Brush_t>(map::ProductColor(area.day_clr[0]), true);
    }
    std::array<std::uint32_t, unt::gcPatternSide * unt::gcPatternSide> pixels{};
    types.GetAreaPattern(area, pixels);
    auto picture = map::ProductPicture(pixels, unt::gcPatternSide);
    return std::make_unique<Brush_t>(picture);
}

// The border shows on both sides of the line.
glo::AutoPtr<Pen_t> MakePen(const mpl::CustomDrawTypes_t& types,
                            const unt::MDB_typ_cline_tag_type& line, bool isOutline) {
    // No rows means a plain line with a width. Otherwise the line is a pattern as high as its
    // number of rows.
    if (line.row_cnt == 0) {
        // A line of width 3 with a border of 1 gets an outline pen of 3 + 2 = 5, of which 1 shows
        // on each side once the line is drawn over it.
        const int border = isOutline ? 2 * line.border_width : 0;
        return std::make_unique<Pen_t>(map::ProductColor(line.day_clr[isOutline ? 1 : 0]),
                                       line.line_width + border);
    }
    std::vector<std::uint32_t> pixels(std::size_t{unt::gcPatternSide} * line.row_cnt);
    types.GetLinePattern(line, pixels);
    auto picture = map::ProductPicture(pixels, unt::gcPatternSide);
    // The pen is as wide as the pattern has rows, so the rows fill the line once across.
    return std::make_unique<Pen_t>(gdi::CoreGraphicsPattern_t(picture, /*flip=*/true), line.row_cnt,
                                   gdi::gcBlack);
}

}  // namespace

// Asked anew at each call, while the keys of the caches hold no product. That is why an object
// serves one product only: after a change it could find a brush made for the type of the former
// one.
const mpl::CustomDrawTypes_t& MapPaints_t::ProductTypes() const {
    return mpl::CustomDrawTypesOfProduct(mSelection.CurrentProduct().Id());
}

auto MapPaints_t::PaintOf(const mpl::Area_t& area) -> AreaPaint_t {
    const mpl::CustomDrawTypes_t& types = ProductTypes();
    // The namespace has to be named, since the member TextOf hides the free functions of that
    // name.
    const TextLook_t usualText = probe::TextOf(area);
    unt::MDB_typ_carea_tag_type own;
    if (!types.GetAreaInfo(area.type, area.subtype, own)) {
        const int brush = BrushOf(area, mTile);
        return {brush != gcNoPaint ? &mBrushes.find(brush) : nullptr, usualText};
    }
    const map::BrushCache_t::CustomBrush_t key{area.type, area.subtype};
    auto brush = mBrushes.find(key);
    // Made once for each type and subtype; later areas of the type find it in the cache.
    if (brush == mBrushes.custom_end()) {
        auto made = MakeBrush(types, own);
        brush = mBrushes.insert(key, made);
    }
    return {brush->second.Get(), WithProductText(usualText, own)};
}

auto MapPaints_t::PaintOf(const mpl::Line_t& line) -> LinePaint_t {
    const TextLook_t usualText = probe::TextOf(line);
    const std::uint16_t type = line.shape.type;
    const std::uint8_t subtype = line.shape.subtype;
    unt::MDB_typ_cline_tag_type own;
    if (!ProductTypes().GetLineInfo(type, subtype, own)) {
        const LineLook_t& look = LookOf(line);
        // Number 0 becomes null, so that the painter leaves out the line or its outline.
        const auto pen = [this](int number) {
            return number != gcNoPaint ? &mPens.find(number) : nullptr;
        };
        return {pen(look.fill), pen(look.outline), usualText};
    }
    // Line and outline are two pens for one type, told apart by the last part of the key. Without
    // a border there is no outline to make.
    return {ProductPen(own, {type, subtype, false}),
            own.border_width > 0 ? ProductPen(own, {type, subtype, true}) : nullptr,
            WithProductText(usualText, own)};
}

TextLook_t MapPaints_t::TextOf(const mpl::Point_t& point) const {
    const TextLook_t usual = probe::TextOf(point);
    unt::MDB_typ_cpnt_info_type own;
    return ProductTypes().GetPointCustomInfo(point, own) ? WithProductText(usual, own) : usual;
}

// The first flag of the key tells the outline from the line.
const Pen_t* MapPaints_t::ProductPen(const unt::MDB_typ_cline_tag_type& line,
                                     const map::PenCache_t::CustomPen_t& key) {
    auto pen = mPens.find(key);
    if (pen == mPens.custom_end()) {
        auto made = MakePen(ProductTypes(), line, key.firstFlag);
        pen = mPens.insert(key, made);
    }
    return pen->second.Get();
}

}  // namespace probe
