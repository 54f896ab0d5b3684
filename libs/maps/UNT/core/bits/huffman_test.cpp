#include "UNT/core/bits/huffman.h"

#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using namespace testing;
using namespace std::string_literals;
using enum Status_t;

// Both say: A is 1, B is 01, C is 001, and the zero byte is 000.
const std::string cBySearch = Hex("25 00 03 03 08 09  000300 020202 040103  00434241");
const std::string cByLookup = Hex("25 02 03 01 08 05  000300  0000 0542 0341 0341  0043");

// The bytes, or "refused" or "undecodable".
std::string Unpack(const std::string& record, const std::string& source, std::size_t size,
                   UnpackUntil_t until = UnpackUntil_t::Full, std::uint64_t* bits = nullptr) {
    MDB_huffman_tbl_type table;
    if (ParseHuffmanTable(BytesOf(record), table) != Ok) {
        return "refused";
    }
    (void)mdb_check_huffman_duplicates(table);
    std::vector<std::uint8_t> bytes(size);
    Unpacked_t result;
    if (mdb_unpack_huffman(bytes, until, table, BytesOf(source), result) != Ok) {
        return "undecodable";
    }
    if (bits) {
        *bits = result.consumed_bits;
    }
    return {bytes.begin(), bytes.begin() + result.size};
}

TEST(Huffman, StopsWhenFullAtAZeroOrWhereNoWholeCodeIsLeft) {
    const std::string source = Hex("a6 3c");  // 1 01 001 1 000 1 1 1 1 00
    for (const std::string& record : {cBySearch, cByLookup}) {
        std::uint64_t bits = 0;
        EXPECT_EQ("ABCA\0"s, Unpack(record, source, 10, UnpackUntil_t::Zero, &bits));
        EXPECT_EQ(10u, bits);
        EXPECT_EQ("ABCA\0AAAA"s, Unpack(record, source, 10, UnpackUntil_t::Full, &bits));
        EXPECT_EQ(14u, bits);
        EXPECT_EQ("AB", Unpack(record, source, 2));
        EXPECT_EQ("", Unpack(record, "", 2));
    }
}

TEST(Huffman, SymbolsOfOtherWidthsFillBytesLowestBitFirst) {
    // Two codes of one bit, for the packed symbols 1 and 4, then 0xABC and 0x123.
    EXPECT_EQ(Hex("41 14"), Unpack(Hex("13 10 01 01 04 05  000100  41"), Hex("60"), 2));
    EXPECT_EQ(Hex("23 c1 ab"), Unpack(Hex("17 10 01 01 0c 05  000100  bc3a12"), Hex("80"), 3));
    // Codes of 32 bits, for symbols of two bytes.
    EXPECT_EQ("cdab", Unpack(Hex("1f 00 20 01 10 05  feffffff2000  61626364"),
                             Hex("ffffffff fffffffe"), 4));
}

TEST(Huffman, RefusesDamagedTablesAndCodesThatAreNotInThem) {
    const std::pair<const char*, const char*> cases[] = {
        {"23 00 03 03 08 09  000300 020202 040103  00434241", "refused"},  // ends in the symbols
        {"27 00 03 03 08 09  000300 020202 040103  00434241", "refused"},  // longer than its bytes
        {"13 00 00 01 08 03  0100  4141", "refused"},                      // no longest code
        {"1b 00 01 01 21 03  000100  4141414141", "refused"},              // 33 bits a symbol
        {"13 00 01 01 08 03  000100  41", "undecodable"},                  // 1 is an unused code
        {"13 00 01 01 08 03  000000  41", "undecodable"},                  // a code of no bits
        {"13 00 01 01 08 03  000200  41", "undecodable"},  // longer than the longest
        {"13 01 01 00 08 01  0141 0141", "undecodable"},   // no bits, by lookup
    };
    for (const auto& [record, expected] : cases) {
        EXPECT_EQ(expected, Unpack(Hex(record), Hex("40"), 8)) << record;
    }
    EXPECT_EQ("AAAAAAAA", Unpack(Hex("13 00 01 01 08 03  000100  41"), Hex("00"), 8));

    for (const std::string& record : {cBySearch, cByLookup}) {
        ForEachDamaged(record, [](const std::string& bytes) { Unpack(bytes, Hex("a63c51"), 99); });
    }
}

TEST(Huffman, FindsRepeatedSymbols) {
    const auto repeats = [](const std::string& record) {
        MDB_huffman_tbl_type table;
        EXPECT_EQ(Ok, ParseHuffmanTable(BytesOf(record), table));
        return mdb_check_huffman_duplicates(table);
    };
    EXPECT_FALSE(repeats(cByLookup));
    EXPECT_TRUE(repeats(Hex("25 02 03 01 08 05  000300  0000 0542 0341 0341  0041")));
    EXPECT_TRUE(repeats(Hex("13 20 01 01 08 03  000100  41")));
}

}  // namespace
}  // namespace unt
