/*
 * Carries colours and pixels between Qt and gdi, with cPixelFormat as the one layout for the
 * pixels of both. The two write functions share Write, which turns the QImage into a gdi picture
 * with SetImageFromNSImage, encodes that into memory and then writes the bytes to the path. Text
 * is drawn on a converted copy, so the caller's image is unchanged.
 */
#include "GUI/image_additions.h"

#include <QPainter>
#include <QTextDocument>
#include <cstring>

#include "BIN/stringstream.h"
#include "plat/fs.h"

namespace gui {

namespace {

constexpr QImage::Format cPixelFormat = QImage::Format_ARGB32_Premultiplied;

bool Write(const QImage& source, const QString& path, gdi::ImageType_t type) {
    gdi::CoreGraphicsImage_t image;
    SetImageFromNSImage(image, source);
    bin::stringstream file;
    try {
        image.ImageToStream(file, false, type);
    } catch (const gdi::RenderFailed_t&) {
        return false;
    }
    // Reached only once the encoding has succeeded, so a failed one leaves an earlier file alone.
    return !plat::fs::WriteFile(path.toStdString(), file.str());
}

}  // namespace

QColor colorWithGDIColor(const gdi::Color_t& color) {
    return QColor::fromRgba(color.GetValue());
}

gdi::Color_t createCGColor(const QColor& color) {
    return gdi::Color_t(color.rgba());
}

QImage imageFromCGImageRef(const gdi::CGImageRef& picture) {
    if (!picture) {
        return {};
    }
    const auto* const pixels = reinterpret_cast<const uchar*>(picture->Pixels().data());
    // This QImage only borrows the picture's memory; copy() gives the result pixels of its own,
    // which outlive the picture.
    return QImage(pixels, picture->Width(), picture->Height(), cPixelFormat).copy();
}

void SetImageFromNSImage(gdi::CoreGraphicsImage_t& image, const QImage& source) {
    const QImage pixels = source.convertToFormat(cPixelFormat);
    if (pixels.isNull()) {
        image = gdi::CoreGraphicsImage_t();
        return;
    }
    const gdi::Raster_t raster(pixels.width(), pixels.height());
    for (int y = 0; y < raster.Height(); ++y) {
        std::memcpy(raster.Row(y).data(), pixels.constScanLine(y), raster.Row(y).size_bytes());
    }
    image = gdi::CoreGraphicsImage_t(gdi::CGImage::Adopt(raster),
                                     static_cast<float>(source.devicePixelRatio()));
}

bool writePngImageToPath(const QImage& image, const QString& path) {
    return Write(image, path, gdi::ImageType_t::Png);
}

bool writeJpgImageToPath(const QImage& image, const QString& path) {
    return Write(image, path, gdi::ImageType_t::Jpeg);
}

QImage imageWithAttributedString(const QImage& image, QTextDocument& text, const QPointF& topLeft) {
    QImage copy = image.convertToFormat(cPixelFormat);
    if (!copy.isNull()) {
        QPainter painter(&copy);
        // Text begins at documentMargin inside the document, so the origin moves back by that
        // much: for (30, 30) and a margin of 4 it goes to (26, 26).
        painter.translate(topLeft - QPointF(text.documentMargin(), text.documentMargin()));
        text.drawContents(&painter);
    }
    return copy;
}

}  // namespace gui
