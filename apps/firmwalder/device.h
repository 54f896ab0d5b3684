#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "DXH/device.h"
#include "DXH/finding/finder.h"
#include "GLO/exception.h"
#include "GLO/optional.h"
#include "IOA/product_inventory.h"
#include "UPD/unit_product.h"
#include "firmwalder/progress_controller.h"
#include "firmwalder/update.h"
#include "plat/process_lock.h"

namespace upd {
class ServerSession_t;
}

namespace app {

// Why the last transfer failed, where the user can do something about it. It stays until the caller
// has told the user and sets kBREErrorNoTransferError.
enum TransferError_t {
    kBREErrorNoTransferError,
    kBREErrorTransferErrorDeviceFull,
    kBREErrorDeviceNotAvailableError,  // it has got an update, and has not come back since
    kBREErrorTransferErrorCorruptFile,
    kBREErrorTransferErrorUpdateWaits,  // another one lies in its place on the volume
    kBREErrorTransferErrorDeviceBusy,   // another run of this program is updating it
    kBREErrorTransferErrorWriteProtected,
    kBREErrorTransferErrorNoPlace,     // the device's description names none for the update
    kBREErrorTransferErrorNoFirmware,  // the file that the user named for a unit
    kBREErrorTransferErrorNoRoomHere,  // this computer could not take the package apart
};

// The device tells no part number that the server could be asked about.
class UnknownProduct_t : public glo::Exception_t {
public:
    UnknownProduct_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, L"The device tells no usable part number") {}
};

// How the offered system software compares with that of the device.
enum class UpdateState_t : int { Unknown = 0, Newer = 1, Same = 2, Older = 3 };

// The file whose lock a run of this program holds while it installs something on a device. That has
// a unit id, or else a place.
std::string UpdateLockOf(std::uint32_t unitId, const std::wstring& place = {});

// A device as the user sees it: who it is, what is offered for it, and how that gets onto it.
//
// It shares its library device, so that a new search can't destroy it during an operation.
// Operations take long and belong on a worker thread, one at a time. They throw glo::Exception_t or
// a derived class when they fail; what can be cancelled takes the cancel test of its caller.
class BrelkoDevice {
public:
    // A finder for each kind of device that this program updates. A new kind gets one here, and a
    // subclass in `initWithDevice`.
    static glo::SmartPtr_t<dxh::Finders_t> createDeviceFinders();
    // What these find. An error that ends the search is written to the log.
    static dxh::Devices_t findDevices(tui::MessageBoxIntf_t& box);
    // Creates the matching subclass; null for a device that can't be updated.
    static std::shared_ptr<BrelkoDevice> initWithDevice(
        const glo::SmartPtr_t<dxh::Device_t>& device);
    virtual ~BrelkoDevice() = default;

    virtual std::uint32_t unitId() const { return mUnitId; }  // 0 for a damaged description
    virtual std::wstring displayName() const = 0;             // with the place of a volume
    virtual std::wstring deviceName() const = 0;
    virtual std::wstring place() const { return {}; }             // folder of a volume
    virtual std::wstring modelDescription() const { return {}; }  // by the maker, not the owner
    virtual std::wstring partNumber() const { return {}; }
    const std::wstring& systemPartNumber() const { return mSystemPartNumber; }
    std::wstring currentVersion() const { return VersionText(mCurrentVersion); }
    std::uint16_t currentVersionNumber() const { return mCurrentVersion; }
    bool supportsProductInventory() const { return mSupportsMultipleRegions; }

    TransferError_t recentTransferError() const { return mRecentTransferError; }
    void setRecentTransferError(TransferError_t error) { mRecentTransferError = error; }
    // The path of the other update that waits on the volume, after
    // kBREErrorTransferErrorUpdateWaits.
    virtual std::wstring waitingFile() const { return {}; }

    // Asks the server about the system software. Throws UpdateAvailabilityUnknownException_t when
    // it knows none, and UnknownProduct_t when there is nothing to ask with.
    void loadSystemSoftwareUpdates(upd::ServerSession_t& session);
    const std::shared_ptr<BrelkoSystemUpdate>& systemUpdate() const { return mSystemUpdate; }
    UpdateState_t updateState() const;
    bool needsSystemUpdate() const;

