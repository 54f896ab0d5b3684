#include "MTP/objects/tree.h"

#include "GLO/text.h"
#include "MTP/data/data_stream.h"
#include "MTP/exception.h"
#include "MTP/objects/file_operations.h"
#include "MTP/objects/mirror.h"
#include "WIN/files/folders.h"

namespace mtp {

namespace {

constexpr wchar_t cDescriptionFile[] = L"/Brelko/BrelkoDevice.xml";
constexpr std::uint32_t cEveryFormat = 0;

enum class Listing_t { Public, Vendor };

std::vector<std::uint32_t> ChildHandles(TransactionManager_t& manager, const Object_t& storage,
                                        const Object_t& folder, Listing_t listing) {
    const std::uint32_t storageId = NumberOfId(storage.objectId);
    const std::uint32_t parent = folder.HandleAsParent();
    const auto data =
        listing == Listing_t::Vendor
            ? Ask(manager, gcMtpOpBrelkoGetObjectHandles, {storageId, parent})
            : Ask(manager, gcMtpOpGetObjectHandles, {storageId, cEveryFormat, parent});
    std::vector<std::uint32_t> handles;
    if (!data || ReadMtpArray(*data, handles) == 0) {
        throw Exception_t(__FILE__, __LINE__, L"The device did not list a folder");
    }
    return handles;
}

// A damaged description spoils only its own object. A failed exchange throws: the object may be
// sound, and to call it missing could make somebody write over it.
bool ReadChild(TransactionManager_t& manager, std::uint32_t handle, Object_t& child) {
    try {
        return IsObjectHandle(handle) && GetMtpObject(manager, handle, child);
    } catch (const Exception_t&) {
        return false;
    }
}

void AddChildren(TransactionManager_t& manager, const Object_t& storage, const Object_t& folder,
                 Listing_t listing, FileSystemMap_t& tree) {
    for (const std::uint32_t handle : ChildHandles(manager, storage, folder, listing)) {
        Object_t child;
        if (ReadChild(manager, handle, child)) {
            child.parentPath = folder.Path();
            child.vendorListed = listing == Listing_t::Vendor;
            if (listing == Listing_t::Public) {
                child.parentId = folder.objectId;
            }
            tree.Add(child);
        }
    }
}

// False when there is no such entry.
bool Visit(TransactionManager_t& manager, const Object_t& storage, const std::wstring& key,
           FileSystemMap_t& tree) {
    const auto entry = tree.find(key);
    if (entry == tree.end()) {
        return false;
    }
    if (Object_t& object = entry->second; object.FolderNeedsScanned()) {
        AddChildren(manager, storage, object,
                    object.vendorListed ? Listing_t::Vendor : Listing_t::Public, tree);
        object.scanned = true;
    }
    return true;
}

void AddHiddenObjects(TransactionManager_t& manager, const Object_t& storage,
                      FileSystemMap_t& tree) {
    try {
        AddChildren(manager, storage, storage, Listing_t::Vendor, tree);
    } catch (const glo::CommunicationsError_t&) {  // not every model knows this listing
    }
}

}  // namespace

bool GetMtpObject(TransactionManager_t& manager, std::uint32_t handle, Object_t& object) {
    const std::optional<ObjectInfo_t> info = GetObjectInfo(manager, handle);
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
    Visit(manager, storage, storage.FileSystemKey(), tree);

    const std::wstring path = storage.Path() + cDescriptionFile;
    if (storage.IsInternalStorage() && ScanFileSystemAt(manager, storage, path, tree)) {
        AddHiddenObjects(manager, storage, tree);
        const Object_t& description = *tree.Find(path);
        const std::wstring copy = MirrorPath(description.Path());
        win::EnsureValidPath(copy);
        TransferFromDevice(manager, description.objectId, copy);
    }
    return true;
}

bool ScanFileSystemAt(TransactionManager_t& manager, const Object_t& storage,
                      const std::wstring& path, FileSystemMap_t& tree) {
    const std::wstring target = PathToKey(path) + L"/";
    std::wstring key = storage.FileSystemKey();
    if (!target.starts_with(key + L"/") || !Visit(manager, storage, key, tree)) {
        return false;
    }
    for (const std::wstring& step : glo::StrTokenize(target.substr(key.size()), L"/")) {
        key += L"/" + step;
        if (!Visit(manager, storage, key, tree)) {
            return false;
        }
    }
    return true;
}

}  // namespace mtp
