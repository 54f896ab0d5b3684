/*
 * Turns a device and its memory regions into a request to the update server. A product collects
 * regions, each with an id and a version, and CreateRequest writes them in the order in which they
 * were added. The region with the id of the system software also gives the product its version.
 */
#include "UPD/unit_product.h"

#include "base/except.h"
#include "base/metadata.h"

namespace upd {

std::wstring UnitRegion_t::VersionString() const {
    return base::system::DeviceStringFromVersion({VersionMajor(), VersionMinor()});
}

updunit3::Region_t UnitRegion_t::CreateRegion() const {
    // The id is sent as a signed byte, so ids above 127 turn negative: 200 becomes -56.
    // UnitRegionUpdate_t casts it back.
    return {static_cast<std::int8_t>(mId), CreateVersion()};
}

updunit3::Version_t UnitRegion_t::CreateVersion() const {
    return {VersionMajor(), VersionMinor(), BuildType()};
}

UnitProduct_t::UnitProduct_t(const std::wstring& unitAlias, const std::wstring& productName,
                             const std::wstring& partNumber, const std::wstring& transferType)
    : mUnitAlias(unitAlias),
      mProductName(productName),
      mTransferType(transferType),
      mPartNumber(partNumber) {
    // Checking here covers both constructors, as the one that takes a product id delegates to this
    // one.
    if (transferType != L"Serial" && transferType != L"USB" && transferType != L"Card") {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
}

UnitProduct_t::UnitProduct_t(const std::wstring& unitAlias, const std::wstring& productName,
                             std::uint16_t productId, const std::wstring& transferType)
    : UnitProduct_t(unitAlias, productName, CreatePartNumber(productId), transferType) {}

std::wstring UnitProduct_t::CreatePartNumber(std::uint16_t productId) {
    return base::system::DevicePartNumber(productId);
}

const std::wstring& UnitProduct_t::PartNumber() const {
    base::Assert(!mPartNumber.empty());
    return mPartNumber;
}

std::wstring UnitProduct_t::ProductVersionString() const {
    // The first match wins when several regions carry that id.
    for (const UnitRegion_t& region : mRegions) {
        if (region.Id() == gcSystemRegion) {
            return region.VersionString();
        }
    }
    return {};
}

updunit3::Request_t UnitProduct_t::CreateRequest() const {
    xml::Vector_t<updunit3::Region_t> regions;
    for (const UnitRegion_t& region : mRegions) {
        regions.push_back(region.CreateRegion());
    }
    // The type is "Card" whatever mTransferType holds. GetFirmwareUpdates, which sends the
    // product's own type, builds its requests itself.
    return {mPartNumber, L"Card", regions};
}

}  // namespace upd
