#pragma once

#include <exception>
#include <source_location>
#include <string>
#include <typeinfo>

// The root of every error of the system.
//
// An exception remembers where it was thrown and why, and writes itself to the debug log while it
// is built, whether or not anybody catches it. Exceptions are values: thrown by value, caught by
// reference, copied freely.
namespace base::except {

class ExceptionBase_t : public std::exception {
public:
    explicit ExceptionBase_t(bool recordStack = false);

    // The call stack at the place of the throw, empty unless it was asked for.
    const std::wstring& StackTrace() const { return mStackTrace; }

    // Called before a failure of an outside library is thrown on. Does nothing on this system.
    static void CreateMiniDump(void* /*information*/) {}

private:
    std::wstring mStackTrace;
};

class Exception_t : public ExceptionBase_t {
public:
    // For an exception that is built from stored data, and then assigned to. It is not written to
    // the log.
    Exception_t();
    // The source file is that of the throw, as __FILE__ gives it. The sub id tells apart errors of
    // one place; the log and reports show it.
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                const std::string& subId = {}, bool recordStack = false);
    Exception_t(const char* sourceFile, unsigned short line, const std::string& reason,
                const std::string& subId = {}, bool recordStack = false);
    // A copy keeps the name of the original's class, even when it is sliced to a base class.
    Exception_t(const Exception_t& other);
    Exception_t& operator=(const Exception_t& other);
    ~Exception_t() override = default;

    // "CLASS File: FILE Line: LINE", and ", REASON" when there is one.
    const char* what() const noexcept override;

    std::string ExceptionName() const;
    const std::string& SourceFile() const { return mSourceFile; }
    unsigned short Line() const { return mLine; }
    const std::wstring& Reason() const { return mReason; }
    const std::string& SubId() const { return mSubId; }

    void Reason(const std::wstring& reason);
    void AppendToWhat(const std::wstring& text);  // to the reason, which `what` shows

    // An error number of the system as text; those that were negative keep their sign.
    static std::string ErrString(unsigned int error);

private:
    std::string mSourceFile;
    unsigned short mLine = 0;
    std::wstring mReason;
    mutable std::string mWhat;  // built when first asked for: only then is the class known
    std::string mSubId;
    std::string mOriginalName;  // of the exception that this one was copied from
};

// A programming error. Constructing one ends the process at once: no handler sees it, no destructor
// runs, and the crash report shows the place. base::Assert below is the short way to write it.
class Assert_t : public Exception_t {
public:
    Assert_t(const char* sourceFile, unsigned short line);
};

class OutOfRange_t : public Exception_t {
public:
    OutOfRange_t(const char* sourceFile, unsigned short line, const std::wstring& reason);
};

// Something the user typed; the message is for the user.
class InvalidUserInput_t : public Exception_t {
public:
    InvalidUserInput_t(const std::wstring& message, const char* sourceFile, unsigned short line);
    const std::wstring& Message() const { return mMessage; }

private:
    std::wstring mMessage;
};

class IllegalArgument_t : public Exception_t {
public:
    IllegalArgument_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
};

class IllegalOperation_t : public Exception_t {
public:
    IllegalOperation_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
};

class IllegalState_t : public Exception_t {
public:
    IllegalState_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
};

// The demangled, qualified name of a class.
std::string ClassName(const std::type_info& type);

std::wstring ToString(const Exception_t& exception);
void AddToBlackbox(const std::wstring& text);
void StreamToDebugServer(const Exception_t& exception);

}  // namespace base::except

namespace base {

// Ends the process with an except::Assert_t that names the caller's line. In every kind of build.
[[noreturn]] void Unreachable(std::source_location place = std::source_location::current());

// Ends the process like Unreachable, unless the condition holds. For mistakes of our own, never for
// data from outside.
template <typename Condition>
constexpr void Assert(const Condition& holds,
                      std::source_location place = std::source_location::current()) {
    if (!holds) [[unlikely]] {
        Unreachable(place);
    }
}

}  // namespace base
