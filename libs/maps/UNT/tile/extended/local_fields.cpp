// A block of local fields: perhaps a var_fld number with a bit for each declared field, which tells
// whether it is present, and then the present fields by ascending number.
#include "UNT/tile/extended/local_fields.h"

#include <algorithm>
#include <array>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/capabilities.h"

namespace unt {
namespace {

using Fields_t = MDB_lcl_field_type;
using Place_t = std::uint32_t Fields_t::*;

// Numbers run from 0 to 28, which leaves bit 29 of the mask free to say whether presence bits are
// stored.
constexpr unsigned cFieldCount = 29;
constexpr unsigned cHasPresenceBit = 29;  // in `lcl_mask`

// The member that notes each field, by the field's number.
using Places_t = std::array<Place_t, cFieldCount>;
// A null entry sends the field to ReadAreaValue, which takes a value for some numbers and passes
// over the others. The entries after the last one given are null too.
constexpr Places_t cAreaPlaces = {&Fields_t::fill_style_pos,
                                  &Fields_t::clear_pos,
                                  &Fields_t::hgt_depth_pos,
                                  &Fields_t::alias_pos,
                                  &Fields_t::timezone_pos,
                                  &Fields_t::fld5_pos,
                                  nullptr,
                                  &Fields_t::fld7_pos,
                                  nullptr,
                                  &Fields_t::fld9_pos,
                                  &Fields_t::fld10_pos,
                                  &Fields_t::fld11_pos,
                                  nullptr,
                                  nullptr,
                                  &Fields_t::fld14_pos};
// The alias and the height have each other's numbers here compared with areas, so a number means
// nothing without the kind. Fields from 12 on are crossed without a note.
constexpr Places_t cLinePlaces = {
    &Fields_t::style_pos, &Fields_t::clear_pos, &Fields_t::alias_pos, &Fields_t::hgt_depth_pos,
    &Fields_t::fld4_pos,  &Fields_t::fld5_pos,  &Fields_t::fld6_pos,  &Fields_t::fld7_pos,
    &Fields_t::fld8_pos,  &Fields_t::fld9_pos,  &Fields_t::fld10_pos, &Fields_t::fld11_pos};
// Of the null entries, 5, 12 and 15 are handled in ReadPointValue; the others, such as 4, are just
// crossed.
constexpr Places_t cPointPlaces = {&Fields_t::alias_pos,
                                   &Fields_t::clear_pos,
                                   &Fields_t::navaid_pos,
                                   &Fields_t::symbol_pos,
                                   nullptr,
                                   nullptr,
                                   &Fields_t::fld6_pos,
                                   &Fields_t::fld7_pos,
                                   &Fields_t::alias_type_pos,
                                   &Fields_t::fld9_pos,
                                   &Fields_t::ext_info_pos,
                                   &Fields_t::fld11_pos,
                                   nullptr,
                                   &Fields_t::landmark_pos,
                                   &Fields_t::fld14_pos};

// The fields that take more than noting their place.
enum AreaField_t : unsigned { SectionRef = 6, ModelRef = 8, AreaByte = 12, AreaWord = 13 };
enum PointField_t : unsigned { TypeOverride = 5, SwitchedField = 12, Container = 15 };

// The codes of the 29 fields fit in words 0 and 1, so the two ranges can't overlap.
constexpr unsigned cFirstContainerCode = 4 * 16;  // the sub-fields' codes begin with word 4

// Bit n of `subtypes` stands for subtype n. The override 0x130B is type 0x10B with subtype 0x13,
// the first one in the table.
constexpr struct {
    std::uint16_t type;
    std::uint32_t subtypes;
} cKnownOverrides[] = {
    {0x10B, Subtypes(0x13, 0x1F)},
    {0x10C, Subtypes(0x05, 0x0C)},
    {0x10D, Subtypes(0x0D, 0x17) | Subtypes(0x1B, 0x1F)},
    {0x10E, Subtypes(0x0C, 0x19)},
    {0x10F, Subtypes(0x0C, 0x1F)},
    {0x110, Subtypes(0x18, 0x1F)},
    {0x111, Subtypes(0x09, 0x0E)},
    {0x114, Subtypes(0x0D, 0x0D)},
    {0x135, Subtypes(0x00, 0x1F)},
    {0x136, Subtypes(0x00, 0x13)},
    {0x137, Subtypes(0x00, 0x13) | Subtypes(0x15, 0x1F)},
    {0x13C, Subtypes(0x02, 0x02)},
    {0x13E, Subtypes(0x01, 0x04)},
    {0x141, Subtypes(0x00, 0x01)},
    {0x142, Subtypes(0x00, 0x03)},
    {0x143, Subtypes(0x00, 0x01) | Subtypes(0x04, 0x04)},
    {0x145, Subtypes(0x00, 0x0F)},
};

// `pos` is the field's start, its length included if it has one. It is a copy, so reading a value
// doesn't disturb the walk over the block.
struct Field_t {
    unsigned number;
    unsigned sizeCode;
    FilePos_t pos;
};

// A place beyond the file stays one, and never comes to mean "none".
std::uint32_t Noted(FilePos_t pos) {
    return std::min(pos, gcFilePosLimit);
}

// Code 1 moves on by two bytes. With a variable size the place first moves behind the length and
// then by it: from 7, a 05 that announces two bytes leads to 10.
Status_t Cross(const File_t& file, unsigned sizeCode, FilePos_t& pos) {
    std::uint32_t size = sizeCode + 1;
    if (sizeCode == gcVariableSizeCode) {
        UNT_TRY(mdb_get_var_fld_size(file, pos, size));
    }
    pos += size;
    return Status_t::Ok;
}

// With a variable size it is as wide as an offset into the LBL table `lcl_flds`.
Status_t ReadSectionRef(const MDB_work_area_type& wa, Field_t field, std::uint32_t& ref) {
    if (field.sizeCode != gcVariableSizeCode) {
        return mdb_fread_number(wa.rgn_file, field.pos, ref, field.sizeCode + 1);
    }
    std::uint32_t length = 0;
    // Needed to get behind the length. The length itself doesn't set the width of the reference;
    // bytes beyond that width are left to Cross, which starts again from the field's beginning.
    UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, field.pos, length));
    // Without the table there is no width to read by, so `ref` keeps its former value and the
    // block can still be read on. With a size of 256 the reference has two bytes.
    return wa.lcl_flds.sz == 0
               ? Status_t::Ok
               : mdb_fread_number(wa.rgn_file, field.pos, ref, BytesFor(wa.lcl_flds.sz));
}

