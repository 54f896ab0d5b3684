#pragma once

#include "ERR/error_reporter.h"
#include "UPD/auto_update.h"

// What a run with a window does beside its devices: it looks for a crash of the run before, sends
// and notes usage statistics, and keeps the program itself current.
namespace app {

// What the user is asked meanwhile. The functions are called from several worker threads, and may
// wait for the user.
class ProgramWindowIntf_t : public upd::AutoUpdateWindowIntf_t {
public:
    // Offers to report that crash, or shows that there is a newer version (`isLatestVersion`).
    virtual void OfferCrashReport(TSErrorReporter& reporter) = 0;
};

// Called once the window can ask. Returns at once; the window must live as long as the program.
void BeginRun(ProgramWindowIntf_t& window);

// Called when the window is closed. May take some seconds. Threads may still run behind it, so the
// program ends by `std::_Exit`, after base::system::ShutDown.
void EndRun();

}  // namespace app
