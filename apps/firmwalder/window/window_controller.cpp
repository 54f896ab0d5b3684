/*
 * Runs the window's work on devices: finding them, checking for software, downloading and
 * installing it. The window's requests come in on the main thread, where begin makes a new
 * Operation_t the current one and hands a method to mWorker. That method works with the device,
 * turns errors into pages and sheets, and reaches the window only by the operation's Show, which
 * does nothing once another operation is current. A step closes with End, or starts the next
 * operation from within Show. Answers to licence sheets go on through beginUpdate, which also
 * keeps the progress display running.
 */
#include "firmwalder/window/window_controller.h"

#include <QApplication>
#include <algorithm>
#include <typeinfo>

#include "GLO/time.h"
#include "NET/exception.h"
#include "UPD/exception.h"
#include "UPD/server_session.h"
#include "WIN/debug_server.h"
#include "firmwalder/failure.h"
#include "firmwalder/installation.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/text.h"
#include "firmwalder/usage_notes.h"
#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/message_box.h"
#include "firmwalder/window/sheets.h"
#include "plat/utf8.h"

namespace app {

namespace {

const std::string cSeparator = " " + std::string(72, '-') + " ";

constexpr std::chrono::seconds cProgressPause(1);
// Downloads look once a second whether they are cancelled.
constexpr std::chrono::seconds cPatienceWithDownload(2);

enum class Outcome_t { Cancelled, Failed, DeviceLost, OnUnit, OnVolume, OnEjectedVolume };

// All that must not be broken off. The window is not asked meanwhile: it may be gone.
Outcome_t InstallDownload(BrelkoDevice& device, BrelkoProgressController& progress,
                          const thr::CancelRequested_t& cancelRequested) {
    // Made before the last look at the cancel and kept until the return, so it spans the transfer,
    // the wait for the device and the ejecting.
    const Installation_t installation;
    if (cancelRequested()) {  // in the last moment that the button was there
        return Outcome_t::Cancelled;
    }
    try {
        device.installSystemSoftwareWithUpdateFile({}, progress);
    } catch (const base::except::Exception_t&) {
        return Outcome_t::Failed;
    }
    // The transfer has gone through by now, so a device that stays away is told apart from a
    // failed one: it may only be restarting.
    if (!device.waitForAvailability()) {
        return Outcome_t::DeviceLost;
    }
    if (dynamic_cast<BrelkoVolumeDevice*>(&device) == nullptr) {
        return Outcome_t::OnUnit;
    }
    // The software is on the volume either way. A failed eject only changes what the user is told
    // to do next.
    return device.unMountAndEject() ? Outcome_t::OnEjectedVolume : Outcome_t::OnVolume;
}

// Nothing is left for which the user would need it here.
bool HasAllAdditionalUpdates(const BrelkoDevice& device) {
    // An empty list counts as all done.
    return std::ranges::all_of(device.additionalUpdates(), &BrelkoUpdate::isSuccessfullyUpdated);
}

// Errors of an exchange mean nothing to the user. That no server is set does, and so does a clock
// that is wrong.
std::wstring ServerAdvice(const net::Exception_t& exception) {
    // Asked first, as the exact comparison of types below would give this exception the general
    // text. The computer's present time is put in for the user to compare.
    if (dynamic_cast<const net::CertificateRefused_t*>(&exception) != nullptr) {
        return Text("The server's certificate was refused. Is it really %@?",
                    glo::Time_t().ToStringLocal(glo::Time_t::LongDate, glo::Time_t::ShortTime));
    }
    // Compares the exact type: a plain net::Exception_t shows its own reason, while the classes
    // derived from it get the general text. A dynamic_cast would match them all.
    return typeid(exception) == typeid(net::Exception_t)
               ? exception.Reason()
               : Text("There was an error communicating with the Brelko update server.");
}

const char* NoteFor(EndAnswer_t answer) {
    switch (answer) {
        case EndAnswer_t::AskAgain:
            return "The device has not answered yet. Close again";
        case EndAnswer_t::WaitIsGivenUp:
            return "Giving up waiting for the device.";
        // Granted does not come here, as applicationShouldTerminate asks for a note only when the
        // end is refused.
        default:
            return "The window can't be closed now.";
    }
}

}  // namespace

// What a piece of work on the worker takes along.
class FirmwalderWindowController::Operation_t {
public:
    // Shares the ownership of the device, so that a new search can empty the controller's list
    // while the worker still uses it.
    Operation_t(FirmwalderWindowController& controller, std::shared_ptr<BrelkoDevice> device)
        : mController(controller), mDevice(std::move(device)) {}

