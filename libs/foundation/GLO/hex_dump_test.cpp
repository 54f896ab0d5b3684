/*
 * Dumps 20 bytes, one full row and one of four, with and without the text column.
 */
#include "GLO/hex_dump.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(HexDump, PadsTheLastLine) {
    std::vector<unsigned char> bytes(16, 'a');
    // Of these four only "?" appears as itself in the text.
    bytes.insert(bytes.end(), {0x1F, '?', ' ', 0xE4});
    const std::wstring line = L"0000: 61 61 61 61 61 61 61 61 61 61 61 61 61 61 61 61   ";
    // Each of the 12 absent bytes leaves three blanks.
    const std::wstring lastLine = L"0010: 1f 3f 20 e4 " + std::wstring(12 * 3, L' ') + L"  ";

    std::wostringstream plain;
    glo::HexValueDump(bytes, plain, false);
    EXPECT_EQ(line + L"\n" + lastLine + L"\n", plain.str());

    std::wostringstream withText;
    glo::HexValueDump(bytes, withText, true);
    EXPECT_EQ(line + L"aaaaaaaaaaaaaaaa\n" + lastLine + L".?..\n", withText.str());
}
