/*
 * Splits a bitmap file at the pixel offset given in its file header. The offsets are checked
 * against the real size before the caller's vectors are touched.
 */
#include "WIN/files/bitmap_file.h"

#include "FIL/file.h"
#include "base/files/file_error.h"

namespace win {

namespace {

constexpr unsigned int cFileHeaderSize = 14;

unsigned int Number(const unsigned char* bytes) {
    // Lowest byte first. The top byte is cast because 80 or more, shifted by 24, would not fit an
    // int.
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<unsigned int>(bytes[3]) << 24;
}

}  // namespace

void OpenBitmap(const std::wstring& path, std::vector<unsigned char>& header,
                std::vector<unsigned char>& pixels) {
    fil::File_t file(path, fil::FileIntf_t::OpenForRead, fil::FileIntf_t::ShareRead);
    const auto read = [&](void* bytes, std::uint64_t count) {
        if (file.Read(bytes, count) != count) {
            throw base::file::Exception_t(__FILE__, __LINE__, path);
        }
    };
    unsigned char fileHeader[cFileHeaderSize];
    read(fileHeader, cFileHeaderSize);
    const unsigned int pixelStart = Number(fileHeader + 10);
    // A total below the pixel start wraps round: 15 - 16 gives 4294967295, which the check below
    // refuses as more than the file holds.
    const unsigned int pixelCount = Number(fileHeader + 2) - pixelStart;
    if (fileHeader[0] != 'B' || fileHeader[1] != 'M' || pixelStart < cFileHeaderSize ||
        pixelStart > file.Size() || pixelCount > file.Size() - pixelStart) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
    header.resize(pixelStart - cFileHeaderSize);
    read(header.data(), header.size());
    pixels.resize(pixelCount);
    read(pixels.data(), pixels.size());
}

}  // namespace win
