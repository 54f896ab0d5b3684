/*
 * Puts update files onto devices that appear as a volume, and remembers what waits there for a
 * restart. Both ways to install take the lock, look at the device again, ask `findPlace` for the
 * destination, unpack the payload if the source is a package, and hand the result to
 * `transferQCDFile`. That sends the file and records its part, size, version and time in the
 * registry. Later calls compare this record with the volume to tell whether the update still
 * waits, and whether another one may take its place.
 */
#include "firmwalder/mass_storage_device.h"

#include <algorithm>
#include <cmath>

#include "BIN/fstream.h"
#include "DXH/exception.h"
#include "DXH/files/rgn_file.h"
#include "DXH/finding/drives.h"
#include "DXH/finding/finders.h"
#include "FIL/error.h"
#include "FIL/file.h"
#include "GLO/text.h"
#include "IOM/volumes.h"
#include "NET/url.h"
#include "TUI/message_box.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/temp_file.h"
#include "base/log.h"
#include "firmwalder/exception_logger.h"
#include "plat/volumes.h"

namespace app {

namespace {

// Where an update goes if the description names no file of its own for the part.
constexpr wchar_t cUpdateFolder[] = L"Brelko";
constexpr wchar_t cUpdateFile[] = L"Update.RGN";
constexpr std::size_t cBlockSize = 1 << 20;
// In seconds. A volume that was away tells the times of its files less exactly than before.
constexpr double cSameTime = 2;

// The file on the server, whose name tells what it is: our copy has a name of its own.
std::wstring ServerFileName(const BrelkoUpdate& update) {
    std::wstring host;
    std::wstring folder;
    std::wstring file;
    // `at` throws if the update has no region. The name is taken from the first one only, and
    // decoded, since a URL may hold escaped characters.
    net::CrackUrl(update.update().regionUpdates.at(0).location, host, folder, file);
    return net::UriDecodeParam(file);
}

// Copies exactly `size` bytes from where `in` stands, so the caller must have moved it to the
// right position. The block bounds the memory: with full reads, 2.5 MiB take three rounds of 1, 1
// and 0.5 MiB.
void CopyNext(std::uint64_t size, bin::istream& in, fil::File_t& out) {
    std::vector<char> block(cBlockSize);
    while (size > 0) {
        const std::uint64_t count =
            in.read(block.data(), std::min<std::uint64_t>(size, cBlockSize)).gcount();
        // The input has ended, or failed, before the promised size was reached. Without this the
        // loop would never end, as `size` would no longer shrink.
        if (count == 0) {
            throw glo::Exception_t(__FILE__, __LINE__, L"The update file can't be read");
        }
        out.Write(block.data(), count);
        size -= count;
    }
}

}  // namespace

std::wstring BrelkoVolumeDevice::displayName() const {
    return deviceName() + L" (" + volumePrefix() + L")";
}

bool BrelkoVolumeDevice::unMountAndEject() {
    // A failure isn't thrown, only logged and returned as false.
    const std::error_code error =
        plat::volumes::Eject(glo::string(volumePrefix(), win::gcEncodingUtf8));
    if (error) {
        base::system::Log(base::system::LogLevel::Warning,
                          "The volume can't be ejected: " + error.message());
    }
    return !error;
}

bool BrelkoVolumeDevice::isDeviceAvailable() const {
    return iom::FindAllRemovableVolumes().contains(volumePrefix()) &&
           win::DirectoryExists(volumePrefix());
}

// The device installs the file when it restarts; until then it keeps its old version.
void BrelkoVolumeDevice::installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                                             BrelkoProgressController& progress) {
    Logged("BrelkoVolumeDevice::installSystemSoftware", [&] {
        // Held until the lambda is left, by a throw too, so no other run can write to the device
        // between the look at it and the end of the transfer.
        const auto lock = lockForUpdate();
        // An empty path stands for the downloaded update. With a file of the user's own this stays
        // null, and its version remains unknown.
        const auto* const downloaded = path.empty() ? &downloadedSystemUpdate() : nullptr;
        // Must live as long as the transfer, since `source` may name this file.
        const win::SmartTempFile_t payload(L"tmp", 0);
        std::wstring source = downloaded != nullptr ? downloaded->checkedFile() : path;
        if (dxh::IsUpdateFile(source, downloaded != nullptr ? ServerFileName(*downloaded) : path)) {
            extractPayload(source, payload.Path());
            source = payload.Path();
        }
        // Another device may have come in the place of the one that it is for.
        const std::wstring part = downloaded != nullptr ? downloaded->partNumber() : partNumber();
        // Comes after `part` is set, because it may replace the description and with it what
        // `partNumber()` tells. It comes before `findPlace`, which relies on what was found last.
        // If the download was for 006-B0412-00 and the volume now tells 006-B0999-00, no place is
        // found for it.
        lookAgain();
        const std::wstring destination = findPlace(part);
        // Also the case when the update of another part waits there. `findPlace` has noted which
        // of the two it is.
        if (destination.empty()) {
            throw glo::Exception_t(__FILE__, __LINE__, L"The device has no place for the update");
        }
        // Without a version, as for a file of the user's own, `findWaitingUpdate` will not report
        // this update as waiting.
        upd::WaitingUpdate_t update{.partNumber = part};
        if (downloaded != nullptr) {
            update.version = downloaded->versionNumber();
        }
        transferQCDFile(source, destination, update, progress);
        upd::SetUnfinishedUpdate(unitId(), false);  // one over USB may have broken off
    });
}

