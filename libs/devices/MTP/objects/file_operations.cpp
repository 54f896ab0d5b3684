/*
 * Carries out the file operations of one MTP session: it describes, reads, sends, renames and
 * deletes objects and makes folders. Paths are looked up in the tree, whose handles then go into
 * transactions. An operation that changes the device brings the tree up to date as well, or marks
 * a folder for a new listing when its content has become uncertain. Failures are thrown, except
 * where OrNothing turns them into an empty result, zero or false.
 */
#include "MTP/objects/file_operations.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "FIL/file.h"
#include "MTP/data/data_stream.h"
#include "MTP/data/date.h"
#include "MTP/exception.h"
#include "MTP/objects/arriving_file.h"
#include "MTP/objects/tree.h"
#include "base/files/path.h"
#include "base/files/replacement.h"

namespace mtp {

namespace {

using base::file::PathComponents_t;

// The response to SendObjectInfo holds the storage, the parent and the new handle.
constexpr std::size_t cNewHandleParameter = 2;

// Refusals that say nothing about the object that was asked for.
constexpr std::uint16_t cNotNow[] = {gcMtpRespDeviceBusy, gcMtpRespIncompleteTransfer,
                                     gcMtpRespSessionNotOpen, gcMtpRespStoreNotAvailable,
                                     gcMtpRespTransactionCancelled};

// After that, a device that was busy for a moment does what it is asked.
constexpr std::chrono::milliseconds cBusyTime(500);

// Gives an empty result in the place of a failure, which has written itself to the log.
template <typename Function>
auto OrNothing(Function function) -> decltype(function()) {
    // Only the exceptions of this code base are turned into an empty result; others, such as
    // std::bad_alloc, pass through. The function has to return something that `{}` can make, so
    // void won't do.
    try {
        return function();
    } catch (const base::except::Exception_t&) {
        return {};
    }
}

// What devices answer to a new file whose name or kind they don't want.
constexpr std::uint16_t cNotSuch[] = {gcMtpRespGeneralError, gcMtpRespParameterNotSupported,
                                      gcMtpRespInvalidObjectFormatCode, gcMtpRespInvalidParameter,
                                      gcMtpRespInvalidDataset};

// Devices give the root either name.
bool IsSameParent(std::uint32_t one, std::uint32_t other) {
    // Neither 0 nor gcRootHandle is the handle of an object, so one matches the other. Real
    // handles have to be equal.
    const auto isRoot = [](std::uint32_t handle) { return !IsObjectHandle(handle); };
    return one == other || (isRoot(one) && isRoot(other));
}

[[noreturn]] void ThrowRefusal(const TransactionBase_t& transaction, const std::wstring& what) {
    // A full storage has a type of its own, so that callers can tell it from other refusals. The
    // code in the other message may even be OK, when CreateObject got no usable handle.
    if (transaction.Response().code == gcMtpRespStoreFull) {
        throw StorageFull_t(__FILE__, __LINE__);
    }
    throw Exception_t(__FILE__, __LINE__,
                      L"The device did not " + what + L", response " +
                          std::to_wstring(transaction.Response().code));
}

// Gives the device's response, or 0 for none.
std::uint16_t SetProperty(TransactionManager_t& manager, const std::wstring& objectId,
                          std::uint16_t property, const std::wstring& value) {
    DataStream_t data;
    data << value;
    DataTransaction_t change(Direction_t::ToDevice, gcMtpOpSetObjectPropValue,
                             {NumberOfId(objectId), property});
    change.Data(data.Bytes());
    return OrNothing([&] {
        manager.PerformTransaction(change);
        return change.Response().code;
    });
}

void DeleteObjectFromDevice(TransactionManager_t& manager, const std::wstring& objectId) {
    DataTransaction_t deletion(Direction_t::None, gcMtpOpDeleteObject, {NumberOfId(objectId)});
    manager.PerformTransaction(deletion);
    // A handle that the device no longer knows counts as deleted, since the aim has been reached.
    if (!deletion.IsOk() && deletion.Response().code != gcMtpRespInvalidObjectHandle) {
        ThrowRefusal(deletion, L"delete an object");
    }
}

// Unless another object has got its number.
void DeleteRest(TransactionManager_t& manager, const Object_t& file) {
    const auto info = GetObjectInfo(manager, NumberOfId(file.objectId));
    // Without a description the deletion is tried all the same: the device has refused to describe
    // the handle, and if that is because the object is gone, the deletion does no harm.
    if (!info || Describes(*info, file)) {
        DeleteObjectFromDevice(manager, file.objectId);
    }
}

// After a failure we can't know what the folder holds.
void ListAgain(FileSystemMap_t& tree, const Object_t& folder) {
    tree.EntryOf(folder).scanned = false;
}

// Makes a folder, or announces a file whose content follows.
Object_t CreateObject(TransactionManager_t& manager, const ObjectInfo_t& info,
                      const Object_t& parent) {
    DataTransaction_t creation(Direction_t::ToDevice, gcMtpOpSendObjectInfo,
                               {info.storageId, info.parentObject});
    Bytes_t data;
    info.GetData(data);
    creation.Data(std::move(data));
    manager.PerformTransaction(creation);
    // These two refusals come before the general one, because they tell the caller that another
    // name, or no new file at all, is the matter.
    if (std::ranges::count(cNotSuch, creation.Response().code) != 0) {
        throw NameRefused_t(__FILE__, __LINE__, L"The device does not want " + info.fileName);
    }
    if (creation.Response().code == gcMtpRespAccessDenied) {
        throw NewFileDenied_t(__FILE__, __LINE__, L"The device denies access to new files");
    }
    const std::uint32_t handle = creation.Response().parameters[cNewHandleParameter];
    // A response that is OK but brings 0 or gcRootHandle is a failure too: later operations would
    // address the root instead of the new object.
    if (!creation.IsOk() || !IsObjectHandle(handle)) {
        ThrowRefusal(creation, L"create an object");
    }
    Object_t object;
    object.confirmed = std::chrono::steady_clock::now();
    object.objectId = std::to_wstring(handle);
    object.name = info.fileName;
    object.parentId = std::to_wstring(info.parentObject);
    object.parentPath = parent.Path();
    object.format = info.objectFormat;
    return object;
}

// Whether the device confirms that the object has no byte there. Some refuse to read behind the
// end.
bool EndsAt(TransactionManager_t& manager, const std::wstring& objectId, std::uint64_t offset) {
    DataTransaction_t reading(Direction_t::FromDevice, gcMtpOpGetPartialObject,
                              {NumberOfId(objectId), static_cast<std::uint32_t>(offset), 1});
    // Asks for a single byte. An OK without data or an invalid parameter confirms the end. Any
    // other refusal, or a failed transaction, gives false, which thus means "not confirmed" rather
    // than "there is more".
    return OrNothing([&] {
        manager.PerformTransaction(reading);
        return reading.IsOk() ? reading.Data().value_or(Bytes_t()).empty()
                              : reading.Response().code == gcMtpRespInvalidParameter;
    });
}

void CheckNewName(const std::wstring& name) {
    if (!IsObjectName(name) || !FitsMtpString(name)) {
        throw Exception_t(__FILE__, __LINE__, L"No object can have the name " + name);
    }
}

void CheckInside(const Object_t& storage, const std::wstring& path) {
    // The slash on both sides keeps "/Card2/a" out of a storage "/Card", and still lets the path
    // of the storage itself pass.
    if (!(PathToKey(path) + L"/").starts_with(storage.FileSystemKey() + L"/")) {
        throw Exception_t(__FILE__, __LINE__, L"The path lies outside of the storage: " + path);
    }
}

Object_t CreateFolderIn(TransactionManager_t& manager, FileSystemMap_t& tree,
                        const Object_t& storage, const Object_t& parent, const std::wstring& name) {
    const std::wstring parentId = std::to_wstring(parent.HandleAsParent());
    try {
        const ObjectInfo_t info(NumberOfId(storage.objectId), parent.HandleAsParent(), name);
        const Object_t folder = CreateObject(manager, info, parent);
        tree.Add(folder);
        return folder;
    } catch (const base::except::Exception_t&) {
        // The device may have made the folder before the failure, so its parent is listed again.
        // The new exception hides the type of the first: a NameRefused_t arrives at the caller as
        // a plain Exception_t.
        ListAgain(tree, parent);
        throw Exception_t(
            __FILE__, __LINE__,
            L"\n\nfailed to create folder\nparent id: " + parentId + L"\nname: " + name);
    }
}

// The path is normalised, lies inside the storage and has been walked.
Object_t CreateFolderOnDevice(TransactionManager_t& manager, FileSystemMap_t& tree,
                              const Object_t& storage, std::wstring path) {
    // Climbs to the nearest folder that exists and creates the missing ones on the way back. For
    // "/Card/a/b" with only "/Card" listed, "a" is made first and then "b". The climb ends at the
    // storage at the latest, as the path lies inside it.
    if (const Object_t* const existing = tree.Find(path)) {
        if (!existing->IsFolder()) {
            throw Exception_t(__FILE__, __LINE__, L"A file has the name of the folder " + path);
        }
        return *existing;
    }
    if (path.ends_with(L'/')) {
        path.pop_back();
    }
    const PathComponents_t parts(path);
    // Checked before the parent is made. As all creation happens on the way back, a bad name
    // anywhere in the path leaves no new folder behind.
    CheckNewName(parts.BaseExtension());
    const Object_t parent = CreateFolderOnDevice(manager, tree, storage, parts.directory);
    return CreateFolderIn(manager, tree, storage, parent, parts.BaseExtension());
}

void CheckRoom(TransactionManager_t& manager, const Object_t& storage, std::uint64_t size,
               const Object_t* replaced) {
    const std::uint64_t free = GetStorageInfo(manager, storage.objectId).freeSpaceInBytes;
    // The file that will be replaced counts as room. With 10 MB to send, 4 MB free and an old file
    // of 7 MB, the missing 6 MB are covered. The subtraction can't wrap, as size > free is tested
    // first. ObjectSize gives 0 after a failure, so an old file of unknown size adds no room.
    if (size > free &&
        (replaced == nullptr || size - free > ObjectSize(manager, replaced->objectId))) {
        throw StorageFull_t(__FILE__, __LINE__);
    }
}

void SendContent(TransactionManager_t& manager, const Object_t& file, FileTransaction_t& content,
                 TransferProgress_t& progress) {
    try {
        manager.PerformTransaction(content, progress);
        // An error of the local file comes before the device's refusal, which may be no more than
        // its consequence.
        content.ThrowFileError();
        if (!content.IsOk()) {
            ThrowRefusal(content, L"take a file");
        }
    } catch (const base::except::Exception_t&) {
        // The announced object already exists on the device, so an unfinished one has to be
        // removed. A failure of this cleaning is swallowed, so that the caller gets the exception
        // that began it.
        OrNothing([&] {
            DeleteRest(manager, file);
            return true;
        });
        throw;
    }
}

}  // namespace

bool IsObjectHandle(std::uint32_t handle) {
    return handle != 0 && handle != gcRootHandle;
}

std::optional<ObjectInfo_t> GetObjectInfo(TransactionManager_t& manager, std::uint32_t handle,
                                          std::uint16_t* response) {
    DataTransaction_t question(Direction_t::FromDevice, gcMtpOpGetObjectInfo, {handle});
    manager.PerformTransaction(question);
    if (response != nullptr) {
        *response = question.Response().code;
    }
    // Thrown, so that a passing state is not mistaken for a missing object. An empty result thus
    // means that the device refused this handle or sent no data. The response has been handed out
    // before, so a caller can read it even after the exception.
    if (std::ranges::count(cNotNow, question.Response().code) != 0) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, L"The device can't answer now");
    }
    const auto& data = question.Data();
    return question.IsOk() && data ? std::optional(ObjectInfo_t(*data)) : std::nullopt;
}

