/*
 * Makes a report about a crash or another error and mails it on a thread of its own. Reports pass
 * through one file at ErrorReportPath: finishedReport prepares it, lets CrashLogToXmlConverter
 * fill it and takes the text out again, and upload hands that text to Post. Uploads_t counts the
 * running threads, so that the end of the program can wait for them. While a server is asked about
 * a crash, UnseenCrash_t keeps the crash unseen, and only an answer marks it as seen again.
 */
#include "ERR/error_reporter.h"

#include <condition_variable>
#include <mutex>

#include "ERR/crash_log.h"
#include "ERR/mail_dispatch.h"
#include "ERR/map_products.h"
#include "GLO/blackbox.h"
#include "UPD/application_update.h"
#include "UPD/part_number.h"
#include "UPD/server_session.h"
#include "WIN/desktop.h"
#include "WIN/files/file_operations.h"
#include "XML/error.h"
#include "base/files/path.h"
#include "base/resource.h"
#include "base/shutdown.h"
#include "plat/fs.h"
#include "plat/thread.h"
#include "plat/utf8.h"

using base::file::PathComponents_t;
using base::system::AppMetaData;

namespace {

constexpr win::Duration_t cUploadTimeout = 60000;
// When this runs out, the program ends with reports still under way. A crash among them has no
// record at that moment, so the next start offers it.
constexpr std::chrono::seconds cPatienceAtEnd(20);

void WriteReport(const std::string& content) {
    const std::wstring path = err::ErrorReportPath();
    if (const auto error = plat::fs::WriteFile(base::file::SystemPath(path), content)) {
        throw xml::Exception_t(__FILE__, __LINE__,
                               path + plat::ReadableWide(": " + error.message()));
    }
}

std::wstring MapProductsText() {
    return L"\n\nInstalled Map Products:\n\n" + err::ProductsString();
}

err::Attachments_t Attachments(const std::vector<std::wstring>& paths) {
    err::Attachments_t attachments;
    for (const std::wstring& path : paths) {
        // A file that has gone since it was named is left out, and the report goes without it.
        if (win::FileExists(path)) {
            attachments.push_back({{}, path});
        }
    }
    return attachments;
}

// Its place is free for the next report from then on.
std::wstring TakeReport(const std::wstring& path) {
    std::string content;
    plat::fs::ReadFile(base::file::SystemPath(path), content);
    plat::fs::Remove(base::file::SystemPath(path));
    return plat::ReadableWide(content);
}

void SayThatNothingIsSent() {
    constexpr base::string::TextTable_t text("err");
    win::Desktop().ShowAlert(text("report_not_sent"), text("no_address_for_reports"), text("ok"));
}

bool Post(const std::wstring& report, const std::wstring& subject, bool isAboutCrash) {
    // This comes before UnseenCrash_t, so without an address the crash stays seen and is not
    // offered at each start.
    if (!err::HasMailDispatch()) {
        SayThatNothingIsSent();
        return false;
    }
    err::UnseenCrash_t crash(isAboutCrash);
    const bool isSent = err::SendMail({report, subject, {}}, cUploadTimeout).IsSuccess();
    if (!isSent) {
        // The destructor would mark the crash as seen. With the name cleared the record stays
        // deleted, and the next start finds the crash.
        crash.Stay();
    }
    return isSent;
}

// Reports on their way. The program must not end under them.
class Uploads_t {
public:
    template <typename Upload>
    void Start(Upload upload) {
        {
            // Counted before the thread starts: if the thread did it, WaitForAll could find zero
            // right after Start and return too early.
            const std::scoped_lock lock(mMutex);
            ++mRunning;
        }
        plat::StartThread([this, upload] {
            upload();
            const std::scoped_lock lock(mMutex);
            --mRunning;
            mChanged.notify_all();
        }).detach();
    }
    bool WaitForAll(std::chrono::milliseconds limit) {
        std::unique_lock lock(mMutex);
        // True at once when nothing is running. The condition is checked under the lock, so an
        // upload that ends just before the wait is not missed.
        return mChanged.wait_for(lock, limit, [this] { return mRunning == 0; });
    }

private:
    std::mutex mMutex;
    std::condition_variable mChanged;
    int mRunning = 0;
};

Uploads_t& Uploads() {
    static Uploads_t& uploads = []() -> Uploads_t& {
        // Registered with the first use, so a program that never sends a report has nothing to
        // wait for at its end.
        base::system::AtShutdown([] { err::FinishUploads(cPatienceAtEnd); });
        // Never deleted, because detached threads may still lock its mutex after the wait at the
        // end was cut short.
        return *new Uploads_t;
    }();
    return uploads;
}

}  // namespace

// The one constructor that writes no file: the text of the crash is looked up when the report is
// sent.
TSErrorReporter::TSErrorReporter() : mIsAboutCrash(true) {}

TSErrorReporter::TSErrorReporter(const base::except::Exception_t& exception,
                                 const std::wstring& additionalInfo)
    : TSErrorReporter(
          PathComponents_t(plat::ReadableWide(exception.SourceFile())).LastPathComponent(),
          err::ExceptionText(exception, additionalInfo) + L"\n\nBlackbox:\n" +
              plat::ReadableWide(glo::Blackbox().CurrentText())) {
    // The delegated constructor knows no line, so it is set afterwards. A line other than 0 also
    // brings the file name into the mail's subject.
    mLineNum = exception.Line();
}

