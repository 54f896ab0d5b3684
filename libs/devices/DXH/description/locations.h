#pragma once

#include "DXH/description/device_file.h"
#include "DXH/description/file_location.h"
#include "DXH/files/device_xfer.h"

namespace dxh {

// Where the files of a device go, by its description file. Paths are relative to the device; both
// constructor arguments must outlive this object.
class XmlDeviceLocations_t : public FileLocationIntf_t {
public:
    XmlDeviceLocations_t(const BrelkoDeviceFileIntf_t& description, const DeviceXferIntf_t& files)
        : mDescription(description), mFiles(files) {}

    using FileLocationIntf_t::LocationsForXfer;
    std::wstring LocationForXfer(const std::wstring& dataType, const std::wstring& fileType,
                                 const std::wstring& defaultPath, const std::wstring& defaultName,
                                 XferDirection_t direction) const override;
    // The files that are there, or else the place where a first one would go.
    void LocationsForXfer(const std::wstring& dataType, const std::wstring& fileType,
                          const std::wstring& defaultPath, const std::wstring& defaultName,
                          XferDirection_t direction,
                          std::vector<std::wstring>& locations) const override;

private:
    const BrelkoDeviceFileIntf_t& mDescription;
    const DeviceXferIntf_t& mFiles;
};

// Where files go on a volume without a description file: a fixed layout. Letter case matters to
// data and file types here.
class RemovableMediaLocations_t : public FileLocationIntf_t {
public:
    explicit RemovableMediaLocations_t(const DeviceXferIntf_t& files) : mFiles(files) {}

    using FileLocationIntf_t::LocationsForXfer;
    std::wstring LocationForXfer(const std::wstring& dataType, const std::wstring& fileType,
                                 const std::wstring& defaultPath, const std::wstring& defaultName,
                                 XferDirection_t direction) const override;
    void LocationsForXfer(const std::wstring& dataType, const std::wstring& fileType,
                          const std::wstring& defaultPath, const std::wstring& defaultName,
                          XferDirection_t direction,
                          std::vector<std::wstring>& locations) const override;

private:
    const DeviceXferIntf_t& mFiles;
};

}  // namespace dxh
