// Runs a program with an emulated unit of the maker plugged in:
//
//     usb_unit SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…]
//
// The program is the ordinary one; it finds the unit through libusb like a real one. script.h tells
// what can stand in SCRIPT, unit.h how TRANSCRIPT reads. Ends with the program's exit status.
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>
#include <thread>

#include "usb_unit/usbfs.h"

namespace {

// umockdev answers for the system only in programs that were started with its library.
void StartAgainWithEmulation(char** arguments) {
    constexpr char cLibrary[] = "libumockdev-preload.so.0";
    const char* const loaded = getenv("LD_PRELOAD");
    const std::string libraries = loaded == nullptr ? "" : loaded;
    if (libraries.find(cLibrary) == libraries.npos) {
        setenv("LD_PRELOAD", (libraries + " " + cLibrary).c_str(), true);
        execv("/proc/self/exe", arguments);
        throw std::runtime_error("cannot start again");
    }
}

std::vector<usb_unit::Rule_t> RulesOf(const char* path) {
    std::ifstream script(path);
    if (!script) {
        throw std::runtime_error(std::string("cannot open ") + path);
    }
    std::vector<usb_unit::Rule_t> rules = usb_unit::ReadScript(script);
    const std::vector<usb_unit::Rule_t> ordinary = usb_unit::OrdinaryRules();
    rules.insert(rules.end(), ordinary.begin(), ordinary.end());
    return rules;
}

pid_t Start(char** command) {
    const pid_t program = fork();
    if (program == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);  // it could do nothing without the unit
        execvp(command[0], command);
        std::perror(command[0]);
        _exit(127);
    }
    return program;
}

int Run(char** arguments) {
    usb_unit::Unit_t unit(RulesOf(arguments[1]), arguments[2]);
    usb_unit::Usbfs_t usbfs(unit);
    const pid_t program = Start(arguments + 3);
    int status = 0;
    while (waitpid(program, &status, WNOHANG) == 0) {
        usbfs.Tick();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 4) {
        std::fprintf(stderr, "usb_unit SCRIPT TRANSCRIPT PROGRAM [ARGUMENT…]\n");
        return 2;
    }
    try {
        StartAgainWithEmulation(arguments);
        return Run(arguments);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "usb_unit: %s\n", error.what());
        return 2;
    }
}
