/*
 * Puts numbers and counted UTF-16 strings into bytes and takes them out again. UnitsOf decides
 * where a text is cut, and both the size calculation and the writing go through it, so the room
 * that StringOutput makes matches what is written. Reads move a position through the bytes and
 * check that enough are left before they copy.
 */
#include "MTP/data/data_stream.h"

#include <bit>
#include <cstring>

#include "GLO/utf16.h"
#include "base/except.h"

namespace mtp {

namespace {

static_assert(std::endian::native == std::endian::little, "numbers are copied as they are");

// With the zero this makes 255, the most that the count byte can hold.
constexpr int cMostUnits = 254;
constexpr std::size_t cUnitSize = sizeof(char16_t);

// With the zero at the end; none for an empty text.
std::u16string UnitsOf(const std::wstring& text) {
    if (text.empty()) {
        return {};
    }
    const icu::UnicodeString units = glo::Utf16FromWide(text);
    // Steps back when the limit falls inside a surrogate pair: 253 letters and an emoji have 255
    // units, and the cut comes at 253, not 254.
    const int count =
        units.length() > cMostUnits ? units.getChar32Start(cMostUnits) : units.length();
    return std::u16string(units.getBuffer(), count) + u'\0';
}

}  // namespace

bool FitsMtpString(const std::wstring& text) {
    return glo::Utf16FromWide(text).length() <= cMostUnits;
}

std::size_t CalcMtpStringSize(const std::wstring& text) {
    return 1 + UnitsOf(text).size() * cUnitSize;
}

std::size_t WriteMtpString(const std::wstring& text, std::span<std::uint8_t> destination) {
    const std::u16string units = UnitsOf(text);
    base::Assert(destination.size() > units.size() * cUnitSize);
    destination[0] = static_cast<std::uint8_t>(units.size());
    std::memcpy(destination.data() + 1, units.data(), units.size() * cUnitSize);
    return units.empty() ? 1 : units.size();
}

std::size_t ReadMtpString(std::span<const std::uint8_t> bytes, std::wstring& text) {
    // The count byte needs room besides the units: a count of 2 takes 5 bytes, so 4 are refused.
    if (bytes.empty() || bytes.size() <= bytes[0] * cUnitSize) {
        return 0;
    }
    std::u16string units(bytes[0], u'\0');
    std::memcpy(units.data(), bytes.data() + 1, units.size() * cUnitSize);
    if (units.ends_with(u'\0')) {
        units.pop_back();
    }
    text += WideFromUnits(units);
    return 1 + bytes[0] * cUnitSize;
}

std::wstring WideFromUnits(std::u16string_view units) {
    return glo::WideFromUtf16(icu::UnicodeString(units.data(), static_cast<int>(units.size())));
}

void DataStream_t::BinInput(void* destination, std::size_t count) {
    // mPosition never passes the end, so the subtraction cannot wrap.
    if (!good() || count > mBytes.size() - mPosition) {
        setstate(failbit);
        return;
    }
    std::memcpy(destination, mBytes.data() + mPosition, count);
    Advance(count);
}

void DataStream_t::BinOutput(const void* source, std::size_t count) {
    if (!fail()) {
        mBytes.resize(mBytes.size() + count);
        std::memcpy(std::span(mBytes).last(count).data(), source, count);
    }
}

void DataStream_t::StringInput(std::wstring& text) {
    // ReadMtpString appends, so a fresh string makes the read replace the target.
    std::wstring read;
    const std::size_t size = good() ? ReadMtpString(std::span(mBytes).subspan(mPosition), read) : 0;
    if (size == 0) {
        setstate(failbit);
        return;
    }
    text = std::move(read);
    Advance(size);
}

void DataStream_t::StringOutput(const std::wstring& text) {
    if (!fail()) {
        const std::size_t size = CalcMtpStringSize(text);
        mBytes.resize(mBytes.size() + size);
        WriteMtpString(text, std::span(mBytes).last(size));
    }
}

void DataStream_t::Advance(std::size_t count) {
    mPosition += count;
    // Set with the last byte, not with the first read beyond it. A complete object thus ends with
    // good() false but fail() false too, and passes its check.
    if (mPosition == mBytes.size()) {
        setstate(eofbit);
    }
}

}  // namespace mtp
