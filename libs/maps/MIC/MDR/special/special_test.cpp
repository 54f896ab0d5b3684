#include "MIC/MDR/special/special.h"

#include <gtest/gtest.h>

#include "MIC/MDR/testing.h"

namespace mdr {
namespace {

using unt::testing::Hex;
using unt::testing::LiteralIndex_t;
using unt::testing::Stored;

// Five maps from 4711 on, without records in any other table.
struct Source_t : LiteralIndex_t {
    Source_t() {
        constexpr int cMaps = 5;
        const std::string noLists = Stored(bytes.size(), 4);
        bytes += Hex("0200");
        std::string maps;
        for (int i = 0; i < cMaps; ++i) {
            maps += Stored(4711 + i, 4) + noLists;
        }
        Records(29, maps, 8, gcMapsHaveLists);
    }
};

class SpecialTables : public testing::TrimTest_t {
protected:
    void Trim(const LiteralIndex_t& source, const std::vector<mic::TileId_t>& maps) {
        mFile = Trimmed(source.Files(), maps)["I.MDR"];
        TrimDamaged(source.Files(), maps);
    }

    std::string Field(std::size_t at, std::size_t size = 4) const { return mFile.substr(at, size); }
    // Of the header, or of a directory.
    std::string TableAt(std::size_t at) const {
        const auto word = [&](std::size_t place) {
            return unt::U32At(unt::testing::BytesOf(mFile), place);
        };
        return mFile.substr(word(at), word(at + 4));
    }

    std::string mFile;
};

// Each number has 36 bits, a kind of 3, its map, and 6 bits more. The map shrinks from 3 bits to 1.
TEST_F(SpecialTables, HavePhoneNumbersOfTheKeptMaps) {
    Source_t source;
    const std::string first = Hex("111111119100"), second = Hex("89674523d9d9"),
                      third = Hex("222222222201"), fourth = Hex("010000008065"),
                      fifth = Hex("333333330302");
    source.Table(568, first + second + third + fourth + fifth, Hex("30000000 801c4203"));
    source.Table(584, Hex("0000 0100 0200 0300 0400 0500 0600"), Hex("02000000 00000000"));
    source.Put(616, Hex("01000000"));
    source.Table(732, fourth);
    source.Table(740, Hex("0100"));
    source.Table(748, Hex("a1b2c3"), Hex("01000000 02000000"));
    Trim(source, {mic::TileId_t{4713}});

    EXPECT_EQ(Hex("89674523d976000000006006"), TableAt(568));
    EXPECT_EQ(Hex("2e000000 801c4201"), Field(576, 8));
    // A search begins at the next number that is left. Before the first there is nothing.
    EXPECT_EQ(Hex("0000 0000 0100 0200 0200 0300 0300"), TableAt(584));
    EXPECT_EQ(Hex("010000008019"), TableAt(732));
    EXPECT_EQ(Hex("0100"), TableAt(740));
    EXPECT_EQ(Hex("a1b2c3"), TableAt(748));
    EXPECT_EQ(Hex("01000000 02000000"), Field(756, 8));
}

// The upper level has a map, a link of 3 bits, the number of its children, a type that names the
// lower level, and a code; the lower one a map and a type. Both have some bits more.
TEST_F(SpecialTables, HaveJapaneseAddressesOfTheKeptMaps) {
    Source_t source;
    const std::string upper = Stored(source.bytes.size(), 4);
    source.bytes +=
        Hex("66a2"    // children 1 to 3, of which the first is dropped
            "0100"    // of another map
            "32b2"    // child 4
            "36c2"    // child 5, which is dropped
            "1ad8"    // leads to the sixth of its level
            "0ae8"    // leads to the second, which is dropped
            "2ef0");  // has no level below
    const std::string lower = Stored(source.bytes.size(), 4);
    // The second and the fourth go on with the name before them.
    source.bytes += Hex("81 42 82 42 03");
    source.Table(600,
                 upper + Hex("0e000000 10000000 02000c03 03080000 aa") + lower +
                     Hex("05000000 08000000 02000005 00000000 bb"),
                 Hex("15000000 07000000"));
    source.Put(604, Hex("15000000"));
    source.Put(728, Hex("15000000"));
    source.Table(764, "POIS");
    Trim(source, {mic::TileId_t{4712}});

    EXPECT_EQ(Hex("15000000 15000000 07000000"), Field(604, 12));
    EXPECT_EQ(Hex("15000000"), Field(728));
    const std::size_t directory = unt::U32At(unt::testing::BytesOf(mFile), 600);
    EXPECT_EQ(Hex("23d18b6c4078811d400fc003"), TableAt(directory));
    EXPECT_EQ(Hex("0f000000 01000c03 03080000 aa"), Field(directory + 8, 13));
    EXPECT_EQ(Hex("816008"), TableAt(directory + 21));
    EXPECT_EQ(Hex("07000000 01000005 00000000 bb"), Field(directory + 29, 13));
    EXPECT_EQ("POIS", TableAt(764));

    // With all maps every reference stays.
    std::vector<mic::TileId_t> all;
    for (const std::uint32_t id : {4711, 4712, 4713, 4714, 4715}) {
        all.push_back(mic::TileId_t{id});
    }
    Trim(source, all);
    const std::size_t whole = unt::U32At(unt::testing::BytesOf(mFile), 600);
    EXPECT_EQ(Hex("ca440300889155232c035b02ba0078"), TableAt(whole));
    EXPECT_EQ(Hex("010509143400"), TableAt(whole + 21));
}

}  // namespace
}  // namespace mdr
