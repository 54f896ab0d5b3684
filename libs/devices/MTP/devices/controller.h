#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "GLO/time.h"
#include "MTP/devices/cached_device.h"

namespace fil {
class File_t;
}

namespace mtp {

// The one way to all MTP devices, for any thread. A device is opened when its key is first used.
//
// The operations are those of objects/file_operations.h and objects/tree.h. Each runs on the
// calling thread and has its device to itself. An object or a tree from an earlier session is never
// acted on: it fares as if its device were closed. Operations then throw Exception_t, except where
// a comment names a result.
class Controller_t {
public:
    // Never null, but perhaps closed.
    std::shared_ptr<CachedDevice_t> GetDevice(const std::wstring& key);
    bool IsBrelkoMtpDevice(const std::wstring& key) { return GetDevice(key)->IsOpen(); }
    Session_t Session(const std::wstring& key) { return GetDevice(key)->Session(); }
    Drives_t GetMtpDrives();
    // Appends the storages. A device that no longer answers is opened anew, since it may have been
    // unplugged and come back; one that does not open is forgotten.
    void GetStorages(const std::wstring& key, std::list<Object_t>& storages);
    // Closes and forgets the device, as soon as its running operation has ended.
    void DeviceRemoved(const std::wstring& key);

    StorageInfo_t StorageInfo(const std::wstring& key, const std::wstring& storageId);
    std::uint64_t BytesAvailable(const std::wstring& key, const std::wstring& storageId);
    std::uint64_t TotalDiskSpace(const std::wstring& key, const std::wstring& storageId);

    std::uint32_t ObjectSize(const ObjectRef_t& object);
    std::optional<std::uint32_t> KnownSize(const ObjectRef_t& object);
    void ReceiveFile(const ObjectRef_t& object, std::uint32_t leastSize,
                     const std::wstring& localPath);
    // Nothing, false or 0 bytes from a closed device.
    std::optional<ObjectInfo_t> ObjectInfo(const ObjectRef_t& object);
    bool ModificationDate(const ObjectRef_t& object, const glo::Time_t& time);
    std::uint32_t Read(const ObjectRef_t& object, std::uint32_t offset, std::uint32_t count,
                       void* destination);

    void SendFile(const std::wstring& key, FileSystemMap_t& tree, const Object_t& storage,
                  fil::File_t& source, const std::wstring& path, TransferProgress_t& progress);
    bool RenameFile(const std::wstring& key, FileSystemMap_t& tree, const Object_t& storage,
                    const std::wstring& path, const std::wstring& name);
    void RemoveObject(const std::wstring& key, FileSystemMap_t& tree, const std::wstring& path);
    void CreateFolder(const std::wstring& key, FileSystemMap_t& tree, const Object_t& storage,
                      const std::wstring& path);
    // Begins the tree anew, in the present session. False from a closed device.
    bool ScanFileSystem(const std::wstring& key, const Object_t& storage, FileSystemMap_t& tree);
    // False from a closed device.
    bool ScanFileSystemAt(const std::wstring& key, const Object_t& storage,
                          const std::wstring& path, FileSystemMap_t& tree);
    bool IsPathAsListed(const std::wstring& key, const Object_t& storage, const std::wstring& path,
                        FileSystemMap_t& tree);

private:
    friend Controller_t& Controller();
    Controller_t();

    std::shared_ptr<CachedDevice_t> KnownDevice(const std::wstring& key);  // or null
    void Drop(const std::wstring& key, const std::shared_ptr<CachedDevice_t>& device);
    void DropAll();

    win::CriticalSection_t mLock;  // of the map; never held while a device is waited for
    std::map<std::wstring, std::shared_ptr<CachedDevice_t>> mDevices;
};

// The controller of this program. Its devices are closed at the shutdown.
Controller_t& Controller();

}  // namespace mtp
