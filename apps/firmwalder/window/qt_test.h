#pragma once

#include "firmwalder/window/main_thread.h"
#include "support/qt_test.h"

// A test with widgets, in which Qt also serves what is posted to the main thread.
class PumpedQtTest : public QtTest {
protected:
    PumpedQtTest() {
        static auto* pump = new app::MainThreadPump_t;
        EXPECT_NE(pump, nullptr);
    }
};