Status_t ReadAreaValue(const MDB_work_area_type& wa, const Field_t& field, Fields_t& fields) {
    switch (field.number) {
        case SectionRef:
            return ReadSectionRef(wa, field, fields.sect_ref);
        case ModelRef:
            // Shares `sect_ref` with field 6. Fields come by ascending number, so when both are
            // read this one replaces the other. Without 3D support the field is crossed and
            // `sect_ref` stays.
            return MDB_premium_3d_mdl_supported() ? ReadSectionRef(wa, field, fields.sect_ref)
                                                  : Status_t::Ok;
        case AreaByte:
            // Reads one byte whatever width the tile declares; the caller crosses the rest.
            return mdb_fread_number(wa.rgn_file, field.pos, fields.fld12_val, 1);
        case AreaWord:
            return mdb_fread_number(wa.rgn_file, field.pos, fields.fld13_val);
        default:
            return Status_t::Ok;
    }
}

// Behind its length it has a mask (u32) of the sub-fields that follow. We know the first two.
Status_t get_lcl_container_field(const MDB_work_area_type& wa, FilePos_t pos, Fields_t& fields) {
    std::uint32_t length = 0;
    std::uint32_t present = 0;
    UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, pos, length));
    // Checked before the mask is read, since the bytes behind an empty container belong to
    // whatever follows it.
    if (length == 0) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_fread_number(wa.rgn_file, pos, present));
    // Reading a number leaves the place where it was, so the mask has to be crossed by hand.
    pos += sizeof present;
    if (Bit(present, 0)) {
        fields.cntr0_pos = Noted(pos);
        // The second sub-field has no place of its own in the data; it lies wherever the first one
        // ends, or right behind the mask when the first is absent.
        UNT_TRY(Cross(wa.rgn_file, SizeCode(wa.rgn_ext_pnt, cFirstContainerCode), pos));
    }
    if (Bit(present, 1)) {
        fields.name_info_pos = Noted(pos);
    }
    return Status_t::Ok;
}

