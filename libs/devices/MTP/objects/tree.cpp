#include "MTP/objects/tree.h"

#include <algorithm>

#include "GLO/text.h"
#include "MTP/data/data_stream.h"
#include "MTP/exception.h"
#include "MTP/objects/arriving_file.h"
#include "MTP/objects/file_operations.h"
#include "MTP/objects/mirror.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"

namespace mtp {

namespace {

constexpr wchar_t cDescriptionFile[] = L"/Brelko/BrelkoDevice.xml";
constexpr std::uint32_t cEveryFormat = 0;

enum class Listing_t { Public, Vendor };
using Handles_t = std::vector<std::uint32_t>;

Handles_t ChildHandles(TransactionManager_t& manager, const Object_t& storage,
                       const Object_t& folder, Listing_t listing) {
    const std::uint32_t storageId = NumberOfId(storage.objectId);
    const std::uint32_t parent = folder.HandleAsParent();
    const auto data =
        listing == Listing_t::Vendor
            ? Ask(manager, gcMtpOpBrelkoGetObjectHandles, {storageId, parent})
            : Ask(manager, gcMtpOpGetObjectHandles, {storageId, cEveryFormat, parent});
    Handles_t handles;
    if (!data || ReadMtpArray(*data, handles) == 0) {
        throw Exception_t(__FILE__, __LINE__, L"The device did not list a folder");
    }
    return handles;
}

enum class Child_t { Described, LeftOut, Undescribed };

// A failed exchange throws.
Child_t ReadChild(TransactionManager_t& manager, std::uint32_t handle, Object_t& child) {
    if (!IsObjectHandle(handle)) {
        return Child_t::LeftOut;
    }
    std::uint16_t response = 0;
    try {
        if (GetMtpObject(manager, handle, child, &response)) {
            return Child_t::Described;
        }
    } catch (const Exception_t&) {  // a damaged description spoils only its own object
        return Child_t::LeftOut;
    }
    const bool isFinal =
        response == gcMtpRespInvalidObjectHandle || response == gcMtpRespAccessDenied;
    return isFinal ? Child_t::LeftOut : Child_t::Undescribed;
}

// Gives the handles that are worth another try.
Handles_t AddChildren(TransactionManager_t& manager, const Handles_t& handles,
                      const Object_t& folder, Listing_t listing, FileSystemMap_t& tree) {
    Handles_t undescribed;
    for (const std::uint32_t handle : handles) {
        Object_t child;
        const Child_t outcome = ReadChild(manager, handle, child);
        if (outcome == Child_t::Undescribed) {
            undescribed.push_back(handle);
        } else if (outcome == Child_t::Described) {
            child.parentPath = folder.Path();
            child.vendorListed = listing == Listing_t::Vendor;
            tree.Add(child);
        }
    }
    return undescribed;
}

// False when a file has got a new number along with its name, and is missing from the tree. Another
// file may have the old number then.
bool NameCompleteFiles(TransactionManager_t& manager, const Object_t& folder,
                       FileSystemMap_t& tree) {
    bool isWhole = true;
    for (Object_t& file : tree.ChildrenOf(folder)) {
        const std::wstring name = NameOfComplete(file.name);
        if (name.empty() || file.IsFolder() || IsOldFileThere(tree, folder, file.name)) {
            continue;
        }
        SetFileName(manager, file.objectId, name);
        const auto info = GetObjectInfo(manager, NumberOfId(file.objectId));
        const bool isKnown =
            info && (IsSameName(info->fileName, name) || info->fileName == file.name);
        tree.EraseWithContents(file);
        if (isKnown) {
            file.name = name;
            tree.Add(file);
        }
        isWhole = isWhole && isKnown;
    }
    return isWhole;
}

// The names that lead from the storage to a path in it.
std::vector<std::wstring> StepsTo(const std::wstring& path, const Object_t& storage) {
    std::vector<std::wstring> steps = glo::StrTokenize(base::file::NormalizePath(path), L"/");
    steps.erase(steps.begin(), steps.begin() + glo::StrTokenize(storage.Path(), L"/").size());
    return steps;
}

// Nobody exchanges a card that fast.
constexpr std::chrono::seconds cCertainTime(1);

bool IsAsListed(TransactionManager_t& manager, const Object_t& object, FileSystemMap_t& tree) {
    const Moment_t now = std::chrono::steady_clock::now();
    if (object.confirmed >= std::max(tree.operationBegan, now - cCertainTime)) {
        return true;
    }
    const auto info = GetObjectInfo(manager, NumberOfId(object.objectId));
    if (!info || !Describes(*info, object)) {
        return false;
    }
    tree.EntryOf(object).confirmed = now;
    return true;
}

// Gives the entry of an object of the tree, with its children in the tree too. Files that were sent
// whole under a name for the time being get their own on the device.
const Object_t& Visit(TransactionManager_t& manager, const Object_t& storage,
                      const Object_t& visited, FileSystemMap_t& tree) {
    Object_t& object = tree.EntryOf(visited);
    if (object.IsFolder()) {
        const Listing_t listing = object.vendorListed ? Listing_t::Vendor : Listing_t::Public;
        const auto list = [&] { return ChildHandles(manager, storage, object, listing); };
        const Handles_t handles = object.FolderNeedsScanned() ? list() : object.undescribed;
        object.undescribed = AddChildren(manager, handles, object, listing, tree);
        object.scanned = false;  // a failure below lets the next use list it again
        if (!handles.empty() && object.undescribed.empty() &&
            !NameCompleteFiles(manager, object, tree)) {
            object.undescribed = AddChildren(manager, list(), object, listing, tree);
        }
        object.scanned = true;
    }
    return object;
}

void AddHiddenObjects(TransactionManager_t& manager, const Object_t& storage,
                      FileSystemMap_t& tree) {
    try {
        const Handles_t handles = ChildHandles(manager, storage, storage, Listing_t::Vendor);
        const Handles_t again = AddChildren(manager, handles, storage, Listing_t::Vendor, tree);
        AddChildren(manager, again, storage, Listing_t::Vendor, tree);
    } catch (const glo::CommunicationsError_t&) {  // not every model knows this listing
    }
}

}  // namespace

bool GetMtpObject(TransactionManager_t& manager, std::uint32_t handle, Object_t& object,
                  std::uint16_t* response) {
    object.confirmed = std::chrono::steady_clock::now();
    const std::optional<ObjectInfo_t> info = GetObjectInfo(manager, handle, response);
    if (!info) {
        return false;
    }
    object.objectId = std::to_wstring(handle);
    object.name = info->fileName;
    object.parentId = std::to_wstring(info->parentObject);
    object.format = info->objectFormat;
    if (object.format == gcMtpObjFmtAssociation) {
        object.associationType = info->associationType;
    }
    return true;
}

bool ScanFileSystem(TransactionManager_t& manager, const Object_t& storage, FileSystemMap_t& tree) {
    if (!IsObjectName(storage.name)) {
        return false;
    }
    tree.Add(storage);
    Visit(manager, storage, storage, tree);

    const std::wstring path = storage.Path() + cDescriptionFile;
    if (storage.IsInternalStorage() && ScanFileSystemAt(manager, storage, path, tree)) {
        const Object_t description = *tree.Find(path);  // a hidden one may be spelled alike
        AddHiddenObjects(manager, storage, tree);
        const std::wstring copy = MirrorPath(description.Path());
        win::EnsureValidPath(copy);
        const auto size = KnownSize(manager, description.objectId);
        TransferFromDevice(manager, description.objectId, size.value_or(0), copy);
    }
    return true;
}

bool ScanFileSystemAt(TransactionManager_t& manager, const Object_t& storage,
                      const std::wstring& path, FileSystemMap_t& tree) {
    if (!(PathToKey(path) + L"/").starts_with(storage.FileSystemKey() + L"/")) {
        return false;
    }
    if (tree.Find(storage.Path()) == nullptr) {
        return false;
    }
    const Object_t* reached = &Visit(manager, storage, storage, tree);
    bool isNew = false;  // what comes behind a folder that was just listed
    for (const std::wstring& step : StepsTo(path, storage)) {
        const Object_t* const next = tree.FindIn(*reached, step);
        // To call it missing, or to take another spelling for it, could make somebody write over
        // the wrong file.
        if ((next == nullptr || next->name != step) && !reached->undescribed.empty()) {
            throw Exception_t(__FILE__, __LINE__, L"The device did not list all of a folder");
        }
        if (next == nullptr) {
            return false;
        }
        if (next->FolderNeedsScanned() && !isNew) {
            if (!IsPathAsListed(manager, storage, next->Path(), tree)) {
                throw OutdatedTree_t(__FILE__, __LINE__);
            }
            isNew = true;
        }
        reached = &Visit(manager, storage, *next, tree);
    }
    return true;
}

bool IsPathAsListed(TransactionManager_t& manager, const Object_t& storage,
                    const std::wstring& path, FileSystemMap_t& tree) {
    const Object_t* reached = tree.Find(storage.Path());
    for (const std::wstring& step : StepsTo(path, storage)) {
        reached = reached == nullptr ? nullptr : tree.FindIn(*reached, step);
        if (reached != nullptr && !IsAsListed(manager, *reached, tree)) {
            return false;
        }
    }
    return true;
}

}  // namespace mtp
