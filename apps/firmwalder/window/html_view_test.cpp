/*
 * Checks what the page view lets through and how it draws it. One test asks for a picture on this
 * computer, one counts the colours of a rendered page, and one loads pages from a test server and
 * compares the text that ends up in the view.
 */
#include "firmwalder/window/html_view.h"

#include <gmock/gmock.h>

#include <QImage>
#include <QTextDocument>
#include <map>

#include "firmwalder/window/qt_test.h"
#include "support/update_server.h"

namespace {

class HtmlViewTest : public PumpedQtTest {};

TEST_F(HtmlViewTest, ShowsNoFileOfThisComputer) {
    const std::string path = testing::TempDir() + "secret.png";
    QImage picture(20, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // The picture must really be there, or the null image expected below would prove nothing.
    ASSERT_TRUE(picture.save(QString::fromStdString(path)));
    const QUrl address = QUrl::fromLocalFile(QString::fromStdString(path));
    app::HtmlView view;
    view.app::HtmlView::show(L"<img src='" + address.toString().toStdWString() + L"'>");
    // The document hands the question to the view's loadResource, which answers a file address
    // with an empty picture.
    const QVariant shown = view.document()->resource(QTextDocument::ImageResource, address);
    EXPECT_TRUE(shown.value<QImage>().isNull());
}

// Pages may name the colour of some words, and rely on white paper.
TEST_F(HtmlViewTest, IsBlackOnWhiteOnADarkDesktop) {
    QPalette dark(Qt::white, Qt::darkGray, Qt::gray, Qt::black, Qt::darkGray, Qt::white, Qt::white,
                  Qt::black, Qt::black);
    // A link colour that differs from the view's own dark blue, (0, 0, 139), shows which of the
    // two wins.
    dark.setColor(QPalette::Link, Qt::yellow);
    QApplication::setPalette(dark);
    for (const auto& [html, ink] :
         {std::pair(L"<h1>MMMM</h1>", QColor(Qt::black)),
          std::pair(L"<h1><a href='a'>MMMM</a></h1>", QColor(0, 0, 139))}) {
        app::HtmlView view;
        view.resize(300, 100);
        view.app::HtmlView::show(html);
        const QImage picture = view.grab().toImage();
        std::map<QRgb, int> pixels;
        // Counts row by row: at a width of 300, i = 301 is column 1 of row 1.
        for (int i = 0; i < picture.width() * picture.height(); ++i) {
            ++pixels[picture.pixel(i % picture.width(), i / picture.width())];
        }
        // At a scale of 1 there are 30,000 pixels, so more than a third must be pure white. The
        // blended edges of letters match neither colour, hence the low bound for the ink.
        EXPECT_GT(pixels[qRgb(255, 255, 255)], 10'000);
        EXPECT_GT(pixels[ink.rgb()], 200);
    }
}

TEST_F(HtmlViewTest, ShowsAPageOrWhereToReadIt) {
    UpdateServer_t server("updates.example");
    constexpr char cElsewhere[] = "Read it at https://updates.example/files/page";
    const struct {
        const char* what;
        std::string page;
        const wchar_t* query;
        const char* shown;
    } cases[] = {
        {"an address in the query", "<p>Be kind</p>", L"?back=https://www.brelko.example/",
         "Be kind"},
        {"such a picture", "<img src='/httpdocs/logo.png'>Be kind", L"", "Be kind"},
        {"made by a script", "<body> <script>show('Be kind')</script></body>", L"", cElsewhere},
        {"unknown encoding", "<meta charset='x-odd'><p>Be kind</p>", L"", cElsewhere},
        {"a PDF", "%PDF-1.4\n1 0 obj", L"", cElsewhere},
        {"cut short", "<p>Be kind, unless</p>", L"?cut=10", cElsewhere},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        server.AddFile("page", c.page);
        app::HtmlView view;
        bool isShown = false;
        view.load(std::wstring(L"https://updates.example/files/page") + c.query,
                  [&] { isShown = true; });
        ASSERT_TRUE(WaitUntil([&] { return isShown; }));
        // Where the address is shown it ends with the query, which cElsewhere leaves out; so a
        // part of the text is compared, not the whole.
        EXPECT_THAT(view.toPlainText().toStdString(), testing::HasSubstr(c.shown));
    }
}

}  // namespace
