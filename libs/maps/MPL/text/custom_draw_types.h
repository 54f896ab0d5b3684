#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "MPL/host.h"
#include "UNT/core/filter.h"
#include "UNT/side/types/display_types.h"

namespace tdb {
class Family_t;
}
namespace unt {
struct MDB_upnt_type;
}

namespace mpl {

class Map_t;

// How one point is drawn: by the logo of its brand, or else by the symbol of its type.
class CustomDrawPoint_t {
public:
    void GetSize(unsigned int& width, unsigned int& height) const;  // 0 with neither
    bool IsCustomDrawn() const { return mCustom || mBrand; }
    const std::optional<unt::MDB_typ_cpnt_info_type>& CustomImageInfo() const { return mCustom; }
    const std::optional<unt::MDB_typ_image_info_type>& BrandImageInfo() const { return mBrand; }

private:
    friend class CustomDrawTypes_t;

    std::optional<unt::MDB_typ_cpnt_info_type> mCustom;
    std::optional<unt::MDB_typ_image_info_type> mBrand;
};

// A family's draw-type (TYP) file: how its features are drawn by day, what its types are called,
// and in which order its areas are stacked. It serves one thread.
//
// Questions answer false while no file is open, and for what the file leaves to the built-in
// drawing. A record that is damaged throws MdbException_t. Pixels are colours, row by row; a buffer
// that is too small for them gives false.
class CustomDrawTypes_t : public glo::NonCopyable_t {
public:
    using Pixels_t = std::span<std::uint32_t>;
    using ZOrder_t = std::vector<Filter_t>;  // the types of each layer

    // Throws fil::FileNotFound_t, MdbException_t and OutOfResources_t, and is closed then.
    void Open(const std::wstring& path);
    void Close();
    bool IsOpen() const { return MDB_fopen_chk(mWorkArea.file); }

    std::uint16_t CodePage() const { return mWorkArea.typ_cp; }

    bool HasAreaZOrder() const { return mWorkArea.draw_ord.sz != 0; }
    void GetAreaNearestZOrder(ZOrder_t& layers) const { layers = mNearestOrder; }
    void GetAreaRenderZOrder(ZOrder_t& layers) const { layers = mRenderOrder; }

    bool GetAreaInfo(std::uint16_t type, std::uint8_t subtype,
                     unt::MDB_typ_carea_tag_type& info) const;
    bool GetLineInfo(std::uint16_t type, std::uint8_t subtype,
                     unt::MDB_typ_cline_tag_type& info) const;
    bool GetLineInfoEx(std::uint16_t type, std::uint8_t subtype, std::uint8_t qualifier1,
                       std::uint8_t qualifier2, unt::MDB_typ_cline_tag_type& info) const;
    bool GetAreaPattern(const unt::MDB_typ_carea_tag_type& info, Pixels_t pixels) const;
    bool GetLinePattern(const unt::MDB_typ_cline_tag_type& info, Pixels_t pixels) const;

    // Adds to `drawing` what it finds. Of a brand's logos the one nearest in size is taken; a size
    // of 0 is the usual one.
    void GetPointInfo(std::uint16_t type, std::uint8_t subtype, CustomDrawPoint_t& drawing) const;
    void GetPointInfo(const unt::MDB_upnt_type& point, const Map_t& map, std::uint8_t width,
                      std::uint8_t height, CustomDrawPoint_t& drawing) const;
    bool GetPointBrandedInfo(const unt::MDB_upnt_type& point, const Map_t& map, std::uint8_t width,
                             std::uint8_t height, unt::MDB_typ_image_info_type& info) const;
    bool GetPointCustomInfo(const unt::MDB_upnt_type& point,
                            unt::MDB_typ_cpnt_info_type& info) const;

    bool GetPointSymbol(const CustomDrawPoint_t& customDrawn, Pixels_t pixels) const;
    bool GetPointBrandSymbol(const unt::MDB_typ_image_info_type& info, Pixels_t pixels) const {
        return GetPointCustomSymbol(info, pixels);
    }
    bool GetPointCustomSymbol(const unt::MDB_typ_cpnt_info_type& info, Pixels_t pixels) const;

    // The images as they are stored, into the caller's buffers.
    bool GetPointBrandSymbolInfo(const unt::MDB_typ_image_info_type& info,
                                 unt::MDB_typ_image_type& image) const {
        return GetPointCustomSymbolInfo(info, image);
    }
    bool GetPointCustomSymbolInfo(const unt::MDB_typ_cpnt_info_type& info,
                                  unt::MDB_typ_image_type& image) const;

    // The name of a type in the user's language and in CodePage(), from its record's `lbl_pos`.
    bool GetDescription(std::uint32_t id, std::span<char> text) const;

private:
    ZOrder_t ReadZOrder(bool nearestFirst) const;

    MDB_user_hndl_type_struct mHost;
    unt::MDB_typ_wa_type mWorkArea;
    ZOrder_t mNearestOrder;
    ZOrder_t mRenderOrder;
};

// The draw types of all families that one thread has asked for.
class CustomDrawTypesCache_t {
public:
    // Closed when the family is unknown, or has no file that can be used.
    const CustomDrawTypes_t& Get(std::uint16_t familyId);

private:
    // Beside the directory's record that they were read for: an exchanged family has another.
    std::map<std::uint16_t, std::pair<const tdb::Family_t*, CustomDrawTypes_t>> mByFamily;
};

// The draw types of the calling thread. They last until it ends.
CustomDrawTypesCache_t& CustomDrawTypesCache();
const CustomDrawTypes_t& CustomDrawTypesOfFamily(std::uint16_t familyId);
const CustomDrawTypes_t& CustomDrawTypesOfProduct(std::uint32_t productId);

}  // namespace mpl
