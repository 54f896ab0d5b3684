/*
 * Finds or makes the picture of a map point that needs more than a fixed one. The point first
 * brings its product: when that differs from the last, the made pictures and both caches are
 * dropped. Then a symbol of the product itself is tried, and after it a recoloured template for
 * lights, buoys and dangers. Both ways end in FindOrAdd(), which keeps the index of each result
 * under a key and appends new pictures behind the fixed ones. The caches and the list share one
 * lock.
 */
#include "MAP/symbols/image_list.h"

#include <algorithm>
#include <atomic>
#include <compare>
#include <cstdint>
#include <iterator>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "GDI/color.h"
#include "GDI/images/dib_section.h"
#include "MAP/colors/colors.h"
#include "MAP/paints/product_picture.h"
#include "MAP/settings/display_settings.h"
#include "MAP/symbols/navaid_colors.h"
#include "MAP/symbols/symbol_tables.h"
#include "MPL/map/map.h"
#include "MPL/map/navaid.h"
#include "MPL/text/custom_draw_types.h"

namespace map {

namespace {

using gdi::Color_t;

// The position of a name is the image number that the symbol tables give, so the order must stay.
// Numbers after gcLastOwnImage count from 1 again in the other folder: gcLastOwnImage + 1 is
// Points/noaa/1.png.
std::vector<std::wstring> FixedImageNames() {
    std::vector<std::wstring> names;
    for (int i = 0; i < gcFixedImageCount; ++i) {
        names.push_back(i <= gcLastOwnImage
                            ? L"Points/" + std::to_wstring(i) + L".png"
                            : L"Points/noaa/" + std::to_wstring(i - gcLastOwnImage) + L".png");
    }
    return names;
}

// What a colour of a template turns into.
struct Replacement_t {
    Color_t marker;
    Color_t color;
};
using Replacements_t = std::vector<Replacement_t>;

// Paired by position with what LightColors() gives, as cBuoyMarkers is with BouyColors();
// reordering one side alone would swap colours.
constexpr Color_t cLightMarkers[] = {{255, 0, 255}, {0, 0, 255}, {128, 0, 0}};
constexpr Color_t cBuoyMarkers[] = {{255, 255, 0}, {0, 255, 255}, {255, 0, 0}, {0, 255, 0}};

Replacements_t LightReplacements(std::uint8_t lightColor) {
    Replacements_t replacements;
    for (std::size_t i = 0; i < std::size(cLightMarkers); ++i) {
        replacements.push_back({cLightMarkers[i], LightColors(lightColor)[i]});
    }
    return replacements;
}

// A buoy template may hold the markers of its light too, so it gets all seven replacements. No
// marker is in both lists.
Replacements_t BuoyReplacements(std::uint8_t buoyColor, std::uint8_t lightColor) {
    Replacements_t replacements = LightReplacements(lightColor);
    for (std::size_t i = 0; i < std::size(cBuoyMarkers); ++i) {
        replacements.push_back({cBuoyMarkers[i], BouyColors(buoyColor)[i]});
    }
    return replacements;
}

// Blue shows always, green when the depth or height is known, and red with this code.
constexpr std::uint8_t cDangerWithRedPart = 2;
constexpr int cHiddenWithRedPart = 133;  // a ring, of which only black dots stay then

// Parts that don't apply turn clear, since an unreplaced marker would show in its own colour. With
// code 2 blue and red turn black, but for image 133 both turn clear.
Replacements_t DangerReplacements(int image, std::uint8_t danger) {
    const auto shownIf = [](bool shown) { return shown ? gcBlack : gcTransparent; };
    const bool hasRedPart = danger == cDangerWithRedPart;
    const bool isHidden = hasRedPart && image == cHiddenWithRedPart;
    return {{gcBlue, shownIf(!isHidden)},
            {gcMediumGreen, shownIf(danger == unt::gcDangerHasValue)},
            {gcRed, shownIf(hasRedPart && !isHidden)}};
}

// Template colours are opaque, and their replacements opaque or clear, so that colours and pixels
// are the same here.
glo::AutoPtr<gdi::CoreGraphicsImage_t> Recolored(const gdi::CoreGraphicsImage_t& image,
                                                 const Replacements_t& replacements) {
    gdi::DibSection_t pixels;
    pixels.CreateFromBitmap(image);
    for (gdi::Pixel_t& pixel : pixels.Pixels()) {
        for (const Replacement_t& replacement : replacements) {
            // A COLORREF has no alpha, so only red, green and blue are compared, and they must
            // match exactly: a blended shade at an edge keeps its colour.
            if (Color_t(pixel, false).GetCOLORREF() == replacement.marker.GetCOLORREF()) {
                pixel = replacement.color;
                // One replacement for each pixel at most. Otherwise a light marker that had just
                // become (255, 0, 0) would be taken for a buoy marker and change again.
                break;
            }
        }
    }
    return std::make_unique<gdi::CoreGraphicsImage_t>(pixels.GetImage());
}

// Null when it has no area or its pixels can't be read.
glo::AutoPtr<gdi::CoreGraphicsImage_t> ReadSymbol(const mpl::CustomDrawTypes_t& types,
                                                  const mpl::CustomDrawPoint_t& drawing) {
    unsigned int width = 0;
    unsigned int height = 0;
    drawing.GetSize(width, height);
    if (width == 0 || height == 0) {
        return {};
    }
    // Widened before the product is taken, which in 32 bits could wrap around: 65536 by 65536
    // would give 0.
    std::vector<std::uint32_t> colors(std::size_t{width} * height);
    if (!types.GetPointSymbol(drawing, colors)) {
        return {};
    }
    return ProductPicture(colors, width);
}

// A template in the colours of a point.
struct RecoloredKey_t {
    // All that decides the finished picture has to be in the key, or points would share a wrong
    // one. The type is there because each type has its own rules for the same image and codes. The
    // choice of navaid symbols comes in through the image number.
    std::uint16_t type = 0;
    int image = 0;
    std::uint8_t bodyColor = 0;  // of a danger: what is known of it
    std::uint8_t lightColor = 0;

