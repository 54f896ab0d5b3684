#include "DXH/mtp/mtp_device_manager.h"

#include "DXH/mtp/mtp_devices.h"
#include "MTP/devices/controller.h"
#include "MTP/reading/readers.h"
#include "WIN/debug_server.h"
#include "base/shutdown.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

using Files_t = std::shared_ptr<const MtpXfer_t>;

// Empty when the file is so damaged that it does not even tell the model.
glo::SmartPtr_t<Device_t> DescribedDevice(const Files_t& files) {
    const std::wstring path = files->HostPath(gcBrelkoDeviceXmlRelativePath);
    try {
        return new BrelkoMtpDevice_t(files, BrelkoDeviceFileFactory_t().GetDeviceFile(path));
    } catch (const InvalidBrelkoDeviceFile_t&) {
        const std::wstring partNumber = PartNumberFromInvalidXml(path);
        return partNumber.empty() ? nullptr : new InvalidBrelkoMtpDevice_t(partNumber, files);
    }
}

glo::SmartPtr_t<Device_t> DeviceOf(const Files_t& files, const mtp::Object_t& storage) {
    if (storage.IsInternalStorage() && files->FileExists(gcBrelkoDeviceXmlRelativePath)) {
        return DescribedDevice(files);
    }
    const std::wstring name = storage.name.empty() ? storage.objectId : storage.name;
    return new MtpRemovableMedia_t(files->DisplayName() + L" " + name, files);
}

mtp::ObjectRef_t ObjectAt(const std::wstring& path) {
    try {
        return MtpDeviceManager().Id(path);
    } catch (const glo::CommunicationsError_t&) {
        mtp::ThrowUnavailable(path);
    }
}

}  // namespace

bool Mtp_t::FileExists(const std::wstring& absolutePath) const {
    return mtp::PathToKey(absolutePath).starts_with(StorageObject().FileSystemKey() + L"/") &&
           mFiles->FileExists(absolutePath);
}

MtpDeviceManager_t::MtpDeviceManager_t() {
    base::system::AtShutdown([this] { EraseDevices(); });
}

Devices_t MtpDeviceManager_t::SearchDevices() {
    const win::SmartCriticalSection_t lock(mLock);
    Keys_t seen;
    for (const auto& [deviceKey, productName] : mtp::Controller().GetMtpDrives()) {
        const std::string device = "device '" + plat::ReadableUtf8(productName) + "'";
        try {
            SearchStorages(deviceKey, productName, seen);
        } catch (const base::except::Exception_t& error) {
            win::DebugServer().PrintException(error, "Error while processing " + device);
        } catch (const std::exception&) {
            win::DebugServer().PrintLine("Unknown error while processing ", device);
        }
    }
    KeepOnly(seen);
    return GetDevices();
}

Devices_t MtpDeviceManager_t::GetDevices() const {
    const win::SmartCriticalSection_t lock(mLock);
    Devices_t devices;
    for (const auto& [key, record] : mRecords) {
        devices.push_back(record.DevicePtr());
    }
    return devices;
}

Mtp_t MtpDeviceManager_t::GetDevice(const std::wstring& deviceKey,
                                    const std::wstring& storageId) const {
    const win::SmartCriticalSection_t lock(mLock);
    const auto record = mRecords.find(MtpXfer_t::UniqueId(deviceKey, storageId));
    base::Assert(record != mRecords.end());
    return record->second;
}

mtp::ObjectRef_t MtpDeviceManager_t::Id(const std::wstring& absolutePath) const {
    const win::SmartCriticalSection_t lock(mLock);
    for (const auto& [key, record] : mRecords) {
        if (record.FileExists(absolutePath)) {
            return record.MtpFileId(absolutePath);
        }
    }
    throw glo::CommunicationsError_t(__FILE__, __LINE__, {});
}

void MtpDeviceManager_t::EraseDevices() {
    const win::SmartCriticalSection_t lock(mLock);
    KeepOnly({});
}

void MtpDeviceManager_t::SearchStorages(const std::wstring& deviceKey,
                                        const std::wstring& productName, Keys_t& seen) {
    std::list<mtp::Object_t> storages;
    mtp::Controller().GetStorages(deviceKey, storages);
    // First these, so that a new storage that fails does not take the known ones with it.
    for (const mtp::Object_t& storage : storages) {
        seen.insert(MtpXfer_t::UniqueId(deviceKey, storage.objectId));
    }
    for (const mtp::Object_t& storage : storages) {
        const std::wstring key = MtpXfer_t::UniqueId(deviceKey, storage.objectId);
        if (mRecords.contains(key) || !mtp::Controller().IsBrelkoMtpDevice(deviceKey)) {
            continue;
        }
        const auto files = std::make_shared<const MtpXfer_t>(deviceKey, productName, storage);
        if (const glo::SmartPtr_t<Device_t> device = DeviceOf(files, storage);
            device.Get() != nullptr) {
            mRecords.emplace(key, Mtp_t(files, device));
        } else {
            files->RemoveFileSystem();
        }
    }
}

// An MTP device is closed only with its last storage: closing ends the session of all of them.
void MtpDeviceManager_t::KeepOnly(const Keys_t& keys) {
    Keys_t unusedDevices;
    for (const auto& [key, record] : mRecords) {
        if (!keys.contains(key)) {
            record.RemoveFileSystem();
            unusedDevices.insert(record.PnpId());
        }
    }
    std::erase_if(mRecords, [&](const auto& entry) { return !keys.contains(entry.first); });
    for (const auto& [key, record] : mRecords) {
        unusedDevices.erase(record.PnpId());
    }
    for (const std::wstring& deviceKey : unusedDevices) {
        mtp::Controller().DeviceRemoved(deviceKey);
    }
}

MtpDeviceManager_t& MtpDeviceManager() {
    static auto& manager = *new MtpDeviceManager_t;
    return manager;
}

glo::AutoPtr<fil::FileIntf_t> OpenMtpFile(const std::wstring& path, unsigned long cachedPages) {
    return std::make_unique<mtp::CachedReadFile_t>(ObjectAt(path), path, cachedPages);
}

glo::SmartPtr_t<dsk::Media_t> OpenMtpMedia(const std::wstring& path) {
    return new mtp::CardMedia_t(ObjectAt(path), path);
}

}  // namespace dxh
