#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace UTL {

// Appends fields of 0 to 32 bits to a row of bytes. The engine's readers of packed tables take them
// in the same order.
class bit_buffer {
public:
    enum class Order_t {
        LowestFirst,   // a field's lowest bit goes into the lowest free bit of a byte
        HighestFirst,  // its highest bit into the highest free one
    };
    enum class Keep_t { Bytes, OnlyTheCount };

    explicit bit_buffer(Order_t order = Order_t::LowestFirst, Keep_t keep = Keep_t::Bytes)
        : mOrder(order), mKeep(keep) {}

    // Ignores the bits of `value` above `bits`, and answers how many bytes it began.
    unsigned append_value(std::uint32_t value, unsigned bits);
    unsigned reverse_append_value(std::uint32_t value, unsigned bits);

    // Fills the last byte up with zeros.
    void pad() { append_value(0, FreeBits()); }

    // Drops bytes that the caller has stored elsewhere; a partly filled one may stay as the first.
    void clear_lead_bytes(std::size_t count);

    std::uint64_t bit_count() const { return mBitCount; }
    std::size_t whole_bytes() const { return mBitCount / 8; }
    // The free bits of the last one are 0.
    const std::vector<std::uint8_t>& bytes() const { return mBytes; }

private:
    unsigned FreeBits() const { return -mBitCount % 8; }
    template <typename Take>
    unsigned Append(unsigned bits, Take take);

    Order_t mOrder;
    Keep_t mKeep;
    std::uint64_t mBitCount = 0;
    std::vector<std::uint8_t> mBytes;
};

}  // namespace UTL
