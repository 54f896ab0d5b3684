#include "firmwalder/window/html_view.h"

#include <QDesktopServices>
#include <QPointer>
#include <QStringDecoder>
#include <algorithm>

#include "NET/exception.h"
#include "NET/http_file.h"
#include "NET/server_session.h"
#include "NET/url.h"
#include "THR/cancel.h"
#include "USG/analytics_collector.h"
#include "base/thread.h"
#include "firmwalder/text.h"
#include "firmwalder/window/pages.h"
#include "plat/thread.h"

namespace app {

namespace {

constexpr win::Duration_t cUsualTimeout = 0;

bool IsWebAddress(const QUrl& url) {
    return url.scheme() == "http" || url.scheme() == "https";
}

// Always over HTTPS. Empty when it can't be had.
QByteArray Fetch(const std::wstring& url) {
    try {
        const std::wstring address = net::SecureAddress(url);
        if (address.empty()) {
            return {};
        }
        net::ServerSession_t session;
        net::HttpFile_t file(session.Connection(), cUsualTimeout, cUsualTimeout);
        file.OpenURL(address);
        file.SendRequest(thr::CancelRequestedFunctor_t());
        unsigned int status = 0;
        const bool isWhole =
            file.QueryInfoStatusCode(status) && status == net::gcStatusOk && !file.WasInterrupted();
        return isWhole ? QByteArray::fromStdString(file.Response()) : QByteArray();
    } catch (const base::except::Exception_t&) {
        return {};
    }
}

// Empty for what is no page of text: a document of another kind, or one in an unknown encoding.
QString PageText(const QByteArray& content) {
    QStringDecoder decoder = QStringDecoder::decoderForHtml(content);
    if (!decoder.isValid() || content.startsWith("%PDF")) {
        return {};
    }
    const QString text = decoder(content);
    return text.contains(QChar::Null) ? QString() : text;
}

bool HasWords(const QTextDocument& document) {
    return std::ranges::any_of(document.toPlainText(),
                               [](QChar c) { return c.isLetterOrNumber(); });
}

// Hands the answer to the view on the main thread, if it is still there.
template <typename Show>
void FetchFor(HtmlView* view, const std::wstring& url, Show show) {
    const QPointer<HtmlView> watched(view);
    plat::StartThread([=] {
        const QByteArray content = Fetch(url);
        base::thread::RunOnMainThread([=] {
            if (watched) {
                show(*watched, content);
            }
        });
    }).detach();
}

}  // namespace

// Pages name their colours for white paper, whatever those of the desktop are. Links get theirs
// from the program's palette, unless a style says otherwise.
HtmlView::HtmlView(QWidget* parent) : QTextBrowser(parent) {
    QPalette paper = palette();
    paper.setColor(QPalette::Base, Qt::white);
    paper.setColor(QPalette::Text, Qt::black);
    setPalette(paper);
    document()->setDefaultStyleSheet("a:link { color: darkblue }");
    setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, [this](const QUrl& url) {
        const QUrl address = document()->baseUrl().resolved(url);
        if (IsWebAddress(address)) {
            QDesktopServices::openUrl(address);
        }
    });
}

void HtmlView::show(const std::wstring& html) {
    document()->setBaseUrl(QUrl(Q(usg::WebSiteRoot())));
    setHtml(Q(html));
}

void HtmlView::load(const std::wstring& url, std::function<void()> shown) {
    setPlainText(Q(Text("Loading...")));
    FetchFor(this, url, [url, shown](HtmlView& view, const QByteArray& content) {
        view.document()->setBaseUrl(QUrl(Q(url)));
        view.setHtml(PageText(content));
        if (!HasWords(*view.document())) {
            const QString address = Q(url).toHtmlEscaped();
            view.setHtml(Q(Text("The page can't be shown here. Read it at")) + " <a href=\"" +
                         address + "\">" + address + "</a>");
        }
        shown();
    });
}

// Pictures come later: the window does not wait for a server. Until then, and for everything else,
// there is an empty one; without any answer Qt would look for a file of this computer.
QVariant HtmlView::loadResource(int type, const QUrl& name) {
    const QUrl url = document()->baseUrl().resolved(name);
    if (url.scheme() == "data") {
        return {};  // the text itself holds it
    }
    if (type == QTextDocument::ImageResource && IsWebAddress(url)) {
        FetchFor(this, url.toString(QUrl::FullyEncoded).toStdWString(),
                 [name](HtmlView& view, const QByteArray& content) {
                     const QImage picture = QImage::fromData(content);
                     if (!picture.isNull()) {
                         view.document()->addResource(QTextDocument::ImageResource, name, picture);
                         view.document()->markContentsDirty(0, view.document()->characterCount());
                     }
                 });
    }
    return type == QTextDocument::ImageResource ? QVariant(QImage()) : QVariant(QByteArray());
}

}  // namespace app
