#pragma once

#include <functional>
#include <string>

#include "firmwalder/window/pages.h"
#include "firmwalder/window/sheets.h"

class QLabel;
class QProgressBar;
class QPushButton;

namespace app {

// Shows over a window how far something is. Belongs to the main thread.
class SAGProgressSheet : public Cancellable {
public:
    SAGProgressSheet();

    // `done` is told whether the user has cancelled or the program has dismissed the sheet.
    void begin(QWidget* window, const std::wstring& text, bool canCancel,
               std::function<void(SheetCode_t)> done);
    void dismiss();

    void setMainText(const std::wstring& text);
    void setProgressBarValue(double percent);
    void startSpinningProgressBar();  // while nobody knows how long it takes
    void stopSpinningProgressBar();
    void cancelButtonEnable();
    void cancelButtonDisable();

private:
    QLabel* mMainText;
    QProgressBar* mProgressBar;
    QPushButton* mCancelButton;
};

}  // namespace app
