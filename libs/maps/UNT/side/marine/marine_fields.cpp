/*
 * Turns the marine fields of a class record into values: depths, colours and line styles, dangers,
 * chart numbers, routes, buoys and lights. A decoder takes what fits from the bits of
 * `field.lead`, reads the rest from the region file at `field.pos`, and leaves one alternative in
 * `aux.values`. The larger kinds share one cursor that moves on with the reads, so the order of
 * the fetches is the layout of the field, and a value that is skipped or fetched out of turn
 * shifts those behind it. Sectors and flash phases are not decoded here; only their positions are
 * kept.
 */
#include "UNT/side/marine/marine_fields.h"

#include "UNT/side/marine/lights.h"
#include "UNT/side/marine/reading.h"

namespace unt {
namespace {

// Up to this size a depth is packed into the lead and one number. A longer one holds two separate
// values, and a danger field of more bytes is refused.
constexpr std::uint32_t cLargestFixedSize = 3;

// The cursor gets the start of the payload but not its size, so a decoder that depends on the end
// must compare with `field.size` itself.
mdb_fbuf_type PayloadOf(const MDB_work_area_type& wa, const ClassField_t& field) {
    return {wa.rgn_file, field.pos};
}

// Lead: bit 0, the values take three bytes and not two; bits 1-2, flags.
Status_t ReadLongRange(mdb_fbuf_type& in, std::uint8_t lead, ClassDepth_t& range) {
    // Both values have the same size, so they take four or six bytes together.
    const unsigned size = Bit(lead, 0) ? 3 : 2;
    range.dh_flags = Bits(lead, 1, 2);
    UNT_TRY(mdb_fbuf_fetch(in, range.dh_value, size));
    return mdb_fbuf_fetch(in, range.dh_value2, size);
}

// The low bit tells that a second byte follows, which counts 256.
Status_t ReadRouteValueD(mdb_fbuf_type& in, bool hasRoomForTwo, ClassRecommendedRoute_t& route,
                         bool& isCut) {
    std::uint8_t low = 0, high = 0;
    UNT_TRY(mdb_fbuf_fetch(in, low));
    UNT_TRY(FetchIf(Bit(low, 0) && hasRoomForTwo, in, high));
    // The field has no room for the second byte that was announced. `rr_d` then holds only the
    // seven bits of the first, and ReadFixedRoute answers Failure.
    isCut = Bit(low, 0) && !hasRoomForTwo;
    // Bytes 5 and 2 give (5 >> 1) + 2 * 256 = 514.
    route.rr_d = (low >> 1) + high * 256;
    route.rr_b = true;
    return Status_t::Ok;
}

// The code tells which one value follows it.
Status_t ReadFixedRoute(mdb_fbuf_type& in, std::uint32_t size, ClassRecommendedRoute_t& route) {
    bool isCut = false;
    // This value wins when both groups of bits are set. `size` counts the byte of the code that
    // the caller has read, so 3 means that two bytes are left.
    if (Bits(route.rr_code, 1, 3) != 0) {
        route.rr_c = true;
        return size == 3 ? mdb_fbuf_fetch(in, route.rr_e) : Status_t::Failure;
    }
    // Size 1 leaves nothing for the value, size 2 only its first byte, and size 3 both. If neither
    // group of bits is set, the code stands alone.
    if (Bits(route.rr_code, 4, 3) != 0) {
        UNT_TRY(size > 1 ? ReadRouteValueD(in, size == 3, route, isCut) : Status_t::Failure);
    }
    return isCut ? Status_t::Failure : Status_t::Ok;
}

// A byte of flags tells which values follow.
Status_t ReadVariableRoute(mdb_fbuf_type& in, const ClassField_t& field,
                           ClassRecommendedRoute_t& route) {
    std::uint8_t flags = 0, last = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (bool isCut = false; Bit(flags, 0)) {
        // The code, the flags and the first byte of the value take three bytes, so a second one
        // fits only from size 4 on.
        UNT_TRY(ReadRouteValueD(in, field.size > 3, route, isCut));
    }
    route.rr_c = Bit(flags, 1);
    UNT_TRY(FetchIf(route.rr_c, in, route.rr_e));
    UNT_TRY(FetchIf(Bit(flags, 2), in, last));
    // Without bit 2 `last` stays 0, and so do both of these.
    route.rr_f = Bits(last, 0, 4);
    route.rr_g = Bits(last, 4, 3);
    // The reads are not held to the field, so its end is compared afterwards. A field at 100 with
    // size 4 may leave the cursor at 104 at most.
    return in.fbuf_pos <= field.pos + field.size ? Status_t::Ok : Status_t::Failure;
}

// Bits 1 to 3 of the lead tell which are there.
Status_t ReadThreeValues(mdb_fbuf_type& in, std::uint8_t lead, std::uint32_t& first,
                         std::uint32_t& second, std::uint32_t& third) {
    // An absent value takes no bytes. A lead of 0x0A has bits 1 and 3 set, so the first and third
    // follow in six bytes. Bit 0 belongs to the callers, who keep it as a flag.
    UNT_TRY(FetchIf(Bit(lead, 1), in, first, 3));
    UNT_TRY(FetchIf(Bit(lead, 2), in, second, 3));
    return FetchIf(Bit(lead, 3), in, third, 3);
}

// The top bit tells that the phases follow.
Status_t ReadFlashCount(mdb_fbuf_type& in, Flashes_t& flashes) {
    std::uint8_t byte = 0;
    UNT_TRY(mdb_fbuf_fetch(in, byte));
    flashes.flash_cnt = Bits(byte, 0, 7);
    // The cursor stays at the first phase, and 0 means that there are none. A byte of 0x83 gives
    // three flashes with their phases behind it. A caller that has more to read must step over
    // them, as CrossFlashes does.
    flashes.flash_pos = Bit(byte, 7) ? in.fbuf_pos : 0;
    return Status_t::Ok;
}

// Bits 0-1 `lt_c`, 2-3 the size of the second range, 4-5 `lt_b`, 6-7 the size of the first.
Status_t ReadRanges(mdb_fbuf_type& in, ClassLight_t& light) {
    std::uint8_t byte = 0;
    UNT_TRY(mdb_fbuf_fetch(in, byte));
    light.lt_b = Bits(byte, 4, 2);
    light.lt_c = Bits(byte, 0, 2);
    // The two bits are a size from 0 to 3 bytes. A byte of 0x94 gives `lt_b` 1, `lt_c` 0, two
    // bytes for the first range and one for the second.
    UNT_TRY(mdb_fbuf_fetch(in, light.lt_range1, Bits(byte, 6, 2)));
    return mdb_fbuf_fetch(in, light.lt_range2, Bits(byte, 2, 2));
}

// Colour and `lt_e` share a byte. When the five low bits are full, a second byte is added to them:
// 0x5F and then 9 give colour 2 and 31 + 9 = 40.
Status_t ReadSingleColour(mdb_fbuf_type& in, ClassLight_t& light) {
    constexpr std::uint32_t cGoesOn = 31;
    std::uint8_t byte = 0, more = 0;
    UNT_TRY(mdb_fbuf_fetch(in, byte));
    UNT_TRY(FetchIf(Bits(byte, 0, 5) == cGoesOn, in, more));
    light.lt_colour = Bits(byte, 5, 3);
    light.lt_e = Bits(byte, 0, 5) + more;
    return Status_t::Ok;
}

// Keeps where the sectors begin and walks to the entry marked as last, because what follows them
// has no position of its own. A `sctr_pos` other than 0 later tells ReadColourTable that there are
// sectors.
Status_t CrossSectors(const MDB_work_area_type& wa, mdb_fbuf_type& in, ClassLight_t& light) {
    light.sctr_pos = in.fbuf_pos;
    for (SectorEntry_t entry; !entry.last;) {
        UNT_TRY(read_raw_sector(wa, in.fbuf_pos, entry));
    }
    return Status_t::Ok;
}

Status_t CrossFlashes(const MDB_work_area_type& wa, mdb_fbuf_type& in, ClassLight_t& light) {
    UNT_TRY(ReadFlashCount(in, light));
    // Two runs of `flash_cnt` phases lie here. They are passed over so that the cursor reaches the
    // colour table, while `flash_pos` still points to the first run.
    if (light.flash_pos != 0) {
        UNT_TRY(SkipPhases(wa, in.fbuf_pos, light.flash_cnt));  // those that are lit
        UNT_TRY(SkipPhases(wa, in.fbuf_pos, light.flash_cnt));  // those that are dark
    }
    return Status_t::Ok;
}

Status_t ReadColourTable(mdb_fbuf_type& in, ClassLight_t& light) {
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (Bit(flags, 0)) {
        light.sctr_col_pos = in.fbuf_pos;
        // With sectors only the position of their colours is kept. Without them one byte replaces
        // the colour from ReadSingleColour, with four bits where that had three. This needs
        // `sctr_pos` to be settled, so it comes last.
        UNT_TRY(FetchIf(light.sctr_pos == 0, in, light.lt_colour));
        light.lt_colour = Bits(light.lt_colour, 0, 4);
    }
    return Status_t::Ok;
}

}  // namespace

// With a payload, bits 3-4 of the lead are the unit, and those below go on top of the value. With
// two or three bytes, bit 2 says that they are halved between the ends of a range.
Status_t mdb_get_depth_height_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                   MDB_aux_info_type& aux) {
    auto& depth = aux.values.emplace<ClassDepth_t>();
    if (field.size == 0) {
        // The single bit is shifted up to match the two-bit unit of the longer forms, so it gives
        // 0 or 2. A lead of 0x4A is unit 2 and value 10.
        depth.dh_unit = Bits(field.lead, 6, 1) << 1;  // whole feet or whole metres
        depth.dh_value = Bits(field.lead, 0, 6);
        return Status_t::Ok;
    }
    mdb_fbuf_type in = PayloadOf(wa, field);
    depth.dh_unit = Bits(field.lead, 3, 2);
    if (field.size > cLargestFixedSize) {
        aux.cls_kind = ClassKind_t::Range;
        return ReadLongRange(in, field.lead, depth);
    }
    std::uint32_t payload = 0;
    UNT_TRY(mdb_fbuf_fetch(in, payload, field.size));
    const unsigned width = 8 * field.size;
    if (field.size == 1) {
        // Eleven bits without a sign: 5 in the lead and a payload of 0x10 give 5 * 256 + 16 =
        // 1296.
        depth.dh_value = Bits(field.lead, 0, 3) << width | payload;
    } else if (!Bit(field.lead, 2)) {
        // Two bits of the lead top the payload, and the upper one is the sign, at 18 or 26 bits.
        // With both set, a payload of 0xFFFE stands for -2.
        depth.dh_value = SignExtended(Bits(field.lead, 0, 2) << width | payload, width + 2);
    } else {
        // Each end gets half of the payload and one bit of the lead on top. With two bytes, bit 0
        // set, bit 1 clear and a payload of 0x3020, the ends are 256 + 32 = 288 and 48.
        const unsigned half = width / 2;
        aux.cls_kind = ClassKind_t::Range;
        depth.dh_value = Bits(field.lead, 0, 1) << half | Bits(payload, 0, half);
        depth.dh_value2 = Bits(field.lead, 1, 1) << half | Bits(payload, half, half);
    }
    return Status_t::Ok;
}

