#include "firmwalder/device.h"

#include <algorithm>

#include "DXH/finding/finders.h"
#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/usb_gps.h"
#include "UPD/exception.h"
#include "UPD/registry.h"
#include "UPD/server_session.h"
#include "UPD/unit_query.h"
#include "WIN/files/folders.h"
#include "XML/values.h"
#include "base/except.h"
#include "base/files/path.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/installation.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/usage_notes.h"
#include "firmwalder/usb_device.h"

namespace app {

namespace {

constexpr unsigned int cRestartAttempts = 5;
constexpr unsigned int cRestartPause = 6000;  // milliseconds
// Others hold the lock for a moment when they look whether somebody updates the device.
constexpr std::chrono::seconds cPatienceWithOthers(1);

upd::UnitRegion_t RegionOf(std::uint8_t id, std::uint16_t version) {
    return {id, Major(version), Minor(version)};
}

bool CanBeAskedAbout(const std::wstring& partNumber) {
    try {
        const updunit3::PartNumber_t checked(partNumber);
        return true;
    } catch (const base::except::OutOfRange_t&) {
        return false;
    }
}

}  // namespace

std::string UpdateLockOf(std::uint32_t unitId, const std::wstring& place) {
    return base::file::SystemPath(
        win::ApplicationCachePath(L"Locks") +
        (unitId != 0 ? std::to_wstring(unitId) : base::file::SafeComponent(place)));
}

glo::SmartPtr_t<dxh::Finders_t> BrelkoDevice::createDeviceFinders() {
    const glo::SmartPtr_t<dxh::Finders_t> finders = new dxh::Finders_t;
    finders->push_back(dxh::UsbFinder_t());
    finders->push_back(dxh::BrelkoMassStorageFinder_t());
    finders->push_back(dxh::InvalidMassStorageFinder_t());
    return finders;
}

dxh::Devices_t BrelkoDevice::findDevices(tui::MessageBoxIntf_t& box) {
    dxh::Devices_t found;
    try {
        Logged("BrelkoDevice::findDevices", [&] {
            dxh::AppendAvailableDevices(found, *createDeviceFinders(), box, true, false);
        });
    } catch (const glo::Exception_t&) {  // those found by then can be used
    }
    return found;
}

std::shared_ptr<BrelkoDevice> BrelkoDevice::initWithDevice(
    const glo::SmartPtr_t<dxh::Device_t>& device) {
    if (auto* unit = dynamic_cast<dxh::UsbGps_t*>(device.Get())) {
        return std::make_shared<BrelkoUsbDevice>(unit);
    }
    if (auto* volume = dynamic_cast<dxh::BrelkoMassStorage_t*>(device.Get())) {
        return std::make_shared<BrelkoMassStorageDevice>(volume);
    }
    if (auto* volume = dynamic_cast<dxh::InvalidMassStorage_t*>(device.Get())) {
        return std::make_shared<BrelkoInvalidMassStorageDevice>(volume);
    }
    return nullptr;
}

void BrelkoDevice::identify(const std::wstring& alias, const std::wstring& productName,
                            const std::wstring& partNumber, std::uint16_t version,
                            bool hasInventory) {
    upd::UnitProduct_t product(alias, productName, partNumber, L"USB");
    product.AddRegion(RegionOf(upd::gcSystemRegion, version));
    mProductList = {product};
    mSystemPartNumber = partNumber;
    mCurrentVersion = version;
    mSupportsMultipleRegions = hasInventory;
}

const BrelkoSystemUpdate& BrelkoDevice::downloadedSystemUpdate() const {
    if (mSystemUpdate == nullptr || mSystemUpdate->filePath().empty()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"No system software was downloaded");
    }
    return *mSystemUpdate;
}

