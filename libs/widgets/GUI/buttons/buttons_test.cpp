/*
 * Checks the painted controls by what can be seen of them: single pixels, whole images, size hints
 * and focus. Helpers show a control, send it clicks or keys and read its pixels back. Positions
 * count from the control's own corner, so tests that read pixels first fix its size.
 */
#include "GUI/buttons/buttons.h"

#include <QLineEdit>

#include "GUI/additions/fit_alert.h"
#include "GUI/additions/text_fitting.h"
#include "GUI/additions/view_additions.h"
#include "GUI/media/scrubber.h"
#include "GUI/widget_additions.h"
#include "support/control_test.h"
#include "support/lettered_grid.h"

namespace {

using Buttons = ControlTest;

TEST_F(Buttons, ABezelTakesNewColoursAndDarkensWhenPressedOrDisabled) {
    gui::GUICustomButton button(std::make_unique<gui::GUIDarkButtonCell>(), "");
    button.resize(60, 30);
    Show(button);
    EXPECT_GT(Pixel(button, 30, 1).red(), Pixel(button, 30, 5).red() + 15);
    auto& renderer = button.cell().buttonRenderer;
    // Equal ends leave no gradient, and the empty title covers no pixel, so the middle is exactly
    // 200.
    renderer.startColor = renderer.endColor = QColor(200, 0, 0);
    EXPECT_EQ(200, Pixel(button, 30, 15).red());
    QTest::mousePress(WindowOf(button), Qt::LeftButton);
    EXPECT_NEAR(130, Pixel(button, 30, 15).red(), 1);
    // The button must be up again before it is disabled, so that the 140 comes from being disabled
    // and not from the press, which gave 130.
    QTest::mouseRelease(WindowOf(button), Qt::LeftButton);
    button.setEnabled(false);
    EXPECT_NEAR(140, Pixel(button, 30, 15).red(), 1);
}

TEST_F(Buttons, WidthsFollowCellAndPadding) {
    gui::GUICustomButton plain(std::make_unique<gui::GUIDarkButtonCell>(), "Back");
    gui::GUICustomButton back(std::make_unique<gui::GUIDarkBackButtonCell>(), "Back");
    const int regular = plain.sizeHint().width();
    // Title and padding are the same for both, so the 14 is what the back cell adds.
    EXPECT_EQ(regular + 14, back.sizeHint().width());
    plain.cell().controlSize = gui::ControlSize_t::Mini;
    // Regular pads by 20 and Mini by 0.
    EXPECT_EQ(regular - 20, plain.sizeHint().width());
    plain.widthPadding = 5;
    // An explicit 5 replaces Mini's 0, and 5 - 20 = -15.
    EXPECT_EQ(regular - 15, plain.sizeHint().width());
}

TEST_F(Buttons, AnAmpersandIsPartOfTheTitle) {
    const QString title = "Rock & Roll";
    QPushButton sized;
    gui::setAutoSizedTitle(sized, title, {}, 14, 6, 0);
    gui::GUIFitAlertButton checked;
    checked.setTitle(title);
    const gui::GUICustomButton painted(std::make_unique<gui::GUIDarkButtonCell>(), title);
    const gui::GUIHyperlinkButton link(title);
    for (const QAbstractButton* button :
         std::initializer_list<const QAbstractButton*>{&sized, &checked, &painted, &link}) {
        EXPECT_EQ(title, gui::titleOfButton(*button));
        // Qt makes a shortcut of a single ampersand, so an empty shortcut shows that the title was
        // stored escaped.
        EXPECT_TRUE(button->shortcut().isEmpty());
    }
    EXPECT_NEAR(link.fontMetrics().horizontalAdvance(title), link.sizeHint().width(), 2);
    // Here the ampersand is a shortcut mark, and is dropped from the title.
    EXPECT_EQ("Open", gui::titleOfButton(QPushButton("&Open")));
}

TEST_F(Buttons, APullDownButtonKeepsItsTitle) {
    gui::CustomPopUpButton_t button;
    button.addItems({"Add", "A folder"});
    for (const bool pullsDown : {false, true}) {
        button.cell.pullsDown = pullsDown;
        button.setCurrentIndex(0);
        const QImage first = button.grab().toImage();
        button.setCurrentIndex(1);
        // The images are to match just when the button pulls down, so pullsDown is also the
        // expected answer.
        EXPECT_EQ(pullsDown, first == button.grab().toImage());
    }
}

TEST_F(Buttons, AClickSelectsASegment) {
    gui::GUIDarkSegmentedControl control;
    control.cell = {Qt::blue, Qt::blue, Qt::red, Qt::red, Qt::white};
    for (int segment = 0; segment < 3; ++segment) {
        control.addSegment("", 40);
    }
    control.resize(120, 24);
    Show(control);
    // Segments are 40 wide, so x = 60 is in the second, whose id is 1.
    Click(control, {60, 12});
    EXPECT_EQ(1, control.segments().checkedId());
    // A pixel beside the boundary at 40 is red only if the inner corner is square. The outer
    // corner at 1, 1 is cut off.
    EXPECT_EQ(QColor(Qt::red), Pixel(control, 41, 1));
    EXPECT_NE(QColor(Qt::blue), Pixel(control, 1, 1));
    control.setEnabled(false);
    // The second segment was selected by the click, but a disabled control paints it in the
    // deselected colour.
    EXPECT_EQ(QColor(Qt::blue), Pixel(control, 60, 12));
    gui::deselectAllSegments(control.segments());
    EXPECT_EQ(-1, control.segments().checkedId());
}

TEST_F(Buttons, TheEndsOfARowOfSegmentsAreRoundInBothReadingDirections) {
    for (const Qt::LayoutDirection direction : {Qt::LeftToRight, Qt::RightToLeft}) {
        gui::GUIDarkSegmentedControl control;
        control.setLayoutDirection(direction);
        control.cell = {Qt::blue, Qt::blue, Qt::red, Qt::red, Qt::white};
        for (int segment = 0; segment < 3; ++segment) {
            control.addSegment("", 40);
        }
        // Three times 40 fills the width, so both directions have their boundaries at 40 and 80.
        control.resize(120, 24);
        Show(control);
        for (const int x : {1, 118}) {
            EXPECT_NE(QColor(Qt::blue), Pixel(control, x, 1)) << x;
        }
        // Either side of those boundaries, where the corners are square.
        for (const int x : {38, 41, 78, 81}) {
            EXPECT_EQ(QColor(Qt::blue), Pixel(control, x, 1)) << x;
        }
    }
}

TEST_F(Buttons, TheKeyboardShowsWhereItIs) {
    QWidget window;
    // Made first, and so first in the tab order: one Tab from here reaches the button.
    QLineEdit first(&window);
    gui::GUICustomButton button(std::make_unique<gui::GUIDarkButtonCell>(), "Send", &window);
    gui::CustomPopUpButton_t popUp(&window);
    // Copies just the base part, which is enough because the dark cell adds no field of its own.
    popUp.cell = gui::GUIDarkPopUpButtonCell();
    gui::GUIHyperlinkButton link("Learn more", &window);
    gui::GUIDarkSegmentedControl segments(&window);
    segments.cell = {gui::White(0.4f), gui::White(0.2f)};
    // The row is a plain QWidget and takes no focus, so the second loop looks at the segment
    // instead.
    QWidget& segment = segments.addSegment("Map", 80);
    gui::GUIDarkColorWell well(&window);
    gui::GUIScrubber scrubber(Qt::Horizontal, &window);
    LetteredGrid_t grid(2, "ab");
    grid.setParent(&window);
    int y = 30;
    for (QWidget* view : std::initializer_list<QWidget*>{&button, &popUp, &link, &segments, &well,
                                                         &scrubber, &grid}) {
        view->setGeometry(0, y, 120, 30);
        y += 30;
    }
    Show(window);
    // Keeps the order in which the controls were made, for each Tab goes on by one.
    for (QWidget* control : std::initializer_list<QWidget*>{&button, &popUp, &link, &segment, &well,
                                                            &scrubber, &grid}) {
        const QImage plain = control->grab().toImage();
        Press(window, Qt::Key_Tab);
        EXPECT_TRUE(control->hasFocus());
        EXPECT_TRUE(plain != control->grab().toImage()) << control->y();
    }
}

// The greatest difference of brightness between a pixel and the ground in the corner.
int Contrast(QWidget& control) {
    const QImage image = control.grab().toImage().convertToFormat(QImage::Format_Grayscale8);
    // The margin of 4 keeps the outline out of the comparison. The ground is read at 4, 4, so no
    // text may reach that pixel.
    const int ground = qGray(image.pixel(4, 4));
    int contrast = 0;
    for (int x = 4; x < image.width() - 4; ++x) {
        for (int y = 4; y < image.height() - 4; ++y) {
            contrast = std::max(contrast, std::abs(qGray(image.pixel(x, y)) - ground));
        }
    }
    return contrast;
}

TEST_F(Buttons, ControlsWithoutColoursAreLegibleOnEveryDesktop) {
    for (const QColor desktop : {QColor(240, 240, 240), QColor(45, 45, 45)}) {
        QWidget window;
        window.setPalette(QPalette(desktop));
        // The base cell is given no colours, so the title has to suit the ground that comes from
        // the palette.
        gui::GUICustomButton button(std::make_unique<gui::GUICustomButtonCell>(), "Send", &window);
        gui::GUIHyperlinkButton link("Learn more", &window);
        gui::CustomPopUpButton_t popUp(&window);
        popUp.addItem("Hiking");
        gui::GUIDarkSegmentedControl segments(&window);
        segments.addSegment("Map", 80);
        for (QWidget* control :
             std::initializer_list<QWidget*>{&button, &link, &popUp, &segments}) {
            control->resize(120, 30);
            EXPECT_GT(Contrast(*control), 90);
        }
    }
}

}  // namespace
