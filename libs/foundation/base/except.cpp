#include "base/except.h"

#include "GLO/blackbox.h"
#include "WIN/debug_server.h"
#include "base/thread.h"
#include "plat/utf8.h"

namespace base::except {

ExceptionBase_t::ExceptionBase_t(bool recordStack)
    : mStackTrace(recordStack ? thread::StackTrace() : std::wstring()) {}

Exception_t::Exception_t() = default;

Exception_t::Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                         const std::string& subId, bool recordStack)
    : ExceptionBase_t(recordStack),
      mSourceFile(sourceFile),
      mLine(line),
      mReason(reason),
      mSubId(subId) {
    StreamToDebugServer(*this);
}

Exception_t::Exception_t(const char* sourceFile, unsigned short line, const std::string& reason,
                         const std::string& subId, bool recordStack)
    : Exception_t(sourceFile, line, plat::ReadableWide(reason), subId, recordStack) {}

Exception_t::Exception_t(const Exception_t& other)
    : ExceptionBase_t(other),
      mSourceFile(other.mSourceFile),
      mLine(other.mLine),
      mReason(other.mReason),
      mSubId(other.mSubId),
      mOriginalName(other.ExceptionName()) {}

Exception_t& Exception_t::operator=(const Exception_t& other) {
    ExceptionBase_t::operator=(other);
    mSourceFile = other.mSourceFile;
    mLine = other.mLine;
    mReason = other.mReason;
    mWhat.clear();
    mSubId = other.mSubId;
    mOriginalName = other.ExceptionName();
    return *this;
}

const char* Exception_t::what() const noexcept {
    try {
        if (mWhat.empty()) {
            mWhat = ExceptionName() + " File: " + mSourceFile + " Line: " + std::to_string(mLine);
            if (!mReason.empty()) {
                mWhat += ", " + plat::ReadableUtf8(mReason);
            }
        }
        return mWhat.c_str();
    } catch (const std::exception&) {  // no memory for the text
        return "exception";
    }
}

std::string Exception_t::ExceptionName() const {
    return mOriginalName.empty() ? ClassName(typeid(*this)) : mOriginalName;
}

void Exception_t::Reason(const std::wstring& reason) {
    mReason = reason;
    mWhat.clear();
}

void Exception_t::AppendToWhat(const std::wstring& text) {
    Reason(mReason + text);
}

std::string Exception_t::ErrString(unsigned int error) {
    return std::to_string(static_cast<int>(error));
}

Assert_t::Assert_t(const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, std::wstring()) {
    glo::Blackbox().Add(std::string("\nFile: ") + sourceFile + " Line: " + std::to_string(line));
    __builtin_trap();
}

OutOfRange_t::OutOfRange_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
    : Exception_t(sourceFile, line, reason) {
    glo::Blackbox().Add(std::string("File: ") + sourceFile + " Line: " + std::to_string(line) +
                        "\n");
    AddToBlackbox(reason);
}

InvalidUserInput_t::InvalidUserInput_t(const std::wstring& message, const char* sourceFile,
                                       unsigned short line)
    : Exception_t(sourceFile, line, std::wstring()), mMessage(message) {}

std::string ClassName(const std::type_info& type) {
    return thread::ReadableSymbol(type.name());
}

std::wstring ToString(const Exception_t& exception) {
    return plat::ReadableWide(exception.what());
}

void AddToBlackbox(const std::wstring& text) {
    glo::Blackbox().Add(plat::ReadableUtf8(text));
}

// Never throws: what is short when an exception is built may keep it from the log, too.
void StreamToDebugServer(const Exception_t& exception) {
    try {
        if (!win::IsDebugServerStarting()) {
            win::DebugServer().PrintException(exception);
        }
    } catch (const std::exception&) {
    }
}

}  // namespace base::except

void base::Unreachable(std::source_location place) {
    throw except::Assert_t(place.file_name(), static_cast<unsigned short>(place.line()));
}
