#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Compares names that may be misspelt. Characters are bytes. No search by name uses it.
namespace unt {

// How many characters must be put in, taken out or changed to make one text the other. Once that is
// known to be more than `most`, some number above `most`. Only the first 255 characters count, and
// of a text that is to be stripped the first 159.
unsigned mdb_fzy_get_edit_distance(std::string_view a, bool stripA, std::string_view b, bool stripB,
                                   unsigned most);

// Takes out blanks, and the punctuation that names have.
void mdb_fzy_strip_whitespace(std::string& text);

struct FuzzyMatch_t {
    std::size_t start = 0;  // a pattern's length before its end, but not before the text
    unsigned errors = 0;

    friend bool operator==(const FuzzyMatch_t&, const FuzzyMatch_t&) = default;
};

// The match with at most so many errors that ends first. A pattern of more than 31 characters has
// none.
std::optional<FuzzyMatch_t> mdb_fzy_grep(std::string_view text, std::string_view pattern,
                                         unsigned mostErrors);

// The words between blanks, commas and semicolons.
std::vector<std::string_view> mdb_fzy_tokenize_string(std::string_view text);

// The text without the blanks at its ends.
std::string_view mdb_fzy_trim_string(std::string_view text);

}  // namespace unt
