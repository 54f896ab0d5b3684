#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "BIN/stringstream.h"

// Update files as devices take them, put together from their pieces:
//
//     gcUpdateFileHeader + UpdateRegion(12, "boot") + UpdateRegion(14, "system")

inline std::string UpdateRecord(char type, const std::string& content) {
    bin::stringstream frame;
    frame << static_cast<std::uint32_t>(content.size()) << type;
    return frame.str() + content;
}

// The delay is in milliseconds. The size can be told wrong.
inline std::string UpdateRegion(std::uint16_t id, const std::string& data, std::uint32_t delay = 0,
                                std::optional<std::uint32_t> size = std::nullopt) {
    bin::stringstream fields;
    fields << id << delay << size.value_or(static_cast<std::uint32_t>(data.size()));
    return UpdateRecord('R', fields.str() + data);
}

inline const std::string gcUpdateFileHeader =
    std::string("KvZx\x64\0", 6) + UpdateRecord('D', std::string("\x64\0", 2));
