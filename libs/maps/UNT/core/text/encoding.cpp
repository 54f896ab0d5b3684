/*
 * Converts texts between a map's code page and UTF-32, in buffers that the caller owns, and cuts,
 * measures and classifies them. TextIn() and SystemTextIn() read a buffer up to its zero, and
 * PutText() and PutSystemText() write one back with what fits. Between them, Widened() and
 * Narrowed() do the conversion, falling back to single characters so that one bad one does not
 * cost the rest. The in-place functions are chains of these steps. The only outside state is the
 * system's code page, whose texts count as converted.
 */
#include "UNT/core/text/encoding.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "GLO/text.h"
#include "WIN/encoding.h"
#include "WIN/language.h"

namespace unt {

namespace {

// Buffers are read and written as raw wchar_t values, which makes them UTF-32 only where wchar_t
// has four bytes.
static_assert(sizeof(wchar_t) == 4);

constexpr wchar_t cNoCharacter = L'\uFFFD';
constexpr std::size_t cLongestCharacter = 4;

// UTF-16 and UTF-32 have code pages too, but no text that ends at a zero byte is written in them.
std::optional<unsigned int> NarrowEncoding(std::uint16_t codePage) {
    const bool isWide =
        codePage == 1200 || codePage == 1201 || codePage == 12000 || codePage == 12001;
    return isWide ? std::nullopt : win::EncodingFromCodePage(codePage);
}

// Conversions in place leave such a text alone, which also lets a label marked gcCodePageWide pass
// through a second time.
bool IsSystemFormat(std::uint16_t codePage) {
    return codePage == gcCodePageWide || codePage == mdb_syc_cp();
}

// Takes the character that `text` begins with, or its first byte if there is none.
std::wstring TakeCharacter(std::string_view& text, unsigned int encoding) {
    // Tries 1 to 4 bytes, shortest first, so that a bad byte takes no good ones with it. In code
    // page 932, 0x93 alone is nothing, but 0x93 0x8C is 東. `text` must not be empty, since a byte
    // is removed in either case.
    for (std::size_t size = 1; size <= std::min(cLongestCharacter, text.size()); ++size) {
        if (const auto character = win::DecodedText(text.substr(0, size), encoding)) {
            text.remove_prefix(size);
            return *character;
        }
    }
    text.remove_prefix(1);
    return {cNoCharacter};
}

std::wstring UpperCaseOneByOne(std::wstring_view text) {
    std::wstring upper(text);
    std::ranges::transform(upper, upper.begin(), [](wchar_t c) { return glo::to_upper(c); });
    return upper;
}

bool IsOfClass(char character, std::uint16_t codePage, bool (*test)(char, unsigned int)) {
    const auto encoding = NarrowEncoding(codePage);
    return encoding && test(character, *encoding);
}

}  // namespace

std::uint16_t mdb_syc_cp() {
    return win::AppCodePage();
}

std::string_view TextIn(std::span<const char> buffer) {
    return {buffer.begin(), std::ranges::find(buffer, '\0')};
}

std::wstring SystemTextIn(std::span<const char> buffer) {
    std::wstring text;
    // One to three bytes left at the end make no character and are ignored.
    for (; buffer.size() >= sizeof(wchar_t); buffer = buffer.subspan(sizeof(wchar_t))) {
        wchar_t character = 0;
        std::memcpy(&character, buffer.data(), sizeof character);  // the buffer may be unaligned
        if (character == 0) {
            break;
        }
        text += character;
    }
    return text;
}

void PutText(std::span<char> buffer, std::string_view text) {
    if (!buffer.empty()) {
        const std::size_t size = std::min(text.size(), buffer.size() - 1);
        // move() rather than copy(), because the text may overlap the buffer.
        std::string_view::traits_type::move(buffer.data(), text.data(), size);
        buffer[size] = '\0';
    }
}

void PutSystemText(std::span<char> buffer, std::wstring_view text) {
    // One place is kept for the closing zero: 13 bytes hold 3 characters, so 2 of text. max()
    // keeps the subtraction from wrapping in a buffer too small for one character.
    const std::size_t room = std::max<std::size_t>(buffer.size() / sizeof(wchar_t), 1) - 1;
    const std::size_t size = std::min(text.size(), room) * sizeof(wchar_t);
    std::string_view::traits_type::move(buffer.data(), reinterpret_cast<const char*>(text.data()),
                                        size);
    // In a buffer of fewer than four bytes the zero is cut too, and what there is gets cleared.
    std::fill_n(buffer.begin() + size, std::min(sizeof(wchar_t), buffer.size() - size), '\0');
}

std::vector<char> mdb_setup_str_cnv_buf(std::string_view text, std::size_t size) {
    std::vector<char> buffer(size);
    // Leaving out the last byte makes room for the second zero: with size 6, "ABCDE" becomes
    // "ABCD" and two zeros. Two bytes or fewer get a single closing zero.
    PutText(std::span(buffer).first(size > 2 ? size - 1 : size), text);
    return buffer;
}

bool mdb_sys_is_strn_null_term(std::span<const char> buffer, std::size_t at) {
    return at >= buffer.size() || buffer[at] == '\0';
}

void mdb_sys_null_term(std::span<char> buffer, std::size_t at) {
    if (at < buffer.size()) {
        buffer[at] = '\0';
    }
}

std::size_t UNI_str_bytes_cp(std::span<const char> text, std::uint16_t codePage) {
    if (codePage == gcCodePageWide) {
        // The closing zero takes four bytes here, so two characters need 12.
        return (SystemTextIn(text).size() + 1) * sizeof(wchar_t);
    }
    return codePage == gcCodePageInvalid ? 1 : TextIn(text).size() + 1;
}

std::string_view WholeCharacters(std::string_view text, std::size_t size, std::uint16_t codePage) {
    if (text.size() <= size) {
        return text;
    }
    if (codePage == gcCodePageUtf8) {
        const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
        // text[size] is the first byte cut off. While it continues a character, the cut moves back
        // to where that character begins.
        while (size > 0 && continuesCharacter(text[size])) {
            --size;
        }
        return text.substr(0, size);
    }
    std::size_t end = 0;
    // Has to walk from the start, because a second byte can look like a lead byte. For 93 8C 8B 9E
    // and size 3, `end` goes 2, 4; being past 3, it shows that the cut would part a pair, and 2
    // bytes remain.
    while (end < size) {
        end += IsLeadByte(text[end], codePage) ? 2 : 1;
    }
    return text.substr(0, end > size ? size - 1 : size);
}

std::wstring Widened(std::string_view text, std::uint16_t codePage) {
    // ASCII needs no decoder, and this also serves code pages that are unknown.
    if (std::ranges::all_of(text, UNI_isascii_cp)) {
        return {text.begin(), text.end()};
    }
    const unsigned int encoding = NarrowEncoding(codePage).value_or(win::gcEncodingAscii);
    // The text is decoded as a whole first; only if that fails does the loop below go character by
    // character and mark the bad bytes.
    if (auto whole = win::DecodedText(text, encoding)) {
        return std::move(*whole);
    }
    std::wstring wide;
    while (!text.empty()) {
        wide += TakeCharacter(text, encoding);
    }
    return wide;
}

std::string Narrowed(std::wstring_view text, std::uint16_t codePage, std::size_t size) {
    const unsigned int encoding = NarrowEncoding(codePage).value_or(win::gcEncodingAscii);
    std::string narrow;
    for (const wchar_t& character : text) {
        const std::string bytes = win::EncodedText({&character, 1}, encoding).value_or("?");
        // Stops at the first character that doesn't fit, even if a shorter one follows. `narrow`
        // never outgrows `size`, so the subtraction can't wrap.
        if (bytes.size() > size - narrow.size()) {
            break;
        }
        narrow += bytes;
    }
    return narrow;
}

void mdb_cnvt_str_to_sys_frmt(std::span<char> buffer, std::uint16_t codePage) {
    if (!IsSystemFormat(codePage)) {
        // Widened() returns a new string, so the buffer can be overwritten although the text came
        // from it.
        PutSystemText(buffer, Widened(TextIn(buffer), codePage));
    }
}

void mdb_cnvt_str_from_sys_frmt(std::span<char> buffer, std::uint16_t codePage) {
    // An empty buffer has to be skipped, or size() - 1 would wrap.
    if (!IsSystemFormat(codePage) && !buffer.empty()) {
        PutText(buffer, Narrowed(SystemTextIn(buffer), codePage, buffer.size() - 1));
    }
}

std::size_t UNI_cnvrt_to_sys(std::string_view text, std::uint16_t codePage,
                             std::span<char> buffer) {
    const std::wstring wide = Widened(text, codePage);
    // No closing zero is added when the text fills the buffer, so callers need the size that is
    // returned.
    const std::size_t size = std::min(buffer.size(), wide.size() * sizeof(wchar_t));
    std::ranges::fill(buffer, '\0');
    std::copy_n(reinterpret_cast<const char*>(wide.data()), size, buffer.begin());
    return size;
}

wchar_t mdb_get_chr(std::string_view text, std::size_t index, std::uint16_t codePage) {
    // Converts the whole text for each call; `index` counts characters, not bytes.
    const std::wstring wide = Widened(text, codePage);
    return index < wide.size() ? wide[index] : 0;
}

bool UNI_isalnum_cp(char character, std::uint16_t codePage) {
    return IsOfClass(character, codePage, glo::IsAlphaNumeric);
}

bool UNI_isalpha_cp(char character, std::uint16_t codePage) {
    return IsOfClass(character, codePage, glo::IsAlpha);
}

bool UNI_isdigit_cp(char character, std::uint16_t codePage) {
    return IsOfClass(character, codePage, glo::IsNumeric);
}

char UNI_toupper_cp(char character, std::uint16_t codePage) {
    const auto encoding = NarrowEncoding(codePage);
    return encoding ? glo::to_upper(character, *encoding) : character;
}

std::size_t ustrstr_ignorecase(std::wstring_view haystack, std::wstring_view needle) {
    // A text that changes case as a whole may grow, and the place found would be off.
    return UpperCaseOneByOne(haystack).find(UpperCaseOneByOne(needle));
}

}  // namespace unt
