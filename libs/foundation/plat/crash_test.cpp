/*
 * Lets child processes crash and checks what they leave in the report folder. The parent empties
 * the folder, forks and waits, while the child installs the crash handler and runs the function it
 * was given. The one report found afterwards is returned as text, in which each test looks for its
 * own traces.
 */
#include "plat/crash.h"

#include <alloca.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>
#include <vector>

#include "plat/fs.h"
#include "plat/thread.h"

namespace {

// What a process that ends like this leaves behind.
std::string ReportOf(void (*crash)(), int signal) {
    plat::fs::RemoveAll(plat::crash::ReportFolder());
    const pid_t process = fork();
    if (process == 0) {
        plat::crash::SetBreadcrumbs("opened the last drawer");
        plat::crash::Install("Tester", "1.2.3");
        crash();
        // Reached only when the crash did not end the process. The normal exit then fails the
        // WIFSIGNALED check in the parent, and no test runs twice.
        _exit(0);
    }
    int status = 0;
    waitpid(process, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == signal) << status;

    std::vector<std::string> names;
    plat::fs::List(plat::crash::ReportFolder(), names);
    std::string report;
    if (names.size() != 1 || !names[0].starts_with("Tester_")) {
        ADD_FAILURE() << names.size() << " reports";
    } else {
        plat::fs::ReadFile(plat::crash::ReportFolder() + "/" + names[0], report);
    }
    return report;
}

TEST(Crash, LeavesAReport) {
    const std::string report = ReportOf([] { raise(SIGSEGV); }, SIGSEGV);
    EXPECT_TRUE(report.starts_with("Tester 1.2.3\nCrashed by signal SIGSEGV\n")) << report;
    EXPECT_NE(report.npos, report.find("opened the last drawer")) << report;
    EXPECT_NE(report.npos, report.find("(main+")) << report;
}

TEST(Crash, ThreadsThatCrashTogetherLeaveAWholeReport) {
    const auto crash = [] {
        std::vector<std::thread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([] { raise(SIGSEGV); });
        }
        // Keeps the child from going on to its normal exit before a signal has ended it.
        threads.front().join();
    };
    for (int i = 0; i < 20; ++i) {
        const std::string report = ReportOf(crash, SIGSEGV);
        EXPECT_NE(report.npos, report.find("libstdc++")) << report;  // which starts threads
    }
}

void UseUpStack() {
    for (;;) {
        // What alloca gives is freed only when the function returns, so the stack grows by at
        // least 1024 bytes a turn. The volatile write touches each piece.
        static_cast<volatile char*>(alloca(1024))[0] = 0;
    }
}

TEST(Crash, AThreadThatUsesUpItsStackLeavesAReport) {
    const std::string report = ReportOf([] { plat::StartThread(UseUpStack).join(); }, SIGSEGV);
    EXPECT_NE(report.npos, report.find("Stack:")) << report;
}

}  // namespace
