/*
 * Checks how map products and the image files on a device are merged into one list of items, and
 * how an item turns itself into HTML. The fixture makes two versions of a product, and its List
 * condenses the items into short strings that a test can compare. Tests write images to the volume
 * and call List again, so an expectation builds on the files put there before it, unless a later
 * one has overwritten them.
 */
#include "DXH/maps/product_items.h"

#include <gmock/gmock.h>

#include "DXH/kinds/testing.h"
#include "DXH/maps/img_file_cache.h"
#include "DXH/maps/testing.h"
#include "MIC/size_cache.h"
#include "MPL/testing.h"
#include "TDB/utilities.h"
#include "WIN/files/file_names.h"

namespace {

using namespace dxh::testing;
using testing::ElementsAre;

class ProductItems : public VolumeFixture_t {
protected:
    // The cache of image infos is not part of the fixture, so what an earlier test has read there
    // must go first.
    ProductItems() {
        dxh::DeviceImgFileInfoCache().Clear();
        Put(L"volume/.keep");
    }

    // Name and tool tip, marked "+" when installed, "-" when partly, "!" when preprogrammed.
    std::vector<std::string> List(const dxh::Device_t& device) {
        // Builds the list anew from the installed products and the device. The items stay in the
        // member, so that a test can look behind the strings; the next call replaces them.
        tdb::VersionedProducts_t products;
        tdb::ProductDir().GetVersionedProducts(products);
        items = mic::CreateMapProductItemList(products, device, nullptr);
        std::vector<std::string> lines;
        for (const mic::MapProductItem_t& item : items) {
            lines.push_back(Narrow(item.InstallNameToolTip()) + (item.IsInstalled() ? "+" : "") +
                            (item.IsPartial() ? "-" : "") + (item.IsPreprogrammed() ? "!" : ""));
        }
        return lines;
    }

