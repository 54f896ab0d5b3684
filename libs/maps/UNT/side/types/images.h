#pragma once

#include <cstdint>
#include <span>

#include "UNT/side/types/typ_file.h"

// The bitmaps of point symbols and brands. A colour has the file's three bytes as its low ones; the
// top byte is how transparent it is.
namespace unt {

inline constexpr std::uint32_t gcTransparent = 0xFF000000;

// How a feature's name is written, and where the names of its type lie.
struct TypText_t {
    std::uint32_t lbl_pos = gcNone;  // for MDB_typ_get_desc()
    std::uint8_t text_size = 0;      // 0 to 4
    std::uint32_t day_text_clr = gcTransparent, night_text_clr = gcTransparent;
};

// The image by day, or by night.
struct TypBitmap_t {
    std::uint32_t pos = gcNone;  // of its colours; gcNone: there is none
    std::uint32_t clr_cnt = 0;   // of its palette, with the transparent one; 0 for true colour
    std::uint8_t clr_bits = 0;   // of a stored colour
    std::uint8_t bpp = 0;        // 0: a night palette for the day's pixels
    bool has_transparent = false;
};

struct MDB_typ_cpnt_info_type : TypText_t {
    TypBitmap_t day, night;
    std::uint8_t width = 0, height = 0;
};

// The caller's buffers for an image.
struct MDB_typ_image_type {
    std::span<std::uint32_t> palette;  // `clr_cnt` colours, or all those of a true-colour image
    std::span<std::uint8_t> pixels;    // rows of `bpp` bits a pixel, each filled up to a byte

    // What was read into the buffers.
    std::uint32_t clr_cnt = 0;
    bool is_true_colour = false;
};

// An image without a night form has that of the day. Full when a buffer is too small.
Status_t MDB_typ_get_cpnt_sym(const MDB_typ_wa_type& wa, const MDB_typ_cpnt_info_type& info,
                              MDB_typ_image_type& image, bool day);

// A colour for each pixel, row by row. Full when `pixels` is too small.
Status_t MDB_typ_expand_cpnt_info(const MDB_typ_cpnt_info_type& info,
                                  const MDB_typ_image_type& image, bool day,
                                  std::span<std::uint32_t> pixels);
// Failure for an index beyond the palette.
Status_t mdb_type_expand_img(std::span<const std::uint32_t> palette, unsigned bpp, unsigned width,
                             unsigned height, Bytes_t rows, std::span<std::uint32_t> pixels);

// For the readers of records: crosses the bitmaps that bits 0 and 1 of `flags` announce, and notes
// where they lie. The size must be in `info` already.
Status_t mdb_typ_read_image_header(mdb_fbuf_type& in, std::uint8_t flags,
                                   MDB_typ_cpnt_info_type& info);

}  // namespace unt
