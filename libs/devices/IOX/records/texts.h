#pragma once

#include <cstddef>
#include <string>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "WIN/encoding.h"

// The texts in records.
namespace iox {

// Older units don't know UTF-8: what is not valid in the encoding is read as Windows-1252.
std::wstring TextFromUnit(const std::string& bytes, unsigned int encoding = win::gcEncodingUtf8);
// The text in UTF-8, without a zero. A character that does not fit as a whole is left out.
std::string TextForUnit(const std::wstring& text, std::size_t maxBytes = std::string::npos);
// The characters that TextForUnit leaves, when so many of the bytes are to stay free.
std::wstring CutForUnit(const std::wstring& text, std::size_t maxBytes, std::size_t freeBytes);

// A text that ends with a zero byte.
struct VariableIoString_t {
    void Read(bin::istream& in);
    void Write(bin::ostream& out) const;

    std::wstring text;
};

// A text of exactly that many bytes. It is written in upper case and padded with blanks. Reading
// drops zero bytes, then the blanks at its end, then the underscores there.
struct FixedIoString_t {
    explicit FixedIoString_t(std::size_t width, const std::wstring& text = {})
        : width(width), text(text) {}

    void Read(bin::istream& in);
    void Write(bin::ostream& out) const;
    // What comes back of the text when so many bytes behind it are to stay free.
    std::wstring Cut(std::size_t freeBytes) const;

    std::size_t width;
    std::wstring text;
};

struct IdentFixedIoString_t : FixedIoString_t {
    using FixedIoString_t::FixedIoString_t;

    void RemoveSpaces() { std::erase(text, L' '); }
};

// A text that ends with a zero byte, or at the limit. It keeps its case, and is trimmed like a
// fixed one.
struct IdentVariableIoString_t {
    static constexpr std::size_t gcLimit = 64;  // bytes, with the zero

    void Read(bin::istream& in);
    void Write(bin::ostream& out) const;
    std::wstring Cut(std::size_t freeBytes) const;  // as FixedIoString_t does

    std::wstring text;
};

}  // namespace iox