    // Must stand before mFamily: members are made in the order of their declaration, and only
    // products made after this know the files of their maps.
    const MapInstallation_t mInstallation;
    const mpl::testing::MadeFamily_t mFamily{
        "product 1 name=\"Topo v1\" version=100\nbase\ntile BASE\npoint 1 0,0\n" +
        mpl::testing::RowOfRegions(2) +
        "product 2 name=\"Topo v2\" version=200\nbase\ntile BASE\npoint 1 0,0\n" +
        mpl::testing::RowOfRegions(2)};
    // The ids are read from mFamily, which must therefore be declared above them. The recipe's
    // first product is version 100, the second 200.
    const std::uint32_t mOld = mFamily.made.ids[0];
    const std::uint32_t mNew = mFamily.made.ids[1];
    mic::MapProductItems_t items;
};

TEST_F(ProductItems, PutProductsAndTheirImagesTogether) {
    const Card_t card(mFiles);
    EXPECT_THAT(List(card), ElementsAre("Topo v1", "Topo v2"));

    // The image has region 1 of two, hence the "-". Its item moves ahead of the product that is
    // not installed.
    Put(L"volume/Brelko/a.img", ImageOf(mNew, {1}));
    EXPECT_THAT(List(card), ElementsAre("Topo v2:\n    a.img+-", "Topo v1"));
    // Region 2 lies in another folder and another file, yet completes the product: the "-" goes,
    // and the tool tip names both files.
    Put(L"volume/Map/b.img", ImageOf(mNew, {2}));
    // One image with maps of the products 7 and 8 makes a single item, not one for each product.
    Put(L"volume/Brelko/mixed.img", ImageWithList(Listed(7, 1, "A") + Listed(8, 1, "B")));
    Put(L"volume/Brelko/other.img", ImageOf(9, {1}, "Other"));
    EXPECT_THAT(List(card),
                ElementsAre("Other:\n    other.img+", "Several products: \n    A\n    B+",
                            "Topo v2:\n    a.img\n    b.img+", "Topo v1"));
    // The name shows the file, while the tool tip above lists the products in it.
    EXPECT_EQ(L"Several products: mixed.img", items[1].Name());

    // True for an image that the item holds, false for one of another item. One of the two images
    // is left afterwards.
    EXPECT_TRUE(items[2].RemoveImgInfo(items[2].Images()[0]));
    EXPECT_FALSE(items[2].RemoveImgInfo(items[0].Images()[0]));
    EXPECT_EQ(1u, items[2].Images().size());
}

TEST_F(ProductItems, LeaveOutADamagedProduct) {
    // Nothing is appended to this recipe, whereas the products of the fixture get two regions
    // each. The family lives until the end of the test, so the product is there while the list is
    // made, and is expected to be missing from it.
    const mpl::testing::MadeFamily_t withoutMaps{mpl::testing::gcProduct};
    EXPECT_THAT(List(Card_t(mFiles)), ElementsAre("Topo v1", "Topo v2"));
}

TEST_F(ProductItems, AreWrittenAsHtml) {
    // Filled in by hand, without a file. The name has the five characters that HTML needs escaped,
    // and the size shows that a megabyte counts as 1,000,000 bytes: 1'500'000 gives 1.50 MB.
    dxh::ImgFileInfo_t image;
    image.path = L"/device/a.img";
    image.size = 1'500'000;
    image.products[9] = L"<b>'A' & \"B\"";
    EXPECT_EQ(
        LR"(<div id='map_0' class='map_item sent' OnClick="ItemClicked( 0 );" >
    <input type='checkbox' id='map_0_check' checked='checked' />
    <div class='name'>&lt;b&gt;&#39;A&#39; &amp; &quot;B&quot;</div>
    <div class='description' id='map_0_sent'>On the device: 1.50 MB</div>
    <div class='description' style='display: none;' id='map_0_unsent'>Will be removed from the device: 1.50 MB</div>
</div>
)",
        mic::MapProductItem_t(image).Html(0));
    // An item that came with the device has no click handler, a disabled box and no text about its
    // removal.
    image.preprogrammed = true;
    image.products[9] = L"Roads";
    EXPECT_EQ(
        LR"(<div id='map_12' class='map_item uneditable' >
    <input type='checkbox' id='map_12_check' checked='checked' disabled='disabled' />
    <div class='name'>Roads</div>
    <div class='description'>On the device: 1.50 MB</div>
</div>
)",
        mic::MapProductItem_t(image).Html(12));

    const Card_t card(mFiles);
    // Made from a product instead of an image, and given region 1 of two below. That makes it
    // partial, so the HTML offers a selection of three states in place of a check box.
    mic::MapProductItem_t partial(tdb::ProductDir().FindProduct(mNew), card);
    image.preprogrammed = false;
    image.products = {{mNew, L"Topo"}};
    image.mapRegionIds = {{mNew, 1}};
    ASSERT_TRUE(partial.AddInstallForImgInfo(image, card, nullptr));
    // Until a state is chosen, a partial item sends nothing.
    EXPECT_FALSE(partial.WillInstallNewFiles());
    partial.PartialState(mic::PartialInstallState_t::FullInstall);
    EXPECT_TRUE(partial.WillInstallNewFiles());
    // Remove is the option with the value 0. The HTML marks it as selected and shows the text
    // about removal, while the other two descriptions are hidden.
    partial.PartialState(mic::PartialInstallState_t::Remove);
    // Asks for the same estimate instead of naming a number, which would depend on how the maps
    // are generated.
    const std::wstring whole =
        win::FileSizeString(mic::ProductSizeEstimateCache().FullProductSizeEstimate(
                                tdb::ProductDir().FindProduct(mNew)),
                            win::FileSizeSystem);
    EXPECT_EQ(
        LR"(<div id='map_1' class='map_item unsent'>
    <select  id='map_1_select' OnChange="SelectionChanged( 1 );" />
        <option value='1' >Leave as it is</option>
        <option value='0' selected='selected'>Remove</option>
        <option value='2' >Send all maps</option>
    </select>
    <div class='name'>Topo v2</div>
    <div class='description' style='display: none;' id='map_1_sent'>Will be sent to the device: )" +
            whole +
            LR"(</div>
    <div class='description' id='map_1_unsent'>Will be removed from the device: 1.50 MB</div>
    <div class='description' style='display: none;' id='map_1_partialsent'>Some maps are on the device: 1.50 MB</div>
</div>
)",
        partial.Html(1));
}

TEST_F(ProductItems, NeverMixWhatCameWithTheDevice) {
    const Card_t card(mFiles);
    // Half a product that came with the device gets an item of its own, named after the list in
    // the image. Both versions are still offered as not installed.
    Put(L"volume/Brelko/a.img", Preprogrammed(ImageOf(mNew, {1}, "Half")));
    EXPECT_THAT(List(card), ElementsAre("Half:\n    a.img+!", "Topo v1", "Topo v2"));
    // With both regions, the image takes the place of the product itself, under the product's
    // name.
    Put(L"volume/Brelko/a.img", Preprogrammed(ImageOf(mNew, {1, 2})));
    EXPECT_THAT(List(card), ElementsAre("Topo v2:\n    a.img+!", "Topo v1"));
}

TEST_F(ProductItems, OfferAUnitTheLatestVersion) {
    Put(L"volume/Brelko/BrelkoDevice.xml", DescriptionFile(""));
    const Unit_t unit(mFiles);
    // Without images, the older version is not offered. Below, it appears once an image on the
    // unit has maps of it, be it half of them or all.
    EXPECT_THAT(List(unit), ElementsAre("Topo v2"));
    Put(L"volume/Brelko/a.img", Preprogrammed(ImageOf(mOld, {1}, "Half")));
    EXPECT_THAT(List(unit), ElementsAre("Half:\n    a.img+!", "Topo v1", "Topo v2"));
    Put(L"volume/Brelko/a.img", ImageOf(mOld, {1, 2}));
    EXPECT_THAT(List(unit), ElementsAre("Topo v1:\n    a.img+", "Topo v2"));
}

}  // namespace
