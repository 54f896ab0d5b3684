/*
 * Turns wide addresses into the plain ASCII that curl takes, and works out where a redirect leads.
 */
#include "NET/impl/address.h"

#include <curl/curl.h>

#include <memory>
#include <string_view>

#include "plat/utf8.h"

namespace net::impl {

std::string EscapedUrl(const std::wstring& url) {
    constexpr std::string_view cNeverInUrls = "\"<>\\^`{|}";
    constexpr char cDigits[] = "0123456789ABCDEF";
    std::string escaped;
    for (const unsigned char c : plat::ReadableUtf8(url)) {
        // A percent sign passes unchanged, so escapes already present are not escaped twice. A
        // blank becomes %20, and each byte of a longer UTF-8 character gets its own escape.
        if (c > ' ' && c < 0x7F && cNeverInUrls.find(c) == cNeverInUrls.npos) {
            escaped += static_cast<char>(c);
        } else {
            escaped += {'%', cDigits[c >> 4], cDigits[c & 15]};
        }
    }
    return escaped;
}

std::wstring RedirectTarget(const std::wstring& asked, const std::wstring& location) {
    const std::unique_ptr<CURLU, void (*)(CURLU*)> url(curl_url(), curl_url_cleanup);
    curl_url_set(url.get(), CURLUPART_URL, EscapedUrl(asked).c_str(), 0);
    // The handle already holds the asked address, so curl resolves a relative location against it.
    curl_url_set(url.get(), CURLUPART_URL, EscapedUrl(location).c_str(), CURLU_NON_SUPPORT_SCHEME);
    char* text = nullptr;
    curl_url_get(url.get(), CURLUPART_URL, &text, 0);
    const std::unique_ptr<char, void (*)(void*)> owner(text, curl_free);
    return text == nullptr ? asked : plat::ReadableWide(text);
}

}  // namespace net::impl
