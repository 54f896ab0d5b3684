/*
 * Builds the messages of failed reads and writes from the path, the adventure's id where there is
 * one, and an optional reason.
 */
#include "ADV/exception.h"

#include "plat/utf8.h"

namespace adv {

namespace {

// Brings its own line break, so that without a reason the message simply ends after the path.
std::wstring ReasonLine(const std::wstring& reason) {
    return reason.empty() ? reason : L"\n    Reason: " + reason;
}

}  // namespace

FailedRead_t::FailedRead_t(const char* sourceFile, unsigned short line, const std::wstring& path,
                           const std::wstring& reason)
    : Exception_t(sourceFile, line, L"Failed to read adventure from " + path + ReasonLine(reason)) {
}

FailedWrite_t::FailedWrite_t(const char* sourceFile, unsigned short line, const std::string& id,
                             const std::wstring& path, const std::wstring& reason)
    : Exception_t(sourceFile, line,
                  plat::ReadableWide(id) + L": failed to write to \"" + path + ReasonLine(reason)) {
}

}  // namespace adv
