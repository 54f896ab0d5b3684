#pragma once

#include <QColor>
#include <QImage>
#include <QString>

#include "GDI/color.h"
#include "GDI/images/image.h"

class QTextDocument;

// Converts between the colours and pictures of `gdi` and those of Qt.
namespace gui {

QColor colorWithGDIColor(const gdi::Color_t& color);
gdi::Color_t createCGColor(const QColor& color);

// Copies the pixels; null gives null. The scale becomes the source's device pixel ratio.
QImage imageFromCGImageRef(const gdi::CGImageRef& picture);
void SetImageFromNSImage(gdi::CoreGraphicsImage_t& image, const QImage& source);

// False when it can't be done; a file that was there then stays.
bool writePngImageToPath(const QImage& image, const QString& path);
bool writeJpgImageToPath(const QImage& image, const QString& path);

// A copy with the text over it. As everywhere in Qt, the point counts from the top left.
QImage imageWithAttributedString(const QImage& image, QTextDocument& text, const QPointF& topLeft);

}  // namespace gui
