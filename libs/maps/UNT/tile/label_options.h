#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/status.h"

namespace unt {

class HostIntf_t;
struct MDB_work_area_type;

// The control bytes in a label's text.
namespace lbl_mark {
inline constexpr char gcFirstShield = 0x01;  // 1 to 6 as the first byte: the kind of road number
inline constexpr char gcLastShield = 0x06;
inline constexpr char gcShortStart = 0x1B;  // the abbreviated form lies between a start and an end
inline constexpr char gcShortEnd = 0x1C;
inline constexpr char gcSecondPart = 0x1D;
inline constexpr char gcShortStartBlank = 0x1E;  // a blank in the full form
inline constexpr char gcShortEndBlank = 0x1F;    // a blank; also stands before a height or depth
}  // namespace lbl_mark

constexpr bool IsShieldCode(char byte) {
    return lbl_mark::gcFirstShield <= byte && byte <= lbl_mark::gcLastShield;
}

// What a caller wants of a label. Without any it gets the full form of the first part.
namespace lbl_option {
inline constexpr std::uint32_t gcKeepMarks = 0x1;  // and both parts
inline constexpr std::uint32_t gcAbbreviated = 0x2;
inline constexpr std::uint32_t gcShieldAsIcon = 0x4;
inline constexpr std::uint32_t gcGenericName = 0x8;  // for a feature without name
inline constexpr std::uint32_t gcSecondPart = 0x10;  // if there is one
inline constexpr std::uint32_t gcLocalName = 0x20;   // of a road
inline constexpr std::uint32_t gcGenericRampName = 0x40;
inline constexpr std::uint32_t gcOnlySecondPart = 0x80;
inline constexpr std::uint32_t gcIsElevation = 0x100;
inline constexpr std::uint32_t gcHasElevation = 0x200;
inline constexpr std::uint32_t gcNeverAbbreviate = 0x400;
inline constexpr std::uint32_t gcTitleCase = 0x800;
inline constexpr std::uint32_t gcIsDepth = 0x1000;
inline constexpr std::uint32_t gcHasDepth = 0x2000;
inline constexpr std::uint32_t gcDirectionSuffix = 0x8000;
inline constexpr std::uint32_t gcUserLanguage = 0x10000;
inline constexpr std::uint32_t gcMarkAfterIcon = 0x20000;  // also keeps the abbreviation marks
inline constexpr std::uint32_t gcOnlyAfterShortForm = 0x40000;
inline constexpr std::uint32_t gcSecondIconForm = 0x80000;
inline constexpr std::uint32_t gcBaseCharacters = 0x100000;
inline constexpr std::uint32_t gcPhonetic = 0x200000;
inline constexpr std::uint32_t gcRaw = 0x800000;  // stays in the map's code page
inline constexpr std::uint32_t gcFirstAlternativeName = 0x2000000;
inline constexpr std::uint32_t gcSecondAlternativeName = 0x4000000;
}  // namespace lbl_option

// Picks the part and the form of the label in `text`, which is in the map's code page, and deals
// with its shield and its marks. Fails only when the host does.
Status_t mdb_lbl_apply_options(const MDB_work_area_type& wa, std::span<char> text,
                               std::uint32_t options);
// Applies the options to a label that is no tile's.
Status_t mdb_lbl_apply_options(HostIntf_t* host, std::uint16_t codePage, std::span<char> text,
                               std::uint32_t options);

// Other products bring heights and depths into the user's unit here. This one shows them as stored.
inline void mdb_cnvt_elev_str(std::span<char> /*text*/, bool /*isFullForm*/) {}
inline void mdb_cnvt_dpth_str(std::span<char> /*text*/, bool /*isFullForm*/) {}

}  // namespace unt