    BrelkoDevice& Device() const { return *mDevice; }
    thr::CancelRequestedFunctor_t& CancelRequested() { return mCancelRequested; }
    bool IsCancelled() const { return mCancelRequested(); }
    void NoteFailure(const wchar_t* event) const { usage::NoteFailure(event, *mDevice); }

    // Changes the window, unless it shows another operation by now.
    template <typename Change>
    void Show(Change change) const {
        // The function holds references to the caller's locals, which requires that OnMainThread
        // returns only after it has run. The comparison is made there and not on the worker
        // because mCurrent changes on the main thread: no other operation can become current
        // between the check and the change.
        OnMainThread([&] {
            if (mController.mCurrent.get() == this) {
                change(mController.mWindow);
            }
        });
    }
    void Show(State_t state) const {
        Show([state](MainWindow& window) { window.setState(state); });
    }
    void ShowMessage(const std::wstring& title, const std::wstring& text) const {
        Show([&](MainWindow& window) { showMessage(&window, title, text); });
    }
    void End(State_t state) const {
        // Both changes go in one call, so the window does not stand on the new page while it is
        // still busy.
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

FirmwalderWindowController::FirmwalderWindowController(std::optional<std::uint32_t> wantedUnitId)
    : mWantedUnitId(wantedUnitId), mWindow(*this) {
    mProgress.onUpdate([this] { mWindow.showProgress(mProgress); });
    // Draws once a second even if the progress reports nothing. It draws before it asks whether to
    // stop, so the final state is still shown after the update is over.
    QObject::connect(&mProgressClock, &QTimer::timeout, [this] {
        mWindow.showProgress(mProgress);
        if (!isUpdatingDevice()) {
            mProgressClock.stop();
        }
    });
}

// Without a selected device nothing starts. An operation that was current before is not cancelled
// by this; it runs on, but its Show no longer reaches the window.
void FirmwalderWindowController::begin(Steps_t steps) {
    if (mSelectedDevice == nullptr) {
        return;
    }
    mCurrent = std::make_shared<Operation_t>(*this, mSelectedDevice);
    mWindow.setBusy(true);
    // The job keeps its own pointer to the operation, which therefore lives until the steps
    // return, even if mCurrent is replaced or reset.
    mWorker.Run([this, steps, operation = mCurrent] { (this->*steps)(*operation); });
}

void FirmwalderWindowController::beginUpdate(Steps_t steps) {
    // Goes up before the job is queued, so that an update that still waits for the worker counts
    // as running and the clock does not stop at its first tick.
    ++mRunningUpdates;
    mProgress.watchNewNetProgress();  // the page shows nothing of the update before
    mProgressClock.start(cProgressPause);
    begin(steps);
    // A job of its own behind the update, which counts on the worker keeping the order. It runs
    // however the steps end, and also if begin started nothing, so the count always gets even.
    mWorker.Run([this] { --mRunningUpdates; });
}

void FirmwalderWindowController::finish() {
    // The cancel is set while the operation can still be reached; after the reset it can't change
    // the window any more.
    if (mCurrent != nullptr) {
        mCurrent->CancelRequested().Set();
        mCurrent.reset();
    }
    AwaitEndOfDownload(cPatienceWithDownload);  // the worker itself may be waiting for this thread
    const NoInstallation_t untilItIsOver;
}

// The operation stays current after a cancel, unlike in finish. That lets it still choose the page
// that follows, as State_t::Cancelled has none. Without an installation the window is free at
// once, though the worker may take a while to notice.
void FirmwalderWindowController::cancel() {
    mWindow.setState(State_t::Cancelled);
    if (mCurrent != nullptr) {
        mCurrent->CancelRequested().Set();
    }
    if (IsInstalling()) {  // the device must stay where it is until that has ended
        mWindow.showCancelling();
    } else {
        mWindow.setBusy(false);
    }
}

// Only Granted lets the program end. Any other answer leaves the window open with a beep and a
// note, and the user may try again.
bool FirmwalderWindowController::applicationShouldTerminate() {
    const EndAnswer_t answer = RequestEnd();
    if (answer != EndAnswer_t::Granted) {
        QApplication::beep();
        mWindow.showInstallationNote(Text(NoteFor(answer)));
    }
    return answer == EndAnswer_t::Granted;
}

// Devices

void FirmwalderWindowController::refreshDeviceList() {
    // Takes the window away from a running operation, so that it can't put its page over the
    // search. The search itself is no operation, so its result is shown without a check.
    mCurrent.reset();
    mSelectedDevice.reset();
    mWindow.setBusy(true);
    mWindow.setState(State_t::Scanning);
    mWindow.setScanning(true);
    mWindow.showDevices({});
    mWorker.Run([this] { scan(); });
}

void FirmwalderWindowController::scan() {
    MessageBox_t box(&mWindow);
    const dxh::Devices_t found = BrelkoDevice::findDevices(box);
    std::vector<std::shared_ptr<BrelkoDevice>> devices;
    win::DebugServer().PrintLine(cSeparator);
    for (const auto& libraryDevice : found) {
        try {
            // A null pointer means that this is no device for the list; it is passed over without
            // a message. An exception is logged and the search goes on with the next one.
            if (const auto device = BrelkoDevice::initWithDevice(libraryDevice)) {
                win::DebugServer().PrintLine(" Brelko Device: ",
                                             plat::ReadableUtf8(device->displayName()));
                devices.push_back(device);
            }
        } catch (const std::exception& exception) {  // it hides no other
            win::DebugServer().PrintLine("A device can't be used: ", exception.what());
        }
    }
    win::DebugServer().PrintLine(cSeparator);
    const std::wstring adviceOnClosedUnit = AdviceOnClosedUnit(found);
    OnMainThread([&] { showDevices(devices, adviceOnClosedUnit); });
    // The notes are written after the list is shown, so the user does not wait for them.
    for (const auto& device : devices) {
        usage::NoteFound(*device);
    }
}

void FirmwalderWindowController::showDevices(
    const std::vector<std::shared_ptr<BrelkoDevice>>& devices,
    const std::wstring& adviceOnClosedUnit) {
    mDevices = devices;
    // Moves the wanted unit to the front and keeps the order of the others. The result is the
    // range of those that don't match: with the wanted one among three devices it has two, and if
    // it has all three, the wanted one is missing.
    const auto others = std::ranges::stable_partition(
        mDevices, [this](const auto& device) { return device->unitId() == mWantedUnitId; });
    const bool isWantedMissing = mWantedUnitId && others.size() == mDevices.size();
    mWindow.setScanning(false);
    mWindow.setBusy(false);
    // With -1 no device is chosen, so that another unit is not taken in place of the wanted one.
    mWindow.showDevices(mDevices, isWantedMissing ? -1 : 0);
    // At most one sheet opens. An empty list comes first, then a closed unit, then the missing
    // wanted unit, whose absence the closed one may explain.
    if (mDevices.empty()) {
        const std::wstring advice =
            Text("Please ensure that your device is connected and turned on and try again.") +
            L" " + Text("Open it in your file manager first");
        askToRetry(&mWindow, Text("No devices were found."),
                   adviceOnClosedUnit.empty() ? advice : adviceOnClosedUnit,
                   [this] { refreshDeviceList(); });
    } else if (!adviceOnClosedUnit.empty()) {
        showMessage(&mWindow, Text("A device can't be used."), adviceOnClosedUnit);
    } else if (isWantedMissing) {
        showMessage(&mWindow, Text("The device with unit ID %@ is not there.", *mWantedUnitId),
                    Text("Connect it and search again"));
    }
}

void FirmwalderWindowController::selectDevice(int index) {
    // An index outside the list, such as -1 for no choice, clears the selection, and begin then
    // starts nothing.
    if (index < 0 || static_cast<std::size_t>(index) >= mDevices.size()) {
        mSelectedDevice.reset();
        return;
    }
    mSelectedDevice = mDevices[static_cast<std::size_t>(index)];
    loadSystemSoftwareUpdates();
}

void FirmwalderWindowController::dropDevice(Operation_t& operation) {
    operation.Show([this](MainWindow& window) {
        // Removes the device by its pointer. This runs only while the operation is current, so a
        // newer list is not touched.
        std::erase(mDevices, mSelectedDevice);
        window.setState(State_t::DeviceGone);
        window.setBusy(false);
        window.showDevices(mDevices);
    });
}

// Steps call this before they start and again after a long exchange, as the device can be
// unplugged in between. When it gives false, the page and the sheet are already shown and the
// window is free, so the caller has only to return.
bool FirmwalderWindowController::requireDevice(Operation_t& operation, State_t stateWithoutIt) {
    if (operation.Device().isDeviceAvailable()) {
        return true;
    }
    operation.End(stateWithoutIt);
    showDeviceCommunicationErrorSheet(operation);
    usage::NoteNoAnswer();
    return false;
}

void FirmwalderWindowController::showDeviceCommunicationErrorSheet(Operation_t& operation) {
    // A device that may be restarting gets a page that says so, and no sheet with a retry. For
    // others the retry starts a new search and not the broken step.
    if (operation.Device().mayBeRestarting()) {
        showRestart(operation, "The device did not answer.");
        return;
    }
    operation.Show([this](MainWindow& window) {
        askToRetry(&window, Text("There was an error communicating with your Brelko device"),
                   Text("You should try again after unplugging"), [this] { refreshDeviceList(); });
    });
}

void FirmwalderWindowController::showRestart(Operation_t& operation, const char* title) {
    operation.Show([title](MainWindow& window) {
        window.setState(State_t::DeviceGone);
        window.showMissingDevice(Text(title), Text("It may still be installing"));
        window.setBusy(false);
    });
}

// System software

// The new page stands there at once, even if the worker has yet to end what was cancelled before.
void FirmwalderWindowController::loadSystemSoftwareUpdates() {
    if (mSelectedDevice != nullptr) {
        // The job may run before the next line does, but what it shows has to wait for this
        // thread. So the page of the check can't cover its result.
        begin(&FirmwalderWindowController::checkSystemSoftware);
        mWindow.setState(State_t::CheckingSystem);
    }
}

void FirmwalderWindowController::checkSystemSoftware(Operation_t& operation) {
    // Asked before requireDevice, which would report an ejected volume as an error of
    // communication.
    if (operation.Device().isEjected()) {
        dropDevice(operation);
        return;
    }
    if (!requireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    try {
        upd::ServerSession_t session;
        operation.Device().loadSystemSoftwareUpdates(session);
        // Asked again, since the device may have gone while the server was answering.
        if (requireDevice(operation, State_t::DeviceGone)) {
            showOffer(operation);
        }
        return;
    } catch (const upd::UpdateAvailabilityUnknownException_t&) {
        // The first handler that fits is taken, so the general one stands last. The failures end
        // the operation first, which sets the page and frees the window, and only then open a
        // sheet over it. After each of them the note at the end of the method is written as well;
        // success has returned before.
        operation.End(State_t::SystemUnknown);
        operation.NoteFailure(usage::gcNoSoftwareKnown);
    } catch (const UnknownProduct_t&) {
        operation.End(State_t::SystemCheckFailed);
        operation.ShowMessage(Text("The device does not tell which product it is."),
                              Text("Its part number is missing"));
    } catch (const glo::CommunicationsError_t&) {
        operation.End(State_t::SystemCheckFailed);
        showDeviceCommunicationErrorSheet(operation);
        usage::NoteNoAnswer(operation.Device());
    } catch (const net::Exception_t& exception) {
        operation.End(State_t::SystemCheckFailed);
        showServerSheet(operation, exception);
        operation.NoteFailure(usage::gcServerError);
    } catch (const base::except::Exception_t&) {  // logged where it came from
        operation.End(State_t::SystemCheckFailed);
    }
    operation.NoteFailure(usage::gcSystemFailure);
}

void FirmwalderWindowController::showOffer(Operation_t& operation) {
    const BrelkoDevice& device = operation.Device();
    operation.Show([&](MainWindow& window) {
        window.showSystemSoftware(device);
        window.showNextStep(false);
    });
    // Needed and waiting on a volume, the update is shown as installed; needed and not waiting, it
    // is offered. In both cases the operation ends. If it is not needed, the check for additional
    // software follows. A cancelled download or installation comes back here, too.
    const bool isWaiting = device.isUpdateWaiting();
    if (device.needsSystemUpdate()) {
        operation.End(isWaiting ? State_t::SystemInstalledOnVolume : State_t::SystemNewer);
    } else {
        goOnToAdditionalSoftware(
            operation, isWaiting ? State_t::SystemInstalledOnVolume : State_t::SystemCurrent);
    }
}

// Current system software leads on to the additional one. That is an operation of its own: a cancel
// of this one does not concern it.
void FirmwalderWindowController::goOnToAdditionalSoftware(Operation_t& operation, State_t state) {
    // Inside this call a new operation may become current. From then on nothing that this one
    // shows has an effect, so callers do this last.
    operation.Show([&](MainWindow& window) {
        window.setState(state);
        loadAdditionalSoftwareUpdates();
    });
}

void FirmwalderWindowController::reinstallSystemSoftware() {
    mWindow.setState(State_t::SystemAgain);
    mWindow.setBusy(false);  // leads on to the new page's button
}

void FirmwalderWindowController::performSystemSoftwareUpdate() {
    // Goes by the worker, as the licence is asked for only after the device has answered.
    begin(&FirmwalderWindowController::askForSystemLicence);
}

void FirmwalderWindowController::askForSystemLicence(Operation_t& operation) {
    askForLicences(operation, {operation.Device().systemUpdate()->licenseLink()},
                   &FirmwalderWindowController::downloadAndInstallSystemSoftware);
}

void FirmwalderWindowController::askForLicences(Operation_t& operation,
                                                const std::vector<std::wstring>& links,
                                                Steps_t update) {
    if (!requireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    operation.Show([&](MainWindow& window) {
        // The window is free while the user reads, since the worker has nothing to do until the
        // answer.
        window.setBusy(false);
        // The sheet's answer may come long after this method has returned, so its function takes
        // copies, while the outer one may use references. With no links the answer is Agreed at
        // once, and beginUpdate then runs within this Show. Any other answer leaves the page as it
        // is.
        showAgreements(&window, Text("Please review the Software License Agreement."), links,
                       [this, update](SheetCode_t code) {
                           if (code == SheetCode_t::Agreed) {
                               beginUpdate(update);
                           }
                       });
    });
}

void FirmwalderWindowController::downloadAndInstallSystemSoftware(Operation_t& operation) {
    if (!requireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    operation.Show(State_t::DownloadingSystem);
    const bool isDownloaded = downloadSystemSoftware(operation);
    // The device is looked for before the result is judged: if it has gone, neither the offer nor
    // the installation makes sense.
    if (!requireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    // Comes before the result of the download, so a file that was complete just before the cancel
    // is not installed.
    if (operation.IsCancelled()) {
        showOffer(operation);
    } else if (isDownloaded) {
        installSystemSoftware(operation);
    } else {
        showDownloadFailure(operation);
    }
}

bool FirmwalderWindowController::downloadSystemSoftware(Operation_t& operation) {
    const auto showHint = [&](const char* key) {
        operation.Show([key](MainWindow& window) { window.showDownloadHint(Text(key)); });
    };
    // The hint is there from the start and stays if the network fails; the handlers for a file
    // that can't be kept replace it.
    showHint("Is this computer online?");
    try {
        return operation.Device().systemUpdate()->downloadUpdate(*mProgress.watchNewNetProgress(),
                                                                 operation.CancelRequested());
    } catch (const net::FileNotKept_t&) {
        showHint("Is this computer's disk full?");
    } catch (const upd::UpdateFailure_t&) {  // no folder to download into
        showHint("Is this computer's disk full?");
    } catch (const net::HttpException_t& exception) {
        // A cancel can end the exchange with this error as well, and then the user needs no sheet.
        if (!operation.IsCancelled()) {
            showServerSheet(operation, exception);
            operation.NoteFailure(usage::gcServerError);
        }
    } catch (const base::except::Exception_t&) {  // a cancel, too
    }
    // Reached after an exception only. A download that gives false by itself has already returned
    // without a note.
    operation.NoteFailure(usage::gcSystemFailure);
    return false;
}

// Current system software does not keep the user from the additional one.
void FirmwalderWindowController::showDownloadFailure(Operation_t& operation) {
    if (operation.Device().needsSystemUpdate()) {
        operation.End(State_t::SystemDownloadFailed);
    } else {
        // The failed download stays on the system pane while the other pane goes on with its own
        // check.
        goOnToAdditionalSoftware(operation, State_t::SystemDownloadFailed);
    }
}

void FirmwalderWindowController::installSystemSoftware(Operation_t& operation) {
    BrelkoDevice& device = operation.Device();
    operation.Show(State_t::InstallingSystem);
    switch (const Outcome_t outcome =
                InstallDownload(device, mProgress, operation.CancelRequested())) {
        case Outcome_t::Cancelled:
            // Nothing was sent yet, so the same offer can be made again.
            showOffer(operation);
            break;
        case Outcome_t::Failed:
            operation.NoteFailure(usage::gcSystemFailure);
            // Gets the device while its transfer error is still set, as showTransferError resets
            // it. End comes last, so the window stays busy until the failure is told.
            operation.Show([&](MainWindow& window) { window.showFailure(device); });
            showTransferError(operation);
            operation.End(State_t::SystemInstallFailed);
            break;
        case Outcome_t::DeviceLost:
            // All was sent, but the device did not come back. If it may be restarting, the page
            // asks for patience and nothing is called failed; the loss is noted in both cases.
            if (device.mayBeRestarting()) {
                showRestart(operation, "All of the software was sent.");
            } else {
                operation.Show([&](MainWindow& window) { window.showFailure(device); });
                operation.End(State_t::SystemInstallFailed);
                showDeviceCommunicationErrorSheet(operation);
                usage::NoteNoAnswer();
            }
            usage::NoteLostAfterInstallation();
            break;
        case Outcome_t::OnUnit:
            usage::NoteSystemInstalled();
            // The device runs on and has answered, so its shown data are renewed before the check
            // for additional software takes over.
            operation.Show([&](MainWindow& window) { window.showSystemSoftware(device); });
            goOnToAdditionalSoftware(operation, State_t::SystemInstalledOnUnit);
            break;
        case Outcome_t::OnVolume:
        case Outcome_t::OnEjectedVolume:
            usage::NoteSystemInstalled();
            // A volume stops here, without a check for additional software. The next step depends
            // on whether it could be ejected.
            operation.Show([&](MainWindow& window) {
                window.showNextStep(outcome == Outcome_t::OnEjectedVolume);
            });
            operation.End(State_t::SystemInstalledOnVolume);
            break;
    }
}

// Tells what the user can do something about, once.
bool FirmwalderWindowController::showTransferError(Operation_t& operation) {
    BrelkoDevice& device = operation.Device();
    // The reason and the fullness are read before the reset below, which keeps the same error from
    // being shown again by a later step.
    const Failure_t failure = RecentFailure(device);
    const bool isFull = device.recentTransferError() == kBREErrorTransferErrorDeviceFull;
    device.setRecentTransferError(kBREErrorNoTransferError);
    // Without a reason there is nothing to show. The caller takes false to mean that the work was
    // not broken off by such an error.
    if (failure.reason.empty()) {
        return false;
    }
    win::DebugServer().PrintLine(isFull ? "The device memory is full."
                                        : plat::ReadableUtf8(failure.reason));
    operation.ShowMessage(failure.reason, failure.advice);
    return true;
}

void FirmwalderWindowController::showServerSheet(Operation_t& operation,
                                                 const net::Exception_t& exception) {
    operation.ShowMessage(Text("Error communicating with Brelko server"), ServerAdvice(exception));
}

// Additional software

void FirmwalderWindowController::loadAdditionalSoftwareUpdates() {
    // A device without a product inventory can't be checked. The page then stays as it is, and the
    // window is freed here because no operation follows that would do it.
    if (mSelectedDevice != nullptr && mSelectedDevice->supportsProductInventory()) {
        begin(&FirmwalderWindowController::checkAdditionalSoftware);
        mWindow.setState(State_t::CheckingAdditional);
    } else {
        mWindow.setBusy(false);
    }
}

void FirmwalderWindowController::checkAdditionalSoftware(Operation_t& operation) {
    if (operation.Device().isEjected()) {
        dropDevice(operation);
        return;
    }
    if (!requireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    // Shows its errors itself. False therefore stands for a failure as well as for nothing found,
    // and without a cancel both lead to the same page.
    const bool isFound = findAdditionalSoftware(operation);
    if (operation.IsCancelled()) {
        operation.End(isFound ? State_t::NoAdditional : State_t::AdditionalCheckCancelled);
    } else if (!isFound) {
        operation.End(State_t::NoAdditional);
    } else if (requireDevice(operation, State_t::DeviceGone)) {
        // The list is filled before its page is turned to.
        operation.Show([&](MainWindow& window) {
            window.showAdditionalUpdates(operation.Device().additionalUpdates());
        });
        operation.End(State_t::AdditionalFound);
    }
}

bool FirmwalderWindowController::findAdditionalSoftware(Operation_t& operation) {
    try {
        upd::ServerSession_t session;
        return operation.Device().loadAdditionalSoftwareUpdates(session);
    } catch (const glo::CommunicationsError_t&) {
        // After a cancel the failure is noted but no sheet opens, since the user has already
        // turned away from the check.
        if (!operation.IsCancelled()) {
            showDeviceCommunicationErrorSheet(operation);
            usage::NoteNoAnswer(operation.Device());
        }
        operation.NoteFailure(usage::gcAdditionalFailure);
    } catch (const net::Exception_t& exception) {
        if (!operation.IsCancelled()) {
            showServerSheet(operation, exception);
        }
        operation.NoteFailure(usage::gcServerError);
    } catch (const base::except::Exception_t&) {
        operation.NoteFailure(usage::gcAdditionalFailure);
    }
    return false;
}

void FirmwalderWindowController::updateAdditionalSoftware() {
    begin(&FirmwalderWindowController::askForAdditionalLicences);
}

void FirmwalderWindowController::askForAdditionalLicences(Operation_t& operation) {
    std::vector<std::wstring> links;  // each one once, in the order of the list
    for (const auto& update : operation.Device().additionalUpdates()) {
        // With licences A, B and A among the selected updates the links are A and B. With none
        // selected the list is empty, which counts as agreed.
        if (update->isSelected() && std::ranges::count(links, update->licenseLink()) == 0) {
            links.push_back(update->licenseLink());
        }
    }
    askForLicences(operation, links, &FirmwalderWindowController::installAdditionalSoftware);
}

void FirmwalderWindowController::installAdditionalSoftware(Operation_t& operation) {
    if (!requireDevice(operation, State_t::DeviceGone)) {
        return;
    }
    BrelkoDevice& device = operation.Device();
    operation.Show(State_t::InstallingAdditional);
    try {
        // An exception is only noted. The results are shown in any case, because some of the
        // updates may have been installed before it.
        device.downloadAndInstallAdditionalSoftware(mProgress, operation.CancelRequested());
    } catch (const base::except::Exception_t&) {
        operation.NoteFailure(usage::gcAdditionalFailure);
    }
    if (operation.IsCancelled()) {
        device.setRecentTransferError(kBREErrorNoTransferError);  // the user knows why it ended
    }
    // After a cancel showTransferError is not even called, so no sheet opens. Otherwise its answer
    // tells whether an error broke the work off.
    const bool isEarly = operation.IsCancelled() || showTransferError(operation);
    // The order matters, as the last condition acts: it ejects the volume. That happens only when
    // no update is left that the user might want to try again.
    const bool isEjected = dynamic_cast<BrelkoVolumeDevice*>(&device) != nullptr &&
                           HasAllAdditionalUpdates(device) && device.unMountAndEject();
    operation.Show([&](MainWindow& window) {
        window.showNextStep(isEjected);
        window.showInstallResults(device);
    });
    operation.End(isEarly ? State_t::AdditionalResultsEarly : State_t::AdditionalResults);
}

void FirmwalderWindowController::confirmAdditionalSoftwareResults() {
    begin(&FirmwalderWindowController::leaveResults);
}

// The user may have ejected a volume as the results tell, so one that is gone only leaves the list.
void FirmwalderWindowController::leaveResults(Operation_t& operation) {
    // Only a volume is dropped like this. Another device that does not answer goes on to the
    // check, which reports it.
    const bool isEjected = dynamic_cast<BrelkoVolumeDevice*>(&operation.Device()) != nullptr &&
                           !operation.Device().isDeviceAvailable();
    if (isEjected) {
        dropDevice(operation);
    } else {
        // Starts the check from the main thread, and only if the user has not turned to something
        // else meanwhile.
        operation.Show([this](MainWindow&) { loadAdditionalSoftwareUpdates(); });
    }
}

}  // namespace app
