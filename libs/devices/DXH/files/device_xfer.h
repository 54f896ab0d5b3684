#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "DXH/device.h"
#include "DXH/files/storage_owner.h"
#include "GLO/auto_ptr.h"
#include "GLO/optional.h"
#include "GLO/time.h"

namespace dsk {
class Media_t;
}
namespace fil {
class FileIntf_t;
}
namespace plat::fs {
class Held;
struct Status;
}  // namespace plat::fs

namespace dxh {

// What a received file leaves in the total of its progress, for those who then read it.
inline constexpr std::uint32_t gcStepsOfReading = 2;

// What tells that a file is still the same. Times are in seconds since 1970.
struct FileStamp_t {
    std::uint64_t size = 0;
    double modified = 0;
    std::optional<double> created{};  // where the volume keeps it

    auto operator<=>(const FileStamp_t&) const = default;
};

// The files of a device.
//
// A path is relative to the root of the device ("Brelko/GPX/a.gpx", a leading separator is allowed)
// or the absolute path of something below that root. One that leads out of the root is refused,
// also when a link does it. Names are looked up as they are written first, then in any letter case.
//
// Failures are dxh::CommunicationsError_t. That something is missing or empty is only said when the
// device has told so, never when it is gone or can't be read. Searches append relative paths to the
// caller's list: "Brelko/GPX/*.gpx" finds files by extension, "*" or "*.*" finds them all, and a
// path without "*" is appended unchanged if there is such a file. A "*" inside a name finds
// nothing.
class DeviceXferIntf_t {
public:
    using Paths_t = std::vector<std::wstring>;

    virtual ~DeviceXferIntf_t() = default;

    virtual std::wstring AbsolutePath(const std::wstring& path) const = 0;
    virtual std::wstring RelativePath(const std::wstring& path) const = 0;
    // The absolute path in the letter case of what is there.
    virtual std::wstring HostPath(const std::wstring& path) const = 0;
    virtual std::wstring DisplayName() const = 0;
    // Throws unless the device answers, and is still the one that this was made for.
    virtual void RequireDevice() const = 0;

    virtual bool FileExists(const std::wstring& path) const = 0;
    virtual bool FileExists(const std::wstring& path,
                            const thr::CancelRequested_t& cancelRequested) const = 0;
    virtual bool DirectoryExists(const std::wstring& path) const = 0;
    virtual bool IsDirectory(const std::wstring& path) const = 0;
    virtual std::uint64_t FileSize(const std::wstring& path) const = 0;
    virtual std::uint64_t DirectorySize(const std::wstring& path) const = 0;

    virtual void FindFiles(const std::wstring& pattern, Paths_t& found) const = 0;
    virtual void RecursiveFindFiles(const std::wstring& pattern, Paths_t& found) const = 0;
    virtual void RecursiveFindFiles(const std::wstring& pattern,
                                    const thr::CancelRequested_t& cancelRequested,
                                    Paths_t& found) const = 0;

    // Space in bytes; 0 when the volume can't tell. With a path that is an error, and the size of
    // the existing file of that name counts as free. An empty path is that of no file.
    virtual std::uint64_t FreeSpace() const = 0;
    virtual std::uint64_t FreeSpace(const std::wstring& replacedPath) const = 0;
    virtual std::uint64_t TotalSpace() const = 0;

    // The setters return false where the volume can't store the date.
    virtual glo::Time_t ModificationDate(const std::wstring& path) const = 0;
    virtual bool ModificationDate(const std::wstring& path, const glo::Time_t& time) const = 0;
    virtual glo::Optional_t<glo::Time_t> CreationDate(const std::wstring& path) const = 0;
    virtual bool CreationDate(const std::wstring& path, const glo::Time_t& time) const = 0;
    virtual FileStamp_t FileStamp(const std::wstring& path) const;

