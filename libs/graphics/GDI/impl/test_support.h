/*
 * Gives the tests readable failure messages, small images made from lists of pixels, a canvas to
 * draw on and look at, and a resource folder of their own. Images go from words to a picture and
 * back, so that results can be compared as plain vectors. Including it is enough to have the
 * resource folder named before the tests run.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <ostream>
#include <string>
#include <vector>

#include "BIN/stringstream.h"
#include "GDI/drawing/context.h"
#include "GDI/images/image.h"
#include "plat/fs.h"

// What the tests of this library share.
namespace gdi {

// GoogleTest finds these by the namespace of their argument, so they must stay in that of the
// types.
inline void PrintTo(const Point_t& point, std::ostream* out) {
    *out << point.x << "," << point.y;
}

inline void PrintTo(const Size_t& size, std::ostream* out) {
    *out << size.width << " by " << size.height;
}

inline void PrintTo(const Rect_t& rect, std::ostream* out) {
    *out << rect.x << "," << rect.y << "," << rect.width << "," << rect.height;
}

}  // namespace gdi

namespace gdi::test {

using Words_t = std::vector<std::uint32_t>;

// The words hold alpha in the highest byte, then red, green and blue.
inline constexpr std::uint32_t cRed = 0xFFFF0000;
inline constexpr std::uint32_t cGreen = 0xFF00FF00;
inline constexpr std::uint32_t cBlue = 0xFF0000FF;
inline constexpr std::uint32_t cBlack = 0xFF000000;
inline constexpr std::uint32_t cWhite = 0xFFFFFFFF;

// The pixels come row by row, and their count must be a multiple of the width: 6 pixels at a width
// of 2 make 3 rows.
inline CGImageRef PictureOf(std::size_t width, const Words_t& pixels) {
    const Raster_t raster(width, pixels.size() / width);
    std::ranges::copy(pixels, raster.Pixels().begin());
    return CGImage::Adopt(raster);
}

inline glo::AutoPtr<CoreGraphicsImage_t> ImageOf(std::size_t width, const Words_t& pixels) {
    return std::make_unique<CoreGraphicsImage_t>(PictureOf(width, pixels));
}

inline glo::AutoPtr<CoreGraphicsImage_t> PlainImage(std::size_t width, std::size_t height) {
    return ImageOf(width, Words_t(width * height, cRed));
}

inline Words_t WordsOf(const CoreGraphicsImage_t& image) {
    return {image.Picture()->Pixels().begin(), image.Picture()->Pixels().end()};
}

inline std::string FileOf(const CoreGraphicsImage_t& image, ImageType_t type = ImageType_t::Png) {
    bin::stringstream out;
    image.ImageToStream(out, false, type);
    return out.str();
}

// A top-down context on a transparent bitmap of 100 by 100.
class Drawing_t : public testing::Test {
protected:
    static constexpr int cSide = 100;

    Drawing_t() { mContext.NormalizeOrientation(); }

    std::uint32_t At(int x, int y) const { return *mBitmap.At(x, y); }
    int AlphaAt(int x, int y) const { return Color_t(At(x, y)).GetAlpha(); }

    // The stretches of a row that are more than a third covered, as "10-34 48-72 ".
    std::string Stretches(int y) const {
        std::string text;
        bool inside = false;
        // The step past the last pixel counts as uncovered, without reading it, and so closes a
        // stretch that reaches the edge: pixels 90 to 99 give "90-100 ". The second number is thus
        // the first pixel after the stretch.
        for (int x = 0; x <= cSide; ++x) {
            if (inside != (x < cSide && AlphaAt(x, y) > 85)) {
                inside = !inside;
                text += std::to_string(x) + (inside ? "-" : " ");
            }
        }
        return text;
    }

    // The context draws into the bitmap, so the bitmap must be declared first, to be made before
    // it and destroyed after it.
    Bitmap_t mBitmap{cSide, cSide};
    CoreGraphicsContext_t mContext{mBitmap};
};

// The bundle looks for its folders once, so the tests' own is named before any of them runs.
class Resources_t : public testing::Environment {
public:
    void SetUp() override { setenv("PLAT_RESOURCES", Folder().c_str(), 1); }

    static void Put(const std::string& name, const std::string& content) {
        const std::filesystem::path path = Folder() + "/" + name;
        std::filesystem::create_directories(path.parent_path());
        // A failure here leaves only this function; the calling test goes on.
        ASSERT_FALSE(plat::fs::WriteFile(path, content));
    }

private:
    static std::string Folder() { return plat::fs::Folder(plat::fs::Place::Home) + "/resources"; }
};

// GoogleTest owns and deletes the environment. Being inline, the variable is one for the whole
// program, so the environment is registered once however many files include this.
inline const auto* const gcResources = testing::AddGlobalTestEnvironment(new Resources_t);

}  // namespace gdi::test
