#pragma once

#include <random>
#include <string>

// Content in which a misplaced piece shows. The same for the same size.
inline std::string VariedBytes(std::size_t size) {
    std::minstd_rand random(static_cast<unsigned int>(size) + 1);
    std::string bytes(size, '\0');
    for (char& byte : bytes) {
        byte = static_cast<char>(random() >> 8);
    }
    return bytes;
}
