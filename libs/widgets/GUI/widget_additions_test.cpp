#include "GUI/widget_additions.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPixmap>
#include <QTextCursor>
#include <QTextDocument>

#include "support/qt_test.h"

namespace {

using base::graphics::Color_t;
using testing::ElementsAre;

class WidgetAdditions : public QtTest {};

TEST_F(WidgetAdditions, ColoursKeepEveryChannel) {
    for (int value = 0; value < 256; ++value) {
        const auto channel = static_cast<std::uint8_t>(value);
        const Color_t color{channel, 7, 254, channel};
        EXPECT_EQ(gui::graphicsColor(gui::colorWithGraphicsColor(color)).ARGB(), color.ARGB());
    }
    EXPECT_EQ(gui::graphicsColor(QColor::fromRgbF(0.5f, 0.5f, 0.5f)).ARGB(), 0xFF7F7F7Fu);
    EXPECT_EQ(gui::graphicsColor(QColor::fromHsv(10, 200, 200)).ARGB(), 0xFF000000u);
}

TEST_F(WidgetAdditions, LinksLeadToPagesAndShowTheirTextAsItStands) {
    const QString link = gui::hyperlinkWithURL("https://maker.example/get?a=1&b=2", "Get <it>");
    EXPECT_TRUE(link.contains("href=\"https://maker.example/get?a=1&amp;b=2\""))
        << link.toStdString();
    EXPECT_TRUE(link.contains("Get &lt;it&gt;"));
    EXPECT_EQ(gui::hyperlinkWithURL("https://maker.example", "Get <it>"), "Get &lt;it&gt;");
    EXPECT_FALSE(gui::attributedStringToMimicHyperLink("x").contains("href"));
}

TEST_F(WidgetAdditions, ALinkCanCoverARangeInAFontOfItsOwn) {
    QTextDocument document;
    const auto formatAt = [&](int position) {
        QTextCursor cursor(&document);
        cursor.setPosition(position + 1);  // it reports the character before it
        return cursor.charFormat();
    };
    const QFont font("Some Sans", 17, QFont::Bold);
    document.setHtml(gui::hyperlinkWithURL("https://maker.example/get", font, 4, 2, "<a> it&"));
    EXPECT_EQ(document.toPlainText(), "<a> it&");
    for (int position = 0; position < 7; ++position) {
        EXPECT_EQ(formatAt(position).isAnchor(), position == 4 || position == 5) << position;
    }
    EXPECT_EQ(formatAt(4).font().family(), "Some Sans");
    EXPECT_EQ(formatAt(4).fontPointSize(), 17);
    EXPECT_TRUE(formatAt(4).font().bold());

    document.setHtml(gui::attributedStringToMimicHyperLinkWithSize(9, "x"));
    EXPECT_EQ(formatAt(0).fontPointSize(), 9);
    EXPECT_TRUE(formatAt(0).fontUnderline() && !formatAt(0).isAnchor());
}

TEST_F(WidgetAdditions, TokensKeepEmptyPiecesBetweenSeparators) {
    EXPECT_THAT(gui::stringTokens(QLineEdit("a,,b")), ElementsAre("a", "", "b"));
    EXPECT_THAT(gui::stringTokens(QLineEdit(",")), ElementsAre("", ""));
    EXPECT_THAT(gui::stringTokens(QLineEdit("")), ElementsAre());
}

TEST_F(WidgetAdditions, APictureCoversItsLabelAtEverySize) {
    QImage picture(40, 10, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (int x = 15; x < 25; ++x) {
        for (int y = 0; y < 10; ++y) {
            picture.setPixelColor(x, y, Qt::blue);  // the part that a square label shows
        }
    }
    QLabel label;
    label.resize(10, 10);
    gui::setAspectFillImage(label, QPixmap::fromImage(picture));
    label.show();
    for (const int side : {10, 30, 20}) {
        label.resize(side, side);
        QApplication::processEvents();
        const QImage shown = label.pixmap().toImage();
        ASSERT_EQ(shown.size(), QSize(side, side));
        EXPECT_GT(shown.pixelColor(2, side / 2).blue(), 200);
        EXPECT_GT(shown.pixelColor(side - 3, side / 2).blue(), 200);
    }
}

}  // namespace
