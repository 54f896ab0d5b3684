/*
 * Checks that a running update outlasts requests, signals, `exit` and `_exit`. The first test asks
 * in its own process. The three that end a process run as death tests: a lambda plays the program,
 * and its exit code and its text on stderr tell how it went. Pauses of 300 ms separate requests,
 * because those within 250 ms count as one.
 */
#include "firmwalder/installation.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <thread>

#include "support/made_up_inhibitors.h"

namespace {

using app::EndAnswer_t;
using namespace std::chrono_literals;

TEST(Installation, OnlyARepeatedRequestDuringTheWaitGivesUp) {
    EXPECT_EQ(EndAnswer_t::Granted, app::RequestEnd());
    thr::CancelRequestedFunctor_t isGivenUp;
    {
        const app::Installation_t installation;
        EXPECT_EQ(EndAnswer_t::Refused, app::RequestEnd());
        EXPECT_EQ(EndAnswer_t::Refused, app::RequestEnd());
        // Longer than the 250 ms of one request. The refused requests above have already set the
        // time of the first, so the next one counts as repeated although the announcement is new.
        std::this_thread::sleep_for(300ms);
        const app::UnansweredAnnouncement_t nextRegion(isGivenUp);
        EXPECT_FALSE(isGivenUp());
        EXPECT_EQ(EndAnswer_t::WaitIsGivenUp, app::RequestEnd());
        EXPECT_TRUE(isGivenUp());
    }
    EXPECT_FALSE(isGivenUp());
    const app::Installation_t another;
    const app::UnansweredAnnouncement_t announcement(isGivenUp);
    // The constructor of the new installation has forgotten the earlier requests, so this is a
    // first one again.
    EXPECT_EQ(EndAnswer_t::AskAgain, app::RequestEnd());
    EXPECT_EQ(EndAnswer_t::AskAgain, app::RequestEnd()) << "a double click";
    EXPECT_FALSE(isGivenUp());
}

TEST(Installation, ALogoutGivesNothingUp) {
    const auto logOut = [] {
        thr::CancelRequestedFunctor_t isGivenUp;
        const app::Installation_t installation;
        const app::UnansweredAnnouncement_t announcement(isGivenUp);
        for (const int signal : {SIGTERM, SIGHUP, SIGHUP}) {
            std::raise(signal);
            std::this_thread::sleep_for(300ms);
        }
        std::fputs(isGivenUp() ? "given up" : "went on", stderr);
    };
    EXPECT_EXIT(logOut(), testing::KilledBySignal(SIGTERM), "when this update is over.*went on");
}

// As the libraries for windows do when the display is gone: one by `exit`, the other by `_exit`.
// Whatever the worker uses stays as it is.
TEST(Installation, OutlastsAnExitAndIsTheLast) {
    const auto loseDisplay = [](void (*end)(int)) {
        app::HoldExitDuringInstallations();
        // Its destructor would turn the expected exit code into an abort, should static objects be
        // destroyed.
        static const struct UsedByWorker_t {
            ~UsedByWorker_t() { std::abort(); }
        } used;
        static std::promise<void> hasBegun;
        std::thread([] {
            {
                const app::Installation_t installation;
                hasBegun.set_value();
                std::this_thread::sleep_for(500ms);
                std::fputs("whole", stderr);
            }
            // Waits for good, because the hold of the ending program was there before the first
            // installation ended.
            const app::Installation_t next;
            std::abort();
        }).detach();
        hasBegun.get_future().wait();
        end(1);
    };
    EXPECT_EXIT(loseDisplay(std::exit), testing::ExitedWithCode(1), "whole");
    EXPECT_EXIT(loseDisplay(_exit), testing::ExitedWithCode(1), "whole");
}

// Qt opens links through one, and waits for it.
TEST(Installation, AForkedChildEndsAtOnce) {
    const auto endOfChild = [] {
        app::HoldExitDuringInstallations();
        const app::Installation_t installation;
        const pid_t child = fork();
        if (child == 0) {
            // A child that waited would be killed by this, and the parent would end with
            // EXIT_FAILURE instead of 7.
            alarm(20);
            _exit(7);
        }
        int status = 0;
        waitpid(child, &status, 0);
        // Passes by the program's own `_exit`, which would wait for the installation that still
        // lives here.
        std::_Exit(WIFEXITED(status) ? WEXITSTATUS(status) : EXIT_FAILURE);
    };
    EXPECT_EXIT(endOfChild(), testing::ExitedWithCode(7), "");
}

TEST(Installation, KeepsTheComputerAwake) {
    const MadeUpInhibitors_t desktop;
    const app::Installation_t installation;
    EXPECT_NE("", desktop.HeldBySystem());
    EXPECT_NE("", desktop.HeldBySession());
}

}  // namespace
