#pragma once

#include <atomic>
#include <fstream>
#include <memory>
#include <sstream>
#include <string>

#include "WIN/lock.h"

namespace base::except {
class Exception_t;
}

namespace win {

// The debug log: a text file for support and development, which nothing reads back. Every exception
// writes itself here. It is written only when switched on (setting "ShowDebug"), and the file is
// made with the first line.
//
// Each run begins with a banner, each line with the local time. Any thread may print; prints are
// never interleaved, even across logs. What is printed while the same thread is printing (an error
// inside the log) is dropped.
class DebugServer_t {
public:
    DebugServer_t();  // the program's own, switched by the setting
    DebugServer_t(const std::wstring& name, bool enabled);
    virtual ~DebugServer_t();
    DebugServer_t(const DebugServer_t&) = delete;
    DebugServer_t& operator=(const DebugServer_t&) = delete;

    // A line feed ends the line; without one the next print goes on in it.
    void PrintStr(const char* text);
    void PrintStr(const wchar_t* text);

    template <typename Value>
    void PrintData(const Value& value) {
        if (mEnabled) {
            std::ostringstream text;
            text.imbue(std::locale::classic());
            text << value;
            Print(text.str(), false);
        }
    }

    // A whole line, put together from texts and numbers.
    template <typename... Parts>
    void PrintLine(const Parts&... parts) {
        if (mEnabled) {
            std::ostringstream line;
            line.imbue(std::locale::classic());
            (line << ... << parts) << '\n';
            PrintStr(line.str().c_str());
        }
    }

    void PrintException(const base::except::Exception_t& exception);
    void PrintException(const base::except::Exception_t& exception, const std::string& extra);

    // Begins the line with the time, unless it has one already.
    virtual void PrintTime();
    // Opens the file and writes the banner.
    void PrintNewRun();
    // Moves the file aside (".previous"); the next print begins a new one.
    void Reset();

    // Switches the log on or off for this run only; the setting stays.
    void Enable(bool enabled) { mEnabled = enabled; }
    bool IsEnabled() const { return mEnabled; }
    const std::wstring& Path() const { return mPath; }

private:
    void Print(const std::string& text, bool endsLine);
    void OpenRun(const std::string& banner);

    std::atomic<bool> mEnabled;
    std::unique_ptr<std::ofstream> mStream;
    std::string mStamp;  // of the print that begins
    bool mTimePrinted = false;
    std::atomic<bool> mNewRunPending = true;
    const std::wstring mPath;
};

DebugServer_t& DebugServer();

// True while this thread makes the log or the settings that it reads. Exceptions of that time
// cannot be logged: they would enter the same initialisation again.
bool IsDebugServerStarting();
class DebugServerStart_t {
public:
    DebugServerStart_t();
    ~DebugServerStart_t();
};

// Serialises the output of all logs.
CriticalSection_t& DebugServerCriticalSection();

// Whether the setting switches logs on.
bool DefaultDebugToOn();

// The folder of the logs. It may be missing.
std::wstring DebugFileDirectory();
// The path of a log, whose folder is made when missing. Without a name, that of the program and the
// suffix.
std::wstring DebugFilePath(const std::wstring& suffix, const std::wstring& name);

}  // namespace win
