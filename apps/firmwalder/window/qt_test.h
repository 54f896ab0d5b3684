#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <chrono>

#include "firmwalder/window/main_thread.h"

// A test with widgets, which needs no display.
class QtTest : public testing::Test {
protected:
    QtTest() {
        static int count = 1;
        static char* arguments[] = {const_cast<char*>("Firmwalder"), nullptr};
        static auto* application = new QApplication(count, arguments);
        static auto* pump = new app::MainThreadPump_t;
        EXPECT_TRUE(application != nullptr && pump != nullptr);
    }

    // Lets the window run until the condition holds. False when it never does.
    template <typename Condition>
    static bool WaitUntil(Condition condition) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!condition() && std::chrono::steady_clock::now() < end) {
            QApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 20);
        }
        return condition();
    }
};
