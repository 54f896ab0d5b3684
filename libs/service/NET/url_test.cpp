/*
 * Checks the address functions against tables of inputs and expected results: escaping and reading
 * escapes, splitting an address, moving it to HTTPS, resolving names beside a page, reading
 * queries, building the sharing row and opening targets. These are calls on plain texts, except
 * for the last test, which works on shared state: it puts a recording desktop in place, lets
 * OpenBrowser run against it and takes it out again before comparing.
 */
#include "NET/url.h"

#include <gmock/gmock.h>

#include "NET/exception.h"
#include "WIN/desktop.h"

namespace {

using namespace net;

TEST(Url, EscapesTexts) {
    EXPECT_EQ("%c3%9c%20a%2db%5fc%2ed%7ee%26f%3d1%2b2", UrlEncodeString("Ü a-b_c.d~e&f=1+2"));
    // The wide form keeps "-", "_", ".", "~" and "/", which the narrow one above escapes or would
    // escape. Both turn "Ü" into two escapes, one for each of its UTF-8 bytes. The percent sign is
    // escaped as well, so a text that went through once must not go through again.
    EXPECT_EQ(L"%C3%9C%20a-b_c.d~e%26f%3D1%2B2%25%3F/", UrlEncodeString(L"Ü a-b_c.d~e&f=1+2%?/"));
}

TEST(Url, ReadsEscapes) {
    const struct {
        const char* text;
        const char* decoded;
    } cases[] = {
        {"a+b%2Bc", "a b c"},     {"%c3%9C", "Ü"},
        {"100%+%41", "100% %41"},                        // not an escape, so none is
        {"%41%4", "%41%4"},       {"%41%ff", "%41%ff"},  // no UTF-8
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.decoded, UrlDecodeString(std::string(c.text)));
    }
    EXPECT_EQ(L"a Ü", UrlDecodeString(std::wstring(L"a+%C3%9C")));

    // The 7 is there to show that old content is replaced, not added to.
    std::vector<std::uint8_t> bytes = {7};
    // Reading as bytes judges each escape by itself: "%fF" becomes 0xFF although "%4g" and the
    // last "%" are malformed and stay as characters. A plus sign stays one here.
    UriDecodeData("%fF+\n%4g%", bytes);
    EXPECT_EQ((std::vector<std::uint8_t>{0xFF, '+', '\n', '%', '4', 'g', '%'}), bytes);
}

TEST(Url, TakesAddressesApart) {
    const struct {
        const wchar_t* url;
        std::vector<std::wstring> parts;  // scheme, host, port, folder, file, query; none for false
    } cases[] = {
        {L"http://h:8080/a/b/c.txt?x=1", {L"http", L"h", L"8080", L"/a/b/", L"c.txt", L"x=1"}},
        {L"https://u:p@h/a%20b/c%20d?x=%20#e",
         {L"https", L"h", L"0", L"/a b/", L"c%20d", L"x=%20"}},
        {L"http://[::1]:80", {L"http", L"[::1]", L"80", L"", L"", L""}},
        {L"file:///a/b", {L"file", L"", L"0", L"/a/", L"b", L""}},
        {L"//h/a", {L"", L"h", L"0", L"/", L"a", L""}},
        {L"support/X.jsp", {}},
        {L"/a", {}},
        {L"", {}},
        {L"http://h:99999/a", {}},
        {L"http://h:1x/a", {}},
        {L"http:///a", {}},
    };
    for (const auto& c : cases) {
        std::wstring scheme, host, folder, file, query;
        std::uint16_t port = 0;
        std::vector<std::wstring> parts;
        // A refused address leaves the parts empty, which is what a row with "{}" expects. Port
        // 99999 is refused because it does not fit into 16 bits, "1x" because it is no number.
        if (CrackUrl(c.url, scheme, host, port, folder, file, query)) {
            parts = {scheme, host, std::to_wstring(port), folder, file, query};
        }
        EXPECT_EQ(c.parts, parts);
    }
}

