/*
 * Installs software on a unit over USB. The two install methods choose the file and the region and
 * take the update lock; transfer then sends a package region by region, or a plain image in one
 * piece. Both ways end in transferRegion, which opens a link, announces the region and sends the
 * data. As the unit may restart in between, links are opened afresh and the unit id is compared
 * each time.
 */
#include "firmwalder/usb_device.h"

#include <algorithm>

#include "DXH/files/rgn_file.h"
#include "GLO/text.h"
#include "IOA/file_sender.h"
#include "IOU/exception.h"
#include "IOU/usb_link.h"
#include "UPD/registry.h"
#include "base/files/path.h"
#include "base/log.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/installation.h"

namespace app {

namespace {

constexpr std::uint16_t cFirmwareRegion = 4;
constexpr win::Duration_t cRegionTimeout = 6000;
// In milliseconds. Nothing can end a pause, so a damaged number would keep the program for days.
constexpr std::uint32_t cLongestDelay = 60 * 60 * 1000;

// Whole images go to the one, and the system software of packages to the other.
constexpr bool IsForFirmware(std::uint8_t region) {
    return region == cFirmwareRegion || region == upd::gcSystemRegion;
}

// Also one that is called like an image: in one piece it would ruin whatever region it goes to.
bool IsPackage(const std::wstring& path, const std::wstring& name) {
    return dxh::IsUpdateFile(path, name) || dxh::IsUpdateFile(path, {});
}

}  // namespace

BrelkoUsbDevice::BrelkoUsbDevice(const glo::SmartPtr_t<dxh::UsbGps_t>& device) : mDevice(device) {
    setUnitId(device->UnitId());
    identify(device->DisplayName(), device->ModelDescription(), device->PartNumber(),
             device->ModelVersion(), device->Supports(dxh::Capability_t::ProductInventory));
}

glo::AutoPtr<iol::Link_t> BrelkoUsbDevice::openLink() const {
    glo::AutoPtr<iol::Link_t> link = mDevice->GetLink(mIsGivenUp);
    // After a restart another unit may answer in this one's place, and it must not get this one's
    // software.
    if (dynamic_cast<const iou::UsbLink_t&>(*link).UnitId() != unitId()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"Another device is in its place");
    }
    // The timeout belongs to the link, so each new one needs it again.
    link->mTimeout = cRegionTimeout;
    return link;
}

glo::AutoPtr<iol::Link_t> BrelkoUsbDevice::openLinkAfterRestart() const {
    if (!waitForAvailability()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The device did not come back");
    }
    return openLink();
}

bool BrelkoUsbDevice::isDeviceAvailable() const {
    try {
        // The link is opened only as a test and dropped at once.
        openLink();
        return true;
    } catch (const base::except::Exception_t&) {
        return false;
    }
}

void BrelkoUsbDevice::installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                                          BrelkoProgressController& progress) {
    Logged("BrelkoUsbDevice::installSystemSoftware", [&] {
        const auto watched = progress.watchNewIoaRgnProgress();
        const auto lock = lockForUpdate();  // the unit is open to others between two regions
        // An empty path stands for the downloaded system update, any other for a file that was
        // chosen.
        if (path.empty()) {
            // Throws if the unit is absent or another one is in its place, before the file is
            // read.
            openLink();
            const BrelkoSystemUpdate& update = downloadedSystemUpdate();
            // The held file is the one to read, but the name under which it was downloaded helps
            // to tell a package from an image.
            transferSystemSoftware(update.checkedFile(), update.filePath(), *watched);
            setCurrentVersion(update.versionNumber());
            return;
        }
        if (isUpload(path)) {
            const auto region = static_cast<std::uint16_t>(mUploadRegion.GetValue());
            // An upload to a chosen region does not touch the record of unfinished updates.
            transferBinFile(path, region, *watched, [](bool) {});
        } else {
            requireFirmware(path);
            transferSystemSoftware(path, path, *watched);
        }
        setCurrentVersion(0);  // nobody knows what the file held
    });
}