    friend auto operator<=>(const RecoloredKey_t&, const RecoloredKey_t&) = default;
};

// The product is no part of the key, because the cache is emptied when the product changes.
struct ProductSymbolKey_t {
    ProductSymbolKey_t(const mpl::Map_t& map, const mpl::Point_t& point)
        : brand(map.BrandId(point)), type(point.type), subtype(point.subtype) {}

    std::uint32_t brand;
    std::uint16_t type;
    std::uint8_t subtype;

    friend auto operator<=>(const ProductSymbolKey_t&, const ProductSymbolKey_t&) = default;
};

// Asks for the setting at each call, so a change of it takes effect with the next point.
int LookupNavaidImage(const mpl::Point_t& point) {
    return DisplaySettings().NavaidType() == NavaidType_t::Noaa
               ? LookupNoaaSymbolImage(point.type, point.subtype)
               : LookupIALASymbolImage(point.type, point.subtype);
}

}  // namespace

// The list itself: the fixed pictures come first, at the indices of the symbol tables, and the
// made ones follow from gcFixedImageCount on.
class ImageListImpl_t : public gdi::DynamicImageList_t {
public:
    explicit ImageListImpl_t(const std::vector<std::wstring>& names)
        : DynamicImageList_t(names.data(), names.size(), gdi::gcPngResourceType) {}

    glo::Optional_t<int> DynamicSymbolIndex(const mpl::Map_t& map, const mpl::Point_t& point) {
        // Must come first, as the caches may still hold indices from another product. The
        // product's own symbol then takes precedence over the rules for the type.
        FollowProduct(map.ProductId());
        if (const auto symbol = ProductSymbol(map, point)) {
            return *symbol;
        }
        switch (point.type) {
            case point_type::gcLight:
                return LightSymbol(map, point);
            case point_type::gcDanger:
                return DangerSymbol(map, point);
            case point_type::gcBuoy:
                return BuoySymbol(map, point);
            default:
                return {};
        }
    }

private:
    using Lock_t = win::SmartReadWriteMutex_t;
    using MaybeIndex_t = std::optional<int>;

