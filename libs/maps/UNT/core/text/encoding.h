#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Texts in a map's Windows code page, and in the system format, which is UTF-32.
//
// The engine hands both out in buffers of bytes, ended by a zero character; sizes are always in
// bytes. Conversions never fail: a byte that is no character becomes U+FFFD, and a character that
// the code page lacks becomes "?". An unknown code page has only ASCII.
namespace unt {

inline constexpr std::uint16_t gcCodePageJapanese = 932;
inline constexpr std::uint16_t gcCodePageLatin1 = 1252;
inline constexpr std::uint16_t gcCodePageUtf8 = 65001;
inline constexpr std::uint16_t gcCodePageWide = 65002;  // marks a text that is converted already
inline constexpr std::uint16_t gcCodePageInvalid = 65003;

std::uint16_t mdb_syc_cp();  // the system's code page
constexpr std::uint16_t mdb_get_inv_cpage() {
    return gcCodePageInvalid;
}
// What code that works on a label before its conversion takes a character to be.
constexpr std::size_t mdb_get_sys_char_wdth() {
    return 1;
}

// Buffers

// Up to the first zero, or all of the buffer.
std::string_view TextIn(std::span<const char> buffer);
std::wstring SystemTextIn(std::span<const char> buffer);

// As much as fits before the closing zero. The text may lie in the buffer.
void PutText(std::span<char> buffer, std::string_view text);
void PutSystemText(std::span<char> buffer, std::wstring_view text);

inline void mdb_sys_strncpy(std::span<char> destination, std::string_view source) {
    PutText(destination, source);
}
// A zeroed buffer of `size` bytes that holds the text and ends in two zeros, to convert it in.
std::vector<char> mdb_setup_str_cnv_buf(std::string_view text, std::size_t size);

// A place beyond the buffer counts as zero and is not written.
bool mdb_sys_is_strn_null_term(std::span<const char> buffer, std::size_t at);
void mdb_sys_null_term(std::span<char> buffer, std::size_t at);

inline std::size_t mdb_strlen_cp(std::span<const char> text, std::uint16_t /*codePage*/) {
    return TextIn(text).size();
}
// How many bytes the text takes with its closing zero.
std::size_t UNI_str_bytes_cp(std::span<const char> text, std::uint16_t codePage);

// Characters of several bytes

// Whether the byte begins a character of two bytes in a double-byte code page.
constexpr bool IsLeadByte(std::uint8_t byte, std::uint16_t codePage) {
    if (codePage == gcCodePageJapanese) {
        return (0x81 <= byte && byte <= 0x9F) || (0xE0 <= byte && byte <= 0xFC);
    }
    return (codePage == 936 || codePage == 949 || codePage == 950) && 0x81 <= byte && byte <= 0xFE;
}

// The longest beginning of at most `size` bytes that parts no lead byte from the byte after it.
std::string_view WholeCharacters(std::string_view text, std::size_t size, std::uint16_t codePage);

// Conversion

std::wstring Widened(std::string_view text, std::uint16_t codePage);

// Converts in place. What does not fit is cut off between two characters. With the system's code
// page or gcCodePageWide there is nothing to do.
void mdb_cnvt_str_to_sys_frmt(std::span<char> buffer, std::uint16_t codePage);
void mdb_cnvt_str_from_sys_frmt(std::span<char> buffer, std::uint16_t codePage);

// As many bytes as `size` takes of the text in the code page, cut between two characters.
std::string Narrowed(std::wstring_view text, std::uint16_t codePage, std::size_t size);

// Zeroes the buffer and fills it with the converted text, to its last byte if need be. Answers how
// many bytes of the text it holds.
std::size_t UNI_cnvrt_to_sys(std::string_view text, std::uint16_t codePage, std::span<char> buffer);

// 0 when the text has no character of that number.
wchar_t mdb_get_chr(std::string_view text, std::size_t index, std::uint16_t codePage);

// Classes and case. An unknown code page has neither.

bool UNI_isalnum_cp(char character, std::uint16_t codePage);
bool UNI_isalpha_cp(char character, std::uint16_t codePage);
bool UNI_isdigit_cp(char character, std::uint16_t codePage);
char UNI_toupper_cp(char character, std::uint16_t codePage);
constexpr bool UNI_isascii_cp(char character) {
    return static_cast<unsigned char>(character) < 0x80;
}

// Where `needle` first occurs, whatever the case; npos when it doesn't.
std::size_t ustrstr_ignorecase(std::wstring_view haystack, std::wstring_view needle);

// Other products of the engine step through a text in its code page, and change it there. In this
// one the iterator finds no characters, and the text stays as it is.
struct UNI_chr_iterator_cp_type {};
constexpr void UNI_chr_iterator_cp_set_begin(UNI_chr_iterator_cp_type&, std::span<char>,
                                             std::uint16_t) {}
constexpr bool UNI_chr_iterator_cp_next(UNI_chr_iterator_cp_type&) {
    return false;
}
constexpr bool UNI_chr_iterator_cp_is_valid_chr(const UNI_chr_iterator_cp_type&) {
    return false;
}
constexpr wchar_t UNI_chr_iterator_cp_get(const UNI_chr_iterator_cp_type&) {
    return 0;
}
constexpr char* UNI_chr_iterator_cp_get_addr(const UNI_chr_iterator_cp_type&) {
    return nullptr;
}
constexpr void UNI_chr_iterator_cp_erase(UNI_chr_iterator_cp_type&) {}
constexpr std::size_t UNI_chr_byte_count(const UNI_chr_iterator_cp_type&) {
    return 0;
}
constexpr void UNI_str_toupper_cp(std::span<char>, std::uint16_t) {}

}  // namespace unt
