#include "firmwalder/window/window_controller.h"

#include <QApplication>
#include <algorithm>
#include <typeinfo>

#include "DXH/finding/finders.h"
#include "NET/exception.h"
#include "UPD/exception.h"
#include "UPD/server_session.h"
#include "USG/analytics_collector.h"
#include "USG/usage_facade.h"
#include "WIN/debug_server.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/text.h"
#include "firmwalder/usb_device.h"
#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/message_box.h"
#include "firmwalder/window/sheets.h"
#include "plat/run_loop.h"
#include "plat/utf8.h"

namespace app {

namespace {

const std::string cSeparator = " " + std::string(72, '-') + " ";

void NoteEvent(const wchar_t* event, const std::wstring& information) {
    TSAppUsageDBManager::sharedInstance().createUsageHistory(event, information);
}

std::wstring NameOf(const BrelkoDevice& device) {
    return device.displayName() + L"|" + device.partNumber() + L"|" + device.currentVersion();
}

// Each device that is found leaves a record, without its id but for a digest.
void NoteDevice(const BrelkoDevice& device) {
    usg::DevicesInfoData_t record;
    const bool isUnit = dynamic_cast<const BrelkoUsbDevice*>(&device) != nullptr;
    const bool isVolume = dynamic_cast<const BrelkoMassStorageDevice*>(&device) != nullptr;
    if (isUnit || isVolume) {
        record.mDeviceId = usg::AnalyticsCollector_t::HashDeviceId(device.unitId());
    }
    record.mDeviceModel = device.displayName();
    record.mSoftwareVersion = device.currentVersion();
    const wchar_t* kind = isVolume ? L"BrelkoMassStorageDevice"
                          : isUnit ? L"BrelkoUsbDevice"
                                   : L"BrelkoInvalidMassStorageDevice";
    record.mDeviceInfo = std::wstring(kind);
    TSAppUsageDBManager::sharedInstance().saveDeviceInfoData(record);
}

class Installing_t {
public:
    explicit Installing_t(std::atomic<bool>& flag) : mFlag(flag) { mFlag = true; }
    ~Installing_t() { mFlag = false; }

private:
    std::atomic<bool>& mFlag;
};

}  // namespace

// What a piece of work on the worker takes along.
class FirmwalderWindowController::Operation_t {
public:
    Operation_t(FirmwalderWindowController& controller, std::shared_ptr<BrelkoDevice> device)
        : mController(controller), mDevice(std::move(device)) {}

    BrelkoDevice& Device() const { return *mDevice; }
    thr::CancelRequestedFunctor_t& CancelRequested() { return mCancelRequested; }

