/*
 * Opens tiles built in memory, served by a FolderHost_t, and checks the status and the work area
 * that result. The tests change header bytes or stated header lengths to show which damage is
 * refused, which subfiles are optional and which fields count as absent. Others look up members of
 * a container, make up ids for old tiles, and follow header bytes through MDB_open into
 * MDB_get_map_info.
 */
#include "UNT/tile/opening/open.h"

#include <gtest/gtest.h>

#include <functional>

#include "UNT/core/subfile.h"
#include "UNT/tile/opening/map_info.h"
#include "UNT/tile/testing.h"

namespace unt::testing {
namespace {

TEST(OpenTile, RefusesWhatItCannotReadAndLeavesNothingOpen) {
    // Numbers are little-endian. Version bytes 0280 are 0x8002, and TRE keeps the low 15 bits, so
    // 2 is accepted; RGN compares the whole value with 1, so 0x8001 is refused. The level table's
    // size 0x8004 is negative in 16 signed bits and counts as no levels, while 40 bytes make ten
    // records, more than there are levels.
    const struct {
        const char* what;
        std::function<void(Tile_t&)> change;
        Status_t status;
    } cases[] = {
        {"marked version 2", [](Tile_t& t) { t.tre.Put(12, Hex("0280")); }, Status_t::Ok},
        {"version 3", [](Tile_t& t) { t.tre.Put(12, Hex("0300")); }, Status_t::Failure},
        {"marked RGN", [](Tile_t& t) { t.rgn.Put(12, Hex("0180")); }, Status_t::Failure},
        {"signature", [](Tile_t& t) { t.lbl.Put(9, "NET"); }, Status_t::Failure},
        {"header cut", [](Tile_t& t) { t.lbl.bytes.resize(680); }, Status_t::Failure},
        {"level 9", [](Tile_t& t) { t.tre.Table(33, Hex("09180100")); }, Status_t::Failure},
        {"ten levels", [](Tile_t& t) { t.tre.Table(33, std::string(40, '\0')); },
         Status_t::Failure},
        {"no levels", [](Tile_t& t) { t.tre.Put(37, Hex("0480")); }, Status_t::Ok},
        {"aliases beyond the file",
         [](Tile_t& t) {
             t.ExtendRgn();
             // This is the size of the alias table: 0xffffffff / 12 gives 357913941 records, which
             // LoadTypeRules checks against the file before it allocates them.
             t.rgn.Put(Tile_t::cExtension + 142, Hex("ffffffff"));
         },
         Status_t::Failure},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Tile_t tile;
        c.change(tile);
        FolderHost_t host(tile.Files());
        MDB_work_area_type wa;
        EXPECT_EQ(c.status, MDB_open(wa, "T", "", host));
        EXPECT_EQ(c.status == Status_t::Ok, MDB_fopen_chk(wa.rgn_file));
        // A refused tile is already closed, so closing it fails as well.
        EXPECT_EQ(c.status, MDB_close(wa));
    }
}

TEST(OpenTile, NeedsItsSortFileButNoSoundRoads) {
    FolderHost_t::Files_t files = Tile_t().Files();
    // These bytes are no NET header, so OpenSubfiles resets the road fields and goes on.
    files["T.NET"] = "rubbish";
    FolderHost_t host(files);
    MDB_work_area_type wa;
    // The host has no S.SRT, and a sort file that is named must open.
    EXPECT_EQ(Status_t::Failure, MDB_open(wa, "T", "S", host));
    EXPECT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    EXPECT_FALSE(MDB_fopen_chk(wa.net_file));
}

TEST(OpenTile, FindsMembersOfAContainer) {
    const struct {
        const char* extension;
        std::size_t headerLength;
        std::uint8_t flags;
        std::uint32_t base;
    } cases[] = {
        {".TRE", 61, 1, 1}, {".net", 61, 0, 4}, {".NOD", 61, 0, 5}, {".MAR", 61, 0, 7},
        {".MDR", 61, 0, 9}, {".DEM", 61, 0, 0}, {".SRT", 61, 0, 0}, {".NOD", 40, 0, 0},
        {".NET", 40, 0, 4}, {".TRE", 61, 4, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.extension);
        Subfile_t container("QMP", 61);
        container.Put(0, Stored(c.headerLength, 2));
        // Offsets follow the flags from byte 25 on, four bytes apiece: TRE at 25, NET at 37, NOD
        // at 41, DEM at 45. DEM's is 0, which means absent. A header of 40 bytes still yields NET
        // but not NOD, which starts beyond it.
        container.Put(21, Stored(c.flags, 4) + Hex("01000000 02000000 03000000 04000000 05000000"
                                                   "00000000 07000000 08000000 09000000"));
        FolderHost_t host(FolderHost_t::Files_t{{"T.QMP", container.bytes}});
        File_t file;
        // A value that is neither 0 nor an expected base shows that a failed open sets the base to
        // 0.
        std::uint32_t base = 77;
        EXPECT_EQ(c.base != 0,
                  mdb_open_db_file(host, "T", c.extension, file, base) == Status_t::Ok);
        EXPECT_EQ(c.base, base);
        EXPECT_EQ(c.base != 0, MDB_fopen_chk(file));
    }
}

// The month gives bits 18 and 19: March is 3, and 3 << 18 is 0xC0000, to which 1F adds 0x1F. "1G"
// is no number, so the minute of the year counts: day 68 gives (68 * 24 + 14) * 60 + 5 = 98765,
// which is 33229 in 16 bits.
TEST(OpenTile, MakesUpAnIdForAnOldTile) {
    const struct {
        std::string name;
        std::uint32_t id;
    } cases[] = {{"ABC:I1F", 0xC001F},
                 {"X:12", 0xC000C},
                 {"000000001234", 0xC000C},
                 {"X:1G", 33229},
                 {"X:", 33229}};  // 7 March, 14:05, in 16 bits
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Tile_t tile;
        // One byte short of the 117 that a stated id needs.
        tile.tre.Put(0, Stored(116, 2));
        // MDB_open cuts the name likewise, so "000000001234" becomes "0000000012" and its number
        // is 12.
        const std::string stem = c.name.substr(0, 10);
        FolderHost_t host(FolderHost_t::Files_t{{stem + ".TRE", tile.tre.bytes},
                                                {stem + ".RGN", tile.rgn.bytes},
                                                {stem + ".LBL", tile.lbl.bytes}});
        MDB_work_area_type wa;
        ASSERT_EQ(Status_t::Ok, MDB_open(wa, c.name, "", host));
        EXPECT_EQ(c.id, wa.map_id);
    }
}

TEST(OpenTile, TakesOnlyWhatEachHeaderReaches) {
    Tile_t tile;
    // The first record is 0 and names no family, so the second, 0x2a = 42, counts and the 7 is not
    // reached.
    tile.tre.Table(174, Hex("0000 2a00 0700"), Hex("0200"));
    tile.tre.Table(188, Hex("16"), Hex("0100"));
    tile.lbl.Put(170, Stored(1250, 2));
    Subfile_t net("NET", 100);
    net.Put(59, Hex("40080000 01000000"));
    net.Put(76, Hex("10000000 0a000000 1400"));
    for (const bool whole : {true, false}) {
        // 199 reaches the level resolutions and 187 just misses the family table, which needs 188.
        // Without its table, level 0 keeps the 24 of its own record instead of 0x16 = 22.
        tile.tre.Put(0, Stored(whole ? 199 : 187, 2));
        tile.lbl.Put(0, Stored(whole ? 192 : 191, 2));
        net.Put(0, Stored(whole ? 100 : 59, 2));
        FolderHost_t::Files_t files = tile.Files();
        files["T.NET"] = net.bytes;
        FolderHost_t host(files);
        MDB_work_area_type wa;
        ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
        EXPECT_EQ(whole ? 42 : 0, wa.map_family);
        EXPECT_EQ(whole ? 22 : 24, wa.lvl_rsltn[0]);
        EXPECT_EQ(whole ? 1250 : 1252, wa.code_page);
        EXPECT_EQ(whole ? 0x4400011u : 0, wa.net_flags);
        EXPECT_EQ(whole ? 4u : 0, wa.lnk_loc.cnt);
        EXPECT_EQ(0, wa.net_lvl_rank[0]);
        EXPECT_EQ(0xFF, wa.net_lvl_rank[1]);
    }
}

TEST(OpenTile, ACopyOutlivesItsOriginal) {
    FolderHost_t host(Tile_t().Files());
    MDB_work_area_type wa, copy;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    // Closing the original must leave the copy's files readable, which the four features read
    // below show.
    MDB_copy_work_area(copy, wa);
    ASSERT_EQ(Status_t::Ok, MDB_close(wa));
    EXPECT_TRUE(AllFeatures(wa).empty());
    EXPECT_EQ(4u, AllFeatures(copy).size());
}

TEST(MapInfo, SumsUpTheTile) {
    Tile_t tile;
    // Level 2 has bit 7 set, so it has no features of its own, and its 16 bits do not appear in
    // info.rsltn; levels 1 and 0 give 20 and 24.
    tile.tre.Table(33, Hex("8210 0100  0114 0100  0018 0100"));
    tile.tre.Table(49, Hex("110000ff 220000ff"), Hex("0400"));
    // The second word is 0x002A0901; its upper half, 42, comes back as map_kind and its second
    // byte as info_b11.
    tile.tre.Put(63, Hex("02050430 01092a00"));
    tile.tre.Table(102, Hex("2a0001"), Hex("0300"));
    tile.tre.Put(120, Stored(50000, 4));
    tile.tre.Put(134, Stored(2 << 11, 4));
    tile.lbl.Table(114, Hex("010000"), Hex("0300"));
    FolderHost_t host(tile.Files());
    MDB_work_area_type wa;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));

    MDB_map_info_tag_type info;
    // Room for three with two records in the table, so the last place must come back as 0.
    std::vector<std::uint32_t> copyrights(3);
    ASSERT_EQ(Status_t::Ok, MDB_get_map_info(wa, info, copyrights));
    EXPECT_EQ((std::vector<std::uint32_t>{0x11, 0x22, 0}), copyrights);
    EXPECT_EQ((PerLevel_t<std::uint8_t>{24, 20}), info.rsltn);
    EXPECT_EQ(26, info.first_bits);
    EXPECT_EQ(0x2C02C0u, info.info_flags);
    EXPECT_EQ(0x25, info.info_b10);
    EXPECT_EQ(9, info.info_b11);
    EXPECT_EQ(42, info.map_kind);
    EXPECT_EQ(161, info.scale_byte);
    EXPECT_EQ(1u << 26, info.info_w44);
    EXPECT_EQ(119 * 16 + 3, info.date_code);
    EXPECT_EQ((MDB_bbox_type{0x100000, 0x100000, -0x100000, -0x100000}), info.bbox);
}

}  // namespace
}  // namespace unt::testing
