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

// Xerces-C counts its initialisations without a lock. Hold this mutex while you initialise or
// terminate it, and while you use it without having initialised it yourself.
std::recursive_mutex& ParserLibraryMutex();

}  // namespace plat
