/*
 * Starts a program with posix_spawnp and turns its end into one number, the way a shell does.
 * RunProgram builds the argument array, FileActions sets up the child's streams, and one of the
 * two WaitForEnd functions collects the child, so that it doesn't stay behind as a zombie.
 */
#include "plat/process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

namespace plat {

namespace {

class FileActions {
public:
    FileActions() {
        posix_spawn_file_actions_init(&mActions);
        posix_spawn_file_actions_addopen(&mActions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        // The child's output joins our standard error, which keeps it out of our own standard
        // output.
        posix_spawn_file_actions_adddup2(&mActions, STDERR_FILENO, STDOUT_FILENO);
    }
    ~FileActions() { posix_spawn_file_actions_destroy(&mActions); }
    FileActions(const FileActions&) = delete;
    FileActions& operator=(const FileActions&) = delete;

    const posix_spawn_file_actions_t* Get() const { return &mActions; }

private:
    posix_spawn_file_actions_t mActions;
};

int ExitStatus(int waited) {
    // Signal 9 gives 128 + 9 = 137, and "exit 11" gives 11.
    return WIFSIGNALED(waited) ? 128 + WTERMSIG(waited) : WEXITSTATUS(waited);
}

int WaitForEnd(pid_t program) {
    int status = 0;
    while (waitpid(program, &status, 0) < 0 && errno == EINTR) {
    }
    return ExitStatus(status);
}

int WaitForEnd(pid_t program, std::chrono::milliseconds limit) {
    const auto end = std::chrono::steady_clock::now() + limit;
    int status = 0;
    while (waitpid(program, &status, WNOHANG) == 0) {
        if (std::chrono::steady_clock::now() >= end) {
            // The child still has to be collected when it ends. The thread holds its own copy of
            // the id, as this call returns before it. The caller gets 0, the same as for success.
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
    std::vector<char*> arguments;
    for (const std::string& argument : command) {
        arguments.push_back(const_cast<char*>(argument.c_str()));
    }
    arguments.push_back(nullptr);
    const FileActions files;
    pid_t program = 0;
    // The error is returned, not left in errno, and status then stays as it was.
    if (const int error =
            posix_spawnp(&program, arguments[0], files.Get(), nullptr, arguments.data(), environ)) {
        return {error, std::generic_category()};
    }
    status = limit ? WaitForEnd(program, *limit) : WaitForEnd(program);
    return {};
}

int ProcessId() {
    return getpid();
}

}  // namespace plat
