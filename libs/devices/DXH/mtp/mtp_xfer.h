#pragma once

#include <memory>

#include "DXH/files/device_xfer.h"
#include "MTP/objects/object.h"
#include "WIN/lock.h"

namespace dxh {

class MtpXferImpl_t;

// The files of one storage of an MTP device. Any thread may use it, one at a time: the others wait.
//
// Its root is a folder of our own on this computer, the mirror. A file is there only after
// `ReceiveFileIfNeeded`, and what is written there does not reach the device.
//
// A folder is listed when a path first leads through it; what the device adds to it later is not
// seen. When the device can't tell, that is an error: never a file that is missing or empty. A
// request to cancel counts only before a transfer begins.
//
// A new file replaces an old one only when it is whole on the device, and a connection that breaks
// leaves the old or the new one (see MTP/objects/arriving_file.h). On a storage without room for
// both, and on a device that can't rename files, the old file goes first. It comes back when the
// device refuses the new one. Where it can't, a copy stays on this computer, and the error tells
// its path.
class MtpXfer_t : public DeviceXferIntf_t {
public:
    MtpXfer_t(const std::wstring& deviceKey, const std::wstring& productName,
              const mtp::Object_t& storage);
    ~MtpXfer_t() override;

    std::wstring AbsolutePath(const std::wstring& path) const override;
    std::wstring RelativePath(const std::wstring& path) const override;
    std::wstring HostPath(const std::wstring& path) const override;
    std::wstring DisplayName() const override;  // the product's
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
    // Files only.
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
    // Always read-only.
    glo::SmartPtr_t<dsk::Media_t> MediaPointer(const std::wstring& path, bool readOnly,
                                               const std::wstring& name,
                                               const thr::CancelRequested_t&) const override;

    const std::wstring& PnpId() const;  // the device key
    // The device key, "/" and the storage id.
    static std::wstring UniqueId(const std::wstring& deviceKey, const std::wstring& storageId);
    std::wstring UniqueId() const { return UniqueId(PnpId(), StorageObject().objectId); }
    // Its name is that of its folder in the mirror.
    const mtp::Object_t& StorageObject() const;
    const std::wstring& VolumePrefix() const;
    static std::wstring BrelkoDeviceXmlPath();

    mtp::ObjectRef_t MtpFileId(const std::wstring& path) const;
    void ScanFileSystem(const std::wstring& path) const;  // lists the folders along it
    void RemoveFileSystem() const;                        // empties the mirror

private:
    template <typename Work>
    auto Locked(Work work) const;

    mutable win::CriticalSection_t mLock;
    const std::unique_ptr<MtpXferImpl_t> mImpl;
};

}  // namespace dxh