Status_t mdb_get_color_linestyle_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                      MDB_aux_info_type& aux) {
    // The size is checked before the emplace, so a refused field leaves `aux.values` as it was.
    if (field.size > 1) {
        return Status_t::NotFound;
    }
    auto& look = aux.values.emplace<ClassColourAndStyle_t>();
    std::uint8_t payload = 0;
    UNT_TRY(mdb_fread_number(wa.rgn_file, field.pos, payload, field.size));
    look.cl_colour = Bits(field.lead, 0, 4);
    // With a payload the style moves there from the lead. Without one `cl_extra` is 0.
    look.cl_style = field.size == 0 ? Bits(field.lead, 4, 3) : Bits(payload, 0, 3);
    look.cl_extra = Bits(payload, 3, 2);
    return Status_t::Ok;
}

Status_t mdb_get_isolated_danger_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                      MDB_aux_info_type& aux) {
    constexpr std::uint8_t cToldByPayload = 7;
    if (field.size > cLargestFixedSize) {
        return Status_t::NotFound;
    }
    auto& danger = aux.values.emplace<ClassDanger_t>();
    danger.id_a = Bits(field.lead, 0, 3);
    if (field.size == 0) {
        danger.id_b = Bits(field.lead, 3, 3);
        return Status_t::Ok;
    }
    // Marks that `id_value` holds a number. The bits of the lead that would be `id_b` in a field
    // without payload now give `id_c`.
    danger.id_b = gcDangerHasValue;
    danger.id_c = Bits(field.lead, 3, 2);
    UNT_TRY(mdb_fread_number(wa.rgn_file, field.pos, danger.id_value, field.size));
    // The low byte of the number then holds the real `id_a` and `id_d`, which must be taken before
    // the shift drops them. 0x01F40A gives `id_a` 2, `id_d` 1 and a value of 500.
    if (danger.id_a == cToldByPayload) {
        danger.id_a = Bits(danger.id_value, 0, 3);
        danger.id_d = Bits(danger.id_value, 3, 2);
        danger.id_value >>= 8;
    }
    return Status_t::Ok;
}

