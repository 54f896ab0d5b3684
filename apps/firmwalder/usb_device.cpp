#include "firmwalder/usb_device.h"

#include <algorithm>

#include "DXH/files/rgn_file.h"
#include "GLO/text.h"
#include "IOA/file_sender.h"
#include "IOU/exception.h"
#include "IOU/usb_link.h"
#include "UPD/registry.h"
#include "base/files/path.h"
#include "firmwalder/exception_logger.h"
#include "plat/process.h"

namespace app {

namespace {

constexpr std::uint16_t cWholeFileRegion = 4;
constexpr win::Duration_t cRegionTimeout = 6000;

bool IsMapImage(const std::wstring& path) {
    return glo::WNoCaseEqualTo_t()(base::file::PathComponents_t(path).extension, L".img");
}

}  // namespace

BrelkoUsbDevice::BrelkoUsbDevice(const glo::SmartPtr_t<dxh::UsbGps_t>& device) : mDevice(device) {
    setUnitId(device->UnitId());
    Identify(device->DisplayName(), device->ModelDescription(), device->PartNumber(),
             device->ModelVersion(), device->Supports(dxh::Capability_t::ProductInventory));
}

glo::AutoPtr<iol::Link_t> BrelkoUsbDevice::OpenLink() const {
    glo::AutoPtr<iol::Link_t> link = mDevice->GetLink(mNobodyCancels);
    if (dynamic_cast<const iou::UsbLink_t&>(*link).UnitId() != unitId()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"Another device is in its place");
    }
    link->mTimeout = cRegionTimeout;
    return link;
}

glo::AutoPtr<iol::Link_t> BrelkoUsbDevice::OpenLinkAfterRestart() const {
    if (!waitForAvailability()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The device did not come back");
    }
    return OpenLink();
}

bool BrelkoUsbDevice::isDeviceAvailable() const {
    try {
        OpenLink();
        return true;
    } catch (const base::except::Exception_t&) {
        return false;
    }
}

void BrelkoUsbDevice::installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                                          BrelkoProgressController& progress) {
    Logged("BrelkoUsbDevice::installSystemSoftware", [&] {
        if (!path.empty()) {
            if (mUploadRegion.IsKnown()) {
                Transfer(path, *progress.watchNewIoaRgnProgress());
            } else {
                TransferSystemSoftware(path, progress);
            }
            setCurrentVersion(0);  // nobody knows what the file held
            return;
        }
        OpenLink();
        const BrelkoSystemUpdate& update = DownloadedSystemUpdate();
        TransferSystemSoftware(update.filePath(), progress);
        setCurrentVersion(update.versionNumber());
    });
}

void BrelkoUsbDevice::TransferSystemSoftware(const std::wstring& path,
                                             BrelkoProgressController& progress) {
    upd::SetUnfinishedUpdate(unitId(), true);
    Transfer(path, *progress.watchNewIoaRgnProgress());
    upd::SetUnfinishedUpdate(unitId(), false);
}

void BrelkoUsbDevice::installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) {
    if (update.filePath().empty()) {
        update.setSuccessfullyUpdated(InstallResult_t::FileAccessError);
        return;
    }
    Transfer(update.filePath(), *progress.watchNewIoaRgnProgress());
    update.setSuccessfullyUpdated(InstallResult_t::Success);
}

void BrelkoUsbDevice::Transfer(const std::wstring& path, Progress_t& progress) {
    const plat::Uninterrupted wholeTransfer;
    if (dxh::IsUpdateFile(path)) {
        transferRgnPkgFile(path, progress);
    } else {
        transferBinFile(path, progress);
    }
}

// The whole file is looked at before the device gets the first packet: one that misses a piece
// would leave it without half of its software.
void BrelkoUsbDevice::transferRgnPkgFile(const std::wstring& path, Progress_t& progress) {
    bin::ifstream file(path);
    std::vector<dxh::RgnRegion_t> regions;
    try {
        regions = dxh::ReadWholeRgn(file);
    } catch (const dxh::NoRegionFile_t&) {
        setRecentTransferError(kBREErrorTransferErrorCorruptFile);
        throw;
    }
    const auto isSent = [](const dxh::RgnRegion_t& region) { return region.id != 0; };
    if (std::ranges::none_of(regions, isSent)) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The update file holds nothing for the device");
    }
    for (const dxh::RgnRegion_t& region : regions) {
        if (isSent(region)) {
            file.seekg(region.position);
            transferRegion(file, region.id, region.size, progress);
            if (!waitForAvailability()) {
                throw glo::Exception_t(__FILE__, __LINE__, L"The device did not come back");
            }
        }
        if (region.delay != 0) {
            progress.Phase(thr::TransferPhase_t::Delay, 0);
            thr::Delay(region.delay, mNobodyCancels);
        }
    }
    progress.Phase(thr::TransferPhase_t::End, 0);
}

void BrelkoUsbDevice::transferBinFile(const std::wstring& path, Progress_t& progress) {
    bin::ifstream file(path);
    if (!file.good() || file.size() > std::numeric_limits<std::uint32_t>::max()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"The file can't be read: " + path);
    }
    const bool isUpload = IsMapImage(path) && mUploadRegion.IsKnown();
    const auto region =
        isUpload ? static_cast<std::uint16_t>(mUploadRegion.GetValue()) : cWholeFileRegion;
    transferRegion(file, region, static_cast<std::uint32_t>(file.size()), progress);
}

// A device may restart once it has agreed to a region. It remembers that it did, so the
// announcement is not made again.
void BrelkoUsbDevice::transferRegion(bin::istream& data, std::uint16_t region, std::uint32_t size,
                                     Progress_t& progress) {
    glo::AutoPtr<iol::Link_t> link;
    try {
        link = OpenLink();
    } catch (const glo::CommunicationsError_t&) {
        link = OpenLinkAfterRestart();
    }
    ioa::FileSender_t(*link).InitializeSend(region);
    try {
        ioa::FileSender_t(*link).WaitForResponse(region, progress);
    } catch (const iou::Exception_t&) {
        link.Reset();
        link = OpenLinkAfterRestart();
    }
    ioa::FileSender_t(*link).CompleteSend(region, size, data, progress, {},
                                          thr::TransferPhase_t::Data);
}

}  // namespace app
