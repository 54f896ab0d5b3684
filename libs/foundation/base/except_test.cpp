#include "base/except.h"

#include <gtest/gtest.h>

#include "GLO/blackbox.h"
#include "GLO/exception.h"

namespace {

TEST(Exception, NamesTheThrownClassWhereverItIsCaught) {
    const std::string expected = "glo::LocaleDoesNotExist_t File: f.cpp Line: 7, xx_YY";
    try {
        throw glo::LocaleDoesNotExist_t("f.cpp", 7, "xx_YY");
    } catch (const base::except::Exception_t& caught) {
        const base::except::Exception_t cut = caught;
        base::except::Exception_t assigned;
        assigned = cut;
        EXPECT_EQ(expected, caught.what());
        EXPECT_EQ(expected, cut.what());
        EXPECT_EQ(expected, assigned.what());
    }
    EXPECT_STREQ("glo::Timeout_t File: f.cpp Line: 12", glo::Timeout_t("f.cpp", 12).what());
}

TEST(Exception, ShowsItsReasonAsItIs) {
    base::except::IllegalState_t error("f", 1, std::wstring());
    error.AppendToWhat(L"\u00e4\U0001F600");
    EXPECT_STREQ("base::except::IllegalState_t File: f Line: 1, \u00e4\U0001F600", error.what());
    error.Reason(std::wstring(1, wchar_t{0xD800}));  // no character, and yet no second exception
    EXPECT_STREQ("base::except::IllegalState_t File: f Line: 1, \uFFFD", error.what());
    EXPECT_EQ("-1", base::except::Exception_t::ErrString(4294967295u));
}

TEST(Exception, CanRecordWhereItWasThrown) {
    const base::except::Exception_t error("f", 1, std::wstring(), "", true);
    EXPECT_NE(std::wstring::npos, error.StackTrace().find(L"base::except::Exception_t"));
}

TEST(Assertion, CannotBeCaught) {
    const auto fail = [] {
        try {
            throw base::except::Assert_t("f.cpp", 3);
        } catch (...) {
        }
    };
    EXPECT_DEATH(fail(), "");
    base::Assert(true);
    EXPECT_DEATH(base::Assert(false), "");
}

TEST(Exception, LeavesABreadcrumbWhenOutOfRange) {
    const base::except::OutOfRange_t error("f.cpp", 3, L"too far");
    EXPECT_TRUE(glo::Blackbox().CurrentText().ends_with("File: f.cpp Line: 3\ntoo far"));
}

}  // namespace
