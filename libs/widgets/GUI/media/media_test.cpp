/*
 * Drives the scrubber and the photo view with key presses, clicks and drags, and checks the
 * outcome by painted pixels, slider values and the contents of QPixmapCache. Delegates local to
 * the tests count or collect the reports where these matter.
 */
#include <QDir>
#include <QPixmapCache>

#include "GUI/media/media_selection.h"
#include "GUI/media/scrubber.h"
#include "support/control_test.h"

namespace {

using Media = ControlTest;

TEST_F(Media, AScrubberReportsEachMoveOnceAndMarksASection) {
    struct Counter_t : gui::GUIScrubberDelegate {
        void knobUpdated(gui::GUIScrubber&) override { ++moves; }
        int moves = 0;
    } counter;
    gui::GUIScrubber scrubber;
    scrubber.cell.videoSectionGradient = {Qt::red, Qt::red};
    scrubber.setMaximum(100);
    scrubber.resize(200, 20);
    Show(scrubber);
    // Settles the knob's place before the delegate is set, so that the first layout isn't counted
    // as a move.
    scrubber.grab();
    scrubber.setScrubberDelegate(&counter);
    scrubber.setValue(15);
    Press(scrubber, Qt::Key_PageUp);
    scrubber.grab();
    // One move for setValue and one for Page Up, which leaves the value at 25; the second grab
    // finds the knob in its place and reports nothing.
    EXPECT_EQ(2, counter.moves);

    scrubber.drawVideoGradientFromCurrentValueToPosition(50);
    scrubber.drawVideoGradientFromCurrentValueToPosition(10);
    // From 25 to 50 of 100 on a bar 200 wide is x 50 to 100, with a square end. The call with 10
    // lies before the value and changes nothing.
    EXPECT_TRUE(Pixel(scrubber, 99, 6) == Qt::red && Pixel(scrubber, 100, 10) != Qt::red);
    scrubber.drawVideoGradient(75);
    // 25 + 75 reaches the end of the bar, where the section has a round corner, so the outermost
    // pixel in the top row stays clear.
    EXPECT_TRUE(Pixel(scrubber, 197, 10) == Qt::red && Pixel(scrubber, 199, 6) != Qt::red);
    scrubber.setMaximum(0);
    scrubber.drawVideoGradient(5);
    EXPECT_FALSE(scrubber.cell.willDrawVideoSection);
}

TEST_F(Media, AClickOnAScrubberGoesThereAndDragsOn) {
    for (const Qt::LayoutDirection direction : {Qt::LeftToRight, Qt::RightToLeft}) {
        QWidget window;
        window.setLayoutDirection(direction);
        gui::GUIScrubber scrubber(Qt::Horizontal, &window);
        gui::GUIScrubber upright(Qt::Vertical, &window);
        for (gui::GUIScrubber* each : {&scrubber, &upright}) {
            each->setRange(0, 100);
        }
        scrubber.setGeometry(0, 0, 200, 24);
        upright.setGeometry(0, 30, 24, 200);
        Show(window);
        Click(scrubber, {150, 2});
        EXPECT_NEAR(75, scrubber.value(), 3);
        // An upright slider has its maximum at the top, so 50 down from the top of 200 is 75.
        Click(upright, {12, 50});
        EXPECT_NEAR(75, upright.value(), 3);
        QTest::mousePress(WindowOf(window), Qt::LeftButton, {}, {60, 12});
        EXPECT_NEAR(30, scrubber.value(), 3);
        // 40 pixels further is 20 more in value, but only if the press has taken hold of the knob.
        QTest::mouseMove(WindowOf(window), {100, 12});
        QTest::mouseRelease(WindowOf(window), Qt::LeftButton, {}, {100, 12});
        EXPECT_NEAR(50, scrubber.value(), 3);
    }
}

TEST_F(Media, ASubtitleIsThereWhateverScriptTheTitleHas) {
    struct Owner_t : gui::GUIMediaSelectionProtocol {
        void mediaSelected(const gui::GUIIKPhoto&) override {}
    } owner;
    for (const int points : {9, 18, 20}) {
        QApplication::setFont(QFont("DejaVu Sans", points));
        const auto tile = [&](const QString& subtitle) {
            gui::GUIMediaSelectionViewController view(
                {std::make_shared<gui::GUIIKPhoto>("", "", "富士山の頂上", subtitle)}, owner);
            view.setFocusPolicy(Qt::NoFocus);
            view.resize(300, 200);
            return view.grab().toImage();
        };
        // Both views have the same title and no picture, so it is the subtitle that has to make
        // the difference.
        EXPECT_NE(tile(""), tile("13 May")) << points;
    }
}

TEST_F(Media, OnlyPhotosInViewAreDecodedAndAClickChoosesOne) {
    struct Owner_t : gui::GUIMediaSelectionProtocol {
        void mediaSelected(const gui::GUIIKPhoto& photo) override { keys += photo.key; }
        QString keys;
    } owner;
    const QString path = QDir::home().filePath("red.png");
    ASSERT_TRUE(Filled(400, 300, Qt::red).save(path));
    gui::GUIMediaSelectionViewController::Photos_t photos;
    for (int index = 0; index < 50; ++index) {
        photos.push_back(std::make_shared<gui::GUIIKPhoto>(index == 1 ? "missing" : path,
                                                           QString::number(index), "Title", ""));
    }
    gui::GUIMediaSelectionViewController view(photos, owner);
    view.resize(260, 200);
    Show(view);
    EXPECT_EQ(QColor(Qt::red), Pixel(view, 50, 40));
    QPixmap tile;
    EXPECT_FALSE(QPixmapCache::find(photos.back()->imageUID(), &tile));
    Click(view, {160, 40});
    view.clearSelection();
    // The photo with the missing file can still be chosen, and clearing the selection adds no
    // second key.
    EXPECT_EQ("1", owner.keys);

    photos[0]->setImagePath({});
    photos[0]->setImage(Filled(4, 3, Qt::blue).toImage());
    EXPECT_EQ(QColor(Qt::blue), Pixel(view, 50, 40));
}

TEST_F(Media, ALargeScreenFullOfPhotosIsDecodedOnce) {
    struct Owner_t : gui::GUIMediaSelectionProtocol {
        void mediaSelected(const gui::GUIIKPhoto&) override {}
    } owner;
    gui::GUIMediaSelectionViewController::Photos_t photos;
    for (int index = 0; index < 600; ++index) {
        photos.push_back(std::make_shared<gui::GUIIKPhoto>("", "", "", ""));
    }
    gui::GUIMediaSelectionViewController view(photos, owner);
    view.resize(3840, 2160);
    view.grab();
    QPixmap tile;
    // The first tile would be among the first to be dropped if the 600 tiles, at 27 KB each about
    // 16 MB, were too much for the cache.
    EXPECT_TRUE(QPixmapCache::find(photos.front()->imageUID(), &tile));
}

}  // namespace
