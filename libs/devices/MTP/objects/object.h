#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "MTP/codes.h"

namespace mtp {

// Paths that differ only in letter case, in how their accents are stored, in their separators or in
// one at the end have one key.
std::wstring PathToKey(const std::wstring& path);

// Whether two names differ at most in how their accents are stored. Some devices change that.
bool IsSameName(const std::wstring& one, const std::wstring& other);

using Moment_t = std::chrono::steady_clock::time_point;

// A file, a folder or a whole storage. Its path is where its copy would lie in the mirror, a folder
// on this computer (see mirror.h). Ids are handles in decimal; a storage has its storage id.
struct Object_t {
    std::wstring Path() const { return parentPath + L"/" + name; }
    std::wstring FileSystemKey() const { return PathToKey(Path()); }
    bool IsFolder() const { return format == gcMtpObjFmtAssociation || isStorage; }
    bool IsInternalStorage() const { return isStorage && storageType == gcMtpStorageTypeFixedRam; }
    bool FolderNeedsScanned() const { return IsFolder() && !scanned; }
    // How the device wants this folder named as the parent of another object.
    std::uint32_t HandleAsParent() const;

    std::wstring objectId;
    std::wstring name;
    std::wstring parentId;  // as the device calls it; "DEVICE" for a storage
    std::wstring parentPath;
    bool scanned = false;       // its children are in the tree
    bool vendorListed = false;  // only the maker's listing shows it, and so its children
    std::uint16_t format = 0;
    bool isStorage = false;
    std::uint16_t storageType = 0;
    std::uint64_t capacity = 0;     // of a storage, in bytes
    std::wstring volumeIdentifier;  // of a storage; empty on many devices
    std::uint16_t associationType = 0;
    // Handles of children that the device has listed, but failed to describe so far.
    std::vector<std::uint32_t> undescribed;
    Moment_t confirmed;  // when the device last told that its handle stands for it
};

// 0 for a text that is no number.
std::uint32_t NumberOfId(const std::wstring& id);

// Whether a name is one step of a path, and no more.
bool IsObjectName(const std::wstring& name);

// Tells apart all sessions of this process, which a device's own session ids don't. A handle means
// nothing outside of the session that gave it.
enum class Session_t : std::uint64_t { None = 0 };

// The tree of one storage, as far as it has been listed: its objects by their keys.
//
// Some devices tell "a.gpx" and "A.gpx" apart. So the exact spelling wins, for folders too, and
// another one finds an object only where nothing else can be meant. A name that two objects of a
// folder have shared is found by its exact spelling alone, also when one of them is gone: whoever
// removes or replaces a file twice must not get at its neighbour.
class FileSystemMap_t : public std::multimap<std::wstring, Object_t> {
public:
    // False, and nothing changes, when its path is taken or its name is no name.
    bool Add(const Object_t& object);
    void EraseWithContents(const Object_t& object);
    // Null when it is not there.
    const Object_t* Find(const std::wstring& path) const;
    const Object_t* FindIn(const Object_t& folder, const std::wstring& name) const;
    // The entry of an object that is there.
    Object_t& EntryOf(const Object_t& object);
    std::vector<Object_t> ChildrenOf(const Object_t& folder) const;

    Session_t session = Session_t::None;  // of its handles
    // A handle that was confirmed since this moment is not asked for again at once. At first all
    // are.
    Moment_t operationBegan = Moment_t::max();

private:
    iterator Exactly(const Object_t& object);

    std::set<std::wstring> mSharedKeys;  // kept when the tree is built anew
};

// Names an object among those of all devices.
struct ObjectRef_t {
    std::wstring deviceKey;
    std::wstring objectId;
    Session_t session = Session_t::None;
};

}  // namespace mtp
