/*
 * Builds rich text for links, converts colours between Qt and the base library, handles the texts
 * of buttons and line edits, and fills labels with pictures. The link functions put together a
 * style from the palette and, where given, a font or size, and pass it with the text to Link or
 * Span, which escape the text and wrap it in a tag. The picture filler is the one part that lives
 * on after the call, as a child of its label that listens for resizing.
 */
#include "GUI/widget_additions.h"

#include <QAbstractButton>
#include <QEvent>
#include <QFont>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPalette>
#include <QPixmap>
#include <QRegularExpression>
#include <QRgba64>
#include <QUrl>

#include "GUI/additions/painting.h"
#include "base/log.h"

namespace gui {

namespace {

QString LinkStyle() {
    return QString("color:%1; text-decoration:underline")
        .arg(LinkColorOn(QGuiApplication::palette().window().color()).name());
}

// To be appended to another style.
QString FontStyle(const QFont& font) {
    // pointSizeF is -1 for a font whose size was set in pixels.
    const QString size = font.pointSizeF() > 0 ? QString("%1pt").arg(font.pointSizeF())
                                               : QString("%1px").arg(font.pixelSize());
    return QString("; font-family:'%1'; font-size:%2; font-weight:%3; font-style:%4")
        .arg(font.family().toHtmlEscaped(), size, QString::number(font.weight()),
             font.italic() ? "italic" : "normal");
}

QString Span(const QString& style, const QString& text) {
    return QString("<span style=\"%1\">%2</span>").arg(style, text.toHtmlEscaped());
}

QString Link(const QString& address, const QString& style, const QString& text) {
    // A bare host has an empty path and gives plain text; a slash after it is path enough for a
    // link.
    if (QUrl(address).path().isEmpty()) {
        return text.toHtmlEscaped();
    }
    return QString("<a href=\"%1\" style=\"%2\">%3</a>")
        .arg(address.toHtmlEscaped(), style, text.toHtmlEscaped());
}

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
        // False lets the label handle the event itself as well.
        return false;
    }

    static constexpr const char* cName = "aspectFill";

private:
    // Works in device pixels: a label of 100 by 50 at ratio 2 needs 200 by 100, so a picture of
    // 400 by 400 is scaled to 200 by 200 and loses 50 rows at the top and at the bottom. Scaling
    // starts from mPicture each time, so repeated resizing doesn't blur it further.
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
    // 65535 / 255 = 257, so an 8-bit value comes back unchanged: 128 is held as 32896, and 32896 /
    // 257 = 128.
    constexpr int cSixteenToEightBits = 257;
    const QRgba64 parts = color.rgba64();
    const auto channel = [](quint16 part) {
        return static_cast<std::uint8_t>(part / cSixteenToEightBits);
    };
    return {channel(parts.red()), channel(parts.green()), channel(parts.blue()),
            channel(parts.alpha())};
}

QString hyperlinkWithURL(const QString& address, const QString& text) {
    return Link(address, LinkStyle(), text);
}

// The text is cut before it is escaped, so first and count refer to its plain characters and not
// to escape sequences.
QString hyperlinkWithURL(const QString& address, const QFont& font, qsizetype first,
                         qsizetype count, const QString& text) {
    return text.left(first).toHtmlEscaped() +
           Link(address, LinkStyle() + FontStyle(font), text.mid(first, count)) +
           text.mid(first + count).toHtmlEscaped();
}

QString attributedStringToMimicHyperLink(const QString& text) {
    return Span(LinkStyle(), text);
}

QString attributedStringToMimicHyperLinkWithSize(double points, const QString& text) {
    return Span(LinkStyle() + QString("; font-size:%1pt").arg(points), text);
}

QString textForButton(QString title) {
    return title.replace("&", "&&");
}

QString titleOfButton(const QAbstractButton& button) {
    // Drops each "&" but keeps the character after it, which turns "&&" into "&" and so undoes
    // textForButton; a single one at the end disappears.
    static const QRegularExpression cMarks("&(.?)");
    return button.text().replace(cMarks, "\\1");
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
    // Starting with one piece makes "a,,b" give "a", an empty piece and "b", while "a," ends with
    // an empty piece.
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
    // An earlier filler would go on drawing its own picture at each resize. If there is none,
    // findChild gives null and delete does nothing.
    delete label.findChild<QObject*>(AspectFill_t::cName, Qt::FindDirectChildrenOnly);
    new AspectFill_t(label, picture);  // the label's own child
}

}  // namespace gui
