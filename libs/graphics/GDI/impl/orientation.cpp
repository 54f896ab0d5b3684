/*
 * Finds the turn that a PNG's Exif data asks for, and applies it to a decoded image. The file's
 * chunks are walked up to the one with Exif data, whose first directory is then searched for the
 * orientation. Whatever is absent, cut short or out of range counts as upright, so callers have no
 * error to handle.
 */
#include "GDI/impl/orientation.h"

#include <QIODevice>
#include <QImage>
#include <QTransform>
#include <algorithm>
#include <cstdint>
#include <string>

namespace gdi::impl {

namespace {

constexpr int cUpright = 1;
constexpr int cLast = 8;

// 0 beyond the end.
std::uint32_t NumberAt(const std::string& bytes, std::size_t place, int size, bool isBigEndian) {
    if (place + size > bytes.size()) {
        return 0;
    }
    std::uint32_t number = 0;
    for (int i = 0; i < size; ++i) {
        number = number << 8 |
                 static_cast<unsigned char>(bytes[place + (isBigEndian ? i : size - 1 - i)]);
    }
    return number;
}

int OrientationIn(const std::string& exif) {
    constexpr std::uint32_t cOrientationTag = 0x0112;
    constexpr std::size_t cEntrySize = 12;
    // Exif data begins with MM when its numbers are big-endian, and with II when they are
    // little-endian.
    const auto number = [&, isBigEndian = exif.starts_with('M')](std::size_t place, int size) {
        return NumberAt(exif, place, size, isBigEndian);
    };
    const std::size_t directory = number(4, 4);
    const std::size_t end = directory + 2 + cEntrySize * number(directory, 2);
    for (std::size_t entry = directory + 2; entry < end; entry += cEntrySize) {
        if (number(entry, 2) == cOrientationTag) {
            // The value is two bytes at the front of its field of four, so reading two is right in
            // either byte order.
            const auto orientation = static_cast<int>(number(entry + 8, 2));
            return orientation >= cUpright && orientation <= cLast ? orientation : cUpright;
        }
    }
    return cUpright;
}

}  // namespace

int OrientationOfPng(QIODevice& file) {
    constexpr int cSignatureSize = 8, cChunkHeaderSize = 8, cChecksumSize = 4;
    constexpr qint64 cLongestExif = 0xFFFF;  // in a JPEG; more may be a whole file's worth
    for (qint64 next = cSignatureSize; file.seek(next);) {
        const std::string header = file.read(cChunkHeaderSize).toStdString();
        const qint64 size = NumberAt(header, 0, 4, true);
        if (header.size() < cChunkHeaderSize || size > file.bytesAvailable()) {
            break;
        }
        if (header.ends_with("eXIf")) {
            return OrientationIn(file.read(std::min(size, cLongestExif)).toStdString());
        }
        // The size covers the data alone. With 13 bytes of data, the first chunk at 8 leads to the
        // next at 8 + 8 + 13 + 4 = 33.
        next += cChunkHeaderSize + size + cChecksumSize;
    }
    return cUpright;
}

QImage Upright(const QImage& image, int orientation) {
    const bool isLying = orientation > 4;
    const bool isMirrored =
        orientation == 2 || orientation == 3 || orientation == 5 || orientation == 8;
    const bool isUpsideDown =
        orientation == 3 || orientation == 4 || orientation == 7 || orientation == 8;
    // The quarter turn is clockwise and comes before the mirroring. So 6 is the turn alone, and 8
    // adds both mirrorings, a half turn, which makes three quarters.
    const QImage turned = isLying ? image.transformed(QTransform().rotate(90)) : image;
    return turned.mirrored(isMirrored, isUpsideDown);
}

}  // namespace gdi::impl
