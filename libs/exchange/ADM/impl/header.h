#pragma once

#include <cstdint>
#include <vector>

#include "BIN/istream.h"
#include "BIN/ostream.h"

namespace adm {

// Which list of the database a file holds.
enum class List_t : std::uint16_t {
    Waypoints = 0,
    ProximityWaypoints = 1,
    Routes = 2,
    Tracks = 3,
    Last = Tracks
};

// What stands before the document in a file.
struct Header_t {
    static constexpr std::uint16_t cPresentVersion = 100;
    static constexpr std::uint16_t cLastKnownVersion = 199;
    static constexpr std::uint64_t cSize = 12;

    std::uint16_t version = cPresentVersion;
    List_t list = List_t::Waypoints;
    std::uint32_t documentSize = 0;
    std::uint32_t byteSum = 0;  // of the document, modulo 2 to the power of 32
};

bin::ostream& operator<<(bin::ostream& out, const Header_t& header);
bin::istream& operator>>(bin::istream& in, Header_t& header);

std::uint32_t ByteSum(const std::vector<char>& document);

}  // namespace adm
