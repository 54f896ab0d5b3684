#pragma once

#include <string>
#include <vector>

namespace win {

// Reads a Windows bitmap file: what lies between its file header and the pixels, and the pixels.
// Throws base::file::Exception_t for any other file.
void OpenBitmap(const std::wstring& path, std::vector<unsigned char>& header,
                std::vector<unsigned char>& pixels);

}  // namespace win
