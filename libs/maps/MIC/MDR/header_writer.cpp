/*
 * Puts numbers into a header low byte first, and builds the description of a table from them:
 * offset and size, then the fields that its shape calls for. Since these all go through the number
 * writer, its check covers every field of a description.
 */
#include "MIC/MDR/header_writer.h"

#include <algorithm>

#include "MIC/MDR/exception.h"

namespace mdr {

void HeaderWriter_t::Put(std::size_t at, std::uint32_t value, unsigned size) {
    // Shifting a 32-bit value by 32 is undefined, so four-byte fields skip the test. Two bytes
    // take 65535, but 65536 throws.
    Check(size == 4 || value >> 8 * size == 0, L"the new header can't describe a table");
    for (unsigned i = 0; i < size; ++i) {
        bytes[at + i] = static_cast<std::uint8_t>(value >> 8 * i);
    }
}

void HeaderWriter_t::Put(std::size_t at, unt::IndexTableShape_t shape, const unt::Table_t& table) {
    using enum unt::IndexTableShape_t;
    const std::size_t more = at + 8;
    Put(at, table.ofs, 4);
    Put(at + 4, table.sz, 4);
    switch (shape) {
        case Section:
            break;
        case Coded:
            Put(more, table.flags, 1);
            break;
        case Flagged:
            Put(more, table.flags, 4);
            break;
        case Records:
        case Tokens:
            Put(more, table.rec_sz, 2);
            Put(more + 2, table.flags, 4);
            break;
        case WideRecords:
            Put(more, table.rec_sz, 4);
            Put(more + 4, table.flags, 4);
            break;
    }
}

void HeaderWriter_t::Put(std::size_t at, std::span<const std::uint8_t> field) {
    std::ranges::copy(field, bytes.begin() + at);
}

}  // namespace mdr