    // What earlier and other runs of this program have done to the device. Found out by
    // `loadSystemSoftwareUpdates`, and by this alone:
    void lookForOtherRuns();
    bool isBeingUpdated() const { return mIsBeingUpdated; }  // by another run
    // The last installation of system software broke off. The device may tell the new version all
    // the same, so the software is due whatever the versions are.
    bool hasUnfinishedUpdate() const;
    // The offered system software, or a newer one, lies on the volume. The device installs it when
    // it restarts.
    bool isUpdateWaiting() const { return mIsUpdateWaiting; }

    // Installs the given file, or the downloaded system software. The caller holds an
    // Installation_t.
    virtual void installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                                     BrelkoProgressController& progress) = 0;

    // Asks the server about everything else on the device. True when anything is offered.
    virtual bool loadAdditionalSoftwareUpdates(upd::ServerSession_t& session);
    using Updates_t = std::vector<std::shared_ptr<BrelkoUpdate>>;
    const Updates_t& additionalUpdates() const { return mAdditionalUpdates; }
    // Whether the server's last answer held any file at all, new or not.
    bool hasMultipleUpdates() const { return mHasMultipleUpdates; }

    // Downloads and installs the selected updates, one after the other, and notes in each what
    // became of it. A cancel ends a download; an installation is brought to its end first.
    void downloadAndInstallAdditionalSoftware(BrelkoProgressController& progress,
                                              thr::CancelRequested_t& cancelRequested);

    // Only for a device with a volume. False when the user has to eject it: a program still uses
    // it, or this system can't do it for us.
    virtual bool unMountAndEject();
    // Whether the device is gone after it has taken an update, as it should be.
    virtual bool isEjected() const { return false; }

    virtual bool isDeviceAvailable() const = 0;
    // Gives a device that restarts half a minute to come back. It enters no phase, so the user goes
    // on seeing the one before.
    bool waitForAvailability() const;
    // Whether a unit has got all that was sent to it. When it doesn't answer after that, it may
    // still be installing, however long it takes: nobody should unplug it.
    virtual bool mayBeRestarting() const { return false; }

protected:
    BrelkoDevice() = default;

    // What the server is asked about: the system software. The version counts in hundredths.
    void identify(const std::wstring& alias, const std::wstring& productName,
                  const std::wstring& partNumber, std::uint16_t version, bool hasInventory);
    void setUnitId(std::uint32_t unitId) { mUnitId = unitId; }
    void setCurrentVersion(std::uint16_t version) { mCurrentVersion = version; }
    // Throws when none was downloaded.
    const BrelkoSystemUpdate& downloadedSystemUpdate() const;

    // The lock to hold for a whole installation: another run of this program would mix its software
    // with ours. Throws, and notes the error, when another one is under way.
    std::unique_ptr<const plat::ProcessLock> lockForUpdate();

    // Finds out what the device is now: it may have restarted. Throws when it is gone.
    virtual void lookAgain() {}
    virtual bool findWaitingUpdate() const { return false; }
    virtual ioa::ProductInventory_t productInventory() const = 0;
    // Notes the result in the update, or throws.
    virtual void installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) = 0;

    // Asks about the inventory's software, besides the given products.
    bool findAdditionalUpdates(upd::ServerSession_t& session,
                               const std::vector<upd::UnitProduct_t>& otherProducts);

    Updates_t mAdditionalUpdates;
    std::vector<upd::UnitProduct_t> mProductList;

private:
    std::unique_ptr<const plat::ProcessLock> lockUnlessOthersDo();
    std::vector<upd::UnitFirmwareUpdate_t> ask(upd::ServerSession_t& session,
                                               const std::vector<upd::UnitProduct_t>& products);
    void installUnlessCancelled(BrelkoUpdate& update, BrelkoProgressController& progress,
                                const thr::CancelRequested_t& cancelRequested);
    std::vector<upd::UnitProduct_t> productsOf(const ioa::ProductInventory_t& inventory) const;
    bool isCandidate(const ioa::RegionInfo_t& region,
                     const upd::UnitFirmwareUpdate_t& update) const;

    std::uint32_t mUnitId = 0;
    std::uint16_t mCurrentVersion = 0;
    std::wstring mSystemPartNumber;
    bool mSupportsMultipleRegions = true;
    TransferError_t mRecentTransferError = kBREErrorNoTransferError;
    std::shared_ptr<BrelkoSystemUpdate> mSystemUpdate;
    bool mIsBeingUpdated = false;
    bool mIsUpdateWaiting = false;
    bool mHasMultipleUpdates = false;
};

}  // namespace app