    // Makes the folders on the way to a path, and the path itself when it ends in a separator.
    virtual void CreateDirectory(const std::wstring& path) const = 0;
    virtual void RemoveFile(const std::wstring& path) const = 0;
    virtual void RemoveFolderAndContents(const std::wstring& path) const = 0;
    virtual void RenameFile(const std::wstring& from, const std::wstring& to) const = 0;

    // Copies a file to the computer. A request to cancel ends it without an error: the local file
    // is cut short or untouched then, so callers ask the test again before they use it.
    virtual void ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                             TransferProgress_t& progress,
                             thr::CancelRequested_t& cancelRequested) const = 0;
    // Makes sure that `HostPath` can be read to its end.
    virtual void ReceiveFileIfNeeded(const std::wstring& path, TransferProgress_t& progress,
                                     thr::CancelRequested_t& cancelRequested) const = 0;
    // Copies the rest of an open file to the device. The old file is replaced only when the new one
    // is complete: after a failure or a request to cancel it is still there. It never replaces a
    // folder. Errors of a full and of a write-protected volume have their codes. The caller sets
    // the phase.
    //
    // The exception is a full storage of an MTP device: see MtpXfer_t.
    virtual void SendFile(fil::FileIntf_t& source, const std::wstring& path,
                          TransferProgress_t& progress,
                          thr::CancelRequested_t& cancelRequested) const = 0;
    // Whether SendFile() replaces a file even where there is no room for both.
    virtual bool ReplacesInPlace() const { return false; }

    // Removes the temporary file that an interrupted `SendFile` may have left, or for a pattern
    // those that lie in its folder.
    virtual void RemoveUnfinished(const std::wstring& path) const = 0;

    // For small reads here and there. Empty when there is no such file.
    virtual glo::AutoPtr<fil::FileIntf_t> OpenReadOnlyFile(const std::wstring& path) const = 0;
    // The storage of a disk image. Throws FileNotFound_t when there is no such file, and never
    // makes one. The medium asks a clone of the cancel test: see mpl::FileMedia_t.
    virtual glo::SmartPtr_t<dsk::Media_t> MediaPointer(
        const std::wstring& path, bool readOnly, const std::wstring& name,
        const thr::CancelRequested_t& cancelRequested) const = 0;
};

// What the patterns find, in subfolders too, as absolute paths.
DeviceXferIntf_t::Paths_t FindAbsolutePaths(const DeviceXferIntf_t& files,
                                            const DeviceXferIntf_t::Paths_t& patterns);

// Hands `read` the host path of each file in turn, when that can be read. The first that can't ends
// this with an error. False when a request to cancel ended it: then not all were read.
bool ReadEach(const DeviceXferIntf_t& files, const DeviceXferIntf_t::Paths_t& paths,
              const TransferContext_t& context,
              const std::function<void(const std::wstring& hostPath)>& read);

// The size as progress counts it. Throws base::except::OutOfRange_t for 4 GiB and more.
std::uint32_t SizeToTransfer(const fil::FileIntf_t& file, const std::wstring& path);

// Sends a file of this computer, with its phase. When there is no room the user is told that the
// device of that name is full, and the thread ends. A request to cancel ends it without an error,
// as in `SendFile`.
void SendLocalFile(const DeviceXferIntf_t& files, const std::wstring& deviceName,
                   const std::wstring& localPath, const std::wstring& path,
                   const TransferContext_t& context);

// The files of a mounted volume.
//
// When another card or unit is mounted in its place, or none, each operation ends with an error.
// The volume is known by its owner. Without one it is the file system that was there at first.
//
// A search passes over subfolders that the user may not open, and over what is neither file nor
// folder: pipes, and links that lead out of the root or to nothing.
class DeviceXfer_t : public DeviceXferIntf_t {
public:
    // The root is an absolute path that ends in a separator. The name is for messages to the user.
    DeviceXfer_t(const std::wstring& root, const std::wstring& displayName,
                 StorageOwnerPtr_t owner = {});

