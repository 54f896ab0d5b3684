#include "firmwalder/progress_controller.h"

#include "base/thread.h"
#include "firmwalder/text.h"

namespace app {

namespace {

// By the numbers of net::Phase_t and thr::TransferPhase_t.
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

constexpr std::chrono::seconds cLongPause(5);

constexpr auto cVerifying = static_cast<thr::TransferPhase_t>(15);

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

    static View_t Of(const NetProgress_t& download);
    static View_t Of(const IoaRgnProgress_t& transfer);
};

BrelkoProgressController::View_t BrelkoProgressController::View_t::Of(
    const NetProgress_t& download) {
    const win::SmartCriticalSection_t lock(download.Lock());
    const auto phase = download.Phase();
    const bool isFinished = phase == net::Phase_t::Finished;
    const bool hasStalled = phase == net::Phase_t::Downloading && download.HasStalled();
    return {.percent = static_cast<int>(download.ExactPercentComplete()),
            .remainingTime = download.PhaseRemainingTime(),
            .phase = hasStalled ? "Waiting for the server..."
                                : PhaseKey(cNetPhases, static_cast<int>(phase)),
            .isInstalling = isFinished,
            .isIndeterminate = isFinished || hasStalled || phase == net::Phase_t::Connecting};
}

BrelkoProgressController::View_t BrelkoProgressController::View_t::Of(
    const IoaRgnProgress_t& transfer) {
    using Phase_t = thr::TransferPhase_t;
    const win::SmartCriticalSection_t lock(transfer.Lock());
    const Phase_t phase = transfer.Phase();
    const bool isEnd = phase == Phase_t::End;
    return {.percent = static_cast<int>(transfer.ExactPercentComplete()),
            .remainingTime = transfer.PhaseRemainingTime(),
            .phase = PhaseKey(cTransferPhases, static_cast<int>(phase)),
            .isInstalling = !isEnd,
            .isIndeterminate = isEnd || phase == Phase_t::WaitForDevice ||
                               phase == Phase_t::Delay || phase == cVerifying};
}

std::optional<BrelkoProgressController::View_t> BrelkoProgressController::look() const {
    std::shared_ptr<NetProgress_t> download;
    std::shared_ptr<IoaRgnProgress_t> transfer;
    {
        const std::lock_guard lock(mMutex);
        download = mNetProgress;
        transfer = mDeviceProgress;
    }
    if (download != nullptr) {
        return View_t::Of(*download);
    }
    return transfer != nullptr ? std::optional(View_t::Of(*transfer)) : std::nullopt;
}

void NetProgress_t::Update() const {
    mLatest = Clock_t::now();
    mController.update();
}

bool NetProgress_t::HasStalled() const {
    return Clock_t::now() - mLatest.load() > cLongPause;
}

void IoaRgnProgress_t::Update() const {
    mController.update();
}

std::shared_ptr<NetProgress_t> BrelkoProgressController::watchNewNetProgress() {
    auto progress = std::make_shared<NetProgress_t>(*this);
    watch(progress, nullptr);
    return progress;
}

std::shared_ptr<IoaRgnProgress_t> BrelkoProgressController::watchNewIoaRgnProgress() {
    auto progress = std::make_shared<IoaRgnProgress_t>(*this);
    watch(nullptr, progress);
    return progress;
}

void BrelkoProgressController::watch(std::shared_ptr<NetProgress_t> download,
                                     std::shared_ptr<IoaRgnProgress_t> transfer) {
    {
        const std::lock_guard lock(mMutex);
        mNetProgress = std::move(download);
        mDeviceProgress = std::move(transfer);
    }
    update();  // its first report may be long in coming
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
    const auto view = look();
    return view ? view->percent : 0;
}

std::wstring BrelkoProgressController::remainingTime() const {
    const auto view = look();
    return view ? view->remainingTime : std::wstring();
}

std::wstring BrelkoProgressController::completion() const {
    const auto view = look();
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
    const auto view = look();
    return view && *view->phase != '\0' ? Text(view->phase) : std::wstring();
}

bool BrelkoProgressController::isInstalling() const {
    const auto view = look();
    return view && view->isInstalling;
}

bool BrelkoProgressController::isIndeterminate() const {
    const auto view = look();
    return view && view->isIndeterminate;
}

}  // namespace app
