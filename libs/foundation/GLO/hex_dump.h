#pragma once

#include <ostream>
#include <span>

namespace glo {

// Writes a hex dump, 16 bytes a line: the offset of the first, the bytes, and behind them, when
// asked for, the same as ASCII text with "." for blanks, symbols and what cannot be printed.
//
//     0010: 41 42 00                                         AB.
void HexValueDump(std::span<const unsigned char> bytes, std::wostream& out, bool withText);

}  // namespace glo