    std::wstring AbsolutePath(const std::wstring& path) const override;
    std::wstring RelativePath(const std::wstring& path) const override;
    std::wstring HostPath(const std::wstring& path) const override;
    std::wstring DisplayName() const override { return mDisplayName; }
    void RequireDevice() const override;
    bool FileExists(const std::wstring& path) const override;
    bool FileExists(const std::wstring& path, const thr::CancelRequested_t&) const override;
    bool DirectoryExists(const std::wstring& path) const override;
    bool IsDirectory(const std::wstring& path) const override;
    std::uint64_t FileSize(const std::wstring& path) const override;
    std::uint64_t DirectorySize(const std::wstring& path) const override;
    void FindFiles(const std::wstring& pattern, Paths_t& found) const override;
    void RecursiveFindFiles(const std::wstring& pattern, Paths_t& found) const override;
    void RecursiveFindFiles(const std::wstring& pattern, const thr::CancelRequested_t&,
                            Paths_t& found) const override;
    std::uint64_t FreeSpace() const override;
    std::uint64_t FreeSpace(const std::wstring& replacedPath) const override;
    std::uint64_t TotalSpace() const override;
    glo::Time_t ModificationDate(const std::wstring& path) const override;
    bool ModificationDate(const std::wstring& path, const glo::Time_t& time) const override;
    glo::Optional_t<glo::Time_t> CreationDate(const std::wstring& path) const override;
    bool CreationDate(const std::wstring& path, const glo::Time_t& time) const override;
    FileStamp_t FileStamp(const std::wstring& path) const override;
    void CreateDirectory(const std::wstring& path) const override;
    void RemoveFile(const std::wstring& path) const override;
    void RemoveFolderAndContents(const std::wstring& path) const override;
    void RenameFile(const std::wstring& from, const std::wstring& to) const override;
    void ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                     TransferProgress_t& progress,
                     thr::CancelRequested_t& cancelRequested) const override;
    void ReceiveFileIfNeeded(const std::wstring& path, TransferProgress_t&,
                             thr::CancelRequested_t& cancelRequested) const override;
    void SendFile(fil::FileIntf_t& source, const std::wstring& path, TransferProgress_t& progress,
                  thr::CancelRequested_t& cancelRequested) const override;
    void RemoveUnfinished(const std::wstring& path) const override;
    glo::AutoPtr<fil::FileIntf_t> OpenReadOnlyFile(const std::wstring& path) const override;
    glo::SmartPtr_t<dsk::Media_t> MediaPointer(
        const std::wstring& path, bool readOnly, const std::wstring& name,
        const thr::CancelRequested_t& cancelRequested) const override;

private:
    // What tells file systems apart, as far as the system does.
    struct Volume_t {
        std::uint64_t device;
        std::uint64_t size;
        bool operator==(const Volume_t&) const = default;
    };
    static std::optional<Volume_t> VolumeAt(const std::string& root);

    // Throws when it is not the volume that it was. Held, its paths never lead to another one that
    // is mounted meanwhile.
    plat::fs::Held OwnRoot() const;
    std::wstring PathIn(const std::wstring& root, const std::wstring& path) const;
    std::wstring PathIn(const plat::fs::Held& root, const std::wstring& path) const;
    // Throws the error of a file for the user, who knows nothing of held folders.
    [[noreturn]] void Throw(const std::wstring& reason, const plat::fs::Held& root) const;
    // Empty when nothing is there.
    std::optional<plat::fs::Status> StatusAt(const std::wstring& path) const;
    plat::fs::Status ExistingFile(const std::wstring& path) const;
    void Find(const std::wstring& pattern, unsigned int depth, Paths_t& found) const;

    std::wstring mRoot;
    std::wstring mDisplayName;
    StorageOwnerPtr_t mOwner;         // null for a volume that has none
    std::optional<Volume_t> mVolume;  // unknown when there was none
};

}  // namespace dxh
