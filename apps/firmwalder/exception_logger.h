#pragma once

#include "GLO/exception.h"
#include "plat/utf8.h"

namespace app {

// Writes the version of the program, and of the system that it runs on, to the debug log.
void LogProgram();

// Writes an error that the program has caught to the debug log, with the operation that failed.
void LogCaught(const char* operation, const glo::Exception_t& exception);

// Runs a step, and logs and rethrows its exceptions. Those of other libraries become a
// glo::Exception_t, so that callers catch only one type.
template <typename Step>
auto Logged(const char* operation, Step step) {
    try {
        return step();
    } catch (const glo::Exception_t& exception) {
        LogCaught(operation, exception);
        throw;
    } catch (const base::except::Exception_t& exception) {
        const glo::Exception_t known(__FILE__, __LINE__, exception.Reason());
        LogCaught(operation, known);
        throw known;
    } catch (const std::exception& exception) {
        const glo::Exception_t known(__FILE__, __LINE__, plat::ReadableWide(exception.what()));
        LogCaught(operation, known);
        throw known;
    }
}

}  // namespace app
