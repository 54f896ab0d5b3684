#include "firmwalder/window/html_view.h"

#include <QDesktopServices>
#include <QPointer>
#include <QStringDecoder>
#include <thread>

#include "NET/exception.h"
#include "NET/server_session.h"
#include "NET/url.h"
#include "THR/cancel.h"
#include "USG/analytics_collector.h"
#include "base/thread.h"
#include "firmwalder/text.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr unsigned int cStatusOk = 200;
constexpr int cHttpsPort = 443;

bool IsWebAddress(const QUrl& url) {
    return url.scheme() == "http" || url.scheme() == "https";
}

// Always over HTTPS. Empty when it can't be had.
QByteArray Fetch(const std::wstring& url) {
    try {
        std::wstring host;
        std::wstring folder;
        std::wstring file;
        if (!net::CrackUrl(url, host, folder, file)) {
            return {};
        }
        net::ServerSession_t session(host, cHttpsPort);
        const auto exchange = session.CreateBinaryHttpFile();
        net::Bytes_t bytes;
        const thr::CancelRequestedFunctor_t nobodyCancels;
        exchange->SendDataRequest(net::PathOnServer(url), bytes, nobodyCancels);
        unsigned int status = 0;
        if (!exchange->QueryInfoStatusCode(status) || status != cStatusOk) {
            return {};
        }
        return {reinterpret_cast<const char*>(bytes.data()), static_cast<qsizetype>(bytes.size())};
    } catch (const base::except::Exception_t&) {
        return {};
    }
}

// Hands the answer to the view on the main thread, if it is still there.
template <typename Show>
void FetchFor(HtmlView* view, const std::wstring& url, Show show) {
    const QPointer<HtmlView> watched(view);
    std::thread([=] {
        const QByteArray content = Fetch(url);
        base::thread::RunOnMainThread([=] {
            if (watched) {
                show(*watched, content);
            }
        });
    }).detach();
}

}  // namespace

HtmlView::HtmlView(QWidget* parent) : QTextBrowser(parent) {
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

void HtmlView::load(const std::wstring& url) {
    setPlainText(Q(Text("Loading...")));
    FetchFor(this, url, [url](HtmlView& view, const QByteArray& content) {
        if (content.isEmpty()) {
            const QString address = Q(url).toHtmlEscaped();
            view.setHtml(Q(Text("The page can't be shown here. Read it at")) + " <a href=\"" +
                         address + "\">" + address + "</a>");
        } else {
            view.document()->setBaseUrl(QUrl(Q(url)));
            view.setHtml(QStringDecoder::decoderForHtml(content)(content));
        }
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
