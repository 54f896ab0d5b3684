/*
 * Cuts the bytes into rows and writes each as offset, hex values and optional text. A row is
 * gathered in full first, so that its values can be padded; empty input writes nothing.
 */
#include "GLO/hex_dump.h"

#include <algorithm>
#include <string>

#include "GLO/text.h"
#include "WIN/encoding.h"

namespace glo {

namespace {

constexpr std::size_t cBytesPerLine = 16;

// Puts the digits in front, lowest first, until the number is used up and the width reached: 10
// with width 2 gives "0a". A wider number keeps all its digits.
std::wstring Hex(std::size_t number, std::size_t width) {
    std::wstring digits;
    for (; number != 0 || digits.size() < width; number /= 16) {
        digits.insert(digits.begin(), L"0123456789abcdef"[number % 16]);
    }
    return digits;
}

wchar_t Character(unsigned char byte) {
    return IsPrintable(static_cast<char>(byte), win::AsciiEncoding()) ? byte : L'.';
}

}  // namespace

void HexValueDump(std::span<const unsigned char> bytes, std::wostream& out, bool withText) {
    for (std::size_t start = 0; start < bytes.size(); start += cBytesPerLine) {
        const auto row = bytes.subspan(start, std::min(cBytesPerLine, bytes.size() - start));
        std::wstring values;
        std::wstring text;
        for (const unsigned char byte : row) {
            values += Hex(byte, 2) + L' ';
            text += Character(byte);
        }
        // A byte takes three characters, so 4 bytes grow from 12 to 48 and the text stays aligned.
        values.resize(3 * cBytesPerLine, L' ');
        out << Hex(start, 4) << L": " << values << L"  " << (withText ? text : L"") << L'\n';
    }
}

}  // namespace glo
