// What a unit says about itself and its software.
#include <gmock/gmock.h>

#include "IOA/product_data.h"
#include "IOA/product_inventory.h"
#include "IOA/qmap_rgn_info.h"
#include "IOL/exception.h"
#include "support/scripted_link.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Builds the bytes of one region, with the same part number in both fields. The frame's id does
// not matter, since only its content is used.
std::string Region(const std::string& partNumber, unsigned int types = 0) {
    std::string field = partNumber;
    // Fills up with zeros to the width of the field. A number of 13 characters leaves no room for
    // a zero, which one test relies on.
    field.resize(13);
    return BytesOf(FrameOf(0, static_cast<unsigned char>(14), '\0',
                           static_cast<unsigned short>(305), types)) +
           field + field + std::string("Maps\0", 5);
}

std::vector<std::wstring> PartNumbers(const ioa::ProductInventory_t& inventory) {
    std::vector<std::wstring> numbers;
    for (const ioa::RegionInfo_t& info : inventory.regions) {
        numbers.push_back(info.partNumber);
    }
    return numbers;
}

}  // namespace

TEST(ProductData, TheNameEndsWhereTheVersionBegins) {
    // The third row shows that the capital spelling wins over an earlier small one. In the fourth
    // the match is at position 0, so nothing is left for the name.
    const struct {
        const wchar_t* description;
        const wchar_t* name;
    } cases[] = {
        {L"Model X Software Version 3.05", L"Model X"},
        {L"Model X software 3.05", L"Model X"},
        {L"a software Software b", L"a software"},
        {L" Software 2", L""},
        {L"Model X", L"Model X"},
    };
    for (const auto& c : cases) {
        ioa::ProductData_t data;
        // The second description must have no influence on the name.
        data.descriptions = {c.description, L"Basemap"};
        EXPECT_EQ(c.name, data.DisplayName());
    }
    EXPECT_EQ(L"", ioa::ProductData_t().DisplayName());
}

TEST(ProductData, TakesWholeTextsOnly) {
    // Low byte first: 096D is 2413 and 0131 is 305.
    const std::string numbers("\x6D\x09\x31\x01", 4);
    ioa::ProductData_t data;
    // "Thr" has no closing zero within the 11 bytes, so it is dropped without an error.
    data.AcceptFrame(Frame(255, numbers + std::string("One\0Two\0Thr", 11)));
    EXPECT_EQ(2413, data.productId);
    EXPECT_EQ(305, data.softwareVersion);
    EXPECT_THAT(data.descriptions, ElementsAre(L"One", L"Two"));

    ioa::ProductData_t bare;
    bare.AcceptFrame(Frame(255, numbers));
    EXPECT_THAT(bare.descriptions, IsEmpty());
    // Three bytes hold the product id but only half of the version. Missing numbers are an error,
    // unlike missing texts.
    EXPECT_THROW(bare.AcceptFrame(Frame(255, numbers.substr(1))), iol::BadFrame_t);
}

TEST(ProductInventory, ReadsWhatIsWhole) {
    ioa::ProductInventory_t inventory;
    const std::string last = Region("006-C");
    // The third region lacks just the zero behind its description and is left out without an
    // exception. Of the types 0xFFFFFF12 only bits 1 and 4 are in range.
    inventory.AcceptFrame(Frame(247, Region("006-A", 0xFFFFFF12) + Region("1234567890123") +
                                         last.substr(0, last.size() - 1)));
    EXPECT_THAT(PartNumbers(inventory), ElementsAre(L"006-A", L"123456789012"));
    const ioa::RegionInfo_t& first = inventory.regions.front();
    EXPECT_EQ(14, first.region);
    EXPECT_EQ(305, first.version);
    EXPECT_THAT(first.inventoryTypes, ElementsAre(1, 4));
    EXPECT_EQ(L"Maps", first.description);
}

TEST(ProductInventory, IsReadAsItWasWritten) {
    // "a number too long" is cut to 12 bytes, "a number too". The second region has only default
    // values and must still come back as a region of its own.
    const ioa::ProductInventory_t written(
        {{3, 210, {0, 2}, L"second", L"a number too long", L"Ä"}, {}});
    ioa::ProductInventory_t read;
    read.AcceptFrame(written.ProduceFrame());
    ASSERT_EQ(2u, read.regions.size());
    EXPECT_THAT(read.regions[0].inventoryTypes, ElementsAre(0, 2));
    EXPECT_EQ(L"second", read.regions[0].secondPartNumber);
    EXPECT_EQ(L"a number too", read.regions[0].partNumber);
    EXPECT_EQ(L"Ä", read.regions[0].description);
}

TEST(ProductInventory, KeepsOneRegionForEachRealPartNumber) {
    ioa::ProductInventory_t inventory;
    // Covers a repetition, an empty number and both placeholder characters.
    for (const wchar_t* number : {L"A", L"", L"B", L"A", L"C?D", L"*"}) {
        inventory.regions.emplace_back().partNumber = number;
    }
    inventory.TrimInventoryList();
    EXPECT_THAT(PartNumbers(inventory), ElementsAre(L"A", L"B"));
}

TEST(QmapRgnInfo, OlderUnitsHaveNoStatus) {
    // Two numbers of two bytes, then one of four, each low byte first: 00 00 00 01 is 0x01000000.
    const std::string numbers("\3\0\7\0\0\0\0\1", 8);
    ioa::QmapRgnInfo_t information(95);
    information.AcceptFrame(Frame(95, numbers));
    EXPECT_EQ(3, information.mapRegion);
    EXPECT_EQ(7, information.mapLimit);
    EXPECT_EQ(0x01000000u, information.mapSpace);
    EXPECT_EQ(ioa::QmapRgnInfo_t::Status_t::Ready, information.status);

    // A ninth byte is the status, and 4 is the highest value accepted. Without that byte the unit
    // counts as ready.
    information.AcceptFrame(Frame(95, numbers + "\4"));
    EXPECT_EQ(ioa::QmapRgnInfo_t::Status_t::AskUser, information.status);
    EXPECT_THROW(information.AcceptFrame(Frame(95, numbers + "\5")), iol::BadFrame_t);
    EXPECT_THROW(information.AcceptFrame(Frame(95, numbers.substr(1))), iol::BadFrame_t);
}
