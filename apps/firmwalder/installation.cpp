#include "firmwalder/installation.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "base/metadata.h"
#include "firmwalder/text.h"
#include "plat/utf8.h"

namespace app {

namespace {

using Clock_t = std::chrono::steady_clock;

// A double click, or a signal that is sent to the program and to its group, is one request.
constexpr std::chrono::milliseconds cOneRequest(250);

struct Shared_t {
    std::mutex mutex;  // of all below
    std::condition_variable changed;
    bool isInstalling = false;
    int holds = 0;                                    // living NoInstallation_t
    std::optional<Clock_t::time_point> firstRequest;  // to end, during the running installation
    thr::CancelRequested_t* announcement = nullptr;
};

// The process whose end waits for installations; 0 for none.
std::atomic<int> gHeldProcess = 0;

Shared_t& Shared() {
    static auto& shared = *new Shared_t;
    return shared;
}

const char* LineFor(EndAnswer_t answer) {
    switch (answer) {
        case EndAnswer_t::AskAgain:
            return "The device has not answered yet. Interrupt again";
        case EndAnswer_t::WaitIsGivenUp:
            return "Giving up waiting for the device.";
        default:
            return "The program ends when this update is over.";
    }
}

// A terminal that goes away says so more than once, and nobody is left who wants to give up.
void AnswerSignal(plat::Uninterrupted::Request request) {
    const bool isWanted = request == plat::Uninterrupted::Request::End;
    const std::wstring line = Text(LineFor(isWanted ? RequestEnd() : EndAnswer_t::Refused));
    std::fprintf(stderr, "\n%s\n", plat::ReadableUtf8(line).c_str());
}

void BeginHold() {
    std::unique_lock lock(Shared().mutex);
    ++Shared().holds;
    Shared().changed.wait(lock, [] { return !Shared().isInstalling; });
}

}  // namespace

Installation_t::Installation_t() {
    {
        std::unique_lock lock(Shared().mutex);
        Shared().changed.wait(lock, [] { return Shared().holds == 0 && !Shared().isInstalling; });
        Shared().isInstalling = true;
        Shared().firstRequest.reset();
    }
    mSignals.emplace(AnswerSignal);
    mAwake.emplace(plat::ReadableUtf8(base::system::AppMetaData().productName),
                   plat::ReadableUtf8(Text("A device is being updated.")));
}

Installation_t::~Installation_t() {
    mSignals.reset();
    const std::scoped_lock lock(Shared().mutex);
    Shared().isInstalling = false;
    Shared().changed.notify_all();
}

NoInstallation_t::NoInstallation_t() {
    BeginHold();
}

NoInstallation_t::~NoInstallation_t() {
    const std::scoped_lock lock(Shared().mutex);
    --Shared().holds;
    Shared().changed.notify_all();
}

UnansweredAnnouncement_t::UnansweredAnnouncement_t(thr::CancelRequested_t& isGivenUp) {
    const std::scoped_lock lock(Shared().mutex);
    Shared().announcement = &isGivenUp;
}

UnansweredAnnouncement_t::~UnansweredAnnouncement_t() {
    const std::scoped_lock lock(Shared().mutex);
    std::exchange(Shared().announcement, nullptr)->Clear();
}

bool IsInstalling() {
    const std::scoped_lock lock(Shared().mutex);
    return Shared().isInstalling;
}

EndAnswer_t RequestEnd() {
    Shared_t& shared = Shared();
    const std::scoped_lock lock(shared.mutex);
    if (!shared.isInstalling) {
        return EndAnswer_t::Granted;
    }
    const auto now = Clock_t::now();
    shared.firstRequest = shared.firstRequest.value_or(now);
    const bool isRepeated = now - *shared.firstRequest > cOneRequest;
    if (shared.announcement == nullptr) {
        return EndAnswer_t::Refused;
    }
    if (!isRepeated) {
        return EndAnswer_t::AskAgain;
    }
    shared.announcement->Set();
    return EndAnswer_t::WaitIsGivenUp;
}

// `exit` destroys what belongs to its thread first, before anything that the installation may still
// use. A function of `atexit` would come after the static objects that were made later than it. The
// worker uses such objects at all times, so none of them is destroyed at all.
void HoldExitDuringInstallations() {
    struct Hold_t {
        ~Hold_t() {
            BeginHold();
            std::fflush(nullptr);
            std::_Exit(EXIT_FAILURE);
        }
    };
    thread_local const Hold_t hold;
    gHeldProcess = plat::ProcessId();
}

}  // namespace app

// Qt's plugin for Wayland ends the program by this function when the desktop is gone, which leaves
// no destructor a chance. The plugin finds this one before that of the system, since the program
// exports its functions. A forked child has no installation that it could wait for.
extern "C" [[noreturn]] void _exit(int status) {
    if (app::gHeldProcess == plat::ProcessId()) {
        app::BeginHold();
    }
    std::_Exit(status);
}
