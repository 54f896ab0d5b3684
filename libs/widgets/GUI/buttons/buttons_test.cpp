#include "GUI/buttons/buttons.h"

#include "GUI/additions/fit_alert.h"
#include "GUI/additions/text_fitting.h"
#include "GUI/additions/view_additions.h"
#include "GUI/widget_additions.h"
#include "support/control_test.h"

namespace {

using Buttons = ControlTest;

TEST_F(Buttons, ABezelTakesNewColoursAndDarkensWhenPressedOrDisabled) {
    gui::GUICustomButton button(std::make_unique<gui::GUIDarkButtonCell>(), "");
    button.resize(60, 30);
    Show(button);
    EXPECT_GT(Pixel(button, 30, 1).red(), Pixel(button, 30, 5).red() + 15);
    auto& renderer = button.cell().buttonRenderer;
    renderer.startColor = renderer.endColor = QColor(200, 0, 0);
    EXPECT_EQ(200, Pixel(button, 30, 15).red());
    QTest::mousePress(WindowOf(button), Qt::LeftButton);
    EXPECT_NEAR(130, Pixel(button, 30, 15).red(), 1);
    QTest::mouseRelease(WindowOf(button), Qt::LeftButton);
    button.setEnabled(false);
    EXPECT_NEAR(140, Pixel(button, 30, 15).red(), 1);
}

TEST_F(Buttons, WidthsFollowCellAndPadding) {
    gui::GUICustomButton plain(std::make_unique<gui::GUIDarkButtonCell>(), "Back");
    gui::GUICustomButton back(std::make_unique<gui::GUIDarkBackButtonCell>(), "Back");
    const int regular = plain.sizeHint().width();
    EXPECT_EQ(regular + 14, back.sizeHint().width());
    plain.cell().controlSize = gui::ControlSize_t::Mini;
    EXPECT_EQ(regular - 20, plain.sizeHint().width());
    plain.widthPadding = 5;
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
        EXPECT_TRUE(button->shortcut().isEmpty());
    }
    EXPECT_NEAR(link.fontMetrics().horizontalAdvance(title), link.sizeHint().width(), 2);
    EXPECT_EQ("Open", gui::titleOfButton(QPushButton("&Open")));
}

TEST_F(Buttons, AClickSelectsASegment) {
    gui::GUIDarkSegmentedControl control;
    control.cell = {Qt::blue, Qt::blue, Qt::red, Qt::red, Qt::white};
    for (int segment = 0; segment < 3; ++segment) {
        control.addSegment("", 40);
    }
    control.resize(120, 24);
    Show(control);
    Click(control, {60, 12});
    EXPECT_EQ(1, control.segments().checkedId());
    EXPECT_EQ(QColor(Qt::red), Pixel(control, 41, 1));
    EXPECT_NE(QColor(Qt::blue), Pixel(control, 1, 1));
    control.setEnabled(false);
    EXPECT_EQ(QColor(Qt::blue), Pixel(control, 60, 12));
    gui::deselectAllSegments(control.segments());
    EXPECT_EQ(-1, control.segments().checkedId());
}

}  // namespace
