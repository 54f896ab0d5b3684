#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "firmwalder/program_run.h"
#include "firmwalder/window/error_report_window.h"

class QWidget;

namespace app {

class SAGProgressSheet;

// Asks and tells over the main window what concerns the program itself: its updates, and a crash of
// the run before. Belongs to the whole run.
class ProgramWindow_t : public ProgramWindowIntf_t {
public:
    // Questions wait as long as a device is being updated; that is asked on the main thread.
    ProgramWindow_t(QWidget& window, std::function<bool()> isUpdatingDevice);
    ~ProgramWindow_t() override;

    void offerReport(TSErrorReporter& reporter, const std::wstring& errorDescription) override;

    int alert(const std::wstring& message, const std::wstring& text,
              const std::vector<std::wstring>& buttons) override;
    bool acceptsOffer(const Offer_t& offer) override;
    void showChanges(const std::wstring& html) override;
    void startProgressWindow(UPDAutoUpdateController& update) override;
    void endProgressWindow() override;
    void terminate() override;

private:
    class ProgressWindow_t;

    template <typename Answer, typename Open>
    Answer waitForUser(Open open);
    std::pair<ReportChoice_t, std::wstring> askAboutReport(const ReportOffer_t& offer);

    QWidget& mWindow;
    const std::function<bool()> mIsUpdatingDevice;
    std::unique_ptr<ProgressWindow_t> mProgress;  // main thread only
};

}  // namespace app