TEST(Url, ASecureAddressStaysOnItsServer) {
    EXPECT_EQ(L"https://a.example/http://b.example/x?y=%20",
              net::SecureAddress(L"http://a.example:81/http://b.example/x?y=%20"));
    EXPECT_EQ(L"", net::SecureAddress(L"file:///etc/passwd"));
    EXPECT_EQ(L"", net::SecureAddress(L"no address"));
}

TEST(Url, FindsFilesBesideAPage) {
    const struct {
        const wchar_t* base;
        const wchar_t* relative;
        const wchar_t* url;
    } cases[] = {
        {L"http://h/a/b/page.html", L"../img/x.png", L"http://h/a/img/x.png"},
        {L"http://h/a/b/page.html?c=/d/", L"./x.png", L"http://h/a/b/x.png"},
        {L"http://h/a/page.html", L"../../../x.png", L"http://h/x.png"},
        {L"http://h", L"x.png", L"http://h/x.png"},
        {L"file:///a/b/page.html", L".././x.png", L"file:///a/x.png"},
    };
    for (const auto& c : cases) {
        // Steps up beyond the root stop there: three of them from "/a/" still give "/x.png".
        // Slashes in the query of the base, as in "?c=/d/", do not count as folders.
        EXPECT_EQ(c.url, ResolveRelativePath(c.base, c.relative));
    }
    EXPECT_THROW(ResolveRelativePath(L"http://h/a/page.html", L"img"), InvalidFileUrl_t);
    // A leading dot alone makes no extension.
    EXPECT_THROW(ResolveLocalFileUrlRelativePath(L"file:///a/b", L".img"), InvalidFileUrl_t);
}

TEST(Url, ReadsQueries) {
    using Fields_t = std::map<std::wstring, std::wstring>;
    // A line end after the last field is dropped, and "c" without "=" gets an empty value.
    EXPECT_EQ((Fields_t{{L"a", L"1"}, {L"b", L""}, {L"c", L""}}), ParseQuery(L"a=1&b=&c\n"));
    // A field is split at its first "=", so the value of "a" keeps the second one. An empty field
    // gives an empty name, while "=1" below throws.
    EXPECT_EQ((Fields_t{{L"a", L"1=%20"}, {L"", L""}}), ParseQuery(L"a=1=%20&&a=2&"));
    EXPECT_THROW(ParseQuery(L"a=1&=1"), Exception_t);
}

TEST(Url, OffersToShareAPage) {
    const std::wstring html = SocialSharingWidgetHtmlString(L"http://h/?a=1&b=2", true);
    std::size_t count = 0;
    for (std::size_t at = html.find(L"%26b"); at != html.npos; at = html.find(L"%26b", at + 1)) {
        ++count;
    }
    // The page address stands in the row four times, and its "&" has to be escaped in each, or "b"
    // would become a parameter of the network's own address.
    EXPECT_EQ(4u, count);
    EXPECT_EQ(html.npos, html.find(L"&b="));
    EXPECT_NE(html.npos, html.find(L"gplus-32.png"));
}

// A text from outside must not start any program that the desktop knows a scheme for.
TEST(Url, OpensPagesAndMessages) {
    struct Opened_t : win::Desktop_t {
        explicit Opened_t(std::vector<std::wstring>& list) : opened(list) {}
        bool Open(const std::wstring& target) override {
            opened.push_back(target);
            return true;
        }
        std::vector<std::wstring>& opened;
    };
    std::vector<std::wstring> opened;
    win::SetDesktop(std::make_unique<Opened_t>(opened));
    for (const wchar_t* url :
         {L"https://example.com/a?b=c", L"mailto:a@example.com?subject=x", L"MailTo:b@example.com",
          L"tel:112", L"run:xterm", L"mailto", L"/usr/bin/xterm", L"a@example.com", L""}) {
        OpenBrowser(url);
    }
    // The recorder refers to the local list, so it is taken out before that list goes away.
    win::SetDesktop(nullptr);
    EXPECT_THAT(opened,
                testing::ElementsAre(L"https://example.com/a?b=c",
                                     L"mailto:a@example.com?subject=x", L"MailTo:b@example.com"));
}

}  // namespace