Status_t mdb_get_chart_id_data(const MDB_work_area_type& wa, const ClassField_t& field,
                               MDB_aux_info_type& aux) {
    if (field.size > 1) {
        return Status_t::NotFound;
    }
    std::uint8_t low = 0;
    UNT_TRY(mdb_fread_number(wa.rgn_file, field.pos, low, field.size));
    // Seven bits from the lead alone, or thirteen with a byte: 3 in the lead and 33 in the payload
    // give 3 * 256 + 33 = 801.
    aux.values = ClassChartId_t{field.size == 0 ? Bits(field.lead, 0, 7)
                                                : Bits(field.lead, 0, 5) << 8 | low};
    return Status_t::Ok;
}

Status_t mdb_get_marine_route_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                   MDB_aux_info_type& aux) {
    auto& route = aux.values.emplace<ClassMarineRoute_t>();
    // The payload is read as one number, so the variable form may not be longer than `route_val`.
    // The fixed form needs at least one byte.
    if (field.HasVariableForm() ? field.size > sizeof route.route_val : field.size == 0) {
        return Status_t::NotFound;
    }
    return mdb_fread_number(wa.rgn_file, field.pos, route.route_val, field.size);
}

// Lead: bits 0-1 `rr_a`, bits 2-3 the top of the code. The payload begins with the rest of it.
Status_t mdb_get_rcmnd_route_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                  MDB_aux_info_type& aux) {
    if (!field.HasVariableForm() && field.size == 0) {
        return Status_t::NotFound;
    }
    auto& route = aux.values.emplace<ClassRecommendedRoute_t>();
    mdb_fbuf_type in = PayloadOf(wa, field);
    UNT_TRY(mdb_fbuf_fetch(in, route.rr_code, 1));
    // A lead of 0x09 and a first byte of 0x12 give `rr_a` 1 and the code 0x212. The fixed form
    // picks its value by this code, so it has to be complete before the call.
    route.rr_code |= Bits(field.lead, 2, 2) << 8;
    route.rr_a = Bits(field.lead, 0, 2);
    return field.HasVariableForm() ? ReadVariableRoute(in, field, route)
                                   : ReadFixedRoute(in, field.size, route);
}

