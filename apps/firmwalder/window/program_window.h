#pragma once

#include <memory>

#include "firmwalder/program_run.h"

class QWidget;

namespace app {

class SAGProgressSheet;

// Asks and tells over the main window what concerns the program itself: its updates, and a crash of
// the run before. Belongs to the whole run.
class ProgramWindow_t : public ProgramWindowIntf_t {
public:
    explicit ProgramWindow_t(QWidget& window);
    ~ProgramWindow_t() override;

    void OfferCrashReport(TSErrorReporter& reporter) override;

    int Alert(const std::wstring& message, const std::wstring& text,
              const std::vector<std::wstring>& buttons) override;
    bool AcceptsOffer(const Offer_t& offer) override;
    void ShowChanges(const std::wstring& html) override;
    void startProgressWindow(UPDAutoUpdateController& update) override;
    void endProgressWindow() override;
    void Terminate() override;

private:
    class ProgressWindow_t;

    QWidget& mWindow;
    std::unique_ptr<ProgressWindow_t> mProgress;  // main thread only
};

}  // namespace app
