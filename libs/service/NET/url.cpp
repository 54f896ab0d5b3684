/*
 * Takes addresses apart, puts them together and escapes or decodes their parts. `ReadAddress`
 * splits UTF-8 text at its delimiters without judging it; `CrackUrl` adds the checks of escapes,
 * port and host, and `SecureAddress` and `OpenBrowser` rely on these. `PathOnServer` and
 * `ResolveRelativePath` cut the wide text itself at `PathStart`, so that escapes stay as written.
 * The functions share no state.
 */
#include "NET/url.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>

#include "GLO/uri.h"
#include "NET/exception.h"
#include "WIN/desktop.h"
#include "base/string.h"
#include "plat/maker.h"
#include "plat/network.h"
#include "plat/percent.h"
#include "plat/utf8.h"

namespace net {

namespace {

// ASCII only and, unlike isalpha, independent of the locale.
constexpr std::string_view cLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
constexpr std::string_view cDigits = "0123456789";

bool Contains(std::string_view set, char c) {
    return set.find(c) != set.npos;
}

// Nothing when there is an escape that is none, or when the result is no text.
std::optional<std::string> DecodedText(const std::string& text) {
    std::string decoded;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = plat::LeadingEscape(std::string_view(text).substr(i));
        if (text[i] == '%' && !byte) {
            return std::nullopt;
        }
        decoded += byte.value_or(text[i]);
        // Skips the rest of the escape; the loop's own step makes up for the one subtracted.
        i += byte ? plat::gcEscapeLength - 1 : 0;
    }
    std::wstring ignored;
    // Checked as a whole, since a letter may be spread over several escapes: %C3 alone is no text,
    // %C3%A9 is.
    return plat::WideFromUtf8(decoded, ignored) ? std::optional(decoded) : std::nullopt;
}

// "scheme://user@host:port/path?query#fragment", of which any may be missing.
struct Address_t {
    std::string scheme;
    std::string host;
    std::string port;
    std::string path;
    std::string query;
};

// Cuts off what stands before the first of the delimiters, or everything.
std::string_view TakeUntil(std::string_view& text, std::string_view delimiters) {
    // The delimiter stays in text, so that the caller can see which one it was.
    const std::string_view taken = text.substr(0, text.find_first_of(delimiters));
    text.remove_prefix(taken.size());
    return taken;
}

bool IsScheme(std::string_view text) {
    return !text.empty() && Contains(cLetters, text[0]) &&
           text.find_first_not_of(std::string(cLetters).append(cDigits).append("+-.")) == text.npos;
}

void ReadAuthority(std::string_view text, Address_t& address) {
    text.remove_prefix(text.rfind('@') + 1);  // npos + 1 is 0
    // An IPv6 address has colons of its own, so the search starts behind its bracket: "[::1]:8080"
    // gives the host "[::1]" and the port "8080".
    const std::size_t colon = text.find(':', text.starts_with('[') ? text.find(']') : 0);
    address.host = text.substr(0, colon);
    address.port = colon == text.npos ? "" : text.substr(colon + 1);
}

Address_t ReadAddress(std::string_view text) {
    Address_t address;
    std::string_view rest = text;
    const std::string_view scheme = TakeUntil(rest, ":/?#");
    // "updates.example:80/a" has a valid scheme before its colon too. It is read as the scheme
    // "updates.example" with the path "80/a", and `CrackUrl` refuses it for want of a host.
    if (rest.starts_with(':') && IsScheme(scheme)) {
        address.scheme = scheme;
        text = rest.substr(1);
    }
    if (text.starts_with("//")) {
        text.remove_prefix(2);
        ReadAuthority(TakeUntil(text, "/?#"), address);
    }
    address.path = TakeUntil(text, "?#");
    if (text.starts_with('?')) {
        text.remove_prefix(1);
        address.query = TakeUntil(text, "#");
    }
    return address;
}

// A missing port is 0.
bool ReadPort(const std::string& text, std::uint16_t& port) {
    port = 0;
    const char* const end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, port);
    // The whole text must be a number that fits 16 bits: "80a" fails because reading stops at the
    // letter, 65536 because it is out of range.
    return text.empty() || (read.ec == std::errc() && read.ptr == end);
}

// Where the path begins in an address; its end when there is none.
std::size_t PathStart(const std::wstring& url) {
    return std::min(url.find(L'/', url.find(L"//") + 2), url.size());
}

// "/a/b/" for "/a/b/c/".
std::wstring ParentFolder(const std::wstring& folder) {
    // Expects a folder that ends in a slash and searches from before it. For "/" the start wraps
    // round to the end, so the root is its own parent.
    const std::size_t slash = folder.rfind(L'/', folder.size() - 2);
    return folder.substr(0, slash + 1);
}

}  // namespace

