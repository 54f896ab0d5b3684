#pragma once

#include <QSize>
#include <QString>
#include <QTextCharFormat>

class QTextEdit;
class QWidget;

// Fits controls to their text, and text to its control. A control is a label, a text field or a
// button; font sizes are in points.
namespace gui {

bool isTextField(const QWidget& view);  // a label or a field to type in
QString stringValue(const QWidget& control);
void setStringValue(QWidget& control, const QString& text);

// The height in whole points, of plain text in a text view without margins.
int wrappedTextHeight(const QString& text, const QFont& font, double width);

// A label of plain text, wrapped at that width. A text higher than `room` scrolls.
QWidget* scrollingLabel(const QString& text, int width, int room);

// The size that the control needs at its present width.
QSize optimalSizeHeightFlexible(const QWidget& control);
// The size that the control needs in one line.
QSize optimalSizeWidthFlexible(const QWidget& control);
bool isTextClipping(const QWidget& control, bool usesSingleLineMode);

// `alignment` is made of the bits in utilities.h. The paddings are added on both sides.
void sizeToFitWithAlignment(QWidget& control, unsigned alignment, double widthPadding = 0,
                            double heightPadding = 0);

// Sets the title in the largest label font below the maximum that leaves `padding` of the width
// free, or else at the minimum. Of the attributes, colour and lines through or under the text
// count.
void setAutoSizedTitle(QWidget& control, const QString& title, const QTextCharFormat& attributes,
                       float maximumFontSize, float minimumFontSize, float padding);

// Shrinks the control's own font from the maximum until its text is no longer cut off.
void autosizeFontWithMaximumFontSize(QWidget& control, double maximum, double minimumFontSize,
                                     bool usesSingleLineMode,
                                     bool suppressClippingWarningLog = false);

// Sets the text in the view's font, or in a smaller label font where the rectangle needs that.
void setAutoSizedStringValue(QTextEdit& view, const QString& text, const QRectF& containingRect,
                             float minimumFontSize);

}  // namespace gui