// The tree may already give a complete file its own name.
bool Describes(const ObjectInfo_t& info, const Object_t& object) {
    // The name alone would not do, since a handle may have passed to a file of the same name in
    // another folder. A device that still says "a.gpx.complete-6c1f40.gpx" matches an object
    // listed as "a.gpx".
    return (IsSameName(info.fileName, object.name) ||
            NameOfComplete(info.fileName) == object.name) &&
           IsSameParent(info.parentObject, NumberOfId(object.parentId));
}

StorageInfo_t GetStorageInfo(TransactionManager_t& manager, const std::wstring& storageId) {
    const auto data = Ask(manager, gcMtpOpGetStorageInfo, {NumberOfId(storageId)});
    if (!data) {
        throw Exception_t(__FILE__, __LINE__, L"The device did not describe storage " + storageId);
    }
    return StorageInfo_t(*data);
}

std::uint32_t CheckedObjectSize(TransactionManager_t& manager, const std::wstring& objectId) {
    const auto info = GetObjectInfo(manager, NumberOfId(objectId));
    if (!info) {
        throw Exception_t(__FILE__, __LINE__, L"The device did not describe object " + objectId);
    }
    return info->objectCompressedSize;
}

void RefuseTooLarge(std::uint64_t size) {
    // The limit itself is refused too, so the largest file that can travel has gcTooLargeSize - 1
    // bytes.
    if (size >= gcTooLargeSize) {
        throw TooLarge_t(__FILE__, __LINE__);
    }
}

