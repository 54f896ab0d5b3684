#pragma once

#include <string>

#include "UDB/waypoints/symbol.h"

// What `sym` holds. The names are English in every language.
namespace gpxex {

std::wstring SymbolName(udb::Symbol_t symbol);          // "Symbol 500" for one without a name
udb::Symbol_t SymbolForName(const std::wstring& name);  // the blue flag for an unknown name

}  // namespace gpxex
