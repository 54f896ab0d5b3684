#pragma once

#include <functional>
#include <string>

// Log messages: each has a level and goes to the sinks that take it. The debug log
// (WIN/debug_server.h), which exceptions write to, is separate from this.
namespace base::system {

// A lower number is more severe; a sink takes the messages at or below its own level.
enum class LogLevel : int { Error = 0, Warning = 1, Debug = 2, Info = 3, Verbose = 4 };

void Log(LogLevel level, const std::string& text);
void Log(LogLevel level, const std::wstring& text);
void LogFormat(LogLevel level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// The message is made only when a sink takes it.
void LogFunction(LogLevel level, const std::function<std::string()>& text);
void LogFunction(LogLevel level, const std::function<std::wstring()>& text);

// Writes to the console, which is the standard error output, a line a message.
void LogToConsole(LogLevel level, const std::string& text);
void LogToConsole(LogLevel level, const std::wstring& text);
void LogToFile(LogLevel level, const std::string& text);

std::string LogLevelName(LogLevel level);  // "Error", "Warn" ...; "Unknown" above the last

// The levels of the sinks, kept in the user's settings and read from there once.
LogLevel ConsoleLogLevel();
LogLevel FileLogLevel();
void ConsoleLogLevel(LogLevel level);
void FileLogLevel(LogLevel level);

}  // namespace base::system
