#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "UPD/updunit3.h"

// Devices as the update server is asked about them.
namespace upd {

inline constexpr std::uint8_t gcSystemRegion = 14;  // holds a device's system software

// A part of a device's memory with software of its own.
class UnitRegion_t {
public:
    UnitRegion_t(std::uint8_t id, std::uint16_t versionMajor, std::uint16_t versionMinor)
        : mId(id), mVersion(versionMajor, versionMinor) {}

    std::uint8_t Id() const { return mId; }
    std::uint16_t VersionMajor() const { return mVersion.first; }
    std::uint16_t VersionMinor() const { return mVersion.second; }
    const std::pair<std::uint16_t, std::uint16_t>& Version() const { return mVersion; }
    std::wstring VersionString() const;  // "3.05"
    std::wstring BuildType() const { return L"Release"; }

    updunit3::Region_t CreateRegion() const;
    updunit3::Version_t CreateVersion() const;

private:
    std::uint8_t mId;
    std::pair<std::uint16_t, std::uint16_t> mVersion;
};

// A device, or one of the things in it that have a part number.
class UnitProduct_t {
public:
    // The transfer type is "Serial", "USB" or "Card"; any other ends the process.
    UnitProduct_t(const std::wstring& unitAlias, const std::wstring& productName,
                  const std::wstring& partNumber, const std::wstring& transferType);
    UnitProduct_t(const std::wstring& unitAlias, const std::wstring& productName,
                  std::uint16_t productId, const std::wstring& transferType);

    // "006-B2413-00" for 2413. An id of five digits gives an invalid part number.
    static std::wstring CreatePartNumber(std::uint16_t productId);

    void AddRegion(const UnitRegion_t& region) { mRegions.push_back(region); }

    const std::wstring& UnitAlias() const { return mUnitAlias; }  // how the caller knows the device
    const std::wstring& ProductName() const { return mProductName; }
    const std::wstring& TransferType() const { return mTransferType; }
    const std::vector<UnitRegion_t>& RegionList() const { return mRegions; }
    const std::wstring& PartNumber() const;  // an empty one ends the process
    // The version of the system software; empty when the product has none.
    std::wstring ProductVersionString() const;

    // A question with all regions, as for a card. Throws base::except::OutOfRange_t for an invalid
    // part number.
    updunit3::Request_t CreateRequest() const;

private:
    std::wstring mUnitAlias;
    std::wstring mProductName;
    std::wstring mTransferType;
    std::vector<UnitRegion_t> mRegions;
    std::wstring mPartNumber;
};

}  // namespace upd
