#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <chrono>
#include <clocale>

// The one application object of a test program.
inline void StartQtOnce() {
    static int count = 1;
    static char* arguments[] = {const_cast<char*>("Firmwalder"), nullptr};
    static auto* application = new QApplication(count, arguments);
    EXPECT_NE(application, nullptr);
    std::setlocale(LC_NUMERIC, "C");
}

// A test with widgets, which needs no display.
class QtTest : public testing::Test {
protected:
    QtTest() { StartQtOnce(); }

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
