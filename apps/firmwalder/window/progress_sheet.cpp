/*
 * A sheet with a text, a bar and a Cancel button that reports its end just once. `begin` ties it
 * to a window, connects the callback and opens it without waiting; the setters may then change it
 * until the user cancels or `dismiss` closes it.
 */
#include "firmwalder/window/progress_sheet.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "firmwalder/text.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr int cWidth = 420;

}  // namespace

SAGProgressSheet::SAGProgressSheet()
    : mMainText(Title("mMainText", {})),
      mProgressBar(new QProgressBar),
      mCancelButton(new QPushButton(Q(Text("Cancel")))) {
    setObjectName("mProgressSheet");
    setFixedWidth(ScaledWidth(cWidth, *this));
    mProgressBar->setTextVisible(false);
    mCancelButton->setObjectName("mCancelButton");
    mCancelButton->setAutoDefault(false);
    connect(mCancelButton, &QPushButton::clicked, this, &QDialog::reject);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(mMainText);
    layout->addWidget(mProgressBar);
    layout->addWidget(mCancelButton, 0, Qt::AlignRight);
}

void SAGProgressSheet::begin(QWidget* window, const std::wstring& text, bool canCancel,
                             std::function<void(SheetCode_t)> done) {
    // `setParent` without flags would make the sheet a plain child inside the window. The window
    // now owns it, so a sheet that is a member of something must be destroyed before the window
    // is.
    setParent(window, windowFlags() | Qt::Dialog);
    setMainText(text);
    mCancelButton->setEnabled(canCancel);
    // Single-shot, because `QDialog::done` emits `finished` again when a sheet that the user has
    // closed is dismissed afterwards.
    connect(
        this, &QDialog::finished, window,
        [done = std::move(done)](int code) { done(static_cast<SheetCode_t>(code)); },
        Qt::SingleShotConnection);
    open();
}

void SAGProgressSheet::dismiss() {
    // This is `QDialog::done`. It doesn't go through `reject`, so the callback can tell this end
    // from a cancel.
    done(SheetCode_t::Dismissed);
}

void SAGProgressSheet::setMainText(const std::wstring& text) {
    mMainText->setText(Q(text));
    setAccessibleName(Q(text));
}

void SAGProgressSheet::setProgressBarValue(double percent) {
    // The fraction is cut off, so 99.9 shows as 99 and the bar is full only at 100.
    mProgressBar->setValue(static_cast<int>(percent));
}

void SAGProgressSheet::startSpinningProgressBar() {
    // An empty range makes Qt show a bar that is busy without a value.
    mProgressBar->setRange(0, 0);
}

void SAGProgressSheet::stopSpinningProgressBar() {
    mProgressBar->setRange(0, 100);
}

void SAGProgressSheet::cancelButtonEnable() {
    mCancelButton->setEnabled(true);
}

void SAGProgressSheet::cancelButtonDisable() {
    mCancelButton->setEnabled(false);
}

}  // namespace app
