/*
 * Works byte by byte on short names in two ways: it counts the edits between two whole texts, or
 * looks for a pattern inside a longer text while tolerating errors. Both give up once the allowed
 * number of errors is out of reach. The word splitter and the trimmer return views into the
 * caller's text, which must outlive them, whereas stripping changes the string in place.
 */
#include "UNT/index/address/fuzzy.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <numeric>
#include <utility>

namespace unt {
namespace {

std::string Prepared(std::string_view text, bool strip) {
    // The cut comes before the stripping, so blanks and punctuation use up part of the 159
    // characters.
    constexpr std::size_t cLongest = 255, cLongestToStrip = 159;
    std::string prepared(text.substr(0, strip ? cLongestToStrip : cLongest));
    if (strip) {
        mdb_fzy_strip_whitespace(prepared);
    }
    return prepared;
}

}  // namespace

unsigned mdb_fzy_get_edit_distance(std::string_view a, bool stripA, std::string_view b, bool stripB,
                                   unsigned most) {
    std::string longer = Prepared(a, stripA);
    std::string shorter = Prepared(b, stripB);
    if (longer.size() < shorter.size()) {
        std::swap(longer, shorter);
    }
    // Each surplus character costs at least one edit, so the table need not be filled in.
    if (longer.size() - shorter.size() > most) {
        return most + 1;
    }
    // The distances from what has been seen of the longer text to each beginning of the shorter.
    std::vector<unsigned> row(shorter.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const char character : longer) {
        // `diagonal` keeps the value up and to the left, which the single row has already
        // overwritten. For "main" and "man" the row goes from 0 1 2 3 to 4 3 2 1, and the last
        // value, 1, is the distance.
        unsigned diagonal = row[0]++;
        for (std::size_t i = 1; i < row.size(); ++i) {
            const unsigned changed = diagonal + (character != shorter[i - 1]);
            diagonal = std::exchange(row[i], std::min({changed, row[i] + 1, row[i - 1] + 1}));
        }
        // The least value of a row never falls in later rows, so the result could not come back
        // down to `most`.
        if (const unsigned least = std::ranges::min(row); least > most) {
            return least;
        }
    }
    return row.back();
}

void mdb_fzy_strip_whitespace(std::string& text) {
    constexpr std::string_view cStripped = " -.'\"()#&";
    std::erase_if(text,
                  [&](char character) { return cStripped.find(character) != cStripped.npos; });
}

// The bitap algorithm: bit n of `reached[e]` says that the text so far ends in the first n
// characters of the pattern, with at most e errors.
std::optional<FuzzyMatch_t> mdb_fzy_grep(std::string_view text, std::string_view pattern,
                                         unsigned mostErrors) {
    // Bit 0 stands for the empty beginning, so 31 characters fill a 32-bit word.
    constexpr std::size_t cLongestPattern = 31;
    if (pattern.empty() || pattern.size() > cLongestPattern) {
        return pattern.empty() ? std::optional(FuzzyMatch_t()) : std::nullopt;
    }
    std::array<std::uint32_t, 256> places{};
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        places[static_cast<std::uint8_t>(pattern[i])] |= 2u << i;
    }
    std::vector<std::uint32_t> reached(std::min<std::size_t>(mostErrors, pattern.size()) + 1);
    // Before any text, e errors can stand for e missing characters, so bits 0 to e are set.
    for (unsigned errors = 0; errors < reached.size(); ++errors) {
        reached[errors] = (2u << errors) - 1;
    }
    for (std::size_t end = 1; end <= text.size(); ++end) {
        const std::uint32_t matching = places[static_cast<std::uint8_t>(text[end - 1])];
        // Bit 0 stays set without an error, which lets a match begin anywhere in the text.
        std::uint32_t withAnError = 1;
        for (unsigned errors = 0; errors < reached.size(); ++errors) {
            const std::uint32_t before = reached[errors];
            reached[errors] = (before << 1 & matching) | withAnError;
            // With one error allowed, "main" in "12 main" already matches at "mai": the end is 6,
            // so the start is 6 - 4 = 2.
            if ((reached[errors] >> pattern.size() & 1) != 0) {
                return FuzzyMatch_t{end - std::min(end, pattern.size()), errors};
            }
            // A character too many, a wrong one, one too few.
            withAnError = before | before << 1 | reached[errors] << 1;
        }
    }
    return std::nullopt;
}

std::vector<std::string_view> mdb_fzy_tokenize_string(std::string_view text) {
    constexpr std::string_view cSeparators = " ,;";
    std::vector<std::string_view> words;
    for (std::size_t start = 0; (start = text.find_first_not_of(cSeparators, start)) != text.npos;
         start += words.back().size()) {
        // After the last word find_first_of() gives npos, and substr() cuts the excess length down
        // to what is left.
        words.push_back(text.substr(start, text.find_first_of(cSeparators, start) - start));
    }
    return words;
}

std::string_view mdb_fzy_trim_string(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    // For a text of blanks only, npos + 1 wraps to 0 and the result is empty.
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

}  // namespace unt
