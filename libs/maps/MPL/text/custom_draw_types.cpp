/*
 * Answers how the features of a family are drawn, from its TYP file. Open() reads both area orders
 * at once, and later questions go to the engine through the shared work area. A point takes two
 * steps: GetPointInfo() collects a logo, a symbol or both in a CustomDrawPoint_t, and
 * GetPointSymbol() turns the preferred one into pixels. The cache keeps one CustomDrawTypes_t for
 * each family and thread, left closed when its file cannot be used, so that callers get the
 * built-in drawing.
 */
#include "MPL/text/custom_draw_types.h"

#include <array>
#include <utility>

#include "FIL/error.h"
#include "MPL/exception.h"
#include "MPL/impl/products.h"
#include "MPL/map/map.h"
#include "TDB/product/family.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"

namespace mpl {
namespace {

using unt::Status_t;

constexpr bool cByDay = true;

}  // namespace

void CustomDrawPoint_t::GetSize(unsigned int& width, unsigned int& height) const {
    // The logo goes before the symbol here as in GetPointSymbol(), so a buffer of this size fits
    // the picture that is drawn.
    width = mBrand ? mBrand->width : (mCustom ? mCustom->width : 0);
    height = mBrand ? mBrand->height : (mCustom ? mCustom->height : 0);
}

void CustomDrawTypes_t::Open(const std::wstring& path) {
    Close();
    // The host must have the folder before the engine is called, because the engine gets only the
    // bare name.
    const std::string name = mHost.TakeFolderOf(win::GetFilenameOnDisk(path));
    if (const Status_t status = MDB_typ_open(mWorkArea, name, mHost); status != Status_t::Ok) {
        // Comes first so that an outage of the host is reported as such. Otherwise it would look
        // like a fault in the file.
        mHost.ThrowOutage();
        throw MdbException_t(__FILE__, __LINE__, status, L"Path: " + path + L" ");
    }
    // The file is already open here. A damaged order closes it again, since IsOpen() would
    // otherwise be true with only part of the orders read.
    try {
        mNearestOrder = ReadZOrder(true);
        mRenderOrder = ReadZOrder(false);
    } catch (const MdbException_t&) {
        Close();
        throw;
    }
}

void CustomDrawTypes_t::Close() {
    mWorkArea = {};
    mNearestOrder.clear();
    mRenderOrder.clear();
}

bool CustomDrawTypes_t::GetAreaInfo(std::uint16_t type, std::uint8_t subtype,
                                    unt::MDB_typ_carea_tag_type& info) const {
    return IsOpen() && MdbFound(MDB_typ_get_carea_info(mWorkArea, type, subtype, info));
}

bool CustomDrawTypes_t::GetLineInfo(std::uint16_t type, std::uint8_t subtype,
                                    unt::MDB_typ_cline_tag_type& info) const {
    return IsOpen() && MdbFound(MDB_typ_get_cline_info(mWorkArea, type, subtype, info));
}

bool CustomDrawTypes_t::GetLineInfoEx(std::uint16_t type, std::uint8_t subtype,
                                      std::uint8_t qualifier1, std::uint8_t qualifier2,
                                      unt::MDB_typ_cline_tag_type& info) const {
    return IsOpen() && MdbFound(MDB_typ_get_cline_info_ex(mWorkArea, type, subtype, qualifier1,
                                                          qualifier2, info));
}

// Works from `info` alone, so unlike the questions above it does not check for an open file.
bool CustomDrawTypes_t::GetAreaPattern(const unt::MDB_typ_carea_tag_type& info,
                                       Pixels_t pixels) const {
    return MDB_typ_expand_carea_info(info, cByDay, pixels) == Status_t::Ok;
}

bool CustomDrawTypes_t::GetLinePattern(const unt::MDB_typ_cline_tag_type& info,
                                       Pixels_t pixels) const {
    return MDB_typ_expand_cline_info(info, cByDay, pixels) == Status_t::Ok;
}

void CustomDrawTypes_t::GetPointInfo(std::uint16_t type, std::uint8_t subtype,
                                     CustomDrawPoint_t& drawing) const {
    unt::MDB_typ_cpnt_info_type info;
    // Wraps the type in a point record without local fields, so that plain types and real points
    // share one lookup. `drawing` is touched only on success, which keeps a logo found earlier.
    if (GetPointCustomInfo({.type = type, .subtype = subtype, .local_fields = {}}, info)) {
        drawing.mCustom = info;
    }
}

void CustomDrawTypes_t::GetPointInfo(const unt::MDB_upnt_type& point, const Map_t& map,
                                     std::uint8_t width, std::uint8_t height,
                                     CustomDrawPoint_t& drawing) const {
    unt::MDB_typ_image_info_type logo;
    const auto isBitmap = [&] { return logo.day.pos != unt::gcNone; };
    // The first query prefers vectors, so its answer may lack a bitmap. Then a bitmap of the same
    // brand is asked for. If there is none either, mBrand stays empty and the symbol of the type
    // is drawn.
    if (GetPointBrandedInfo(point, map, width, height, logo) &&
        (isBitmap() || MDB_typ_get_cbrand_image_info(logo.brand_id, mWorkArea, logo, false, width,
                                                     height) == Status_t::Ok)) {
        drawing.mBrand = logo;  // GetPointSymbol() draws no vectors
    }
    // Asked even after a logo was found, so that CustomImageInfo() has its answer too.
    GetPointInfo(point.type, point.subtype, drawing);
}

bool CustomDrawTypes_t::GetPointBrandedInfo(const unt::MDB_upnt_type& point, const Map_t& map,
                                            std::uint8_t width, std::uint8_t height,
                                            unt::MDB_typ_image_info_type& info) const {
    // With no file open the map is not asked for the brand at all, and gcNone ends the search
    // below.
    const std::uint32_t brand = IsOpen() ? map.BrandId(point) : unt::gcNone;
    const auto findLogo = [&](bool asVectors) {
        return MDB_typ_get_cbrand_image_info(brand, mWorkArea, info, asVectors, width, height) ==
               Status_t::Ok;
    };
    // Bitmaps are tried only when the brand has no vectors.
    return brand != unt::gcNone && (findLogo(true) || findLogo(false));
}

bool CustomDrawTypes_t::GetPointCustomInfo(const unt::MDB_upnt_type& point,
                                           unt::MDB_typ_cpnt_info_type& info) const {
    return IsOpen() && MdbFound(MDB_typ_get_cpnt_info(mWorkArea, point.type, point.subtype, info));
}

bool CustomDrawTypes_t::GetPointSymbol(const CustomDrawPoint_t& customDrawn,
                                       Pixels_t pixels) const {
    // The caller must check IsCustomDrawn() first: with neither picture set, the last branch would
    // read an empty optional.
    base::Assert(customDrawn.IsCustomDrawn());
    return customDrawn.mBrand ? GetPointBrandSymbol(*customDrawn.mBrand, pixels)
                              : GetPointCustomSymbol(*customDrawn.mCustom, pixels);
}

bool CustomDrawTypes_t::GetPointCustomSymbol(const unt::MDB_typ_cpnt_info_type& info,
                                             Pixels_t pixels) const {
    // Each colour but the transparent one is stored, which bounds a damaged count.
    if (info.day.clr_cnt > mWorkArea.file.Size()) {
        return false;
    }
    // Without a colour table each pixel brings its own colour, so `colours` gets one entry per
    // pixel and `rows` stays empty. Otherwise `colours` is the table and `rows` holds the packed
    // pixels.
    const bool isTrueColour = info.day.clr_cnt == 0;
    // Rows are rounded up to whole bytes: 13 pixels of 4 bits are 52 bits, and (52 + 7) / 8 gives
    // 7 bytes.
    const std::size_t rowSize = (info.day.bpp * info.width + 7) / 8;
    std::vector<std::uint32_t> colours(isTrueColour ? info.width * info.height : info.day.clr_cnt);
    std::vector<std::uint8_t> rows(isTrueColour ? 0 : rowSize * info.height);
    unt::MDB_typ_image_type image{colours, rows};
    return GetPointCustomSymbolInfo(info, image) &&
           MDB_typ_expand_cpnt_info(info, image, cByDay, pixels) == Status_t::Ok;
}

bool CustomDrawTypes_t::GetPointCustomSymbolInfo(const unt::MDB_typ_cpnt_info_type& info,
                                                 unt::MDB_typ_image_type& image) const {
    return IsOpen() && MDB_typ_get_cpnt_sym(mWorkArea, info, image, cByDay) == Status_t::Ok;
}

bool CustomDrawTypes_t::GetDescription(std::uint32_t id, std::span<char> text) const {
    return IsOpen() && MdbFound(MDB_typ_get_desc(mWorkArea, id, MDB_get_language(), text));
}

CustomDrawTypes_t::ZOrder_t CustomDrawTypes_t::ReadZOrder(bool nearestFirst) const {
    constexpr std::size_t cMostTypesInLayer = 109;
    std::array<std::uint16_t, cMostTypesInLayer> types{};
    std::array<std::uint32_t, cMostTypesInLayer> subtypes{};
    std::size_t count = 0;
    // The engine moves the cursor on with each layer it reads, so it must keep its value between
    // rounds. The loop ends when no further layer is found.
    unt::FilePos_t cursor = 0;

    ZOrder_t layers;
    while (
        MdbFound(MDB_typ_read_area_lyrs(mWorkArea, cursor, types, subtypes, count, nearestFirst))) {
        Filter_t& layer = layers.emplace_back(Filter_t::Inclusive);
        // The arrays are reused for every layer, so only the first `count` entries belong to this
        // one.
        for (std::size_t i = 0; i < count; ++i) {
            FilterElement_t element;
            element.type = types[i];
            element.subtypes = subtypes[i];
            layer.insert(element);
        }
    }
    return layers;
}

const CustomDrawTypes_t& CustomDrawTypesCache_t::Get(std::uint16_t familyId) {
    // Makes a closed entry on the first request. Entries of a std::map stay where they are, so
    // references handed out earlier survive when other families are added.
    auto& [known, types] = mByFamily[familyId];
    const tdb::Family_t* family = impl::FamilyIfAny(familyId);
    // Stores the current record and compares the previous one in a single step. If they are equal
    // the file was already tried, so one that is missing or damaged is not opened again on every
    // call.
    if (family == nullptr || std::exchange(known, family) == family) {
        return types;
    }
    // The record has changed, so the old file goes first. A new edition without a TYP file then
    // ends up closed instead of keeping the old drawing.
    types.Close();
    if (family->TypFile() && win::FileExists(*family->TypFile())) {
        try {
            types.Open(*family->TypFile());
        } catch (const fil::FileNotFound_t&) {  // in both cases the built-in drawing serves
        } catch (const MdbException_t&) {
        } catch (const OutOfResources_t&) {  // here too, but only until the next call
            // Open() cleans up by itself only after an MdbException_t while reading the orders, so
            // a file left open by this error is closed here.
            types.Close();
            // Null matches no family, so the next Get() sees a change and tries the file again.
            known = nullptr;
        }
    }
    return types;
}

CustomDrawTypesCache_t& CustomDrawTypesCache() {
    // Each thread has its own cache and needs no lock, but what it returns must not be passed to
    // another thread.
    thread_local CustomDrawTypesCache_t cache;
    return cache;
}

const CustomDrawTypes_t& CustomDrawTypesOfFamily(std::uint16_t familyId) {
    return CustomDrawTypesCache().Get(familyId);
}

const CustomDrawTypes_t& CustomDrawTypesOfProduct(std::uint32_t productId) {
    return CustomDrawTypesOfFamily(tdb::FamilyIdOf(productId));
}

}  // namespace mpl
