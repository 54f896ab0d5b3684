#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <variant>

#include "UNT/side/types/brands.h"
#include "UNT/side/types/images.h"

// How the areas, lines and points of a type are drawn. The look-ups answer NotFound for a type that
// the file leaves to the built-in drawing.
namespace unt {

inline constexpr unsigned gcPatternSide = 32;
inline constexpr std::uint8_t gcNoQualifier = 0xFF;

// What areas and lines have alike. In a pattern a set bit has the first colour.
struct TypPaint_t : TypText_t {
    std::array<std::uint32_t, 2> day_clr{}, night_clr{};
    std::array<std::uint8_t, gcPatternSide * gcPatternSide / 8> pattern{};
};

struct MDB_typ_carea_tag_type : TypPaint_t {
    enum Mode_t { Solid = 1, Pattern = 2 };
    Mode_t mode = Solid;
};

struct MDB_typ_cline_tag_type : TypPaint_t {
    bool flag9 = false, flag11 = false;  // bits 9 and 11 of the line's record, for the drawing
    std::uint8_t row_cnt = 0;            // of its pattern; with 0 it has the two widths
    std::uint8_t line_width = 0, border_width = 0;
};

Status_t MDB_typ_get_carea_info(const MDB_typ_wa_type& wa, std::uint16_t type, std::uint8_t subtype,
                                MDB_typ_carea_tag_type& info);
Status_t MDB_typ_get_cline_info(const MDB_typ_wa_type& wa, std::uint16_t type, std::uint8_t subtype,
                                MDB_typ_cline_tag_type& info);
// The record for the two qualifiers, or else the plain one.
Status_t MDB_typ_get_cline_info_ex(const MDB_typ_wa_type& wa, std::uint16_t type,
                                   std::uint8_t subtype, std::uint8_t q1, std::uint8_t q2,
                                   MDB_typ_cline_tag_type& info);
Status_t MDB_typ_get_cpnt_info(const MDB_typ_wa_type& wa, std::uint16_t type, std::uint8_t subtype,
                               MDB_typ_cpnt_info_type& info);

// Rows of 32 colours: 32 of them for an area, `row_cnt` for a line. Full when `pixels` is too
// small; Failure for a line without a pattern.
Status_t MDB_typ_expand_carea_info(const MDB_typ_carea_tag_type& info, bool day,
                                   std::span<std::uint32_t> pixels);
Status_t MDB_typ_expand_cline_info(const MDB_typ_cline_tag_type& info, bool day,
                                   std::span<std::uint32_t> pixels);

enum class TypKind_t : std::uint8_t { Area = 0, Line = 2, Point = 4, Brand = 8, QualifiedLine = 9 };

struct MDB_typ_item_type {
    std::uint16_t type = 0;
    std::uint8_t subtype = 0;
    std::uint8_t q1 = gcNoQualifier, q2 = gcNoQualifier;
    std::variant<MDB_typ_carea_tag_type, MDB_typ_cline_tag_type, MDB_typ_cpnt_info_type,
                 MDB_typ_cbrand_info_type>
        info;
};

// All records of a kind, in the order of their keys. NotFound follows the last.
Status_t MDB_typ_get_first(MDB_typ_wa_type& wa, TypKind_t kind, MDB_typ_item_type& item);
Status_t MDB_typ_get_nxt(MDB_typ_wa_type& wa, TypKind_t kind, MDB_typ_item_type& item);

}  // namespace unt