std::optional<std::uint32_t> KnownSize(TransactionManager_t& manager,
                                       const std::wstring& objectId) {
    // Two answers are doubted and probed with a read of one byte; any other size is taken as it
    // is. A 0 stands only if the end at offset 0 is confirmed. The value gcUnknownSize is dropped
    // only if the object is confirmed to end before the offset gcTooLargeSize - 1. A probe that
    // fails therefore makes a 0 unknown, but lets gcUnknownSize stand.
    const std::uint32_t size = CheckedObjectSize(manager, objectId);
    if (size == 0 && !EndsAt(manager, objectId, 0)) {
        return std::nullopt;
    }
    if (size == gcUnknownSize && EndsAt(manager, objectId, gcTooLargeSize - 1)) {
        return std::nullopt;
    }
    return size;
}

std::uint32_t ObjectSize(TransactionManager_t& manager, const std::wstring& objectId) {
    // A result of 0 may be an empty object or a failure. Where the difference matters,
    // CheckedObjectSize throws instead.
    return OrNothing([&] { return CheckedObjectSize(manager, objectId); });
}

bool ModificationDate(TransactionManager_t& manager, const std::wstring& objectId,
                      const glo::Time_t& time) {
    return SetProperty(manager, objectId, gcMtpObjPropDateModified, MtpDateString(time)) ==
           gcMtpRespOk;
}

