#include "GUI/widget_additions.h"

#include <QAbstractButton>
#include <QEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPalette>
#include <QPixmap>
#include <QRgba64>
#include <QUrl>

#include "base/log.h"

namespace gui {

namespace {

constexpr const char* cLinkStyle = "color:blue; text-decoration:underline";

// Draws the picture anew whenever its label changes size.
class AspectFill_t : public QObject {
public:
    AspectFill_t(QLabel& label, const QPixmap& picture)
        : QObject(&label), mLabel(label), mPicture(picture) {
        setObjectName(cName);
        label.setMinimumSize(1, 1);  // else the drawn picture would keep the label from shrinking
        label.installEventFilter(this);
        Draw();
    }

    bool eventFilter(QObject* /*watched*/, QEvent* event) override {
        if (event->type() == QEvent::Resize) {
            Draw();
        }
        return false;
    }

    static constexpr const char* cName = "aspectFill";

private:
    void Draw() {
        const qreal scale = mLabel.devicePixelRatioF();
        const QSize size = (QSizeF(mLabel.size()) * scale).toSize();
        QPixmap drawn =
            mPicture.scaled(size, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
        drawn = drawn.copy(
            QRect(QPoint((drawn.width() - size.width()) / 2, (drawn.height() - size.height()) / 2),
                  size));
        drawn.setDevicePixelRatio(scale);
        mLabel.setPixmap(drawn);
    }

    QLabel& mLabel;
    QPixmap mPicture;
};

}  // namespace

QColor colorWithGraphicsColor(const base::graphics::Color_t& color) {
    return QColor(color.red, color.green, color.blue, color.alpha);
}

base::graphics::Color_t graphicsColor(const QColor& color) {
    if (color.spec() != QColor::Rgb && color.spec() != QColor::ExtendedRgb) {
        base::system::Log(
            base::system::LogLevel::Error,
            L"Colorspace is unsupported when converting NSColor to graphics::Color_t");
        return {};
    }
    constexpr int cSixteenToEightBits = 257;
    const QRgba64 parts = color.rgba64();
    const auto channel = [](quint16 part) {
        return static_cast<std::uint8_t>(part / cSixteenToEightBits);
    };
    return {channel(parts.red()), channel(parts.green()), channel(parts.blue()),
            channel(parts.alpha())};
}

QString hyperlinkWithURL(const QString& address, const QString& text) {
    if (QUrl(address).path().isEmpty()) {
        return text.toHtmlEscaped();
    }
    return QString("<a href=\"%1\" style=\"%2\">%3</a>")
        .arg(address.toHtmlEscaped(), cLinkStyle, text.toHtmlEscaped());
}

QString attributedStringToMimicHyperLink(const QString& text) {
    return QString("<span style=\"%1\">%2</span>").arg(cLinkStyle, text.toHtmlEscaped());
}

void updateTitleColor(QAbstractButton& button, const base::graphics::Color_t& color) {
    QPalette palette = button.palette();
    palette.setColor(QPalette::ButtonText, colorWithGraphicsColor(color));
    button.setPalette(palette);
}

std::vector<QString> stringTokens(const QLineEdit& field, const QString& separators) {
    const QString text = field.text();
    if (text.isEmpty()) {
        return {};
    }
    std::vector<QString> tokens(1);
    for (const QChar character : text) {
        if (separators.contains(character)) {
            tokens.emplace_back();
        } else {
            tokens.back() += character;
        }
    }
    return tokens;
}

void setAspectFillImage(QLabel& label, const QPixmap& picture) {
    delete label.findChild<QObject*>(AspectFill_t::cName, Qt::FindDirectChildrenOnly);
    new AspectFill_t(label, picture);  // the label's own child
}

}  // namespace gui
