#pragma once

#include <map>
#include <string>
#include <vector>

namespace dxh {

// For each kind of data that the program understands, the formats in which it can read or write it.
// A device may name others; they do not count.
using KnownIdentifiers_t = std::map<std::wstring, std::vector<std::wstring>>;
KnownIdentifiers_t KnownIdentifiers();

}  // namespace dxh