void SetFileName(TransactionManager_t& manager, const std::wstring& objectId,
                 const std::wstring& name) {
    const auto ask = [&] { return SetProperty(manager, objectId, gcMtpObjPropFileName, name); };
    // One more attempt, and its response is not handed on either. RenameOnDevice finds out what
    // came of it by asking for the name.
    if (ask() == gcMtpRespDeviceBusy) {
        std::this_thread::sleep_for(cBusyTime);
        ask();
    }
}

std::uint32_t ReadPartialObject(TransactionManager_t& manager, const std::wstring& objectId,
                                std::uint32_t offset, std::uint32_t length, void* destination) {
    const auto data = OrNothing([&] {
        return Ask(manager, gcMtpOpGetPartialObject, {NumberOfId(objectId), offset, length});
    });
    if (!data) {
        return 0;
    }
    // The destination has room for `length` bytes only, so anything that a device sends beyond
    // them is dropped. A return of 0 stands for the end as well as for a failure.
    const std::size_t count = std::min<std::size_t>(data->size(), length);
    std::copy_n(data->begin(), count, static_cast<std::uint8_t*>(destination));
    return static_cast<std::uint32_t>(count);
}

void TransferFromDevice(TransactionManager_t& manager, const std::wstring& objectId,
                        std::uint32_t leastSize, const std::wstring& localPath) {
    RefuseTooLarge(leastSize);
    // The data goes to a path of its own, and `localPath` is replaced only by the Commit at the
    // end, after all checks. The replacement is declared before the file, so that after an
    // exception the file is closed first.
    base::file::Replacement_t replacement(localPath);
    fil::File_t file(replacement.Path(), fil::File_t::OpenForWrite);
    FileTransaction_t content(file, Direction_t::FromDevice, gcMtpOpGetObject,
                              {NumberOfId(objectId)});
    manager.PerformTransaction(content);
    content.ThrowFileError();
    // A device may skip the data of an empty file.
    if (!content.IsOk() || (!content.HasTakenAll() && leastSize != 0)) {
        ThrowRefusal(content, L"send a file");
    }
    // Only a lower bound: a longer file is accepted, and with a least size of 0 any length is.
    if (file.Size() < leastSize) {
        throw Exception_t(__FILE__, __LINE__, L"The device sent only a part of a file");
    }
    // Closed before the Commit, so that no open file is left when the replacement takes its place.
    file.Close();
    replacement.Commit();
}

void CreateFolder(TransactionManager_t& manager, FileSystemMap_t& tree, const Object_t& storage,
                  const std::wstring& path) {
    CheckInside(storage, path);
    // What the tree lacks is taken as missing on the device. Without this scan, a folder that is
    // there but not yet listed would be created a second time.
    if (tree.Find(path) == nullptr) {
        ScanFileSystemAt(manager, storage, path, tree);
    }
    CreateFolderOnDevice(manager, tree, storage, base::file::NormalizePath(path));
}