    // The first test spares the lock while the product stays the same; the second is needed
    // because another thread may have switched while this one waited. A thread that sees the new
    // number early still waits for the lock in FindOrAdd() and finds the caches emptied.
    void FollowProduct(std::uint32_t productId) {
        if (productId == mProductId) {
            return;
        }
        const Lock_t lock(mLock, Lock_t::Writing);
        if (productId != mProductId) {
            mProductId = productId;
            mProductSymbols.clear();
            mRecolored.clear();
            // Cuts off all made pictures. Both caches have to go with them, or their indices would
            // point past the end or at pictures added later.
            ShrinkImpl(gcFixedImageCount);
        }
    }

    // The index of the image that `make` gives when the key is new; none when it gives null.
    template <typename Key, typename Make>
    MaybeIndex_t FindOrAdd(std::map<Key, MaybeIndex_t>& cache, const Key& key, Make make,
                           const glo::Optional_t<gdi::Size_t>& maximum = {}) {
        // Known keys need only the reading lock, so threads can look them up side by side.
        Lock_t lock(mLock, Lock_t::Reading);
        if (const auto found = cache.find(key); found != cache.end()) {
            return found->second;
        }
        lock.Promote();
        // Looked up again, since another thread may have added the key before this one got to
        // write.
        if (const auto found = cache.find(key); found != cache.end()) {
            return found->second;
        }
        // Runs under the writing lock, so a picture is made once, and `make` must not ask for the
        // lock itself. If it throws, nothing is stored and the next call tries again.
        glo::AutoPtr<gdi::CoreGraphicsImage_t> image = make();
        MaybeIndex_t index;
        if (image) {
            index = static_cast<int>(AddImpl(image, maximum));
        }
        // A null picture is stored as an empty index, so that a symbol that can't be read isn't
        // tried again for each point.
        cache.emplace(key, index);
        return index;
    }

    MaybeIndex_t ProductSymbol(const mpl::Map_t& map, const mpl::Point_t& point) {
        constexpr std::uint8_t cWantedSide = 24;
        const auto& types = mpl::CustomDrawTypesOfProduct(map.ProductId());
        if (!types.IsOpen()) {
            return {};
        }
        mpl::CustomDrawPoint_t drawing;
        types.GetPointInfo(point, map, cWantedSide, cWantedSide, drawing);
        if (!drawing.IsCustomDrawn()) {
            return {};
        }
        // When the symbol can't be read the result is empty, and DynamicSymbolIndex() goes on with
        // the rules for the type.
        return FindOrAdd(mProductSymbols, ProductSymbolKey_t(map, point),
                         [&] { return ReadSymbol(types, drawing); });
    }

    // `replacements` is called only for a new key.
    template <typename Function>
    glo::Optional_t<int> RecoloredSymbol(const RecoloredKey_t& key, Function replacements,
                                         const glo::Optional_t<gdi::Size_t>& maximum = {}) {
        // Called while FindOrAdd() holds the lock, so the list can't change under the template
        // that is read here.
        const auto make = [&] { return Recolored(mItems[key.image]->Image(), replacements()); };
        return FindOrAdd(mRecolored, key, make, maximum);
    }

    glo::Optional_t<int> LightSymbol(const mpl::Map_t& map, const mpl::Point_t& point) {
        // Without a local navaid there is no light colour to read, and the point is left to its
        // fixed picture.
        if (!mpl::Map_t::HasLocalNavaid(point)) {
            return {};
        }
        const std::uint8_t color = mpl::Navaid_t(map, point).LightColor();
        return RecoloredSymbol({point.type, LookupNavaidImage(point), 0, color},
                               [&] { return LightReplacements(color); });
    }