TSErrorReporter::TSErrorReporter(const err::ClientError_t& error)
    : mFileName(error.Filename()), mLineNum(error.Linenumber()), mHasErrorReportXml(true) {
    WriteReport(error.Xml());
}

TSErrorReporter::TSErrorReporter(const std::wstring& title, const std::wstring& additionalInfo,
                                 const std::vector<std::wstring>& filesToAttach)
    : mFileName(title),
      mExtraInfo(additionalInfo),
      mFilesToAttach(filesToAttach),
      mHasErrorReportXml(true) {
    WriteReport({});  // it is enough that there is one
}

void TSErrorReporter::reportWithTitle(const std::wstring& title, const std::wstring& additionalInfo,
                                      const std::vector<std::wstring>& filesToAttach) {
    TSErrorReporter reporter(title, additionalInfo, filesToAttach);
    if (reporter.isVersionVerifiable()) {
        reporter.sendReportWithUserDescription({});
    }
}

bool TSErrorReporter::isVersionVerifiable() {
    // Lasts until the function returns, whatever the answer is; then the crash counts as seen
    // again.
    const err::UnseenCrash_t crash(mIsAboutCrash);
    const auto& program = AppMetaData();
    const auto question = [&](const std::wstring& partNumber) {
        return upd::Question(partNumber, program.version, L"Release");
    };
    try {
        const updpc2::Responses_t answer = upd::ServerSession_t().PostUpdateRequestsNoProgress(
            updpc2::Requests_t({question(upd::OSPartNumbers(program.partNumber).front()),
                                question(program.partNumber)}));
        if (answer.Response.empty()) {
            return false;
        }
        for (const upd::UpdateFile_t offered : answer.Response.front().Update) {
            if (offered.IsRelease() && program.version < offered.version) {
                mIsLatestVersion = false;
            }
        }
        return true;
    } catch (const std::exception&) {  // it wrote itself to the log
        return false;
    }
}

void TSErrorReporter::sendReportWithUserDescription(const std::wstring& description) {
    if (const std::optional<std::wstring> report = finishedReport(description)) {
        upload(*report);
    } else if (mIsAboutCrash) {
        // No report could be made, so the record goes and the next start offers the crash again.
        // For other errors nothing is kept.
        deleteExistingCrashLog();
    }
}

std::optional<std::wstring> TSErrorReporter::finishedReport(const std::wstring& description) const {
    static std::mutex oneAtATime;  // they share one file
    const std::scoped_lock lock(oneAtATime);
    // Whether there is one decides what the report is about. Other reports have come and gone since
    // this one was begun.
    const std::string path = base::file::SystemPath(err::ErrorReportPath());
    // The converter takes an existing file as a sign of another error. So a crash needs the file
    // gone, and any other report needs one, even if an earlier report has already taken it away.
    if (mIsAboutCrash) {
        plat::fs::Remove(path);
    } else if (plat::fs::WriteFile(path, {})) {
        return std::nullopt;
    }
    const std::wstring extraInfo =
        mExtraInfo.empty() ? std::wstring() : L"\n\nExtra info:\n" + mExtraInfo + L"\n";
    const bool isWritten = err::CrashLogToXmlConverter({mFileName, mLineNum,
                                                        description + extraInfo + MapProductsText(),
                                                        Attachments(mFilesToAttach)});
    // The text is taken while the lock is still held, so the next report cannot overwrite it and
    // finds the place free.
    return isWritten ? std::optional(TakeReport(err::ErrorReportPath())) : std::nullopt;
}

void TSErrorReporter::deleteExistingCrashLog() {
    err::DeleteExistingCrashLog();
}

void TSErrorReporter::removeReport() {
    // Without a report of its own the object must leave the file alone, as it may belong to
    // another reporter.
    if (mHasErrorReportXml) {
        plat::fs::Remove(base::file::SystemPath(err::ErrorReportPath()));
        mHasErrorReportXml = false;
    }
}

void TSErrorReporter::postXMLFile() {
    // Sends the file as it lies there, without a description, extra information or the list of
    // products.
    upload(TakeReport(err::ErrorReportPath()));
}

void TSErrorReporter::upload(const std::wstring& report) const {
    // Everything is copied, because the reporter may be gone before the thread has finished.
    const auto post = [report, subject = mailSubject(), isAboutCrash = mIsAboutCrash] {
        Post(report, subject, isAboutCrash);
    };
    if (err::HasMailDispatch()) {
        Uploads().Start(post);
    } else {
        post();  // sends nothing, and says so
    }
}

std::wstring TSErrorReporter::mailSubject() const {
    std::wstring subject = err::ReportSubject();
    if (mLineNum != 0) {
        subject +=
            L" " + PathComponents_t(mFileName).BaseExtension() + L" " + std::to_wstring(mLineNum);
    }
    return subject;
}

namespace err {

std::wstring ReportSubject() {
    return AppMetaData().productName + L" " +
           base::system::StringFromVersion(AppMetaData().version);
}

std::wstring ExceptionText(const base::except::Exception_t& exception,
                           const std::wstring& additionalInfo) {
    return additionalInfo + L"\n\nException reason:\n" + exception.Reason() + L"\n\nStack:\n" +
           exception.StackTrace();
}

bool PostReport(const std::wstring& path, const std::wstring& subject, bool isAboutCrash) {
    // Unlike upload, this sends on the calling thread and returns when the outcome is known.
    return Post(TakeReport(path), subject, isAboutCrash);
}

bool FinishUploads(std::chrono::milliseconds limit) {
    return Uploads().WaitForAll(limit);
}

}  // namespace err
