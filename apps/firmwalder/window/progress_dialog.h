#pragma once

#include <QDialog>
#include <atomic>
#include <string>

#include "TUI/progress_dialog.h"
#include "firmwalder/window/pages.h"

class QLabel;
class QProgressBar;
class QPushButton;

namespace app {

// The window that the libraries share for long work: two lines of text, a bar and a button to
// cancel.
//
// Texts and progress may be set by any thread, which waits until they are shown. Everything else
// belongs to the main thread.
class ProgressDialogController {
public:
    static ProgressDialogController& sharedController();

    // The phase is the first line; result and progress share the second. Others are ignored.
    void setTitle(const std::wstring& text, int index);
    std::wstring title() const;  // the second line
    void setProgress(int percent);
    int progress() const { return mProgress; }

    // Whether the user has cancelled.
    bool isFinished() const { return mIsFinished; }
    void setIsFinished(bool isFinished) { mIsFinished = isFinished; }
    void abortProgress();  // what the button does

    void hideProgressText();  // the second line
    void showProgressText();

    // Shows a bar without a percentage, while nobody knows how long it takes.
    void startIndefiniteProgress();  // hides the second line
    void startIndefiniteProgressShowAllText();
    void startIndefiniteProgressAndClearText();
    void stopIndefiniteProgress();

    void hideCancel();  // the bar takes its room
    void showCancel();
    void enableCancel();
    void disableCancel();

    QDialog& window() { return mWindow; }

private:
    ProgressDialogController();
    bool isIndefinite() const;

    Cancellable mWindow;
    QLabel* mTextfield1;
    QLabel* mTextfield2;
    QProgressBar* mProgressIndicator;
    QPushButton* mCancelButton;
    std::atomic<int> mProgress = 0;
    std::atomic<bool> mIsFinished = false;
};

// Shows the progress of library code in that window, from `Begin` to `End`.
class ProgressDialog_t : public tui::ProgressDlgIntf_t {
public:
    void SetItemText(int line, const std::wstring& text) override;
    void SetPercent(unsigned int percent) override;
    void SetTitle(const std::wstring& title) override;

    void Begin() override;
    void Mark() override {}  // one bar is enough for all steps
    void End() override;

private:
    std::wstring mResult;  // stands in the second line when there is no progress to tell
};

}  // namespace app
