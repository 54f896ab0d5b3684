#pragma once

#include <memory>

#include "DXH/description/locations.h"
#include "DXH/device.h"
#include "DXH/files/device_paths.h"
#include "DXH/files/device_xfer.h"
#include "DXH/kinds/hideable.h"

namespace dxh {

class BrelkoDeviceFileIntf_t;

// A volume without a description file, such as a memory card. It takes nearly everything, in a
// fixed layout of folders.
//
// Making one gives the volume an id, kept in a small file on it. Where that can't be written, the
// id is new each time.
class RemovableMedia_t : public Device_t {
public:
    // The volume's path ends in "/".
    RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName);

    const std::wstring& DisplayName() const override { return mDisplayName; }
    int ModelType() const override { return 0; }
    const Capabilities_t& Capabilities() const override { return mCapabilities; }
    std::vector<unsigned int> SupportedJnxFileFormats() const override;
    std::vector<std::wstring> MapLocations() const override;
    std::vector<std::wstring> BaseMapLocations() const override { return {}; }
    bool SupportsFileIntf() const override { return true; }
    bool SupportsFileLocationIntf() const override { return true; }
    const DeviceXferIntf_t& GetFileXferIntf() const override { return *mFiles; }
    const FileLocationIntf_t& GetFileLocationIntf() const override { return mLocations; }
    win::UniqueDeviceId_t UniqueDeviceId() const override;

    std::wstring VolumePrefix() const { return mVolume; }
    // The device that this card is in decides whether several map images and additional files for
    // maps make sense.
    void ParentDeviceFile(const BrelkoDeviceFileIntf_t& description);

    void SendHideFile() { mHiding.SendHideFile(); }
    void RemoveHideFile() { mHiding.RemoveHideFile(); }
    bool IsHidden() { return mHiding.IsHidden(); }

    // Bytes that a file of that name may fill.
    std::uint64_t BytesAvailable(const std::wstring& path) const { return mFiles->FreeSpace(path); }
    void SendFile(fil::FileIntf_t& source, const std::wstring& path, TransferProgress_t& progress,
                  thr::CancelRequested_t& cancelRequested) const {
        mFiles->SendFile(source, path, progress, cancelRequested);
    }

    // Where the files of the fixed layout (device_paths.h) are on this volume.
    std::wstring AdmPath() const { return mFiles->AbsolutePath(dxh::AdmPath()); }
    std::wstring GpxPath() const { return mFiles->AbsolutePath(dxh::GpxPath()); }
    std::wstring FitActivitiesPath() const {
        return mFiles->AbsolutePath(dxh::FitActivitiesPath());
    }
    std::wstring FitLocationsPath() const { return mFiles->AbsolutePath(dxh::FitLocationsPath()); }
    std::wstring StandardMapFilePath() const {
        return mFiles->AbsolutePath(dxh::StandardMapFilePath());
    }

    // Absolute paths. The second form gives the files that are there, or else the place where one
    // of that name would go.
    std::wstring LocationForXfer(const std::wstring& extension, const std::wstring& folder,
                                 const std::wstring& baseName) const;
    std::vector<std::wstring> LocationsForXfer(const std::wstring& extension,
                                               const std::wstring& folder,
                                               const std::wstring& baseName) const;

protected:
    // For a medium whose files are reached in another way.
    RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName,
                     std::shared_ptr<const DeviceXferIntf_t> files, Capabilities_t capabilities);

private:
    std::wstring mVolume;
    std::wstring mDisplayName;
    std::shared_ptr<const DeviceXferIntf_t> mFiles;
    RemovableMediaLocations_t mLocations{*mFiles};
    MassStorageHidable_t mHiding{*mFiles};
    glo::Optional_t<std::wstring> mCardId;
    Capabilities_t mCapabilities;
};

}  // namespace dxh
