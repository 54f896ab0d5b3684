/*
 * Splits made-up map families into images and checks how many maps each one gets, which memory it
 * goes to and how large all are together. The fixture builds a database from a family's products,
 * then gives it both to the split and to the size estimate, which must agree on success. Images,
 * totals and the last result stay in the fixture for the test to read. The later tests change a
 * database directly and check that sizes follow, and that a region without maps of its own is
 * refused.
 */
#include "MIC/image_databases.h"

#include <gmock/gmock.h>

#include <fstream>

#include "MIC/image_content.h"
#include "MPL/testing.h"
#include "support/product_files.h"

namespace {

using namespace mic;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint64_t cMegabyte = 1'000'000;

// Regions without tiles, whose files are said to be so large.
std::string Leaves(int count, std::uint64_t size) {
    std::string leaves;
    for (int i = 1; i <= count; ++i) {
        leaves += "leaf " + std::to_string(i) + " 0,0 9,9 claims=" + std::to_string(size) + "\n";
    }
    return leaves;
}

class SplitMaps : public testing::Test {
protected:
    SplitMaps() { tdb::ProductDir_t::AllowMapInstallation(true); }

    // The number of maps in each image, and its target.
    std::vector<std::string> Split(const mpl::testing::MadeFamily_t& family,
                                   const MemorySizes_t& memories) {
        // A new database for each call, so families don't add up. The images are a member, and the
        // next call replaces them.
        udb::Database_t maps;
        for (const std::uint32_t id : family.made.ids) {
            AddMapsInProductToDb(tdb::ProductDir().FindProduct(id), maps);
        }
        isDone = SplitNMapDatabase(maps, memories, images);
        std::uint64_t total = 0;
        EXPECT_EQ(isDone, NMapDatabaseSizeEstimate(maps, memories, total));
        // One entry for each call, also when the split fails, so totals.back() belongs to the
        // latest one.
        totals.push_back(total);
        std::vector<std::string> words;
        for (const MapImgDatabase_t& image : images) {
            // "9>0" stands for nine maps that go to the first memory, and "1" for one map without
            // a target.
            words.push_back(std::to_string(image.MapCount()) +
                            (image.targetIdx ? ">" + std::to_string(*image.targetIdx) : ""));
        }
        return words;
    }

    MapImgDatabases_t images;
    std::vector<std::uint64_t> totals;
    bool isDone = false;
};

TEST_F(SplitMaps, GoesByProductThenByNumberThenByHalves) {
    const std::string second = "product 2\nbase\ntile BASE\npoint 1 0,0\n";
    // Each region claims one byte, so number and not size decides. The products part first, into
    // 1501 and 1500 maps. The 1500 stay together, while 1501 are halved into 750 and 751.
    const mpl::testing::MadeFamily_t many(mpl::testing::gcProduct + Leaves(1501, 1) + second +
                                          Leaves(1500, 1));
    EXPECT_THAT(Split(many, {}), ElementsAre("750", "751", "1500"));
    EXPECT_TRUE(isDone);

    // An image holds 4 GiB.
    const mpl::testing::MadeFamily_t large(mpl::testing::gcProduct + Leaves(9, 900 * cMegabyte));
    EXPECT_THAT(Split(large, {}), ElementsAre("4", "2", "3"));
    // Each region claims 67'296 bytes less than 4 GiB. Even alone it is refused, as an image needs
    // room besides its tiles, and one map can't be halved.
    const mpl::testing::MadeFamily_t tooLarge(mpl::testing::gcProduct + Leaves(2, 4'294'900'000));
    Split(tooLarge, {});
    EXPECT_FALSE(isDone);
}

TEST_F(SplitMaps, FillsMemoriesInTheirOrder) {
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct + Leaves(10, 10 * cMegabyte));
    EXPECT_THAT(Split(family, {}), ElementsAre("10"));
    const std::uint64_t size = images.front().MapImgSize();
    EXPECT_EQ(size, totals.back());

    EXPECT_THAT(Split(family, {size + 1}), ElementsAre("10>0"));
    EXPECT_THAT(Split(family, {size}), ElementsAre("9>0", "1"));  // it must be smaller
    // The first memory has a fifth of the room and stays empty.
    EXPECT_THAT(Split(family, {size / 5, size + 1}), ElementsAre("10>1"));
    EXPECT_EQ(size + size / 5, totals.back());  // with the room that is left over in the first
    // A memory without room is passed over but keeps its index. Half the size takes four maps,
    // since five with the image's own needs are no smaller than it.
    EXPECT_THAT(Split(family, {0, size / 2, size}), ElementsAre("4>1", "6>2"));
    EXPECT_THAT(Split(family, {size / 10}), ElementsAre("10"));
    EXPECT_TRUE(isDone);  // although it fits nowhere
}

TEST_F(SplitMaps, FollowsChangesOfTheDatabase) {
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct + Leaves(3, cMegabyte));
    const MapImgDatabase_t image;
    udb::Database_t& maps = *image.Database();
    EXPECT_EQ(0u, image.MapImgSize());
    // The family has regions 1 to 3, so 99 is unknown, and the next line adds 2 again. Neither may
    // throw.
    AddMapsInPartialProductToDb(family.Product(), {1, 2, 99}, maps);
    AddMapsInPartialProductToDb(family.Product(), {2}, maps);
    const std::uint64_t two = image.MapImgSize();
    EXPECT_EQ(GetSizeEstimate(maps, {}), two);
    EXPECT_GT(two, 2 * cMegabyte);
    maps.map_erase(*maps.Maps().begin());
    EXPECT_LT(image.MapImgSize(), two);
    RemoveMapsInProductFromDb(family.Product(), maps);
    EXPECT_THAT(maps.Maps(), IsEmpty());
}

// As a device's list of its maps can name it.
TEST_F(SplitMaps, RefusesARegionThatOnlyHoldsOthers) {
    using namespace product_files;
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct + Leaves(1, 1));
    family.Remove();
    // Appended between Remove() and Install(), so that the installed product has it. Its first
    // number, 7, is the id of the map inserted below.
    std::ofstream(family.bundle / "Product1/Product.tdb", std::ios::binary | std::ios::app)
        << Record('B', U32(7) + U32(0) + std::string(16, '\0') + Text("Group"));
    family.Install();
    udb::Database_t maps;
    maps.map_insert({7, L"Group", family.ProductId(), {}, {}});
    EXPECT_THROW(GetMapsSize(maps, {}), tdb::RegionDir_t::RegionNotFound_t);
    // The same lookup fails here, but the split reports it by its result and doesn't throw.
    EXPECT_FALSE(SplitNMapDatabase(maps, {}, images));
}

}  // namespace
