#include "GLO/exception.h"

#include "WIN/debug_server.h"

namespace glo {

Exception_t::Exception_t(win::DebugServer_t& log, const char* sourceFile, unsigned short line,
                         const std::wstring& reason, const std::string& subId, bool recordStack)
    : base::except::Exception_t(sourceFile, line, reason, subId, recordStack) {
    try {
        log.PrintException(*this);
    } catch (...) {  // a log that fails must not hide the error
    }
}

}  // namespace glo
