/*
 * Gives file access to one storage of an MTP device by passing each request to an implementation
 * object that all objects for the same storage share. Most operations take the storage's lock, let
 * the implementation check the owner, do the work, and have library failures turned into this
 * layer's exceptions. Path conversions, plain getters and the space totals skip the lock, so they
 * don't wait for a running transfer. An object is first built for a search, then given its owner
 * through BelongTo(), and only after that handed to other users.
 */
#include "DXH/mtp/mtp_xfer.h"

#include <map>
#include <mutex>

#include "DSK/media.h"
#include "DXH/exception.h"
#include "DXH/files/device_paths.h"
#include "DXH/impl/device_full.h"
#include "DXH/impl/volume_paths.h"
#include "DXH/mtp/mtp_xfer_impl.h"
#include "FIL/copy_file.h"
#include "FIL/error.h"
#include "FIL/file.h"
#include "MTP/devices/controller.h"
#include "MTP/exception.h"
#include "WIN/files/temp_file.h"
#include "WIN/lock.h"

namespace dxh {

namespace {

// 65536 bytes, the block size for copying a source to a temporary file in SendFile().
constexpr std::uint32_t cBlockSize = 1 << 16;

// Turns the failures of the libraries below into the one that a file access reports.
template <typename Work>
auto Reported(const std::wstring& deviceName, Work work) {
    try {
        // Exceptions that no handler below names, such as std::bad_alloc, leave unchanged.
        return work();
    } catch (const DeviceException_t&) {
        // Handlers are tried from top to bottom, so this one has to stay first: it keeps a
        // DeviceException_t as it is, even where a later handler would match it too.
        throw;
    } catch (const mtp::StorageFull_t&) {
        throw DeviceFull(deviceName);
    } catch (const mtp::TooLarge_t& error) {
        // The extra code lets a caller tell a file that is too large from a failed connection.
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason(),
                                    CommunicationsError_t::gcTooLarge);
    } catch (const glo::CommunicationsError_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    } catch (const base::file::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    } catch (const fil::MediaUnavailable_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    }
}

// Zero therefore has two meanings: the answer was zero, or a glo::CommunicationsError_t prevented
// one. Other exceptions still reach the caller.
template <typename Question>
std::uint64_t OrZero(Question ask) {
    try {
        return ask();
    } catch (const glo::CommunicationsError_t&) {
        return 0;
    }
}

}  // namespace

struct MtpXfer_t::Storage_t {
    win::CriticalSection_t lock;
    MtpXferImpl_t files;
};

// Each storage has one tree and one lock, also when another device object takes its place.
std::shared_ptr<MtpXfer_t::Storage_t> MtpXfer_t::StorageOf(const std::wstring& deviceKey,
                                                           const std::wstring& productName,
                                                           const mtp::Object_t& storage) {
    // Both objects are allocated once and never deleted, so a call that comes while the program
    // exits still finds them.
    static auto& lock = *new std::mutex;
    static auto& known = *new std::map<std::wstring, std::weak_ptr<Storage_t>>;
    const std::lock_guard guard(lock);
    // The map holds weak pointers, so it doesn't keep a storage alive. After the last MtpXfer_t
    // for it is gone, the entry stays behind expired, and the next call fills it again.
    std::weak_ptr<Storage_t>& place = known[UniqueId(deviceKey, storage.objectId)];
    auto shared = place.lock();
    if (!shared) {
        // Still under the guard, so two threads can't create two trees for one key. If the
        // construction throws, the entry stays empty and a later call tries again. The product
        // name and storage count only here: a caller who finds an existing tree gets it as it is.
        shared.reset(new Storage_t{{}, MtpXferImpl_t(deviceKey, productName, storage)});
        place = shared;
    }
    return shared;
}

// The initialisation follows the order of the members in the class, so mStorage must stay declared
// before mImpl, which refers into it. Forgetting the listing affects every object that shares this
// storage.
MtpXfer_t::MtpXfer_t(const std::wstring& deviceKey, const std::wstring& productName,
                     const mtp::Object_t& storage)
    : mProductName(productName),
      mStorage(StorageOf(deviceKey, productName, storage)),
      mImpl(mStorage->files) {
    const win::SmartCriticalSection_t lock(mStorage->lock);  // waits for a running transfer
    mImpl.ForgetListing();
}

MtpXfer_t::~MtpXfer_t() = default;

// Sets mOwner without the lock, which is why no other thread may have the object yet.
// OwnerWasSeen() comes last because it reads the owner just set.
void MtpXfer_t::BelongTo(const StorageOwnerPtr_t& owner, const mtp::Object_t& storage) {
    mOwner = MtpOwner_t{owner, mtp::Controller().Session(PnpId()), storage.capacity,
                        storage.volumeIdentifier};
    OwnerWasSeen();
}

