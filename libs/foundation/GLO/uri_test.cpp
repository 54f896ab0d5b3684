/*
 * Checks the escaping of whole addresses and of single values, the tolerance for malformed
 * escapes, and the choice of free file names. The last test creates real files below the home
 * folder, since the functions for file names ask the disk.
 */
#include "GLO/uri.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

using namespace base::network;
using namespace glo;

TEST(Uri, KeepsTheDelimitersOfAnAddress) {
    // "=" and "&" are not among the kept delimiters, so they are escaped even in a query.
    EXPECT_EQ(L"scheme://item/a%20b?x%3D1%26y%3D%C3%A4",
              EncodeUri(L"scheme://item/a b?x=1&y=\u00e4"));
    EXPECT_EQ(L"a:b/c%20d", EncodeUri(L"a:b/c d"));
    EXPECT_EQ(L"/Volumes/Dev Card/Data/", DecodeUri(L"file:///Volumes/Dev%20Card/Data/"));
}

TEST(Uri, ReadsWhatIsThere) {
    // Broken escapes stay as text. "%FF" is a proper escape, but its byte alone is no UTF-8, so
    // the whole result is empty; "%00" ends the text.
    const struct {
        const wchar_t* uri;
        const wchar_t* text;
    } cases[] = {
        {L"%C3%A4", L"\u00e4"},
        {L"\u00e4%20", L"\u00e4 "},
        {L"a%2", L"a%2"},
        {L"100%!b", L"100%!b"},
        {L"%4x%-1%+1", L"%4x%-1%+1"},
        {L"%", L"%"},
        {L"%FF", L""},
        {L"a%00b", L"a"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.text, DecodeUri(c.uri));
    }
}

TEST(Uri, EscapesAValueInFull) {
    const std::wstring value = L"a b+c/\u00e4~(x)";
    EXPECT_EQ(L"a%20b%2Bc%2F%C3%A4~%28x%29", UriEncodeParam(value));
    EXPECT_EQ(value, UriDecodeParam(UriEncodeParam(value)));
    EXPECT_EQ("a b c", UriDecodeParam(std::string("a+b%20c")));
    // The same input gives DecodeUri an empty text, but a single value throws.
    EXPECT_THROW(UriDecodeParam(std::wstring(L"%FF")), std::range_error);
}

TEST(Uri, NamesFiles) {
    // The blank and the "#" in the folder's name make each path depend on correct escaping.
    const std::string folder = plat::fs::Folder(plat::fs::Place::Home) + "/a #1";
    plat::fs::CreateFolders(folder + "/trip");
    // "report 2.txt" is taken too, so the search has to go on to 3.
    for (const char* name : {"/report.txt", "/report 2.txt", "/notes", "/.hidden"}) {
        plat::fs::WriteFile(folder + name, "x");
    }
    const std::wstring path = plat::ReadableWide(folder);
    const struct {
        const wchar_t* name;
        const wchar_t* free;
    } cases[] = {
        {L"/report.txt", L"/report 3.txt"}, {L"/notes", L"/notes 2"}, {L"/.hidden", L"/.hidden 2"},
        {L"/new.txt", L"/new.txt"},         {L"/trip/", L"/trip 2"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(path + c.free, DecodeUri(uniqueFileUrl(FileUrl(path + c.name))));
    }
    EXPECT_TRUE(urlWithFreeformString(path + L"/notes").ends_with(L"/a%20%231/notes"));
    EXPECT_EQ(L"http://example.com/a", urlWithFreeformString(L"example.com/a"));
    EXPECT_EQ(L"ftp://example.com", urlWithFreeformString(L"ftp://example.com"));
}

}  // namespace