bool BrelkoUsbDevice::isUpload(const std::wstring& path) const {
    // A package names its own regions, so a chosen region does not apply to it.
    return mUploadRegion.IsKnown() && !IsPackage(path, path);
}

void BrelkoUsbDevice::requireFirmware(const std::wstring& path) {
    const std::wstring extension = base::file::PathComponents_t(path).extension;
    const auto isCalled = [&](const wchar_t* wanted) {
        return glo::WNoCaseEqualTo_t()(extension, wanted);
    };
    // No extension, .bin and .img pass in any case of letters; a file called anything else must be
    // a package. This comes before anything is sent.
    if (!isCalled(L"") && !isCalled(L".bin") && !isCalled(L".img") && !IsPackage(path, path)) {
        setRecentTransferError(kBREErrorTransferErrorNoFirmware);
        throw glo::Exception_t(__FILE__, __LINE__, L"The file is no firmware: " + path);
    }
}

void BrelkoUsbDevice::transferSystemSoftware(const std::wstring& path, const std::wstring& name,
                                             Progress_t& progress) {
    // The record is set before the first announcement and cleared after the last region, so a
    // transfer that breaks off in between leaves it set.
    transfer(path, name, cFirmwareRegion, progress,
             [this](bool isUnfinished) { upd::SetUnfinishedUpdate(unitId(), isUnfinished); });
}

void BrelkoUsbDevice::installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) {
    const std::wstring& name = update.filePath();
    // Nothing was downloaded, and checkedFile requires a file.
    if (name.empty()) {
        update.setSuccessfullyUpdated(InstallResult_t::FileAccessError);
        return;
    }
    const std::wstring path = update.checkedFile();
    // An image goes to the unit's own region, so the server must name the same one, and it must
    // not hold firmware. Server 14 and unit 14 pass; 14 and 12 do not, nor do 4 and 4. Packages
    // are exempt, as they name their own regions.
    if (!IsPackage(path, name) && (!update.isForOwnRegion() || IsForFirmware(update.ownRegion()))) {
        base::system::Log(base::system::LogLevel::Warning,
                          "Server and unit name no region that an update may replace");
        update.setSuccessfullyUpdated(InstallResult_t::Failed);
        return;
    }
    const auto lock = lockForUpdate();
    transfer(path, name, update.ownRegion(), *progress.watchNewIoaRgnProgress(), [](bool) {});
    // Reached only if nothing threw; otherwise the result stays as it was before.
    update.setSuccessfullyUpdated(InstallResult_t::Success);
}

void BrelkoUsbDevice::transfer(const std::wstring& path, const std::wstring& name,
                               std::uint16_t region, Progress_t& progress,
                               const Unfinished_t& unfinished) {
    if (IsPackage(path, name)) {
        transferRgnPkgFile(path, progress, unfinished);
    } else {
        transferBinFile(path, region, progress, unfinished);
    }
}

