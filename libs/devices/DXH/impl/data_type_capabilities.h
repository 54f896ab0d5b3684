#pragma once

#include <optional>
#include <string>
#include <vector>

#include "DXH/capability.h"
#include "DXH/description/known_identifiers.h"

namespace dxh {

// A kind of data in a description file, with the files that carry it.
struct DataTypeFiles_t {
    struct File_t {
        std::optional<std::wstring> format;
        bool goesToDevice = false;
        bool comesFromDevice = false;
    };

    std::wstring name;
    std::vector<File_t> files;
};

// What a kind of data lets a device do. Only files of a known format count, and those that name
// none. The version is that of the description file.
Capabilities_t CapabilitiesOf(const DataTypeFiles_t& dataType, const KnownIdentifiers_t& known,
                              int version);

}  // namespace dxh
