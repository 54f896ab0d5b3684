#include "WIN/desktop.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "support/test_folder.h"

namespace {

class Opened_t : public win::Desktop_t {
public:
    explicit Opened_t(std::wstring& opened) : mOpened(&opened) {}
    bool Open(const std::wstring& target) override {
        *mOpened = target;
        return true;
    }

private:
    // The desktop is owned by SetDesktop's side, so the result goes to a string that the test
    // keeps.
    std::wstring* mOpened;
};

using Desktop = TestFolder_t;

TEST_F(Desktop, AddressesArriveWhole) {
    std::wstring opened;
    win::SetDesktop(std::make_unique<Opened_t>(opened));
    EXPECT_TRUE(win::OpenLink(L"example.com/a?b=c"));
    EXPECT_EQ(L"http://example.com/a?b=c", opened);
    EXPECT_TRUE(win::OpenLink(L"ftp://example.com"));
    EXPECT_EQ(L"ftp://example.com", opened);
    EXPECT_TRUE(win::SendEmail(L"a@example.com,b&cc=x@example.com", L"A & B", L"#1\n\u00E4"));
    EXPECT_EQ(L"mailto:a@example.com,b%26cc%3Dx@example.com?subject=A%20%26%20B&body=%231%0A%C3%A4",
              opened);
    EXPECT_FALSE(win::OpenFile(mFolder + L"missing", {}, false));
    // Must come before `opened` ends, since the installed object still points to it.
    win::SetDesktop(nullptr);
}

TEST_F(Desktop, WithoutAWindowTheSystemsToolOpensThings) {
    // The script writes its first argument to its own path plus ".seen", so a shell that touched
    // the quotes or the $(...) would show.
    Put(L"xdg-open", "#!/bin/sh\nprintf %s \"$1\" > \"$0.seen\"\n");
    plat::fs::SetMode(Narrow(mFolder + L"xdg-open"), 0700);
    const std::string path = getenv("PATH");
    setenv("PATH", (Narrow(mFolder) + ":" + path).c_str(), 1);
    EXPECT_TRUE(win::OpenLink(L"http://example.com/$(touch x);'"));
    EXPECT_EQ("http://example.com/$(touch x);'", Content(L"xdg-open.seen"));
    setenv("PATH", "", 1);
    EXPECT_FALSE(win::OpenLink(L"http://example.com/"));
    setenv("PATH", path.c_str(), 1);
}

}  // namespace