void BrelkoVolumeDevice::installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) {
    // Set first, so that the early returns below that set nothing else leave this result.
    update.setSuccessfullyUpdated(InstallResult_t::FileAccessError);
    if (update.filePath().empty()) {
        return;
    }
    if (!isDeviceAvailable()) {
        update.setSuccessfullyUpdated(InstallResult_t::TransferError);
        return;
    }
    const auto lock = lockForUpdate();
    lookAgain();
    const std::wstring destination = findPlace(update.partNumber());
    if (destination.empty()) {
        update.setSuccessfullyUpdated(InstallResult_t::TransferError);
        return;
    }
    std::wstring source;
    const win::SmartTempFile_t payload(L"tmp", 0);
    try {
        source = update.checkedFile();
        if (dxh::IsUpdateFile(source, update.filePath())) {
            extractPayload(source, payload.Path());
            source = payload.Path();
        }
    } catch (const base::except::Exception_t&) {
        return;
    }
    // From here on a failure is thrown to the caller, who finds this result in the update.
    update.setSuccessfullyUpdated(InstallResult_t::Failed);  // unless it gets there
    transferQCDFile(source, destination,
                    {.partNumber = update.partNumber(), .version = update.versionNumber()},
                    progress);
    update.setSuccessfullyUpdated(InstallResult_t::Success);
}

// The volume may be mounted elsewhere the next time.
std::wstring BrelkoVolumeDevice::onVolume(const std::wstring& destination) const {
    // The destination must begin with the prefix. With the volume at /media/MODELX/,
    // "/media/MODELX/Brelko/Update.RGN" becomes "Brelko/Update.RGN".
    return destination.substr(volumePrefix().size());
}

std::wstring BrelkoVolumeDevice::findPlace(const std::wstring& partNumber) {
    const std::wstring place = locationForUpdate(partNumber);
    if (place.empty()) {
        setRecentTransferError(kBREErrorTransferErrorNoPlace);
        return {};
    }
    const auto update = upd::WaitingUpdate(unitId(), onVolume(place));
    // An update may replace an earlier one of the same part. That of another part blocks the place
    // only while it really waits: a record alone isn't enough, as the device may have installed
    // the file since.
    if (update && update->partNumber != partNumber && isWaiting(place, *update)) {
        mWaitingFile = place;
        setRecentTransferError(kBREErrorTransferErrorUpdateWaits);
        return {};
    }
    return place;
}

// A device may leave the file where it is after installing it. It tells another version then.
bool BrelkoVolumeDevice::isWaiting(const std::wstring& destination,
                                   const upd::WaitingUpdate_t& update) const {
    // The order matters: the size is asked only of a file that exists. If version 420 was recorded
    // as the replaced one and the description now tells 440, the update has been installed, even
    // if its file is still there.
    return deviceFiles().FileExists(destination) &&
           deviceFiles().FileSize(destination) == update.size &&
           installedVersion(update.partNumber) == update.replacedVersion;
}

