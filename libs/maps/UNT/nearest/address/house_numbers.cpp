/*
 * Converts house numbers between typed text, the coded integers of a map and the text to show, and
 * estimates a number from a place along a road. Reading first splits the text into a prefix, up to
 * two numbers and the letters around them; then the kinds that could have stored those parts add
 * their ways to a list of limited room. Writing undoes the packing, with kind and variant telling
 * how to cut the integer. Both directions share the letter tables and widths, so a change to one
 * of these alters reading and writing alike. Nothing is kept between calls.
 */
#include "UNT/nearest/address/house_numbers.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string>

#include "UNT/core/math/fixed_point.h"
#include "UNT/core/text/encoding.h"

namespace unt {
namespace {

using enum NumberKind_t;

constexpr std::int64_t cLargest = std::numeric_limits<std::int32_t>::max();
constexpr std::size_t cLongestText = 151;
constexpr int cLetters = 26, cVariants = 8;
constexpr int cThreeDigits = 1000;

// By variant.
constexpr std::string_view cCompass = "NSEW";
constexpr std::string_view cEastWest = "EW";
// The position in this table is the variant. It must have exactly eight entries: the writer
// indexes it with any value of three bits, and a pair that the reader does not find ends up at 8,
// which `Ways_t::Add` rejects.
constexpr std::string_view cGridPairs[] = {"NW", "NE", "SW", "SE", "ES", "EN", "WN", "WS"};

// Three kinds in a row that differ in the width of their second number.
struct Widths_t {
    NumberKind_t first;
    int narrowest;

    int Widest() const { return narrowest + 2; }
    bool Has(NumberKind_t kind) const { return kind >= first && Of(kind) <= Widest(); }
    // Each kind is one digit wider than the one before it: with Grid at 3, kind 10 has 5. `With`
    // is the inverse.
    int Of(NumberKind_t kind) const {
        return narrowest + static_cast<int>(kind) - static_cast<int>(first);
    }
    NumberKind_t With(int width) const {
        return static_cast<NumberKind_t>(static_cast<int>(first) + width - narrowest);
    }
};
constexpr Widths_t cGridWidths{Grid, 3}, cHyphenWidths{Hyphenated, 2};

int PowerOfTen(int exponent) {
    return exponent > 0 ? 10 * PowerOfTen(exponent - 1) : 1;
}

// Reading

struct Digits_t {
    void Add(char digit) {
        // The cap holds at each digit, so at most 2147483647 * 10 + 9 is ever formed, which 64
        // bits hold with ease.
        value = std::min(value * 10 + (digit - '0'), cLargest);
        ++count;
        // Leading zeros raise `count` but not this: 05 has two digits and one significant one.
        significant += value != 0;
    }

    std::int64_t value = 0;
    int count = 0, significant = 0;
};

// PREFIX FIRST SEPARATOR SECOND TRAILING. A separator without a second number is trailing too.
struct Typed_t {
    explicit Typed_t(std::string_view text) {
        for (const char c : text) {
            const char capital = c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c;
            // Before the first digit a slash does not end anything; it is skipped below like a
            // space.
            if (c == '/' && first.count != 0) {
                break;
            }
            if (c >= '0' && c <= '9') {
                (separator != 0 ? second : first).Add(c);
            } else if (c != '-' && (capital < 'A' || capital > 'Z')) {
                // Spaces and other signs vanish, so `W 7` reads as W7.
                continue;
            } else if (first.count == 0) {
                prefix += capital;
            } else if (second.count == 0) {
                separator = capital;
            } else {
                trailing = capital;
                break;
            }
        }
        // In `7W` the W was first taken for a separator. As no second number came, it is the
        // trailing letter.
        trailing = second.count == 0 ? separator : trailing;
    }

    std::string prefix;
    Digits_t first, second;
    char separator = 0, trailing = 0;
};

class Ways_t {
public:
    explicit Ways_t(std::span<mdb_adr_fmt_nmbr_type> room) : mRoom(room) {}

    // A variant of npos, and a number that does not fit, give no way.
    void Add(NumberKind_t kind, std::size_t variant, std::int64_t number,
             bool isSecondChoice = false) {
        // Callers can pass on the result of a failed `find`, since npos is above every variant,
        // and use `cVariants` to say that a kind does not apply. The check also makes the cast to
        // 32 bits exact, and drops ways once the room is full.
        if (variant < cVariants && number <= cLargest && count < mRoom.size()) {
            mRoom[count++] = {NumberCode(kind, variant), static_cast<std::int32_t>(number),
                              isSecondChoice};
        }
    }

    void AddEachWidth(const Widths_t& widths, std::size_t variant, const Typed_t& typed) {
        if (typed.second.count > widths.Widest() || typed.trailing != 0) {
            return;
        }
        // The map may pad the second number differently from the user, so every width that holds
        // its significant digits is tried. For `12-345` two digits are too few, and widths 3 and 4
        // give 12345 and 120345.
        for (int width = std::max(typed.second.significant, widths.narrowest);
             width <= widths.Widest(); ++width) {
            Add(widths.With(width), variant,
                typed.first.value * PowerOfTen(width) + typed.second.value);
        }
    }

