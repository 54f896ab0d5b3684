#pragma once

#include <QTextBrowser>
#include <string>

namespace app {

// Shows notes and licences from the maker's servers. It reads no file of this computer, runs no
// scripts, and opens links in the user's browser.
class HtmlView : public QTextBrowser {
public:
    explicit HtmlView(QWidget* parent = nullptr);

    void show(const std::wstring& html);
    // Fetches a page and shows it. One that can't be had shows its address instead.
    void load(const std::wstring& url);

    QVariant loadResource(int type, const QUrl& name) override;
};

}  // namespace app
