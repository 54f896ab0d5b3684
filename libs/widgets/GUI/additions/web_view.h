#pragma once

#include <QTextBrowser>
#include <functional>
#include <optional>

namespace gui {

struct WebElement_t {
    QString tagName;
    QString type{};  // the attribute of that name
};

// Shows web content: rich text with links, without scripts or forms.
class WebView_t : public QTextBrowser {
public:
    using QTextBrowser::QTextBrowser;

    // The element that has the keyboard. Here that can only be a link.
    virtual std::optional<WebElement_t> activeElement() const {
        if (textCursor().hasSelection() && textCursor().charFormat().isAnchor()) {
            return WebElement_t{"a"};
        }
        return std::nullopt;
    }

    // Calls the function whenever setSource() has loaded a page, for as long as `context` lives.
    void whenLoaded(const QObject& context, std::function<void()> function) {
        connect(this, &QTextBrowser::sourceChanged, &context, std::move(function));
    }
};

}  // namespace gui
