#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "UNT/index/file/header_tables.h"

namespace mdr {

// The header of a new file. What is not put into it stays 0.
class HeaderWriter_t {
public:
    explicit HeaderWriter_t(std::size_t length) : bytes(length) {}

    // Throws Exception_t for a value that does not fit.
    void Put(std::size_t at, std::uint32_t value, unsigned size);
    void Put(const unt::IndexTablePlace_t& place, const unt::Table_t& table) {
        Put(place.at, place.shape, table);
    }
    void Put(std::size_t at, unt::IndexTableShape_t shape, const unt::Table_t& table);
    void Put(std::size_t at, std::span<const std::uint8_t> field);

    std::vector<std::uint8_t> bytes;
};

}  // namespace mdr