// The same version again would change nothing that the device tells, so nobody could know whether
// it is still waiting.
bool BrelkoVolumeDevice::findWaitingUpdate() const {
    try {
        const std::wstring place = locationForUpdate(partNumber());
        const auto update =
            place.empty() ? std::nullopt : upd::WaitingUpdate(unitId(), onVolume(place));
        // The waiting version must be at least the offered one: 4.50 still counts when 4.40 is
        // offered, but not when 4.60 is. The time catches a file of equal size that somebody else
        // has put there. The offered version is read through `systemUpdate()`, which must be known
        // by now.
        return update && update->partNumber == partNumber() && update->version &&
               *update->version >= systemUpdate()->versionNumber() &&
               *update->version != update->replacedVersion && isWaiting(place, *update) &&
               std::abs(deviceFiles().FileStamp(place).modified - update->modified) < cSameTime;
    } catch (const glo::CommunicationsError_t&) {  // whoever uses the device next will tell
        return false;
    }
}

void BrelkoVolumeDevice::transferQCDFile(const std::wstring& source,
                                         const std::wstring& destination,
                                         const upd::WaitingUpdate_t& update,
                                         BrelkoProgressController& progress) {
    try {
        sendFile(source, destination, progress);
    } catch (const dxh::CommunicationsError_t& error) {
        // Notes a reason that the user can act on, where the code tells one. The error itself goes
        // on to the caller in any case.
        if (error.Code() == dxh::CommunicationsError_t::gcDeviceFull) {
            setRecentTransferError(kBREErrorTransferErrorDeviceFull);
        } else if (error.Code() == dxh::CommunicationsError_t::gcWriteProtected) {
            setRecentTransferError(kBREErrorTransferErrorWriteProtected);
        }
        throw;
    }
    // From now on `isEjected` takes a missing volume for an ejected one.
    mHasTakenUpdate = true;
    // Size and time are read back from the volume rather than from the source, because later
    // checks compare them with what the volume tells. The installed version is still the old one
    // here, as the device has not restarted.
    const dxh::FileStamp_t file = deviceFiles().FileStamp(destination);
    upd::SetWaitingUpdate(unitId(), onVolume(destination),
                          {.partNumber = update.partNumber,
                           .size = file.size,
                           .replacedVersion = installedVersion(update.partNumber),
                           .version = update.version,
                           .modified = file.modified});
}

// The old file stays until the new one is whole. Where there is no room for both it must go first,
// unless the new one would not fit even then.
void BrelkoVolumeDevice::sendFile(const std::wstring& source, const std::wstring& destination,
                                  BrelkoProgressController& progress) {
    // The volume may have gone since the last look. Its mount point could remain as a plain
    // folder, and the file would land on this computer.
    if (!isDeviceAvailable()) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, L"The device is gone");
    }
    fil::File_t file(source);
    // Tested before anything on the device is touched, so the old file survives an empty source.
    if (file.Size() == 0) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The update file is empty");
    }
    const dxh::DeviceXferIntf_t& files = deviceFiles();
    // Comes before the space is measured, so that the remains of a broken transfer don't take up
    // the room.
    files.RemoveUnfinished(destination);
    // The space for a destination counts the old file there as free. With 15 MB free and an old
    // file of 20 MB, a new one of 30 MB passes here, but makes the old one go first below. One of
    // 40 MB is refused, and the old file stays. A file that would fill the space exactly is
    // refused as well.
    if (file.Size() >= files.FreeSpace(destination)) {
        setRecentTransferError(kBREErrorTransferErrorDeviceFull);
        throw glo::Exception_t(__FILE__, __LINE__, L"The device is full");
    }
    if (file.Size() >= files.FreeSpace({})) {
        files.RemoveFile(destination);
    }
    const auto transfer = progress.watchNewIoaRgnProgress();
    transfer->Phase(thr::TransferPhase_t::Data, static_cast<std::uint32_t>(file.Size()));
    // Stays clear, so a transfer that has begun can't be cancelled from here.
    thr::CancelRequestedFunctor_t nobodyCancels;
    files.SendFile(file, destination, *transfer, nobodyCancels);
    transfer->Phase(thr::TransferPhase_t::End, 0);
}

