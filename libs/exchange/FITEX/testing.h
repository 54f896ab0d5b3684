#pragma once

#include <string>

#include "FITEX/fit/format.h"

// FIT files from literal bytes, for tests.

inline std::string FromHex(const std::string& digits) {  // blanks are ignored
    std::string packed = digits;
    std::erase(packed, ' ');
    std::string bytes;
    for (std::size_t at = 0; at < packed.size(); at += 2) {
        bytes += static_cast<char>(std::stoi(packed.substr(at, 2), nullptr, 16));
    }
    return bytes;
}

inline std::string WithChecksum(std::string bytes) {
    fit::AppendNumber(bytes, fit::Checksum(bytes), 2);
    return bytes;
}

// A whole file with the short header, in version 2.1.
inline std::string FitFileWith(const std::string& records) {
    std::string file = FromHex("0c 21 0000");
    fit::AppendNumber(file, records.size(), 4);
    return WithChecksum(file + ".FIT" + records);
}
