#include "firmwalder/exception_logger.h"

#include "WIN/debug_server.h"
#include "WIN/system_info.h"
#include "base/metadata.h"
#include "plat/utf8.h"

namespace app {

void LogProgram() {
    win::DebugServer_t& log = win::DebugServer();
    log.PrintLine(" Application Version: ",
                  plat::ReadableUtf8(base::system::AppMetaData().FormattedVersion()));
    log.PrintLine(" OS: ", plat::ReadableUtf8(win::OsStr()));
}

void LogCaught(const char* operation, const glo::Exception_t& exception) {
    win::DebugServer_t& log = win::DebugServer();
    log.PrintLine("Caught exception ", operation);
    log.PrintLine("File: ", exception.SourceFile(), " line: ", exception.Line());
    log.PrintLine("Reason: ", exception.what());
    if (!exception.SubId().empty()) {
        log.PrintLine("SubId: ", exception.SubId());
    }
}

}  // namespace app
