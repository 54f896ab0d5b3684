/*
 * Converts addresses, single values and file paths to and from percent-escapes, working on UTF-8
 * bytes. The encoders share Escaped and differ in the delimiters that they let through; the
 * decoders share Unescaped, which tolerates broken escapes. The file functions build on these:
 * uniqueFileUrl decodes an address to a path, looks for a free name on the disk and encodes the
 * result again.
 */
#include "GLO/uri.h"

#include <algorithm>
#include <filesystem>
#include <string_view>

#include "GLO/text.h"
#include "base/string.h"
#include "plat/fs.h"
#include "plat/percent.h"
#include "plat/utf8.h"

namespace glo {

namespace {

constexpr std::wstring_view cSchemeEnd = L"://";
constexpr std::wstring_view cFileScheme = L"file://";

// Letters, digits and these stand for themselves everywhere (RFC 3986, "unreserved").
constexpr std::string_view cUnreserved = "-._~";
// These delimit the parts of an address ("gen-delims").
constexpr std::string_view cDelimiters = "#/:?@[]";

bool IsAsciiAlphaNumeric(char character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
           (character >= '0' && character <= '9');
}

// A percent sign is not among the kept bytes, so encoding twice escapes the escapes: "%20" becomes
// "%2520". The bytes of a character beyond ASCII are escaped one by one.
std::string Escaped(std::string_view bytes, std::string_view kept) {
    return plat::PercentEscaped(bytes, [kept](char byte) {
        return IsAsciiAlphaNumeric(byte) || cUnreserved.find(byte) != cUnreserved.npos ||
               kept.find(byte) != kept.npos;
    });
}

std::string Unescaped(std::string_view text) {
    std::string bytes;
    while (!text.empty()) {
        // What is no complete escape passes as it is, one byte at a time, so "a%2" stays "a%2".
        // Decoded bytes are not read again: "%2520" gives "%20".
        const auto escaped = plat::LeadingEscape(text);
        bytes += escaped.value_or(text[0]);
        text.remove_prefix(escaped ? plat::gcEscapeLength : 1);
    }
    // The text ends at the first zero byte, escaped or not. Without one, find gives npos, and
    // substr then keeps everything.
    return bytes.substr(0, bytes.find('\0'));
}

}  // namespace

std::wstring EncodeUri(const std::wstring& uri) {
    const std::size_t scheme = uri.find(cSchemeEnd);
    // The scheme and its "://" are copied unchanged. Without them the whole text is escaped, as in
    // "a:b/c d", whose colon and slash survive as delimiters.
    const std::size_t start = scheme == uri.npos ? 0 : scheme + cSchemeEnd.size();
    const std::string rest = string(uri.substr(start), win::gcEncodingUtf8);
    return uri.substr(0, start) + plat::ReadableWide(Escaped(rest, cDelimiters));
}

std::wstring DecodeUri(const std::wstring& uri) {
    std::string utf8;
    if (!plat::Utf8FromWide(uri, utf8)) {
        return uri;
    }
    const std::wstring text = wstring(Unescaped(utf8), win::gcEncodingUtf8);
    return text.starts_with(cFileScheme) ? text.substr(cFileScheme.size()) : text;
}

std::wstring FileUrl(const std::wstring& path) {
    // Besides the unreserved characters, just the slash is kept: a "#" or "?" in a file name would
    // otherwise start another part of the address.
    return std::wstring(cFileScheme) + plat::ReadableWide(Escaped(plat::ReadableUtf8(path), "/"));
}

std::wstring urlWithFreeformString(const std::wstring& text) {
    if (text.starts_with(L'/') && plat::fs::Exists(plat::ReadableUtf8(text))) {
        return FileUrl(text);
    }
    return text.find(cSchemeEnd) == text.npos ? L"http://" + text : text;
}

std::wstring uniqueFileUrl(const std::wstring& url) {
    const std::filesystem::path path = plat::ReadableUtf8(DecodeUri(url));
    // A folder's address may end in a slash.
    const std::filesystem::path taken = path.has_filename() ? path : path.parent_path();
    // The search starts with the path itself, so a free name comes back unchanged. Nothing is
    // created; the name is free at the moment of the look.
    std::filesystem::path candidate = path;
    for (int number = 2; plat::fs::Exists(candidate); ++number) {
        // The number goes before the extension. A leading dot starts no extension, so ".hidden"
        // becomes ".hidden 2". For "/a/trip/" the name is taken from "/a/trip", which gives
        // "/a/trip 2" beside the folder.
        candidate = taken.parent_path() / (taken.stem().string() + " " + std::to_string(number) +
                                           taken.extension().string());
    }
    return FileUrl(plat::ReadableWide(candidate.string()));
}

}  // namespace glo

namespace base::network {

std::string UriEncodeParam(const std::string& value) {
    return glo::Escaped(value, {});
}

std::wstring UriEncodeParam(const std::wstring& value) {
    return string::StrToWStr(UriEncodeParam(string::WStrToStr(value)));
}

std::string UriDecodeParam(const std::string& value) {
    std::string text = value;
    // This has to come before the unescaping, or a real plus, written "%2B", would turn into a
    // blank as well.
    std::replace(text.begin(), text.end(), '+', ' ');
    return glo::Unescaped(text);
}

std::wstring UriDecodeParam(const std::wstring& value) {
    std::string utf8;
    return plat::Utf8FromWide(value, utf8) ? string::StrToWStr(UriDecodeParam(utf8)) : value;
}

}  // namespace base::network
