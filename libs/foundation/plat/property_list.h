#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "plat/value.h"

namespace plat {

// Reads and writes XML property lists (the format of python's plistlib and of desktop settings).
//
// Reading connects to nothing, whatever address the document type names. It gives nothing for a
// text that is no property list.
std::optional<Value> ReadPropertyList(std::string_view xml);
std::string WritePropertyList(const Value& value);

// The XML parser library is started and stopped by whoever needs it, and its own count of that is
// not guarded: hold this lock while starting, stopping, or using it without a hold of your own.
std::recursive_mutex& ParserLibraryMutex();

}  // namespace plat