void BrelkoVolumeDevice::extractPayload(const std::wstring& rgnFile,
                                        const std::wstring& destination) {
    bin::ifstream in(rgnFile);
    glo::Optional_t<dxh::RgnRegion_t> payload;
    try {
        payload = dxh::VolumePayload(dxh::ReadWholeRgn(in));
    } catch (const dxh::NoRegionFile_t&) {
        setRecentTransferError(kBREErrorTransferErrorCorruptFile);
        throw;
    }
    // Not the same as a corrupt file: the package could be read, but has no payload for a volume.
    if (!payload.IsKnown()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The update file holds nothing for the device");
    }
    // Reading the package has moved the stream, and `CopyNext` starts wherever it stands.
    in.seekg(payload.GetValue().position);
    try {
        fil::File_t out(destination, fil::File_t::OpenForWrite);
        CopyNext(payload.GetValue().size, in, out);
        out.Close();
    } catch (const base::file::Exception_t&) {
        // It is this computer that lacks the room, in the folder for temporary files, and not the
        // device.
        setRecentTransferError(kBREErrorTransferErrorNoRoomHere);
        throw;
    }
}

BrelkoMassStorageDevice::BrelkoMassStorageDevice(
    const glo::SmartPtr_t<dxh::BrelkoMassStorage_t>& device)
    : mDevice(device) {
    describe();
}

// Copies the identity of `mDevice` into the base class. It must run again whenever `mDevice` is
// replaced, or the two would tell different devices.
void BrelkoMassStorageDevice::describe() {
    setUnitId(mDevice->ReceiveUnitId());
    identify(mDevice->DisplayName(), mDevice->ModelDescription(), mDevice->PartNumber(),
             mDevice->ModelVersion(), true);
}

bool BrelkoMassStorageDevice::loadAdditionalSoftwareUpdates(upd::ServerSession_t& session) {
    return Logged("BrelkoMassStorageDevice::loadAdditionalSoftwareUpdates", [&] {
        // An empty list leads to a new search on the server, also when it became empty because
        // everything in it was installed.
        if (mAdditionalUpdates.empty()) {
            return findAdditionalUpdates(session, {});
        }
        std::erase_if(mAdditionalUpdates,
                      [](const auto& update) { return update->isSuccessfullyUpdated(); });
        return !mAdditionalUpdates.empty();
    });
}

void BrelkoMassStorageDevice::lookAgain() {
    dxh::Finders_t finders;
    finders.push_back(dxh::BrelkoMassStorageFinder_t());
    dxh::DeviceFinder_t found;
    tui::ConsoleMessageBox_t box;
    found.AppendAvailableDevices(finders, box, true, false);
    // A copy of the device's files, on a stick perhaps, has the same id.
    std::ranges::stable_partition(found.Devices(), [&](const auto& device) {
        return device->template GetIntf<dxh::BrelkoMassStorage_t>().VolumePrefix() ==
               volumePrefix();
    });
    // The order made above decides which of several volumes with this id is taken: the one at the
    // old mount point, if it is still there. The cast gives null when no device has the id, or
    // when it is of another kind.
    auto* device = dynamic_cast<dxh::BrelkoMassStorage_t*>(found.Device(mDevice->ReceiveUnitId()));
    if (device == nullptr) {
        throw glo::Timeout_t(__FILE__, __LINE__);
    }
    mDevice = device;
    describe();
}

std::wstring BrelkoMassStorageDevice::locationForUpdate(const std::wstring& partNumber) const {
    return mDevice->LocationForUpdate(partNumber, cUpdateFolder, cUpdateFile);
}

std::uint16_t BrelkoMassStorageDevice::installedVersion(const std::wstring& partNumber) const {
    if (partNumber == mDevice->PartNumber()) {
        return mDevice->ModelVersion();
    }
    // A list of our own, since the search result and its end must belong to the same one.
    const auto regions = productInventory().regions;
    const auto region = std::ranges::find(regions, partNumber, &ioa::RegionInfo_t::partNumber);
    return region == regions.end() ? 0 : region->version;
}

BrelkoInvalidMassStorageDevice::BrelkoInvalidMassStorageDevice(
    const glo::SmartPtr_t<dxh::InvalidMassStorage_t>& device)
    : mDevice(device) {
    // `displayName()` already needs `mDevice`, which the initializer list has set. The version is
    // 0, as the damaged description is not relied on for one.
    identify(device->DisplayName(), displayName(), device->PartNumber(), 0, true);
}

void BrelkoInvalidMassStorageDevice::lookAgain() {
    // There is no search by unit id here: the description at the same mount point is read again,
    // and its part number must be the one from the start. A volume that is now mounted elsewhere
    // is not followed.
    if (dxh::PartNumberFromInvalidXml(dxh::BrelkoDeviceFilePath(volumePrefix())) != partNumber()) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, L"Another device is in its place");
    }
}

}  // namespace app
