#pragma once

#include <string>

#include "ERR/client_error.h"
#include "GLO/smart_ptr.h"
#include "WIN/error.h"

// How library code, on any thread, tells the user of an error that the program can't go on with.
namespace err {

class FatalDialogIntf_t {
public:
    virtual ~FatalDialogIntf_t() = default;
    // Waits until the user has been told.
    virtual void Display(const char* sourceFile, unsigned short line, const std::wstring& text,
                         const std::string& subId) = 0;
};

// What the user is shown, and by whom: the program's windows.
class FatalDialogController {
public:
    virtual ~FatalDialogController() = default;
    virtual void reportFatalError(const ClientError_t& error) = 0;  // on the main thread
};

class FatalDialog_t : public FatalDialogIntf_t, public glo::NonCopyable_t {
public:
    explicit FatalDialog_t(FatalDialogController& controller) : mController(controller) {}

    void Display(const char* sourceFile, unsigned short line, const std::wstring& text,
                 const std::string& subId) override;

    // Never throws.
    void ReportException(const base::except::Exception_t& exception);
    void ReportException(const char* sourceFile, unsigned short line,
                         const std::exception& exception);
    void ReportException(const char* sourceFile, unsigned short line,
                         const win::StructuredException_t& exception);

private:
    void TryToDisplay(const char* sourceFile, unsigned short line, const std::wstring& text,
                      const std::string& subId);

    FatalDialogController& mController;
    ClientError_t mError;
};

}  // namespace err
