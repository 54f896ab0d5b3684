#include "GDI/impl/codec.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QImageIOHandler>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <algorithm>
#include <cstdlib>
#include <limits>
#include <mutex>
#include <new>
#include <string_view>

#include "GDI/impl/bmp.h"
#include "GDI/impl/orientation.h"
#include "GDI/impl/tga.h"
#include "base/files/path.h"

namespace gdi::impl {

namespace {

using namespace std::string_view_literals;

constexpr int cMostMegabytes = 512;
constexpr qint64 cMostPixels = (qint64{cMostMegabytes} << 20) / sizeof(std::uint32_t);
// Of a JPEG that is read scaled down. A progressive one still takes some bytes for each.
constexpr qint64 cMostPixelsToScaleDown = 2 * cMostPixels;
constexpr int cDotsPerMeter = 2835;  // 72 to the inch
constexpr int cJpegQuality = 50;

struct Format_t {
    ImageType_t type;
    const char* qtName;  // null for the one that Qt reads wrongly
    std::string_view signature;
    bool isSignedAtEnd = false;
};

// Qt would try every plug-in of the machine on a file. Pictures come from outside, so we pick the
// decoder ourselves, and only among these.
constexpr Format_t cFormats[] = {
    {ImageType_t::Png, "png", "\x89PNG\r\n\x1a\n"},
    {ImageType_t::Jpeg, "jpeg", "\xff\xd8\xff"},
    {ImageType_t::Gif, "gif", "GIF8"},
    {ImageType_t::Bmp, "bmp", "BM"},
    {ImageType_t::Tiff, "tiff", "II*\0"sv},
    {ImageType_t::Tiff, "tiff", "MM\0*"sv},
    {ImageType_t::Tga, nullptr, "TRUEVISION-XFILE.\0"sv, true},
};

// Peeking keeps what was read for the decoder.
bool HasSignature(QIODevice& file, const Format_t& format) {
    const auto length = static_cast<qint64>(format.signature.size());
    if (!format.isSignedAtEnd) {
        return file.peek(length).toStdString() == format.signature;
    }
    return file.size() >= length && file.seek(file.size() - length) &&
           file.read(length).toStdString() == format.signature && file.seek(0);
}

const Format_t* FormatOf(QIODevice& file) {
    const auto found = std::ranges::find_if(
        cFormats, [&](const Format_t& format) { return HasSignature(file, format); });
    return found != std::end(cFormats) ? found : nullptr;
}

QSize Fitted(const QSize& size, unsigned int longestSide) {
    const int longest = std::max(size.width(), size.height());
    if (static_cast<unsigned int>(longest) <= longestSide) {
        return size;
    }
    return (size * (static_cast<double>(longestSide) / longest)).expandedTo({1, 1});
}

QImage ViewOf(const CGImage& picture) {
    return {reinterpret_cast<const uchar*>(picture.Pixels().data()), picture.Width(),
            picture.Height(), QImage::Format_ARGB32_Premultiplied};
}

// The picture keeps the image's memory, so that a large photo is not held twice.
CGImageRef PictureOf(QImage image) {
    image.convertTo(QImage::Format_ARGB32_Premultiplied);
    const auto owner = std::make_shared<QImage>(std::move(image));
    auto* const pixels = reinterpret_cast<std::uint32_t*>(owner->bits());
    if (pixels == nullptr) {
        throw std::bad_alloc();
    }
    return CGImage::Adopt(Raster_t(owner->width(), owner->height(), {owner, pixels}));
}

// Qt gives a negative height to a BMP whose top row comes first.
QSize SizeOf(const QImageReader& reader, const Format_t& format) {
    const QSize size = reader.size();
    return format.type == ImageType_t::Bmp && size.height() > std::numeric_limits<int>::min()
               ? QSize(size.width(), std::abs(size.height()))
               : size;
}

// Given an image of the right size and format, a decoder writes into it.
QImage ReadOverZeros(QImageReader& reader, const QSize& size, QImage::Format pixelFormat) {
    QImage image;
    if (!QImageIOHandler::allocateImage(size, pixelFormat, &image)) {
        return {};
    }
    image.fill(0);
    return reader.read(&image) ? image : QImage();
}

// The decoders of BMP and TIFF don't write the pixels that a damaged file lacks. These would show
// what the memory held before, and take it into the user's documents.
QImage ReadWithoutGaps(QImageReader& reader, const QSize& size) {
    const QImage::Format announced = reader.imageFormat();
    QImage image = ReadOverZeros(reader, size, announced);
    const QImage::Format chosen = image.format();
    if (image.isNull() || chosen == announced) {
        return image;
    }
    // The decoder has put an image of its own in place of ours.
    image = {};
    reader.device()->seek(0);
    reader.setDevice(reader.device());
    return ReadOverZeros(reader, size, chosen);
}

QImage ReadByQt(QIODevice& file, const Format_t& format, unsigned int longestSide) {
    static std::once_flag limitIsSet;  // Qt's own limit refuses ordinary photos
    std::call_once(limitIsSet, QImageReader::setAllocationLimit, cMostMegabytes);

    const std::string bmpHeader = file.peek(gcBmpHeaderSize).toStdString();
    QImageReader reader(&file, format.qtName);
    reader.setAutoDetectImageFormat(false);
    const bool isThumbnail = longestSide != 0;
    const bool scalesDown = isThumbnail && format.type == ImageType_t::Jpeg;
    const QSize size = SizeOf(reader, format);
    if (size.isEmpty() || qint64{size.width()} * size.height() >
                              (scalesDown ? cMostPixelsToScaleDown : cMostPixels)) {
        return {};
    }
    reader.setAutoTransform(isThumbnail && format.type != ImageType_t::Png);  // Qt 6.8 begins to
    if (scalesDown) {
        reader.setScaledSize(Fitted(size, longestSide));  // its decoder skips most of the work
    }
    if (format.type == ImageType_t::Bmp) {
        QImage image = ReadWithoutGaps(reader, size);
        BrightenBmp(image, bmpHeader);
        return image;
    }
    return format.type == ImageType_t::Tiff ? ReadWithoutGaps(reader, size) : reader.read();
}

CGImageRef Read(QIODevice& file, std::optional<ImageType_t> only, unsigned int longestSide) {
    const Format_t* const format = file.open(QIODevice::ReadOnly) ? FormatOf(file) : nullptr;
    if (format == nullptr || format->type != only.value_or(format->type)) {
        return nullptr;
    }
    QImage image = format->qtName == nullptr ? ReadTga(file, cMostPixels)
                                             : ReadByQt(file, *format, longestSide);
    if (image.isNull()) {
        return nullptr;
    }
    const bool isThumbnail = longestSide != 0;
    const QSize wanted = isThumbnail ? Fitted(image.size(), longestSide) : image.size();
    const CGImageRef picture =
        PictureOf(std::move(image))->Resized(wanted.width(), wanted.height());
    return isThumbnail && format->type == ImageType_t::Png
               ? PictureOf(Upright(ViewOf(*picture), OrientationOfPng(file)))
               : picture;
}

// For a format without alpha, in which what is transparent would turn black.
QImage OnWhite(const QImage& image) {
    QImage opaque(image.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(0, 0, image);
    return opaque;
}

}  // namespace

CGImageRef Decode(std::span<const char> bytes, std::optional<ImageType_t> only) {
    QBuffer buffer;
    buffer.setData(QByteArray::fromRawData(bytes.data(), std::ssize(bytes)));
    return Read(buffer, only, 0);
}

CGImageRef DecodeFile(const std::wstring& path, unsigned int longestSide) {
    QFile file(QString::fromStdString(base::file::SystemPath(path)));
    if (!QFileInfo(file).isFile()) {  // opening a pipe would wait for ever
        return nullptr;
    }
    return Read(file, std::nullopt, longestSide);
}

std::vector<char> Encode(const CGImage& picture, ImageType_t type) {
    if (type != ImageType_t::Png && type != ImageType_t::Jpeg) {
        return {};
    }
    QBuffer buffer;
    QImageWriter writer(&buffer, std::ranges::find(cFormats, type, &Format_t::type)->qtName);
    QImage image = ViewOf(picture);
    if (type == ImageType_t::Jpeg) {
        image = OnWhite(image);
        writer.setQuality(cJpegQuality);
    }
    image.setDotsPerMeterX(cDotsPerMeter);
    image.setDotsPerMeterY(cDotsPerMeter);
    if (!writer.write(image)) {
        return {};
    }
    return {buffer.data().begin(), buffer.data().end()};
}

CGImageRef Resample(const CGImage& picture, int width, int height) {
    return PictureOf(
        ViewOf(picture).scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

}  // namespace gdi::impl
