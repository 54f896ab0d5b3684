#pragma once

#include <cstdint>

#include "UNT/core/subfile_fields.h"

// `poi_glbl_mask` says which fields the details of a tile's points may have.
namespace unt {

// The numbers of the bits of `poi_glbl_mask`.
enum class PoiField_t : unsigned {
    HouseNumber = 0,
    Street = 1,
    City = 2,
    PostalCode = 3,
    Phone = 4,
    Exit = 5,
    Block6 = 6,
    Business = 7,
    Block8 = 8,
    SecondLabel = 13,
    Brand = 19,
    // Only of extended points.
    LocalAddress = 20,
    LocalStreet = 21,
    EarlyPhoneFormat = 22,
    LatePhoneFormat = 23,
    Value24 = 24,
    OpeningTimes = 25,
    ExtensionFlags = 26,
};

inline constexpr unsigned gcLabelBits = 22;

inline bool Declares(const LblFields_t& lbl, PoiField_t field) {
    return Bit(lbl.poi_glbl_mask, static_cast<unsigned>(field));
}
inline unsigned SubscriberDigits(const LblFields_t& lbl) {
    return Bits(lbl.poi_glbl_mask, 9, 4);
}
inline unsigned BrandBits(const LblFields_t& lbl) {
    return Bits(lbl.poi_glbl_mask, 14, 5) + 1;
}

}  // namespace unt