    glo::Optional_t<int> BuoySymbol(const mpl::Map_t& map, const mpl::Point_t& point) {
        // These subtypes keep their fixed picture, whatever colours the point has.
        constexpr std::uint8_t cPlainSubtypes[] = {23, 24};
        if (std::ranges::find(cPlainSubtypes, point.subtype) != std::end(cPlainSubtypes)) {
            return {};
        }
        std::uint8_t body = 0;
        std::uint8_t light = 0;
        // The navaid record of the map goes before the values in the point. With neither, both
        // colours stay 0 and the template is still recoloured, so its markers don't show.
        if (mpl::Map_t::HasLocalNavaid(point)) {
            const mpl::Navaid_t navaid(map, point);
            body = navaid.BuoyColor();
            light = navaid.LightColor();
        } else if (const auto* buoy = std::get_if<unt::ClassBuoy_t>(&point.aux.values)) {
            body = buoy->by_buoy_colour;
            light = buoy->by_light_colour;
        }
        return RecoloredSymbol({point.type, LookupNavaidImage(point), body, light},
                               [&] { return BuoyReplacements(body, light); });
    }

    glo::Optional_t<int> DangerSymbol(const mpl::Map_t& map, const mpl::Point_t& point) {
        constexpr std::uint8_t cAlwaysRecolored = 10;
        constexpr std::uint8_t cPlainSubtypes[] = {3, 6, 9, 11, 12, 14};
        constexpr gdi::Size_t cMaximum(32, 32);
        const auto* danger = std::get_if<unt::ClassDanger_t>(&point.aux.values);
        const bool isPlain =
            std::ranges::find(cPlainSubtypes, point.subtype) != std::end(cPlainSubtypes);
        // Subtype 10 is recoloured even without danger values. Others need the values and must not
        // be plain: subtype 4 with values goes on, subtype 4 without them and subtype 3 in any
        // case don't.
        if (point.subtype != cAlwaysRecolored && (danger == nullptr || isPlain)) {
            return {};
        }
        std::uint32_t localSymbol = 0;
        int image = gcNoImage;
        if (map.GetLocalPointSymbol(point, localSymbol)) {
            image = LookupOverrideSymbolImage(localSymbol);
        }
        // Reached both when the map names no symbol and when the override table doesn't know the
        // one it names.
        if (image == gcNoImage) {
            image = LookupDefaultSymbolImage(point.type, point.subtype);
        }
        // Stored in the key as the body colour. The 0 serves subtype 10 without values.
        const std::uint8_t code = danger != nullptr ? danger->id_b : 0;
        return RecoloredSymbol(
            {point.type, image, code, 0}, [&] { return DangerReplacements(image, code); },
            cMaximum);
    }

    // Atomic because FollowProduct() reads it before it takes the lock. Product 0 drops nothing at
    // the start, when there is nothing made yet.
    std::atomic<std::uint32_t> mProductId = 0;
    // Guarded by the list's lock.
    std::map<ProductSymbolKey_t, MaybeIndex_t> mProductSymbols;
    std::map<RecoloredKey_t, MaybeIndex_t> mRecolored;
};

ImageList_t::ImageList_t() : mImpl(std::make_unique<ImageListImpl_t>(FixedImageNames())) {}

// Defaulted here and not in the header, because the unique_ptr can only delete ImageListImpl_t
// where that class is complete.
ImageList_t::~ImageList_t() = default;

glo::Optional_t<int> ImageList_t::DynamicSymbolIndex(const mpl::Map_t& map,
                                                     const mpl::Point_t& point) {
    return mImpl->DynamicSymbolIndex(map, point);
}

glo::SmartPtr_t<gdi::DynamicImageListItem_t> ImageList_t::ImageItem(std::size_t index) const {
    return mImpl->ImageItem(index);
}

// Lent to the caller, and valid only as long as this ImageList_t lives.
const gdi::DynamicImageList_t& ImageList_t::List() const {
    return *mImpl;
}

}  // namespace map
