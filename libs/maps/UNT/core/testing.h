#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "UNT/core/file.h"
#include "support/fickle_file.h"

// For tests only: files out of literal bytes.
namespace unt::testing {

// Two digits a byte; blanks between bytes are passed over.
inline std::string Hex(std::string_view digits) {
    std::string bytes;
    for (std::size_t i = 0; (i = digits.find_first_not_of(' ', i)) != digits.npos; i += 2) {
        bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    }
    return bytes;
}

// The little-endian bytes of a number.
inline std::string Stored(std::uint64_t value, std::size_t size) {
    std::string bytes;
    for (; bytes.size() < size; value >>= 8) {
        bytes += static_cast<char>(value);
    }
    return bytes;
}

inline Bytes_t BytesOf(const std::string& bytes) {
    return {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()};
}

// The small page makes most reads cross one.
inline File_t FileOf(std::string bytes, unsigned pageSize = 3) {
    return File_t(std::make_unique<FickleFile_t>(std::move(bytes), pageSize));
}

}  // namespace unt::testing
