#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "BIN/ios.h"
#include "GLO/smart_ptr.h"

// How numbers, strings and arrays stand in the data of a transaction. Numbers are little-endian.
namespace mtp {

// A string is a byte that counts its UTF-16 units, and those units, of which the last is zero. An
// empty one is the byte 0 alone. What goes beyond 254 units is cut off, between two characters.
bool FitsMtpString(const std::wstring& text);
std::size_t CalcMtpStringSize(const std::wstring& text);  // in bytes
// Needs as much room as CalcMtpStringSize tells; gives the number of units with the zero, or 1 for
// an empty string.
std::size_t WriteMtpString(const std::wstring& text, std::span<std::uint8_t> destination);
// Appends to the text and gives the bytes that it has used: 0 when the string is cut short.
std::size_t ReadMtpString(std::span<const std::uint8_t> bytes, std::wstring& text);

std::wstring WideFromUnits(std::u16string_view units);

// Reads values from a copy of some bytes, or collects the bytes of values. A read that cannot be
// done sets fail() and leaves its target as it was; from then on the stream does nothing.
class DataStream_t : public glo::NonCopyable_t, public bin::ios {
public:
    DataStream_t() = default;
    explicit DataStream_t(std::span<const std::uint8_t> bytes)
        : mBytes(bytes.begin(), bytes.end()) {}

    void BinInput(void* destination, std::size_t count);
    void BinOutput(const void* source, std::size_t count);
    void StringInput(std::wstring& text);
    void StringOutput(const std::wstring& text);

    DataStream_t& operator>>(std::unsigned_integral auto& number) {
        BinInput(&number, sizeof number);
        return *this;
    }
    DataStream_t& operator<<(std::unsigned_integral auto number) {
        BinOutput(&number, sizeof number);
        return *this;
    }
    DataStream_t& operator>>(std::wstring& text) {
        StringInput(text);
        return *this;
    }
    DataStream_t& operator<<(const std::wstring& text) {
        StringOutput(text);
        return *this;
    }

    const std::vector<std::uint8_t>& Bytes() const { return mBytes; }
    std::size_t Position() const { return mPosition; }

private:
    void Advance(std::size_t count);

    std::vector<std::uint8_t> mBytes;
    std::size_t mPosition = 0;
};

// An array is a 32-bit count and its elements; it ends with the bytes at the latest. Appends the
// elements and gives the bytes that it has used.
template <std::unsigned_integral Element>
std::size_t ReadMtpArray(std::span<const std::uint8_t> bytes, std::vector<Element>& elements) {
    DataStream_t in(bytes);
    std::uint32_t count = 0;
    in >> count;
    for (Element element = 0; count > 0 && !(in >> element).fail(); --count) {
        elements.push_back(element);
    }
    return in.Position();
}

}  // namespace mtp
