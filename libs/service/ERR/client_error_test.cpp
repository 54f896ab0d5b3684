/*
 * Checks what an error report contains as XML and as text for the user, what an empty one returns,
 * and how the build type changes the version shown. Files to attach are put into a test folder.
 */
#include "ERR/client_error.h"

#include <gmock/gmock.h>

#include "ERR/bf1.h"
#include "base/except.h"
#include "support/test_folder.h"

namespace {

using namespace err;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class ClientError : public TestFolder_t {};

TEST_F(ClientError, IsWrittenAsADocument) {
    // A base64 line of 76 characters holds 57 bytes, so 58 bytes force a second line, "eA==", and
    // show how the break is written.
    Put(L"log.txt", std::string(58, 'x'));
    // The escape character is not allowed in XML and the ampersand must be escaped there. The
    // second attachment does not exist and must leave no trace.
    const ClientError_t error("/x/y/Foo_Bar.cpp", 12, L"a\x1B[0m & b", "1234",
                              {{L"Log", mFolder + L"log.txt"}, {L"", mFolder + L"missing"}});
    xml::IStringStream_t input(error.Xml(), {});
    xml::Document_t document;
    EXPECT_NO_THROW(document.Read(input));  // well-formed

    const std::string line =
        "eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4eHh4";
    EXPECT_THAT(
        error.Xml(),
        testing::AllOf(HasSubstr("<SubId>1234</SubId>"),
                       HasSubstr("<SourceFileName>FOO_BAR.CPP</SourceFileName>"),
                       HasSubstr("<SourceFileLine>12</SourceFileLine>"),
                       HasSubstr("<Extra>a\xEF\xBF\xBD[0m &amp; b\n"),
                       HasSubstr("<Binary>" + line + "&#xD;\neA==</Binary>"),
                       HasSubstr("<FileName>log.txt</FileName>"), Not(HasSubstr("missing"))));
    EXPECT_THAT(error.UserDisplayText(), EndsWith(L"\na\xFFFD[0m & b\nAttached File: log.txt"));
}

TEST_F(ClientError, SaysNothingThatItDoesNotKnow) {
    ClientError_t error;
    EXPECT_EQ("", error.Xml());
    EXPECT_EQ(L"", error.UserDisplayText());
    // Empty arguments must leave their elements out, not write empty ones.
    error.Set("a.cpp", 1, {}, {}, {});
    EXPECT_THAT(error.Xml(), testing::AllOf(Not(HasSubstr("SubId")), Not(HasSubstr("Extra")),
                                            Not(HasSubstr("UserDescription"))));
    error.UserDescription(L"It fell down");
    EXPECT_EQ(L"It fell down", error.UserDescription());
    error.UserDescription(std::nullopt);
    EXPECT_FALSE(error.UserDescription());
}

TEST_F(ClientError, TellsWhichBuildItWas) {
    // A copy, so that only the version and the build type differ from the running program.
    base::system::AppMetaData_t program = base::system::AppMetaData();
    program.version = {2, 3, 1, 7};
    program.buildType = L"Release";
    const ClientError_t release("a.cpp", 5, {}, program);
    EXPECT_EQ(L"2.3.1", release.FormattedVersion());
    EXPECT_THAT(release.UserDisplayText(), EndsWith(L"\nA.CPP-5-2.3.1.7"));
    program.buildType = L"Beta";
    const ClientError_t beta("a.cpp", 5, {}, program);
    EXPECT_EQ(L"2.3.1.7 Beta", beta.FormattedVersion());
    EXPECT_THAT(beta.UserDisplayText(), EndsWith(L"\nA.CPP-5-2.3.1"));
    // Build types are told apart by case, so this one is invalid.
    program.buildType = L"release";
    EXPECT_THROW(ClientError_t("a.cpp", 5, {}, program), base::except::OutOfRange_t);
}

}  // namespace
