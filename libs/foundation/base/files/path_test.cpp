/*
 * Runs the path functions over literal texts and compares the results; no test touches the disk.
 * Where a test has a table, a row holds an input beside its expected output, so a new edge case is
 * a new row. The cases gather at the borders: empty text, doubled or trailing separators, numbers
 * that don't fit and characters that can't be encoded.
 */
#include "base/files/path.h"

#include <gtest/gtest.h>

namespace {

using namespace base::file;

TEST(Path, Parts) {
    const struct {
        const wchar_t *path, *directory, *base, *extension, *last;
    } cases[] = {
        {L"", L"", L"", L"", L""},
        {L"/", L"/", L"", L"", L"/"},
        {L"notes", L"", L"notes", L"", L"notes"},
        {L".profile", L"", L"", L".profile", L".profile"},
        {L"/a.b/archive.tar.gz", L"/a.b/", L"archive.tar", L".gz", L"archive.tar.gz"},
        {L"/a/b/", L"/a/b/", L"", L"", L"b"},
        {L"abc/", L"abc/", L"", L"", L"abc"},
        {L"a//", L"a//", L"", L"", L"/"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.path));
        const PathComponents_t parts(c.path);
        EXPECT_EQ(c.directory, parts.directory);
        EXPECT_EQ(c.base, parts.base);
        EXPECT_EQ(c.extension, parts.extension);
        EXPECT_EQ(c.last, parts.LastPathComponent());
        // The split may not drop or merge a separator, or rows such as "a//" would not come back
        // whole.
        EXPECT_EQ(c.path, parts.Full());
        // For the empty path this reads the terminating zero, so that row expects a relative path.
        EXPECT_EQ(*c.path == L'/', parts.IsAbsolute());
    }
}

TEST(Path, Separators) {
    EXPECT_EQ(L"\\\\pc/a/b", BackslashFreePath(L"\\\\pc\\a\\b"));
    EXPECT_EQ(L"/a/b", BackslashFreePath(L"\\a\\b"));
    // The two "/./" share a slash, so a single pass that steps past each match would leave one
    // behind.
    EXPECT_EQ(L"a/b/c", NormalizePath(L"a/././b//c"));
    EXPECT_EQ(L"a/../b", NormalizePath(L"a/../b"));
}

// A number is raised only in brackets behind a blank, above zero and within range: "(007)" reads
// as 7 and gives "(8)". Otherwise " (2)" is appended.
TEST(Path, CopiesAreNumbered) {
    const struct {
        const wchar_t *name, *next;
    } cases[] = {
        {L"Track.gpx", L"Track (2).gpx"},
        {L"/data/Track (9).gpx", L"Track (10).gpx"},
        {L"Track (007).gpx", L"Track (8).gpx"},
        {L"Track (0).gpx", L"Track (0) (2).gpx"},
        {L"Photo(3).jpg", L"Photo(3) (2).jpg"},
        {L"(3)", L"(3) (2)"},
        {L"a ().b", L"a () (2).b"},
        {L")", L") (2)"},
        {L"a (99999999999999999999)", L"a (99999999999999999999) (2)"},  // no number of 64 bits
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.next, IncrementFileName(c.name));
    }
}

TEST(Path, RelativeToAFolder) {
    EXPECT_EQ(L"../c/my file.txt",
              pathRelativeToFolderUrl(L"file:///a/b/c/my%20file.txt", L"file:///a/b/d/"));
    EXPECT_EQ(L"file.txt", pathRelativeToFolderUrl(L"file:///a/file.txt", L"file:///a"));
    EXPECT_FALSE(pathRelativeToFolderUrl(L"http://host/a", L"file:///a"));
    // A plain path is not decoded: "%41" stays, whereas "%20" in the file URL above becomes a
    // blank.
    EXPECT_EQ(L"100%41.txt", pathRelativeToFolderUrl(L"/a/100%41.txt", L"file:///a"));
}

TEST(Path, NamesFromOutsideStayInTheirFolder) {
    const std::pair<std::wstring, std::wstring> cases[] = {
        {L"Tour \u00e4 100%..gpx", L"Tour \u00e4 100%..gpx"},
        {L"", L"_"},
        {L"..", L"%2E%2E"},
        {L"../a\\b", L"..%2Fa%5Cb"},
        {std::wstring(L"..\0a\n", 5), L"..%00a%0A"},
        {std::wstring(1, wchar_t{0xD800}), L"\uFFFD"},
    };
    for (const auto& [name, safe] : cases) {
        EXPECT_EQ(safe, SafeComponent(name));
        // Making a safe name safe again must change nothing, so the "%" of "%2E%2E" is not
        // escaped.
        EXPECT_TRUE(IsSafeComponent(safe));
    }
}

TEST(Path, NeverNarrowsToAnotherFile) {
    EXPECT_EQ("/a/\xC3\xA4", SystemPath(L"/a/\u00e4"));
    // The length is given because a text made from the literal alone would end at the zero.
    EXPECT_EQ("", SystemPath(std::wstring(L"/a\0b", 4)));
    EXPECT_EQ("", SystemPath(L"/a" + std::wstring(1, wchar_t{0xD800})));
}

}  // namespace
