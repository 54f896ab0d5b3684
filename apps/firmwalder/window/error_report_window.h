#pragma once

#include <QDialog>
#include <functional>
#include <string>

namespace app {

enum class ReportChoice_t { Report, ReportLater, DontReport };

// Lets the user decide what becomes of an error report, and describe what happened. Both are shown
// over the window and return at once; the answer comes by the function.
//
// `errorDescription` may be empty. A report that is already written can't be postponed.
void showErrorReport(QWidget* window, const std::wstring& errorDescription, bool canWait,
                     std::function<void(ReportChoice_t, const std::wstring& description)> done);

// Shown instead when the program is not the newest version: tells where to get that.
void showUpdatesNotice(QWidget* window, std::function<void()> done);

}  // namespace app
