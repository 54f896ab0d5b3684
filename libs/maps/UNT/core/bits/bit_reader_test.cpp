#include "UNT/core/bits/bit_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;

TEST(BitReader, EachOrderAgreesWithReadingBitByBitWhileTheFileIsReadElsewhere) {
    std::mt19937 random(1);
    std::string bytes(700, 0);
    std::ranges::generate(bytes, [&] { return static_cast<char>(random()); });
    const std::size_t bitCount = bytes.size() * 8;

    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        const File_t file = FileOf(bytes, pageSize);
        mdb_fbitbuf_tag_type lowest, inMemory, highest, backward;
        ASSERT_EQ(Ok, mdb_fbitbuf_init(file, 0, 3, lowest));
        ASSERT_EQ(Ok, mdb_fbitbuf_init(BytesOf(bytes), 0, 3, inMemory));
        highest = lowest;
        ASSERT_EQ(Ok, mdb_fbitbuf_turn_highest_first(highest));
        ASSERT_EQ(Ok, mdb_fbitbuf_rev_init(file, bytes.size() - 1, 3, backward));

        for (std::size_t at = 3; at < bitCount;) {
            ASSERT_EQ(at, mdb_fbitbuf_tell_bit_pos(lowest));
            const unsigned width = std::min<std::size_t>(random() % 33, bitCount - at);
            std::array<std::uint32_t, 4> expected{}, read{};
            for (unsigned i = 0; i < width; ++i, ++at) {
                expected[1] = expected[0] |= (bytes[at / 8] >> at % 8 & 1u) << i;
                expected[2] = expected[2] * 2 + (bytes[at / 8] >> (7 - at % 8) & 1);
                expected[3] = expected[3] * 2 + (bytes.rbegin()[at / 8] >> (7 - at % 8) & 1);
            }
            ASSERT_EQ(Ok, mdb_fbitbuf_fetch(lowest, read[0], width));
            ASSERT_EQ(Ok, mdb_fbitbuf_fetch(inMemory, read[1], width));
            ASSERT_EQ(Ok, mdb_fbitbuf_fetch_rev(highest, read[2], width));
            ASSERT_EQ(Ok, mdb_fbitbuf_rev_fetch(backward, read[3], width));
            ASSERT_EQ(expected, read) << "before bit " << at;
        }
        std::uint32_t value = 0;
        EXPECT_EQ(Failure, mdb_fbitbuf_fetch(lowest, value, 1));
        EXPECT_EQ(Failure, mdb_fbitbuf_fetch(inMemory, value, 1));
        EXPECT_EQ(Failure, mdb_fbitbuf_fetch_rev(highest, value, 1));
        EXPECT_EQ(Failure, mdb_fbitbuf_rev_fetch(backward, value, 1));
    }
}

TEST(BitReader, PrependsAndSeeks) {
    mdb_fbitbuf_tag_type reader;
    std::uint32_t value = 0;
    ASSERT_EQ(Ok, mdb_fbitbuf_init(FileOf(Hex("ff 21 43 65 87 a9")), 0, 3, reader));
    mdb_fbitbuf_prepend(reader, 0xFC, 4);
    EXPECT_EQ(Failure, mdb_fbitbuf_fetch(reader, value, 33));
    EXPECT_EQ(Ok, mdb_fbitbuf_fetch(reader, value, 32));
    EXPECT_EQ(0x7654321Cu, value);

    EXPECT_EQ(Ok, mdb_fbitbuf_seek_bit_pos(reader, 12));
    EXPECT_EQ(Ok, mdb_fbitbuf_fetch(reader, value, 8));
    EXPECT_EQ(0x32u, value);
    EXPECT_EQ(Failure, mdb_fbitbuf_seek_bit_pos(reader, 48));
}

TEST(VarFields, EveryReaderDecodesNumbersAndRefusesCutOnes) {
    const std::pair<const char*, std::uint32_t> cases[] = {
        {"03", 1},         {"ff", 127},          {"06 01", 65},
        {"fe ff", 0x3FFF}, {"0c 02 03", 0x6041}, {"08 02 03 84", 0x10806041},
    };
    for (const auto& [digits, expected] : cases) {
        for (const bool isCut : {false, true}) {
            SCOPED_TRACE(digits);
            const std::string bytes = Hex(digits).substr(0, Hex(digits).size() - isCut);
            const Status_t status = isCut ? Failure : Ok;
            std::array<std::uint32_t, 3> read{};
            std::uint8_t length = 0;
            mdb_fbitbuf_tag_type bits;
            mdb_fbuf_type reader{FileOf(bytes)};
            EXPECT_EQ(status, mdb_fbuf_get_var_sz_fld(reader, read[0], length));
            (void)mdb_fbitbuf_init(reader.file, 0, 0, bits);
            EXPECT_EQ(status, mdb_fbitbuf_get_var_sz(bits, read[1]));
            (void)mdb_fbitbuf_rev_init(FileOf({bytes.rbegin(), bytes.rend()}), bytes.size() - 1, 0,
                                       bits);
            EXPECT_EQ(status, mdb_fbitbuf_rev_get_var_sz(bits, read[2]));
            if (!isCut) {
                EXPECT_EQ((std::array{expected, expected, expected}), read);
                EXPECT_EQ(bytes.size(), length);
            }
        }
    }
}

TEST(VarFields, SmallHeadersAndGlobalFields) {
    mdb_fbuf_type reader{FileOf(Hex("1a  f5 c8  07 32 ab"))};
    for (const sm_var_sz_type expected :
         {sm_var_sz_type{3, 1, 2}, {200, 61, 6}, {0xAB3, 0x81, 10}}) {
        sm_var_sz_type header;
        EXPECT_EQ(Ok, mdb_fbuf_get_sm_var_sz_fld(reader, header));
        EXPECT_EQ(expected, header);
    }
    EXPECT_EQ(3u + 2 + 1, mdb_get_gbl_flds(0xC0000801));
}

TEST(BitReader, SkipsFieldsBackwardsAsFarAsTheFileGoes) {
    // From the end: a size of 5 and its bytes, a header of size 1 and its byte, then a size of 2.
    mdb_fbitbuf_tag_type reader;
    ASSERT_EQ(Ok,
              mdb_fbitbuf_rev_init(FileOf(Hex("eeee 05  ee 08  eeeeeeeeee 0b")), 10, 0, reader));
    EXPECT_EQ(Ok, mdb_fbitbuf_rev_skip_var_sz(reader));
    EXPECT_EQ(4u, mdb_fbitbuf_rev_tell(reader));
    EXPECT_EQ(Ok, mdb_fbitbuf_rev_skip_sm_var_sz(reader));
    EXPECT_EQ(2u, mdb_fbitbuf_rev_tell(reader));
    EXPECT_EQ(Failure, mdb_fbitbuf_rev_skip_var_sz(reader));
}

}  // namespace
}  // namespace unt
