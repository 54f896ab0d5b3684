/*
 * Keeps a record for each usable storage of the attached MTP devices, with its file access, the
 * device made from it and the state it was in. A search asks the controller for devices and
 * storages, renews the records whose state has changed and drops those whose storage is gone. The
 * other methods read the records under the same lock. Opening a file or medium by its path asks
 * the records which of them has it.
 */
#include "DXH/mtp/mtp_device_manager.h"

#include <functional>

#include "DXH/exception.h"
#include "DXH/files/card_id.h"
#include "DXH/mtp/mtp_devices.h"
#include "MTP/devices/controller.h"
#include "MTP/reading/readers.h"
#include "WIN/debug_server.h"
#include "base/files/path.h"
#include "base/shutdown.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

using Files_t = std::shared_ptr<MtpXfer_t>;

// Writes the failure of some work to the log.
void Try(const std::string& subject, const std::function<void()>& work) {
    // A failure ends here, so that one device or storage doesn't keep the search from reaching the
    // next.
    try {
        work();
    } catch (const base::except::Exception_t& error) {
        win::DebugServer().PrintException(error, "Error while processing " + subject);
    } catch (const std::exception&) {
        win::DebugServer().PrintLine("Unknown error while processing ", subject);
    }
}

// Unknown when it can't be read, "" when there is none.
std::optional<std::wstring> CardIdOn(const MtpXfer_t& files) {
    // IsStill needs the difference: an unknown id is no sign of a change, but an empty one may be.
    try {
        const bool isThere = files.FileExists(gcCardIdFileRelativePath);
        return isThere ? ReadCardIdFile(files, gcCardIdFileRelativePath) : std::wstring();
    } catch (const CommunicationsError_t&) {
        return std::nullopt;
    }
}

std::wstring ContentOf(const std::wstring& path) {
    std::string content;
    plat::fs::ReadFile(base::file::SystemPath(path), content);
    return plat::ReadableWide(content);
}

MtpStorageState_t StateOf(const MtpXfer_t& files, const mtp::Object_t& storage) {
    // The file is looked for on internal storage only. A card that has a copy of it is still
    // treated as a card.
    const bool isDescribed =
        storage.IsInternalStorage() && files.FileExists(gcBrelkoDeviceXmlRelativePath);
    return {.productName = files.DisplayName(),
            .name = storage.name,
            .capacity = storage.capacity,
            .volumeIdentifier = storage.volumeIdentifier,
            .isDescribed = isDescribed,
            .identity = isDescribed ? ContentOf(files.HostPath(gcBrelkoDeviceXmlRelativePath))
                                    : CardIdOn(files),
            .session = mtp::Controller().Session(files.PnpId())};
}

// Empty when the file is so damaged that it does not even tell the model.
glo::SmartPtr_t<Device_t> DescribedDevice(const Files_t& files, const mtp::Object_t& storage) {
    // The files are given an owner on both ways, from the description or, if that is invalid, from
    // the part number alone. Without a part number there is no device, and LookAt drops the
    // record.
    const std::wstring path = files->HostPath(gcBrelkoDeviceXmlRelativePath);
    try {
        auto description = BrelkoDeviceFileFactory_t().GetDeviceFile(path);
        files->BelongTo(UnitAsOwner(*description, gcBrelkoDeviceXmlRelativePath), storage);
        return new BrelkoMtpDevice_t(files, std::move(description));
    } catch (const InvalidBrelkoDeviceFile_t&) {
        const std::wstring partNumber = PartNumberFromInvalidXml(path);
        files->BelongTo(DamagedUnitAsOwner(partNumber, gcBrelkoDeviceXmlRelativePath), storage);
        return partNumber.empty() ? nullptr : new InvalidBrelkoMtpDevice_t(partNumber, files);
    }
}

// Writes an id on a card that has none. Not every card takes it.
glo::SmartPtr_t<Device_t> Card(const Files_t& files, const mtp::Object_t& storage,
                               std::optional<std::wstring>& id) {
    // A storage without a name is told apart by its object id.
    const std::wstring name = storage.name.empty() ? storage.objectId : storage.name;
    const glo::SmartPtr_t<Device_t> card =
        new MtpRemovableMedia_t(files->DisplayName() + L" " + name, files);
    // Read again now that the medium has been made, as the card may have got its id by that. The
    // caller's state takes the new id too; otherwise the next search would find an id it doesn't
    // know and make the device again.
    if (!id || id->empty()) {
        id = CardIdOn(*files);
    }
    // An id that is still unknown is treated like none.
    files->BelongTo(CardAsOwner(id.value_or(std::wstring())), storage);
    return card;
}

// Turns a failed lookup into the error for a path that is not available.
mtp::ObjectRef_t ObjectAt(const std::wstring& path) {
    try {
        return MtpDeviceManager().Id(path);
    } catch (const glo::CommunicationsError_t&) {
        mtp::ThrowUnavailable(path);
    }
}

}  // namespace

bool Mtp_t::FileExists(const std::wstring& absolutePath) const {
    // The slash keeps one key from matching a longer one: "x/1" must not claim a path below
    // "x/10". Paths of other storages are ruled out here, before the files are asked.
    return mtp::PathToKey(absolutePath).starts_with(StorageObject().FileSystemKey() + L"/") &&
           mFiles->FileExists(absolutePath);
}