// Needs BelongTo() first: without an owner, value() throws std::bad_optional_access.
void MtpXfer_t::OwnerWasSeen() const {
    const win::SmartCriticalSection_t lock(mStorage->lock);
    mImpl.OwnerWasSeen(mOwner.value());
}

// The lock outlasts both the work and the translation of its errors. The plain auto strips
// references, so results leave as values. Since the return type is deduced, this template and the
// two below must stand above the methods that call them.
template <typename Work>
auto MtpXfer_t::Locked(Work work) const {
    const win::SmartCriticalSection_t lock(mStorage->lock);
    return Reported(mProductName, work);
}

template <typename Work>
auto MtpXfer_t::Read(Work work) const {
    return Locked([&] {
        // Passes the optional itself rather than its value, so an object still without an owner
        // can read during a search. Check and work share one lock, so no other locked operation
        // comes between them.
        mImpl.BeginFor(mOwner, false);
        return work();
    });
}

template <typename Work>
auto MtpXfer_t::Change(Work work) const {
    return Locked([&] {
        mImpl.BeginFor(mOwner, true);
        return work();
    });
}

std::wstring MtpXfer_t::AbsolutePath(const std::wstring& path) const {
    return mImpl.AbsolutePath(path);
}

std::wstring MtpXfer_t::RelativePath(const std::wstring& path) const {
    return mImpl.RelativePath(path);
}

std::wstring MtpXfer_t::HostPath(const std::wstring& path) const {
    return Read([&] { return mImpl.HostPath(path); });
}

void MtpXfer_t::RequireDevice() const {
    // Unlike Read(), this insists on an owner and throws std::bad_optional_access before
    // BelongTo().
    Locked([&] { mImpl.Require(mOwner.value()); });
}

bool MtpXfer_t::FileExists(const std::wstring& path) const {
    return Read([&] { return mImpl.FileExists(path); });
}

bool MtpXfer_t::FileExists(const std::wstring& path, const thr::CancelRequested_t&) const {
    return FileExists(path);
}

bool MtpXfer_t::DirectoryExists(const std::wstring& path) const {
    return Read([&] { return mImpl.DirectoryExists(path); });
}

bool MtpXfer_t::IsDirectory(const std::wstring& path) const {
    return Read([&] { return mImpl.IsDirectory(path); });
}

std::uint64_t MtpXfer_t::FileSize(const std::wstring& path) const {
    return Read([&] { return mImpl.FileSize(path); });
}

std::uint64_t MtpXfer_t::DirectorySize(const std::wstring& path) const {
    return Read([&] { return mImpl.DirectorySize(path); });
}

void MtpXfer_t::FindFiles(const std::wstring& pattern, Paths_t& found) const {
    Read([&] { mImpl.FindFiles(pattern, 1, found); });
}

void MtpXfer_t::RecursiveFindFiles(const std::wstring& pattern, Paths_t& found) const {
    Read([&] { mImpl.FindFiles(pattern, gcMaximumSearchDepth, found); });
}

void MtpXfer_t::RecursiveFindFiles(const std::wstring& pattern, const thr::CancelRequested_t&,
                                   Paths_t& found) const {
    RecursiveFindFiles(pattern, found);
}

std::uint64_t MtpXfer_t::FreeSpace() const {
    // Asks without lock or owner check, unlike the overload for a replaced path, which waits its
    // turn and reports errors.
    return OrZero([&] { return mImpl.FreeSpace(); });
}

std::uint64_t MtpXfer_t::FreeSpace(const std::wstring& replacedPath) const {
    return Read([&] { return mImpl.FreeSpace(replacedPath); });
}

std::uint64_t MtpXfer_t::TotalSpace() const {
    return OrZero([&] { return mImpl.TotalSpace(); });
}

glo::Time_t MtpXfer_t::ModificationDate(const std::wstring& path) const {
    return Read([&] { return mImpl.ModificationDate(path); });
}

bool MtpXfer_t::ModificationDate(const std::wstring& path, const glo::Time_t& time) const {
    return Change([&] { return mImpl.ModificationDate(path, time); });
}

glo::Optional_t<glo::Time_t> MtpXfer_t::CreationDate(const std::wstring& path) const {
    return Read([&] { return mImpl.CreationDate(path); });
}

void MtpXfer_t::CreateDirectory(const std::wstring& path) const {
    Change([&] { mImpl.CreateDirectory(path); });
}

