// The engine against the map writer.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <future>

#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/extended/field_values.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/regions/walk.h"
#include "UNT/tile/testing.h"
#include "support/damaged_input.h"
#include "support/map_writer/map_writer.h"

namespace unt::testing {
namespace {

using ::testing::ElementsAre;

// An opened work area together with the host of its files. The host is a member, so it exists by
// the time the constructor's body passes it to MDB_open(). A failed open is reported with
// EXPECT_EQ, because the fatal ASSERT forms can't stand in a constructor.
struct Made_t : MDB_work_area_type {
    explicit Made_t(const std::string& recipe, const char* sortName = "")
        : host(map_writer::MakeFiles(recipe), 512) {
        EXPECT_EQ(Status_t::Ok, MDB_open(*this, "T", sortName, host));
    }
    FolderHost_t host;
};

// Its first line crosses the 180° meridian, which lies at 8388608.
const std::string cCoast = R"(
    level 2 bits=16 inherited
    region
    level 1 bits=20
    region
    line 1 8388480,0 8388736,32
    region
    level 0
    region parent=1
    line 6 one-way label=A 8388600,0 8388620,5 8388610,-700
    point 47.3 poi=9 8388610,1
    point 4 indexed 8388600,2
    region parent=2
    area 0x87.1 class=05 field2=050a 8388000,0 8388100,0 8388100,100
    point 0x10B.2 label=B 8388050,50
)";

TEST(MadeTile, HasTheSameFeaturesInAContainerAndAcrossTheDateLine) {
    // The recipe of cCoast begins with a line break, so the form ends up on the "tile" line. Both
    // forms must give the same features, down to their order and references.
    for (const std::string form : {"", "container", "container tre=154 rgn=113 lbl=31 qmp=37"}) {
        SCOPED_TRACE(form);
        Made_t wa("tile T " + form + cCoast);
        // Longitudes past 8388607 come back less 16777216, the full circle: 8388620 in the recipe
        // is -8388596 here. Types are printed in decimal, so 0x87 is 135 and 0x10B is 267.
        EXPECT_THAT(AllFeatures(wa),
                    ElementsAre("135.1 #0 8388000,0 8388100,0 8388100,100",
                                "6.0 #1 8388600,0 -8388596,5 -8388606,-700 one-way",
                                "4.0 #0 8388600,2", "47.3 poi9 -8388606,1", "267.2 #3 8388050,50"));

        mdb_ual_type_tag area;
        MDB_lcl_hgtdepth_type height;
        wa.area_fltr = mpl::Filter_t(mpl::Filter_t::Inclusive, 0x87, 0x87);
        ASSERT_EQ(Status_t::Ok, MDB_get_1st_area(wa, area, shape_mode::gcFirstPoint));
        ASSERT_EQ(Status_t::Ok, MDB_get_lcl_hgtdepth(wa, area.local_fields.hgt_depth_pos, height));
        EXPECT_EQ(10u, height.value);

        // The area filter is still set, but it admits 0x87, the type of the one area there is. It
        // is the box that leaves two of the five features.
        MDB_set_srch_bbox(wa, {256, gcWestmost + 512}, 300, 0);
        EXPECT_EQ(2u, AllFeatures(wa).size());
        // Resolution 20 selects the level with bits=20, whose single line replaces the features of
        // level 0.
        MDB_set_rsltn(wa, 20, 0);
        EXPECT_THAT(AllFeatures(wa), ElementsAre("1.0 #0 8388480,0 -8388480,32"));
    }
}

TEST(MadeTile, LabelsComeBackInEveryCoding) {
    const struct {
        std::string tile, label;
        std::wstring text;
    } cases[] = {
        {"coding=6 shift=2", "Main St. [5°]", L"Main St. [5°]"},
        {"coding=7", "Main St", L"Main St"},
        {"coding=9 codepage=1251", "Улица", L"Улица"},
        {"coding=10 codepage=932", "東京 1", L"東京 1"},
        {"coding=11", "Straße 9", L"Straße 9"},
        {"coding=12\nword Street", "High Street 2", L"High Street 2"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.tile);
        // The label under test belongs to the second point, so its reference isn't that of the
        // first label in the tile. With coding=12 the tile's text brings a line of its own, which
        // adds "Street" to the words.
        Made_t wa("tile T " + c.tile + "\npoint 1 label=X 0,0\npoint 1 label=\"" + c.label +
                  "\" 0,0");
        MDB_upnt_type point;
        MDB_init_pnt(point, 0x10002);
        ASSERT_EQ(Status_t::Ok, MDB_get_pnt(wa, point));
        std::array<char, 200> text{};
        EXPECT_EQ(Status_t::Ok, mdb_get_lbl_offset(wa, point.label_ref, text, 0));
        EXPECT_EQ(c.text, SystemTextIn(text));
    }
}

TEST(MadeTile, OpensWithItsSortFile) {
    // The sort file has to match twice: by the name "S" given to MDB_open() and by the id 7 that
    // the tile asks for. Its order puts b before a, the reverse of the usual one, so a default
    // table would fail the first comparison.
    const Made_t wa("tile T sort=7\npoint 1 0,0\nsort S id=7 order=\"bB aAä\"", "S");
    EXPECT_LT(mdb_chr_strncmp_lvls(wa.srt_wa, "b", "a", gcWholeTexts, 0), 0);
    // "\xE4" is ä in Windows-1252. It shares a group with a, so the two are equal at level 0 and
    // differ only from level 1 on, where ä comes later.
    EXPECT_EQ(0, mdb_chr_strncmp_lvls(wa.srt_wa, "\xE4", "a", gcWholeTexts, 0));
    EXPECT_GT(mdb_chr_strncmp_lvls(wa.srt_wa, "\xE4", "a", gcWholeTexts, 1), 0);
}

TEST(MadeTile, TwoThreadsReadACityAtOnce) {
    // Each call makes its own work area and files, so the threads can meet only in state that lies
    // outside of them.
    const auto read = [] {
        Made_t wa("tile T\ncity 20 12");
        return AllFeatures(wa);
    };
    // Without std::launch::async the call might be put off until get() and run after the other
    // one, not beside it.
    auto other = std::async(std::launch::async, read);
    const std::vector<std::string> streets = read();
    // Twice 20 times 12. This must be fatal, since front() of an empty vector is undefined.
    ASSERT_EQ(480u, streets.size());
    EXPECT_EQ("6.0 #1 0,0 30,4 60,-3 90,0", streets.front());
    EXPECT_EQ(streets, other.get());
}

TEST(MadeTile, ADamagedContainerEndsInAStatus) {
    ForEachDamagedFile(map_writer::MakeFiles("tile T container coding=11 lbl=31" + cCoast),
                       [](const NamedFiles_t& files) {
                           // Made_t won't do here, as it expects every open to succeed. The host
                           // is declared before the work area and so outlives it.
                           FolderHost_t host(files);
                           MDB_work_area_type wa;
                           const Status_t status = MDB_open(wa, "T", "", host);
                           EXPECT_EQ(status == Status_t::Ok, wa.IsOpen());
                           // Called after a failed open too. What it returns doesn't matter, only
                           // that it comes back.
                           AllFeatures(wa);
                       });
}

}  // namespace
}  // namespace unt::testing
