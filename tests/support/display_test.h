#pragma once

#include <string>

#include "support/control_test.h"
#include "support/display.h"

struct WithDisplay_t {
    WithDisplay_t() { Display_t::StartOnce(); }
};

// A test with a real pointer, and with windows that take the keyboard from each other. Its events
// come from outside the process, as the user's do.
//
// Run it by itself, as ctest does: Qt's application object must not be there yet.
class DisplayTest : private WithDisplay_t, public ControlTest {
protected:
    // Does what xdotool does: "click 1", "key Down".
    static void Act(const std::string& commands) {
        EXPECT_TRUE(Display_t::Run("xdotool " + commands)) << commands;
    }

    // The widget's window may still be on its way to its place.
    static void MovePointerTo(const QWidget& widget, const QPoint& point) {
        EXPECT_TRUE(WaitUntil([&] {
            const QPoint place = widget.mapToGlobal(point);
            if (QCursor::pos() == place) {
                return true;
            }
            Act("mousemove " + std::to_string(place.x()) + " " + std::to_string(place.y()));
            return false;
        }));
    }
    static void ClickOn(const QWidget& widget, const QPoint& point, int button = 1) {
        MovePointerTo(widget, point);
        Act("click " + std::to_string(button));
    }
};
