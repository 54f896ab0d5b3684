#pragma once

#include <cstdint>

#include "UNT/core/feature_ref.h"
#include "UNT/core/work_area.h"

// Local fields are optional attributes of extended features. A tile declares, for each kind, which
// of 29 numbered fields its records may carry, and how wide each is.
namespace unt {

inline constexpr std::uint16_t gcUnknownTypeOverride = 0xFFFF;

// Where in RGN the fields of one feature lie; gcNone for one that it lacks. The functions of
// field_values.h, aliases.h and point_fields.h read them. Those whose meaning is not known go by
// their numbers.
struct MDB_lcl_field_type {
    FeatureKind_t kind = FeatureKind_t::Area;

    std::uint32_t alias_pos = gcNone;
    std::uint32_t clear_pos = gcNone;
    std::uint32_t hgt_depth_pos = gcNone;  // of areas and lines
    std::uint32_t style_pos = gcNone;      // of lines

    // Of areas.
    std::uint32_t fill_style_pos = gcNone;
    std::uint32_t timezone_pos = gcNone;
    std::uint32_t sect_ref = gcNone;  // a value, like the next two
    std::uint16_t fld12_val = 0;
    std::uint16_t fld13_val = 0xFFFF;

    // Of points.
    std::uint32_t navaid_pos = gcNone;
    std::uint32_t symbol_pos = gcNone;
    std::uint32_t ext_info_pos = gcNone;
    std::uint32_t landmark_pos = gcNone;
    std::uint32_t name_info_pos = gcNone;
    std::uint32_t alias_type_pos = gcNone;
    std::uint32_t cntr0_pos = gcNone;
    std::uint16_t type_override = 0;  // subtype << 8 | type - 0x100; 0 for none

    std::uint32_t fld4_pos = gcNone, fld5_pos = gcNone, fld6_pos = gcNone, fld7_pos = gcNone;
    std::uint32_t fld8_pos = gcNone, fld9_pos = gcNone, fld10_pos = gcNone, fld11_pos = gcNone;
    std::uint32_t fld12_pos = gcNone, fld14_pos = gcNone;
};

inline void mdb_init_lcl_flds(MDB_lcl_field_type& fields, FeatureKind_t kind) {
    fields = {.kind = kind};
}

// Crosses the block of local fields at `pos`, and notes them in `fields` when that is given.
Status_t mdb_get_lcl_flds(const MDB_work_area_type& wa, const MDB_aux_table_type& table,
                          FilePos_t& pos, MDB_lcl_field_type* fields);

// Codes 0 to 2 stand for 1 to 3 bytes; a field of this code begins with its length.
inline constexpr unsigned gcVariableSizeCode = 3;

// The size code of the field that is declared at place `index`, from 0.
constexpr unsigned SizeCode(const MDB_aux_table_type& table, unsigned index) {
    return Bits(table.lcl_codes[index / 16], 2 * (index % 16), 2);
}

// Newer maps may give a point a type that we can't draw or name. It then keeps its stored one.
bool mdb_is_type_override_known(std::uint16_t code);

// The subtypes from `first` to `last`, as a set.
constexpr std::uint32_t Subtypes(unsigned first, unsigned last) {
    return Bits(0xFFFFFFFF, 0, last + 1) >> first << first;
}

}  // namespace unt
