#pragma once

#include <cstdint>
#include <string>

#include "support/map_writer/network.h"

// What a road says of house numbers, towns and postal codes.
namespace map_writer {

bool HasAddresses(const Link_t& link);

// The addresses in format 1 that lie before the pointer into NOD.
std::string ClassicAddresses(const Tile_t& tile, const Link_t& link);
// The addresses in format 1 that lie behind the pointer into NOD: the extra lists and the extended
// stream, with their bits of the pointer's byte.
std::string ClassicExtraAddresses(const Link_t& link, int& flags);

// The addresses in format 2, with their size.
std::string PackedAddresses(const Tile_t& tile, const Link_t& link);

// The first of a road's `towns` or `codes`, which format 2 keeps in the street index; 0 for none.
std::int64_t FirstPlace(const Link_t& link, const std::string& option);

}  // namespace map_writer
