/*
 * Escapes, resolves and compares addresses for redirections, with libcurl's URL parser doing the
 * reading. Text that it cannot read leaves a handle without parts, and the callers of `PartOf`
 * then choose what a missing part means.
 */
#include "NET/impl/address.h"

#include <curl/curl.h>

#include <memory>
#include <optional>
#include <string_view>

#include "base/string.h"
#include "plat/percent.h"
#include "plat/utf8.h"

namespace net::impl {

namespace {

using Url_t = std::unique_ptr<CURLU, void (*)(CURLU*)>;

Url_t ReadUrl(const std::string& text) {
    Url_t url(curl_url(), curl_url_cleanup);
    curl_url_set(url.get(), CURLUPART_URL, text.c_str(), 0);
    return url;
}

std::optional<std::string> PartOf(const Url_t& url, CURLUPart part) {
    char* text = nullptr;
    curl_url_get(url.get(), part, &text, 0);
    // The text belongs to libcurl and must go back through `curl_free`, after the copy below is
    // made.
    const std::unique_ptr<char, void (*)(void*)> owner(text, curl_free);
    return text == nullptr ? std::nullopt : std::optional<std::string>(text);
}

}  // namespace

std::string EscapedUrl(const std::wstring& url) {
    constexpr std::string_view cNeverInUrls = "\"<>\\^`{|}";
    // True leaves a character as it is. Spaces, control characters and the bytes of non-ASCII
    // letters fail the range test, whether char is signed or not.
    return plat::PercentEscaped(plat::ReadableUtf8(url), [&](char c) {
        return c > ' ' && c < 0x7F && cNeverInUrls.find(c) == cNeverInUrls.npos;
    });
}

std::string RedirectTarget(const std::string& asked, const std::wstring& location) {
    const Url_t url = ReadUrl(asked);
    curl_url_set(url.get(), CURLUPART_URL, EscapedUrl(location).c_str(), CURLU_NON_SUPPORT_SCHEME);
    return PartOf(url, CURLUPART_URL).value_or(asked);
}

bool LeavesHttps(const std::string& asked, const std::string& target) {
    const auto isHttps = [](const std::string& url) {
        // An address without a readable scheme counts as not HTTPS.
        return base::string::NoCaseEqual(PartOf(ReadUrl(url), CURLUPART_SCHEME).value_or(""),
                                         "https");
    };
    return isHttps(asked) && !isHttps(target);
}

bool IsSameHost(const std::string& url, const std::string& other) {
    const auto host = PartOf(ReadUrl(url), CURLUPART_HOST);
    const auto otherHost = PartOf(ReadUrl(other), CURLUPART_HOST);
    // Two unreadable addresses are not the same host.
    return host && otherHost && base::string::NoCaseEqual(*host, *otherHost);
}

}  // namespace net::impl
