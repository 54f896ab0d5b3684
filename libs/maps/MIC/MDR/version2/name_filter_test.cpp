/*
 * Tests the filter by its raw cells rather than by looking names up: the sum over a small filter,
 * single marks, and sizes at the limits. The country table is tested apart, as it needs no filter.
 */
#include "MIC/MDR/version2/name_filter.h"

#include <gtest/gtest.h>

#include <sstream>

#include "MIC/MDR/exception.h"
#include "WIN/files/md5.h"

namespace mdr {
namespace {

std::wstring Md5(const std::vector<std::uint8_t>& bytes) {
    std::istringstream stream(std::string(bytes.begin(), bytes.end()));
    return win::CreateMD5Sum(stream);
}

TEST(NameFilter, HasTheKnownCells) {
    bloom_filter_t filter(bloom_filter_t::get_default_cntry_mask_sz());
    EXPECT_EQ(2u, filter.process_string("NEW YORK", "USA"));
    EXPECT_EQ(2u, filter.process_string("SAINT-JEAN", "FRA"));
    EXPECT_EQ(65536u, filter.Cells().size());
    // The sum covers all cells, so it changes with the hash, the marks or the order of the halves.
    EXPECT_EQ(L"bbc2ec0fdba72bfa4e84e1133b7add03", Md5(filter.Cells()));
}

// The hash of nothing but a delimiter is 0, in the upper half of the first byte.
TEST(NameFilter, KeepsTheLongestMarkOfACell) {
    bloom_filter_t filter(17);
    // Two delimiters part three empty words.
    EXPECT_EQ(3u, filter.process_string_ex(" ,", ""));
    EXPECT_EQ(0x30, filter.Cells().front());

    const std::uint32_t first = filter.hash("BAD"), whole = first ^ filter.hash("EMS");
    // Picks the half of the byte in the same way as Raise.
    const auto cell = [&](std::uint32_t hash) {
        return filter.Cells()[hash / 2] >> (hash % 2 == 0 ? 4 : 0) & 0xF;
    };
    filter.process_string_ex("BAD EMS", "");
    EXPECT_EQ(std::pair(1, 3), std::pair(cell(first), cell(whole)));
    filter.process_string_ex("BAD", "");
    // Marks "BAD" as a mere beginning once more, which must not lower its 3.
    filter.process_string_ex("BAD EMS", "");
    EXPECT_EQ(std::pair(3, 3), std::pair(cell(first), cell(whole)));
}

TEST(NameFilter, IsAsLargeAsItsHashes) {
    // One bit gives two cells, which fill one byte.
    EXPECT_EQ(1u, bloom_filter_t(1).Cells().size());
    EXPECT_EQ(0x400000u, bloom_filter_t(0).Cells().size());
    EXPECT_THROW(bloom_filter_t(33), Exception_t);
}

TEST(NameFilter, KnowsCountriesInCapitals) {
    EXPECT_TRUE(bloom_filter_t::check_country_abbrev("DEUTSCHLAND", "DEU"));
    EXPECT_FALSE(bloom_filter_t::check_country_abbrev("Deutschland", "DEU"));
    // The name is known, but under GBR.
    EXPECT_FALSE(bloom_filter_t::check_country_abbrev("WALES", "WAL"));
    EXPECT_TRUE(bloom_filter_t::check_country_abbrev("\xEF\xBF\xBDSTERREICH", "AUT"));
}

}  // namespace
}  // namespace mdr
