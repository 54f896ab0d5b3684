#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "GLO/time.h"
#include "MTP/data/data_sets.h"
#include "MTP/objects/object.h"
#include "MTP/transport/transaction_manager.h"

namespace fil {
class File_t;
}

// What can be done with single objects. Failures are glo::CommunicationsError_t, and the errors of
// FIL/error.h for local files, except where a comment names another result.
namespace mtp {

// Whether it is neither 0 nor the handle that stands for all objects, as it would in a deletion.
bool IsObjectHandle(std::uint32_t handle);

// Nothing when the device refuses to describe this object. It throws when the device is only busy,
// and Exception_t for a description that is cut short. `response` gets the device's code.
std::optional<ObjectInfo_t> GetObjectInfo(TransactionManager_t& manager, std::uint32_t handle,
                                          std::uint16_t* response = nullptr);
// Whether that is the listed object, by its name and folder, and no other that has got its handle.
bool Describes(const ObjectInfo_t& info, const Object_t& object);
StorageInfo_t GetStorageInfo(TransactionManager_t& manager, const std::wstring& storageId);

// The size of an object. Throws where `ObjectSize` gives 0.
std::uint32_t CheckedObjectSize(TransactionManager_t& manager, const std::wstring& objectId);
// Throws TooLarge_t for a size that can't travel.
void RefuseTooLarge(std::uint64_t size);
// Nothing when the device doesn't tell: some state 0 or gcUnknownSize for all of their files. An
// object of 4 GiB or more has gcUnknownSize.
std::optional<std::uint32_t> KnownSize(TransactionManager_t& manager, const std::wstring& objectId);

// Gives 0 or false after any failure.
std::uint32_t ObjectSize(TransactionManager_t& manager, const std::wstring& objectId);
bool ModificationDate(TransactionManager_t& manager, const std::wstring& objectId,
                      const glo::Time_t& time);
// Only asks for the new name, and once more when the device is busy; what else it answers is not
// reliable.
void SetFileName(TransactionManager_t& manager, const std::wstring& objectId,
                 const std::wstring& name);
std::uint32_t ReadPartialObject(TransactionManager_t& manager, const std::wstring& objectId,
                                std::uint32_t offset, std::uint32_t length, void* destination);

// After a failure the local file is as it was. A copy of fewer than `leastSize` bytes is one.
// Throws TooLarge_t for an object that can't travel.
void TransferFromDevice(TransactionManager_t& manager, const std::wstring& objectId,
                        std::uint32_t leastSize, const std::wstring& localPath);

// The operations on paths keep the tree in step with the device.

// Makes the folders on the way too.
void CreateFolder(TransactionManager_t& manager, FileSystemMap_t& tree, const Object_t& storage,
                  const std::wstring& path);

// Sends the rest of the file, and makes the folders on the way. MTP can't replace a file, so the
// old one is deleted first: once the new one is known to fit, or else StorageFull_t is thrown.
// After a later failure there is no file at the path, if the device can still be asked.
void TransferToDevice(TransactionManager_t& manager, FileSystemMap_t& tree, const Object_t& storage,
                      fil::File_t& source, const std::wstring& path, TransferProgress_t& progress);

// Gives a file that is in the tree another name, which is free in its folder, and not only another
// spelling. False when the device does not do that, as many don't. Others give the file a new
// number with it.
bool RenameOnDevice(TransactionManager_t& manager, FileSystemMap_t& tree, const Object_t& storage,
                    const std::wstring& path, const std::wstring& name);

// Does nothing when the path is not in the tree. An object that is gone already counts as removed.
void RemoveFromDevice(TransactionManager_t& manager, FileSystemMap_t& tree,
                      const std::wstring& path);

}  // namespace mtp
