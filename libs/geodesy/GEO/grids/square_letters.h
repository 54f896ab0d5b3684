#pragma once

#include <optional>
#include <string_view>

// Letters for squares that are five wide and five high, from the south-west corner on: V to Z, Q to
// U, L to P, F to K and A to E. There is no I.
namespace geo::impl {

inline constexpr std::wstring_view gcSquareLetters = L"VWXYZQRSTULMNOPFGHJKABCDE";

struct Square_t {
    int column;
    int row;
};

// Columns and rows wrap around after the fifth.
constexpr wchar_t SquareLetter(const Square_t& square) {
    return gcSquareLetters[square.row % 5 * 5 + square.column % 5];
}

constexpr std::optional<Square_t> FindSquare(wchar_t letter) {
    const int index = static_cast<int>(gcSquareLetters.find(letter));
    return index < 0 ? std::nullopt : std::optional(Square_t{index % 5, index / 5});
}

}  // namespace geo::impl
