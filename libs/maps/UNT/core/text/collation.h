#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "UNT/core/text/srt_work_area.h"

// Compares and searches texts in the order of a map's sort table, which its indexes are sorted by.
// A text has no zero in it: take it out of a buffer with TextIn().
namespace unt {

// As a length: to the end of both texts.
inline constexpr std::size_t gcWholeTexts = std::numeric_limits<std::size_t>::max();

// -1, 0 or 1, by the first `length` collation elements and the levels up to `level`. Characters of
// `left` that a level ignores count towards the length.
//
// The first `length` bytes decide instead when there is no sort file, when a character can't be
// looked up, and when `level` is above the table's highest and no level finds a difference.
int mdb_chr_strncmp_lvls(const MDB_srt_wa_tag_type& srt, std::string_view left,
                         std::string_view right, std::size_t length, unsigned level);

// Compares as mdb_chr_strncmp_lvls() does, but texts in different code pages give -1.
int mdb_chr_strncmp_cp(const MDB_srt_wa_tag_type& srt, std::string_view left,
                       std::uint16_t leftCodePage, std::string_view right,
                       std::uint16_t rightCodePage, std::size_t length, unsigned level = 0);

struct TextMatch_t {
    std::size_t offset = 0;  // in bytes
    std::size_t first_character = 0;
    std::size_t characters = 0;

    friend bool operator==(const TextMatch_t&, const TextMatch_t&) = default;
};

// The first place where the text goes on as the pattern does.
std::optional<TextMatch_t> srt_strstr(const MDB_srt_wa_tag_type& srt, std::string_view text,
                                      std::string_view pattern, unsigned level);
inline std::optional<TextMatch_t> mdb_chr_strstr(const MDB_srt_wa_tag_type& srt,
                                                 std::string_view text, std::string_view pattern) {
    return srt_strstr(srt, text, pattern, 0);
}

// The lowest byte that sorts like the character at level 0: in a Latin table its capital without
// accent. Control characters, those that expand, and all in a multi-byte table stay as they are.
char MDB_chr_get_base_char(const MDB_srt_wa_tag_type& srt, char character);

// Puts the base character of each character of a text into the buffer; one that expands gives a
// base character for each of its elements.
void MDB_chr_get_base_str(const MDB_srt_wa_tag_type& srt, std::string_view text,
                          std::span<char> buffer);

// The weights of a text at one level, without those that are 0.
struct MDB_chr_weights_str_type {
    std::vector<std::uint16_t> weights;
    std::vector<std::uint8_t> indexes;  // for each weight, the number of its character
    bool is_backward = false;           // the weights of one character are stored last first
};

void MDB_chr_weights_init(MDB_chr_weights_str_type& weights, std::size_t capacity);
inline void MDB_chr_weights_destroy(MDB_chr_weights_str_type& weights) {
    weights = {};
}
Status_t MDB_chr_weights_fetch(const MDB_srt_wa_tag_type& srt, std::string_view text,
                               unsigned level, MDB_chr_weights_str_type& weights);

}  // namespace unt