    // Changes the window, unless it shows another operation by now.
    template <typename Change>
    void Show(Change change) const {
        OnMainThread([&] {
            if (mController.mCurrent.get() == this) {
                change(mController.mWindow);
            }
        });
    }
    void Show(State_t state) const {
        Show([state](MainWindow& window) { window.setState(state); });
    }
    void End(State_t state) const {
        Show([state](MainWindow& window) {
            window.setState(state);
            window.setBusy(false);
        });
    }

private:
    FirmwalderWindowController& mController;
    std::shared_ptr<BrelkoDevice> mDevice;
    thr::CancelRequestedFunctor_t mCancelRequested;
};

FirmwalderWindowController::FirmwalderWindowController() : mWindow(*this) {
    mProgress.onUpdate([this] { mWindow.showProgress(mProgress); });
}

void FirmwalderWindowController::Begin(
    void (FirmwalderWindowController::*steps)(Operation_t& operation)) {
    if (mSelectedDevice == nullptr) {
        return;
    }
    mCurrent = std::make_shared<Operation_t>(*this, mSelectedDevice);
    mWindow.setBusy(true);
    mWorker.Run([this, steps, operation = mCurrent] { (this->*steps)(*operation); });
}

void FirmwalderWindowController::finish() {
    if (mCurrent != nullptr) {
        mCurrent->CancelRequested().Set();
        mCurrent.reset();
    }
    while (mIsInstalling) {
        plat::RunLoop::Main().RunOnce(std::chrono::milliseconds(100));
    }
}

void FirmwalderWindowController::Cancel() {
    mWindow.setState(State_t::Cancelled);
    if (mCurrent != nullptr) {
        mCurrent->CancelRequested().Set();
    }
    mWindow.setBusy(IsInstalling());  // the device must stay where it is until that has ended
}

bool FirmwalderWindowController::IsInstalling() const {
    return mIsInstalling && mProgress.isInstalling();
}

bool FirmwalderWindowController::applicationShouldTerminate() {
    if (IsInstalling()) {
        QApplication::beep();
    }
    return !IsInstalling();
}

// Devices

void FirmwalderWindowController::refreshDeviceList() {
    mCurrent.reset();
    mSelectedDevice.reset();
    mWindow.setBusy(true);
    mWindow.setState(State_t::Scanning);
    mWindow.setScanning(true);
    mWindow.showDevices({});
    mWorker.Run([this] { Scan(); });
}

void FirmwalderWindowController::Scan() {
    dxh::Finders_t finders;
    finders.push_back(dxh::UsbFinder_t());
    finders.push_back(dxh::BrelkoMassStorageFinder_t());
    finders.push_back(dxh::InvalidMassStorageFinder_t());
    MessageBox_t box(&mWindow);
    dxh::Devices_t found;
    std::vector<std::shared_ptr<BrelkoDevice>> devices;
    try {
        dxh::AppendAvailableDevices(found, finders, box, true, false);
    } catch (const glo::Exception_t& exception) {
        LogCaught("FirmwalderWindowController::Scan", exception);
    }
    win::DebugServer().PrintLine(cSeparator);
    for (const auto& libraryDevice : found) {
        try {
            if (const auto device = BrelkoDevice::initWithDevice(libraryDevice)) {
                win::DebugServer().PrintLine(" Brelko Device: ",
                                             plat::ReadableUtf8(device->displayName()));
                devices.push_back(device);
            }
        } catch (const base::except::Exception_t& exception) {  // it hides no other
            win::DebugServer().PrintLine("A device can't be used: ", exception.what());
        }
    }
    win::DebugServer().PrintLine(cSeparator);
    OnMainThread([&] {
        mDevices = devices;
        mWindow.setScanning(false);
        mWindow.setBusy(false);
        mWindow.showDevices(mDevices);
        if (mDevices.empty()) {
            askToRetry(&mWindow, Text("No devices were found."),
                       Text("Please ensure that your device is connected and turned on and try "
                            "again."),
                       [this] { refreshDeviceList(); });
        }
    });
    for (const auto& device : devices) {
        NoteDevice(*device);
    }
}

void FirmwalderWindowController::selectDevice(int index) {
    if (index < 0 || static_cast<std::size_t>(index) >= mDevices.size()) {
        mSelectedDevice.reset();
        return;
    }
    mSelectedDevice = mDevices[static_cast<std::size_t>(index)];
    loadSystemSoftwareUpdates();
}

bool FirmwalderWindowController::RequireDevice(Operation_t& operation, State_t stateWithoutIt) {
    if (operation.Device().isDeviceAvailable()) {
        return true;
    }
    operation.End(stateWithoutIt);
    showDeviceCommunicationErrorSheet(operation);
    return false;
}

void FirmwalderWindowController::showDeviceCommunicationErrorSheet(Operation_t& operation) {
    operation.Show([this](MainWindow& window) {
        askToRetry(&window, Text("There was an error communicating with your Brelko device"),
                   Text("You should try again after unplugging"), [this] { refreshDeviceList(); });
    });
    NoteEvent(L"fw_device_communication_error",
              operation.Device().isDeviceAvailable() ? NameOf(operation.Device()) : std::wstring());
}

// System software

// The new page stands there at once, even if the worker has yet to end what was cancelled before.
void FirmwalderWindowController::loadSystemSoftwareUpdates() {
    if (mSelectedDevice != nullptr) {
        Begin(&FirmwalderWindowController::CheckSystemSoftware);
        mWindow.setState(State_t::CheckingSystem);
    }
}

void FirmwalderWindowController::CheckSystemSoftware(Operation_t& operation) {
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    const std::wstring information = NameOf(operation.Device()) + L"|LSUF";
    try {
        upd::ServerSession_t session;
        operation.Device().loadSystemSoftwareUpdates(session);
    } catch (const upd::UpdateAvailabilityUnknownException_t&) {
        operation.End(State_t::SystemUnknown);
        NoteEvent(L"fw_update_avail_unknown", information);
        NoteEvent(L"fw_sys_update_failure", information);
        return;
    } catch (const glo::CommunicationsError_t&) {
        operation.End(State_t::SystemCheckFailed);
        showDeviceCommunicationErrorSheet(operation);
        NoteEvent(L"fw_sys_update_failure", information);
        return;
    } catch (const net::Exception_t& exception) {
        operation.End(State_t::SystemCheckFailed);
        showServerSheet(operation, exception);
        NoteEvent(L"fw_server_communication_error", information);
        NoteEvent(L"fw_sys_update_failure", information);
        return;
    } catch (const base::except::Exception_t&) {  // logged where it came from
        operation.End(State_t::SystemCheckFailed);
        NoteEvent(L"fw_sys_update_failure", information);
        return;
    }
    if (RequireDevice(operation, State_t::DeviceGone)) {
        ShowOffer(operation);
    }
}

void FirmwalderWindowController::ShowOffer(Operation_t& operation) {
    operation.Show([&](MainWindow& window) { window.showSystemSoftware(operation.Device()); });
    if (operation.Device().updateState() == UpdateState_t::Newer) {
        operation.End(State_t::SystemNewer);
    } else {
        GoOnToAdditionalSoftware(operation, State_t::SystemCurrent);
    }
}

// Current system software leads on to the additional one. That is an operation of its own: a cancel
// of this one does not concern it.
void FirmwalderWindowController::GoOnToAdditionalSoftware(Operation_t& operation, State_t state) {
    operation.Show([&](MainWindow& window) {
        window.setState(state);
        loadAdditionalSoftwareUpdates();
    });
}

void FirmwalderWindowController::performSystemSoftwareUpdate() {
    Begin(&FirmwalderWindowController::AskForSystemLicence);
}

void FirmwalderWindowController::AskForSystemLicence(Operation_t& operation) {
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    const auto update = operation.Device().systemUpdate();
    operation.Show([&](MainWindow& window) {
        window.setBusy(false);
        showAgreements(&window, Text("Please review the Software License Agreement."),
                       {update->licenseLink()}, [this](SheetCode_t code) {
                           if (code == SheetCode_t::Agreed) {
                               Begin(&FirmwalderWindowController::DownloadAndInstallSystemSoftware);
                           }
                       });
    });
}

void FirmwalderWindowController::DownloadAndInstallSystemSoftware(Operation_t& operation) {
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    operation.Show(State_t::DownloadingSystem);
    const bool isDownloaded = DownloadSystemSoftware(operation);
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    if (isDownloaded && !operation.CancelRequested()()) {
        InstallSystemSoftware(operation);
    } else {
        ShowOffer(operation);
    }
}

bool FirmwalderWindowController::DownloadSystemSoftware(Operation_t& operation) {
    const std::wstring information = NameOf(operation.Device()) + L"|LSUF";
    try {
        return operation.Device().systemUpdate()->downloadUpdate(*mProgress.watchNewNetProgress(),
                                                                 operation.CancelRequested());
    } catch (const net::HttpException_t& exception) {
        if (!operation.CancelRequested()()) {
            showServerSheet(operation, exception);
            NoteEvent(L"fw_server_communication_error", information);
        }
        NoteEvent(L"fw_sys_update_failure", information);
    } catch (const base::except::Exception_t&) {  // a cancel, too
        NoteEvent(L"fw_sys_update_failure", information);
    }
    return false;
}

void FirmwalderWindowController::InstallSystemSoftware(Operation_t& operation) {
    const Installing_t installing(mIsInstalling);
    BrelkoDevice& device = operation.Device();
    operation.Show(State_t::InstallingSystem);
    if (operation.CancelRequested()()) {  // in the last moment that the button was there
        ShowOffer(operation);
        return;
    }
    try {
        device.installSystemSoftwareWithUpdateFile({}, mProgress);
    } catch (const base::except::Exception_t&) {
        NoteEvent(L"fw_sys_update_failure", NameOf(device) + L"|LSUF");
        ShowTransferError(operation);
        operation.End(State_t::SystemInstallFailed);
        return;
    }
    if (!device.isDeviceAvailable() && !device.waitForAvailability()) {
        operation.End(State_t::SystemInstallFailed);
        showDeviceCommunicationErrorSheet(operation);
        NoteEvent(L"fw_sys_update_failure", L"ISUF");
        return;
    }
    NoteEvent(L"fw_sys_update_success", L"SUS");
    if (dynamic_cast<BrelkoVolumeDevice*>(&device) != nullptr) {
        const bool isEjected = device.unMountAndEject();
        operation.Show([&](MainWindow& window) { window.showNextStep(isEjected); });
        operation.End(State_t::SystemInstalledOnVolume);
    } else {
        operation.Show([&](MainWindow& window) { window.showSystemSoftware(device); });
        GoOnToAdditionalSoftware(operation, State_t::SystemInstalledOnUnit);
    }
}

// Tells what the user can do something about, once.
bool FirmwalderWindowController::ShowTransferError(Operation_t& operation) {
    BrelkoDevice& device = operation.Device();
    const TransferError_t error = device.recentTransferError();
    device.setRecentTransferError(kBREErrorNoTransferError);
    if (error == kBREErrorTransferErrorDeviceFull) {
        win::DebugServer().PrintStr("The device memory is full.\n");
        operation.Show([](MainWindow& window) {
            showMessage(&window, Text("Device Full"),
                        Text("Your Brelko Device is full and cannot support any additional "
                             "updates"));
        });
    } else if (error == kBREErrorTransferErrorCorruptFile) {
        win::DebugServer().PrintStr("The update file is corrupted.\n");
        operation.Show([](MainWindow& window) {
            showMessage(&window, Text("The update file is corrupted."), {});
        });
    }
    return error != kBREErrorNoTransferError;
}

void FirmwalderWindowController::showServerSheet(Operation_t& operation,
                                                 const net::Exception_t& exception) {
    // Errors of an exchange mean nothing to the user; that no server is set does.
    const bool isForUser = typeid(exception) == typeid(net::Exception_t);
    const std::wstring text = isForUser
                                  ? exception.Reason()
                                  : Text(
                                        "There was an error communicating with the Brelko update "
                                        "server.");
    operation.Show([&](MainWindow& window) {
        showMessage(&window, Text("Error communicating with Brelko server"), text);
    });
}

// Additional software

void FirmwalderWindowController::loadAdditionalSoftwareUpdates() {
    if (mSelectedDevice != nullptr && mSelectedDevice->supportsProductInventory()) {
        Begin(&FirmwalderWindowController::CheckAdditionalSoftware);
        mWindow.setState(State_t::CheckingAdditional);
    } else {
        mWindow.setBusy(false);
    }
}

void FirmwalderWindowController::CheckAdditionalSoftware(Operation_t& operation) {
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    const bool isFound = FindAdditionalSoftware(operation);
    if (operation.CancelRequested()()) {
        operation.End(isFound ? State_t::NoAdditional : State_t::AdditionalCheckCancelled);
    } else if (!isFound) {
        operation.End(State_t::NoAdditional);
    } else if (RequireDevice(operation, State_t::DeviceGone)) {
        operation.Show([&](MainWindow& window) {
            window.showAdditionalUpdates(operation.Device().additionalUpdates());
        });
        operation.End(State_t::AdditionalFound);
    }
}

bool FirmwalderWindowController::FindAdditionalSoftware(Operation_t& operation) {
    const std::wstring information = NameOf(operation.Device()) + L"|LSUF";
    try {
        upd::ServerSession_t session;
        return operation.Device().loadAdditionalSoftwareUpdates(session);
    } catch (const glo::CommunicationsError_t&) {
        if (!operation.CancelRequested()()) {
            showDeviceCommunicationErrorSheet(operation);
        }
        NoteEvent(L"fw_additional_update_failure", information);
    } catch (const net::Exception_t& exception) {
        if (!operation.CancelRequested()()) {
            showServerSheet(operation, exception);
        }
        NoteEvent(L"fw_server_communication_error", information);
    } catch (const base::except::Exception_t&) {
        NoteEvent(L"fw_additional_update_failure", information);
    }
    return false;
}

void FirmwalderWindowController::updateAdditionalSoftware() {
    Begin(&FirmwalderWindowController::AskForAdditionalLicences);
}

void FirmwalderWindowController::AskForAdditionalLicences(Operation_t& operation) {
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    std::vector<std::wstring> links;  // each one once, in the order of the list
    for (const auto& update : operation.Device().additionalUpdates()) {
        if (update->isSelected() && std::ranges::count(links, update->licenseLink()) == 0) {
            links.push_back(update->licenseLink());
        }
    }
    operation.Show([&](MainWindow& window) {
        window.setBusy(false);
        showAgreements(&window, Text("Please review the Software License Agreement."), links,
                       [this](SheetCode_t code) {
                           if (code == SheetCode_t::Agreed) {
                               Begin(&FirmwalderWindowController::InstallAdditionalSoftware);
                           }
                       });
    });
}

void FirmwalderWindowController::InstallAdditionalSoftware(Operation_t& operation) {
    if (!RequireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    const Installing_t installing(mIsInstalling);
    BrelkoDevice& device = operation.Device();
    operation.Show(State_t::InstallingAdditional);
    try {
        device.downloadAndInstallAdditionalSoftware(mProgress, operation.CancelRequested());
    } catch (const base::except::Exception_t&) {
        NoteEvent(L"fw_additional_update_failure", NameOf(device) + L"|LSUF");
    }
    if (operation.CancelRequested()()) {
        device.setRecentTransferError(kBREErrorNoTransferError);  // the user knows why it ended
    }
    const bool isEarly = operation.CancelRequested()() || ShowTransferError(operation);
    operation.Show([&](MainWindow& window) { window.showInstallResults(device); });
    operation.End(isEarly ? State_t::AdditionalResultsEarly : State_t::AdditionalResults);
}

}  // namespace app
