#pragma once

#include <string>

#include "DOC/info.h"

// The headers of the user's data files, and what people are told about versions.
namespace udb {

// Waypoints, routes and tracks have had their present form since this data version. Reading or
// writing one in an older document ends the process: whoever opens a file checks its version.
inline constexpr unsigned short gcOldestRecordVersion = 144;

const doc::Info_t& DatabaseInfo();  // of everything written today
// The latest version of the format that users know by a number: see ExternalUdbVersion().
const doc::Info_t& DocInfo();
// The version before that of DocInfo().
const doc::Info_t& PreviousInfo();
// The header for the lists of map products on devices.
const doc::Info_t& KvxInfo();

// Whether a file begins with the magic number of these headers.
bool IsKvxOrUdbFile(const std::wstring& path);

// "1", "2" or "3". Only for headers of one of those three versions; others end the process.
std::wstring ExternalUdbVersion(const doc::Info_t& info);

const std::wstring& PreviousVersionMessage();
const std::wstring& FutureVersionMessage();

}  // namespace udb
