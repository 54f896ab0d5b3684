#pragma once

#include <map>
#include <string>

#include "DOC/fwd.h"

namespace udb {

// The picture that marks a waypoint. Only the numbers that the code speaks of have names here. What
// the others show is told by the texts (udb.strings): look there before you add one.
enum class Symbol_t : int {
    FirstBuiltIn = 0,
    Dot = 18,  // of via points, and in the place of symbols that an old file can't hold
    Geocache = 117,
    GeocacheFound = 118,
    BlueFlag = 141,  // of a new waypoint
    LastBuiltIn = 265,
    FirstCustom = 500,  // the user's own pictures
    LastCustom = 563
};

// Whether the number is that of a built-in or a custom symbol.
bool IsValid(Symbol_t symbol);

// Whether it may only stand for a symbol that a device or a file doesn't know.
constexpr bool StandsForUnknown(Symbol_t symbol) {
    return symbol == Symbol_t::Dot || symbol == Symbol_t::BlueFlag;
}

// For each symbol the key of its name in the text table "udb".
const std::map<Symbol_t, std::wstring>& SymbolImageMap();

// Stored in 32 bits. A number that is no symbol is written as BlueFlag; reading one fails the
// stream.
doc::Output_t& operator<<(doc::Output_t& out, const Symbol_t& symbol);
doc::Input_t& operator>>(doc::Input_t& in, Symbol_t& symbol);

}  // namespace udb
