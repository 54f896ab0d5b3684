#pragma once

#include <optional>

#include "THR/cancel.h"
#include "plat/awake.h"
#include "plat/process.h"

// A device that gets only a part of its software may never start again. So everything that would
// end the program or reach for the device waits here until the update in hand is over.
namespace app {

// Lives while one update goes onto a device. A signal to end is answered with a line, and takes
// effect in the destructor. The computer is kept from going to sleep. Its thread must not wait for
// the main thread meanwhile, which may be waiting for it.
class Installation_t {
public:
    Installation_t();  // waits as long as a NoInstallation_t lives
    ~Installation_t();
    Installation_t(const Installation_t&) = delete;
    Installation_t& operator=(const Installation_t&) = delete;

private:
    std::optional<plat::Uninterrupted> mSignals;
    std::optional<plat::KeptAwake> mAwake;
};

// Waits until the running installation is over. No other begins while it lives.
class NoInstallation_t {
public:
    NoInstallation_t();
    ~NoInstallation_t();
    NoInstallation_t(const NoInstallation_t&) = delete;
    NoInstallation_t& operator=(const NoInstallation_t&) = delete;
};

// Lives while a unit has not answered the announcement of a region, which it may never do. This is
// the only wait that the user can end, by asking a second time that the program end. The flag is
// set then; it is clear again afterwards.
class UnansweredAnnouncement_t {
public:
    explicit UnansweredAnnouncement_t(thr::CancelRequested_t& isGivenUp);
    ~UnansweredAnnouncement_t();
    UnansweredAnnouncement_t(const UnansweredAnnouncement_t&) = delete;
    UnansweredAnnouncement_t& operator=(const UnansweredAnnouncement_t&) = delete;
};

bool IsInstalling();

enum class EndAnswer_t {
    Granted,        // no installation runs
    Refused,        // the device is taking its software
    AskAgain,       // the device is silent; the next request ends the wait for it
    WaitIsGivenUp,  // the installation is about to fail
};
// What becomes of the user's request that the program end. Signals count as such requests, too.
// Two that come within a moment count as one.
EndAnswer_t RequestEnd();

// Makes `exit` on the calling thread, and `_exit` on any, wait for the running installation and
// then end the process at once: `exit` as a failure, whatever its status is. Libraries call them
// when they lose the display or the session.
void HoldExitDuringInstallations();

}  // namespace app
