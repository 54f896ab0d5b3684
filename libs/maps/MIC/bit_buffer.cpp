#include "MIC/bit_buffer.h"

#include <algorithm>

namespace UTL {

// `take` gives the next bits of the value, at their place in a byte of which `used` are taken.
template <typename Take>
unsigned bit_buffer::Append(unsigned bits, Take take) {
    unsigned begun = 0;
    while (bits > 0) {
        const unsigned used = mBitCount % 8;
        const unsigned count = std::min(8 - used, bits);
        bits -= count;
        begun += used == 0;
        if (mKeep == Keep_t::Bytes) {
            if (used == 0) {
                mBytes.push_back(0);
            }
            mBytes.back() |= take(used, count, bits);
        }
        mBitCount += count;
    }
    return begun;
}

unsigned bit_buffer::append_value(std::uint32_t value, unsigned bits) {
    if (mOrder == Order_t::HighestFirst) {
        return reverse_append_value(value, bits);
    }
    return Append(bits, [&](unsigned used, unsigned count, unsigned) {
        const std::uint32_t part = value & ((1u << count) - 1);
        value >>= count;
        return static_cast<std::uint8_t>(part << used);
    });
}

unsigned bit_buffer::reverse_append_value(std::uint32_t value, unsigned bits) {
    return Append(bits, [&](unsigned used, unsigned count, unsigned left) {
        const std::uint32_t part = value >> left & ((1u << count) - 1);
        return static_cast<std::uint8_t>(part << (8 - used - count));
    });
}

void bit_buffer::clear_lead_bytes(std::size_t count) {
    count = std::min<std::size_t>(count, (mBitCount + 7) / 8);
    mBitCount -= std::min<std::uint64_t>(std::uint64_t{8} * count, mBitCount);
    mBytes.erase(mBytes.begin(), mBytes.begin() + std::min(count, mBytes.size()));
}

}  // namespace UTL
