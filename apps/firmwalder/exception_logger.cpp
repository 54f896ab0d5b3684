#include "firmwalder/exception_logger.h"

#include "WIN/debug_server.h"

namespace app {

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
