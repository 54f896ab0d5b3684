// The files that travel with a map product, seen through `probe`.
#include <gmock/gmock.h>

#include <algorithm>

#include "UNT/side/sql/query.h"
#include "UNT/side/sql/sql_files.h"
#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using ::testing::HasSubstr;

class SideVerbs : public TestFolder_t {
protected:
    // A "%" stands for the test's folder. The answer has blanks between its fields.
    std::string Ask(std::string command) const {
        // The command is taken by value because it is changed here. It must contain a "%": without
        // one, find gives npos and replace throws std::out_of_range. Only the first "%" is
        // replaced.
        std::string answer = ProbeAnswers({command.replace(command.find('%'), 1, Narrow(mFolder))});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }

    void MakeDatabase(const std::string& name, const std::vector<std::string>& tables) const {
        // The name is appended directly, so the path of the folder has to end in a separator.
        mdb::SqlFile_t file(Narrow(mFolder) + name);
        ASSERT_TRUE(file.Open(unt::sql_mode::gcReadWrite | unt::sql_mode::gcCreate));
        for (const std::string& table : tables) {
            // Each text continues the words CREATE TABLE, and its AS SELECT part fills the table
            // in the same statement.
            ASSERT_EQ(unt::Status_t::Ok,
                      unt::Query_t(file.DatabaseHandle(), ("CREATE TABLE " + table).c_str()).Run());
        }
    }
};

TEST_F(SideVerbs, ShowFiles) {
    map_writer::WriteFiles(R"(tile T
        point 0x101 class=e01d000900641000d0a70083433f0581 0,0
        elevation 0 0,0 step=100
        samples 50 50
        types A.TYP
        style point 1 01020202100000ff00ff000402
        style area 133 subtype=3 1201000007046200
        layer 1 133
        traffic A.TRF
        country locations=2 areas=1)",
                           Narrow(mFolder));
    // Heights are in 1/256 m, so samples of 50 read as 50 * 256 = 12800. With equal samples both
    // ways agree, and 1,1 lies outside the tile.
    for (const std::string way : {"nearest", "between"}) {
        EXPECT_EQ("12800\nnone\n", Ask("elevation read %T " + way + " -0.001,0.001 1,1"));
    }
    EXPECT_EQ("area 133 3 b\npoint 1 0 none\nlayer 1 133\n", Ask("types list %A.TYP"));
    EXPECT_EQ("2 2\n00ff0000 0000ff00\nff000000 00ff0000\n",
              Ask("types pixels %A.TYP point 1 0 day"));
    // The first table starts at 73 and holds 2 records of 7 bytes, so the next starts at 73 + 14 =
    // 87. That one is empty, so the third starts at 87 as well.
    EXPECT_EQ("0 73 7 2 87 5 0 87 3 1\n", Ask("tile traffic %A.TRF"));
    EXPECT_THAT(
        Ask("tile feature %T point 98305"),
        HasSubstr("sector 100 2000 1\nsector 2000 100 2\nflash 3 1\nflash 3 1\nflash 68 1\n"));
}

TEST_F(SideVerbs, ShowDatabases) {
    MakeDatabase("trails",
                 {"brelko_metadata AS SELECT 13 database_class",
                  "trails AS SELECT id, 'Way' name, '' description, 0 difficult, 0 color, NULL "
                  "icon, 0 min_lat, 0 min_lon, 1000 max_lat, 1000 max_lon FROM (SELECT 5 id UNION "
                  "SELECT 6 UNION SELECT 7)",
                  "trail_segs AS SELECT *, 0 dst_pnt_lat, 0 dst_pnt_lon, 1 map_id, 1 link_id, 1 "
                  "org_node_id, 2 dst_node_id FROM (SELECT 5 trail_id, 900 org_pnt_lat, 900 "
                  "org_pnt_lon UNION SELECT 6, 110, 120 UNION SELECT 7, 5000, 5000)"});
    // The box reaches to 1000 units and the origin is at 100,100. Trail 6 starts at 110,120 and so
    // comes before trail 5 at 900,900, while trail 7 at 5000,5000 is outside. COUNT is 9, but only
    // two rows appear.
    EXPECT_EQ("6 Way 1\n5 Way 1\n",
              Ask("road trails 0.00008382,0.00008382,0,0 0.00000838,0.00000838 9 %trails"));

    MakeDatabase(
        "tolls",
        {"brelko_metadata AS SELECT 12 database_class, 1 schema_version, NULL create_timestamp",
         "DTFMetaData AS SELECT 978 Currency, 0 MinLat, 0 MinLon, 9 MaxLat, 9 MaxLon, '2020-1-1 "
         "0:0:0' ValidStart, '2021-1-1 0:0:0' ValidEnd",
         "FeeData AS SELECT 1 TollId, 250 FeeData, 510 Start_Time, 511 End_Time, 64 DayMask, 0 "
         "Vehicle_type"});
    // The time 08:30 is minute 8 * 60 + 30 = 510, the Start_Time of the fee. 1 May 2020 is a
    // Friday, which the DayMask of 64 admits; the same time on Saturday gives "none" below.
    EXPECT_EQ("250 978\n", Ask("road toll 1 0,0 2020-05-01T08:30:15Z 0 %tolls"));
    EXPECT_EQ("none\n", Ask("road toll 1 0,0 2020-05-02T08:30:15Z 0 %tolls"));
}

}  // namespace
