#pragma once

#include <map>
#include <string>

#include "DOC/fwd.h"

namespace udb {

// What the map shows of a waypoint. Devices and exchange formats know only the first three.
enum class DisplayMode_t : int {
    SymbolOnly = 0,
    SymbolAndName = 1,
    SymbolAndDescription = 2,
    Thumbnail = 3,
    ThumbnailAndName = 4,
    NameOnly = 5,
    Last = NameOnly
};

// The names of the modes in the user's language.
const std::map<DisplayMode_t, std::wstring>& DisplayModeTable();

// Stored in 32 bits. A number that is no mode fails the stream. Before version 110 the symbol takes
// the place of the thumbnail.
doc::Output_t& operator<<(doc::Output_t& out, const DisplayMode_t& mode);
doc::Input_t& operator>>(doc::Input_t& in, DisplayMode_t& mode);

}  // namespace udb
