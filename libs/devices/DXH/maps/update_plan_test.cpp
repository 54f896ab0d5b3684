/*
 * Checks the update plan for a device with two versions of a generated product. Plan runs the
 * planner on image records filled in by hand and puts the result into one line of text. It hands
 * over mSpaces itself, so the free space that one call leaves is where the next one starts, unless
 * the test sets it anew.
 */
#include "DXH/maps/update_plan.h"

#include <gmock/gmock.h>

#include "DXH/kinds/testing.h"
#include "DXH/maps/testing.h"
#include "MPL/testing.h"
#include "TDB/utilities.h"

namespace {

constexpr std::uint64_t cMegabyte = 1'000'000;
// As much as the two regions of a product together.
constexpr std::uint64_t cImageSize = 10 * cMegabyte;

// Products of the versions 1.00 and 2.00, with two regions of 5 MB each.
std::string TwoProducts(const std::string& first, const std::string& second) {
    std::string recipe;
    for (const char* version : {"1", "2"}) {
        // The recipe is empty in the first round only, so version 1 gets the first name and
        // version 2 the second. The "00" below makes the versions 100 and 200.
        recipe += std::string("product ") + version + " name=\"" +
                  (recipe.empty() ? first : second) + "\" version=" + version +
                  "00\nbase\ntile BASE\npoint 1 0,0\n";
        for (const char* leaf : {"1", "2"}) {
            recipe += std::string("leaf ") + leaf + " 0,0 9,9 claims=5000000\n";
        }
    }
    return recipe;
}

class UpdatePlan : public dxh::testing::VolumeFixture_t {
protected:
    explicit UpdatePlan(const std::string& recipe = TwoProducts("Topo v1", "Topo v2"))
        : mFamily(recipe) {}

    dxh::ImgFileInfo_t Image(const win::UniqueDeviceId_t& volume, int version,
                             const std::set<std::uint32_t>& maps) const {
        // The path tells the version, as Plan prints it: "v1" or "v2". The size is the same
        // however many maps the image has.
        dxh::ImgFileInfo_t image{.deviceId = volume, .path = L"v" + std::to_wstring(version)};
        image.size = cImageSize;
        // Version 1 is the first id of the family, version 2 the second.
        const std::uint32_t product = mFamily.made.ids.at(version - 1);
        image.products[product] = L"Topo";
        for (const std::uint32_t map : maps) {
            image.mapRegionIds.insert({product, map});
        }
        return image;
    }

    // "remove PATH", then "send PRODUCT", then whether it fits.
    std::string Plan(const dxh::ImgFileInfos_t& images) {
        tdb::VersionedProducts_t products;
        for (const std::uint32_t id : mFamily.made.ids) {
            tdb::AddProductToVersionedProducts(tdb::ProductDir().FindProduct(id), products);
        }
        dxh::MapUpdate_t update;
        // 77 is also the unit id of mUnit, while mCard has none.
        const bool fits = BuildTransferDbForLatestDeviceProducts(77, dxh::testing::Card_t(mFiles),
                                                                 images, products, mSpaces, update);
        std::string plan;
        for (const dxh::ImgFileInfo_t& image : update.toRemove) {
            plan += "remove " + Narrow(image.path) + ", ";
        }
        for (const std::uint32_t id : update.productIds) {
            // The lower 16 bits give the number of the product in the recipe.
            plan += "send " + std::to_string(id & 0xFFFF) + ", ";
        }
        return plan + (fits ? "fits" : "too large");
    }

