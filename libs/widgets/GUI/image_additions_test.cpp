/*
 * Checks the pixels, the scale, the result of writing and the place of drawn text, with real files
 * in the test's folder.
 */
#include "GUI/image_additions.h"

#include <QApplication>
#include <QTextDocument>

#include "support/qt_test.h"
#include "support/test_folder.h"

namespace {

class ImageAdditions : public TestFolder_t {
protected:
    ImageAdditions() { StartQtOnce(); }
};

TEST_F(ImageAdditions, PicturesKeepTheirPixelsAndScale) {
    QImage source(6, 4, QImage::Format_RGB888);
    source.fill(Qt::red);
    source.setPixelColor(5, 3, Qt::blue);
    source.setDevicePixelRatio(2);
    gdi::CoreGraphicsImage_t image;
    gui::SetImageFromNSImage(image, source);
    // 6 by 4 pixels at a ratio of 2 make a size of 3 by 2, while pixel() still counts in pixels.
    EXPECT_EQ(gdi::Size_t(3, 2), image.Size());
    EXPECT_EQ(0xFF0000FF, gui::imageFromCGImageRef(image.Picture()).pixel(5, 3));

    const QString path = QString::fromStdWString(mFolder + L"picture");
    EXPECT_TRUE(gui::writePngImageToPath(source, path));
    EXPECT_FALSE(gui::writeJpgImageToPath(QImage(), path));
    EXPECT_FALSE(gui::writeJpgImageToPath(source, path + "/below"));
    // Reads the PNG back: neither of the failed JPEG writes may have touched it.
    EXPECT_EQ(0xFF0000FF, QImage(path).pixel(5, 3));
}

TEST_F(ImageAdditions, TextGoesOnACopy) {
    QImage blank(60, 60, QImage::Format_ARGB32_Premultiplied);
    blank.fill(Qt::white);
    QTextDocument text("Hi");
    const QImage written = gui::imageWithAttributedString(blank, text, {30, 30});
    // The text starts at y 30, so the rows above must be as before.
    EXPECT_EQ(blank.copy(0, 0, 60, 30), written.copy(0, 0, 60, 30));
    EXPECT_NE(blank, written);
}

}  // namespace
