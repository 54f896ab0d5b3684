#pragma once

#include <optional>

#include "UPD/auto_update.h"
#include "firmwalder/error_report.h"
#include "firmwalder/installation.h"

// What a run with a window does beside its devices: it looks for a crash of the run before, sends
// and notes usage statistics, and keeps the program itself current.
namespace app {

// What the user is asked meanwhile. The functions are called from several worker threads, and may
// wait for the user.
class ProgramWindowIntf_t : public upd::AutoUpdateWindowIntf_t, public ErrorReportWindowIntf_t {};

// The new program would reach for the devices. So it is started when no installation runs, and none
// begins in this one afterwards.
class InstallerBetweenUpdates_t : public upd::AppInstallerIntf_t {
public:
    explicit InstallerBetweenUpdates_t(upd::AppInstallerIntf_t& installer)
        : mInstaller(installer) {}

    int SystemMinorVersion() const override { return mInstaller.SystemMinorVersion(); }
    bool Open(const std::wstring& archive) override;

private:
    upd::AppInstallerIntf_t& mInstaller;
    std::optional<NoInstallation_t> mHold;
};

// Called once the window can ask. Returns at once; the window must live as long as the program.
void BeginRun(ProgramWindowIntf_t& window);

// Called when the window is closed. Brings the usage statistics to an end if that takes no longer
// than a moment. Threads may still run behind it, so the program ends by `std::_Exit`, after
// base::system::ShutDown.
void EndRun();

}  // namespace app
