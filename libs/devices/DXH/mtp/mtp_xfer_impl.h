#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "DXH/files/device_xfer.h"
#include "DXH/mtp/mtp_xfer.h"
#include "MTP/data/data_sets.h"
#include "MTP/objects/object.h"

namespace fil {
class File_t;
}

namespace dxh {

// The work behind MtpXfer_t, whose operations these are: it keeps the tree of one storage and its
// mirror. It has no lock, and lets the errors of the libraries below pass as they are.
//
// A handle is confirmed before it is used, in each operation: a card that was out of the device may
// have come back with others.
class MtpXferImpl_t {
public:
    using Paths_t = DeviceXferIntf_t::Paths_t;

    MtpXferImpl_t(const std::wstring& deviceKey, const std::wstring& productName,
                  const mtp::Object_t& storage);

    // Needs no lock, like all functions up to TotalSpace().
    const std::wstring& PnpId() const { return mDeviceKey; }
    const mtp::Object_t& StorageObject() const { return mStorage; }
    const std::wstring& VolumePrefix() const { return mVolumePrefix; }
    std::wstring AbsolutePath(const std::wstring& path) const;
    std::wstring RelativePath(const std::wstring& path) const;
    std::uint64_t FreeSpace() const;
    std::uint64_t TotalSpace() const;

    // Called before each operation. Throws when the storage has come to belong to somebody else.
    // The device is asked in each new session, for each new owner, and before a change to a card,
    // which can be exchanged at any time. Without an owner nothing is asked.
    void BeginFor(const std::optional<MtpOwner_t>& owner, bool isToChange);
    // Throws when the storage has come to belong to somebody else. Asks the device in any case.
    void Require(const MtpOwner_t& owner);
    void OwnerWasSeen(const MtpOwner_t& owner) { mOwner = owner; }
    void ForgetListing() { mTree.clear(); }

    std::wstring HostPath(const std::wstring& path);
    mtp::ObjectRef_t MtpFileId(const std::wstring& path);
    bool FileExists(const std::wstring& path);
    bool DirectoryExists(const std::wstring& path);
    bool IsDirectory(const std::wstring& path);
    std::uint64_t FileSize(const std::wstring& path);
    std::uint64_t DirectorySize(const std::wstring& path);
    std::uint64_t FreeSpace(const std::wstring& replacedPath);
    void FindFiles(const std::wstring& pattern, unsigned int depth, Paths_t& found);

    glo::Time_t ModificationDate(const std::wstring& path);
    bool ModificationDate(const std::wstring& path, const glo::Time_t& time);
    glo::Optional_t<glo::Time_t> CreationDate(const std::wstring& path);

    void CreateDirectory(const std::wstring& path);
    void RemoveFile(const std::wstring& path);
    void RemoveFolderAndContents(const std::wstring& path);
    void RenameFile(const std::wstring& from, const std::wstring& to);
    void ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                     TransferProgress_t& progress);
    void SendFile(fil::File_t& source, const std::wstring& path, TransferProgress_t& progress);
    void RemoveUnfinished(const std::wstring& path);

    glo::AutoPtr<fil::FileIntf_t> OpenReadOnlyFile(const std::wstring& path);
    glo::SmartPtr_t<dsk::Media_t> MediaPointer(const std::wstring& path, const std::wstring& name);

    // Lists the folders along the path. Gives its entry, or null; that holds until the next call.
    const mtp::Object_t* ScanFileSystem(const std::wstring& path);
    void RemoveFileSystem();

private:
    void BuildTree();
    void ListAnew();
    void Confirm(const std::wstring& path);
    const mtp::Object_t& Existing(const std::wstring& path);
    mtp::ObjectInfo_t InfoOf(const std::wstring& path);
    mtp::ObjectRef_t Reference(const mtp::Object_t& object) const;
    bool ListWhole(const mtp::Object_t& folder);
    template <typename Work>
    auto OnCurrentTree(Work work);
    std::vector<mtp::Object_t> ObjectsIn(const std::wstring& path, unsigned int depth,
                                         bool withSystemFolders);
    void Collect(const mtp::Object_t& folder, unsigned int depth, bool withSystemFolders,
                 std::vector<mtp::Object_t>& objects);
    void Transmit(fil::File_t& source, const std::wstring& path, TransferProgress_t& progress);
    bool TransmitUnfinished(fil::File_t& source, const std::wstring& path,
                            const std::wstring& nextName, TransferProgress_t& progress);
    void SendNew(fil::File_t& source, const std::wstring& path, TransferProgress_t& progress);
    void Replace(fil::File_t& source, const std::wstring& path, TransferProgress_t& progress);
    void ReplaceInPlace(fil::File_t& source, const std::wstring& path,
                        TransferProgress_t& progress);
    void PutBack(const mtp::Object_t& old, bool isRemoved, mtp::Session_t session,
                 const std::wstring& copy);
    void ReceiveWithDate(const std::wstring& path, const std::wstring& localPath);
    void Remove(const mtp::Object_t& object);

    const std::wstring mDeviceKey;
    const std::wstring mMirror;  // ours alone; the storage's root lies in it
    const mtp::Object_t mStorage;
    const std::wstring mVolumePrefix;
    mtp::FileSystemMap_t mTree;        // empty when it has to be built
    std::optional<MtpOwner_t> mOwner;  // who was there when the device was last asked
    // The session in which the device has refused to rename a file, or a temporary name.
    mtp::Session_t mSessionWithPlainNames = mtp::Session_t::None;
};

}  // namespace dxh
