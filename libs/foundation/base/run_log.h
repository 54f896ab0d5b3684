#pragma once

#include <string>

#include "base/log.h"
#include "base/optional.h"

// One log file for each run of the program, in its temporary folder. The newest earlier ones are
// kept. If the file cannot be written, lines are dropped without an error.
//
// May be used from any thread.
namespace base::system {

// Adds a line: time of day, thread, level, text. Lines reach the disk in groups.
void LogToFileImpl(LogLevel level, const char* text);
void FlushLogImmediate();

std::wstring LogFilePath();  // of this run; the file may not exist yet
containers::optional<std::wstring> PreviousLogFilePath();

}  // namespace base::system
