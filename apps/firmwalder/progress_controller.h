#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "NET/binary_http_file.h"
#include "THR/progress.h"

// What the user sees of a download or an installation.
namespace app {

class BrelkoProgressController;

// The progress of a worker, which tells the controller about each change.
class NetProgress_t : public net::Progress_t {
public:
    explicit NetProgress_t(BrelkoProgressController& controller) : mController(controller) {}
    void Update() const override;
    // Nothing has come for so long that the remaining time means nothing.
    bool HasStalled() const;

private:
    using Clock_t = std::chrono::steady_clock;

    BrelkoProgressController& mController;
    mutable std::atomic<Clock_t::time_point> mLatest = Clock_t::now();
};

class IoaRgnProgress_t : public thr::PhasedProgress_t<thr::TransferPhase_t> {
public:
    explicit IoaRgnProgress_t(BrelkoProgressController& controller) : mController(controller) {}
    void Update() const override;

private:
    BrelkoProgressController& mController;
};

// Shows one progress at a time; a worker asks for a new one and reports into it. Any thread may ask
// for the values. Without a progress they are empty, false or 0.
class BrelkoProgressController {
public:
    std::shared_ptr<NetProgress_t> watchNewNetProgress();
    std::shared_ptr<IoaRgnProgress_t> watchNewIoaRgnProgress();

    // Called on the main thread after changes; of changes in quick succession the last one counts.
    void onUpdate(std::function<void()> observer) { mObserver = std::move(observer); }
    void update();  // from any thread; does not wait

    int value() const;  // percent
    std::wstring remainingTime() const;
    std::wstring completion() const;  // "12 percent complete, 3 min remaining"
    std::wstring phase() const;
    bool isInstalling() const;     // the device must not be disturbed
    bool isIndeterminate() const;  // nobody knows how long it takes

private:
    struct View_t;
    std::optional<View_t> look() const;
    void watch(std::shared_ptr<NetProgress_t> download, std::shared_ptr<IoaRgnProgress_t> transfer);

    mutable std::mutex mMutex;  // of what is watched
    std::shared_ptr<NetProgress_t> mNetProgress;
    std::shared_ptr<IoaRgnProgress_t> mDeviceProgress;
    std::function<void()> mObserver;
    std::atomic<bool> mIsUpdatePending = false;
};

}  // namespace app
