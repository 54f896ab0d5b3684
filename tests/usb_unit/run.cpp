/*
 * Starts a program as a child and keeps an emulated device going beside it. The process first
 * replaces itself once to get umockdev's library loaded, then makes the gadget, hands it to
 * Usbfs_t and starts the program. Until that ends, a loop ticks about every two milliseconds.
 */
#include "usb_unit/run.h"

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>
#include <thread>

#include "usb_unit/usbfs.h"

namespace usb_unit {

namespace {

// umockdev answers for the system only in programs that were started with its library.
void StartAgainWithEmulation(char** arguments) {
    constexpr char cLibrary[] = "libumockdev-preload.so.0";
    const char* const loaded = getenv("LD_PRELOAD");
    const std::string libraries = loaded == nullptr ? "" : loaded;
    // After the restart the name is found, so the process does not start itself again and again.
    if (libraries.find(cLibrary) == libraries.npos) {
        setenv("LD_PRELOAD", (libraries + " " + cLibrary).c_str(), true);
        execv("/proc/self/exe", arguments);
        throw std::runtime_error("cannot start again");
    }
}

pid_t Start(char** command) {
    const pid_t program = fork();
    if (program == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);  // it could do nothing without the unit
        execvp(command[0], command);
        // Reached only when the program could not be started.
        std::perror(command[0]);
        _exit(127);
    }
    return program;
}

int Run(Gadget_t& gadget, char** command) {
    Usbfs_t usbfs(gadget);
    const pid_t program = Start(command);
    int status = 0;
    while (waitpid(program, &status, WNOHANG) == 0) {
        usbfs.Tick();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    // A program ended by signal 15 gives 143, as in a shell.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}  // namespace

int RunPluggedIn(int count, char** arguments, const MakeGadget_t& make) {
    if (count < 4) {
        std::fprintf(stderr, "%s SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…]\n", arguments[0]);
        return 2;
    }
    try {
        StartAgainWithEmulation(arguments);
        // What make() returns is a temporary that lives until Run() is done.
        return Run(*make(arguments[1], arguments[2]), arguments + 3);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s\n", arguments[0], error.what());
        return 2;
    }
}

}  // namespace usb_unit
