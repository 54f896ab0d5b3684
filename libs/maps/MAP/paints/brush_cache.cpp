/*
 * Keeps two sets of brushes for filling areas. Standard ones are looked up by type in a fixed
 * table of colours and textures and made on first use; custom ones are handed in by the caller and
 * dropped when the product changes. The cache registers itself with the product selection and the
 * scale for as long as it lives, and each change of scale makes it work out the reference position
 * in pixels anew.
 */
#include "MAP/paints/brush_cache.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <string>
#include <utility>

#include "MAP/colors/colors.h"
#include "base/except.h"

namespace map {

namespace {

// A colour, or the name of a texture.
struct BrushRow_t {
    // Counts only while `texture` is null.
    gdi::Color_t color = gcTransparent;
    const wchar_t* texture = nullptr;
};

constexpr BrushRow_t Solid(gdi::Color_t color) {
    return {color};
}
constexpr BrushRow_t Texture(const wchar_t* name) {
    return {gcTransparent, name};
}
// Fills the place of the unused type 77, so that the rows after it keep their numbers. `find`
// refuses that type before the table is read.
constexpr BrushRow_t cNone{};

// By type. The comments count.
constexpr BrushRow_t cDayBrushes[] = {
    // 0
    Solid(gcTransparent),
    Solid(gcWhite),
    Texture(L"Flat"),
    Texture(L"Tundra"),
    Texture(L"Woods"),
    Texture(L"Wetland"),
    Solid(gcVeryLightGray),
    Solid(gcLightGreen),
    Solid({248, 204, 96}),
    Solid({176, 136, 192}),
    // 10
    Solid({96, 188, 120}),
    Solid({152, 212, 144}),
    Solid({224, 244, 176}),
    Solid(gcDarkGreen),
    Texture(L"Glacier"),
    Texture(L"Scrub"),
    Texture(L"Orchard"),
    Texture(L"Grassland2"),
    Texture(L"Crop"),
    Texture(L"Rock"),
    // 20
    Texture(L"Sand"),
    Texture(L"OpenPit"),
    Texture(L"Bog"),
    Texture(L"Water"),
    Solid(gcWhite),
    Texture(L"Fishing"),
    Texture(L"Restricted"),
    Texture(L"FHSRestricted"),
    Texture(L"Anchorage"),
    Solid(gcMediumGray),
    // 30
    Solid(gcMarineMapRed),
    Texture(L"IntWater"),
    Solid(gcPeach),
    Solid(gcMarineMapLightGreen),
    Solid(gcBlueDepth1),
    Solid(gcBlueDepth2),
    Solid(gcBlueDepth3),
    Solid(gcBlueDepth4),
    Solid(gcBlueDepth5),
    Solid(gcQ2Intertidal),
    // 40
    Solid(gcQ2IsoDepth1),
    Solid(gcQ2IsoDepth2),
    Solid(gcQ2IsoDepth3),
    Solid(gcQ2IsoDepth4),
    Solid(gcQ2IsoDepth5),
    Solid(gcQ2StillWater),
    Solid(gcMarineLand),
    Solid(gcMarineLandUrban),
    Solid(gcMarineMapLightBrown),
    Solid(gcMarineMapYellow),
    // 50
    Solid(gcWhite),
    Solid(gcMarineMapDarkBrown),
    Texture(L"GrayHatch"),
    Texture(L"TightDot"),
    Texture(L"TrafficLane"),
    Solid(gcMarineMapMagenta),
    Solid(gcMarineMapLightBrown),
    Texture(L"Land"),
    Solid(gcVeryLightGray),
    Solid(gcWhite),
    // 60
    Solid(gcMiscAreaColor),
    Solid(gcMarineBridge),
    Texture(L"Grassland"),
    Texture(L"Evergreen"),
    Texture(L"Palm"),
    Texture(L"Nipatrees"),
    Texture(L"Casuarina"),
    Texture(L"Eucalyptus"),
    Texture(L"Mangrove"),
    Texture(L"Filao"),
    // 70
    Texture(L"Bushes"),
    Texture(L"Deciduous"),
    Texture(L"Conifer"),
    Texture(L"Wooded"),
    Texture(L"Lavaflow"),
    Texture(L"Paddy"),
    Texture(L"Coralreef"),
    cNone,
    Texture(L"MarineGlacier"),
    Texture(L"MarineWetland"),
    // 80
    Solid(gcRed),
    Solid(gcMarineMapGreen),
    Solid(gcMarineMapGreen),
    Solid(gcWhite),
    Texture(L"Airport_Hotspot"),
    Solid(gcDarkGray),
    Solid(gcBlack),
    Solid(gcLightGray),
    Solid(gcLightGray),
    Solid(gcLightGray),
    // 90
    Solid(gcMarineMapGreen),
    Solid(gcDarkGray),
    Solid(gcRed),
    Solid(gcLightGray),
    Solid(gcLightGray),
    Solid(gcBlue),
};
// Catches a row too many or too few, but not two that are swapped. A row's position is its type,
// so a new one may only go at the end, together with a higher cHighestType.
static_assert(std::size(cDayBrushes) == BrushCache_t::cHighestType + 1);

// Type 2, for example, is the row "Flat" and loads Textures/MAP_Texture_Flat.png. Loading an image
// is the costly part that the cache saves from being repeated.
gdi::CoreGraphicsBrush_t MakeBrush(const BrushRow_t& row) {
    if (row.texture == nullptr) {
        return gdi::CoreGraphicsBrush_t(row.color, true);
    }
    auto image = gdi::ImageFromResource(
        L"map", std::wstring(L"Textures/MAP_Texture_") + row.texture + L".png",
        gdi::gcPngResourceType);
    return gdi::CoreGraphicsBrush_t(image);
}

// The nearest number that there is; 0 for a scale that makes no sense.
int WholePixels(double pixels) {
    using Limits_t = std::numeric_limits<int>;
    // A scale of 0 gives an infinity, which the clamp brings into range, or NaN for 0 / 0. NaN
    // passes through a clamp, and converting it to int is undefined, so it is handled first.
    return std::isnan(pixels)
               ? 0
               : static_cast<int>(std::clamp<double>(pixels, Limits_t::min(), Limits_t::max()));
}

}  // namespace

BrushCache_t::BrushCache_t(const tdb::ProductSelection_t& selection, const Scale_t& scale)
    : mSelection(selection), mScale(scale) {
    // The listeners hold this object's address, which is why the cache can't be copied and must
    // take itself off both lists before it goes.
    mSelection.AddListener(this);
    mScale.AddListener(this);
}

BrushCache_t::~BrushCache_t() {
    mSelection.RemoveListener(this);
    // An exception that left the destructor would end the program.
    try {
        mScale.RemoveListener(this);
    } catch (const base::except::Exception_t&) {  // the view is going too
    }
}

const gdi::CoreGraphicsBrush_t& BrushCache_t::find(BrushType_t type) const {
    base::Assert(type >= 0 && type <= cHighestType && type != cUnusedType);
    const auto known = mStandard.find(type);
    // The lookup comes first because try_emplace would have its brush made even for a known type.
    // Nodes of a std::map stay where they are, so references given out earlier survive new
    // entries.
    return known != mStandard.end()
               ? known->second
               : mStandard.try_emplace(type, MakeBrush(cDayBrushes[type])).first->second;
}

BrushCache_t::const_iterator BrushCache_t::insert(const CustomBrush_t& type,
                                                  glo::AutoPtr<gdi::CoreGraphicsBrush_t>& brush) {
    base::Assert(static_cast<bool>(brush));
    // With a type that is there already, try_emplace leaves `brush` untouched, and the Reset below
    // then destroys it. The caller's pointer is empty either way, so only the returned entry may
    // be used.
    const auto entry = mCustom.try_emplace(type, std::move(brush)).first;
    brush.Reset();
    return entry;
}

void BrushCache_t::ScaleUpdated() {
    geo::Position_t reference;
    // Fills `reference` as well, so it must run before the divisions. The scale is in semicircles
    // per pixel: a longitude of 25600 at a scale of 10 gives 2560 pixels.
    const double scale = mScale.MapScale(reference);
    mReferenceX = WholePixels(reference.Lon() / scale);
    mReferenceY = WholePixels(reference.Lat() / scale);
}

}  // namespace map
