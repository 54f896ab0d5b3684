#pragma once

#include <QTextBrowser>
#include <functional>
#include <string>

namespace app {

// Shows notes and licences from the maker's servers. It reads no file of this computer, runs no
// scripts, and opens links in the user's browser.
class HtmlView : public QTextBrowser {
public:
    explicit HtmlView(QWidget* parent = nullptr);

    void show(const std::wstring& html);
    // Fetches a page and shows it. In place of one that can't be had, or has no text that we can
    // show, stands its address. Tells when either is there, unless the view is gone by then.
    void load(const std::wstring& url, std::function<void()> shown);

    QVariant loadResource(int type, const QUrl& name) override;
};

}  // namespace app
