/*
 * Gives access to the devices by key. GetDevice opens a device on first use and keeps it in
 * mDevices; an operation wraps its work in a lambda that During runs under the lock of the device
 * if the session still matches. Otherwise a second callable answers, with an empty result or an
 * exception. Devices leave the map through Drop: after a failed listing, on removal or at
 * shutdown. mLock guards the map and the opening, not the operations that run on a device.
 */
#include "MTP/devices/controller.h"

#include "MTP/exception.h"
#include "MTP/objects/file_operations.h"
#include "MTP/objects/tree.h"
#include "base/shutdown.h"

namespace mtp {

namespace {

// What an operation does on a closed device: it gives an empty result, or throws.
template <typename Result>
Result Nothing() {
    return {};
}

template <typename Result = void>
auto Failure(const std::wstring& what) {
    // Copies the text, since the lambda outlives this call. During takes its return type from the
    // lambda, so Result has to fit what the work returns.
    return [what]() -> Result {
        throw Exception_t(__FILE__, __LINE__, L"\ninvalid cached device\nfailed to " + what);
    };
}

template <typename Result = std::uint32_t>
auto SizeFailure(const ObjectRef_t& object) {
    return Failure<Result>(L"get object size\nid: " + object.objectId);
}

}  // namespace

Controller_t::Controller_t() {
    // The controller is never destroyed, so this call is what closes the devices at the end.
    base::system::AtShutdown([this] { DropAll(); });
}

std::shared_ptr<CachedDevice_t> Controller_t::GetDevice(const std::wstring& key) {
    const win::SmartCriticalSection_t lock(mLock);
    if (!mDevices.contains(key)) {
        // Opening happens under the lock: a second caller with this key waits and gets the same
        // device instead of competing for the interface. A device that failed to open is kept too,
        // and stays closed until it is dropped.
        mDevices.emplace(key, std::make_shared<CachedDevice_t>(key));
    }
    return mDevices.at(key);
}

Drives_t Controller_t::GetMtpDrives() {
    const win::SmartCriticalSection_t lock(mLock);  // no device is asked while it is being opened
    return mtp::GetMtpDrives();
}

void Controller_t::GetStorages(const std::wstring& key, std::list<Object_t>& storages) {
    // A known device may have gone stale, so its failure leads to one more try with a new one. If
    // that fails as well, it is dropped too, and the list stays as it was.
    if (const auto known = KnownDevice(key)) {
        if (known->GetStorages(storages)) {
            return;
        }
        Drop(key, known);
    }
    if (const auto device = GetDevice(key); !device->GetStorages(storages)) {
        Drop(key, device);
    }
}

void Controller_t::DeviceRemoved(const std::wstring& key) {
    // Looks only for a known device; GetDevice would try to open the one that has gone.
    if (const auto device = KnownDevice(key)) {
        Drop(key, device);
    }
}

StorageInfo_t Controller_t::StorageInfo(const std::wstring& key, const std::wstring& storageId) {
    const auto device = GetDevice(key);
    const auto work = [&](auto& manager) { return GetStorageInfo(manager, storageId); };
    // The storage id comes without a session, so the current one is passed, and the exception of
    // Failure then stands for a closed device.
    return device->During(device->Session(), work,
                          Failure<StorageInfo_t>(L"describe a storage\nid: " + storageId));
}

std::uint64_t Controller_t::BytesAvailable(const std::wstring& key, const std::wstring& storageId) {
    return StorageInfo(key, storageId).freeSpaceInBytes;
}

std::uint64_t Controller_t::TotalDiskSpace(const std::wstring& key, const std::wstring& storageId) {
    return StorageInfo(key, storageId).maxCapacity;
}

std::uint32_t Controller_t::ObjectSize(const ObjectRef_t& object) {
    // Without mtp:: the name would mean the method itself.
    const auto work = [&](auto& manager) { return mtp::ObjectSize(manager, object.objectId); };
    return GetDevice(object.deviceKey)->During(object.session, work, SizeFailure(object));
}

std::optional<std::uint32_t> Controller_t::KnownSize(const ObjectRef_t& object) {
    const auto work = [&](auto& manager) { return mtp::KnownSize(manager, object.objectId); };
    // Throws for a closed device, so an empty answer can only come from the work.
    return GetDevice(object.deviceKey)
        ->During(object.session, work, SizeFailure<std::optional<std::uint32_t>>(object));
}

void Controller_t::ReceiveFile(const ObjectRef_t& object, std::uint32_t leastSize,
                               const std::wstring& localPath) {
    const auto work = [&](auto& manager) {
        TransferFromDevice(manager, object.objectId, leastSize, localPath);
    };
    GetDevice(object.deviceKey)->During(object.session, work, Failure(L"receive a file"));
}

std::optional<ObjectInfo_t> Controller_t::ObjectInfo(const ObjectRef_t& object) {
    const auto work = [&](auto& manager) {
        return GetObjectInfo(manager, NumberOfId(object.objectId));
    };
    // Nothing answers just for a closed device or another session; what the work throws still
    // reaches the caller.
    return GetDevice(object.deviceKey)
        ->During(object.session, work, Nothing<std::optional<ObjectInfo_t>>);
}

bool Controller_t::ModificationDate(const ObjectRef_t& object, const glo::Time_t& time) {
    const auto work = [&](auto& manager) {
        return mtp::ModificationDate(manager, object.objectId, time);
    };
    return GetDevice(object.deviceKey)->During(object.session, work, Nothing<bool>);
}

std::uint32_t Controller_t::Read(const ObjectRef_t& object, std::uint32_t offset,
                                 std::uint32_t count, void* destination) {
    const auto work = [&](auto& manager) {
        return ReadPartialObject(manager, object.objectId, offset, count, destination);
    };
    // Gives 0 when the device is closed or the session has changed, and leaves the destination
    // untouched.
    return GetDevice(object.deviceKey)->During(object.session, work, Nothing<std::uint32_t>);
}

void Controller_t::SendFile(const std::wstring& key, FileSystemMap_t& tree, const Object_t& storage,
                            fil::File_t& source, const std::wstring& path,
                            TransferProgress_t& progress) {
    const auto work = [&](auto& manager) {
        TransferToDevice(manager, tree, storage, source, path, progress);
    };
    // The tree belongs to the session in which it was scanned; once the device has been opened
    // anew, this throws until ScanFileSystem has filled the tree again.
    GetDevice(key)->During(tree.session, work, Failure(L"send a file"));
}

bool Controller_t::RenameFile(const std::wstring& key, FileSystemMap_t& tree,
                              const Object_t& storage, const std::wstring& path,
                              const std::wstring& name) {
    const auto work = [&](auto& manager) {
        return RenameOnDevice(manager, tree, storage, path, name);
    };
    // A lost session throws, so false is an answer of RenameOnDevice itself.
    return GetDevice(key)->During(tree.session, work, Failure<bool>(L"rename a file"));
}

void Controller_t::RemoveObject(const std::wstring& key, FileSystemMap_t& tree,
                                const std::wstring& path) {
    const auto work = [&](auto& manager) { RemoveFromDevice(manager, tree, path); };
    GetDevice(key)->During(tree.session, work, Failure(L"remove an object"));
}

void Controller_t::CreateFolder(const std::wstring& key, FileSystemMap_t& tree,
                                const Object_t& storage, const std::wstring& path) {
    const auto work = [&](auto& manager) { mtp::CreateFolder(manager, tree, storage, path); };
    GetDevice(key)->During(tree.session, work, Failure(L"create folder"));
}

bool Controller_t::ScanFileSystem(const std::wstring& key, const Object_t& storage,
                                  FileSystemMap_t& tree) {
    const auto device = GetDevice(key);
    tree.clear();
    // During compares with tree.session, so it has to be set before the scan. A device that is
    // closed in between gives false and an empty tree.
    tree.session = device->Session();
    const auto work = [&](auto& manager) { return mtp::ScanFileSystem(manager, storage, tree); };
    return device->During(tree.session, work, Nothing<bool>);
}

bool Controller_t::ScanFileSystemAt(const std::wstring& key, const Object_t& storage,
                                    const std::wstring& path, FileSystemMap_t& tree) {
    const auto work = [&](auto& manager) {
        return mtp::ScanFileSystemAt(manager, storage, path, tree);
    };
    // Does not renew tree.session, so a tree from an earlier session gives false and is left
    // alone.
    return GetDevice(key)->During(tree.session, work, Nothing<bool>);
}

bool Controller_t::IsPathAsListed(const std::wstring& key, const Object_t& storage,
                                  const std::wstring& path, FileSystemMap_t& tree) {
    const auto work = [&](auto& manager) {
        return mtp::IsPathAsListed(manager, storage, path, tree);
    };
    return GetDevice(key)->During(tree.session, work, Nothing<bool>);
}

std::shared_ptr<CachedDevice_t> Controller_t::KnownDevice(const std::wstring& key) {
    const win::SmartCriticalSection_t lock(mLock);
    // Null when the key is unknown; no device is opened for it.
    return mDevices.contains(key) ? mDevices.at(key) : nullptr;
}

// It stays in the map until it is closed, or its successor would find the interface taken.
void Controller_t::Drop(const std::wstring& key, const std::shared_ptr<CachedDevice_t>& device) {
    // Done before mLock is taken, because closing waits for a running operation and would hold up
    // the callers of other devices.
    device->CloseDevice();
    const win::SmartCriticalSection_t lock(mLock);
    // Another thread may have dropped this device and put a new one in its place, which must stay.
    // KnownDevice takes mLock again, so the lock has to let the same thread in twice.
    if (KnownDevice(key) == device) {
        mDevices.erase(key);
    }
}

void Controller_t::DropAll() {
    // Drop erases from mDevices, so the loop runs over a copy. Its pointers keep the devices
    // alive, and mLock is free while they close.
    const auto devices = [this] {
        const win::SmartCriticalSection_t lock(mLock);
        return mDevices;
    }();
    for (const auto& [key, device] : devices) {
        Drop(key, device);
    }
}

Controller_t& Controller() {
    // Never deleted, so the pointer that the shutdown call holds stays valid.
    static auto& controller = *new Controller_t;
    return controller;
}

}  // namespace mtp
