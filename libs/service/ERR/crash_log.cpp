/*
 * Decides whether the newest crash log of this program is news, and turns it into an XML report.
 * What lasts between runs is the record at AppCrashLogPath, which holds one file name: a crash
 * counts as seen when its name equals that. DetectCrashLogAtStart writes the record and
 * CrashLogToXmlConverter later reads it to find the text, so detection has to come first. Reading
 * and writing through plat::fs gives back an error, where true means failure, and the functions
 * here turn that round.
 */
#include "ERR/crash_log.h"

#include <algorithm>
#include <sstream>

#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/files/found_file.h"
#include "XML/error.h"
#include "base/files/path.h"
#include "plat/crash.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace err {

namespace {

using plat::ReadableUtf8;
using plat::ReadableWide;

const std::wstring& ProgramName() {
    return base::system::AppMetaData().productName;
}

std::wstring SupportFolder() {
    return win::UsersAppSupportPath(ProgramName()).value_or(L"");
}

std::wstring ReportsPath() {
    return ReadableWide(plat::crash::ReportFolder()) + L"/";
}

// The crash-log record: a file with the name of the last crash log that was seen.
const std::wstring& AppCrashLogPath() {
    // Worked out once and never destroyed, so the reference stays valid even while the program
    // shuts down.
    static const auto& path = *new std::wstring(
        win::NormalizePath(win::ApplicationCachePath({}) + L"/" + ProgramName() + L"Crash.log"));
    return path;
}

void CreateFolderOf(const std::string& path) {
    plat::fs::CreateFolders(path.substr(0, path.rfind('/')));
}

// Earlier versions kept the record among the user's data.
void AdoptOldRecord() {
    const std::string old =
        base::file::SystemPath(SupportFolder() + L"/" + ProgramName() + L"Crash.log");
    const std::string path = base::file::SystemPath(AppCrashLogPath());
    // A record in the new place wins: the old one is moved only when there is none yet, and
    // otherwise dropped, so it cannot replace a later one.
    if (plat::fs::Exists(path)) {
        plat::fs::Remove(old);
    } else if (plat::fs::Exists(old)) {
        CreateFolderOf(path);
        plat::fs::Move(old, path);
    }
}

std::wstring FileName(const std::wstring& path) {
    return path.substr(path.rfind(L'/') + 1);
}

// The stack names programs and libraries by their whole paths, which may lead through the home of
// the user. Only their own names leave the computer.
std::string WithoutFolders(const std::string& log) {
    // Without a stack rfind gives npos, which min cuts to the size: the text then stays whole and
    // the loop gets no lines.
    const std::size_t stack = std::min(log.rfind("\nStack:\n"), log.size());
    std::string text = log.substr(0, stack);
    std::istringstream lines(log.substr(stack));
    for (std::string line; std::getline(lines, line);) {
        // A line without a slash stays whole, as npos + 1 is 0. "/lib/libc.so.6(+0x2724a)" becomes
        // "libc.so.6(+0x2724a)".
        text += line.substr(line.rfind('/') + 1) + "\n";
    }
    return text;
}

// A crash log is plain ASCII, unless something broke it.
std::wstring AsciiText(const std::string& bytes) {
    std::wstring text(bytes.begin(), bytes.end());
    // Where char is signed, the byte 0xE4 arrives here as a negative number, elsewhere as 228, so
    // both ends are tested.
    std::replace_if(
        text.begin(), text.end(),
        [](wchar_t character) { return character < 0 || character > 127; }, L'\uFFFD');
    return text;
}

bool WriteReport(ClientError_t error, const ReportDetails_t& details, const std::wstring& target) {
    if (!details.userDescription.empty()) {
        error.UserDescription(details.userDescription);
    }
    return !plat::fs::WriteFile(ReadableUtf8(target), error.Xml());
}

}  // namespace

std::wstring NewestCrashLog() {
    std::wstring newest;
    double newestDate = 0;
    const std::wstring program = glo::tolowerstr(ProgramName());
    for (win::FoundFile_t found(ReportsPath() + L"*.crash"); found.IsValid(); ++found) {
        const std::wstring path = ReportsPath() + found.Name();
        plat::fs::Status status;
        // A file whose status cannot be read is passed over, and of two with the same date the
        // first one found stays.
        if (glo::tolowerstr(found.Name()).find(program) != std::wstring::npos &&
            !plat::fs::GetStatus(base::file::SystemPath(path), status) &&
            status.modified > newestDate) {
            newest = path;
            newestDate = status.modified;
        }
    }
    return newest;
}

bool DetectCrashLogAtStart() {
    plat::fs::CreateFolders(base::file::SystemPath(SupportFolder()));
    AdoptOldRecord();
    const std::wstring name = FileName(NewestCrashLog());
    // The record is written last, and only for a new crash. If that fails the answer is false,
    // because the converter finds the crash through the record.
    return !name.empty() && name != SeenCrashLog() && RememberAsSeen(name);
}

void DeleteExistingCrashLog() {
    plat::fs::Remove(base::file::SystemPath(AppCrashLogPath()));
}

std::wstring SeenCrashLog() {
    std::string name;
    plat::fs::ReadFile(base::file::SystemPath(AppCrashLogPath()), name);
    return ReadableWide(name);
}

bool RememberAsSeen(const std::wstring& name) {
    const std::string path = base::file::SystemPath(AppCrashLogPath());
    CreateFolderOf(path);
    return !plat::fs::WriteFile(path, ReadableUtf8(name));
}

UnseenCrash_t::UnseenCrash_t(bool isAboutCrash)
    : mName(isAboutCrash ? SeenCrashLog() : std::wstring()) {
    // The name was read before the record goes, so the destructor can write it back. If the
    // process is killed in between, no destructor runs and the crash stays unseen.
    if (!mName.empty()) {
        DeleteExistingCrashLog();
    }
}

UnseenCrash_t::~UnseenCrash_t() {
    if (!mName.empty()) {
        RememberAsSeen(mName);
    }
}

std::wstring ErrorReportPath() {
    plat::fs::CreateFolders(base::file::SystemPath(SupportFolder()));
    return SupportFolder() + L"/ErrorReport.xml";
}

bool CrashLogToXmlConverter(const ReportDetails_t& details) {
    const std::wstring target = ErrorReportPath();
    // Only the existence of this file counts, not its content; an empty one is enough.
    if (win::FileExists(target)) {
        const std::string sourceFile = ReadableUtf8(details.sourceFile);
        return WriteReport({sourceFile.c_str(), details.line, {}, {}, details.attachments}, details,
                           target);
    }
    const std::wstring name = SeenCrashLog();
    return !name.empty() && WriteCrashReport(ReportsPath() + FileName(name), details, target);
}

bool WriteCrashReport(const std::wstring& crashLog, const ReportDetails_t& details,
                      const std::wstring& target) {
    std::string text;
    if (crashLog.empty() || plat::fs::ReadFile(ReadableUtf8(crashLog), text)) {
        return false;
    }
    const std::string sourceFile = ReadableUtf8(details.sourceFile);
    return WriteReport({sourceFile.c_str(), details.line, AsciiText(WithoutFolders(text))}, details,
                       target);
}

}  // namespace err
