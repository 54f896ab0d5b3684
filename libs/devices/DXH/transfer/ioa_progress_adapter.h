#pragma once

#include "DXH/device.h"
#include "TUI/progress_dialog.h"

namespace dxh {

// Shows a transfer in a progress dialog, which must outlive this object and accept calls from the
// transfer's thread.
class IOAProgressAdapter_t : public TransferProgress_t {
public:
    IOAProgressAdapter_t(tui::ProgressDlgIntf_t& dialog, XferDirection_t direction,
                         const std::wstring& deviceName);

    void SetProgressTitle(const std::wstring& deviceName) const;
    void Update() const override;

    // The three parts of `Update`.
    void ReportPhaseChange() const;
    void ReportCompletion() const;
    void Finish() const;

private:
    tui::ProgressDlgIntf_t& mDialog;
    XferDirection_t mDirection;
};

}  // namespace dxh
