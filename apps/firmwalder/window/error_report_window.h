#pragma once

#include <QDialog>
#include <functional>
#include <string>

namespace app {

enum class ReportChoice_t { Report, ReportLater, DontReport };

struct ReportOffer_t {
    std::wstring errorDescription;  // may be empty
    bool isAboutCrash = false;      // of the run before
    bool canWait = false;           // a report that is already written can't be postponed
};

// Lets the user decide what becomes of an error report, and describe what happened. Shown over the
// window; returns at once, and the answer comes by the function.
void showErrorReport(QWidget* window, const ReportOffer_t& offer,
                     std::function<void(ReportChoice_t, const std::wstring& description)> done);

// Shown instead of an error report when the program is not the newest version: tells where to get
// that. Returns at once.
void showUpdatesNotice(QWidget* window, std::function<void()> done);

}  // namespace app
