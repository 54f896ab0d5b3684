#include "plat/crash.h"

#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <stdio.h>
#include <string.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <iterator>

#include "plat/fs.h"

// The handler runs in a process that is broken in an unknown way. It calls only what is allowed in
// a signal handler, takes no lock, asks for no memory, and everything it needs was prepared before.
namespace plat::crash {

namespace {

struct Signal {
    int number;
    const char* name;
};
constexpr Signal cSignals[] = {{SIGSEGV, "SIGSEGV"}, {SIGBUS, "SIGBUS"},   {SIGILL, "SIGILL"},
                               {SIGFPE, "SIGFPE"},   {SIGABRT, "SIGABRT"}, {SIGTRAP, "SIGTRAP"},
                               {SIGSYS, "SIGSYS"}};

// Seconds. Walking the stack may wait for a lock that the crashed thread holds itself.
constexpr unsigned cLongestReport = 10;

constexpr std::size_t cSpareStackSize = 1 << 16;

std::atomic<const char*> gBreadcrumbs = nullptr;
char gPathStart[4096];  // folder, application name and "_"
char gProgram[256];     // name and version

void Write(int file, const char* text) {
    (void)!write(file, text, strlen(text));
}

char* AppendNumber(char* end, unsigned long number) {
    char digits[24];
    int count = 0;
    do {
        digits[count++] = static_cast<char>('0' + number % 10);
        number /= 10;
    } while (number != 0);
    while (count > 0) {
        *end++ = digits[--count];
    }
    *end = '\0';
    return end;
}

int CreateReport() {
    char path[sizeof gPathStart + 64];
    strcpy(path, gPathStart);
    char* end = AppendNumber(path + strlen(path), static_cast<unsigned long>(time(nullptr)));
    *end++ = '_';
    end = AppendNumber(end, static_cast<unsigned long>(getpid()));
    strcpy(end, ".crash");
    return open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
}

void WriteReport(int file, int signal) {
    Write(file, gProgram);
    Write(file, "\nCrashed by signal ");
    for (const Signal& known : cSignals) {
        if (known.number == signal) {
            Write(file, known.name);
        }
    }
    Write(file, "\n\nJust before:");
    if (const char* breadcrumbs = gBreadcrumbs; breadcrumbs != nullptr) {
        Write(file, breadcrumbs);
    }
    Write(file, "\n\nStack:\n");
    void* frames[128];
    backtrace_symbols_fd(frames, backtrace(frames, std::size(frames)), file);
}

// What breaks one thread often breaks others, too. The first one reports, and they must not end the
// process under it.
void Handle(int signal) {
    static std::atomic<pid_t> reporter = 0;
    const pid_t self = gettid();
    pid_t first = 0;
    if (reporter.compare_exchange_strong(first, self)) {
        alarm(cLongestReport);
        const int file = CreateReport();
        if (file >= 0) {
            WriteReport(file, signal);
            close(file);
        }
    } else if (first != self) {
        for (;;) {
            pause();
        }
    }
    ::signal(signal, SIG_DFL);
    raise(signal);
}

}  // namespace

void SetBreadcrumbs(const char* buffer) {
    gBreadcrumbs = buffer;
}

void Install(const std::string& applicationName, const std::string& version) {
    const std::string folder = ReportFolder();
    fs::CreateFolders(folder, 0700);
    const std::string start = folder + "/" + applicationName + "_";
    if (start.size() >= sizeof gPathStart) {
        return;
    }
    strcpy(gPathStart, start.c_str());
    snprintf(gProgram, sizeof gProgram, "%s %s", applicationName.c_str(), version.c_str());

    void* frame;
    backtrace(&frame, 1);  // loads what it needs now, not in the handler

    [[maybe_unused]] static const SpareStack* volatile spare = new SpareStack;  // for good
    struct sigaction action {};
    action.sa_handler = Handle;
    action.sa_flags = SA_ONSTACK;
    for (const Signal& signal : cSignals) {
        sigaction(signal.number, &action, nullptr);
    }
}

SpareStack::SpareStack() {
    stack_t stack{};
    if (sigaltstack(nullptr, &stack) == 0 && (stack.ss_flags & SS_DISABLE) != 0) {
        mRoom = std::make_unique_for_overwrite<char[]>(cSpareStackSize);
        stack = {.ss_sp = mRoom.get(), .ss_flags = 0, .ss_size = cSpareStackSize};
        sigaltstack(&stack, nullptr);
    }
}

SpareStack::~SpareStack() {
    if (mRoom != nullptr) {
        const stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
        sigaltstack(&none, nullptr);
    }
}

std::string ReportFolder() {
    return fs::Folder(fs::Place::Data) + "/Brelko/CrashReports";
}

}  // namespace plat::crash