// Takes a copy, as fields that must not count are first set to the known values. What still
// differs then makes it another storage.
bool Mtp_t::IsStill(MtpStorageState_t state) const {
    if (!state.identity) {  // it tells no difference
        state.identity = mState.identity;
    }
    // With a known identity, a new session is still the same storage. Without one, the session has
    // to tell, so a new session means a new record.
    if (mState.identity && !mState.identity->empty()) {  // which outlives sessions
        state.session = mState.session;
    }
    return state == mState;
}

MtpDeviceManager_t::MtpDeviceManager_t() {
    // Keeps a pointer to this object, which must therefore still exist at shutdown.
    // MtpDeviceManager() never deletes it.
    base::system::AtShutdown([this] { EraseDevices(); });
}

Devices_t MtpDeviceManager_t::SearchDevices() {
    const win::SmartCriticalSection_t lock(mLock);
    Keys_t seen;
    for (const auto& [deviceKey, productName] : mtp::Controller().GetMtpDrives()) {
        // If the storages of a device can't be listed, it adds no keys, and its records are
        // dropped below.
        Try("device '" + plat::ReadableUtf8(productName) + "'",
            [&] { SearchStorages(deviceKey, productName, seen); });
    }
    KeepOnly(seen);
    // Takes mLock again while it is held here, so the lock must let the same thread enter twice.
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
    // The storage must be one that the last search has kept; this is no way to ask whether it
    // exists.
    base::Assert(record != mRecords.end());
    return record->second;
}

// Asks one record after the other, and throws when none has the file.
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
    // With no keys to keep, all records go and their devices are closed.
    KeepOnly({});
}

void MtpDeviceManager_t::SearchStorages(const std::wstring& deviceKey,
                                        const std::wstring& productName, Keys_t& seen) {
    std::list<mtp::Object_t> storages;
    mtp::Controller().GetStorages(deviceKey, storages);
    for (const mtp::Object_t& storage : storages) {
        const std::wstring key = MtpXfer_t::UniqueId(deviceKey, storage.objectId);
        seen.insert(key);  // one that can't be looked at now stays as it is
        if (mtp::Controller().IsBrelkoMtpDevice(deviceKey)) {
            Try("storage " + plat::ReadableUtf8(key),
                [&] { LookAt(deviceKey, productName, storage); });
        }
    }
}

void MtpDeviceManager_t::LookAt(const std::wstring& deviceKey, const std::wstring& productName,
                                const mtp::Object_t& storage) {
    const auto files = std::make_shared<MtpXfer_t>(deviceKey, productName, storage);
    const std::wstring key = files->UniqueId();
    const auto known = mRecords.find(key);
    MtpStorageState_t state = StateOf(*files, storage);
    if (known != mRecords.end() && known->second.IsStill(state)) {
        // An identity that could not be read doesn't prove that the owner is still there.
        if (state.identity) {
            known->second.OwnerWasSeen();
        }
        return;
    }
    // Card may fill in the identity, so the state must not be stored before this.
    const glo::SmartPtr_t<Device_t> device =
        state.isDescribed ? DescribedDevice(files, storage) : Card(files, storage, state.identity);
    if (device.Get() != nullptr) {
        mRecords.insert_or_assign(key, Mtp_t(files, device, state));
    } else {
        // The new files and the old record both go, or a device that can't be used would stay in
        // the list. The key remains among those seen, which does no harm without a record.
        files->RemoveFileSystem();
        mRecords.erase(key);
    }
}

// An MTP device is closed only with its last storage: closing ends the session of all of them.
void MtpDeviceManager_t::KeepOnly(const Keys_t& keys) {
    // Devices that lose a record are collected first, then those that still have another one are
    // taken out. If a card is pulled from a device whose internal storage stays, one record goes
    // and the device remains open.
    Keys_t unusedDevices;
    for (const auto& [key, record] : mRecords) {
        if (!keys.contains(key)) {
            record.RemoveFileSystem();
            unusedDevices.insert(record.PnpId());
        }
    }
    // Must come before the next loop, which takes any record left for one in use.
    std::erase_if(mRecords, [&](const auto& entry) { return !keys.contains(entry.first); });
    for (const auto& [key, record] : mRecords) {
        unusedDevices.erase(record.PnpId());
    }
    for (const std::wstring& deviceKey : unusedDevices) {
        mtp::Controller().DeviceRemoved(deviceKey);
    }
}

MtpDeviceManager_t& MtpDeviceManager() {
    // Never destroyed, so the callback at shutdown finds it whatever the order in which statics
    // end.
    static auto& manager = *new MtpDeviceManager_t;
    return manager;
}

glo::AutoPtr<fil::FileIntf_t> OpenMtpFile(const std::wstring& path, unsigned long cachedPages) {
    // The path is looked up once, on opening. If no record has it, this throws and no file is
    // made.
    return std::make_unique<mtp::CachedReadFile_t>(ObjectAt(path), path, cachedPages);
}

glo::SmartPtr_t<dsk::Media_t> OpenMtpMedia(const std::wstring& path) {
    return new mtp::CardMedia_t(ObjectAt(path), path);
}

}  // namespace dxh
