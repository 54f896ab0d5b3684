/*
 * Builds transit files in memory and checks what the readers make of them. Each test starts from a
 * header that opens as it is, writes bytes or tables over it, and compares the work area, a map
 * record or the part number with literals.
 */
#include "RTE/transit/tables/tables.h"

#include "RTE/transit/testing.h"

namespace unt::testing {
namespace {

using enum Status_t;

// A header of 150 bytes ends before ReverseSegments at 152 and Companies at 164, so both must read
// as empty although the test sets them. Its bounds differ too: the stored 7 becomes 1070007, and
// bounds[3] is 7 - 1070007 = -1070000.
TEST(TransitTables, TakesWhatAnOldHeaderHas) {
    for (const auto& [length, east] : {std::pair{150, 1070007}, {182, 7}, {200, 7}}) {
        SCOPED_TRACE(length);
        TransitFile_t file(length);
        file.Put(35, "\x5A");
        file.Put(44, Stored(7, 4));
        file.Table(Companies, "companies");
        file.Table(ReverseSegments, "segments", Stored(3, 2));
        const _MDB_multi_nod_wa_type wa = file.Opened();
        EXPECT_EQ(0x5A, wa.lbl_mask);
        EXPECT_EQ(east, wa.bounds[1]);
        EXPECT_EQ(7 - east, wa.bounds[3]);
        EXPECT_EQ(length > 150, wa.HasReverseSegments());
        EXPECT_EQ(length > 150 ? 9 : 0, wa.company_tbl.sz);
    }
}

// A table's length stands 4 bytes behind its place and the size of its records 8 bytes behind. 257
// * 20 is one record over the limit.
TEST(TransitTables, RefusesHeadersThatItCannotUse) {
    const struct {
        const char* what;
        std::size_t at;
        std::string bytes;
    } cases[] = {
        {"a newer version", 12, Stored(2, 2)},
        {"maps without a size", Maps + 8, Stored(0, 2)},
        {"stops without a size", Stops + 4, Stored(12, 4)},
        {"accesses without a size", Accesses + 4, Stored(12, 4)},
        {"more than 256 maps", Maps + 4, Stored(257 * 20, 4)},
        {"maps that the file does not hold", Maps + 4, Stored(20, 4)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        TransitFile_t file;
        file.Put(c.at, c.bytes);
        _MDB_multi_nod_wa_type wa;
        EXPECT_EQ(Failure, file.Open(wa));
        EXPECT_FALSE(wa.IsOpen());
    }
}

TEST(TransitTables, KnowsItsMaps) {
    std::string maps;
    for (int id = 1; id <= 256; ++id) {
        // Records of 12 bytes end before the access fields, which must then read as 0.
        maps += StoredMap(id, 10 * id, 10, 0, 0).substr(0, 12);
    }
    TransitFile_t file;
    file.Table(Maps, maps, Stored(12, 2));
    const _MDB_multi_nod_wa_type wa = file.Opened();
    _MDB_multi_map_table_type map;
    // Indexes 3 and 4 lie on either side of the end of first_maps, and 255 is the last map.
    for (const std::uint32_t index : {0, 3, 4, 255}) {
        EXPECT_EQ(Ok, MDB_get_multimodal_map_info(wa, map, index));
        EXPECT_EQ(std::pair(index + 1, 10 * index + 10), std::pair(map.map_id, map.stop_start));
        EXPECT_EQ(0, map.access_span);
    }
    EXPECT_EQ(NotFound, MDB_get_multimodal_map_info(wa, map, 256));
    bool covers = false;
    EXPECT_EQ(Ok, MDB_is_multi_rte_map(wa, 256, covers));
    EXPECT_TRUE(covers);
    EXPECT_EQ(NotFound, MDB_is_multi_rte_map(wa, 257, covers));
    EXPECT_FALSE(covers);
}

TEST(TransitTables, TellsItsPartNumber) {
    TransitFile_t file;
    // Seven bytes from 14 and twelve characters from 21 put the last two bytes at 33 and 34. The
    // word has its low byte first, so 01 02 reads as 0x0201.
    file.Put(14, Hex("01 02 03 04 05 06 07") + "006-D1234-00" + "\x08\x09");
    MDB_multimodal_part_num_type part;
    EXPECT_EQ(Ok, MDB_get_multimodal_part_num(FileOf(file.Bytes()), part));
    EXPECT_EQ("BRELKO MMR", part.signature);
    EXPECT_EQ("006-D1234-00", part.part_number);
    EXPECT_EQ(std::tuple(1, 0x0201, 3, 7, 8, 9),
              std::tuple(part.version, part.stamp_word, part.stamp_bytes.front(),
                         part.stamp_bytes.back(), part.hdr_byte33, part.hdr_byte34));
    EXPECT_EQ(Failure, MDB_get_multimodal_part_num({}, part));
}

}  // namespace
}  // namespace unt::testing
