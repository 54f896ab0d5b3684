#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "ERR/client_error.h"
#include "base/except.h"

// Writes one error report and sends it to the maker.
//
//     TSErrorReporter reporter;  // about a crash of the run before this one
//     if (reporter.isVersionVerifiable() && reporter.isLatestVersion()) {
//         reporter.sendReportWithUserDescription(whatTheUserWrote);
//     }
class TSErrorReporter {
public:
    // For the crash that err::DetectCrashLogAtStart found.
    TSErrorReporter();
    // Writes a report at once, which lies there until it is sent or removed. Throws
    // xml::Exception_t when that cannot be done.
    TSErrorReporter(const base::except::Exception_t& exception, const std::wstring& additionalInfo);
    explicit TSErrorReporter(const err::ClientError_t& error);
    TSErrorReporter(const std::wstring& title, const std::wstring& additionalInfo,
                    const std::vector<std::wstring>& filesToAttach = {});

    // Sends a report without asking the user, if the update server can be reached.
    static void reportWithTitle(const std::wstring& title, const std::wstring& additionalInfo,
                                const std::vector<std::wstring>& filesToAttach);

    // Asks the update server for a newer release. False when there was no answer. It blocks, so
    // never call it on the main thread.
    bool isVersionVerifiable();
    bool isLatestVersion() const { return mIsLatestVersion; }  // as far as we know
    bool isAboutCrash() const { return mIsAboutCrash; }
    bool hasErrorReportXml() const { return mHasErrorReportXml; }

    // Returns at once; the report is sent meanwhile. If it does not arrive and was about a crash,
    // the next start offers that again.
    void sendReportWithUserDescription(const std::wstring& description);
    void postXMLFile();
    void deleteExistingCrashLog();  // the next start offers the crash again
    void removeReport();

private:
    std::optional<std::wstring> finishedReport(const std::wstring& description) const;
    void upload(const std::wstring& report) const;
    std::wstring mailSubject() const;

    std::wstring mFileName;  // of the source, or a title
    unsigned short mLineNum = 0;
    std::wstring mExtraInfo;
    std::vector<std::wstring> mFilesToAttach;
    bool mIsAboutCrash = false;
    bool mHasErrorReportXml = false;
    bool mIsLatestVersion = true;
};

namespace err {

// What went wrong, for people: the reason and the stack behind the information that is given.
std::wstring ExceptionText(const base::except::Exception_t& exception,
                           const std::wstring& additionalInfo);

std::wstring ReportSubject();  // program and version

// Removes a report and posts it. False when it did not arrive; if it was about a crash, the next
// start offers that again. Without an address for reports, the user is told so.
bool PostReport(const std::wstring& path, const std::wstring& subject, bool isAboutCrash);

// Waits until every report that is on its way has been sent. False when the time was too short. The
// end of the program waits by itself.
bool FinishUploads(std::chrono::milliseconds limit);

}  // namespace err
