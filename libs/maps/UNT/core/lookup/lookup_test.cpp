#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "UNT/core/lookup/name_filter.h"
#include "UNT/core/lookup/perfect_hash.h"
#include "UNT/core/lookup/range_search.h"
#include "UNT/core/lookup/sid_file.h"
#include "UNT/core/testing.h"
#include "support/damaged_input.h"
#include "support/folder_host.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using enum mdb_bscf_rslt_type;

TEST(RangeSearch, AgreesWithTheStandardSearchAndProbesTheFirstMatchLast) {
    const std::vector<int> table{1, 1, 1, 1, 1, 3, 5, 5, 7, 7, 7, 7, 7, 7, 9};
    for (int size = 0; size <= std::ssize(table); ++size) {
        for (int key = 0; key <= 10; ++key) {
            std::int32_t probed = -1;
            std::int32_t start = -1;
            const auto compare = [&](std::int32_t index) {
                probed = index;
                return table.at(index) == key ? Match : table[index] > key ? After : Before;
            };
            const auto [first, end] = std::equal_range(table.begin(), table.begin() + size, key);
            EXPECT_EQ(end - first, mdb_binary_search(compare, 0, size - 1, start));
            EXPECT_EQ(first - table.begin(), start);
            EXPECT_TRUE(first == end || probed == start);
        }
    }
}

TEST(RangeSearch, StopsAtAnyProbeAndReachesTheHighestIndex) {
    std::int32_t start = 0;
    for (int probes : {0, 1, 2, 3, 4}) {
        EXPECT_EQ(0u, mdb_binary_search([&](int) { return probes-- ? Match : Stop; }, 0, 6, start));
    }
    constexpr std::int32_t cLast = std::numeric_limits<std::int32_t>::max();
    EXPECT_EQ(1u,
              mdb_binary_search([](int i) { return i < cLast ? Before : Match; }, 0, cLast, start));
    EXPECT_EQ(cLast, start);
}

TEST(NameFilter, GivesTheSameEntriesFromFileAndMemory) {
    EXPECT_EQ(177670u, MDB_blm_get_hash_code("a"));
    EXPECT_EQ(5381u * 33 + 0xE9, MDB_blm_get_hash_code("\xE9"));

    const File_t file = FileOf(Hex("ff 12 34 56"));
    MDB_blm_filters_type filters{NameFilter_t{1, 3, 2, {}}, {1, 0, 0, {}}, {1, 0xFFFFFFFF, 0, {}}};
    for (int loaded = 0; loaded < 2; ++loaded) {
        const File_t source = loaded ? File_t() : file;
        EXPECT_EQ(0x03, MDB_blm_lookup_hash_code(filters, source, 0xF2, 0));
        EXPECT_EQ(0x56, MDB_blm_lookup_hash_code(filters, source, 0x0D, 0));
        EXPECT_EQ(0, MDB_blm_lookup_hash_code(filters, source, 6, 0));
        EXPECT_EQ(Ok, MDB_blm_open_filter(filters, source, 0));
    }
    EXPECT_EQ(NotFound, MDB_blm_open_filter(filters, file, 1));
    EXPECT_EQ(Failure, MDB_blm_open_filter(filters, file, 2));
    EXPECT_EQ(Failure, MDB_blm_open_filter(filters, file, 3));
    EXPECT_EQ(0x01, MDB_blm_lookup_hash_code(filters, file, 1 << 23, 2));
    EXPECT_EQ(0, MDB_blm_lookup_hash_code(filters, file, 1 << 22, 2));
}

const std::string cSid =
    "BRELKO SID" + Hex("1c000000  0400 2a000000 31000000 0a 0b 02 35000000 01020304050607 "
                       "39000000  03000000 4d6170  00000000  ffffff7f");

