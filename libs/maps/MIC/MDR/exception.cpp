/*
 * Turns a failed condition or a bad read status into an Exception_t that names the caller's file
 * and line.
 */
#include "MIC/MDR/exception.h"

namespace mdr {

void Check(bool holds, const wchar_t* reason, std::source_location caller) {
    if (!holds) {
        throw Exception_t(caller.file_name(), static_cast<unsigned short>(caller.line()), reason);
    }
}

void Check(unt::Status_t status, std::source_location caller) {
    Check(status == unt::Status_t::Ok, L"the index can't be read", caller);
}

}  // namespace mdr