// Escapes every byte but ASCII letters and digits, so the result fits into a form field; a blank
// becomes %20, not '+'.
std::string UrlEncodeString(const std::string& text) {
    constexpr char cSmallDigits[] = "0123456789abcdef";
    std::string escaped;
    for (const char c : text) {
        // Bytes from 0x80 on may be negative as char and would index before the digits.
        const auto byte = static_cast<unsigned char>(c);
        if (Contains(cLetters, c) || Contains(cDigits, c)) {
            escaped += c;
        } else {
            escaped += {'%', cSmallDigits[byte / 16], cSmallDigits[byte % 16]};
        }
    }
    return escaped;
}

// Milder than the narrow version: '/', ':' and '.' among others stay as they are. '%' doesn't, so
// the text must not be escaped already, or "%20" becomes "%2520".
std::wstring UrlEncodeString(const std::wstring& text) {
    const auto isPlain = [](char c) {
        return c > ' ' && c < 0x7F && !Contains("\"#%<>[\\]^`{|}?=&+", c);
    };
    return plat::ReadableWide(plat::PercentEscaped(plat::ReadableUtf8(text), isPlain));
}

std::string UrlDecodeString(const std::string& text) {
    // One broken escape leaves all of them undecoded: "a%20b%" keeps its %20.
    std::string decoded = DecodedText(text).value_or(text);
    std::replace(decoded.begin(), decoded.end(), '+', ' ');
    return decoded;
}

std::wstring UrlDecodeString(const std::wstring& text) {
    return plat::ReadableWide(UrlDecodeString(plat::ReadableUtf8(text)));
}

void UrlDecodeString(const std::string& text, std::vector<std::uint8_t>& bytes) {
    UriDecodeData(text, bytes);
}

// The result is bytes, not text, so nothing is checked: what is no escape is taken literally, and
// '+' stays. "%41+%4" gives 41, 2b, 25, 34 in hex.
void UriDecodeData(const std::string& text, std::vector<std::uint8_t>& bytes) {
    bytes.clear();
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = plat::LeadingEscape(std::string_view(text).substr(i));
        bytes.push_back(static_cast<std::uint8_t>(byte.value_or(text[i])));
        i += byte ? plat::gcEscapeLength - 1 : 0;
    }
}

bool CrackUrl(const std::wstring& url, std::wstring& host, std::wstring& folder,
              std::wstring& file) {
    std::wstring query;
    return CrackUrl(url, host, folder, file, query);
}

bool CrackUrl(const std::wstring& url, std::wstring& host, std::wstring& folder, std::wstring& file,
              std::wstring& query) {
    std::wstring scheme;
    std::uint16_t port = 0;
    return CrackUrl(url, scheme, host, port, folder, file, query);
}

// The parts are emptied before url is read, so url must not be one of them. After a failure they
// stay empty.
bool CrackUrl(const std::wstring& url, std::wstring& scheme, std::wstring& host,
              std::uint16_t& port, std::wstring& folder, std::wstring& file, std::wstring& query) {
    for (std::wstring* part : {&scheme, &host, &folder, &file, &query}) {
        part->clear();
    }
    const Address_t address = ReadAddress(plat::ReadableUtf8(url));
    const auto path = DecodedText(address.path);
    const bool isFile = base::string::NoCaseEqual(address.scheme, std::string("file"));
    if (!path || !ReadPort(address.port, port) || (address.host.empty() && !isFile)) {
        return false;
    }
    // The file begins behind the last slash. A path without any counts as folder, and the file is
    // empty.
    const std::size_t fileStart =
        path->rfind('/') == path->npos ? path->size() : path->rfind('/') + 1;
    scheme = plat::ReadableWide(address.scheme);
    host = plat::ReadableWide(address.host);
    folder = plat::ReadableWide(path->substr(0, fileStart));
    // The file is escaped anew, while the folder stays decoded: "/a%20b/c%20d" gives "/a b/" and
    // "c%20d".
    file = UrlEncodeString(plat::ReadableWide(path->substr(fileStart)));
    query = plat::ReadableWide(address.query);
    return true;
}

std::string UriEncodeParam(const std::string& text) {
    return base::network::UriEncodeParam(text);
}

std::wstring UriEncodeParam(const std::wstring& text) {
    return base::network::UriEncodeParam(text);
}

std::string UriDecodeParam(const std::string& text) {
    return base::network::UriDecodeParam(text);
}

std::wstring UriDecodeParam(const std::wstring& text) {
    return base::network::UriDecodeParam(text);
}

std::wstring PathOnServer(const std::wstring& url) {
    const std::wstring path = url.substr(PathStart(url));
    return path.empty() ? path : path.substr(1);
}

std::wstring SecureAddress(const std::wstring& url) {
    std::wstring host, folder, file;
    const bool isOnServer = CrackUrl(url, host, folder, file) && !host.empty();
    return isOnServer ? L"https://" + host + L"/" + PathOnServer(url) : std::wstring();
}