    std::size_t count = 0;

private:
    std::span<mdb_adr_fmt_nmbr_type> mRoom;
};

// The variant has bit 0 for a hyphen, and bit 1 for a third letter. What was typed comes first.
void AddLetters(std::string_view prefix, std::int64_t number, Ways_t& ways) {
    const bool hasHyphen = prefix.ends_with('-');
    const std::string_view letters = prefix.substr(0, prefix.size() - hasHyphen);
    // `A-12` leaves a single letter and is turned down here, so that the caller falls back on
    // plain 12.
    if (letters.size() < 2 || letters.size() > 3 || letters.find('-') != letters.npos) {
        return;
    }
    // The letters are digits in base 26: ABC is (0 * 26 + 1) * 26 + 2 = 28, and with the number 12
    // it becomes 28012.
    std::int64_t packed = 0;
    for (const char letter : letters) {
        packed = packed * cLetters + (letter - 'A');
    }
    for (const bool withHyphen : {hasHyphen, !hasHyphen}) {
        ways.Add(LettersFirst, (letters.size() - 2) * 2 + withHyphen,
                 packed * cThreeDigits + number);
    }
}

void AddSingleNumber(const Typed_t& typed, bool beginsWithZero, Ways_t& ways) {
    const std::int64_t number = typed.first.value;
    if (typed.trailing != 0) {
        // A letter at both ends, as in `A12B`, fits no kind.
        ways.Add(CompassLast, typed.prefix.empty() ? cEastWest.find(typed.trailing) : cVariants,
                 number);
    } else if (typed.prefix.empty()) {
        ways.Add(Plain, 0, number);
        ways.Add(LeadingZero, beginsWithZero ? 0 : cVariants, number);
    } else if (typed.prefix.size() > 1) {
        AddLetters(typed.prefix, number, ways);
    } else if (const int letter = typed.prefix[0] - 'A'; letter >= 0) {
        // Eight letters share a kind. W is letter 22, so it is 22 / 8 = 2 kinds after LetterFirst,
        // with variant 22 % 8 = 6. A lone hyphen lies below A and does not get here.
        ways.Add(static_cast<NumberKind_t>(static_cast<int>(LetterFirst) + letter / cVariants),
                 letter % cVariants, number);
        ways.Add(CompassFirst, cCompass.find(typed.prefix[0]), number);
    }
}

void AddTwoNumbers(const Typed_t& typed, Ways_t& ways) {
    if (!typed.prefix.empty()) {
        const auto pair = std::ranges::find(cGridPairs, typed.prefix + typed.separator);
        ways.AddEachWidth(cGridWidths, pair - cGridPairs, typed);
    } else if (typed.separator == '-') {
        ways.AddEachWidth(cHyphenWidths, 0, typed);
        // This is a second choice only if a hyphenated way was added. Five digits after the hyphen
        // give none, and then the plain number is the first choice.
        ways.Add(Plain, 0, typed.first.value, ways.count != 0);
    } else if (typed.second.count <= 3) {
        // The second number takes the last three decimal digits, hence the limit above. `1S2` fits
        // both kinds: (1 * 26 + 18) * 1000 + 2 = 44002 with a letter, and 1 * 1000 + 2 = 1002 with
        // a compass point.
        const std::int64_t first = typed.first.value, second = typed.second.value;
        ways.Add(LetterInside, 0,
                 (first * cLetters + typed.separator - 'A') * cThreeDigits + second);
        ways.Add(CompassInside, cCompass.find(typed.separator), first * cThreeDigits + second);
    }
}

// Writing

std::string Padded(std::int32_t number, int width) {
    const std::string digits = std::to_string(number);
    // The subtraction is unsigned and wraps if there are more digits than `width`. As an int it is
    // negative again, and max makes that no zeros.
    return std::string(std::max<int>(width - digits.size(), 0), '0') + digits;
}

// The last of the letters that a number packs.
char LetterOf(std::int32_t packed) {
    // The remainder of a negative number is negative; `abs` keeps the letter between A and Z.
    return static_cast<char>('A' + std::abs(packed % cLetters));
}

char LetterIn(std::string_view letters, std::uint8_t variant) {
    return variant < letters.size() ? letters[variant] : ' ';
}

std::string Parted(std::int32_t number, char separator, int width) {
    // At width 3 the unit is 1000, so 1205 parts into 1 and 205. Padding brings back the zeros
    // that the remainder loses: 10005 at width 4 is 1-0005.
    const int unit = PowerOfTen(width);
    return std::to_string(number / unit) + separator + Padded(number % unit, width);
}

std::string WithLetter(std::int32_t packed) {
    return std::to_string(packed / cLetters) + LetterOf(packed);
}

std::string WithLettersFirst(std::int32_t number, std::uint8_t variant) {
    if (variant > 3) {
        return "";
    }
    // The text is built from its end. For 28012 and variant 3 it starts as `-12`; the remaining 28
    // then gives C, B and A, each put in front.
    std::string text = (Bit(variant, 0) ? "-" : "") + std::to_string(number % cThreeDigits);
    number /= cThreeDigits;
    for (int left = Bit(variant, 1) ? 3 : 2; left > 0; --left, number /= cLetters) {
        text.insert(text.begin(), LetterOf(number));
    }
    return text;
}

std::string OfPoint(std::int32_t number, std::uint8_t variant, std::int32_t trail,
                    std::uint8_t trailCode, std::string_view suffix) {
    using namespace point_number;
    const std::string plain = std::to_string(number);
    switch (variant) {
        case gcWithTrail:
            // The trail has a code of its own. One that is not among the three trail variants
            // leaves just the first number.
            if (trailCode == NumberCode(Point, gcTrail) ||
                trailCode == NumberCode(Point, gcOtherTrail)) {
                return plain + '/' + std::to_string(trail);
            }
            return trailCode == NumberCode(Point, gcTrailWithLetter)
                       ? plain + '/' + WithLetter(trail)
                       : plain;
        case gcWithLetter:
            return WithLetter(number);
        case gcPlain:
            return plain;
        case gcWithSuffix:
            return plain + std::string(suffix);
        default:
            return "";
    }
}

std::string OfRange(std::int32_t number, NumberKind_t kind, std::uint8_t variant) {
    const std::string plain = std::to_string(number);
    if (kind >= LetterFirst && kind < CompassFirst) {
        const int eighth = static_cast<int>(kind) - static_cast<int>(LetterFirst);
        return static_cast<char>('A' + cVariants * eighth + variant) + plain;
    }
    if (cGridWidths.Has(kind)) {
        return cGridPairs[variant][0] +
               Parted(number, cGridPairs[variant][1], cGridWidths.Of(kind));
    }
    if (cHyphenWidths.Has(kind)) {
        return Parted(number, '-', cHyphenWidths.Of(kind));
    }
    switch (kind) {
        case Plain:
            return plain;
        case CompassFirst:
            return LetterIn(cCompass, variant) + plain;
        case CompassLast:
            return plain + LetterIn(cEastWest, variant);
        case CompassInside:
            return Parted(number, LetterIn(cCompass, variant), 3);
        case LeadingZero:
            // Numbers below 10000 get at least one zero: 7 becomes 007, and 123 becomes 0123.
            return Padded(number, number < 100 ? 3 : number < 1000 ? 4 : 5);
        case LetterInside:
            return WithLetter(number / cThreeDigits) + std::to_string(number % cThreeDigits);
        case LettersFirst:
            return WithLettersFirst(number, variant);
        default:
            return "";
    }
}

}  // namespace

std::size_t mdb_decode_address_number(std::string_view text,
                                      std::span<mdb_adr_fmt_nmbr_type> ways) {
    const Typed_t typed(text);
    Ways_t found(ways);
    if (typed.second.count == 0) {
        AddSingleNumber(typed, text.starts_with('0'), found);
    } else {
        AddTwoNumbers(typed, found);
    }
    // Text that fits no kind still gives its first number, so `N1S2` is looked for as 1.
    if (found.count == 0) {
        found.Add(Plain, 0, typed.first.value);
    }
    return found.count;
}

void MDB_bld_adr_nmbr_str(std::span<char> text, std::int32_t number, std::uint8_t code) {
    MDB_bld_adr_nmbr_str_ex(text, number, code, 0, 0, {});
}

void MDB_bld_adr_nmbr_str_ex(std::span<char> text, std::int32_t number, std::uint8_t code,
                             std::int32_t trail, std::uint8_t trailCode, std::string_view suffix) {
    const std::string written =
        KindOfNumber(code) == Point
            ? OfPoint(number, VariantOfNumber(code), trail, trailCode, suffix)
            : OfRange(number, KindOfNumber(code), VariantOfNumber(code));
    PutText(text, std::string_view(written).substr(0, cLongestText));
}

std::int32_t est_adr(std::int32_t start, std::int32_t end, std::uint8_t scheme, std::int32_t length,
                     std::int32_t distance) {
    constexpr std::int32_t cStepByScheme[] = {0, 2, 2, 1};
    const std::int32_t step = scheme < std::size(cStepByScheme) ? cStepByScheme[scheme] : 0;
    if (step == 0) {
        return 0;
    }
    // Counting in whole steps keeps the parity of the low end. A falling range is measured from
    // its far end: from 21 to 1, at 20 of 100, 80 are left, which is 8 of 10 steps, and 1 + 2 * 8
    // = 17.
    const auto [low, high] = std::minmax(start, end);
    const std::int32_t fromLow = end >= start ? distance : length - distance;
    return low + step * MDB_scale_s32((high - low) / step, fromLow, length);
}

}  // namespace unt
