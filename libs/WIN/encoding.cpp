/*
 * Converts between wide text and the bytes of a numbered encoding, and maps Windows code pages to
 * those numbers. EncodedText and DecodedText fetch an ICU converter through ConverterOf, which
 * opens it once per thread; UTF-8, and any encoding without a converter, goes through the plat
 * functions instead. Encoding substitutes what the target cannot express, while decoding fails at
 * the first malformed sequence. Japanese text also has characters exchanged, before ICU encodes it
 * and after ICU decodes it.
 */
#include "WIN/encoding.h"

#include <unicode/ucnv.h>

#include <algorithm>
#include <map>
#include <memory>

#include "GLO/units.h"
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

// EncodingFromCodePage searches the first column and ConverterOf the second, each taking the first
// hit, so both columns must stay free of duplicates.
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
    {950, 0x423, "windows-950"},
    {20127, gcEncodingAscii, "US-ASCII"},
    {65001, gcEncodingUtf8, "UTF-8"},
    {1200, 0x14000100, "UTF-16LE"},
    {1201, 0x10000100, "UTF-16BE"},
    {12000, 0x1C000100, "UTF-32LE"},
    {12001, 0x18000100, "UTF-32BE"},
};

// ICU knows Japanese Windows by a table of IBM's, where these control characters changed places ...
constexpr std::u16string_view cControls = u"\x1A\x1C\x7F";
// Paired with cControls by position: 1A is handed to ICU as 1C, 1C as 7F and 7F as 1A. Decoding
// passes the two strings the other way round to undo this.
constexpr std::u16string_view cControlsInTable = u"\x1C\x7F\x1A";
// ... and where the characters that other systems use for some signs are missing.
constexpr std::u16string_view cSigns = u"\u301C\u2212\u2016\u00A2\u00A3\u00AC";
// Used for encoding only, so the way back is not symmetrical: U+301C is written as U+FF5E and is
// read back as U+FF5E.
constexpr std::u16string_view cSignsInTable = u"\uFF5E\uFF0D\u2225\uFFE0\uFFE1\uFFE2";

// The string "to" must be at least as long as "from". Each unit is replaced at most once, so a
// cycle is not followed further: 1A becomes 1C and does not go on to 7F. Working unit by unit is
// enough because no character in the tables needs a surrogate pair.
void Exchange(icu::UnicodeString& units, std::u16string_view from, std::u16string_view to) {
    for (int32_t i = 0; i < units.length(); ++i) {
        if (const auto found = from.find(units[i]); found != from.npos) {
            units.setCharAt(i, to[found]);
        }
    }
}

using Converter_t = std::unique_ptr<UConverter, void (*)(UConverter*)>;

// Converters hold state, so each thread keeps its own. Null for an unknown encoding.
UConverter* ConverterOf(unsigned int encoding) {
    thread_local std::map<unsigned int, Converter_t> converters;
    const auto known = converters.find(encoding);
    if (known != converters.end()) {
        return known->second.get();
    }
    const auto row = std::find_if(std::begin(cEncodings), std::end(cEncodings),
                                  [=](const Encoding_t& row) { return row.encoding == encoding; });
    UErrorCode error = U_ZERO_ERROR;
    Converter_t converter(row == std::end(cEncodings) ? nullptr : ucnv_open(row->converter, &error),
                          ucnv_close);
    // A null is kept as well, whether the encoding has no row or ICU could not open the converter,
    // so neither is tried again on this thread. unique_ptr does not call ucnv_close for a null.
    return converters.emplace(encoding, std::move(converter)).first->second.get();
}

std::string Encoded(const icu::UnicodeString& units, UConverter* converter) {
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setFromUCallBack(converter, UCNV_FROM_U_CALLBACK_SUBSTITUTE, nullptr, nullptr, nullptr,
                          &error);
    ucnv_setSubstString(converter, u"?", 1, &error);
    // ICU functions return at once when handed a failed code, so a refused substitute string would
    // otherwise suppress the conversion below.
    error = U_ZERO_ERROR;
    // Worst case for the converter, with some reserve: 5 units at up to 2 bytes each get (5 + 10)
    // * 2 = 30 bytes. The surplus is cut off after the conversion.
    std::string bytes(UCNV_GET_MAX_BYTES_FOR_STRING(units.length(), ucnv_getMaxCharSize(converter)),
                      '\0');
    const int32_t length =
        ucnv_fromUChars(converter, bytes.data(), static_cast<int32_t>(bytes.size()),
                        units.getBuffer(), units.length(), &error);
    bytes.resize(U_SUCCESS(error) ? length : 0);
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
    // Worked out on the first call and then fixed for the life of the process. A code page without
    // a row counts as Windows Latin 1.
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
    if (!plat::IsText(text)) {
        return std::nullopt;
    }
    UConverter* const converter = encoding == gcEncodingUtf8 ? nullptr : ConverterOf(encoding);
    if (converter == nullptr) {
        // An encoding without a converter is not refused: the text comes out as UTF-8, and the
        // result does not tell the caller so.
        return plat::ReadableUtf8(text);
    }
    icu::UnicodeString units = glo::UnitsFromWide(text);
    if (encoding == cEncodingJapanese) {
        Exchange(units, cControls, cControlsInTable);
        Exchange(units, cSigns, cSignsInTable);
    }
    return Encoded(units, converter);
}

std::optional<std::wstring> DecodedText(std::string_view bytes, unsigned int encoding) {
    UConverter* const converter = encoding == gcEncodingUtf8 ? nullptr : ConverterOf(encoding);
    if (converter == nullptr) {
        std::wstring wide;
        return plat::WideFromUtf8(bytes, wide) ? std::optional(wide) : std::nullopt;
    }
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setToUCallBack(converter, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
    icu::UnicodeString units;
    // Two units per byte and one more, so 3 bytes get room for 7. The extra one keeps the capacity
    // above zero for empty input.
    const auto capacity = static_cast<int32_t>(bytes.size() * 2 + 1);
    const int32_t length = ucnv_toUChars(converter, units.getBuffer(capacity), capacity,
                                         bytes.data(), static_cast<int32_t>(bytes.size()), &error);
    // The string cannot be used until its buffer is released, so this also has to happen after a
    // failure, then with length 0.
    units.releaseBuffer(U_SUCCESS(error) ? length : 0);
    if (encoding == cEncodingJapanese) {
        Exchange(units, cControlsInTable, cControls);
    }
    return U_SUCCESS(error) ? std::optional(glo::WideFromUnits(units)) : std::nullopt;
}

}  // namespace win
