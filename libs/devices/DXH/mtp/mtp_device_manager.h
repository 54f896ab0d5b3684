#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "DXH/device.h"
#include "DXH/mtp/mtp_xfer.h"

namespace dxh {

// What a search reads of a storage. A device object stands for it as long as none of this changes.
struct MtpStorageState_t {
    std::wstring productName;
    std::wstring name;
    std::uint64_t capacity = 0;
    std::wstring volumeIdentifier;
    bool isDescribed = false;
    // The description file, or the card's id; "" for none, and unknown when it can't be read.
    std::optional<std::wstring> identity;
    mtp::Session_t session = mtp::Session_t::None;  // counts for a storage without an id

    bool operator==(const MtpStorageState_t&) const = default;
};

// What is kept of one storage between searches.
class Mtp_t {
public:
    Mtp_t(std::shared_ptr<const MtpXfer_t> files, const glo::SmartPtr_t<Device_t>& device,
          MtpStorageState_t state)
        : mFiles(std::move(files)), mDevice(device), mState(std::move(state)) {}

    const std::wstring& PnpId() const { return mFiles->PnpId(); }
    const mtp::Object_t& StorageObject() const { return mFiles->StorageObject(); }
    const glo::SmartPtr_t<Device_t>& DevicePtr() const { return mDevice; }
    // Whether the device object suits what a search has found.
    bool IsStill(MtpStorageState_t state) const;
    void OwnerWasSeen() const { mFiles->OwnerWasSeen(); }
    // False at once for a path that does not lie below this storage's root.
    bool FileExists(const std::wstring& absolutePath) const;
    mtp::ObjectRef_t MtpFileId(const std::wstring& path) const { return mFiles->MtpFileId(path); }
    void RemoveFileSystem() const { mFiles->RemoveFileSystem(); }

private:
    std::shared_ptr<const MtpXfer_t> mFiles;
    glo::SmartPtr_t<Device_t> mDevice;
    MtpStorageState_t mState;
};

// Makes a device of each storage of the maker's MTP devices. Each search looks at them anew, and
// waits for running transfers. It keeps the device of a storage that is still the same. Any thread
// may call.
class MtpDeviceManager_t {
public:
    // The devices, sorted by their unique ids, as texts. One that fails is logged and passed over.
    Devices_t SearchDevices();
    Devices_t GetDevices() const;
    // What is kept of a storage, which must be there.
    Mtp_t GetDevice(const std::wstring& deviceKey, const std::wstring& storageId) const;
    // Throws glo::CommunicationsError_t when no storage has that file.
    mtp::ObjectRef_t Id(const std::wstring& absolutePath) const;
    // Forgets all devices, empties their mirrors and closes the MTP devices.
    void EraseDevices();

private:
    using Keys_t = std::set<std::wstring>;

    friend MtpDeviceManager_t& MtpDeviceManager();
    MtpDeviceManager_t();

    void SearchStorages(const std::wstring& deviceKey, const std::wstring& productName,
                        Keys_t& seen);
    void LookAt(const std::wstring& deviceKey, const std::wstring& productName,
                const mtp::Object_t& storage);
    void KeepOnly(const Keys_t& keys);

    mutable win::CriticalSection_t mLock;    // taken before that of any storage
    std::map<std::wstring, Mtp_t> mRecords;  // by their unique ids
};

// The manager of this program. Its devices are erased at the shutdown.
MtpDeviceManager_t& MtpDeviceManager();

// Reads a file in place on whichever storage its absolute path leads to. Throws
// fil::MediaUnavailable_t when there is no such file or it can't be opened.
glo::AutoPtr<fil::FileIntf_t> OpenMtpFile(const std::wstring& path, unsigned long cachedPages);
glo::SmartPtr_t<dsk::Media_t> OpenMtpMedia(const std::wstring& path);

}  // namespace dxh