// A plain buoy is only its lead. The others have the variable form, and begin with a u16:
//
//     bits 0-5  colour of the buoy       bit  9      a count of flashes ends the field
//     bits 6-8  colour of its light      bits 10-13  unless 0, the light's colour instead
Status_t mdb_get_marine_buoy_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                  MDB_aux_info_type& aux) {
    auto& buoy = aux.values.emplace<ClassBuoy_t>();
    buoy.by_flag = Bit(field.lead, 0);
    if (!field.HasVariableForm()) {
        // Here bits 1-6 of the lead are the colour. In the variable form bits 1-3 tell which of
        // the three values follow.
        buoy.by_buoy_colour = Bits(field.lead, 1, 6);
        return field.size == 0 ? Status_t::Ok : Status_t::NotFound;
    }
    mdb_fbuf_type in = PayloadOf(wa, field);
    std::uint16_t head = 0;
    UNT_TRY(mdb_fbuf_fetch(in, head));
    buoy.by_buoy_colour = Bits(head, 0, 6);
    // A head of 0x0C45 has buoy colour 5, and its light gets colour 3 from bits 10-13, not 1 from
    // bits 6-8.
    buoy.by_light_colour = Bits(head, 10, 4) != 0 ? Bits(head, 10, 4) : Bits(head, 6, 3);
    UNT_TRY(ReadThreeValues(in, field.lead, buoy.by_a, buoy.by_b, buoy.by_c));
    std::uint8_t character = 0;
    // A buoy without a light has no character byte. `character` stays 0, which also makes the form
    // of the period 0, so no period is read.
    UNT_TRY(FetchIf(buoy.by_light_colour != 0, in, character));
    buoy.by_light_char = Bits(character, 0, 6);
    UNT_TRY(FetchPeriod(in, Bits(character, 6, 2), buoy.by_light_period));
    return Bit(head, 9) ? ReadFlashCount(in, buoy) : Status_t::Ok;
}

