#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "UPD/unit_product.h"

// What the update server offers for a device.
namespace upd {

// New software for one region.
struct UnitRegionUpdate_t {
    UnitRegionUpdate_t(const updunit3::Update_t& update);

    updunit3::Update_t Xml() const;  // throws base::except::OutOfRange_t for an empty text

    UnitRegion_t region;
    std::optional<std::wstring> additionalInfo;
    std::optional<std::wstring> changeDescription;  // HTML
    std::optional<std::wstring> notes;              // HTML
    std::uint32_t size;                             // in kilobytes
    std::optional<std::wstring> md5Sum;             // hexadecimal, in any case
    std::wstring location;                          // the file's address
    std::wstring description;                       // the update's name
};

// All that is offered for one product.
struct UnitFirmwareUpdate_t {
    UnitFirmwareUpdate_t() = default;
    // The products are those that the server was asked about. Throws upd::InvalidResponse_t when
    // the answer is about none of them.
    UnitFirmwareUpdate_t(const updunit3::Response_t& response,
                         const std::vector<UnitProduct_t>& products);

    std::wstring ProductUpdatesSizeString() const;  // "12.3 MB"
    // Lets each region's location name a file that begins with the path, goes on with the part
    // number and has the extension of the address.
    void MakeRegionPathsRelative(const std::wstring& basePath);
    void Write(xml::OStream_t& output) const;

    std::wstring productName;
    std::wstring partNumber;
    std::wstring licenseLocation;  // address of the licence's text
    std::optional<std::wstring> additionalInfo;
    std::wstring version = L"0.0";  // of the system software that is offered, if any
    std::uint64_t totalSize = 0;    // in kilobytes
    std::vector<UnitRegionUpdate_t> regionUpdates;
};

}  // namespace upd
