/*
 * Checks how products and regions become part numbers, version texts and requests, without any
 * server. The replacing of part number suffixes is tested here too.
 */
#include "UPD/unit_product.h"

#include <gtest/gtest.h>

#include "UPD/part_number.h"
#include "base/except.h"

namespace {

using namespace upd;

TEST(UnitProduct, MakesPartNumbers) {
    EXPECT_EQ(L"006-B0000-00", UnitProduct_t::CreatePartNumber(0));
    EXPECT_EQ(L"006-B2413-00", UnitProduct_t::CreatePartNumber(2413));
    // Five digits make the number one character longer. Building such a product still works; the
    // error comes when its request is created.
    EXPECT_EQ(L"006-B12345-00", UnitProduct_t::CreatePartNumber(12345));
    EXPECT_THROW(UnitProduct_t(L"", L"", 12345, L"USB").CreateRequest(),
                 base::except::OutOfRange_t);

    EXPECT_EQ(L"006-A0123-05", AdjustPartNumber(L"006-A0123-00", L"05"));
    EXPECT_EQ(L"06012", AdjustPartNumber(L"06", L"012"));
    // Holds on a system that passes both version checks; on an older one the first entries would
    // be missing.
    EXPECT_EQ((std::vector<std::wstring>{L"006-A0123-06", L"006-A0123-05", L"006-A0123-04"}),
              OSPartNumbers(L"006-A0123-00"));
}

TEST(UnitProduct, HasTheVersionOfItsSystemSoftware) {
    UnitProduct_t product(L"alias", L"name", 1, L"USB");
    // Region 1 does not hold the system software, so there is no version yet.
    product.AddRegion({1, 3, 10});
    EXPECT_EQ(L"", product.ProductVersionString());
    product.AddRegion({14, 3, 5});
    // A second region 14 changes nothing, as the first is taken. Minor 5 is padded to "05", while
    // 150 keeps its three digits.
    product.AddRegion({14, 2, 150});
    EXPECT_EQ(L"3.05", product.ProductVersionString());
    EXPECT_EQ(L"2.150", product.RegionList().back().VersionString());
}

TEST(UnitProduct, WritesItselfAsARequest) {
    UnitProduct_t product(L"", L"", 2413, L"USB");
    product.AddRegion({200, 3, 40});
    const updunit3::Request_t request = product.CreateRequest();
    EXPECT_EQ(L"006-B2413-00", request.PartNumber.Value);
    // The product was made with "USB", but CreateRequest does not use that.
    EXPECT_EQ(L"Card", request.TransferType.Value);
    EXPECT_EQ(-56, request.Region.at(0).RegionId.Value);
    EXPECT_EQ(40, request.Region.at(0).Version.VersionMinor.Value);
}

}  // namespace
