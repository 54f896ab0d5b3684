/*
 * Converts between wide text and the bytes of an encoding through ICU converters, found by
 * encoding number in a table and opened once in each thread. UTF-8 and unknown numbers go past ICU
 * to the plain UTF-8 functions. Before writing Japanese or traditional Chinese, some characters
 * are exchanged for those that ICU's table has, and a reverse table made by decoding two-byte
 * codes then picks the code. Reading undoes the exchange of the control characters alone.
 */
#include "WIN/encoding.h"

#include <unicode/ucnv.h>

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "GLO/utf16.h"
#include "WIN/language.h"
#include "plat/utf8.h"

namespace win {

namespace {

struct Encoding_t {
    unsigned int codePage;
    unsigned int encoding;
    const char* converter;  // ICU's name; its "cp" names mean other tables
};

constexpr unsigned int cEncodingJapanese = 0x420;
constexpr unsigned int cEncodingTraditionalChinese = 0x423;

constexpr Encoding_t cEncodings[] = {
    {1250, 0x501, "windows-1250"},
    {1251, 0x502, "windows-1251"},
    {1252, gcEncodingWindowsLatin1, "windows-1252"},
    {1253, 0x503, "windows-1253"},
    {1254, 0x504, "windows-1254"},
    {1255, 0x505, "windows-1255"},
    {1256, 0x506, "windows-1256"},
    {1257, 0x507, "windows-1257"},
    {1258, 0x508, "windows-1258"},
    {874, 0x41D, "windows-874"},
    {932, cEncodingJapanese, "windows-932"},
    {936, 0x421, "windows-936"},
    {949, 0x422, "windows-949"},
    {950, cEncodingTraditionalChinese, "windows-950"},
    {20127, gcEncodingAscii, "US-ASCII"},
    {65001, gcEncodingUtf8, "UTF-8"},
    {1200, 0x14000100, "UTF-16LE"},
    {1201, 0x10000100, "UTF-16BE"},
    {12000, 0x1C000100, "UTF-32LE"},
    {12001, 0x18000100, "UTF-32BE"},
};

// ICU knows Japanese Windows by a table of IBM's, where these control characters changed places.
constexpr std::u16string_view cControls = u"\x1A\x1C\x7F";
// The strings are paired by position and must stay equally long: for writing, 1A becomes 1C, 1C
// becomes 7F and 7F becomes 1A. Reading passes them the other way round.
constexpr std::u16string_view cControlsInTable = u"\x1C\x7F\x1A";

// Signs that other systems write with characters which these two tables lack, and with which ones
// they have them.
constexpr std::u16string_view cJapaneseSigns = u"\u301C\u2212\u2016\u00A2\u00A3\u00AC";
constexpr std::u16string_view cJapaneseSignsInTable = u"\uFF5E\uFF0D\u2225\uFFE0\uFFE1\uFFE2";
constexpr std::u16string_view cChineseSigns =
    u"\u00A2\u00A3\u00A5\u2022\u203E\u223C\u2609\u2641\uFF64";
constexpr std::u16string_view cChineseSignsInTable =
    u"\uFFE0\uFFE1\uFFE5\u2027\u00AF\uFF5E\u2299\u2295\uFE51";

// Each unit is looked up once and never again after its replacement. That matters for the control
// characters, which form a ring: replacing them one kind after another would change some twice.
// All characters in the strings are single UTF-16 units, so the length stays the same.
void Exchange(icu::UnicodeString& units, std::u16string_view from, std::u16string_view to) {
    for (int32_t i = 0; i < units.length(); ++i) {
        if (const auto found = from.find(units[i]); found != from.npos) {
            units.setCharAt(i, to[found]);
        }
    }
}

using Converter_t = std::unique_ptr<UConverter, void (*)(UConverter*)>;

// Writes "?" for what the encoding lacks, and refuses bytes that are not valid in it.
Converter_t OpenConverter(const char* name) {
    // The ICU calls share this status, and ICU functions do nothing when it already holds a
    // failure.
    UErrorCode error = U_ZERO_ERROR;
    Converter_t converter(ucnv_open(name, &error), ucnv_close);
    ucnv_setSubstString(converter.get(), u"?", 1, &error);
    // By default ICU puts U+FFFD for invalid bytes and reports success. Stopping makes it report
    // an error, which Decoded turns into nothing.
    ucnv_setToUCallBack(converter.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr,
                        &error);
    return converter;
}

// Converters hold state, so each thread keeps its own. Null for an unknown encoding.
UConverter* ConverterOf(unsigned int encoding) {
    // The pointers handed out stay valid while the thread runs, since a map doesn't move its
    // elements. They must not be passed to another thread.
    thread_local std::map<unsigned int, Converter_t> converters;
    if (const auto known = converters.find(encoding); known != converters.end()) {
        return known->second.get();
    }
    const auto row = std::find_if(std::begin(cEncodings), std::end(cEncodings),
                                  [=](const Encoding_t& row) { return row.encoding == encoding; });
    if (row == std::end(cEncodings)) {
        return nullptr;
    }
    return converters.emplace(encoding, OpenConverter(row->converter)).first->second.get();
}

std::string Encoded(const icu::UnicodeString& units, UConverter* converter) {
    UErrorCode error = U_ZERO_ERROR;
    // The macro reckons with the longest output for this many units, so the buffer can't be too
    // small; the surplus is cut off afterwards.
    std::string bytes(UCNV_GET_MAX_BYTES_FOR_STRING(units.length(), ucnv_getMaxCharSize(converter)),
                      '\0');
    const int32_t length =
        ucnv_fromUChars(converter, bytes.data(), static_cast<int32_t>(bytes.size()),
                        units.getBuffer(), units.length(), &error);
    bytes.resize(U_SUCCESS(error) ? length : 0);
    return bytes;
}

// Most names are. All encodings that write a character in a single byte read them alike.
bool IsPlainAscii(std::string_view bytes, UConverter* converter) {
    // The smallest character size keeps UTF-16 and UTF-32 out: there the bytes 41 00 are all below
    // 80 but form one character, not two. Empty input counts as plain.
    return ucnv_getMinCharSize(converter) == 1 &&
           std::ranges::all_of(bytes, [](char byte) { return (byte & 0x80) == 0; });
}

std::optional<icu::UnicodeString> Decoded(std::string_view bytes, UConverter* converter) {
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString units;
    // Two units for each byte, and one more so that the capacity is above 0 for empty input.
    const auto capacity = static_cast<int32_t>(bytes.size() * 2 + 1);
    const int32_t length = ucnv_toUChars(converter, units.getBuffer(capacity), capacity,
                                         bytes.data(), static_cast<int32_t>(bytes.size()), &error);
    // The string can't be used between getBuffer and releaseBuffer, so the buffer is released
    // after a failure too, as empty.
    units.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? std::optional(units) : std::nullopt;
}

// The two-byte code of each character, 0 where there is none. Some characters have two codes: the
// first lies in the older part of the table, which more devices know, but ICU writes the second.
using Codes_t = std::vector<std::uint16_t>;

// Traditional Chinese has these in front of their proper codes by mistake.
bool IsMisplaced(unsigned int code) {
    // Without this U+5341 would be written as A2 CC, which comes before its proper code A4 51.
    return code == 0xA2CC || code == 0xA2CE;
}

// Tries the two-byte values in rising order and keeps the first for each character; the index is
// its UTF-16 unit. For Japanese, U+9AD9 is found at EEE0 and again at FBFC, and EEE0 stays.
Codes_t FirstCodes(UConverter* converter) {
    Codes_t codes(0x10000);
    for (unsigned int code = 0x8140; code < codes.size(); ++code) {
        const char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
        const auto character = Decoded({bytes, sizeof bytes}, converter);
        // Two bytes may also be two characters of one byte each, as A1 A1 is in Japanese. These
        // give two units and are no two-byte code. Characters beyond U+FFFF also take two units
        // and are left to ICU.
        if (!character || character->length() != 1 || IsMisplaced(code)) {
            continue;
        }
        std::uint16_t& first = codes[(*character)[0]];
        first = first == 0 ? static_cast<std::uint16_t>(code) : first;
    }
    return codes;
}

std::string EncodedByFirstCodes(const icu::UnicodeString& units, UConverter* converter,
                                const Codes_t& codes) {
    std::string bytes;
    // Steps by whole characters, so a surrogate pair is not split. Its first half has no entry in
    // the table, and the whole character then goes to ICU, as do ASCII and whatever the encoding
    // lacks.
    for (int32_t i = 0; i < units.length(); i = units.moveIndex32(i, 1)) {
        if (const std::uint16_t code = codes[units[i]]; code != 0) {
            bytes += {static_cast<char>(code >> 8), static_cast<char>(code)};
        } else {
            bytes += Encoded(icu::UnicodeString(units.char32At(i)), converter);
        }
    }
    return bytes;
}

}  // namespace

const unsigned int& Utf8Encoding() {
    static constexpr unsigned int cEncoding = gcEncodingUtf8;
    return cEncoding;
}

const unsigned int& AsciiEncoding() {
    static constexpr unsigned int cEncoding = gcEncodingAscii;
    return cEncoding;
}

const unsigned int& SystemEncoding() {
    return Utf8Encoding();
}

const unsigned int& DeviceSystemEncoding() {
    return Utf8Encoding();
}

const unsigned int& AppEncoding() {
    // Worked out on the first call and kept, so a later change of the code page has no effect
    // here.
    static const unsigned int encoding =
        EncodingFromCodePage(WindowsCodePage()).value_or(gcEncodingWindowsLatin1);
    return encoding;
}

std::optional<unsigned int> EncodingFromCodePage(unsigned int codePage) {
    for (const Encoding_t& row : cEncodings) {
        if (row.codePage == codePage) {
            return row.encoding;
        }
    }
    return std::nullopt;
}

std::optional<std::string> EncodedText(std::wstring_view text, unsigned int encoding) {
    // Comes first for every encoding, so a lone 0xD800 gives nothing instead of a "?".
    if (!plat::IsText(text)) {
        return std::nullopt;
    }
    UConverter* const converter = encoding == gcEncodingUtf8 ? nullptr : ConverterOf(encoding);
    if (converter == nullptr) {
        return plat::ReadableUtf8(text);
    }
    icu::UnicodeString units = glo::Utf16FromWide(text);
    if (encoding == cEncodingJapanese) {
        Exchange(units, cControls, cControlsInTable);
        Exchange(units, cJapaneseSigns, cJapaneseSignsInTable);
        // Building it takes over 32,000 decodings, so it is done once, with the converter of the
        // first thread that gets here. Afterwards all threads just read it. It is never deleted
        // and so can still be used while the program ends.
        static const auto& codes = *new Codes_t(FirstCodes(converter));
        return EncodedByFirstCodes(units, converter, codes);
    }
    if (encoding == cEncodingTraditionalChinese) {
        Exchange(units, cChineseSigns, cChineseSignsInTable);
        static const auto& codes = *new Codes_t(FirstCodes(converter));
        return EncodedByFirstCodes(units, converter, codes);
    }
    return Encoded(units, converter);
}

std::optional<std::wstring> DecodedText(std::string_view bytes, unsigned int encoding) {
    UConverter* const converter = encoding == gcEncodingUtf8 ? nullptr : ConverterOf(encoding);
    if (converter == nullptr) {
        std::wstring wide;
        return plat::WideFromUtf8(bytes, wide) ? std::optional(wide) : std::nullopt;
    }
    // For Japanese this is more than a shortcut: the bytes 1A, 1C and 7F don't pass ICU's table
    // here, so they need no exchange.
    if (IsPlainAscii(bytes, converter)) {
        return std::wstring(bytes.begin(), bytes.end());
    }
    auto units = Decoded(bytes, converter);
    // The signs are not turned back, because their original is no longer known: U+301C is written
    // as 81 60, which reads as U+FF5E.
    if (units && encoding == cEncodingJapanese) {
        Exchange(*units, cControlsInTable, cControls);
    }
    return units ? std::optional(glo::WideFromUtf16(*units)) : std::nullopt;
}

}  // namespace win
