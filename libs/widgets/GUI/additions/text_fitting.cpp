/*
 * Measures what controls need for their text, and changes either the control's size or the font
 * until the two agree. The measurements build on optimalSizeWidthFlexible, which gives the size
 * without wrapping; the variant for a fixed width and the test for clipping derive from it. The
 * functions that shrink a font try one size after another and measure again each time, down to a
 * minimum at which the text may still be too large.
 */
#include "GUI/additions/text_fitting.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QTextEdit>
#include <algorithm>

#include "GUI/additions/utilities.h"
#include "GUI/widget_additions.h"
#include "base/log.h"

namespace gui {

namespace {

// Serves both as the step by which fonts shrink and as the smallest size, since Qt accepts only
// point sizes above zero.
constexpr float cFontStep = 0.1f;
constexpr int cEndless = 10'000;

QFont Sized(QFont font, double points) {
    font.setPointSizeF(std::max<double>(points, cFontStep));
    return font;
}

QFont LabelFont(double points) {
    return Sized(QApplication::font("QLabel"), points);
}

// A field's own size hint is for a typical text, not for the one that it has.
QSize SizeOfField(const QLineEdit& field) {
    const QFontMetrics metrics = field.fontMetrics();
    // The minimum hint is made of the widest character and the space around the text. If it is 40
    // and that character 30, the space is 10, and a text of 85 needs 95.
    const int frame = field.minimumSizeHint().width() - metrics.maxWidth();
    return {frame + metrics.horizontalAdvance(field.text()), field.sizeHint().height()};
}

void LogClipping(const QString& text) {
    constexpr int cLongest = 25;
    const QString shown = text.size() > cLongest ? text.left(cLongest) + "..." : text;
    base::system::Log(base::system::LogLevel::Warning,
                      "autosize font point size minimum reached, may have clipping for \"" +
                          shown.toStdString() + "\"");
}

}  // namespace

bool isTextField(const QWidget& view) {
    return qobject_cast<const QLabel*>(&view) || qobject_cast<const QLineEdit*>(&view);
}

QString stringValue(const QWidget& control) {
    const auto* button = qobject_cast<const QAbstractButton*>(&control);
    return button != nullptr ? titleOfButton(*button) : control.property("text").toString();
}

void setStringValue(QWidget& control, const QString& text) {
    const bool isButton = qobject_cast<QAbstractButton*>(&control) != nullptr;
    // Buttons are written through textForButton and read through titleOfButton, so the two must
    // stay a pair. Other controls hold the text as it is.
    control.setProperty("text", isButton ? textForButton(text) : text);
}

int wrappedTextHeight(const QString& text, const QFont& font, double width) {
    QTextDocument document;
    document.setDefaultFont(font);
    document.setDocumentMargin(0);
    document.setPlainText(text);
    // A negative width would turn wrapping off, so the width is kept at 1 or more.
    document.setTextWidth(std::max(width, 1.0));
    return static_cast<int>(document.size().height());
}

QWidget* scrollingLabel(const QString& text, int width, int room) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setFixedWidth(width);
    const int height = label->heightForWidth(width);
    if (height <= room) {
        return label;
    }
    label->setFixedHeight(height);
    auto* area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidget(label);
    // The scroll bar's width is added so that the text keeps the width for which its height was
    // worked out.
    area->setFixedSize(width + area->verticalScrollBar()->sizeHint().width(), room);
    return area;
}

QSize optimalSizeHeightFlexible(const QWidget& control) {
    const QSize unwrapped = optimalSizeWidthFlexible(control);
    // The width can shrink to that of the text but never exceeds the present one. A text of 350 in
    // a wrapping label of 200 gives 200, and the height of its wrapped lines.
    return {
        std::min(unwrapped.width(), control.width()),
        control.hasHeightForWidth() ? control.heightForWidth(control.width()) : unwrapped.height()};
}

QSize optimalSizeWidthFlexible(const QWidget& control) {
    if (const auto* field = qobject_cast<const QLineEdit*>(&control)) {
        return SizeOfField(*field);
    }
    const auto* label = qobject_cast<const QLabel*>(&control);
    if (label == nullptr || !label->wordWrap()) {
        return control.sizeHint();
    }
    // The hint of a wrapping label is for wrapped text, so a second label without wrapping is
    // measured. Whatever affects the size must be copied to it, or the result is off.
    QLabel unwrapped;
    unwrapped.setTextFormat(label->textFormat());
    unwrapped.setText(label->text());
    unwrapped.setFont(label->font());
    unwrapped.setMargin(label->margin());
    unwrapped.setContentsMargins(label->contentsMargins());
    return unwrapped.sizeHint().boundedTo({cEndless, cEndless});
}

