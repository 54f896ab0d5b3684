#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

namespace plat {

// Runs another program and waits for its end: its name or path, then its arguments, which reach it
// as they are, with no shell in between. It reads nothing from our input, and what it prints goes
// to our standard error output.
//
// The status is the one that it exits with, or 128 and the number of the signal that ended it. With
// a limit, a program that takes longer goes on by itself, with the status 0.
std::error_code RunProgram(const std::vector<std::string>& command, int& status,
                           std::optional<std::chrono::milliseconds> limit = std::nullopt);

// Runs a program that tells something, and gives what it prints. One that fails is an error, and so
// is one that prints more than that many bytes.
std::error_code ReadProgram(const std::vector<std::string>& command, std::string& output,
                            std::size_t limit);

// A program that runs beside this one until it is stopped, and prints to our output.
class BackgroundProgram {
public:
    // A failure to start the program is not reported.
    explicit BackgroundProgram(const std::vector<std::string>& command);
    ~BackgroundProgram();  // ends it, and the programs that it has started
    BackgroundProgram(const BackgroundProgram&) = delete;
    BackgroundProgram& operator=(const BackgroundProgram&) = delete;

private:
    int mProcess = 0;
};

// Call this first in main(). Writing to a closed pipe or connection then fails instead of ending
// the process. Standard streams that were closed at start-up are opened on the null device, so that
// output can't end up in the first files that we open. Child processes get the default behaviour.
void ProtectStreams();

// Lets the process hold as many open files as the system allows it to ask for.
void RaiseOpenFileLimit();

// For work that must not stop in the middle. While one lives, no request of the system ends or
// suspends the program. The first request to end is kept, and takes effect in the destructor. There
// is at most one at a time.
class Uninterrupted {
public:
    enum class Request {
        End,     // somebody wants it: Ctrl+C, or a signal to terminate
        HangUp,  // the terminal or the session is gone, which may be told several times
    };
    // The listener hears of each request, on a thread of its own.
    explicit Uninterrupted(std::function<void(Request)> listener);
    ~Uninterrupted();
    Uninterrupted(const Uninterrupted&) = delete;
    Uninterrupted& operator=(const Uninterrupted&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};

// The program's command-line arguments, without its own path.
std::vector<std::string> ProgramArguments();

// The number of this process. No other has it at the same time.
int ProcessId();

}  // namespace plat
