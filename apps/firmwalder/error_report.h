#pragma once

#include <string>
#include <vector>

#include "ERR/error_reporter.h"

namespace app {

class ErrorReportWindowIntf_t {
public:
    virtual ~ErrorReportWindowIntf_t() = default;
    // Lets the user decide about the report, or shows that there is a newer version
    // (`isLatestVersion`), and waits for the answer. The description may be empty.
    virtual void offerReport(TSErrorReporter& reporter, const std::wstring& errorDescription) = 0;
};

// Offers the user to report an error, unless the update server can't be asked whether this version
// is the newest. Waits for server and user, so it never runs on the main thread. Throws
// xml::Exception_t when the report can't be written.
class TSErrorReportController {
public:
    explicit TSErrorReportController(ErrorReportWindowIntf_t& window) : mWindow(window) {}

    void reportCrash();  // of the run before; the next start offers it if this can't
    void reportWithException(const base::except::Exception_t& exception,
                             const std::wstring& additionalInfo);
    void reportWithClientError(const err::ClientError_t& error);
    // The description is for the user; everything else goes into the report.
    void reportWithTitle(const std::wstring& title, const std::wstring& errorDescription,
                         const std::wstring& additionalInfo,
                         const std::vector<std::wstring>& filesToAttach = {});

private:
    bool offer(TSErrorReporter reporter, const std::wstring& errorDescription = {});

    ErrorReportWindowIntf_t& mWindow;
};

}  // namespace app
