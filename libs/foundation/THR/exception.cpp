/*
 * Logs the exception that is being handled, with the place where it was thrown if its type knows
 * that.
 */
#include "THR/exception.h"

#include "base/log.h"

namespace thr {

void LogCaughtException(const char* sourceFile, unsigned short line) {
    using base::system::LogFormat;
    using base::system::LogLevel;
    try {
        // Throws the current exception again to find its type. Outside a handler this would end
        // the process.
        throw;
    } catch (const base::except::Exception_t& exception) {
        LogFormat(LogLevel::Error, "Exception thrown at %s, %d; caught at %s, %d",
                  exception.SourceFile().c_str(), exception.Line(), sourceFile, line);
    } catch (...) {
        LogFormat(LogLevel::Error, "Unknown exception caught at %s, %d", sourceFile, line);
    }
}

}  // namespace thr
