#pragma once

#include <cstdint>
#include <string>

#include "support/map_writer/network.h"

// What a node block says of its links.
namespace map_writer {

// Speed class, one-way, road class and toll, as both formats pack them.
int BasicAttributes(const Link_t& link);

std::string Format1LinkRecord(const Link_t& link, bool withRushHours);

// The parts of a format-2 block's header that come from its links.
struct LinkTables_t {
    // `headerAt` is the header's place in the node section.
    LinkTables_t(const Network_t& network, std::size_t block, std::int64_t headerAt, int nodeShift,
                 bool withRushHours);

    int flags = 0;  // of the block; only those that describe the records
    std::int64_t base = 0;
    int recordBits = 0;
    std::string records, types, classes;
    int optionMask1 = 0, optionMask2 = 0;
    std::string preferred, modifiers, markers;  // each with its head; empty when there is none
};

}  // namespace map_writer
