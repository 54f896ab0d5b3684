#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>

#include "GDI/color.h"
#include "GDI/exception.h"
#include "GDI/geometry.h"
#include "GDI/images/bitmap.h"
#include "GDI/images/cg_image.h"
#include "GDI/images/image_type.h"
#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

namespace bin {
class istream;
class ostream;
}  // namespace bin

namespace gdi {

inline constexpr wchar_t gcPngResourceType[] = L"png";

// The image of the whole suite: a picture or none, and how many of its pixels make a point.
//
// Copies share the picture, and no copy sees what is done to another. An object is for one thread
// at a time, whichever it is; none of this needs a window or an application object.
//
// A damaged file may load with some of its rows; the others are blank. A picture of more than
// 512 MB is invalid.
class CoreGraphicsImage_t : public glo::RefCounter_t {
public:
    CoreGraphicsImage_t() = default;
    CoreGraphicsImage_t(const CoreGraphicsImage_t& other);  // with scale 1
    explicit CoreGraphicsImage_t(const Bitmap_t& bitmap);   // as it is now
    explicit CoreGraphicsImage_t(CGImageRef picture, float scale = 1);
    CoreGraphicsImage_t(const std::wstring& path, unsigned int maxPixelSize);  // see Load
    // Reads a 32-bit length and a picture file of that many bytes; 0 stands for the empty image.
    // When either is damaged, the image is empty and the stream has failed.
    explicit CoreGraphicsImage_t(bin::istream& in);

    CoreGraphicsImage_t& operator=(const CoreGraphicsImage_t& other);  // with its scale
    CoreGraphicsImage_t& operator=(CGImageRef picture);
    void SetImage(CGImageRef picture);  // null empties the image; the scale stays
    const CGImageRef& Picture() const { return mPicture; }

    // Loads a picture file. Returns 0, or throws InvalidImage_t and leaves the image as it was.
    //
    // A `maxPixelSize` of 0 loads the pixels as they are stored. Any other makes a thumbnail:
    // turned upright as the file says, and shrunk to that size on its longer side.
    long Load(const std::wstring& path, unsigned int maxPixelSize);
    // Loads a resource. A picture of that name in the top resource folder comes first: of any type,
    // and always whole. Else it is "FOLDER/NAME.TYPE" among the resources; the name may hold that
    // extension already.
    long Load(const std::wstring& name, const std::wstring& type, const std::wstring& folder,
              unsigned int maxPixelSize);

    // Sizes are in points; 0 for the empty image.
    std::size_t Width() const;
    std::size_t Height() const;
    Size_t Size() const { return Size_t(Width(), Height()); }

    // The image with its rows UPSIDE DOWN, so that `DrawBitmap` shows it upright in a top-down
    // space. Made once: it does not follow later changes. At least 1 by 1.
    Bitmap_t* NativeBitmap() { return &MadeBitmap(); }
    const Bitmap_t* NativeBitmap() const { return &MadeBitmap(); }

    // The rectangle is in pixels, and widened to whole ones. One that misses empties the image.
    void Crop(const Rect_t& rect);

    // Writes a picture file, with its length in front if asked. Throws RenderFailed_t when there
    // is nothing to write; only the empty image with a length has a form, the length 0.
    void ImageToStream(bin::ostream& out, bool withLength, ImageType_t type) const;
    void ImageToPngStream(bin::ostream& out, bool withLength) const;
    void ImageToJpgStream(bin::ostream& out, bool withLength) const;  // transparent turns white

private:
    Bitmap_t& MadeBitmap() const;

    CGImageRef mPicture;
    mutable std::unique_ptr<Bitmap_t> mNativeBitmap;
    float mScale = 1;
};

// The resource "NAME" or "FOLDER/NAME"; null when it is missing or damaged.
glo::AutoPtr<CoreGraphicsImage_t> FindResourceImage(const std::wstring& path,
                                                    const std::wstring& type);
// The resource "NAME" or "FOLDER/NAME"; the blank image when it is missing or damaged. All modules
// share one resource folder.
glo::AutoPtr<CoreGraphicsImage_t> ImageFromResource(const std::wstring& module,
                                                    const std::wstring& path,
                                                    const std::wstring& type);
glo::AutoPtr<CoreGraphicsImage_t> BlankImage();  // 16 by 16, transparent

// Null when the bytes are no PNG.
glo::AutoPtr<CoreGraphicsImage_t> LoadPngImage(std::span<const char> bytes);
glo::AutoPtr<CoreGraphicsImage_t> LoadPngImage(std::span<const unsigned char> bytes);
// Throws InvalidImage_t when the bytes are no JPEG.
glo::AutoPtr<CoreGraphicsImage_t> LoadJpgImage(std::span<const char> bytes);
glo::AutoPtr<CoreGraphicsImage_t> LoadJpgImage(std::span<const unsigned char> bytes);
// A JPEG from a stream; throws InvalidImage_t when it is none. Null for a count of 0, and when the
// stream fails or holds fewer bytes.
glo::AutoPtr<CoreGraphicsImage_t> ImageFromStream(bin::istream& in, std::size_t count);

// The size of the image in a file, in points. The file is loaded whole, so this throws
// InvalidImage_t for one that can't be.
Size_t ImageDimensions(const std::wstring& path);

// Turns the image into a stencil of the colour, whose own alpha is ignored: opaque white becomes
// the colour, and what is darker or more transparent lets more of the background through.
void MaskImageWithColor(glo::AutoPtr<CoreGraphicsImage_t>& image, const Color_t& color);

}  // namespace gdi
