#pragma once

#include <cstddef>
#include <string_view>

// Compares and searches texts in the system format, which belong to no map: the order is Unicode's
// for no particular language. Level 0 tells letters apart, 1 accents, 2 case and 3 the rest; above
// that, code points decide between texts that are still equal.
namespace unt {

// -1, 0 or 1, by the first `count` characters of each.
int MDB_chr_utf16_strncmp(std::wstring_view left, std::wstring_view right, std::size_t count,
                          unsigned level);

// Compares like MDB_chr_utf16_strncmp(), but gives 0 whenever the text begins with what equals the
// first `count` characters of the pattern, however many characters that takes there.
int MDB_chr_utf16_search_strncmp(std::wstring_view text, std::wstring_view pattern,
                                 std::size_t count, unsigned level);

// Where the pattern first occurs; npos when it doesn't.
std::size_t MDB_chr_utf16_strstr(std::wstring_view text, std::wstring_view pattern, unsigned level);

}  // namespace unt