bool isTextClipping(const QWidget& control, bool usesSingleLineMode) {
    return usesSingleLineMode ? optimalSizeWidthFlexible(control).width() > control.width()
                              : optimalSizeHeightFlexible(control).height() > control.height();
}

void sizeToFitWithAlignment(QWidget& control, unsigned alignment, double widthPadding,
                            double heightPadding) {
    const QSizeF size = optimalSizeWidthFlexible(control) + 2 * QSizeF(widthPadding, heightPadding);
    // Turns the y axis over for frameFromOldFrame and, used again, turns it back: y = 10 with
    // height 20 becomes -30, and -30 becomes 10.
    const auto mirrored = [](const QRectF& frame) {
        return QRectF(frame.x(), -frame.bottom(), frame.width(), frame.height());
    };
    const QRectF frame =
        GUIUtilities::frameFromOldFrame(mirrored(control.geometry()), size, alignment);
    control.setGeometry(mirrored(frame).toRect());
}

void setAutoSizedTitle(QWidget& control, const QString& title, const QTextCharFormat& attributes,
                       float maximumFontSize, float minimumFontSize, float padding) {
    const double available = control.width() - static_cast<double>(padding);
    // The search starts one step below the maximum: for 13 the first size tried is 12.9.
    float size = maximumFontSize - cFontStep;
    while (size > minimumFontSize &&
           QFontMetricsF(LabelFont(size)).horizontalAdvance(title) > available) {
        size -= cFontStep;
    }
    // The last step can land just below the minimum, which is made good here.
    QFont font = LabelFont(std::max(size, minimumFontSize));
    font.setUnderline(attributes.fontUnderline());
    font.setStrikeOut(attributes.fontStrikeOut());
    control.setFont(font);
    if (attributes.hasProperty(QTextFormat::ForegroundBrush)) {
        QPalette palette = control.palette();
        // Labels, buttons and text fields each paint their text with a different one of these
        // roles.
        for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text}) {
            palette.setBrush(role, attributes.foreground());
        }
        control.setPalette(palette);
    }
    if (auto* label = qobject_cast<QLabel*>(&control)) {
        label->setTextFormat(Qt::PlainText);  // as which it was measured
    }
    setStringValue(control, title);
}

void autosizeFontWithMaximumFontSize(QWidget& control, double maximum, double minimumFontSize,
                                     bool usesSingleLineMode, bool suppressClippingWarningLog) {
    double size = maximum;
    // The clipping test measures with the control's current font, so each size has to be set
    // before it is tested.
    control.setFont(Sized(control.font(), size));
    while (size > minimumFontSize && isTextClipping(control, usesSingleLineMode)) {
        size -= cFontStep;
        control.setFont(Sized(control.font(), size));
    }
    if (!suppressClippingWarningLog && isTextClipping(control, usesSingleLineMode)) {
        LogClipping(stringValue(control));
    }
}

void setAutoSizedStringValue(QTextEdit& view, const QString& text, const QRectF& containingRect,
                             float minimumFontSize) {
    QFont font = view.font();
    // QFontInfo gives points even for a font that was set in pixels, whose own point size is -1.
    // The first test uses the view's font; after that the label font shrinks by whole points. A
    // text exactly as high as the rectangle counts as too high.
    for (double size = QFontInfo(font).pointSizeF();
         size > minimumFontSize &&
         containingRect.height() <= wrappedTextHeight(text, font, containingRect.width());) {
        font = LabelFont(--size);
    }
    // Alignment belongs to the paragraphs, so it is read before they are replaced and then given
    // to all the new ones.
    const Qt::Alignment alignment = view.alignment();
    view.setPlainText(text);
    QTextCursor all(view.document());
    all.select(QTextCursor::Document);
    QTextCharFormat characters;
    characters.setFont(font);
    // Only the characters get the font. The view's own stays, so the next call starts from the
    // full size again.
    all.setCharFormat(characters);
    QTextBlockFormat paragraphs;
    paragraphs.setAlignment(alignment);
    all.setBlockFormat(paragraphs);
}

}  // namespace gui
