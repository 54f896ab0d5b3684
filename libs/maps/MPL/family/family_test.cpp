/*
 * Tests the files that a family brings along: map index, SID files, traffic, junction views and
 * named trails. Each test describes a family in a small recipe, lets MadeFamily_t install it, and
 * then removes, exchanges or damages files to see what the readers still answer. Numbers in the
 * hex strings have their lowest byte first.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "FIL/error.h"
#include "MPL/family/junction_view.h"
#include "MPL/family/map_index.h"
#include "MPL/family/named_trails.h"
#include "MPL/family/sid_files.h"
#include "MPL/family/traffic_messaging.h"
#include "MPL/testing.h"
#include "THR/stack.h"
#include "UNT/core/lookup/sid_file.h"
#include "UNT/side/sql/query.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::StartsWith;
using unt::Status_t;

// Given no hex digits, the recipe names the index but supplies no contents for it.
std::string WithIndex(const std::string& hex) {
    return "file IDX A.mdx " + hex + "\n" + gcProduct;
}

// The header claims records of 16 bytes and a count of 0xFFFFFFFF, yet records are read in steps
// of 12 bytes until the data ends. The last one has only 8 bytes, lacks its region and is dropped.
TEST(MapIndex, TakesEveryWholeRecordWhateverTheHeaderSays) {
    const MadeFamily_t family(
        WithIndex("4d696478"
                  "6400"
                  "10000000"
                  "ffffffff"  // longer records, and far too many
                  "070000000100050009000000"
                  "070000000200050003000000"
                  "060000000000000001000000"  // of no product
                  "050000000100050001000000"
                  "0800000000002c0001000000"  // of the product that lacks its number
                  "0400000001000500"));
    const auto index = MapIndex(family.id);
    using Entry_t = MapIndex_t::Entry_t;
    // Sorted by map id and then by region, so region 3 of map 7 comes before region 9 although the
    // file has them the other way round. Map 6 is left out, and the stored product 0x2C0000 has
    // become 0x2C0001.
    EXPECT_THAT(std::vector(index->begin(), index->end()),
                ElementsAre(Entry_t{5, {0x50001, 1}}, Entry_t{7, {0x50002, 3}},
                            Entry_t{7, {0x50001, 9}}, Entry_t{8, {0x2C0001, 1}}));
    EXPECT_EQ(3, index->find(7)->second.regionId);
    EXPECT_EQ(index->end(), index->find(6));
    // find() stops at the first entry of map 7; the second is reached by its place.
    EXPECT_EQ(7, index->find_by_mapped(index->begin(), index->end(), {0x50001, 9})->first);
    EXPECT_EQ(index, MapIndex(family.id));

    // The family comes back with another index; whoever has the old one keeps it.
    MapIndex_t longer = *index;
    // Goes between 5 and 7, as the comparison with the reloaded index below expects.
    longer.insert({6, {0x50001, 2}});
    longer.WriteMdxFile((family.bundle / "A.mdx").wstring());
    family.Remove();
    // The index was loaded before, but a removed family is refused before the cache is asked.
    EXPECT_THROW(MapIndex(family.id), tdb::Exception_t);
    family.Install();
    EXPECT_TRUE(std::ranges::equal(longer, *MapIndex(family.id)));
    EXPECT_EQ(index->end(), index->find(6));
}

TEST(MapIndex, RefusesOtherFiles) {
    const auto reason = [](const std::string& hex) {
        return ReasonOf<tdb::BadProductInstallation_t>(
            [&] { MapIndex(MadeFamily_t(WithIndex(hex)).id); });
    };
    // The bytes 01 01 00 00 read as 0x0101, which is 257.
    EXPECT_THAT(reason("01010000"), StartsWith(L"Invalid cookie (257) in index file: /"));
    // The cookie and version are right here, but the record size is 0x0B, or 11, one less than a
    // record needs.
    EXPECT_THAT(reason("4d69647864000b00000000000000"), StartsWith(L"Invalid record size"));
    EXPECT_FALSE(MapIndex(MadeFamily_t(WithIndex("")).id)->IsOpen());  // it is missing
}

// A handle is a place in the family's list. A answers at 0, B at 2 and C at 3, so only one of the
// two bad files between A and B takes up a place.
TEST(SidFiles, KeepTheirPlacesAndOutliveTheList) {
    const auto sid = [](const std::string& name, const std::string& type) {
        return "file SID " + name +
               " 4252454c4b4f20534944"
               "18000000" +
               type + std::string(46, '0') + "\n";
    };
    const MadeFamily_t family(sid("A", "01") + "file SID missing\nfile SID damaged 00\n" +
                              sid("B", "04") + sid("C", "01") + gcProduct);
    MDB_user_hndl_type_struct host;
    host.familyId = family.id;
    unt::SidHandle_t handle = 0;
    EXPECT_EQ(Status_t::Ok, MDB_sid_iterate_first(host, 1, handle));
    EXPECT_EQ(0, handle);
    EXPECT_EQ(Status_t::Ok, MDB_sid_iterate_next(host, 1, handle));
    // A search that finds nothing more leaves the handle on C.
    EXPECT_EQ(Status_t::NotFound, MDB_sid_iterate_next(host, 1, handle));
    EXPECT_EQ(3, handle);
    EXPECT_FALSE(SidFilesOfFamily(family.id).NextFileExists(4, handle));

    unt::File_t once, twice;
    // Place 1 is counted but cannot be opened.
    EXPECT_EQ(Status_t::Failure, mdb_sid_open(host, 1, once));
    ASSERT_EQ(Status_t::Ok, mdb_sid_open(host, 2, once));
    ASSERT_EQ(Status_t::Ok, mdb_sid_open(host, 2, twice));
    EXPECT_EQ(Status_t::Ok, mdb_sid_close(host, once));
    family.Remove();
    // The removed family can no longer be opened by place, while `twice`, opened before and not
    // closed with `once`, still reads its header.
    EXPECT_EQ(Status_t::Failure, mdb_sid_open(host, 2, once));
    unt::MDB_sid_wa_type header;
    EXPECT_EQ(Status_t::Ok, mdb_sid_open_wa(twice, header));
    EXPECT_EQ(4, header.sid_type);
}

TEST(FamilyFiles, TrafficAndJunctionViewsOpenWhereThereAreAny) {
    const MadeFamily_t family("traffic Straße.TRF\ncountry\nfile LaneAssist A.JCV 010203\n" +
                              gcProduct);
    TrafficMessaging_t traffic(*tdb::ProductDir().FindFamily(family.id).TrfFile());
    EXPECT_EQ(1, traffic.WorkArea().cntry_cnt);
    // A.JCV exists, but its three bytes are no traffic data. The failed Open() also gives up the
    // file that was open before.
    EXPECT_THROW(traffic.Open((family.bundle / "A.JCV").wstring()), fil::FileNotFound_t);
    EXPECT_FALSE(traffic.IsOpen());

    EXPECT_EQ(3, JunctionViewFileOfProduct(family.ProductId())->Size());
    EXPECT_FALSE(JunctionViewFileOfFamily(9));
    // The family still names the file, but it is gone from the disk, and the answer is null again.
    std::filesystem::remove(family.bundle / "A.JCV");
    EXPECT_FALSE(JunctionViewFileOfFamily(family.id));
}

// Returns void because the ASSERT macros need that. They leave only this function, so the calling
// test goes on after a failure here.
void WriteTrails(const std::filesystem::path& path) {
    // Makes the file exist before it is opened for writing.
    std::ofstream{path};
    mdb::SqlFile_t file(path);
    ASSERT_TRUE(file.Open(unt::sql_mode::gcReadWrite));
    for (const char* statement :
         {"CREATE TABLE brelko_metadata AS SELECT 1 schema_version, 13 database_class, '006-T' "
          "part_number",
          "CREATE TABLE trails(id, name, description, difficult, color, icon, min_lat DEFAULT 0, "
          "min_lon DEFAULT 0, max_lat DEFAULT 9000, max_lon DEFAULT 9000)",
          "INSERT INTO trails(id, name, icon) VALUES(5, 'Ridge', x'0102'), (6, 'Höhenweg', NULL)",
          "CREATE TABLE trail_segs(trail_id, org_pnt_lat, org_pnt_lon, link_id, map_id DEFAULT 1, "
          "org_node_id DEFAULT 3, dst_node_id DEFAULT 4, dst_pnt_lat DEFAULT 7, dst_pnt_lon "
          "DEFAULT 8)",
          "INSERT INTO trail_segs(trail_id, org_pnt_lat, org_pnt_lon, link_id) VALUES(5, 10, 10, "
          "21), (5, 20, 20, 22), (6, 2500, 2500, 23)"}) {
        ASSERT_EQ(Status_t::Ok, unt::Query_t(file.DatabaseHandle(), statement).Run()) << statement;
    }
}

TEST(NamedTrails, ComeFromTheDatabaseOfTheFamily) {
    const std::string recipe = "file Trails T.db\n" + gcProduct;
    // `missing` has the same recipe, but its T.db is never written.
    const MadeFamily_t family(recipe), missing(recipe);
    std::ofstream(family.bundle / "T.db") << "";
    const NamedTrailSearch_t& search = NamedTrailSearch();
    const std::uint32_t product = family.ProductId();
    const geo::Box_t box = BoxFrom(0, 0, 20, 20);
    EXPECT_THAT(search.FindTrails(product, box, 9), IsEmpty());

    family.Exchange(recipe);
    // The same path now leads to a filled database, which the search must notice on its own.
    WriteTrails(family.bundle / "T.db");
    // Both trails have the default bounds of 0 to 9000 and differ in their segment points.
    EXPECT_THAT(search.FindTrails(product, box, 9), ElementsAre(6, 5));
    EXPECT_THAT(search.FindTrails(product, box, 0), IsEmpty());
    // "_" stands for the "h" in "Höhenweg". The empty box does not matter, as this search ignores
    // it.
    EXPECT_THAT(search.FindTrailsByName(product, {}, L"ö_en", 9), ElementsAre(6));
    EXPECT_EQ(L"006-T", NamedTrailDbManager().DbPartNumber());
    unt::MDB_trail_type trail;
    ASSERT_TRUE(search.GetTrailInfo(product, 5, trail));
    EXPECT_STREQ("Ridge", trail.name.data());
    std::vector<std::uint8_t> icon;
    EXPECT_TRUE(search.GetTrailIcon(product, 5, icon));
    // Trail 6 has a NULL icon. The call returns before it touches the vector, so the bytes of
    // trail 5 are still there below.
    EXPECT_FALSE(search.GetTrailIcon(product, 6, icon));
    EXPECT_THAT(icon, ElementsAre(1, 2));

    thr::Stack_t stack;
    search.FindTrailSegments(product, 5).Push(stack);
    TrailSegments_t arrived;
    arrived.Pop(stack);
    ASSERT_EQ(2, arrived.segments.size());
    EXPECT_EQ(22, arrived.segments[1].link_id);
    EXPECT_EQ((scposn_type{7, 8}), arrived.segments[1].dst_pnt);

    // Turning to a family without the file also closes the database of the former one, so the part
    // number is empty afterwards.
    EXPECT_THAT(search.FindTrails(missing.ProductId(), box, 9), IsEmpty());
    EXPECT_EQ(L"", NamedTrailDbManager().DbPartNumber());
    EXPECT_FALSE(search.OpenTrailDb(9));
}

}  // namespace