void MtpXfer_t::RemoveFile(const std::wstring& path) const {
    Change([&] { mImpl.RemoveFile(path); });
}

void MtpXfer_t::RemoveFolderAndContents(const std::wstring& path) const {
    Change([&] { mImpl.RemoveFolderAndContents(path); });
}

void MtpXfer_t::RenameFile(const std::wstring& from, const std::wstring& to) const {
    Change([&] { mImpl.RenameFile(from, to); });
}

void MtpXfer_t::ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                            TransferProgress_t& progress,
                            thr::CancelRequested_t& cancelRequested) const {
    // Asked once, before waiting for the lock. A cancelled call returns normally without receiving
    // anything, so the caller has to look at the request itself to tell the difference.
    if (!cancelRequested()) {
        Read([&] { mImpl.ReceiveFile(path, localPath, progress); });
    }
}

void MtpXfer_t::ReceiveFileIfNeeded(const std::wstring& path, TransferProgress_t& progress,
                                    thr::CancelRequested_t& cancelRequested) const {
    // HostPath() takes and releases the lock before ReceiveFile() takes it again, so another
    // thread's operation may run in between. It also runs when the request is already cancelled,
    // and can then still throw.
    ReceiveFile(path, HostPath(path), progress, cancelRequested);
}

void MtpXfer_t::SendFile(fil::FileIntf_t& source, const std::wstring& path,
                         TransferProgress_t& progress,
                         thr::CancelRequested_t& cancelRequested) const {
    if (cancelRequested()) {
        return;
    }
    if (auto* const onDisk = dynamic_cast<fil::File_t*>(&source)) {
        Change([&] { mImpl.SendFile(*onDisk, path, progress); });
        return;
    }
    // It may lie on this very device, which can't be asked in the middle of a transfer.
    Reported(DisplayName(), [&] {
        // Declared before the copy, so it is destroyed after it, when the file is no longer open.
        // No lock is held here, which lets a source on the same storage take it for its own reads.
        const win::SmartTempFile_t temporary(L"Sent", 0);
        fil::File_t copy(temporary.Path(), fil::File_t::OpenForWrite);
        // Keeps the local copying out of the caller's progress, which sees only the sending.
        thr::Progress_t unwatched;
        // When this returns false, nothing is sent and the device's file stays untouched.
        if (fil::CopyFile(source, copy, unwatched, cancelRequested, cBlockSize)) {
            copy.Close();
            copy.Open(temporary.Path(), fil::File_t::OpenForRead);
            // The copy is a fil::File_t, so this call takes the direct branch above and goes no
            // deeper. It asks once more about cancelling before it sends.
            SendFile(copy, path, progress, cancelRequested);
        }
    });
}

void MtpXfer_t::RemoveUnfinished(const std::wstring& path) const {
    Change([&] { mImpl.RemoveUnfinished(path); });
}

glo::AutoPtr<fil::FileIntf_t> MtpXfer_t::OpenReadOnlyFile(const std::wstring& path) const {
    // The lock covers the opening only and is free again once the caller has the file.
    return Read([&] { return mImpl.OpenReadOnlyFile(path); });
}

glo::SmartPtr_t<dsk::Media_t> MtpXfer_t::MediaPointer(const std::wstring& path, bool,
                                                      const std::wstring& name,
                                                      const thr::CancelRequested_t&) const {
    return Read([&] { return mImpl.MediaPointer(path, name); });
}

const std::wstring& MtpXfer_t::PnpId() const {
    return mImpl.PnpId();
}

std::wstring MtpXfer_t::UniqueId(const std::wstring& deviceKey, const std::wstring& storageId) {
    return deviceKey + L"/" + storageId;
}

const mtp::Object_t& MtpXfer_t::StorageObject() const {
    return mImpl.StorageObject();
}

const std::wstring& MtpXfer_t::VolumePrefix() const {
    return mImpl.VolumePrefix();
}

std::wstring MtpXfer_t::BrelkoDeviceXmlPath() {
    return gcBrelkoDeviceXmlRelativePath;
}

mtp::ObjectRef_t MtpXfer_t::MtpFileId(const std::wstring& path) const {
    return Read([&] { return mImpl.MtpFileId(path); });
}

void MtpXfer_t::ScanFileSystem(const std::wstring& path) const {
    Read([&] { mImpl.ScanFileSystem(path); });
}

void MtpXfer_t::RemoveFileSystem() const {
    // Uses Locked() without an owner check, so the mirror can be emptied even when the storage no
    // longer has its owner.
    Locked([&] { mImpl.RemoveFileSystem(); });
}

}  // namespace dxh
