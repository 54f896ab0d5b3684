/*
 * Writes the log of the current run and clears away old ones. The first line or flush creates a
 * single RunLog_t, which removes old files, opens the new one and registers a last flush for the
 * shutdown. From then on each line is put together by the calling thread and appended under a
 * mutex. The path functions only work out names and list the folder, so they do not start a log.
 */
#include "base/run_log.h"

#include <pthread.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <mutex>
#include <optional>
#include <vector>

#include "base/chrono.h"
#include "base/except.h"
#include "base/files/folders.h"
#include "base/metadata.h"
#include "base/shutdown.h"
#include "plat/fs.h"
#include "plat/utf8.h"

// The functions of base/files/file_operations.h would do for the files, but they log.
namespace base::system {

namespace {

constexpr std::size_t cEarlierLogs = 10;
constexpr unsigned int cLinesPerFlush = 21;
constexpr const char* cLogName = "app";

// The version is part of the path, so only logs of the same version are counted and removed.
std::string LogFolder() {
    return plat::ReadableUtf8(AppTempPath() + StringFromVersion(AppMetaData().version) + L"/");
}

// The time is taken at the first call and kept, so that all callers mean the same file for the
// whole run.
const std::string& FileName() {
    static const auto& name =
        *new std::string(cLogName + std::to_string(std::time(nullptr)) + ".log");
    return name;
}

bool IsOurs(const std::string& fileName) {
    return fileName.find(cLogName) != fileName.npos;
}

// Their names hold the time of the run, so this is the oldest first.
std::vector<std::string> LogFiles() {
    std::vector<std::string> names;
    plat::fs::List(LogFolder(), names);
    std::erase_if(names, [](const std::string& name) { return !name.ends_with(".log"); });
    std::sort(names.begin(), names.end());
    return names;
}

// Logs of others count, but stay.
void RemoveOldLogs() {
    std::vector<std::string> names = LogFiles();
    names.resize(names.size() - std::min(names.size(), cEarlierLogs));
    for (const std::string& name : names) {
        if (IsOurs(name)) {
            plat::fs::Remove(LogFolder() + name);
        }
    }
}

const char* LevelWord(LogLevel level) {
    switch (level) {
        case LogLevel::Error:
            return "Error";
        case LogLevel::Warning:
            return "Warning";
        case LogLevel::Debug:
            return "Debug";
        case LogLevel::Info:
            return "Info ";
        case LogLevel::Verbose:
            return "Verbose";
    }
    throw except::Assert_t(__FILE__, __LINE__);
}

// "14:05:09.003", tab, "(0x7f12)", as they are at the moment.
std::string TimeAndThread() {
    using std::chrono::milliseconds;
    // Seconds and milliseconds come from a single reading, or they could belong to different
    // seconds: 9003 ms gives 9 s and 9003 % 1000 = 3, shown as ".003".
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto time = static_cast<std::time_t>(now / std::chrono::seconds(1));
    std::tm local{};
    localtime_r(&time, &local);
    char clock[16];
    std::strftime(clock, sizeof clock, "%T", &local);
    char text[64];
    std::snprintf(text, sizeof text, "%s.%03d\t(%p)", clock,
                  static_cast<int>(now / milliseconds(1) % 1000),
                  reinterpret_cast<void*>(pthread_self()));
    return text;
}

class RunLog_t {
public:
    // Nothing in here may log to the file: RunLog() would be entered again while its static is
    // still being set up. Old logs go before the new file is opened, so the new one is not counted
    // among them.
    RunLog_t() {
        plat::fs::CreateFolders(LogFolder());
        RemoveOldLogs();
        mFile.open(LogFolder() + FileName());
        const auto now = static_cast<double>(std::time(nullptr));
        mFile << "Run starting at "
              << plat::ReadableUtf8(chrono::StringFromTime(now, 0,
                                                           chrono::DateFormatFlag_t::DateShort,
                                                           chrono::TimeFormatFlag_t::TimeLong))
              << "\n";
        // Saves the lines of the last, incomplete group. The captured pointer stays valid because
        // the log is never destroyed.
        AtShutdown([this] { Flush(); });
    }

    void WriteLine(const std::string& line) {
        const std::scoped_lock lock(mMutex);
        mFile << line << "\n";
        // The heading is not counted, so the first full group brings the file to 22 lines.
        if (++mWaitingLines == cLinesPerFlush) {
            mFile.flush();
            mWaitingLines = 0;
        }
    }

    void Flush() {
        const std::scoped_lock lock(mMutex);
        mFile.flush();
        mWaitingLines = 0;
    }

private:
    // Guards both the file and the count of waiting lines.
    std::mutex mMutex;
    std::ofstream mFile;
    unsigned int mWaitingLines = 0;
};

RunLog_t& RunLog() {
    static auto& log = *new RunLog_t;
    return log;
}

}  // namespace

void LogToFileImpl(LogLevel level, const char* text) {
    RunLog().WriteLine(TimeAndThread() + "\t" + LevelWord(level) + "\t" + text);
}

void FlushLogImmediate() {
    RunLog().Flush();
}

std::wstring LogFilePath() {
    return plat::ReadableWide(LogFolder() + FileName());
}

containers::optional<std::wstring> PreviousLogFilePath() {
    std::vector<std::string> names = LogFiles();
    // This run's file is left out by name, and the last of the sorted rest is the newest.
    std::erase_if(names,
                  [](const std::string& name) { return !IsOurs(name) || name == FileName(); });
    if (names.empty()) {
        return std::nullopt;
    }
    return plat::ReadableWide(LogFolder() + names.back());
}

}  // namespace base::system
