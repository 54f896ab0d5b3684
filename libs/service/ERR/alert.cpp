/*
 * Tells the user of an error through a shell script, and opens a mail for feedback. Both
 * DisplayErrorAlert functions write the report file first and then call sendErrorReport, which
 * waits for the script without a limit, so the file is already in place while the user reads.
 */
#include "ERR/alert.h"

#include "ERR/crash_log.h"
#include "ERR/error_reporter.h"
#include "ERR/map_products.h"
#include "WIN/desktop.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/machine.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace err {

namespace {

using base::system::AppMetaData;
using plat::ReadableUtf8;

void sendErrorReport(const std::wstring& sourceFile, int line, const std::wstring& text) {
    const auto& program = AppMetaData();
    int status = 0;
    // The script gets its values by position: $1 product, $2 version, $3 part number, $4 file name
    // without its folders, $5 line, $6 text. A change of order here needs the same change there.
    // Each value is an argument of its own, so quotes and spaces in it don't split it.
    plat::RunProgram({"/bin/sh", ReadableUtf8(win::AppResourcePathNonLocalized(L"ErrorReport.sh")),
                      ReadableUtf8(program.productName),
                      ReadableUtf8(base::system::StringFromVersion(program.version)),
                      ReadableUtf8(program.partNumber),
                      ReadableUtf8(base::file::PathComponents_t(sourceFile).LastPathComponent()),
                      std::to_string(line), ReadableUtf8(text)},
                     status);
}

}  // namespace

// An empty report tells later ones that this is not about a crash.
void DisplayErrorAlert(const base::except::Exception_t& exception,
                       const std::wstring& additionalText) {
    plat::fs::WriteFile(base::file::SystemPath(ErrorReportPath()), {});
    sendErrorReport(plat::ReadableWide(exception.SourceFile()), exception.Line(),
                    ExceptionText(exception, additionalText));
}

void DisplayErrorAlert(const ClientError_t& error) {
    plat::fs::WriteFile(base::file::SystemPath(ErrorReportPath()), error.Xml());
    // The text is empty, but still passed, so the script has six arguments in both cases.
    sendErrorReport(error.Filename(), error.Linenumber(), {});
}

void SendIssueMail(const std::wstring& address) {
    // "Description:" comes last so that the user can go on writing right after it.
    const std::wstring body =
        L"If you are reporting a bug that you found, please describe the bug and any steps to "
        L"reproduce it.\n\r\n\rMap products:\n\r" +
        ProductsString() + L"\n\r\n\rProcessor Architecture:\n\r" +
        plat::ReadableWide(plat::machine::Architecture()) + L"\n\r\n\rDescription:";
    win::SendEmail(
        address,
        AppMetaData().productName + L" " + AppMetaData().FormattedVersion() + L" - Feedback", body);
}

}  // namespace err
