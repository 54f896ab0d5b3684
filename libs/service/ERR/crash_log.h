#pragma once

#include <string>

#include "ERR/client_error.h"

// Finds what a crash of an earlier run left behind, and makes a report of it that can be sent.
// plat/crash.h writes what is found here.
namespace err {

// True when the newest crash of this program has not been seen yet. The call marks it as seen.
bool DetectCrashLogAtStart();
// Marks the crash as unseen, so that the next start reports it again.
void DeleteExistingCrashLog();
// The crash that was seen last, by the name of its text; empty without any. It can be remembered
// again after it was deleted.
std::wstring SeenCrashLog();
bool RememberAsSeen(const std::wstring& name);

// While a server or the user is asked about the crash that was seen last, it does not count as
// seen: whatever ends the program meanwhile, the next start offers it.
class UnseenCrash_t {
public:
    explicit UnseenCrash_t(bool isAboutCrash = true);
    ~UnseenCrash_t();
    UnseenCrash_t(const UnseenCrash_t&) = delete;
    UnseenCrash_t& operator=(const UnseenCrash_t&) = delete;

    void Stay() { mName.clear(); }

private:
    std::wstring mName;
};

// Path of the newest crash's own text, seen or not; empty without any.
std::wstring NewestCrashLog();

// What a report tells besides the error itself.
struct ReportDetails_t {
    std::wstring sourceFile;
    unsigned short line = 0;
    std::wstring userDescription;
    Attachments_t attachments;
};

// Where a report waits until it is sent. Makes the folder.
std::wstring ErrorReportPath();

// Makes the report that is to be sent. If there is one already, it is about another error than a
// crash: the new one takes its place and has the attachments. Otherwise it is about the crash that
// was seen last, and has its text. False when there is none, or the report cannot be written.
bool CrashLogToXmlConverter(const ReportDetails_t& details);

// Writes a crash's own text as a report, whatever bytes it holds. False when one of the files
// cannot be used.
bool WriteCrashReport(const std::wstring& crashLog, const ReportDetails_t& details,
                      const std::wstring& target);

}  // namespace err
