#include "firmwalder/progress_controller.h"

#include "base/thread.h"
#include "firmwalder/text.h"

namespace app {

namespace {

constexpr const char* cNetPhases[] = {"Initializing...", "Connecting to server...",
                                      "Downloading...", "Updating...", "Updating..."};

constexpr const char* cTransferPhases[] = {"Initializing...",
                                           "Copying database(s)...",
                                           "Transferring database(s)...",
                                           "Transferring database(s)...",
                                           "Erasing...",
                                           "Preparing database(s)...",
                                           "Preparing database(s)...",
                                           "Preparing database(s)...",
                                           "Preparing database(s)...",
                                           "Preparing database(s)...",
                                           "Preparing database(s)...",
                                           "",
                                           "Updating...",
                                           "Updating...",
                                           "",
                                           "Verifying...",
                                           "",
                                           "Verifying..."};

template <std::size_t Count>
const char* PhaseKey(const char* const (&keys)[Count], int phase) {
    return phase >= 0 && phase < static_cast<int>(Count) ? keys[phase] : "";
}

}  // namespace

// Everything about a progress at one moment.
struct BrelkoProgressController::View_t {
    int percent;
    std::wstring remainingTime;
    const char* phase;
    bool isInstalling;
    bool isIndeterminate;
};

std::optional<BrelkoProgressController::View_t> BrelkoProgressController::Look() const {
    std::shared_ptr<NetProgress_t> download;
    std::shared_ptr<IoaRgnProgress_t> transfer;
    {
        const std::lock_guard lock(mMutex);
        download = mNetProgress;
        transfer = mDeviceProgress;
    }
    if (download != nullptr) {
        const win::SmartCriticalSection_t lock(download->Lock());
        const auto phase = download->Phase();
        const bool isFinished = phase == net::Phase_t::Finished;
        return View_t{static_cast<int>(download->ExactPercentComplete()),
                      download->PhaseRemainingTime(), PhaseKey(cNetPhases, static_cast<int>(phase)),
                      isFinished, isFinished || phase == net::Phase_t::Connecting};
    }
    if (transfer != nullptr) {
        using Phase_t = thr::TransferPhase_t;
        const win::SmartCriticalSection_t lock(transfer->Lock());
        const Phase_t phase = transfer->Phase();
        const bool isEnd = phase == Phase_t::End;
        return View_t{static_cast<int>(transfer->ExactPercentComplete()),
                      transfer->PhaseRemainingTime(),
                      PhaseKey(cTransferPhases, static_cast<int>(phase)), !isEnd,
                      isEnd || phase == Phase_t::WaitForDevice || phase == Phase_t::Delay ||
                          static_cast<int>(phase) == 15};
    }
    return std::nullopt;
}

void NetProgress_t::Update() const {
    mController.update();
}

void IoaRgnProgress_t::Update() const {
    mController.update();
}

std::shared_ptr<NetProgress_t> BrelkoProgressController::watchNewNetProgress() {
    auto progress = std::make_shared<NetProgress_t>(*this);
    const std::lock_guard lock(mMutex);
    mDeviceProgress.reset();
    return mNetProgress = progress;
}

std::shared_ptr<IoaRgnProgress_t> BrelkoProgressController::watchNewIoaRgnProgress() {
    auto progress = std::make_shared<IoaRgnProgress_t>(*this);
    const std::lock_guard lock(mMutex);
    mNetProgress.reset();
    return mDeviceProgress = progress;
}

void BrelkoProgressController::update() {
    if (!mObserver || mIsUpdatePending.exchange(true)) {
        return;
    }
    base::thread::RunOnMainThread([this] {
        mIsUpdatePending = false;
        mObserver();
    });
}

int BrelkoProgressController::value() const {
    const auto view = Look();
    return view ? view->percent : 0;
}

std::wstring BrelkoProgressController::remainingTime() const {
    const auto view = Look();
    return view ? view->remainingTime : std::wstring();
}

std::wstring BrelkoProgressController::completion() const {
    const auto view = Look();
    if (!view) {
        return {};
    }
    if (view->isInstalling) {
        return Text("This may take a few minutes.");
    }
    return view->percent <= 0
               ? Text("%@ percent complete", view->percent)
               : Text("%@ percent complete, %@ remaining", view->percent, view->remainingTime);
}

std::wstring BrelkoProgressController::phase() const {
    const auto view = Look();
    return view && *view->phase != '\0' ? Text(view->phase) : std::wstring();
}

bool BrelkoProgressController::isInstalling() const {
    const auto view = Look();
    return view && view->isInstalling;
}

bool BrelkoProgressController::isIndeterminate() const {
    const auto view = Look();
    return view && view->isIndeterminate;
}

}  // namespace app
