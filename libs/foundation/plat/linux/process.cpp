/*
 * Starts other programs with posix_spawnp, waits for them and collects their output, and sets up
 * streams and limits of this process. RunProgram, ReadProgram and BackgroundProgram all go through
 * Start, which takes the output and the flags that differ between them. Each started program is
 * also waited for, if need be by a thread of its own, so that none stays behind as a zombie.
 */
#include "plat/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <thread>

#include "plat/linux/fs_impl.h"

namespace plat {

namespace {

class FileActions {
public:
    // What the program prints goes to one of our outputs.
    explicit FileActions(int output) {
        posix_spawn_file_actions_init(&mActions);
        // With an empty input, a program that asks for something gets the end at once instead of
        // waiting for our terminal.
        posix_spawn_file_actions_addopen(&mActions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        // The copy does not inherit O_CLOEXEC, so the program keeps it while the original is
        // closed.
        posix_spawn_file_actions_adddup2(&mActions, output, STDOUT_FILENO);
    }
    ~FileActions() { posix_spawn_file_actions_destroy(&mActions); }
    FileActions(const FileActions&) = delete;
    FileActions& operator=(const FileActions&) = delete;

    const posix_spawn_file_actions_t* Get() const { return &mActions; }

private:
    posix_spawn_file_actions_t mActions;
};

// The program gets the system's own way with closed pipes and with requests to stop back.
class Attributes {
public:
    explicit Attributes(short flags) {
        posix_spawnattr_init(&mAttributes);
        sigset_t usual;
        sigemptyset(&usual);
        // An ignored signal stays ignored in a started program, and ProtectStreams has SIGPIPE
        // ignored here. Without this, a program that prints into a closed pipe would not be ended
        // by it.
        for (const int request : {SIGPIPE, SIGHUP, SIGINT, SIGTERM, SIGTSTP}) {
            sigaddset(&usual, request);
        }
        posix_spawnattr_setsigdefault(&mAttributes, &usual);
        // The set of signals has no effect without this flag.
        posix_spawnattr_setflags(&mAttributes, flags | POSIX_SPAWN_SETSIGDEF);
    }
    ~Attributes() { posix_spawnattr_destroy(&mAttributes); }
    Attributes(const Attributes&) = delete;
    Attributes& operator=(const Attributes&) = delete;