TEST(SidFile, IsBorrowedFromTheHostAndAlwaysGivenBack) {
    const std::string withShortHeader = std::string(cSid).replace(10, 1, "\x0A");
    FolderHost_t host({{"A.SID", cSid}, {"B.SID", withShortHeader}, {"C.SID", cSid.substr(0, 30)}},
                      3);
    MDB_sid_wa_type wa;
    std::string text;
    ASSERT_EQ(Ok, MDB_sid_open_wa(host, 0, wa));
    EXPECT_EQ(std::tuple(4, 2, 7, 0x39u),
              std::tuple(wa.sid_type, wa.body_version, wa.sid_rsvd17.back(), wa.body_hdr_ofs));
    EXPECT_EQ(Ok, MDB_sid_get_file_description_str(wa, text));
    EXPECT_EQ("Map", text);
    EXPECT_EQ(Ok, MDB_sid_get_part_number_str(wa, text));
    EXPECT_EQ("", text);
    EXPECT_EQ(Failure, MDB_sid_get_copyright_str(wa, text));
    EXPECT_EQ(Ok, MDB_sid_close_wa(host, wa));

    ASSERT_EQ(Ok, MDB_sid_open_wa(host, 1, wa));
    EXPECT_EQ(std::tuple(1, 0x31u, 0, 0u),
              std::tuple(wa.hndl, wa.part_num_ofs, wa.sid_b10, wa.body_hdr_ofs));
    EXPECT_EQ(Ok, MDB_sid_close_wa(host, wa));

    EXPECT_EQ(Failure, MDB_sid_open_wa(host, 2, wa));
    EXPECT_EQ(Failure, MDB_sid_open_wa(host, 3, wa));
    EXPECT_FALSE(wa.file);
    EXPECT_EQ(0u, host.LentSidFiles());
}

TEST(PerfectHash, HashesGiveTheKnownValues) {
    EXPECT_EQ(0xBD49D10Du, MDB_mph_lookup({}, 0));
    EXPECT_EQ(0x251E4793u, MDB_mph_lookup(BytesOf("abc"), 0));
    EXPECT_EQ(0x0B1B3EA5u, MDB_mph_lookup(BytesOf("abcdefghijkl"), 0));

    std::vector<std::uint8_t> key;
    while (key.size() < 63) {
        key.push_back(key.size());
    }
    std::array<std::uint32_t, 8> state{1, 2, 3, 4, 5, 6, 7, 8};
    MDB_mph_checksum(key, state);
    EXPECT_EQ(std::tuple(0x4DBA461Du, 0x9E1AF380u), std::tuple(state.front(), state.back()));
}

// Behind a byte of something else. The second table is 8, 16, 32; the first 2, 2, 0, 1.
std::string HashTable(std::uint8_t kind, std::uint32_t alen, std::uint32_t keys) {
    return Hex("ff") + Stored(kind, 1) + Stored(0, 4) + Stored(alen, 4) + Stored(4, 4) +
           Stored(keys, 4) +
           Hex("06000000 02000000 29000000  04000000 01000000 2f000000  080010002000 02020001");
}

std::pair<Status_t, std::uint32_t> IndexOfAbc(const std::string& table, std::uint16_t version = 1) {
    MDB_mph_wa_type wa;
    std::uint32_t index = 0;
    Status_t status = MDB_mph_open_wa(FileOf(table), 1, version, 41, wa);
    status = status == Ok ? MDB_mph_get_index(wa, BytesOf("abc"), index) : status;
    return {status, index};
}

TEST(PerfectHash, EveryKindCombinesItsHashWithItsTables) {
    // The checksum begins with E873B2C7 and 8299BA17; the other hash is 251E4793.
    EXPECT_EQ(std::pair(Ok, 0u), IndexOfAbc(HashTable(1, 8, 1)));
    EXPECT_EQ(std::pair(Ok, 7u ^ 16), IndexOfAbc(HashTable(2, 8, 99)));
    EXPECT_EQ(std::pair(Ok, 2u ^ 1), IndexOfAbc(HashTable(3, 9, 99)));
    EXPECT_EQ(std::pair(Ok, 1u), IndexOfAbc(HashTable(3, 1, 99)));
    EXPECT_EQ(std::pair(Ok, 2u ^ 16), IndexOfAbc(HashTable(4, 16, 19)));
    EXPECT_EQ(NotFound, IndexOfAbc(HashTable(4, 16, 18)).first);
    EXPECT_EQ(Failure, IndexOfAbc(HashTable(5, 16, 99)).first);
    EXPECT_EQ(Failure, IndexOfAbc(HashTable(4, 16, 99), 2).first);
    EXPECT_EQ(Failure, IndexOfAbc(HashTable(4, 16, 99).replace(51, 1, "\3") + "more").first);
}

TEST(Lookups, SurviveDamagedFiles) {
    ForEachDamaged(HashTable(4, 16, 99), [](const std::string& bytes) { IndexOfAbc(bytes); });
    ForEachDamaged(cSid, [](const std::string& bytes) {
        MDB_sid_wa_type wa;
        std::string text;
        if (mdb_sid_open_wa(FileOf(bytes), wa) == Ok) {
            (void)MDB_sid_get_file_description_str(wa, text);
            (void)MDB_sid_get_copyright_str(wa, text);
        }
    });
}

}  // namespace
}  // namespace unt
