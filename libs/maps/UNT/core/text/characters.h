#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "UNT/core/text/srt_work_area.h"

// The characters of a text as a sort table sees them. One may take several bytes. A contraction
// (several letters that sort as one) is one character; an expansion (a letter that sorts as
// several) is one character of several collation elements.
//
// Places are offsets in bytes. A text has no zero in it: take it out of a buffer with TextIn().
namespace unt {

struct SortCharacter_t {
    static constexpr std::size_t cMaxElements = 8;

    std::uint8_t size = 1;  // in bytes
    std::uint8_t elements = 1;
    std::uint8_t weight_count = 0;
    std::array<std::uint16_t, cMaxElements> weights{};  // those that are not 0
};

// The first character of a text that is not empty; with a level, also its weights there. Failure
// when it is cut, is no UTF-8 where it should be, or is not in the table.
Status_t move_next_char(const MDB_srt_wa_tag_type& srt, std::string_view text,
                        SortCharacter_t& character, std::optional<unsigned> level = {});

// Where the character before `at` begins. `at` is not 0.
std::size_t mdb_move_prev_char(const MDB_srt_wa_tag_type& srt, std::string_view text,
                               std::size_t at);

// How many bytes the first `count` characters take. It stops before one that can't be read.
std::size_t mdb_chr_strbytes(const MDB_srt_wa_tag_type& srt, std::string_view text,
                             std::size_t count);

// The text without its first `count` characters.
inline std::string_view mdb_skip_chars(const MDB_srt_wa_tag_type& srt, std::string_view text,
                                       std::size_t count) {
    return text.substr(mdb_chr_strbytes(srt, text, count));
}

struct TextLength_t {
    std::size_t characters = 0;
    std::size_t elements = 0;

    friend bool operator==(const TextLength_t&, const TextLength_t&) = default;
};

// Nothing at all for a text with a character that can't be read.
TextLength_t mdb_chr_strlen(const MDB_srt_wa_tag_type& srt, std::string_view text);

inline std::size_t MDB_chr_coll_elem_cnt(const MDB_srt_wa_tag_type& srt, std::string_view text) {
    return mdb_chr_strlen(srt, text).elements;
}

// Moves `count` characters of the text in the buffer from character `from` down to `to`, and with
// them the byte that follows. Without a table for the code page it moves just `count` bytes.
void mdb_move_chrs(const MDB_srt_wa_tag_type& srt, std::span<char> buffer, std::size_t to,
                   std::size_t from, std::size_t count, std::uint16_t codePage);

// The first character of a text in UTF-8. An empty text gives its closing zero. Failure, and code
// point 0, for bytes that are no UTF-8.
Status_t mdb_chr_get_unicode_val(std::string_view text, std::uint32_t& codePoint,
                                 std::uint8_t& size);

}  // namespace unt
