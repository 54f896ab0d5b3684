#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "DXH/device.h"
#include "DXH/mtp/mtp_xfer.h"

namespace dxh {

// What is kept of one storage between searches.
class Mtp_t {
public:
    Mtp_t(std::shared_ptr<const MtpXfer_t> files, const glo::SmartPtr_t<Device_t>& device)
        : mFiles(std::move(files)), mDevice(device) {}

    const std::wstring& PnpId() const { return mFiles->PnpId(); }
    const mtp::Object_t& StorageObject() const { return mFiles->StorageObject(); }
    const glo::SmartPtr_t<Device_t>& DevicePtr() const { return mDevice; }
    // False at once for a path that does not lie below this storage's root.
    bool FileExists(const std::wstring& absolutePath) const;
    mtp::ObjectRef_t MtpFileId(const std::wstring& path) const { return mFiles->MtpFileId(path); }
    void RemoveFileSystem() const { mFiles->RemoveFileSystem(); }

private:
    std::shared_ptr<const MtpXfer_t> mFiles;
    glo::SmartPtr_t<Device_t> mDevice;
};

// Makes a device of each storage of the maker's MTP devices, and keeps it for as long as searches
// see the storage: its description file is not read again. Any thread may call.
class MtpDeviceManager_t {
public:
    // Both give them sorted by their unique ids, as texts. A device that fails is logged and
    // passed over.
    Devices_t SearchDevices();
    Devices_t GetDevices() const;
    // The record must be there.
    Mtp_t GetDevice(const std::wstring& deviceKey, const std::wstring& storageId) const;
    // Throws glo::CommunicationsError_t when no storage has that file.
    mtp::ObjectRef_t Id(const std::wstring& absolutePath) const;
    // Forgets them all, empties their mirrors and closes the MTP devices.
    void EraseDevices();

private:
    using Keys_t = std::set<std::wstring>;

    friend MtpDeviceManager_t& MtpDeviceManager();
    MtpDeviceManager_t();

    void SearchStorages(const std::wstring& deviceKey, const std::wstring& productName,
                        Keys_t& seen);
    void KeepOnly(const Keys_t& keys);

    mutable win::CriticalSection_t mLock;    // taken before that of any storage
    std::map<std::wstring, Mtp_t> mRecords;  // by their unique ids
};

// Its devices are erased at the program's shutdown.
MtpDeviceManager_t& MtpDeviceManager();

// Read a file in place on whichever storage its absolute path leads to. They throw
// fil::MediaUnavailable_t when there is no such file or it can't be opened.
glo::AutoPtr<fil::FileIntf_t> OpenMtpFile(const std::wstring& path, unsigned long cachedPages);
glo::SmartPtr_t<dsk::Media_t> OpenMtpMedia(const std::wstring& path);

}  // namespace dxh
