/*
 * Makes the standard pens from a constant table indexed by pen type, and keeps each one from the
 * first time it is asked for. A change of scale goes through FollowScale, which works out the
 * multiplier for roads and removes just the pens whose width depends on it; the next find makes
 * them again. Custom pens are handed in from outside, are held apart from the standard ones and do
 * not react to the scale. The cache listens to the selection and the scale from its constructor to
 * its destructor.
 */
#include "MAP/paints/pen_cache.h"

#include <iterator>
#include <string>
#include <utility>

#include "MAP/colors/colors.h"
#include "MAP/view/zoom.h"
#include "base/except.h"

namespace map {

namespace {

// One row of the table. With a pattern the pen is made from that picture in the row's colour, and
// the style is not used.
struct PenRow_t {
    double width = 1;
    gdi::Color_t color;
    gdi::LineStyle_t::Kind_t style = gdi::LineStyle_t::Solid;
    const wchar_t* pattern = nullptr;  // the name of a picture
    bool isZoomed = false;             // wider on a larger map
};

constexpr PenRow_t Solid(double width, gdi::Color_t color) {
    return {width, color};
}
constexpr PenRow_t Dashed(double width, gdi::Color_t color) {
    return {width, color, gdi::LineStyle_t::Dash};
}
constexpr PenRow_t Dotted(double width, gdi::Color_t color) {
    return {width, color, gdi::LineStyle_t::Dot};
}
// The width is fixed at 1. MakePatternPen takes it from the row without the multiplier, so Zoomed
// would not widen such a pen.
constexpr PenRow_t Pattern(const wchar_t* name, gdi::Color_t color) {
    return {1, color, gdi::LineStyle_t::Solid, name};
}
// Works on a copy of the row, so it can wrap the other helpers, as in Zoomed(Solid(4, gcWhite)).
constexpr PenRow_t Zoomed(PenRow_t row) {
    row.isZoomed = true;
    return row;
}

// By type. The comments count.
constexpr PenRow_t cDayPens[] = {
    // 0
    Solid(0, gcTransparent),
    Solid(1, gcBlack),
    Solid(1, {0, 136, 255}),
    Zoomed(Solid(4, gcWhite)),
    Zoomed(Solid(5, gcBlack)),
    Solid(0.5, gcLightBrown),
    Solid(1, gcLightGray),
    Zoomed(Solid(2, gcWhite)),
    Zoomed(Solid(4, gcMediumGray)),
    Solid(2, gcWhite),
    // 10
    Solid(3, gcLightGray),
    Zoomed(Solid(3, gcWhite)),
    Zoomed(Solid(4, gcMediumGray)),
    Zoomed(Solid(1.5, gcWhite)),
    Zoomed(Dashed(3, gcMediumGray)),
    Solid(1, gcMediumBlue),
    Zoomed(Solid(5, gcWhite)),
    Zoomed(Solid(7, gcDarkGray)),
    Solid(1, gcLightBrown),
    Zoomed(Solid(5, gcPastelYellow)),
    // 20
    Zoomed(Solid(7, gcMediumGray)),
    Solid(2, gcMediumGray),
    Solid(1, {0, 0, 0}),
    Solid(1, {160, 104, 0}),
    Solid(1.5, gcLightBrown),
    Zoomed(Solid(5, gcGold)),
    Zoomed(Solid(7, gcMediumGray)),
    Zoomed(Solid(5, gcPastelRed)),
    Zoomed(Solid(7, gcMediumGray)),
    Solid(3, gcDarkGray),
    // 30
    Zoomed(Dashed(2, gcBrown)),
    Zoomed(Solid(3, gcWhite)),
    Zoomed(Solid(1, gcMediumGray)),
    Zoomed(Solid(3, gcWhite)),
    Zoomed(Solid(5, gcBlack)),
    Dashed(1, gcBlack),
    Solid(1, {76, 76, 76}),
    Dashed(1, gcBlack),
    Solid(1, gcMediumDarkBlue),
    Solid(1, gcLightRed),
    // 40
    Solid(1, gcBrown),
    Dashed(1, gcMediumBlue),
    Solid(1, gcBlack),
    Solid(1, gcYellow),
    Solid(1, gcRed),
    Solid(1, gcBlack),
    Dotted(1, gcBlack),
    Solid(1, gcMarineMapMagenta),
    Solid(2, gcBlack),
    Solid(1, gcMarineMapBlue),
    // 50
    Solid(1, gcMediumGray),
    Solid(1, gcBlack),
    Pattern(L"generic_mrn_brdr", gcMarineMapPurple),
    Solid(1, gcBlack),
    Solid(1, gcMarineContour),
    Solid(1, gcDarkBlue),
    Solid(1, gcMarineGray),
    Pattern(L"lg_dot", gcMarineResidential),
    Pattern(L"ovrhd_cable", gcMarineLand),
    Pattern(L"ovrhd_cable", gcMarineGray),
    // 60
    Solid(3, gcMarineBridge),
    Pattern(L"generic_mrn_brdr", gcMarineMapPurple),
    Solid(1, gcDarkBlue),
    Solid(1, gcBlue),
    Solid(1, gcLightBlue),
    Solid(1, gcDarkGreen),
    Solid(1, gcMarineFishingContour),
    Pattern(L"sub_cable", gcMarineMapPurple),
    Pattern(L"sub_pipeline", gcMarineMapPurple),
    Pattern(L"fish_stakes", gcBlack),
    // 70
    Pattern(L"s_pipea", gcMarineMapPurple),
    Pattern(L"sub_cable_brdr", gcMarineMapPurple),
    Pattern(L"restrict", gcMarineMapPurple),
    Pattern(L"restrict", gcRed),
    Solid(1, gcBlack),
    Pattern(L"intl_bndry_land", gcMarineMapPurple),
    Pattern(L"sea_baseline", gcMarineMapPurple),
    Pattern(L"seaward_limit_terr", gcMarineMapPurple),
    Solid(1, gcMarineMapPurple),
    Solid(1, gcMarineMapPurple),
    // 80
    Solid(1, gcMarineMapPurple),
    Solid(1, gcMarineMapPurple),
    Solid(1, gcMarineMapPurple),
    Solid(1, gcBlack),
    Solid(1, gcMarineMapPurple),
    Dotted(1, gcRed),
    Solid(1, gcRed),
    Pattern(L"sm_dot", gcDarkGreen),
    Solid(1, gcRed),
    Solid(1, gcMarineMapPurple),
    // 90
    Solid(1, gcDarkBlue),
    Solid(1, gcBlue),
    Solid(1, {40, 85, 175}),
    Dotted(1, gcMediumGray),
    Solid(2, gcCyan),
    Solid(2, gcYellow),
    Solid(2, gcYellow),
    Solid(2, gcBlack),
    Dashed(2, gcYellow),
    Solid(2, {255, 0, 255}),
    // 100
    Solid(2, gcYellow),
    Dotted(2, {128, 0, 0}),
    Solid(2, gcLightGray),
    Dotted(2, gcDarkGray),
    Solid(2, gcLightGray),
    Solid(2, {248, 120, 40}),
    Solid(2, {200, 160, 0}),
    Solid(2, {208, 208, 0}),
    Solid(2, {240, 0, 216}),
    Solid(2, {0, 128, 0}),
    // 110
    Solid(2, {136, 212, 0}),
    Solid(2, {128, 76, 152}),
    Solid(2, {128, 76, 152}),
    Solid(2, {128, 76, 152}),
    Solid(2, {128, 88, 248}),
    Solid(2, {48, 136, 80}),
    Solid(2, {48, 136, 80}),
    Solid(2, {184, 128, 64}),
    Solid(2, {240, 0, 216}),
    Solid(2, {224, 156, 0}),
    // 120
    Solid(2, {128, 76, 152}),
    Solid(2, {64, 164, 88}),
    Solid(2, {0, 180, 0}),
    Solid(2, {0, 80, 248}),
    Solid(2, {248, 0, 0}),
    Solid(2, {0, 168, 40}),
    Solid(2, {80, 80, 80}),
    Solid(2, {0, 0, 0}),
    Solid(2, {248, 168, 0}),
    Dashed(2.5, {0, 0, 0}),
    // 130
    Solid(2, {0, 252, 160}),
};
// A row's position is its type, so a row put in or left out would shift the types after it. This
// catches a wrong number of rows, but not two that changed places.
static_assert(std::size(cDayPens) == PenCache_t::cHighestType + 1);

// The pictures of patterns are white, and take the pen's colour.
gdi::CoreGraphicsPen_t MakePatternPen(const PenRow_t& row) {
    // The pattern lg_dot, for example, is read from Brushes/lg_dot_style.png.
    auto image = gdi::ImageFromResource(
        L"map", std::wstring(L"Brushes/") + row.pattern + L"_style.png", gdi::gcPngResourceType);
    // The colour has to be in the image before the pattern is built from it.
    gdi::MaskImageWithColor(image, row.color);
    return {gdi::CoreGraphicsPattern_t(image, /*flip=*/false), row.width, row.color};
}

// What the width of a road is multiplied by: 1 at a scale of 826, more on a larger map, whose
// scale value is smaller, and kept between 0.25 and 3. A road of width 5 is thus between 1.25 and
// 15 wide.
float RoadWidthMultiplier(double scale) {
    constexpr double cUsual = 1, cMost = 3, cLeast = 0.25;
    constexpr double cUsualScale = 826;
    return CalculateZoomMultiplier(scale, cUsual, cMost, cLeast, cUsualScale);
}

}  // namespace

PenCache_t::PenCache_t(const tdb::ProductSelection_t& selection, const Scale_t& scale,
                       bool forceZoomedIn)
    : mSelection(selection), mScale(scale), mForceZoomedIn(forceZoomedIn) {
    // Takes the present scale before anything is drawn; otherwise IsZoomedIn and the multiplier
    // would keep their defaults until the first change. It needs mForceZoomedIn, which is set by
    // then.
    FollowScale(mScale.Projector().MapScale());
    mSelection.AddListener(this);
    mScale.AddListener(this);
}

PenCache_t::~PenCache_t() {
    // An exception must not leave a destructor, as that would end the program. Catching it here
    // also makes sure that the selection is told to forget the cache.
    try {
        mScale.RemoveListener(this);
    } catch (const base::except::Exception_t&) {  // the view is going too
    }
    mSelection.RemoveListener(this);
}

// The reference stays good while other pens are added, since a std::map does not move its entries.
// For a zoomed type it ends with the next change of the multiplier, so callers should look such a
// pen up again after the scale has changed.
const gdi::CoreGraphicsPen_t& PenCache_t::find(PenType_t type) const {
    // The type is used as an index into the table below.
    base::Assert(type >= 0 && type <= cHighestType);
    if (const auto known = mStandard.find(type); known != mStandard.end()) {
        return known->second;
    }
    const PenRow_t& row = cDayPens[type];
    // Type 19 is 5 wide, so at a multiplier of 0.25 its pen is made 1.25 wide.
    const double width = row.isZoomed ? row.width * mZoomMultiplier : row.width;
    // The pen is made before try_emplace runs, so if making it throws, no entry is left behind and
    // a later call tries again.
    return mStandard
        .try_emplace(type, row.pattern != nullptr
                               ? MakePatternPen(row)
                               : gdi::CoreGraphicsPen_t(row.color, {row.style}, width))
        .first->second;
}

PenCache_t::const_iterator PenCache_t::insert(const CustomPen_t& type,
                                              glo::AutoPtr<gdi::CoreGraphicsPen_t>& pen) {
    base::Assert(static_cast<bool>(pen));
    // When the key is already there, try_emplace does not move from the pointer, and the iterator
    // leads to the older pen.
    const auto entry = mCustom.try_emplace(type, std::move(pen)).first;
    // Empties the caller's pointer in that case too, so that it is left without a pen whichever
    // one was kept.
    pen.Reset();
    return entry;
}

void PenCache_t::ScaleUpdated() {
    // This overload must be given a position to fill in; the pens have no use for it.
    geo::Position_t reference;
    FollowScale(mScale.MapScale(reference));
}

void PenCache_t::FollowScale(double scale) {
    constexpr double cZoomedInBelow = 20000;
    // A scale of exactly 20000 is not zoomed in, unless the view forces it.
    mIsZoomedIn = mForceZoomedIn || scale < cZoomedInBelow;
    const float before = std::exchange(mZoomMultiplier, RoadWidthMultiplier(scale));
    // Beyond the limits the multiplier stands still: going from 28.7 to 1 leaves it at 3, and the
    // pens are kept. Otherwise the zoomed pens are removed, and the rest keep their addresses.
    if (mZoomMultiplier != before) {
        std::erase_if(mStandard, [](const auto& pen) { return cDayPens[pen.first].isZoomed; });
    }
}

}  // namespace map
