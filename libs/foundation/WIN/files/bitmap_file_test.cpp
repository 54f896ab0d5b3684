/*
 * Feeds small handmade files to the reader: one good one, and several with a single defect each,
 * which must all be refused.
 */
#include "WIN/files/bitmap_file.h"

#include "base/files/file_error.h"
#include "support/test_folder.h"

namespace {

using BitmapFile = TestFolder_t;

// Builds the 14 bytes of the file header as 2 + 1 + 7 + 1 + 3, with the size at offset 2 and the
// pixel start at 10. One byte is enough for each number, as all are below 128.
std::string Bitmap(char size, char pixelStart, const std::string& rest) {
    return std::string("BM") + size + std::string(7, '\0') + pixelStart + std::string(3, '\0') +
           rest;
}

TEST_F(BitmapFile, IsReadOrRefusedWhole) {
    std::vector<unsigned char> header, pixels;
    // 19 is 14 + 2 + 3, and the pixels start at 16.
    Put(L"good", Bitmap(19, 16, "hhppp"));
    win::OpenBitmap(mFolder + L"good", header, pixels);
    EXPECT_EQ((std::vector<unsigned char>{'h', 'h'}), header);
    EXPECT_EQ((std::vector<unsigned char>{'p', 'p', 'p'}), pixels);

    const struct {
        const char* what;
        std::string content;
    } cases[] = {
        {"nothing", ""},
        {"another kind of file", "GIF" + Bitmap(19, 16, "hhppp")},
        {"pixels inside the file header", Bitmap(19, 13, "hhppp")},
        {"pixels behind the end", Bitmap(100, 99, "hhppp")},
        {"fewer pixels than announced", Bitmap(20, 16, "hhppp")},
        {"size smaller than the headers", Bitmap(15, 16, "hhppp")},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Put(L"bad", c.content);
        EXPECT_THROW(win::OpenBitmap(mFolder + L"bad", header, pixels), base::file::Exception_t);
        // Still the header of the good file: a refused one leaves the vectors alone.
        EXPECT_EQ(2u, header.size());
    }
}

}  // namespace