Status_t ReadPointValue(const MDB_work_area_type& wa, const Field_t& field, Fields_t& fields) {
    // An override of another width is ignored: `type_override` stays 0, as if there were none.
    if (field.number == TypeOverride && field.sizeCode + 1 == sizeof fields.type_override) {
        std::uint16_t code = 0;
        UNT_TRY(mdb_fread_number(wa.rgn_file, field.pos, code));
        // 0 is let through because it means no override, though the table doesn't list it. An
        // unlisted code such as 0x0C46 becomes gcUnknownTypeOverride.
        const bool isUsable = code == 0 || mdb_is_type_override_known(code);
        fields.type_override = isUsable ? code : gcUnknownTypeOverride;
    } else if (field.number == SwitchedField && Bit(wa.rgnx_w52[0], 0)) {
        // Without the switch in the tile the place stays gcNone, though the field is still
        // crossed.
        fields.fld12_pos = Noted(field.pos);
    } else if (field.number == Container) {
        // A point whose container is empty or damaged only lacks what it would hold.
        static_cast<void>(get_lcl_container_field(wa, field.pos, fields));
    }
    return Status_t::Ok;
}

Status_t Note(const MDB_work_area_type& wa, const Field_t& field, Fields_t& fields) {
    const bool isArea = fields.kind == FeatureKind_t::Area;
    const bool isLine = fields.kind == FeatureKind_t::Line;
    // A kind that is neither area nor line is treated as a point. The caller must have set `kind`
    // before the walk, as it decides what each number means.
    const Places_t& places = isArea ? cAreaPlaces : isLine ? cLinePlaces : cPointPlaces;
    if (const Place_t place = places[field.number]) {
        fields.*place = Noted(field.pos);
        return Status_t::Ok;
    }
    return isArea   ? ReadAreaValue(wa, field, fields)
           : isLine ? Status_t::Ok
                    : ReadPointValue(wa, field, fields);
}

}  // namespace

Status_t mdb_get_lcl_flds(const MDB_work_area_type& wa, const MDB_aux_table_type& table,
                          FilePos_t& pos, MDB_lcl_field_type* fields) {
    // Without presence bits each declared field counts as present.
    std::uint32_t present = 0xFFFFFFFF;
    if (Bit(table.lcl_mask, cHasPresenceBit)) {
        // Stored in the form of a length, but used as bits: bit n belongs to the n-th declared
        // field, from 0.
        UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, pos, present));
    }
    unsigned declared = 0;  // presence bits and size codes count declared fields, not numbers
    for (unsigned number = 0; number < cFieldCount; ++number) {
        if (!Bit(table.lcl_mask, number)) {
            continue;
        }
        // Takes the code before `declared` goes up in the next test. With fields 5 and 15
        // declared, 15 has the code and presence bit of place 1.
        const Field_t field{number, SizeCode(table, declared), pos};
        // Counts absent fields too; otherwise each later field would get its neighbour's presence
        // bit and width.
        if (!Bit(present, declared++)) {
            continue;
        }
        if (fields != nullptr) {
            // Comes before the crossing, but works on a copy of the place. A failure here or below
            // ends the walk and leaves `pos` at this field.
            UNT_TRY(Note(wa, field, *fields));
        }
        UNT_TRY(Cross(wa.rgn_file, field.sizeCode, pos));
    }
    return Status_t::Ok;
}

bool mdb_is_type_override_known(std::uint16_t code) {
    const std::uint32_t type = gcFirstExtPointType + Bits(code, 0, 8);
    const std::uint32_t subtype = Bits(code, 8, 8);
    // The test for 32 must come first, as the sets have just 32 bits while a code can carry a
    // subtype of up to 255.
    return subtype < 32 && std::ranges::any_of(cKnownOverrides, [&](const auto& known) {
               return known.type == type && Bit(known.subtypes, subtype);
           });
}

}  // namespace unt
