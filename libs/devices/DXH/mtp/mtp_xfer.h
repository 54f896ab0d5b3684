#pragma once

#include <memory>
#include <optional>

#include "DXH/files/device_paths.h"
#include "DXH/files/device_xfer.h"
#include "MTP/objects/object.h"

namespace dxh {

class MtpXferImpl_t;

// Whose files a device object stands for.
struct MtpOwner_t {
    StorageOwnerPtr_t known;  // null for a storage without an id: then the others tell it
    mtp::Session_t session = mtp::Session_t::None;
    std::uint64_t capacity = 0;
    std::wstring volumeIdentifier;

    // Whether the owner is a unit, and not a card.
    bool IsDescribed() const { return known && known->File() == gcBrelkoDeviceXmlRelativePath; }
    bool operator==(const MtpOwner_t&) const = default;
};

// The files of one storage of an MTP device, for as long as it belongs to the same card or unit.
// When another one is there, each operation ends with an error. All objects for a storage share one
// listing of it. Any thread may use them, one at a time: the others wait.
//
// Its root is a folder of our own on this computer, the mirror. A file is there only after
// `ReceiveFileIfNeeded`, and what is written there does not reach the device.
//
// A folder is listed when a path first leads through it. What the device adds to it later is seen
// after the next search, or when a file of that name is sent: that fails, rather than replace what
// nobody has seen. When the device can't tell, that is an error: never a file that is missing or
// empty. A request to cancel counts only before a transfer begins.
//
// A new file replaces an old one only when it is whole on the device, and a connection that breaks
// leaves the old or the new one (see MTP/objects/arriving_file.h). On a storage without room for
// both, and on a device that can't rename files, the old file goes first. It comes back when the
// device refuses the new one. Where it can't, a copy stays on this computer, and the error tells
// its path.
class MtpXfer_t : public DeviceXferIntf_t {
public:
    // For a search: lists everything anew, and does not ask yet whose storage it is.
    MtpXfer_t(const std::wstring& deviceKey, const std::wstring& productName,
              const mtp::Object_t& storage);
    ~MtpXfer_t() override;

    // Names the owner: once, before others get the object. The storage is as the search found it.
    void BelongTo(const StorageOwnerPtr_t& owner, const mtp::Object_t& storage);
    // Tells that a search has just seen the owner there.
    void OwnerWasSeen() const;

    std::wstring AbsolutePath(const std::wstring& path) const override;
    std::wstring RelativePath(const std::wstring& path) const override;
    std::wstring HostPath(const std::wstring& path) const override;
    std::wstring DisplayName() const override { return mProductName; }
    void RequireDevice() const override;
    bool FileExists(const std::wstring& path) const override;
    bool FileExists(const std::wstring& path, const thr::CancelRequested_t&) const override;
    bool DirectoryExists(const std::wstring& path) const override;
    bool IsDirectory(const std::wstring& path) const override;  // throws when nothing is there
    std::uint64_t FileSize(const std::wstring& path) const override;
    std::uint64_t DirectorySize(const std::wstring& path) const override;
    void FindFiles(const std::wstring& pattern, Paths_t& found) const override;
    void RecursiveFindFiles(const std::wstring& pattern, Paths_t& found) const override;
    void RecursiveFindFiles(const std::wstring& pattern, const thr::CancelRequested_t&,
                            Paths_t& found) const override;
    std::uint64_t FreeSpace() const override;
    std::uint64_t FreeSpace(const std::wstring& replacedPath) const override;
    std::uint64_t TotalSpace() const override;
    glo::Time_t ModificationDate(const std::wstring& path) const override;  // 0 without one
    bool ModificationDate(const std::wstring& path, const glo::Time_t& time) const override;
    glo::Optional_t<glo::Time_t> CreationDate(const std::wstring& path) const override;
    bool CreationDate(const std::wstring&, const glo::Time_t&) const override { return false; }
    void CreateDirectory(const std::wstring& path) const override;
    void RemoveFile(const std::wstring& path) const override;
    void RemoveFolderAndContents(const std::wstring& path) const override;
    // Renames files only.
    void RenameFile(const std::wstring& from, const std::wstring& to) const override;
    void ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                     TransferProgress_t& progress,
                     thr::CancelRequested_t& cancelRequested) const override;
    void ReceiveFileIfNeeded(const std::wstring& path, TransferProgress_t& progress,
                             thr::CancelRequested_t& cancelRequested) const override;
    void SendFile(fil::FileIntf_t& source, const std::wstring& path, TransferProgress_t& progress,
                  thr::CancelRequested_t& cancelRequested) const override;
    bool ReplacesInPlace() const override { return true; }
    void RemoveUnfinished(const std::wstring& path) const override;
    // Also empty when the device does not tell the file's size.
    glo::AutoPtr<fil::FileIntf_t> OpenReadOnlyFile(const std::wstring& path) const override;
    // Gives a medium that is always read-only.
    glo::SmartPtr_t<dsk::Media_t> MediaPointer(const std::wstring& path, bool readOnly,
                                               const std::wstring& name,
                                               const thr::CancelRequested_t&) const override;

    const std::wstring& PnpId() const;  // the device key
    // The device key, "/" and the storage id.
    static std::wstring UniqueId(const std::wstring& deviceKey, const std::wstring& storageId);
    std::wstring UniqueId() const { return UniqueId(PnpId(), StorageObject().objectId); }
    // The storage. Its name is that of its folder in the mirror, which is still named after an
    // earlier card while somebody uses that one's files.
    const mtp::Object_t& StorageObject() const;
    const std::wstring& VolumePrefix() const;
    static std::wstring BrelkoDeviceXmlPath();

    mtp::ObjectRef_t MtpFileId(const std::wstring& path) const;
    void ScanFileSystem(const std::wstring& path) const;  // lists the folders along it
    void RemoveFileSystem() const;                        // empties the mirror

private:
    struct Storage_t;  // what all objects for a storage share

    static std::shared_ptr<Storage_t> StorageOf(const std::wstring& deviceKey,
                                                const std::wstring& productName,
                                                const mtp::Object_t& storage);
    // Does the work with the storage to itself.
    template <typename Work>
    auto Locked(Work work) const;
    // Does the work with the storage to itself, after making sure that it still has its owner.
    template <typename Work>
    auto Read(Work work) const;
    // Like Read(), for work that changes something on the storage.
    template <typename Work>
    auto Change(Work work) const;

    const std::wstring mProductName;
    const std::shared_ptr<Storage_t> mStorage;
    MtpXferImpl_t& mImpl;  // the storage's
    std::optional<MtpOwner_t> mOwner;
};

}  // namespace dxh
