/*
 * Checks how the lengths in a NOD header decide which fields count, that a refused file clears the
 * work area, and when a routing work area shares its tile's files or has its own. The header tests
 * open bytes from NodFile(), so an expected number shows the place it was read from.
 */
#include "UNT/road/nod_work_area.h"

#include "UNT/road/graph/testing.h"
#include "UNT/tile/testing.h"

namespace unt::testing {
namespace {

// Every byte behind the common part holds its own place.
std::string NodFile(std::size_t length, std::size_t extensionLength) {
    Subfile_t nod("NOD", 300);
    for (std::size_t at = 21; at < nod.bytes.size(); ++at) {
        // The place wraps at 256. A little-endian u32 at 25 thus reads 0x1C1B1A19, and a u16 at
        // 127 + 70 = 197 reads 0xC6C5.
        nod.bytes[at] = static_cast<char>(at);
    }
    nod.Put(0, Stored(length, 2));
    nod.Put(47, Stored(extensionLength, 2));
    return nod.bytes;
}

Status_t Open(MDB_nod_wa_type& nod, const std::string& bytes) {
    FolderHost_t host(FolderHost_t::Files_t{{"T.NOD", bytes}}, 3);
    return MDB_open_nod_file(nod, "T", host);
}

TEST(NodHeader, GivesWhatItsLengthsReach) {
    // A header of 108 holds one byte of nod2_len, hence 0x6B. An extension of 26 ends just before
    // access_mask, which keeps its default; with 30, restr_access_mask takes the value of
    // access_mask; 60000 is cut to the known 72.
    const struct {
        std::size_t length, extension;
        std::uint32_t nod1_len, edge_nodes_ofs, edge_nodes_hl_len, nod2_len, nod_restr_len;
        std::uint16_t access_mask, restr_access_mask, season_rec_sz;
    } cases[] = {
        {48, 72, 0, 0, 0, 0, 0, 0, 0, 0},
        {62, 72, 0x1C1B1A19, 0, 0, 0, 0, 0, 0, 0},
        {63, 72, 0x1C1B1A19, 0x34333231, 0, 0, 0, 0, 0, 0},
        {103, 72, 0x1C1B1A19, 0x34333231, 0x46454443, 0, 0, 0, 0, 0},
        {108, 0, 0x1C1B1A19, 0x34333231, 0x46454443, 0x6B, 0, 1023, 1023, 0},
        {127, 26, 0x1C1B1A19, 0x34333231, 0x46454443, 0x6E6D6C6B, 0x94939291, 1023, 1023, 0},
        {127, 30, 0x1C1B1A19, 0x34333231, 0x46454443, 0x6E6D6C6B, 0x94939291, 0x9A99, 0x9A99, 0},
        {60000, 60000, 0x1C1B1A19, 0x34333231, 0x46454443, 0x6E6D6C6B, 0x94939291, 0x9A99, 0xA6A5,
         0xC6C5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.length) + " and " + std::to_string(c.extension));
        MDB_nod_wa_type nod;
        ASSERT_EQ(Status_t::Ok, Open(nod, NodFile(c.length, c.extension)));
        EXPECT_EQ(c.nod1_len, nod.nod1_len);
        EXPECT_EQ(c.edge_nodes_ofs, nod.edge_nodes_ofs);
        EXPECT_EQ(c.edge_nodes_hl_len, nod.edge_nodes_hl_len);
        EXPECT_EQ(c.nod2_len, nod.nod2_len);
        EXPECT_EQ(c.nod_restr_len, nod.nod_restr_len);
        EXPECT_EQ(c.access_mask, nod.access_mask);
        EXPECT_EQ(c.restr_access_mask, nod.restr_access_mask);
        EXPECT_EQ(c.season_rec_sz, nod.season_rec_sz);
    }
}

TEST(NodHeader, OneThatIsRefusedLeavesNothingOpen) {
    const std::string sound = NodFile(127, 72);
    // The last one is cut at 150, inside the extension that starts at 127 and needs 72 bytes.
    for (const std::string& bytes :
         {std::string(sound).replace(11, 1, "T"), std::string(sound).replace(13, 1, "\1"),
          sound.substr(0, 150)}) {
        MDB_nod_wa_type nod;
        // Opening a sound file first shows that a failure also drops the handles from before.
        ASSERT_EQ(Status_t::Ok, Open(nod, sound));
        EXPECT_EQ(Status_t::Failure, Open(nod, bytes));
        EXPECT_FALSE(nod.nod_file || nod.nod_file2);
    }
}

TEST(RoutingWorkArea, SharesTheFilesOfItsTileOrHasItsOwn) {
    Town_t town("id=77 family=9 nodflags=0x300100", "node A 0,0\nroad 6 A 10,0");
    EXPECT_EQ(1u << 5, town.map_props);  // the driving side
    EXPECT_EQ(town.nod_wa.nod_file, town.map.nod_wa.nod_file);
    // Closing a work area that shares its files must leave the graph readable.
    EXPECT_EQ(Status_t::Ok, MDB_close_rte_nod_work_area(town.map));
    EXPECT_EQ(1u, town.Adjacencies("A").size());

    ASSERT_EQ(Status_t::Ok, MDB_open_rte_nod_work_area(town, town.map, true, true));
    EXPECT_TRUE(town.map.IsAutoClose());
    EXPECT_EQ(std::tuple(77u, 9, 24, 3), std::tuple(town.map.map_id, town.map.family_id,
                                                    town.map.rsltn, town.map.min_safe_truck_lvl));
    // With the tile closed, the graph can be read only through files of the work area's own.
    EXPECT_EQ(Status_t::Ok, MDB_close(town));
    EXPECT_EQ(1u, town.Adjacencies("A").size());
    EXPECT_EQ(Status_t::Ok, MDB_close_rte_nod_work_area(town.map));
    EXPECT_FALSE(town.map.nod_wa.nod_file || town.map.IsAutoClose());
}

}  // namespace
}  // namespace unt::testing
