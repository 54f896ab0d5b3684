/*
 * Crosses the class field of an extended feature and, on request, turns it into typed values. The
 * lead byte gives the payload's size, a table gives the kind from feature, type and subtype, and a
 * switch hands the field to the decoder of that kind. Marine kinds are decoded elsewhere. Crossing
 * does not depend on decoding: the caller's position is moved on first, so a field of unknown kind
 * can still be passed over.
 */
#include "UNT/tile/extended/class_fields.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/side/marine/marine_fields.h"
#include "UNT/tile/extended/local_fields.h"

namespace unt {
namespace {

using enum ClassKind_t;
using enum FeatureKind_t;

constexpr std::uint32_t cAll = 0xFFFFFFFF;
// Tells a position in RGN from a label number, which has only 22 bits. Positions must therefore
// stay below 0x80000000.
constexpr std::uint32_t cLabelInRgn = 0x80000000;

constexpr struct {
    FeatureKind_t feature;
    std::uint16_t type;
    // Bit n stands for subtype n, so 1u << 5 is subtype 5 alone.
    std::uint32_t subtypes;
    ClassKind_t kind;
} s_classFieldTypes[] = {
    {Area, 0x81, 1u << 5, Height},
    {Area, 0x81, 1u << 4, ChartId},
    {Area, 0x81, 1u << 7, ChartId},
    {Area, 0x83, Subtypes(2, 6) | Subtypes(8, 17), Depth},
    {Area, 0x85, Subtypes(8, 15), Number},
    {Area, 0x86, 1u << 1 | 1u << 10 | 1u << 23, Nibble},
    {Area, 0x86, 1u << 19 | 1u << 21 | 1u << 24 | Subtypes(26, 28), AreaPhoto},
    {Area, 0x87, 1u << 1 | 1u << 4, Number},
    {Area, 0x8A, Subtypes(8, 9), Number},
    {Area, 0x8D, 1u << 3, MarineRoute},
    {Area, 0x8E, 1u << 17, Number},
    {Area, 0x92, 1u << 0, Country},
    {Area, 0x93, Subtypes(7, 10), Region},
    {Area, 0x93, 1u << 11, Number},
    {Area, 0xB3, cAll, Number},
    {Area, 0xB4, cAll, Number},
    {Line, 0x41, Subtypes(5, 7), Height},
    {Line, 0x41, 1u << 8, RecommendedRoute},
    {Line, 0x41, 1u << 9, ChartId},
    {Line, 0x43, Subtypes(1, 6) | 1u << 8, Depth},
    {Line, 0x44, cAll, ColourAndStyle},
    {Line, 0x45, cAll, ColourAndStyle},
    {Line, 0x46, cAll, ColourAndStyle},
    {Line, 0x6E, Subtypes(1, 4), Flags},
    {Line, 0x71, cAll, LineLabel},
    {Point, 0x101, cAll, Light},
    {Point, 0x102, cAll, Buoy},
    {Point, 0x103, 1u << 1 | Subtypes(12, 13), Depth},
    {Point, 0x103, 1u << 0 | Subtypes(2, 11) | Subtypes(14, 31), Height},
    {Point, 0x104, cAll, IsolatedDanger},
    {Point, 0x105, cAll, Nibble},
    {Point, 0x107, 1u << 13, PointPhoto},
    {Point, 0x108, cAll, Number},
    {Point, 0x109, 1u << 3, NumberLowBitsFirst},
    {Point, 0x109, 1u << 2 | 1u << 31, Number},
    {Point, 0x10B, cAll, BusinessLabel},
    {Point, 0x10C, cAll, BusinessLabel},
    {Point, 0x10D, cAll, BusinessLabel},
    {Point, 0x10E, cAll, BusinessLabel},
    {Point, 0x10F, cAll, BusinessLabel},
    {Point, 0x110, cAll, BusinessLabel},
    {Point, 0x111, cAll, BusinessLabel},
    {Point, 0x114, cAll, BusinessLabel},
    {Point, 0x135, cAll, BusinessLabel},
    {Point, 0x136, cAll, BusinessLabel},
    {Point, 0x137, cAll, BusinessLabel},
    {Point, 0x138, Subtypes(3, 5), Flags},
    {Point, 0x139, Subtypes(0, 2), BusinessLabel},
    {Point, 0x13A, cAll, BusinessLabel},
    {Point, 0x13B, cAll, Height},
    {Point, 0x13C, cAll, Number},
    {Point, 0x13D, Subtypes(0, 1), ShortNumber},
    {Point, 0x13E, cAll, BusinessLabel},
    {Point, 0x13F, cAll, BusinessLabel},
    {Point, 0x140, cAll, BusinessLabel},
    {Point, 0x141, cAll, BusinessLabel},
    {Point, 0x142, cAll, BusinessLabel},
    {Point, 0x143, cAll, BusinessLabel},
    {Point, 0x144, cAll, Opaque},
    {Point, 0x148, 1u << 2, Number},
    {Point, 0x149, cAll, Number},
    {Point, 0x14A, cAll, Number},
};

// The first matching row wins. Rows that share a feature and type have separate masks, so their
// order does not matter; a new row should keep it so. The subtype is taken modulo 32, as a shift
// beyond the mask's width would be undefined.
ClassKind_t KindOf(FeatureKind_t feature, std::uint16_t type, std::uint8_t subtype) {
    for (const auto& row : s_classFieldTypes) {
        if (row.feature == feature && row.type == type && Bit(row.subtypes, subtype % 32)) {
            return row.kind;
        }
    }
    return Unusable;
}

Status_t ReadLead(const File_t& file, FilePos_t pos, ClassField_t& field) {
    field = {.lead_pos = pos, .pos = pos + 1};
    UNT_TRY(mdb_fread_number(file, pos, field.lead));
    if (field.HasVariableForm()) {
        return mdb_get_var_fld_size(file, field.pos, field.size);
    }
    // Lead 0xA5 starts with 101: bits 5-6 hold 1, so the payload has two bytes. Lead 0x45 has bit
    // 7 clear and no payload.
    field.size = Bit(field.lead, 7) ? Bits(field.lead, 5, 2) + 1 : 0;
    return Status_t::Ok;
}

// The decoders below answer NotFound for a field of a size that its kind does not allow.

// Without a payload the number is the lead itself. With one, two kinds take five more bits from it.
Status_t DecodeNumber(const MDB_work_area_type& wa, ClassKind_t kind, const ClassField_t& field,
                      ClassNumber_t& number) {
    // In the variable form two kinds do not use the stored length as the number's width. A
    // ShortNumber takes it from the lead, so 0xE1 means two bytes, and a Country from the size of
    // the country table.
    std::uint32_t size = field.size;
    if (field.HasVariableForm() && kind == ShortNumber) {
        size = Bits(field.lead, 0, 2) + 1;
    } else if (field.HasVariableForm() && kind == Country && size > 0) {
        size = BytesFor(wa.cntry.cnt);
    }
    if (size == 0) {
        number.value = Bits(field.lead, 0, 7);
        return Status_t::Ok;
    }
    // Failure reaches the caller of mdb_get_class_flds, whereas the NotFound below is turned there
    // into Ok with an Unusable field.
    if (kind == ShortNumber && size > 2) {
        return Status_t::Failure;
    }
    // Three bytes is the most a Number can have: with four, the lead's bits would be shifted by
    // 32, the full width of the value.
    if ((kind == NumberLowBitsFirst && size > 2) || (kind == Number && size > 3)) {
        return Status_t::NotFound;
    }
    UNT_TRY(mdb_fread_number(wa.rgn_file, field.pos, number.value, size));
    // The lead's five bits go below the payload for one kind and above it for the other. Lead 0x83
    // with payload 0x02 gives 2 << 5 | 3 = 67 as NumberLowBitsFirst, but 3 << 8 | 2 = 770 as
    // Number. The remaining kinds use the payload alone.
    if (kind == NumberLowBitsFirst) {
        number.value = number.value << 5 | Bits(field.lead, 0, 5);
    } else if (kind == Number) {
        number.value |= Bits(field.lead, 0, 5) << 8 * size;
    }
    return Status_t::Ok;
}

Status_t ReadPhotoIndex(const MDB_work_area_type& wa, const ClassField_t& field,
                        std::uint32_t& index, FilePos_t& behind) {
    // The index is as wide as the photo table requires. The field's own size serves only to tell
    // that there is a payload, and `behind` is where the kind's further bytes begin.
    const unsigned size = mdb_get_ndx_fld_sz(wa.photo.cnt);
    behind = field.pos + size;
    return field.size == 0 ? Status_t::Failure
                           : mdb_fread_number(wa.rgn_file, field.pos, index, size);
}

Status_t DecodePointPhoto(const MDB_work_area_type& wa, const ClassField_t& field,
                          ClassPointPhoto_t& photo) {
    photo.bit0 = Bit(field.lead, 0);
    photo.bit1 = Bit(field.lead, 1);
    FilePos_t pos = 0;
    UNT_TRY(ReadPhotoIndex(wa, field, photo.photo_ndx, pos));
    UNT_TRY(mdb_fread_number(wa.rgn_file, pos++, photo.next_byte));
    if (photo.bit1) {
        UNT_TRY(mdb_fread_number(wa.rgn_file, pos++, photo.high_byte, 1));
        // The byte is read into the low end and moved up, so 0x12 becomes 0x12000000. Without bit
        // 1 the value stays 0 and `end_pos` lies one byte earlier.
        photo.high_byte <<= 24;
    }
    photo.end_pos = pos;
    return Status_t::Ok;
}

Status_t DecodeAreaPhoto(const MDB_work_area_type& wa, const ClassField_t& field,
                         ClassAreaPhoto_t& photo) {
    const std::uint8_t first = Bits(field.lead, 1, 2);
    const std::uint8_t second = Bits(field.lead, 3, 2);
    // With bit 0 clear and `second` 0, both codes stay 0, whatever `first` holds. Otherwise lead
    // 0x8D, with bit 0 set, gives 24 + 2 and 24 + 1, while 0x8C gives 27 and 26.
    if (Bit(field.lead, 0) || second != 0) {
        const std::uint8_t lowestCode = Bit(field.lead, 0) ? 24 : 25;
        photo.code1 = lowestCode + first;
        photo.code2 = lowestCode + second;
    }
    FilePos_t pos = 0;
    UNT_TRY(ReadPhotoIndex(wa, field, photo.photo_ndx, pos));
    for (std::uint32_t& word : photo.words) {
        // The last word is recognised by its address, hence the loop by reference. It is read only
        // if payload is left and otherwise stays 0; the four before it are required.
        if (&word != &photo.words.back() || pos < field.pos + field.size) {
            UNT_TRY(mdb_fread_number(wa.rgn_file, pos, word));
        }
        pos += sizeof word;
    }
    return Status_t::Ok;
}

Status_t DecodeRegion(const MDB_work_area_type& wa, const ClassField_t& field,
                      ClassRegion_t& region) {
    if (field.size == 0) {
        return Status_t::Failure;
    }
    // The rows stand in the order of the bits in the file, which is not that of the struct, and
    // must not be rearranged. Each holds a reference, so the loop below writes straight into
    // `region`. The width of `a` follows the table: 5 regions take 3 bits, and `| 1` keeps one bit
    // for an empty table.
    const std::pair<std::uint32_t&, unsigned> layout[] = {
        {region.a, std::bit_width(wa.region.cnt | 1)},
        {region.b, 7},
        {region.d1, 1},
        {region.e1, 2},
        {region.c1, 9},
        {region.d2, 1},
        {region.e2, 2},
        {region.c2, 9},
        {region.g, Bit(field.lead, 0) ? 10 : 6}};
    mdb_fbitbuf_tag_type reader;
    UNT_TRY(mdb_fbitbuf_init(wa.rgn_file, field.pos, 0, reader));
    for (const auto& [value, width] : layout) {
        UNT_TRY(mdb_fbitbuf_fetch(reader, value, width));
    }
    region.f = Bits(field.lead, 1, 1);
    // Even when ten bits were fetched for `g`, only the low eight are delivered.
    region.g = Bits(region.g, 0, 8);
    return Status_t::Ok;
}

Status_t DecodeLabel(const MDB_work_area_type& wa, ClassKind_t kind, const ClassField_t& field,
                     ClassLabel_t& label) {
    label.lead_pos = kind == LineLabel ? field.lead_pos : 0;
    return get_embedded_business_info_class_field_label_id(wa, field.pos, field.lead,
                                                           label.label_ref);
}

Status_t Decode(const MDB_work_area_type& wa, const ClassField_t& field, MDB_aux_info_type& aux) {
    // For kinds whose value lies wholly in the lead. A payload means that the field is not of the
    // expected form, and the values set beside this answer are dropped by the caller.
    const Status_t ifNoPayload = field.size == 0 ? Status_t::Ok : Status_t::NotFound;
    switch (aux.cls_kind) {
        case Unusable:
        case Opaque:
            return Status_t::Ok;
        case Nibble:
            aux.values = ClassNumber_t{Bits(field.lead, 0, 4)};
            return ifNoPayload;
        case Flags:
            aux.values = ClassFlags_t{static_cast<std::uint8_t>(Bits(field.lead, 0, 2)),
                                      Bit(field.lead, 2), Bit(field.lead, 3)};
            return ifNoPayload;
        case Number:
        case NumberLowBitsFirst:
        case ShortNumber:
        case Country:
            // emplace() makes the alternative current and returns a reference to it, so the
            // decoder fills `aux` in place.
            return DecodeNumber(wa, aux.cls_kind, field, aux.values.emplace<ClassNumber_t>());
        case BusinessLabel:
        case LineLabel:
            return DecodeLabel(wa, aux.cls_kind, field, aux.values.emplace<ClassLabel_t>());
        case PointPhoto:
            return DecodePointPhoto(wa, field, aux.values.emplace<ClassPointPhoto_t>());
        case AreaPhoto:
            return DecodeAreaPhoto(wa, field, aux.values.emplace<ClassAreaPhoto_t>());
        case Region:
            return DecodeRegion(wa, field, aux.values.emplace<ClassRegion_t>());
        case Depth:
        case Height:
            return mdb_get_depth_height_data(wa, field, aux);
        case ColourAndStyle:
            return mdb_get_color_linestyle_data(wa, field, aux);
        case RecommendedRoute:
            return mdb_get_rcmnd_route_data(wa, field, aux);
        case Light:
            return mdb_get_marine_light_data(wa, field, aux);
        case Buoy:
            return mdb_get_marine_buoy_data(wa, field, aux);
        case IsolatedDanger:
            return mdb_get_isolated_danger_data(wa, field, aux);
        case ChartId:
            return mdb_get_chart_id_data(wa, field, aux);
        case MarineRoute:
            return mdb_get_marine_route_data(wa, field, aux);
        // None and Range have no row in the table, so KindOf() does not lead here.
        default:
            return Status_t::NotFound;
    }
}

}  // namespace

Status_t mdb_get_class_flds(const MDB_work_area_type& wa, FeatureKind_t kind, std::uint16_t type,
                            std::uint8_t subtype, FilePos_t& pos, MDB_aux_info_type* aux) {
    ClassField_t field;
    UNT_TRY(ReadLead(wa.rgn_file, pos, field));
    // Moved before decoding, so the caller stands behind the field even if its contents are
    // refused. If the lead or the length cannot be read, `pos` is unchanged.
    pos = field.pos + field.size;
    if (aux == nullptr) {
        return Status_t::Ok;
    }
    *aux = {KindOf(kind, type, subtype), {}};
    const Status_t status = Decode(wa, field, *aux);
    // Decoders may stop halfway, so the values are cleared and the kind becomes Unusable on every
    // error. Only NotFound is then reported as Ok, letting the caller continue with the feature's
    // next field.
    if (status != Status_t::Ok) {
        *aux = {Unusable, {}};
    }
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t get_embedded_business_info_class_field_label_id(const MDB_work_area_type& wa,
                                                         FilePos_t payload, std::uint8_t lead,
                                                         std::uint32_t& label) {
    // Nothing is read here: the text starts at the payload, so payload 0x1234 yields 0x80001234.
    if (Bit(lead, 0)) {
        label = cLabelInRgn | payload;
        return Status_t::Ok;
    }
    UNT_TRY(mdb_fread_number(wa.rgn_file, payload, label, 3));
    label = Bits(label, 0, 22);
    return Status_t::Ok;
}

unsigned mdb_get_ndx_fld_sz(std::uint32_t count) {
    // The highest index is one less than the count, so 256 records still need one byte and 257
    // need two. Zero is handled apart because subtracting would wrap.
    return count == 0 ? 0 : BytesFor(count - 1);
}

}  // namespace unt
