#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "UNT/core/bytes.h"

// A house number is an integer, and a code that tells how to write it: its kind in bits 0-4, and a
// variant in bits 5-7.
namespace unt {

enum class NumberKind_t : std::uint8_t {
    Plain = 0,          // 12
    LetterFirst = 1,    // A12; this and the next three, with the variant, tell the letter
    CompassFirst = 5,   // N12
    CompassLast = 6,    // 12E
    CompassInside = 7,  // 12N345
    Grid = 8,           // N12W345; the next two have four and five digits at the end
    Hyphenated = 11,    // 12-05; the next two have three and four digits at the end
    LeadingZero = 14,   // 012
    LetterInside = 15,  // 12A45
    LettersFirst = 16,  // AB12, AB-12, ABC12, ABC-12
    Point = 17,         // of a point address
};

// The variants of NumberKind_t::Point.
namespace point_number {
inline constexpr std::uint8_t gcWithTrail = 0;  // 12/3: a second number follows, of the next three
inline constexpr std::uint8_t gcTrail = 1;
inline constexpr std::uint8_t gcOtherTrail = 2;
inline constexpr std::uint8_t gcTrailWithLetter = 3;
inline constexpr std::uint8_t gcWithLetter = 4;  // 12A
inline constexpr std::uint8_t gcPlain = 5;
inline constexpr std::uint8_t gcWithSuffix = 6;  // the point's label follows the number
}  // namespace point_number

constexpr NumberKind_t KindOfNumber(std::uint8_t code) {
    return static_cast<NumberKind_t>(Bits(code, 0, 5));
}
constexpr std::uint8_t VariantOfNumber(std::uint8_t code) {
    return Bits(code, 5, 3);
}
constexpr std::uint8_t NumberCode(NumberKind_t kind, unsigned variant = 0) {
    return static_cast<std::uint8_t>(static_cast<unsigned>(kind) | variant << 5);
}

struct mdb_adr_fmt_nmbr_type {
    std::uint8_t code = 0;
    std::int32_t number = 0;
    bool is_second_choice = false;  // for where no road has one of the other ways

    friend bool operator==(const mdb_adr_fmt_nmbr_type&, const mdb_adr_fmt_nmbr_type&) = default;
};

// The ways in which a map may have stored what the user typed, the likeliest first. Answers how
// many it wrote: one at least, if there is room. Four are enough for every text. A slash ends the
// number, and of 15-17 the first may be all that a road has.
std::size_t mdb_decode_address_number(std::string_view text, std::span<mdb_adr_fmt_nmbr_type> ways);

// The text is cut to fit, and is empty for a code that means nothing.
void MDB_bld_adr_nmbr_str(std::span<char> text, std::int32_t number, std::uint8_t code);
void MDB_bld_adr_nmbr_str_ex(std::span<char> text, std::int32_t number, std::uint8_t code,
                             std::int32_t trail, std::uint8_t trailCode, std::string_view suffix);

// The number that lies `distance` along a stretch whose numbers run from `start` to `end`. The
// scheme is 1 for even numbers, 2 for odd ones and 3 for all; any other gives 0.
std::int32_t est_adr(std::int32_t start, std::int32_t end, std::uint8_t scheme, std::int32_t length,
                     std::int32_t distance);

}  // namespace unt
