#pragma once

#include <memory>

#include "DXH/description/locations.h"
#include "DXH/device.h"
#include "DXH/files/device_paths.h"
#include "DXH/files/device_xfer.h"

namespace dxh {

// A device of the maker whose description file is damaged. It can take new software, which repairs
// the file; it has no unit id and no inventory, and asking for them throws dxh::Exception_t.
class InvalidXmlDevice_t : public Device_t {
public:
    const std::wstring& DisplayName() const override { return mDisplayName; }
    int ModelType() const override { return 0; }
    const Capabilities_t& Capabilities() const override;
    std::uint32_t ReceiveUnitId() const override;
    ioa::ProductInventory_t ReceiveProductInventory() const override;
    std::vector<std::wstring> MapLocations() const override;
    bool SupportsFileIntf() const override { return true; }
    bool SupportsFileLocationIntf() const override { return true; }
    const DeviceXferIntf_t& GetFileXferIntf() const override { return *mFiles; }
    const FileLocationIntf_t& GetFileLocationIntf() const override { return mLocations; }

    const std::wstring& PartNumber() const { return mPartNumber; }
    std::wstring VolumePrefix() const { return mFiles->AbsolutePath({}); }
    std::wstring LocationForUpdate() const;

protected:
    InvalidXmlDevice_t(const std::wstring& displayName, const std::wstring& partNumber,
                       std::shared_ptr<const DeviceXferIntf_t> files)
        : mDisplayName(displayName), mPartNumber(partNumber), mFiles(std::move(files)) {}

private:
    std::wstring mDisplayName;
    std::wstring mPartNumber;
    std::shared_ptr<const DeviceXferIntf_t> mFiles;
    RemovableMediaLocations_t mLocations{*mFiles};
};

class InvalidMassStorage_t : public InvalidXmlDevice_t {
public:
    InvalidMassStorage_t(const std::wstring& volume, const std::wstring& name,
                         const std::wstring& partNumber)
        : InvalidXmlDevice_t(
              name, partNumber,
              std::make_shared<DeviceXfer_t>(
                  volume, name, DamagedUnitAsOwner(partNumber, gcBrelkoDeviceXmlRelativePath))) {}
};

// The model's part number in a damaged description file; empty when none is found. Looks at the raw
// text near its beginning.
std::wstring PartNumberFromInvalidXml(const std::wstring& descriptionPath);

}  // namespace dxh