// It begins with a u16: bits 0-5 the character, 6-7 the form of the period, and these flags.
Status_t mdb_get_marine_light_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                   MDB_aux_info_type& aux) {
    // Numbers of bits in `head`, not masks.
    enum { HasFlashes = 8, HasDirection = 9, HasD = 10, HasSectors = 11, HasMore = 15 };
    auto& light = aux.values.emplace<ClassLight_t>();
    mdb_fbuf_type in = PayloadOf(wa, field);
    std::uint16_t head = 0;
    UNT_TRY(mdb_fbuf_fetch(in, head));
    light.lt_flag = Bit(field.lead, 0);
    light.lt_char = Bits(head, 0, 6);
    UNT_TRY(ReadRanges(in, light));
    // The period comes before the three values here, but after them in a buoy.
    UNT_TRY(FetchPeriod(in, Bits(head, 6, 2), light.lt_period));
    UNT_TRY(ReadThreeValues(in, field.lead, light.lt_v1, light.lt_v2, light.lt_v3));
    if (Bit(head, HasDirection)) {
        UNT_TRY(mdb_fbuf_fetch(in, light.lt_dir));
        // Twelve bits hold up to 4095, enough for a full circle in tenths of a degree. The upper
        // four bits of the number are not part of it.
        light.lt_dir = Bits(light.lt_dir, 0, gcBearingBits);
    }
    UNT_TRY(FetchIf(Bit(head, HasD), in, light.lt_d));
    light.lt_d = Bits(light.lt_d, 0, 4);
    // A light has either sectors or one colour of its own, and one of the two is always read.
    UNT_TRY(Bit(head, HasSectors) ? CrossSectors(wa, in, light) : ReadSingleColour(in, light));
    if (Bit(head, HasFlashes)) {
        UNT_TRY(CrossFlashes(wa, in, light));
    }
    return Bit(head, HasMore) ? ReadColourTable(in, light) : Status_t::Ok;
}

}  // namespace unt