void TransferToDevice(TransactionManager_t& manager, FileSystemMap_t& tree, const Object_t& storage,
                      fil::File_t& source, const std::wstring& path, TransferProgress_t& progress) {
    // Name, place and size are checked before the device is asked for anything, so that a hopeless
    // transfer leaves the old file alone.
    const PathComponents_t parts(base::file::NormalizePath(path));
    CheckInside(storage, path);
    CheckNewName(parts.BaseExtension());
    RefuseTooLarge(RestOf(source));
    FileTransaction_t content(source, Direction_t::ToDevice, gcMtpOpSendObject);

    // Scans even if the tree lists the path, unlike CreateFolder, because what is found here
    // decides which object gets deleted.
    ScanFileSystemAt(manager, storage, path, tree);
    const Object_t* const old = tree.Find(path);
    if (old != nullptr && old->IsFolder()) {
        throw Exception_t(__FILE__, __LINE__, L"A folder has the name of the file");
    }
    CheckRoom(manager, storage, *content.SizeToSend(), old);
    // CheckRoom may have counted on the bytes of the old file, so it has to go before the new one
    // is announced. Its entry leaves the tree here, and `old` must not be used any more.
    RemoveFromDevice(manager, tree, path);

    const Object_t parent = CreateFolderOnDevice(manager, tree, storage, parts.directory);
    ObjectInfo_t info(NumberOfId(storage.objectId), parent.HandleAsParent(), source.Name(),
                      parts.BaseExtension());
    info.objectCompressedSize = *content.SizeToSend();
    try {
        const Object_t file = CreateObject(manager, info, parent);
        SendContent(manager, file, content, progress);
        // Added only when the whole content has arrived, so the tree never lists a file that is
        // still on its way. After a failure the folder is listed again, since the rest may not
        // have been deleted.
        tree.Add(file);
    } catch (const base::except::Exception_t&) {
        ListAgain(tree, parent);
        throw;
    }
}

bool RenameOnDevice(TransactionManager_t& manager, FileSystemMap_t& tree, const Object_t& storage,
                    const std::wstring& path, const std::wstring& name) {
    CheckNewName(name);
    const Object_t* const listed = tree.Find(path);
    if (listed == nullptr) {
        throw Exception_t(__FILE__, __LINE__, L"The file to rename is gone");
    }
    // A copy, because the entry is erased below while its id, parent and old name are still
    // needed.
    Object_t file = *listed;
    SetFileName(manager, file.objectId, name);
    // The device is asked for the name that the object bears now, as the response to the change is
    // not handed on by SetFileName.
    const auto info = GetObjectInfo(manager, NumberOfId(file.objectId));
    // Its contents go as well, since their paths began with the old name.
    tree.EraseWithContents(file);
    if (info && PathToKey(info->fileName) == PathToKey(name)) {  // some store it in capitals
        file.name = info->fileName;
        tree.Add(file);
        return true;
    }
    // The handle does not show the new name: the change was refused, or the object has got another
    // handle. A new listing of the folder decides by names alone. The folder is copied, as the
    // scan changes the tree.
    const Object_t folder = *tree.Find(file.parentPath);
    ListAgain(tree, folder);
    ScanFileSystemAt(manager, storage, folder.Path(), tree);
    const auto isThere = [&](const std::wstring& wanted) {
        const Object_t* const found = tree.FindIn(folder, wanted);
        return found != nullptr && IsSameName(found->name, wanted);
    };
    return isThere(name) && !isThere(file.name);  // or another file has the name
}

void RemoveFromDevice(TransactionManager_t& manager, FileSystemMap_t& tree,
                      const std::wstring& path) {
    const Object_t* const object = tree.Find(path);
    // A path that the tree does not list is passed over without an error, so the tree has to be up
    // to date; TransferToDevice scans just before.
    if (object == nullptr) {
        return;
    }
    if (object->isStorage) {  // its id may also be the handle of some file
        throw Exception_t(__FILE__, __LINE__, L"A storage can't be removed");
    }
    // The device comes first: if it refuses, the exception leaves the tree as it was, still
    // listing the object.
    DeleteObjectFromDevice(manager, object->objectId);
    tree.EraseWithContents(*object);
}

}  // namespace mtp
