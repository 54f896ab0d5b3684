/*
 * Turns the state of a running transfer into calls on a progress dialog. The constructor begins
 * the dialog, blanks its three lines and runs `Update` once. Each `Update` first reports a change
 * of phase, then writes either the completion or, in the phase `End`, the closing texts. The
 * direction given at construction picks between the texts for sending and for receiving.
 */
#include "DXH/transfer/ioa_progress_adapter.h"

#include <algorithm>

#include "DXH/impl/text.h"

namespace dxh {

namespace {

// The first seconds of a phase say little about the rest.
constexpr win::Duration_t cUncertainTime = 5000;
constexpr int cWordlessPhase = 15;  // only its percentage is shown

// When a phase ends a step of the operation: before its text is shown, or behind.
enum class Mark_t { None, Before, Behind };

struct PhaseText_t {
    int phase;
    const char* sending;
    const char* receiving;
    Mark_t mark = Mark_t::None;
};
// Searched by phase number, so the order of the rows is free. A phase without a row, such as 11,
// leaves the phase line as it was.
constexpr PhaseText_t cPhaseTexts[] = {
    {0, "IDS_DXH_15", "IDS_DXH_15"},
    {1, "IDS_DXH_18", "IDS_DXH_18"},
    {2, "IDS_DXH_17", "IDS_DXH_17"},
    {3, "IDS_DXH_130", "IDS_DXH_130"},
    {4, "IDS_DXH_131", "IDS_DXH_131", Mark_t::Behind},
    {5, "IDS_DXH_79", "IDS_DXH_80"},
    {6, "IDS_DXH_27", "IDS_DXH_28"},
    {7, "IDS_DXH_25", "IDS_DXH_26"},
    {8, "IDS_DXH_21", "IDS_DXH_22"},
    {9, "IDS_DXH_23", "IDS_DXH_24"},
    {10, "IDS_DXH_123", "IDS_DXH_123", Mark_t::Before},
    {12, "IDS_DXH_123", "IDS_DXH_123", Mark_t::Before},
    {13, "IDS_DXH_131", "IDS_DXH_131"},
    {14, "IDS_DXH_136", "IDS_DXH_136"},
    {15, "IDS_DXH_123", "IDS_DXH_123", Mark_t::Before},
};

}  // namespace

IOAProgressAdapter_t::IOAProgressAdapter_t(tui::ProgressDlgIntf_t& dialog,
                                           XferDirection_t direction,
                                           const std::wstring& deviceName)
    : mDialog(dialog), mDirection(direction) {
    mDialog.Begin();
    SetProgressTitle(deviceName);
    for (const int line : {tui::gcPhaseLine, tui::gcResultLine, tui::gcProgressLine}) {
        mDialog.SetItemText(line, {});
    }
    // Shows the present state at once. In a constructor this virtual call runs the version of this
    // class, even for a derived object.
    Update();
}

void IOAProgressAdapter_t::SetProgressTitle(const std::wstring& deviceName) const {
    const bool isSending = mDirection == XferDirection_t::ToDevice;
    mDialog.SetTitle(Text(isSending ? "IDS_DXH_82" : "IDS_DXH_83", deviceName));
}

void IOAProgressAdapter_t::Update() const {
    constexpr int cAtOnce = 0;
    // A wait time of 0 makes this a mere query, so that `Update` doesn't hold up its caller until
    // the next phase.
    if (PhaseChanged().Wait(PhaseChanged().Bit(), cAtOnce) != 0) {
        ReportPhaseChange();
    }
    // `Finish` blanks the phase line, so it has to come after `ReportPhaseChange`, which may write
    // to it.
    if (Phase() == thr::TransferPhase_t::End) {
        Finish();
    } else {
        ReportCompletion();
    }
}

void IOAProgressAdapter_t::ReportPhaseChange() const {
    const auto text =
        std::ranges::find(cPhaseTexts, static_cast<int>(Phase()), &PhaseText_t::phase);
    if (text == std::end(cPhaseTexts)) {
        return;
    }
    // Phase 10 marks first and then shows its text; phase 4 shows its text and then marks.
    if (text->mark == Mark_t::Before) {
        mDialog.Mark();
    }
    const bool isSending = mDirection == XferDirection_t::ToDevice;
    mDialog.SetItemText(tui::gcPhaseLine, Text(isSending ? text->sending : text->receiving));
    if (text->mark == Mark_t::Behind) {
        mDialog.Mark();
    }
}

void IOAProgressAdapter_t::ReportCompletion() const {
    // The cast drops the fraction: 99.6 is shown as 99, and 0.6 counts as less than 1 below.
    const auto percent = static_cast<unsigned int>(ExactPercentComplete());
    mDialog.SetPercent(percent);
    // Stays empty in the wordless phase, which clears what an earlier phase left on the line.
    std::wstring text;
    if (Phase() == thr::TransferPhase_t::WaitForDevice) {
        text = Text("IDS_DXH_31");
    } else if (static_cast<int>(Phase()) != cWordlessPhase) {
        // At 40 percent, a phase time of 5000 still gives the percentage alone, and 5001 adds the
        // remaining time. Below 1 percent the time is left out however long the phase has run.
        const bool isUncertain = percent < 1 || PhaseElapsedTime() <= cUncertainTime;
        text = isUncertain ? Text("IDS_DXH_PERCENT_COMPLETE", percent)
                           : Text("IDS_DXH_TIME_REMAINING", percent, PhaseRemainingTime());
    }
    mDialog.SetItemText(tui::gcProgressLine, text);
}

void IOAProgressAdapter_t::Finish() const {
    const bool isSending = mDirection == XferDirection_t::ToDevice;
    mDialog.SetItemText(tui::gcPhaseLine, {});
    mDialog.SetTitle(Text("IDS_DXH_12"));
    mDialog.SetItemText(tui::gcResultLine, Text(isSending ? "IDS_DXH_13" : "IDS_DXH_14"));
    mDialog.SetItemText(tui::gcProgressLine, {});
    mDialog.End();
}

}  // namespace dxh