    // Comes before mFamily, so that the products are made with map installation allowed.
    const dxh::testing::MapInstallation_t mInstallation;
    const mpl::testing::MadeFamily_t mFamily;
    const win::UniqueDeviceId_t mUnit{77u, std::wstring(L"/unit/"), {}};
    const win::UniqueDeviceId_t mCard{{}, std::wstring(L"/card/"), {}};
    // Made from mUnit, which must be declared above. The card has no entry, so its images can't be
    // removed unless a test adds one.
    mic::FreeSpaces_t mSpaces{{mUnit, 0}};
};

// These names differ by more than the version, so the two count as separate products.
struct UpdatePlanOfASeries : UpdatePlan {
    UpdatePlanOfASeries()
        : UpdatePlan(TwoProducts("Norway 1:50000 North", "Norway 1:50000 South")) {}
};

TEST_F(UpdatePlan, ReplacesOldVersionsAndHalfInstalledOnes) {
    EXPECT_EQ("send 2, too large", Plan({}));
    // Neither image is complete, but together they have both regions, so nothing is sent.
    EXPECT_EQ("fits", Plan({Image(mUnit, 2, {1}), Image(mUnit, 2, {2})}));
    EXPECT_EQ(0u, mSpaces[mUnit]);
    // Only the removal of the old image changes the space: from 0 to 10 MB.
    EXPECT_EQ("remove v1, fits", Plan({Image(mUnit, 1, {1, 2}), Image(mUnit, 2, {1, 2})}));
    EXPECT_EQ(cImageSize, mSpaces[mUnit]);

    mSpaces[mUnit] = cMegabyte;
    // 1 MB and the two removed images of 10 MB make 21 MB. Sending both regions takes about 10 MB,
    // which leaves about 11.
    EXPECT_EQ("remove v1, remove v2, send 2, fits",
              Plan({Image(mUnit, 1, {1, 2}), Image(mUnit, 2, {1})}));
    EXPECT_NEAR(11 * cMegabyte, mSpaces[mUnit], cMegabyte);  // an image for an image
}

TEST_F(UpdatePlan, LeavesWhatItMustNotTouch) {
    // Each of the three images is of the old version and stays for another reason: it came with
    // the device, holds a second product, or lies on a volume without an entry.
    dxh::ImgFileInfo_t preprogrammed = Image(mUnit, 1, {1, 2});
    preprogrammed.preprogrammed = true;
    dxh::ImgFileInfo_t mixed = Image(mUnit, 1, {1, 2});
    mixed.products[7] = L"Other";
    mSpaces[mUnit] = 2 * cImageSize;
    EXPECT_EQ("send 2, fits", Plan({preprogrammed, mixed, Image(mCard, 1, {1, 2})}));
}

TEST_F(UpdatePlanOfASeries, LeavesTheOtherMap) {
    mSpaces[mUnit] = 2 * cImageSize;
    // The complete image of the northern map is not an old version of the southern one. It stays,
    // and only the southern one is sent.
    EXPECT_EQ("send 2, fits", Plan({Image(mUnit, 1, {1, 2})}));
    EXPECT_EQ("fits", Plan({Image(mUnit, 1, {1, 2}), Image(mUnit, 2, {1, 2})}));
}

TEST_F(UpdatePlan, CountsEachVolumeOfAUnit) {
    // The same unit id with another path is a volume of its own. Its 1 MB grows to 11 by the
    // removal, and the new image goes there, as the first volume has no room.
    const win::UniqueDeviceId_t second{77u, std::wstring(L"/unit2/"), {}};
    mSpaces[second] = cMegabyte;
    EXPECT_EQ("remove v1, send 2, fits", Plan({Image(second, 1, {1, 2})}));
    EXPECT_EQ(0u, mSpaces[mUnit]);
    EXPECT_NEAR(cMegabyte, mSpaces[second], cMegabyte);
}

TEST_F(UpdatePlan, FillsTheCardFirst) {
    mSpaces = {{mUnit, 2 * cImageSize}, {mCard, 2 * cImageSize}};
    EXPECT_EQ("send 2, fits", Plan({}));
    // The card has no unit id and so comes first. It has room for everything, and the unit is not
    // touched.
    EXPECT_EQ(2 * cImageSize, mSpaces[mUnit]);
    EXPECT_GT(2 * cImageSize, mSpaces[mCard]);

    // One map fits on each.
    mSpaces = {{mUnit, 7 * cMegabyte}, {mCard, 7 * cMegabyte}};
    // The 10 MB fit on neither volume as a whole. Split by region, 5 of 7 MB are taken on each,
    // and somewhat less than 2 MB remain.
    EXPECT_EQ("send 2, fits", Plan({}));
    EXPECT_GT(2 * cMegabyte, mSpaces[mUnit]);
    EXPECT_GT(2 * cMegabyte, mSpaces[mCard]);
}

}  // namespace
