#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "UNT/core/file.h"

namespace unt {

// Texts are compared level by level. Usually 0 tells letters apart, 1 accents and 2 case.
inline constexpr unsigned gcSortLevelCount = 5;

enum class SortMode_t {
    SingleByte,
    DoubleByteDirect,     // a character of two bytes is its own weight
    DoubleByteSubTables,  // the lead byte picks a table for the byte after it
    Utf8,
};

// The weights of the bytes that are a whole character of one collation element, which are nearly
// all that a comparison meets. The others are looked up in the file.
struct PlainWeights_t {
    std::array<bool, 256> is_plain{};
    std::array<std::array<std::uint16_t, 256>, gcSortLevelCount> by_level{};
};

// One table of a sort file (SRT), which says in which order a map keeps its texts. Without a file,
// all that takes one of these works on plain bytes.
struct MDB_srt_wa_tag_type {
    File_t srt_file;
    // The whole file, if its owner has loaded it. It is read in place of the file.
    std::shared_ptr<const std::vector<std::uint8_t>> srt_image;
    std::shared_ptr<const PlainWeights_t> plain;  // may be null

    FilePos_t tbl_hdr_pos = 0;
    std::uint16_t code_page = 0;
    std::uint32_t srt_flags = 0;
    std::uint32_t dir_word_a = 0, dir_word_b = 0;

    FilePos_t chr_tbl_pos = 0;
    std::uint32_t chr_count = 0, chr_rec_size = 0;
    FilePos_t exp_tbl_pos = 0;
    std::uint32_t exp_count = 0, exp_rec_size = 0, exp_word = 0;
    FilePos_t cnt_tbl_pos = 0;
    std::uint32_t cnt_tbl_size = 0;

    // Code points above 254, in pages of 256.
    std::uint32_t ext_first_page = 0, ext_last_page = 0;
    FilePos_t ext_page_pos = 0;
    std::uint32_t ext_page_word = 0, ext_page_rec_size = 0, ext_page_word_b = 0;
    FilePos_t ext_chr_pos = 0;
    std::uint32_t ext_chr_word = 0, ext_chr_rec_size = 0, ext_chr_word_b = 0;

    bool IsOpen() const { return MDB_fopen_chk(srt_file); }
    unsigned HighestLevel() const { return Bits(srt_flags, 0, 3); }
    // Whether a level is compared from the end, as French does with accents.
    bool IsBackward(unsigned level) const {
        return level < gcSortLevelCount && Bit(srt_flags, 3 + level);
    }
    SortMode_t Mode() const { return static_cast<SortMode_t>(Bits(srt_flags, 10, 3)); }
};

inline void MDB_init_srt_work_area(MDB_srt_wa_tag_type& srt) {
    srt = {};
}

}  // namespace unt