// The whole file is looked at before the device gets the first packet: one that misses a piece
// would leave it without half of its software.
void BrelkoUsbDevice::transferRgnPkgFile(const std::wstring& path, Progress_t& progress,
                                         const Unfinished_t& unfinished) {
    bin::ifstream file(path);
    std::vector<dxh::RgnRegion_t> regions;
    try {
        regions = dxh::ReadWholeRgn(file);
    } catch (const dxh::NoRegionFile_t&) {
        setRecentTransferError(kBREErrorTransferErrorCorruptFile);
        throw;
    }
    // One pause above an hour refuses the whole file: 3,600,000 passes, 3,600,001 does not.
    if (std::ranges::any_of(regions, [](const auto& r) { return r.delay > cLongestDelay; })) {
        setRecentTransferError(kBREErrorTransferErrorCorruptFile);
        throw dxh::BadRegionFile_t(__FILE__, __LINE__);
    }
    // An entry with id 0 is not sent, but its pause is still kept.
    const auto isSent = [](const dxh::RgnRegion_t& region) { return region.id != 0; };
    // Searched from the end: for the ids 14, 5, 0 the last one sent is 5, not the final entry.
    const auto last = std::find_if(regions.rbegin(), regions.rend(), isSent);
    if (last == regions.rend()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The update file holds nothing for the device");
    }
    for (const dxh::RgnRegion_t& region : regions) {
        if (isSent(region)) {
            file.seekg(region.position);
            // Compared by address, since an id could occur twice. This needs the loop to go by
            // reference and the list to stay unchanged.
            const bool isLast = &region == &*last;
            transferRegion(file, region.id, region.size, isLast, progress, unfinished);
            if (!isLast && !waitForAvailability()) {  // after the last one, the caller waits
                throw glo::Exception_t(__FILE__, __LINE__, L"The device did not come back");
            }
        }
        if (region.delay != 0) {
            progress.Phase(thr::TransferPhase_t::Delay, 0);
            thr::Delay(region.delay, thr::CancelRequestedFunctor_t());
        }
    }
    progress.Phase(thr::TransferPhase_t::End, 0);
}

void BrelkoUsbDevice::transferBinFile(const std::wstring& path, std::uint16_t region,
                                      Progress_t& progress, const Unfinished_t& unfinished) {
    bin::ifstream file(path);
    // The size is passed on in 32 bits; 4,294,967,296 bytes would turn into 0.
    if (!file.good() || file.size() > std::numeric_limits<std::uint32_t>::max()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The file can't be read: " + path);
    }
    if (file.size() == 0 && !isUpload(path)) {  // the device would be left without its software
        throw glo::Exception_t(__FILE__, __LINE__, L"The update file is empty");
    }
    transferRegion(file, region, static_cast<std::uint32_t>(file.size()), true, progress,
                   unfinished);
}

// A device may restart once it has agreed to a region. It remembers that it did, so the
// announcement is not made again.
void BrelkoUsbDevice::transferRegion(bin::istream& data, std::uint16_t region, std::uint32_t size,
                                     bool isLast, Progress_t& progress,
                                     const Unfinished_t& unfinished) {
    glo::AutoPtr<iol::Link_t> link;
    try {
        // A failed connection may mean that the unit is restarting, so it gets one more try after
        // a wait. The error about another unit is not caught here.
        link = openLink();
    } catch (const glo::CommunicationsError_t&) {
        link = openLinkAfterRestart();
    }
    // Set only once a link is open, so a unit that was never reached is not marked. From here on
    // an exception leaves the mark in place.
    unfinished(true);
    mHasAllThatWasSent = false;
    if (!announce(*link, region, progress)) {
        // Lets go of the old link before the new one is opened; the assignment alone would do it
        // afterwards.
        link.Reset();
        link = openLinkAfterRestart();
    }
    ioa::FileSender_t(*link).CompleteSend(region, size, data, progress, {},
                                          thr::TransferPhase_t::Data);
    // With three regions, unfinished(true) is called three times and unfinished(false) once, after
    // the third.
    if (isLast) {
        unfinished(false);
        mHasAllThatWasSent = true;
    }
}

// False when the device has heard the announcement, and has left the bus in place of an answer.
bool BrelkoUsbDevice::announce(iol::Link_t& link, std::uint16_t region, Progress_t& progress) {
    const UnansweredAnnouncement_t announcement(mIsGivenUp);
    ioa::FileSender_t sender(link);
    // Stands outside the try block: if the announcement itself fails, the unit may not have heard
    // it, and that must not pass for a restart.
    sender.InitializeSend(region);
    try {
        sender.WaitForResponse(region, progress);
        return true;
    } catch (const iou::Exception_t&) {
        return false;
    }
}

}  // namespace app
