/*
 * Passes a message to the console and the file sink according to their levels. The overloads that
 * convert, format or call a maker of text check the levels first, so a message nobody wants costs
 * little; they end in Log for UTF-8 text, which asks each sink again. A sink's level is one object
 * for the process, made from the settings at first use. While cWritesRunLog is false the file sink
 * writes nothing, yet its level still counts in these checks.
 */
#include "base/log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <vector>

#include "base/run_log.h"
#include "base/settings.h"
#include "plat/utf8.h"

namespace base::system {

namespace {

// Off: nobody has asked yet for a file that every run adds to.
constexpr bool cWritesRunLog = false;

// The level of one sink: a user setting that is read once.
class SinkLevel_t {
public:
    SinkLevel_t(const char* key, LogLevel otherwise)
        : mKey(key), mLevel(settings::GetInt32(key, static_cast<int>(otherwise))) {}

    LogLevel Get() const { return static_cast<LogLevel>(mLevel.load()); }
    void Set(LogLevel level) {
        mLevel = static_cast<int>(level);
        settings::SetInt32(mKey, mLevel);
    }
    // Info (3) takes Debug (2) and refuses Verbose (4); a level of -1 refuses even Error (0).
    bool Takes(LogLevel level) const { return Get() >= level; }

private:
    // Only the pointer is kept, so the key must outlive the object; Console() and File() pass
    // literals.
    const char* mKey;
    // Atomic because one thread may set the level while others log.
    std::atomic<int> mLevel;
};

SinkLevel_t& Console() {
    // Never deleted, so that destructors of static objects can still log while the program ends.
    static auto& level = *new SinkLevel_t("ConsoleLogLevel", LogLevel::Debug);
    return level;
}

SinkLevel_t& File() {
    static auto& level = *new SinkLevel_t("FileLogLevel", LogLevel::Info);
    return level;
}

std::string Formatted(const char* format, va_list arguments) {
    // One buffer for each thread, which needs no lock and keeps its grown size for later messages.
    thread_local std::vector<char> buffer(512);
    for (;;) {
        va_list copy;
        // vsnprintf uses up the list it gets, so each round needs a fresh copy.
        va_copy(copy, arguments);
        const int length = std::vsnprintf(buffer.data(), buffer.size(), format, copy);
        va_end(copy);
        if (length < 0) {
            return {};
        }
        // The length excludes the closing zero, so one equal to the size means that the text was
        // cut. For 3000 characters the buffer doubles from 512 to 4096 in three steps.
        if (static_cast<std::size_t>(length) < buffer.size()) {
            return std::string(buffer.data(), length);
        }
        buffer.resize(buffer.size() * 2);
    }
}

template <typename Text>
void LogMade(LogLevel level, const std::function<Text()>& text) {
    if (Console().Takes(level) || File().Takes(level)) {
        Log(level, text());
    }
}

}  // namespace

void Log(LogLevel level, const std::string& text) {
    if (Console().Takes(level)) {
        LogToConsole(level, text);
    }
    if (File().Takes(level)) {
        LogToFile(level, text);
    }
}

void Log(LogLevel level, const std::wstring& text) {
    if (Console().Takes(level) || File().Takes(level)) {
        Log(level, plat::ReadableUtf8(text));
    }
}

void LogFormat(LogLevel level, const char* format, ...) {
    if (!Console().Takes(level) && !File().Takes(level)) {
        return;
    }
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Formatted(format, arguments);
    va_end(arguments);
    Log(level, text);
}

void LogFunction(LogLevel level, const std::function<std::string()>& text) {
    LogMade(level, text);
}

void LogFunction(LogLevel level, const std::function<std::wstring()>& text) {
    LogMade(level, text);
}

void LogToConsole(LogLevel /*level*/, const std::string& text) {
    const std::string line = text + "\n";  // one call, so that lines of threads stay whole
    std::fwrite(line.data(), 1, line.size(), stderr);
}

void LogToConsole(LogLevel level, const std::wstring& text) {
    LogToConsole(level, plat::ReadableUtf8(text));
}

std::string LogLevelName(LogLevel level) {
    switch (level) {
        case LogLevel::Error:
            return "Error";
        case LogLevel::Warning:
            return "Warn";
        case LogLevel::Debug:
            return "Debug";
        case LogLevel::Info:
            return "Info";
        case LogLevel::Verbose:
            return "Verbose";
    }
    // Reached by numbers outside the enumeration, which the cast in Get() lets through.
    return "Unknown";
}

LogLevel ConsoleLogLevel() {
    return Console().Get();
}

LogLevel FileLogLevel() {
    return File().Get();
}

void ConsoleLogLevel(LogLevel level) {
    Console().Set(level);
}

void FileLogLevel(LogLevel level) {
    File().Set(level);
}

void LogToFile(LogLevel level, const std::string& text) {
    // Outside a template the skipped branch is still compiled, so the call must stay valid while
    // it is switched off.
    if constexpr (cWritesRunLog) {
        LogToFileImpl(level, text.c_str());
    }
}

}  // namespace base::system
