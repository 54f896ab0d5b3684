/*
 * Turns files, resources and streams into images, and images back into streams. Loading finds a
 * path or reads bytes, lets the codec decode them, and puts the picture in place only if that
 * worked. Images share pictures that never change, so cropping and tinting swap in a new picture
 * and leave other holders alone. Width and Height are in points, the pixels divided by the scale,
 * while Crop counts in pixels.
 */
#include "GDI/images/image.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "GDI/images/dib_section.h"
#include "GDI/impl/codec.h"
#include "plat/bundle.h"
#include "plat/utf8.h"

namespace gdi {

namespace {

constexpr std::size_t cBlankSide = 16;
// The order is a ranking: for a name without an extension, NamedPicture takes the first of these
// that exists.
constexpr const wchar_t* cPictureExtensions[] = {L".png",  L".tiff", L".tif", L".jpg",
                                                 L".jpeg", L".gif",  L".bmp", L".tga"};

std::optional<std::wstring> ResourcePath(const std::wstring& relativePath) {
    const auto path = plat::Bundle::Main().Resource(plat::ReadableUtf8(relativePath));
    return path ? std::optional(plat::ReadableWide(*path)) : std::nullopt;
}

std::wstring WithExtension(const std::wstring& name, const std::wstring& extension) {
    return name.ends_with(extension) ? name : name + extension;
}

// From the top resource folder only: the folders below have many pictures of the same name.
CGImageRef NamedPicture(const std::wstring& name) {
    // A name with a folder in it is left to the folder lookup in Load.
    if (name.find(L'/') != name.npos) {
        return nullptr;
    }
    const bool hasExtension = std::ranges::any_of(
        cPictureExtensions, [&](const wchar_t* extension) { return name.ends_with(extension); });
    // A name with a known extension is looked up as it stands; if it is missing, no other type is
    // tried.
    if (hasExtension) {
        const auto path = ResourcePath(name);
        return path ? impl::DecodeFile(*path, 0) : nullptr;
    }
    for (const wchar_t* extension : cPictureExtensions) {
        // The first file found decides. If it can't be decoded the result is null, later
        // extensions are not tried, and Load goes on to the folder.
        if (const auto path = ResourcePath(name + extension)) {
            return impl::DecodeFile(*path, 0);
        }
    }
    return nullptr;
}

// The count comes from outside, so it is compared with the stream before it sizes anything.
std::vector<char> ReadBytes(bin::istream& in, std::size_t count) {
    // Callers learn of a short stream from its failbit, not from the empty result, which a count
    // of 0 gives too.
    if (in.fail() || count > in.RemainingSize()) {
        in.setstate(bin::ios::failbit);
        return {};
    }
    std::vector<char> bytes(count);
    in.BinInput(bytes.data(), count);
    return bytes;
}

std::span<const char> AsChars(std::span<const unsigned char> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::size_t InPoints(int pixels, float scale) {
    // Fractions are cut off: 5 pixels at scale 2 are 2 points, and a single pixel is 0.
    return static_cast<std::size_t>(static_cast<float>(pixels) / scale);
}

// The pixel's components hold its alpha already, and so does their grey.
unsigned char GreyOf(std::uint32_t pixel) {
    const Color_t color(pixel);
    constexpr int cRedShare = 299, cGreenShare = 587, cBlueShare = 114, cWhole = 1000;
    // The weights add up to 1000, and half of that is added to round: pure red of 255 gives (76245
    // + 500) / 1000 = 76. White at half alpha is stored as 128 in each component, so its grey is
    // 128 as well.
    const int grey =
        cRedShare * color.GetRed() + cGreenShare * color.GetGreen() + cBlueShare * color.GetBlue();
    return static_cast<unsigned char>((grey + cWhole / 2) / cWhole);
}

}  // namespace

// Delegating takes over the picture alone; the copy makes its own native bitmap when asked for
// one.
CoreGraphicsImage_t::CoreGraphicsImage_t(const CoreGraphicsImage_t& other)
    : CoreGraphicsImage_t(other.mPicture) {}

// The bitmap can still be drawn into, so its pixels are copied and not adopted.
CoreGraphicsImage_t::CoreGraphicsImage_t(const Bitmap_t& bitmap)
    : mPicture(CGImage::Snapshot(bitmap.CoreGraphicsBitmap()->Raster())) {}

CoreGraphicsImage_t::CoreGraphicsImage_t(CGImageRef picture, float scale)
    : mPicture(std::move(picture)), mScale(scale) {}

CoreGraphicsImage_t::CoreGraphicsImage_t(const std::wstring& path, unsigned int maxPixelSize) {
    Load(path, maxPixelSize);
}

CoreGraphicsImage_t::CoreGraphicsImage_t(bin::istream& in) {
    // Starting at 0 means that a read which leaves the length untouched ends as the empty image.
    std::int32_t length = 0;
    in >> length;
    if (length == 0) {
        return;
    }
    // A negative length must stop here, as it would turn into a huge count when passed to
    // ReadBytes.
    if (length < 0) {
        in.setstate(bin::ios::failbit);
        return;
    }
    const std::vector<char> bytes = ReadBytes(in, length);
    if (in.fail()) {
        return;
    }
    mPicture = impl::Decode(bytes);
    if (!mPicture) {
        // A bad length sets failbit, but bytes that can't be decoded set badbit; by then they have
        // been taken from the stream.
        in.setstate(bin::ios::badbit);
    }
}

// mNativeBitmap is left alone, so pointers that NativeBitmap gave out stay valid and go on showing
// the earlier picture.
CoreGraphicsImage_t& CoreGraphicsImage_t::operator=(const CoreGraphicsImage_t& other) {
    mPicture = other.mPicture;
    mScale = other.mScale;
    return *this;
}

CoreGraphicsImage_t& CoreGraphicsImage_t::operator=(CGImageRef picture) {
    SetImage(std::move(picture));
    return *this;
}

void CoreGraphicsImage_t::SetImage(CGImageRef picture) {
    mPicture = std::move(picture);
}

long CoreGraphicsImage_t::Load(const std::wstring& path, unsigned int maxPixelSize) {
    const CGImageRef picture = impl::DecodeFile(path, maxPixelSize);
    // The check comes before the assignment, so a failure changes nothing. A success also sets the
    // scale back to 1.
    if (!picture) {
        throw InvalidImage_t(__FILE__, __LINE__, path);
    }
    *this = CoreGraphicsImage_t(picture);
    return 0;
}

long CoreGraphicsImage_t::Load(const std::wstring& name, const std::wstring& type,
                               const std::wstring& folder, unsigned int maxPixelSize) {
    if (const CGImageRef picture = NamedPicture(name)) {
        *this = CoreGraphicsImage_t(picture);
        return 0;
    }
    // Name "star", type "png" and folder "map" give "map/star.png", and so does the name
    // "star.png". With an empty type the name is used as it is.
    const std::wstring file = type.empty() ? name : WithExtension(name, L"." + type);
    const auto path = ResourcePath(folder.empty() ? file : folder + L"/" + file);
    if (!path) {
        throw InvalidImage_t(__FILE__, __LINE__, folder + L"/" + name + type);
    }
    return Load(*path, maxPixelSize);
}

std::size_t CoreGraphicsImage_t::Width() const {
    return mPicture ? InPoints(mPicture->Width(), mScale) : 0;
}

std::size_t CoreGraphicsImage_t::Height() const {
    return mPicture ? InPoints(mPicture->Height(), mScale) : 0;
}

void CoreGraphicsImage_t::Crop(const Rect_t& rect) {
    if (mPicture) {
        // At scale 2, an image of 10 by 10 points needs a rectangle of 20 by 20 to be kept whole.
        mPicture = mPicture->Cropped(rect);
    }
}

void CoreGraphicsImage_t::ImageToStream(bin::ostream& out, bool withLength,
                                        ImageType_t type) const {
    // The reading constructor takes this 0 back as the empty image.
    if (!mPicture && withLength) {
        out << std::int32_t{0};
        return;
    }
    // Encoding and both checks come before the first write, so a throw from them leaves no
    // half-written record in the stream.
    const std::vector<char> bytes = mPicture ? impl::Encode(*mPicture, type) : std::vector<char>();
    if (bytes.empty()) {
        throw RenderFailed_t(__FILE__, __LINE__);
    }
    // The length in front is a signed 32-bit number. The limit holds without a length too.
    if (!std::in_range<std::int32_t>(bytes.size())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    if (withLength) {
        out << static_cast<std::int32_t>(bytes.size());
    }
    out.write(bytes.data(), bytes.size());
}

void CoreGraphicsImage_t::ImageToPngStream(bin::ostream& out, bool withLength) const {
    ImageToStream(out, withLength, ImageType_t::Png);
}

void CoreGraphicsImage_t::ImageToJpgStream(bin::ostream& out, bool withLength) const {
    ImageToStream(out, withLength, ImageType_t::Jpeg);
}

Bitmap_t& CoreGraphicsImage_t::MadeBitmap() const {
    // A const method fills this cache without a lock, which is one reason why an image is for one
    // thread at a time.
    if (mNativeBitmap) {
        return *mNativeBitmap;
    }
    // An empty image, or one under a point in size, still gets one pixel, so callers need not
    // expect null.
    auto bitmap = std::make_unique<Bitmap_t>(std::max<std::size_t>(Width(), 1),
                                             std::max<std::size_t>(Height(), 1));
    if (mPicture) {
        // This copy of the raster shares its pixels with the bitmap, so writing to its rows fills
        // the bitmap.
        const Raster_t raster = bitmap->CoreGraphicsBitmap()->Raster();
        const CGImageRef picture = mPicture->Resized(raster.Width(), raster.Height());
        for (int y = 0; y < raster.Height(); ++y) {
            // Rows are mirrored: of 4 rows, row 0 goes to row 3 and row 1 to row 2.
            std::ranges::copy(picture->Row(y), raster.Row(raster.Height() - 1 - y).begin());
        }
    }
    // Stored only when complete, so a throw on the way leaves the next call to start afresh.
    mNativeBitmap = std::move(bitmap);
    return *mNativeBitmap;
}

glo::AutoPtr<CoreGraphicsImage_t> FindResourceImage(const std::wstring& path,
                                                    const std::wstring& type) {
    // The last slash splits the path: "map/icons/star" is "star" in "map/icons". As Load sees the
    // bare name, a "star" in the top resource folder still wins over the one in the folder.
    const std::size_t slash = path.rfind(L'/');
    const bool hasFolder = slash != path.npos;
    auto image = std::make_unique<CoreGraphicsImage_t>();
    try {
        image->Load(hasFolder ? path.substr(slash + 1) : path, type,
                    hasFolder ? path.substr(0, slash) : L"", 0);
    } catch (const InvalidImage_t&) {
        // Only a missing or damaged picture becomes null; other exceptions, such as a lack of
        // memory, reach the caller.
        return {};
    }
    return image;
}

glo::AutoPtr<CoreGraphicsImage_t> ImageFromResource(const std::wstring& /*module*/,
                                                    const std::wstring& path,
                                                    const std::wstring& type) {
    glo::AutoPtr<CoreGraphicsImage_t> image = FindResourceImage(path, type);
    // The move must be spelled out, as a conditional expression does not move a local by itself.
    return image ? std::move(image) : BlankImage();
}

glo::AutoPtr<CoreGraphicsImage_t> BlankImage() {
    return std::make_unique<CoreGraphicsImage_t>(CGImage::Adopt(Raster_t(cBlankSide, cBlankSide)));
}

glo::AutoPtr<CoreGraphicsImage_t> LoadPngImage(std::span<const char> bytes) {
    const CGImageRef picture = impl::Decode(bytes, ImageType_t::Png);
    if (!picture) {
        return {};
    }
    return std::make_unique<CoreGraphicsImage_t>(picture);
}

glo::AutoPtr<CoreGraphicsImage_t> LoadPngImage(std::span<const unsigned char> bytes) {
    return LoadPngImage(AsChars(bytes));
}

glo::AutoPtr<CoreGraphicsImage_t> LoadJpgImage(std::span<const char> bytes) {
    const CGImageRef picture = impl::Decode(bytes, ImageType_t::Jpeg);
    if (!picture) {
        throw InvalidImage_t(__FILE__, __LINE__, {});
    }
    return std::make_unique<CoreGraphicsImage_t>(picture);
}

glo::AutoPtr<CoreGraphicsImage_t> LoadJpgImage(std::span<const unsigned char> bytes) {
    return LoadJpgImage(AsChars(bytes));
}

glo::AutoPtr<CoreGraphicsImage_t> ImageFromStream(bin::istream& in, std::size_t count) {
    if (count == 0) {
        return {};
    }
    const std::vector<char> bytes = ReadBytes(in, count);
    if (in.fail()) {
        return {};
    }
    // The bytes have left the stream by now, so even when this throws, the stream stands behind
    // the picture.
    return LoadJpgImage(bytes);
}

Size_t ImageDimensions(const std::wstring& path) {
    // The 0 matters, as a thumbnail would report its own size. The scale is 1, so the points equal
    // the stored pixels.
    return CoreGraphicsImage_t(path, 0).Size();
}

void MaskImageWithColor(glo::AutoPtr<CoreGraphicsImage_t>& image, const Color_t& color) {
    if (!image || !image->Picture()) {
        return;
    }
    // This refers into the old image, which must therefore stay in place until the tinted pixels
    // are done.
    const CGImage& mask = *image->Picture();
    const Raster_t tinted(mask.Width(), mask.Height());
    std::ranges::transform(mask.Pixels(), tinted.Pixels().begin(), [&](std::uint32_t pixel) {
        // The grey serves as the new alpha: 255 gives the full colour, 128 about half of it, and
        // black gives a fully transparent pixel. Premultiplied then scales the components to
        // match, as the raster expects.
        return Premultiplied(Color_t(color, GreyOf(pixel))).value;
    });
    image = std::make_unique<CoreGraphicsImage_t>(CGImage::Adopt(tinted));
}

}  // namespace gdi
