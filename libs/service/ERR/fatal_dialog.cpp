/*
 * Shows a fatal error to the user through a controller on the main thread. The ReportException
 * overloads reduce each kind of exception to a place, a text and a sub-id and pass them to
 * TryToDisplay, which calls Display.
 */
#include "ERR/fatal_dialog.h"

#include "base/main_thread.h"
#include "plat/utf8.h"

namespace err {

void FatalDialog_t::Display(const char* sourceFile, unsigned short line, const std::wstring& text,
                            const std::string& subId) {
    mError.Set(sourceFile, line, text, subId, {});
    // The task reads mError through this, so the dialog object has to live until the main thread
    // has run it.
    base::thread::OnMainThread([this] { mController.reportFatalError(mError); });
}

void FatalDialog_t::ReportException(const base::except::Exception_t& exception) {
    TryToDisplay(exception.SourceFile().c_str(), exception.Line(), exception.Reason(),
                 exception.SubId());
}

void FatalDialog_t::ReportException(const char* sourceFile, unsigned short line,
                                    const std::exception& exception) {
    // A standard exception carries no sub-id, so that stays empty.
    TryToDisplay(sourceFile, line, plat::ReadableWide(exception.what()), {});
}

void FatalDialog_t::ReportException(const char* sourceFile, unsigned short line,
                                    const win::StructuredException_t& exception) {
    TryToDisplay(sourceFile, line, exception.Reason(), exception.SubId());
}

void FatalDialog_t::TryToDisplay(const char* sourceFile, unsigned short line,
                                 const std::wstring& text, const std::string& subId) {
    // A failure to display ends here, so that reporting one exception does not throw another at
    // the caller.
    try {
        Display(sourceFile, line, text, subId);
    } catch (const std::exception&) {  // there is nobody left to tell
    }
}

}  // namespace err
