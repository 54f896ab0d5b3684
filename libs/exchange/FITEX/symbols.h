#pragma once

#include <cstdint>
#include <map>

#include "UDB/waypoints/symbol.h"

// FIT files number the symbols of waypoints in a way of their own.
namespace fitex {

udb::Symbol_t SymbolForNumber(std::uint16_t number);  // the blue flag for an unknown one

// The number that each symbol is written as. Many symbols have none.
const std::map<udb::Symbol_t, std::uint16_t>& SymbolImageMap();

}  // namespace fitex
