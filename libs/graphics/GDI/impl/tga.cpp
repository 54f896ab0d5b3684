/*
 * Decodes a TGA picture in one pass: the header is checked first, then the ID and colour map are
 * skipped, and the rows are read straight into the image. The device must stand at the start of
 * the file.
 */
#include "GDI/impl/tga.h"

#include <QIODevice>
#include <QImage>
#include <QtEndian>

namespace gdi::impl {

namespace {

constexpr qint64 cHeaderSize = 18;
constexpr int cTrueColor = 2;

// The last byte of the header.
constexpr int cAlphaBits = 0x0F;
constexpr int cFromTheRight = 0x10;
constexpr int cFromTheTop = 0x20;

QImage::Format PixelFormat(int bits, bool hasAlpha) {
    switch (bits) {
        case 16:
            return QImage::Format_RGB555;
        case 24:
            return QImage::Format_BGR888;
        case 32:
            // Without declared alpha bits the fourth byte is ignored, and the picture is opaque.
            return hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32;
        default:
            return QImage::Format_Invalid;
    }
}

}  // namespace

QImage ReadTga(QIODevice& file, std::int64_t mostPixels) {
    const QByteArray header = file.read(cHeaderSize);
    if (header.size() < cHeaderSize) {
        return {};
    }
    const auto* const fields = reinterpret_cast<const uchar*>(header.constData());
    const int idSize = fields[0];
    const bool hasColorMap = fields[1] != 0;
    const int kind = fields[2];
    const int colors = qFromLittleEndian<quint16>(fields + 5);
    // Rounded up to whole bytes: 15 bits take 2.
    const int bytesPerColor = (fields[7] + 7) / 8;
    const int width = qFromLittleEndian<quint16>(fields + 12);
    const int height = qFromLittleEndian<quint16>(fields + 14);
    const int bits = fields[16];
    const int flags = fields[17];

    const QImage::Format format = PixelFormat(bits, (flags & cAlphaBits) != 0);
    const qint64 rowSize = qint64{width} * bits / 8;
    // Checked before the image is allocated, so that a short file can't ask for a huge one.
    if (kind != cTrueColor || format == QImage::Format_Invalid || rowSize * height > file.size() ||
        qint64{width} * height > mostPixels) {
        return {};
    }
    file.skip(idSize + (hasColorMap ? colors * bytesPerColor : 0));
    QImage image(width, height, format);
    // A null image, as from a width of 0, has a height of 0 and skips the loop.
    for (int row = 0; row < image.height(); ++row) {
        const int line = (flags & cFromTheTop) != 0 ? row : height - 1 - row;
        // Read row by row because QImage pads its lines to 4 bytes: 3 pixels of 24 bits are 9
        // bytes in the file, but 12 in the image.
        if (file.read(reinterpret_cast<char*>(image.scanLine(line)), rowSize) < rowSize) {
            return {};
        }
    }
    return (flags & cFromTheRight) != 0 ? image.mirrored(true, false) : image;
}

}  // namespace gdi::impl
