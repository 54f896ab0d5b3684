#include "firmwalder/error_report.h"

#include "ERR/crash_log.h"

namespace app {

void TSErrorReportController::reportCrash() {
    if (!offer(TSErrorReporter())) {
        err::DeleteExistingCrashLog();  // the next start sees it as a new one
    }
}

void TSErrorReportController::reportWithException(const base::except::Exception_t& exception,
                                                  const std::wstring& additionalInfo) {
    offer(TSErrorReporter(exception, additionalInfo));
}

void TSErrorReportController::reportWithClientError(const err::ClientError_t& error) {
    offer(TSErrorReporter(error));
}

void TSErrorReportController::reportWithTitle(const std::wstring& title,
                                              const std::wstring& errorDescription,
                                              const std::wstring& additionalInfo,
                                              const std::vector<std::wstring>& filesToAttach) {
    offer(TSErrorReporter(title, additionalInfo, filesToAttach), errorDescription);
}

// False when the user was not asked.
bool TSErrorReportController::offer(TSErrorReporter reporter,
                                    const std::wstring& errorDescription) {
    if (!reporter.isVersionVerifiable()) {
        return false;
    }
    mWindow.offerReport(reporter, errorDescription);
    return true;
}

}  // namespace app