std::wstring ResolveRelativePath(const std::wstring& base, std::wstring relative) {
    const std::size_t pathStart = PathStart(base);
    const std::wstring path = base.substr(pathStart, base.find_first_of(L"?#") - pathStart);
    std::wstring folder = path.substr(0, path.rfind(L'/') + 1);
    for (; relative.starts_with(L"../") || relative.starts_with(L"./");
         relative.erase(0, relative.find(L'/') + 1)) {
        folder = relative.starts_with(L"../") ? ParentFolder(folder) : folder;
    }
    // What is left must have a dot behind its first character, as a file name with an extension
    // does; "b", ".xml" and an empty text throw.
    if (relative.find(L'.', 1) == relative.npos) {
        throw InvalidFileUrl_t(__FILE__, __LINE__, base, {});
    }
    return base.substr(0, pathStart) + (folder.empty() ? L"/" : folder) + relative;
}

std::wstring ResolveLocalFileUrlRelativePath(const std::wstring& base, std::wstring relative) {
    return ResolveRelativePath(base, std::move(relative));
}

std::map<std::wstring, std::wstring> ParseQuery(const std::wstring& query) {
    std::wstring_view rest = query;
    rest.remove_suffix(rest.ends_with(L'\n') ? 1 : 0);
    std::map<std::wstring, std::wstring> fields;
    while (!rest.empty()) {
        const std::wstring_view field = rest.substr(0, rest.find(L'&'));
        // Takes the '&' along, which the last field doesn't have.
        rest.remove_prefix(std::min(field.size() + 1, rest.size()));
        if (field.starts_with(L'=')) {
            throw Exception_t(__FILE__, __LINE__, {});
        }
        const std::size_t nameEnd = std::min(field.find(L'='), field.size());
        // Splits at the first '=': "a=b=c" gives "b=c", and a field without one gets an empty
        // value. Of fields with the same name the first is kept. Nothing is decoded here.
        fields.emplace(field.substr(0, nameEnd), field.substr(std::min(nameEnd + 1, field.size())));
    }
    return fields;
}

bool IsInternetAvailable() {
    return plat::HasNetwork();
}

bool IsInternetConnectionAvailable() {
    return IsInternetAvailable();
}

void OpenBrowser(const std::wstring& url) {
    std::wstring host, folder, file;
    const std::string scheme = ReadAddress(plat::ReadableUtf8(url)).scheme;
    // A mailto address has no host, so `CrackUrl` would refuse it; it has to be tried first. Other
    // addresses that can't be read are ignored without an error.
    if (base::string::NoCaseEqual(scheme, std::string("mailto"))) {
        win::Desktop().Open(url);
    } else if (CrackUrl(url, host, folder, file)) {
        win::OpenLink(url);
    }
}

std::wstring SocialSharingWidgetHtmlString(const std::wstring& pageUrl, bool largeIcons) {
    constexpr struct {
        const wchar_t* service;
        const wchar_t* title;
        const wchar_t* icon;
        const wchar_t* largeIcon;
    } cButtons[] = {
        {L"facebook", L"Facebook", L"facebook.gif", L"facebook.png"},
        {L"twitter", L"Twitter", L"twitter.gif", L"twitter.png"},
        {L"google_plusone_share", L"Google Plus", L"gplus-16.png", L"gplus-32.png"},
        {L"email", L"Email", L"email.gif", L"email.png"},
    };
    const std::wstring host = L"https://" + plat::ReadableWide(plat::maker::gcSharingHost);
    const std::wstring size = largeIcons ? L"32" : L"16";
    std::wstring links;
    for (const auto& button : cButtons) {
        // The first link follows the opening tag's line directly; each further one gets 14 blanks
        // before it. The icon's file and its stated size both follow largeIcons, so they have to
        // change together.
        links += (links.empty() ? L"" : std::wstring(14, L' ')) + L"<a target=\"_blank\" href=\"" +
                 host + L"/oexchange/0.8/forward/" + button.service + L"/offer?pco=tbxnj-1.0&url=" +
                 glo::EncodeUri(pageUrl) + L"&pubid=" +
                 plat::ReadableWide(plat::maker::gcSharingPublisher) + L"\"><img src=\"" + host +
                 L"/icons/" + (largeIcons ? button.largeIcon : button.icon) + L"\" width=\"" +
                 size + L"\" height=\"" + size + L"\" border=\"0\" alt=\"" + button.title +
                 L"\" title=\"" + button.title + L"\"/></a>";
    }
    const std::wstring gap(10, L' ');
    return L"<!-- AddThis Button BEGIN -->" + gap + L"<div style=\"white-space: nowrap;\">\n" +
           links + L"\n</div>" + gap + L"<!-- AddThis Button END -->";
}

}  // namespace net
