#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "UNT/core/filter.h"

// Feature types as our tables write them: groups with blanks between. A group is a list of types in
// hexadecimal, and behind a slash perhaps a list of their subtypes in decimal; without, it means
// every subtype:
//
//     "4C,4E-51 2F+110/12,13"    all of 0x4C and of 0x4E to 0x51; 12 and 13 of 0x2F and of 0x110
namespace mpl {

struct TypeGroup_t {
    std::vector<std::uint16_t> types;
    std::vector<std::uint8_t> subtypes;  // none: every one
};

std::vector<TypeGroup_t> TypesIn(std::string_view list);

Filter_t FilterOf(Filter_t::Clusive_t mode, std::string_view list);

}  // namespace mpl
