#pragma once

#include <cstdint>

#include "UNT/core/bits/byte_reader.h"

// What the readers of lights, buoys and navigation aids share.
namespace unt {

inline constexpr std::uint16_t gcFullCircleBearing = 3600;  // bearings are in tenths of a degree
inline constexpr unsigned gcBearingBits = 12;

// Two bits tell how a period is stored: 0 not at all, 1 in two bytes, 2 in one, 3 in one less 256.
inline Status_t FetchPeriod(mdb_fbuf_type& in, std::uint32_t form, std::uint16_t& period) {
    if (!Bit(form, 1)) {
        return FetchIf(Bit(form, 0), in, period);
    }
    UNT_TRY(mdb_fbuf_fetch(in, period, 1));
    period |= Bits(form, 0, 1) << 8;
    return Status_t::Ok;
}

}  // namespace unt
