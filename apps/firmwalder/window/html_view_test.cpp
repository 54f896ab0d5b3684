#include "firmwalder/window/html_view.h"

#include <QImage>
#include <QTextDocument>

#include "firmwalder/window/qt_test.h"

namespace {

class HtmlViewTest : public QtTest {};

TEST_F(HtmlViewTest, ShowsNoFileOfThisComputer) {
    const std::string path = testing::TempDir() + "secret.png";
    QImage picture(20, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(QString::fromStdString(path)));
    const QUrl address = QUrl::fromLocalFile(QString::fromStdString(path));
    app::HtmlView view;
    view.app::HtmlView::show(L"<img src='" + address.toString().toStdWString() + L"'>");
    const QVariant shown = view.document()->resource(QTextDocument::ImageResource, address);
    EXPECT_TRUE(shown.value<QImage>().isNull());
}

}  // namespace
