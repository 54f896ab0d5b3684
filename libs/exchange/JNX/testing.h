#pragma once

#include <string>

#include "BIN/stringstream.h"
#include "JNX/file.h"
#include "UDB/overlays/testing.h"

// Small imagery for tests and the benchmark.
namespace jnx::testing {

inline geo::Box_t Box(int north, int east, int south, int west) {
    return {{north, east}, {south, west}};
}

// A picture that is white in its east half, and black in the other.
inline std::string Jpeg(std::size_t width, std::size_t height) {
    gdi::Bitmap_t bitmap(width, height);
    for (std::size_t y = 0; y < height; ++y) {
        for (std::size_t x = 0; x < width; ++x) {
            *bitmap.At(x, y) = x < width / 2 ? 0xff000000 : 0xffffffff;
        }
    }
    bin::stringstream out;
    gdi::CoreGraphicsImage_t(bitmap).ImageToJpgStream(out, false);
    return out.str();
}

inline File_t EmptyFile(std::uint32_t version = gcNewestVersion) {
    return File_t(0, version, udb::testing::RasterOverlay({}, L"North", Box(1000, 1000, 0, 0)));
}

// Adds a tile whose download will cover `imageBox`, and be cut to the box of the empty file.
inline void AddPendingTile(File_t& file, std::uint32_t id, std::uint32_t level,
                           const geo::Box_t& imageBox = Box(1000, 1000, 0, 0)) {
    const geo::Box_t& clipBox = file.Header().box;
    file.AddTile(
        new Tile_t({}, {.box = clipBox.Intersect(imageBox)}, level,
                   new TileInfo_t(id, DownloadState_t::Pending, "tile", imageBox, clipBox)),
        Layer_t(0, 1000, level, ImageryType_t::Default, {}));
}

// The bytes of a file, field by field.
class Bytes_t {
public:
    template <typename... Fields>
    Bytes_t& Add(const Fields&... fields) {
        (mOut << ... << fields);
        return *this;
    }
    Bytes_t& Raw(const std::string& bytes) {
        mOut.write(bytes.data(), bytes.size());
        return *this;
    }
    std::string Str() const { return mOut.str(); }

private:
    bin::stringstream mOut;
};

// Version 4 with one level, and one tile of 200 bytes without download information.
inline std::string SmallFile(const std::string& firstText = {}, int providerId = 0) {
    const std::string none;
    const int table = 119 + static_cast<int>(firstText.size());
    return Bytes_t()
        .Add(4, 0, 1000, 1000, 0, 0, 1, 0, providerId, 0, 0, 0, 25)
        .Add(1, table, 2388, 0, none)
        .Add(9, firstText, none, none, short{0}, none, 1, none, none, none, 7)
        .Add(2, 1, 0, table + 28, 2388, 0, none, 0)
        .Add(1000, 1000, 0, 0, short{16}, short{8}, 200, table + 28)
        .Raw(std::string(200, 'd') + "Skyquilt")
        .Str();
}

}  // namespace jnx::testing
