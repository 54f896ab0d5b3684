#include "MIC/bit_buffer.h"

#include <gtest/gtest.h>

namespace {

using UTL::bit_buffer;
using Bytes_t = std::vector<std::uint8_t>;

TEST(BitBuffer, PutsTheLowestBitFirst) {
    bit_buffer buffer;
    EXPECT_EQ(1u, buffer.append_value(5, 3));
    EXPECT_EQ(1u, buffer.append_value(0x7F, 7));
    EXPECT_EQ(0u, buffer.append_value(9, 0));
    EXPECT_EQ((Bytes_t{0xFD, 0x03}), buffer.bytes());
    EXPECT_EQ(10u, buffer.bit_count());
    buffer.pad();
    EXPECT_EQ(4u, buffer.append_value(0x12345678, 32));
    EXPECT_EQ((Bytes_t{0xFD, 0x03, 0x78, 0x56, 0x34, 0x12}), buffer.bytes());
}

TEST(BitBuffer, PutsTheHighestBitFirstIfAsked) {
    bit_buffer buffer(bit_buffer::Order_t::HighestFirst);
    buffer.append_value(5, 3);
    EXPECT_EQ((Bytes_t{0xA0}), buffer.bytes());
    buffer.append_value(0x1FF02, 9);  // only the low bits count: 1 0000 0010
    EXPECT_EQ((Bytes_t{0xB0, 0x20}), buffer.bytes());
}

TEST(BitBuffer, LetsGoOfStoredBytes) {
    bit_buffer buffer;
    buffer.append_value(0x30201, 20);
    buffer.clear_lead_bytes(2);  // all whole ones; the open one stays
    EXPECT_EQ(4u, buffer.bit_count());
    buffer.append_value(0xF, 4);
    EXPECT_EQ((Bytes_t{0xF3}), buffer.bytes());
    buffer.clear_lead_bytes(5);
    EXPECT_EQ(0u, buffer.bit_count());
    buffer.append_value(7, 8);
    EXPECT_EQ((Bytes_t{7}), buffer.bytes());
}

TEST(BitBuffer, MayOnlyCount) {
    bit_buffer buffer(bit_buffer::Order_t::LowestFirst, bit_buffer::Keep_t::OnlyTheCount);
    EXPECT_EQ(5u, buffer.append_value(1, 32) + buffer.append_value(1, 1));
    EXPECT_EQ(33u, buffer.bit_count());
    EXPECT_TRUE(buffer.bytes().empty());
}

}  // namespace
