/*
 * Turns wide strings into the bytes of a unit's records and back. The string types below share two
 * steps: Read decodes with TextFromUnit, Write encodes with TextForUnit. Where a length limit
 * applies, Cut runs a text through both, so a caller learns beforehand what would come back.
 */
#include "IOX/records/texts.h"

#include <algorithm>

#include "GLO/text.h"
#include "plat/utf8.h"

namespace iox {

namespace {

// UTF-8 marks the later bytes of a character with the top bits 10: "é" is C3 A9, and A9 & C0 gives
// 80.
bool ContinuesCharacter(char byte) {
    return (static_cast<unsigned char>(byte) & 0xC0) == 0x80;
}

std::wstring WithoutPadding(std::wstring text) {
    // The order counts: "AB_ " becomes "AB", but "AB _" keeps its blank. For a text of padding
    // alone, npos + 1 wraps to 0 and all is erased.
    for (const wchar_t padding : {L' ', L'_'}) {
        text.erase(text.find_last_not_of(padding) + 1);
    }
    return text;
}

}  // namespace

std::wstring TextFromUnit(const std::string& bytes, unsigned int encoding) {
    if (const auto text = win::DecodedText(bytes, encoding)) {
        return *text;
    }
    return glo::wstring(bytes, win::gcEncodingWindowsLatin1);
}

std::string TextForUnit(const std::wstring& text, std::size_t maxBytes) {
    const std::string bytes = plat::ReadableUtf8(text.c_str());
    if (bytes.size() <= maxBytes) {
        return bytes;
    }
    std::size_t size = maxBytes;
    // Looks at the first byte left out. For "aé" (61 C3 A9) and two bytes, A9 continues a
    // character, so size drops to 1 and "a" remains.
    while (ContinuesCharacter(bytes[size])) {
        --size;
    }
    return bytes.substr(0, size);
}

std::wstring CutForUnit(const std::wstring& text, std::size_t maxBytes, std::size_t freeBytes) {
    // The sizes are unsigned, so min keeps the difference from wrapping when more bytes are to
    // stay free than there are.
    return TextFromUnit(TextForUnit(text, maxBytes - std::min(maxBytes, freeBytes)));
}

void VariableIoString_t::Read(bin::istream& in) {
    std::string bytes;
    in >> bytes;
    text = TextFromUnit(bytes);
}

void VariableIoString_t::Write(bin::ostream& out) const {
    out << TextForUnit(text);
}

void FixedIoString_t::Read(bin::istream& in) {
    std::string bytes(width, '\0');
    in.BinInput(bytes.data(), width);
    std::erase(bytes, '\0');
    text = WithoutPadding(TextFromUnit(bytes));
}

void FixedIoString_t::Write(bin::ostream& out) const {
    std::string bytes = TextForUnit(glo::toupperstr(text), width);
    bytes.resize(width, ' ');
    out.write(bytes.data(), width);
}

std::wstring FixedIoString_t::Cut(std::size_t freeBytes) const {
    return WithoutPadding(CutForUnit(glo::toupperstr(text), width, freeBytes));
}

void IdentVariableIoString_t::Read(bin::istream& in) {
    std::string bytes;
    while (bytes.size() < gcLimit) {
        const int byte = in.get();
        // Tested before the byte is kept, since at the end of the stream get() returns no
        // character.
        if (in.fail() || byte == 0) {
            break;
        }
        bytes += static_cast<char>(byte);
    }
    text = WithoutPadding(TextFromUnit(bytes));
}

void IdentVariableIoString_t::Write(bin::ostream& out) const {
    out << TextForUnit(text, gcLimit - 1);
}

std::wstring IdentVariableIoString_t::Cut(std::size_t freeBytes) const {
    return WithoutPadding(CutForUnit(text, gcLimit - 1, freeBytes));
}

}  // namespace iox
