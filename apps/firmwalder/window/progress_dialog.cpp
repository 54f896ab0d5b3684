/*
 * Drives the one progress window that library code shares. `ProgressDialog_t` passes on what a
 * library reports, from any thread, to the shared controller, which takes texts and percentages to
 * the main thread and waits there for the widgets. The other way, a cancel by the user only sets
 * an atomic flag, which the working code has to ask for. The window is hidden and shown again
 * rather than made anew, so its texts and the state of its bar outlast one piece of work.
 */
#include "firmwalder/window/progress_dialog.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "firmwalder/text.h"
#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr int cWidth = 420;

}  // namespace

ProgressDialogController& ProgressDialogController::sharedController() {
    // Widgets must be created on the main thread, whichever thread asks first. The controller is
    // never deleted.
    static auto& controller = *OnMainThread([] { return new ProgressDialogController; });
    return controller;
}

ProgressDialogController::ProgressDialogController()
    : mTextfield1(Title("mTextfield1", {})),
      mTextfield2(Label("mTextfield2", {})),
      mProgressIndicator(new QProgressBar),
      mCancelButton(new QPushButton(Q(Text("Cancel")))) {
    mWindow.setObjectName("ProgressDialog");
    mWindow.setWindowModality(Qt::ApplicationModal);
    mWindow.setMinimumWidth(ScaledWidth(cWidth, mWindow));
    mProgressIndicator->setObjectName("mProgressIndicator");
    mProgressIndicator->setTextVisible(false);
    mCancelButton->setObjectName("mCancelButton");
    // Otherwise Return could press Cancel, as buttons in a dialog are automatic defaults.
    mCancelButton->setAutoDefault(false);
    QObject::connect(mCancelButton, &QPushButton::clicked, [this] { abortProgress(); });
    // Closing the window is a wish to cancel, too.
    QObject::connect(&mWindow, &QDialog::rejected, [this] { mIsFinished = true; });
    auto* layout = new QVBoxLayout(&mWindow);
    layout->addWidget(mTextfield1);
    layout->addWidget(mTextfield2);
    auto* row = new QHBoxLayout;
    row->addWidget(mProgressIndicator, 1);
    row->addWidget(mCancelButton);
    layout->addLayout(row);
}

void ProgressDialogController::setTitle(const std::wstring& text, int index) {
    QLabel* line = index == tui::gcPhaseLine                                    ? mTextfield1
                   : index == tui::gcResultLine || index == tui::gcProgressLine ? mTextfield2
                                                                                : nullptr;
    // An unknown line ends here, without a trip to the main thread.
    if (line != nullptr) {
        OnMainThread([&] { line->setText(Q(text)); });
    }
}

std::wstring ProgressDialogController::title() const {
    return OnMainThread([this] { return mTextfield2->text().toStdWString(); });
}

void ProgressDialogController::setProgress(int percent) {
    // Only a change goes to the main thread, where the caller would have to wait: 12, 12, 13 make
    // two trips, not three.
    if (mProgress.exchange(percent) != percent) {
        OnMainThread([&] { mProgressIndicator->setValue(percent); });
    }
}

void ProgressDialogController::abortProgress() {
    // Set here too, so that the wish counts even if `reject` should emit no signal.
    mIsFinished = true;
    mWindow.reject();
}

void ProgressDialogController::hideProgressText() {
    mTextfield2->hide();
}

void ProgressDialogController::showProgressText() {
    mTextfield2->show();
}

bool ProgressDialogController::isIndefinite() const {
    // Qt shows a busy bar when minimum and maximum are both 0.
    return mProgressIndicator->maximum() == 0;
}

void ProgressDialogController::startIndefiniteProgress() {
    // If the bar is already indefinite, nothing changes: a second line left visible by
    // `startIndefiniteProgressShowAllText` stays visible.
    if (!isIndefinite()) {
        startIndefiniteProgressShowAllText();
        hideProgressText();
    }
}

void ProgressDialogController::startIndefiniteProgressShowAllText() {
    mProgressIndicator->setRange(0, 0);
}

void ProgressDialogController::startIndefiniteProgressAndClearText() {
    setTitle({}, tui::gcPhaseLine);
    setTitle({}, tui::gcResultLine);
    startIndefiniteProgressShowAllText();
}

void ProgressDialogController::stopIndefiniteProgress() {
    mProgressIndicator->setRange(0, 100);
    // `mProgress` has gone on counting meanwhile: if the bar became indefinite at 30 and 40 was
    // reported since, it comes back at 40. The value follows the range, since a new range may
    // reset the bar.
    mProgressIndicator->setValue(mProgress);
    showProgressText();
}

void ProgressDialogController::hideCancel() {
    mCancelButton->hide();
}

void ProgressDialogController::showCancel() {
    mCancelButton->show();
}

void ProgressDialogController::enableCancel() {
    mCancelButton->setEnabled(true);
}

void ProgressDialogController::disableCancel() {
    mCancelButton->setEnabled(false);
}

void ProgressDialog_t::SetItemText(int line, const std::wstring& text) {
    // Kept for later, since progress overwrites the result in the same line. After "All sent" and
    // "12 percent", an empty progress text brings "All sent" back.
    if (line == tui::gcResultLine) {
        mResult = text;
    }
    const bool isNothingToTell = line == tui::gcProgressLine && text.empty();
    ProgressDialogController::sharedController().setTitle(isNothingToTell ? mResult : text, line);
}

void ProgressDialog_t::SetPercent(unsigned int percent) {
    ProgressDialogController::sharedController().setProgress(static_cast<int>(percent));
}

void ProgressDialog_t::SetTitle(const std::wstring& title) {
    OnMainThread(
        [&] { ProgressDialogController::sharedController().window().setWindowTitle(Q(title)); });
}

void ProgressDialog_t::Begin() {
    OnMainThread([] {
        auto& controller = ProgressDialogController::sharedController();
        // A cancel from earlier work would otherwise end this work at once.
        controller.setIsFinished(false);
        // This calls `OnMainThread` from the main thread, so such nested calls must run directly.
        controller.setProgress(0);
        controller.window().show();
    });
}

void ProgressDialog_t::End() {
    // Hiding is no rejection, so the end of the work doesn't look like a cancel.
    OnMainThread([] { ProgressDialogController::sharedController().window().hide(); });
}

}  // namespace app
