/*
 * Locates, loads and expands the bitmaps of points and brands. Parsing a header only notes where
 * each bitmap lies and how it is packed, and steps over the data. MDB_typ_get_cpnt_sym then loads
 * colours and rows into the caller's buffers, and MDB_typ_expand_cpnt_info makes one colour per
 * pixel of them; both must get the same `info` and `day`. A bitmap with a `clr_cnt` of 0 is true
 * colour: it has no rows, and its colours are the pixels themselves.
 */
#include "UNT/side/types/images.h"

#include <algorithm>
#include <bit>

#include "UNT/core/bits/bit_reader.h"

namespace unt {
namespace {

using Info_t = MDB_typ_cpnt_info_type;

enum ColourMode_t { Plain, WithTransparent, WithAlphaNibble, WithAlphaByte };
constexpr std::uint8_t cColourBitsByMode[] = {24, 24, 28, 32};

std::size_t RowSize(unsigned width, unsigned bpp) {
    // Rows end on a whole byte: 5 pixels of 2 bits are 10 bits and take 2 bytes.
    return (width * bpp + 7) / 8;
}

// A palette's transparent entry is not stored; true colour stores which colour stands for it.
std::size_t SizeOfColours(const Info_t& info, const TypBitmap_t& bitmap) {
    const std::size_t count = bitmap.clr_cnt > 0
                                  ? bitmap.clr_cnt - bitmap.has_transparent
                                  : info.width * info.height + bitmap.has_transparent;
    // The colours are packed without gaps and only the end is rounded up: 3 colours of 28 bits are
    // 84 bits, or 11 bytes. A true-colour 16x16 image with a marker has 257 entries of 24 bits, or
    // 771 bytes.
    return (count * bitmap.clr_bits + 7) / 8;
}

std::size_t SizeOfRows(const Info_t& info, const TypBitmap_t& bitmap) {
    return bitmap.clr_cnt > 0 ? RowSize(info.width, bitmap.bpp) * info.height : 0;
}

// A u16 with the number of colours in bits 0-11 and their mode in 12-13, the colours, the rows.
Status_t CrossBitmap(mdb_fbuf_type& in, const Info_t& info, bool hasRows, TypBitmap_t& bitmap) {
    std::uint16_t word = 0;
    UNT_TRY(mdb_fbuf_fetch(in, word));
    const std::uint32_t stored = Bits(word, 0, 12);
    const std::uint32_t mode = Bits(word, 12, 2);
    bitmap.pos = in.fbuf_pos;
    bitmap.clr_bits = cColourBitsByMode[mode];
    bitmap.has_transparent = mode == WithTransparent;
    // The unstored transparent entry is counted here, so that indexes may refer to it;
    // SizeOfColours takes it off again.
    bitmap.clr_cnt = stored > 0 ? stored + bitmap.has_transparent : 0;
    if (stored == 0) {
        bitmap.bpp = bitmap.clr_bits;
    } else if (hasRows) {
        // The width that holds the number of colours itself, rounded up to a power of two: 3
        // colours take 2 bits, 4 take 4 and 16 take 8. A night palette without rows skips this,
        // and OwnerOfPixels relies on its `bpp` staying 0.
        bitmap.bpp = std::bit_ceil<unsigned>(std::bit_width(bitmap.clr_cnt));
    }
    in.fbuf_pos += SizeOfColours(info, bitmap) + SizeOfRows(info, bitmap);
    return Status_t::Ok;
}

Status_t FetchColour(mdb_fbitbuf_tag_type& in, unsigned width, std::uint32_t& colour) {
    UNT_TRY(mdb_fbitbuf_fetch(in, colour, width));
    if (width == cColourBitsByMode[WithAlphaNibble]) {
        const std::uint32_t nibble = Bits(colour, 24, 4);
        // Widens four bits to eight: 0x8 becomes 0x80, while 0xF becomes 0xFF so that the top
        // value stays the top value.
        colour = Bits(colour, 0, 24) | (nibble == 0xF ? 0xFF : nibble << 4) << 24;
    }
    return Status_t::Ok;
}

Status_t mdb_typ_read_clr_tbl(const File_t& file, const TypBitmap_t& bitmap,
                              std::span<std::uint32_t> colours) {
    if (colours.empty()) {
        return Status_t::Ok;
    }
    mdb_fbitbuf_tag_type in;
    UNT_TRY(mdb_fbitbuf_init(file, bitmap.pos, 0, in));
    // As gcTransparent it changes nothing in the comparison below; only true colour replaces it
    // with a stored marker.
    std::uint32_t marker = gcTransparent;
    if (bitmap.has_transparent && bitmap.clr_cnt == 0) {
        UNT_TRY(FetchColour(in, bitmap.clr_bits, marker));
    } else if (bitmap.has_transparent) {
        // The transparent entry is the last of the palette. It is filled in here and left out of
        // the loop, which would otherwise read past the stored colours.
        colours.back() = gcTransparent;
        colours = colours.first(colours.size() - 1);
    }
    for (std::uint32_t& colour : colours) {
        UNT_TRY(FetchColour(in, bitmap.clr_bits, colour));
        colour = colour == marker ? gcTransparent : colour;
    }
    return Status_t::Ok;
}

const TypBitmap_t& OwnerOfPixels(const Info_t& info, bool day) {
    return !day && info.night.bpp != 0 ? info.night : info.day;
}

}  // namespace

Status_t MDB_typ_get_cpnt_sym(const MDB_typ_wa_type& wa, const Info_t& info,
                              MDB_typ_image_type& image, bool day) {
    // Set again only at the very end, so an image whose loading failed is refused by
    // MDB_typ_expand_cpnt_info.
    image.clr_cnt = 0;
    // Colours and rows are chosen apart, because a night palette may belong to the rows of the
    // day.
    const TypBitmap_t& colours = !day && info.night.pos != gcNone ? info.night : info.day;
    const TypBitmap_t& rows = OwnerOfPixels(info, day);
    image.is_true_colour = colours.clr_cnt == 0;
    if (colours.pos == gcNone || (!image.is_true_colour && rows.clr_cnt == 0)) {
        return Status_t::Failure;
    }
    const std::uint32_t count = image.is_true_colour ? info.width * info.height : colours.clr_cnt;
    if (image.palette.size() < count || image.pixels.size() < SizeOfRows(info, rows)) {
        return Status_t::Full;
    }
    UNT_TRY(mdb_typ_read_clr_tbl(wa.file, colours, image.palette.first(count)));
    // The rows lie behind the colours of their own bitmap, so the offset is taken from `rows` even
    // when the palette comes from the night.
    UNT_TRY(mdb_fread(wa.file, rows.pos + SizeOfColours(info, rows),
                      image.pixels.first(SizeOfRows(info, rows))));
    image.clr_cnt = count;
    return Status_t::Ok;
}

Status_t MDB_typ_expand_cpnt_info(const Info_t& info, const MDB_typ_image_type& image, bool day,
                                  std::span<std::uint32_t> pixels) {
    if (image.clr_cnt == 0 || image.clr_cnt > image.palette.size()) {
        return Status_t::Failure;
    }
    const auto colours = image.palette.first(image.clr_cnt);
    if (!image.is_true_colour) {
        // The bits per pixel come from the bitmap that the rows were loaded from, which is why
        // `day` must match the loading call.
        return mdb_type_expand_img(colours, OwnerOfPixels(info, day).bpp, info.width, info.height,
                                   image.pixels, pixels);
    }
    if (pixels.size() < colours.size()) {
        return Status_t::Full;
    }
    std::ranges::copy(colours, pixels.begin());
    return Status_t::Ok;
}

Status_t mdb_type_expand_img(std::span<const std::uint32_t> palette, unsigned bpp, unsigned width,
                             unsigned height, Bytes_t rows, std::span<std::uint32_t> pixels) {
    if (pixels.size() < std::size_t{width} * height) {
        return Status_t::Full;
    }
    for (std::size_t y = 0; y < height && width > 0; ++y) {
        mdb_fbitbuf_tag_type in;
        // Started anew for each row to skip the padding bits at the end of the one before.
        UNT_TRY(mdb_fbitbuf_init(rows, y * RowSize(width, bpp), 0, in));
        for (std::uint32_t& pixel : pixels.subspan(y * width, width)) {
            std::uint32_t index = 0;
            UNT_TRY(mdb_fbitbuf_fetch(in, index, bpp));
            // A pixel can hold an index beyond the palette: 3 colours use 2 bits, which can also
            // say 3. Pixels before it have already been written when this fails.
            if (index >= palette.size()) {
                return Status_t::Failure;
            }
            pixel = palette[index];
        }
    }
    return Status_t::Ok;
}

// The flags: 1 a day image, 2 that and a night palette for it, 3 a whole image for each.
Status_t mdb_typ_read_image_header(mdb_fbuf_type& in, std::uint8_t flags, Info_t& info) {
    if (Bits(flags, 0, 2) != 0) {
        UNT_TRY(CrossBitmap(in, info, true, info.day));
    }
    // Bit 1 adds the night's part and bit 0 says whether that has rows. The day must come first,
    // as the night's data follows it.
    return Bit(flags, 1) ? CrossBitmap(in, info, Bit(flags, 0), info.night) : Status_t::Ok;
}

}  // namespace unt
