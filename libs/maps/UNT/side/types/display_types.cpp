/*
 * Reads how areas, lines and points are drawn, and turns their patterns into colours. A look-up
 * packs type and subtype into a key, finds the record in the section for that kind, and parses it
 * front to back: flags, colours, pattern or widths, then names and text style. The walk over a
 * whole section uses the same parsers but unpacks the key again. Its position lives in `wa`, so
 * MDB_typ_get_first must come before MDB_typ_get_nxt, and one `wa` can carry only one walk at a
 * time.
 */
#include "UNT/side/types/display_types.h"

#include <algorithm>

#include "UNT/core/feature_ref.h"

namespace unt {
namespace {

constexpr unsigned cColourSize = 3;
constexpr unsigned cPatternRowSize = gcPatternSide / 8;

// A key: bits 0-4 the subtype, 5-12 the type, 13 an extended type, which counts from the first of
// those. A qualified line has its qualifiers in the two bytes above.
constexpr std::uint32_t cExtendedKey = 0x2000;

// A plain type 0x12 with subtype 3 gives 0x12 << 5 | 3 = 0x243. The type two after the first
// extended one, with subtype 1, gives 0x2000 | 2 << 5 | 1 = 0x2041. ReadNextType undoes this, so
// the two must change together.
std::uint32_t KeyOf(std::uint16_t type, std::uint8_t subtype, std::uint16_t firstExtended) {
    const std::uint32_t typeBits =
        type < firstExtended ? type << 5 : cExtendedKey | Bits(type - firstExtended, 0, 8) << 5;
    return typeBits | Bits(subtype, 0, 5);
}

Status_t ReadColourPair(mdb_fbuf_type& in, bool hasOnlyOne, std::array<std::uint32_t, 2>& pair) {
    // Set first, so that a second colour that isn't stored is drawn as transparent.
    pair[1] = gcTransparent;
    UNT_TRY(mdb_fbuf_fetch(in, pair[0], cColourSize));
    return FetchIf(!hasOnlyOne, in, pair[1], cColourSize);
}

// Flags: bit 0 there are night colours; bits 1 and 2 the day and the night have only one.
Status_t ReadPaint(mdb_fbuf_type& in, std::uint32_t flags, unsigned patternRows,
                   TypPaint_t& paint) {
    UNT_TRY(ReadColourPair(in, Bit(flags, 1), paint.day_clr));
    // Without night colours of its own the record looks the same by night as by day.
    paint.night_clr = paint.day_clr;
    if (Bit(flags, 0)) {
        UNT_TRY(ReadColourPair(in, Bit(flags, 2), paint.night_clr));
    }
    // A row is 32 bits, or 4 bytes: 5 rows take 20 bytes, and 0 rows take none. Callers must not
    // ask for more than 32 rows, the size of the array.
    return mdb_fbuf_fetch(in, std::span(paint.pattern).first(patternRows * cPatternRowSize));
}

// The names, then a byte: bits 0-2 the size of the text, 3 and 4 a day and a night colour follow.
Status_t ReadText(mdb_fbuf_type& in, bool hasNames, bool hasStyle, TypText_t& text) {
    constexpr std::uint32_t cLargestSize = 4;
    if (std::uint32_t size = 0; hasNames) {
        // Points at the length in front of the names, not at the names, so a later reader can
        // start from there. The names themselves are skipped to reach the style.
        text.lbl_pos = in.fbuf_pos;
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
        in.fbuf_pos += size;
    }
    // Stays 0 when there is no style byte, which also keeps the two colours below from being read.
    std::uint8_t style = 0;
    UNT_TRY(FetchIf(hasStyle, in, style));
    // The three bits can hold 5 to 7 as well; these count as 0.
    text.text_size = Bits(style, 0, 3) <= cLargestSize ? Bits(style, 0, 3) : 0;
    UNT_TRY(FetchIf(Bit(style, 3), in, text.day_text_clr, cColourSize));
    return FetchIf(Bit(style, 4), in, text.night_text_clr, cColourSize);
}

Status_t mdb_typ_read_carea_info(mdb_fbuf_type& in, MDB_typ_carea_tag_type& area) {
    enum { HasPattern = 3, HasNames = 4, HasTextStyle = 5 };
    std::uint8_t flags = 0;
    // Cleared first, because the parser fills only what the flags announce and the caller may pass
    // in a used struct.
    area = {};
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    area.mode = Bit(flags, HasPattern) ? area.Pattern : area.Solid;
    UNT_TRY(ReadPaint(in, flags, Bit(flags, HasPattern) ? gcPatternSide : 0, area));
    return ReadText(in, Bit(flags, HasNames), Bit(flags, HasTextStyle), area);
}

// Bits 3-7 of its flags count the rows of the pattern. A line of only one colour has no border.
Status_t mdb_typ_read_cline_info(mdb_fbuf_type& in, MDB_typ_cline_tag_type& line) {
    enum { HasNames = 8, HasTextStyle = 10 };
    std::uint16_t flags = 0;
    line = {};
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    // Five bits give 31 rows at most, which fits the pattern's array of 32.
    line.row_cnt = Bits(flags, 3, 5);
    // Bit 9 is kept only for a line with a pattern; bit 11 is kept for both sorts.
    line.flag9 = line.row_cnt > 0 && Bit(flags, 9);
    line.flag11 = Bit(flags, 11);
    UNT_TRY(ReadPaint(in, flags, line.row_cnt, line));
    if (line.row_cnt == 0) {
        UNT_TRY(mdb_fbuf_fetch(in, line.line_width));
        // The border's width is missing only when both bits say one colour. If either the day or
        // the night may have a second colour, the byte is there and has to be read, or the names
        // after it would be read from the wrong place.
        UNT_TRY(FetchIf(!Bit(flags, 1) || !Bit(flags, 2), in, line.border_width));
    }
    return ReadText(in, Bit(flags, HasNames), Bit(flags, HasTextStyle), line);
}

Status_t mdb_typ_read_cpnt_info(mdb_fbuf_type& in, MDB_typ_cpnt_info_type& point) {
    enum { HasNames = 2, HasTextStyle = 3 };
    std::uint8_t flags = 0;
    point = {};
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    const bool hasImage = Bits(flags, 0, 2) != 0;
    UNT_TRY(FetchIf(hasImage, in, point.width));
    UNT_TRY(FetchIf(hasImage, in, point.height));
    // Needs the width and height just read to step over the bitmaps, since the names begin right
    // behind them.
    UNT_TRY(mdb_typ_read_image_header(in, flags, point));
    return ReadText(in, Bit(flags, HasNames), Bit(flags, HasTextStyle), point);
}

Status_t ExpandPattern(const TypPaint_t& paint, bool day, unsigned rows,
                       std::span<std::uint32_t> pixels) {
    const auto& [first, second] = day ? paint.day_clr : paint.night_clr;
    // The pixel's bit is the index into this pair, so the colours are swapped: a 0 picks the
    // second and a 1 the first.
    return mdb_type_expand_img(std::array{second, first}, 1, gcPatternSide, rows, paint.pattern,
                               pixels);
}

template <typename Info>
Status_t ReadNextType(MDB_typ_wa_type& wa, const TypSection_t& section, std::uint16_t firstExtended,
                      Status_t (*read)(mdb_fbuf_type&, Info&), MDB_typ_item_type& item) {
    std::uint32_t key = 0;
    mdb_fbuf_type record;
    // The position moves on whether or not the read succeeds, so the call after a bad record goes
    // on with the one behind it.
    UNT_TRY(ReadTypIndex(wa, section, wa.walk_pos++, key, record));
    // For a key of 0x2041 the eight type bits give 2, and bit 13, which lies outside them, adds
    // the first extended type.
    item.type = Bits(key, 5, 8) + ((key & cExtendedKey) != 0 ? firstExtended : 0);
    item.subtype = Bits(key, 0, 5);
    // Compares addresses, so `section` must be the member of `wa` itself and not a copy. For the
    // other tables the qualifiers keep gcNoQualifier.
    if (&section == &wa.xline) {
        item.q1 = Bits(key, 16, 8);
        item.q2 = Bits(key, 24, 8);
    }
    return read(record, item.info.emplace<Info>());
}

Status_t ReadNextBrand(MDB_typ_wa_type& wa, MDB_typ_cbrand_info_type& brand) {
    mdb_fbuf_type record;
    UNT_TRY(ReadTypIndex(wa, wa.brand, wa.walk_pos++, brand.brand_id, record));
    return mdb_typ_read_cbrand_info(record, brand);
}

}  // namespace

Status_t MDB_typ_get_carea_info(const MDB_typ_wa_type& wa, std::uint16_t type, std::uint8_t subtype,
                                MDB_typ_carea_tag_type& info) {
    mdb_fbuf_type record;
    UNT_TRY(mdb_typ_find_feature(wa, wa.area, KeyOf(type, subtype, gcFirstExtAreaType), record));
    return mdb_typ_read_carea_info(record, info);
}

Status_t MDB_typ_get_cline_info(const MDB_typ_wa_type& wa, std::uint16_t type, std::uint8_t subtype,
                                MDB_typ_cline_tag_type& info) {
    return MDB_typ_get_cline_info_ex(wa, type, subtype, gcNoQualifier, gcNoQualifier, info);
}

Status_t MDB_typ_get_cline_info_ex(const MDB_typ_wa_type& wa, std::uint16_t type,
                                   std::uint8_t subtype, std::uint8_t q1, std::uint8_t q2,
                                   MDB_typ_cline_tag_type& info) {
    const std::uint32_t key = KeyOf(type, subtype, gcFirstExtLineType);
    mdb_fbuf_type record;
    // Starts as NotFound so that a call without a first qualifier goes straight to the plain
    // table. An error other than NotFound from the qualified table is returned and doesn't fall
    // back.
    Status_t status = Status_t::NotFound;
    if (q1 != gcNoQualifier) {
        // With a plain key of 0x243 and the qualifiers 2 and 5 the key is 0x05020243.
        status = mdb_typ_find_feature(wa, wa.xline, key | q1 << 16 | q2 << 24, record);
    }
    UNT_TRY(status == Status_t::NotFound ? mdb_typ_find_feature(wa, wa.line, key, record) : status);
    return mdb_typ_read_cline_info(record, info);
}

Status_t MDB_typ_get_cpnt_info(const MDB_typ_wa_type& wa, std::uint16_t type, std::uint8_t subtype,
                               MDB_typ_cpnt_info_type& info) {
    mdb_fbuf_type record;
    UNT_TRY(mdb_typ_find_feature(wa, wa.pnt, KeyOf(type, subtype, gcFirstExtPointType), record));
    return mdb_typ_read_cpnt_info(record, info);
}

Status_t MDB_typ_expand_carea_info(const MDB_typ_carea_tag_type& info, bool day,
                                   std::span<std::uint32_t> pixels) {
    // A solid area has no stored pattern, so a copy gets one with all bits set, and each pixel
    // takes the first colour. The caller's `info` stays as it was.
    TypPaint_t paint = info;
    if (info.mode == info.Solid) {
        paint.pattern.fill(0xFF);
    }
    return ExpandPattern(paint, day, gcPatternSide, pixels);
}

Status_t MDB_typ_expand_cline_info(const MDB_typ_cline_tag_type& info, bool day,
                                   std::span<std::uint32_t> pixels) {
    return info.row_cnt > 0 ? ExpandPattern(info, day, info.row_cnt, pixels) : Status_t::Failure;
}

Status_t MDB_typ_get_first(MDB_typ_wa_type& wa, TypKind_t kind, MDB_typ_item_type& item) {
    // Also needed when changing to another kind, because all kinds share this one position.
    wa.walk_pos = 0;
    return MDB_typ_get_nxt(wa, kind, item);
}

Status_t MDB_typ_get_nxt(MDB_typ_wa_type& wa, TypKind_t kind, MDB_typ_item_type& item) {
    item = {};
    switch (kind) {
        case TypKind_t::Area:
            return ReadNextType(wa, wa.area, gcFirstExtAreaType, mdb_typ_read_carea_info, item);
        case TypKind_t::Line:
            return ReadNextType(wa, wa.line, gcFirstExtLineType, mdb_typ_read_cline_info, item);
        case TypKind_t::QualifiedLine:
            return ReadNextType(wa, wa.xline, gcFirstExtLineType, mdb_typ_read_cline_info, item);
        case TypKind_t::Point:
            return ReadNextType(wa, wa.pnt, gcFirstExtPointType, mdb_typ_read_cpnt_info, item);
        case TypKind_t::Brand:
            return ReadNextBrand(wa, item.info.emplace<MDB_typ_cbrand_info_type>());
    }
    // Reached only by a value that isn't one of the enumerators.
    return Status_t::Failure;
}

}  // namespace unt