bool BrelkoDevice::unMountAndEject() {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

bool BrelkoDevice::waitForAvailability() const {
    for (unsigned int attempt = 0; attempt < cRestartAttempts; ++attempt) {
        if (isDeviceAvailable()) {
            return true;
        }
        thr::Delay(cRestartPause, thr::CancelRequestedFunctor_t());
    }
    return false;
}

void BrelkoDevice::loadSystemSoftwareUpdates(upd::ServerSession_t& session) {
    Logged("BrelkoDevice::loadSystemSoftwareUpdates", [&] {
        lookAgain();
        if (!CanBeAskedAbout(mSystemPartNumber)) {
            throw UnknownProduct_t(__FILE__, __LINE__);
        }
        const auto offers = ask(session, mProductList);
        mSystemUpdate.reset();
        const auto offer = std::ranges::find_if(offers, [&](const upd::UnitFirmwareUpdate_t& o) {
            return !o.regionUpdates.empty() &&
                   o.regionUpdates.front().region.Id() == upd::gcSystemRegion &&
                   o.partNumber == mSystemPartNumber;
        });
        if (offer == offers.end()) {
            throw upd::UpdateAvailabilityUnknownException_t(__FILE__, __LINE__);
        }
        mSystemUpdate = std::make_shared<BrelkoSystemUpdate>(*offer);
        lookForOtherRuns();
        mIsUpdateWaiting =
            !mIsBeingUpdated && !upd::HasUnfinishedUpdate(mUnitId) && findWaitingUpdate();
    });
}

void BrelkoDevice::lookForOtherRuns() {
    lockUnlessOthersDo();
}

// In this order: a run that has ended by the first step has taken back its mark by the second.
std::unique_ptr<const plat::ProcessLock> BrelkoDevice::lockUnlessOthersDo() {
    auto lock = std::make_unique<const plat::ProcessLock>(UpdateLockOf(unitId(), place()),
                                                          cPatienceWithOthers);
    mIsBeingUpdated = lock->IsHeldByAnother();
    upd::ReloadDevice(mUnitId);
    return lock;
}

UpdateState_t BrelkoDevice::updateState() const {
    if (mSystemUpdate == nullptr) {
        return UpdateState_t::Unknown;
    }
    const auto offered = mSystemUpdate->update().regionUpdates.front().region.Version();
    const std::pair installed(Major(mCurrentVersion), Minor(mCurrentVersion));
    return offered > installed    ? UpdateState_t::Newer
           : offered == installed ? UpdateState_t::Same
                                  : UpdateState_t::Older;
}

bool BrelkoDevice::hasUnfinishedUpdate() const {
    return !mIsBeingUpdated && upd::HasUnfinishedUpdate(mUnitId);
}

bool BrelkoDevice::needsSystemUpdate() const {
    return updateState() == UpdateState_t::Newer || upd::HasUnfinishedUpdate(mUnitId);
}

std::vector<upd::UnitFirmwareUpdate_t> BrelkoDevice::ask(
    upd::ServerSession_t& session, const std::vector<upd::UnitProduct_t>& products) {
    auto offers = upd::GetFirmwareUpdates(session, products);
    mHasMultipleUpdates =
        std::ranges::any_of(offers, [](const auto& offer) { return !offer.regionUpdates.empty(); });
    return offers;
}

bool BrelkoDevice::loadAdditionalSoftwareUpdates(upd::ServerSession_t& session) {
    return Logged("BrelkoDevice::loadAdditionalSoftwareUpdates", [&] {
        if (!mSupportsMultipleRegions) {
            return !mAdditionalUpdates.empty();
        }
        return findAdditionalUpdates(session, mProductList);
    });
}

// What the server is asked about: all that the device carries but its system software.
std::vector<upd::UnitProduct_t> BrelkoDevice::productsOf(
    const ioa::ProductInventory_t& inventory) const {
    std::vector<upd::UnitProduct_t> products;
    for (const ioa::RegionInfo_t& region : inventory.regions) {
        // One part number that the server can't be asked about would spoil the whole question.
        if (region.partNumber != mSystemPartNumber && CanBeAskedAbout(region.partNumber)) {
            products.emplace_back(region.description, region.description, region.partNumber,
                                  mProductList.front().TransferType());
            products.back().AddRegion(RegionOf(region.region, region.version));
        }
    }
    return products;
}

bool BrelkoDevice::findAdditionalUpdates(upd::ServerSession_t& session,
                                         const std::vector<upd::UnitProduct_t>& otherProducts) {
    mAdditionalUpdates.clear();
    ioa::ProductInventory_t inventory = productInventory();
    inventory.TrimInventoryList();
    std::vector<upd::UnitProduct_t> products = productsOf(inventory);
    products.insert(products.end(), otherProducts.begin(), otherProducts.end());
    if (products.empty()) {
        return false;
    }
    for (const upd::UnitFirmwareUpdate_t& offer : ask(session, products)) {
        const auto region =
            std::ranges::find(inventory.regions, offer.partNumber, &ioa::RegionInfo_t::partNumber);
        if (region != inventory.regions.end() && isCandidate(*region, offer)) {
            mAdditionalUpdates.push_back(std::make_shared<BrelkoUpdate>(offer, region->region));
        }
    }
    return !mAdditionalUpdates.empty();
}

bool BrelkoDevice::isCandidate(const ioa::RegionInfo_t& region,
                               const upd::UnitFirmwareUpdate_t& update) const {
    if (update.partNumber == mSystemPartNumber || update.regionUpdates.empty()) {
        return false;
    }
    const std::pair installed(Major(region.version), Minor(region.version));
    return region.partNumber != region.secondPartNumber ||
           update.regionUpdates.front().region.Version() > installed;
}

void BrelkoDevice::downloadAndInstallAdditionalSoftware(BrelkoProgressController& progress,
                                                        thr::CancelRequested_t& cancelRequested) {
    if (mAdditionalUpdates.empty()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    for (const auto& update : mAdditionalUpdates) {
        update->forgetResult();
    }
    Logged("BrelkoDevice::downloadAndInstallAdditionalSoftware", [&] {
        for (std::size_t i = 0; i < mAdditionalUpdates.size() && !cancelRequested(); ++i) {
            BrelkoUpdate& update = *mAdditionalUpdates[i];
            if (!update.isSelected()) {
                continue;
            }
            if (update.downloadUpdate(*progress.watchNewNetProgress(), cancelRequested)) {
                installUnlessCancelled(update, progress, cancelRequested);
            }
            if (update.isSuccessfullyUpdated()) {
                update.removeFile();
            }
            const bool takesNoMore = !update.isSuccessfullyUpdated() &&
                                     mRecentTransferError == kBREErrorTransferErrorDeviceFull;
            if (takesNoMore && i + 1 < mAdditionalUpdates.size()) {
                throw glo::Exception_t(__FILE__, __LINE__, std::wstring());
            }
            usage::NoteOutcome(update);
            if (mRecentTransferError == kBREErrorDeviceNotAvailableError) {
                return;  // nothing is sent to it until it answers
            }
        }
    });
}

std::unique_ptr<const plat::ProcessLock> BrelkoDevice::lockForUpdate() {
    auto lock = lockUnlessOthersDo();
    mIsUpdateWaiting = false;  // it may be replaced now
    if (mIsBeingUpdated) {
        setRecentTransferError(kBREErrorTransferErrorDeviceBusy);
        throw glo::Exception_t(__FILE__, __LINE__, L"Another run is updating the device");
    }
    return lock;
}

// In this order: whoever cancels and then finds no installation running can be sure that none
// begins.
void BrelkoDevice::installUnlessCancelled(BrelkoUpdate& update, BrelkoProgressController& progress,
                                          const thr::CancelRequested_t& cancelRequested) {
    const Installation_t installation;
    if (cancelRequested()) {
        update.forgetResult();
    } else {
        installUpdate(update, progress);
        if (mayBeRestarting() && !waitForAvailability()) {
            setRecentTransferError(kBREErrorDeviceNotAvailableError);
        }
    }
}

}  // namespace app