    const posix_spawnattr_t* Get() const { return &mAttributes; }

private:
    posix_spawnattr_t mAttributes;
};

// The pointers lead into the strings of the command, which must outlive the result. The null at
// the end marks the end of the list for the system.
std::vector<char*> ArgumentsOf(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& argument : command) {
        arguments.push_back(const_cast<char*>(argument.c_str()));
    }
    arguments.push_back(nullptr);
    return arguments;
}

// It prints to the given one of our outputs.
std::error_code Start(const std::vector<std::string>& command, int output, short flags,
                      pid_t& program) {
    const std::vector<char*> arguments = ArgumentsOf(command);
    const FileActions files(output);
    const Attributes attributes(flags);
    // The call returns its error number instead of setting errno; 0 makes an error_code that
    // counts as none.
    return {posix_spawnp(&program, arguments[0], files.Get(), attributes.Get(), arguments.data(),
                         environ),
            std::generic_category()};
}

int ExitStatus(int waited) {
    // As shells do it: an exit with 3 gives 3, an end by signal 9 gives 137.
    return WIFSIGNALED(waited) ? 128 + WTERMSIG(waited) : WEXITSTATUS(waited);
}

int WaitForEnd(pid_t program) {
    int status = 0;
    // A signal to us may interrupt the waiting, which says nothing about the program.
    while (waitpid(program, &status, 0) < 0 && errno == EINTR) {
    }
    return ExitStatus(status);
}

int WaitForEnd(pid_t program, std::chrono::milliseconds limit) {
    const auto end = std::chrono::steady_clock::now() + limit;
    int status = 0;
    while (waitpid(program, &status, WNOHANG) == 0) {
        if (std::chrono::steady_clock::now() >= end) {
            // The program may go on after the limit. The thread takes its status whenever it ends,
            // and the caller gets 0 meanwhile.
            std::thread([program] { WaitForEnd(program); }).detach();
            return 0;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return ExitStatus(status);
}

}  // namespace

std::error_code RunProgram(const std::vector<std::string>& command, int& status,
                           std::optional<std::chrono::milliseconds> limit) {
    pid_t program = 0;
    // Its output goes to our error stream, so it does not mix with what we print as a result.
    const std::error_code error = Start(command, STDERR_FILENO, 0, program);
    if (!error) {
        status = limit ? WaitForEnd(program, *limit) : WaitForEnd(program);
    }
    return error;
}

std::error_code ReadProgram(const std::vector<std::string>& command, std::string& output,
                            std::size_t limit) {
    int ends[2];
    // Closed on exec, so that programs started by other threads do not hold the writing end open.
    if (pipe2(ends, O_CLOEXEC) != 0) {
        return fs::impl::LastError();
    }
    fs::impl::Descriptor ours(ends[0]), theirs(ends[1]);
    pid_t program = 0;
    if (const std::error_code error = Start(command, theirs.Get(), 0, program)) {
        return error;
    }
    // As long as we hold a writing end ourselves, reading would never come to an end.
    theirs.Close();
    // The extra byte shows that there was too much: with a limit of 4, a fifth byte makes size 5
    // and ends the loop, while exactly 4 are followed by a read of 0. The caller's output changes
    // only on success.
    std::string text(limit + 1, '\0');
    std::size_t size = 0;
    while (size <= limit) {
        const ssize_t count = read(ours.Get(), text.data() + size, text.size() - size);
        if (count == 0 || (count < 0 && errno != EINTR)) {
            break;
        }
        size += std::max<ssize_t>(count, 0);
    }
    ours.Close();  // which ends a program that goes on printing
    if (WaitForEnd(program) != 0 || size > limit) {
        return std::make_error_code(std::errc::io_error);
    }
    text.resize(size);
    output = std::move(text);
    return {};
}

// In a session of its own, so that the whole group can be ended and Ctrl-C stays with us.
BackgroundProgram::BackgroundProgram(const std::vector<std::string>& command) {
    if (Start(command, STDOUT_FILENO, POSIX_SPAWN_SETSID, mProcess)) {
        mProcess = 0;
    }
}

BackgroundProgram::~BackgroundProgram() {
    if (mProcess != 0) {
        // The leader of a session also leads a group with its own number, and the minus addresses
        // that group. A 0 here would mean our own group, hence the check above.
        kill(-mProcess, SIGTERM);
        WaitForEnd(mProcess);
    }
}

// Writing to a closed pipe now fails with an error instead of ending us. Free numbers from 0 to 2
// are filled with /dev/null, or a file opened later could get one and receive what is printed. If
// 1 is free, the first open takes and keeps it, and the next gets a number above 2, which is
// closed.
void ProtectStreams() {
    signal(SIGPIPE, SIG_IGN);
    int lowestFree = -1;
    do {
        lowestFree = open("/dev/null", O_RDWR);
    } while (lowestFree >= 0 && lowestFree <= STDERR_FILENO);
    close(lowestFree);
}

void RaiseOpenFileLimit() {
    if (rlimit limit{}; getrlimit(RLIMIT_NOFILE, &limit) == 0) {
        // A process may raise its soft limit up to the hard one without special rights. Programs
        // started later inherit it.
        limit.rlim_cur = limit.rlim_max;
        setrlimit(RLIMIT_NOFILE, &limit);
    }
}

// The kernel ends each argument with a zero byte.
std::vector<std::string> ProgramArguments() {
    std::vector<std::string> arguments;
    std::ifstream file("/proc/self/cmdline");
    std::string argument;
    std::getline(file, argument, '\0');  // the path
    // Empty arguments are kept, as two zero bytes in a row give an empty string.
    while (std::getline(file, argument, '\0')) {
        arguments.push_back(argument);
    }
    return arguments;
}

int ProcessId() {
    return getpid();
}

}  // namespace plat
