#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "UNT/index/file/work_area.h"

namespace mdr {

// Year (two bytes), month, day, hour, minute, second.
using Date_t = std::array<std::uint8_t, 7>;
Date_t Now();

// What the header of a new index tells. What no step sets, the index does not have.
struct NewIndex_t : unt::IndexTables_t {
    Date_t created = {};
    std::uint32_t delims_ofs = 0;         // the characters that part words, closed by a zero
    std::uint32_t hdr_text_ofs = 0;       // the characters that the name filters know
    std::uint32_t more_japan_levels = 0;  // bytes of `japan_levels` that its size leaves out
};

inline constexpr std::uint32_t gcHeaderLength = 772;

// The header's bytes. Signature, code page and sort order are those of the source. Throws
// Exception_t when a description does not fit into its fields.
std::vector<std::uint8_t> MakeHeader(const unt::File_t& source, const NewIndex_t& index);
// The header of a companion file, which has only maps and features. Throws like MakeHeader().
std::vector<std::uint8_t> MakeCompanionHeader(const NewIndex_t& index);

}  // namespace mdr
