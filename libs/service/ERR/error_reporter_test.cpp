/*
 * Sends reports to a server run by the test and checks what arrives there, and whether the crash
 * is offered again afterwards. The fixture leaves one crash log, which most tests first mark as
 * seen with DetectCrashLogAtStart, as the program does at its start. Sending returns before the
 * mail is out, so FinishUploads has to come before a look at the requests. A second call of
 * DetectCrashLogAtStart then plays the next start.
 */
#include "ERR/error_reporter.h"

#include <gmock/gmock.h>

#include <thread>

#include "ERR/crash_log.h"
#include "ERR/map_products.h"
#include "ERR/registered_products.h"
#include "TDB/product_dir.h"
#include "plat/crash.h"
#include "plat/fs.h"
#include "plat/utf8.h"
#include "support/machine_settings.h"
#include "support/product_files.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using namespace std::chrono_literals;

class ErrorReporter : public testing::Test {
protected:
    ErrorReporter() {
        UseAsUpdateServer(mServer);
        SetMachineSetting(L"ReportWebServer", std::wstring(L"reports.example"));
        plat::fs::CreateFolders(plat::crash::ReportFolder());
        // The ampersand has to be escaped in the XML, and the plus sign has to arrive as it is.
        plat::fs::WriteFile(plat::crash::ReportFolder() + "/Firmwalder_1.crash", "it & fell+down");
    }
    bool HasReport() const { return plat::fs::Exists(plat::ReadableUtf8(err::ErrorReportPath())); }
    // Needs at least one request, since back() of an empty list is undefined.
    std::string LastRequest() const { return mServer.Requests().back(); }

    UpdateServer_t mServer{"reports.example"};
};

TEST_F(ErrorReporter, SendsACrash) {
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    // A file left behind would turn the report into one about another error, so the reporter has
    // to remove it first.
    plat::fs::WriteFile(plat::ReadableUtf8(err::ErrorReportPath()), "left over");
    TSErrorReporter reporter;
    reporter.sendReportWithUserDescription(L"I=1");
    ASSERT_TRUE(err::FinishUploads(30s));
    EXPECT_THAT(LastRequest(),
                testing::AllOf(HasSubstr("/emailDispatch/servlet/EmailDispatch"),
                               HasSubstr(R"("subject": "Firmwalder 1.0.0.0"})"),
                               HasSubstr("it &amp; fell+down"), Not(HasSubstr("left over")),
                               HasSubstr(R"(>I=1\n\nInstalled Map Products:\n\nNone<)")));
    EXPECT_FALSE(HasReport());
    // The mail arrived, so the record was written back and the crash is no longer new.
    EXPECT_FALSE(err::DetectCrashLogAtStart());
}

TEST_F(ErrorReporter, ListsTheSoundMapProducts) {
    err::ReportRegisteredProducts();
    product_files::Install("6", "damaged");
    product_files::Install("7", product_files::gcWholeFile);
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    TSErrorReporter().sendReportWithUserDescription({});
    ASSERT_TRUE(err::FinishUploads(30s));
    // The four characters after the colon are two escaped line breaks, so the sound product has to
    // come first and the damaged one cannot stand before it.
    EXPECT_THAT(LastRequest(), testing::ContainsRegex("Products:.{4}K.+ln v5 -- .+ Brelko<"));

    EXPECT_THROW(tdb::ProductDir().RemoveProduct(0x70001), tdb::NoProductsInstalled_t);
    EXPECT_EQ(L"None", err::ProductsString());
}

TEST_F(ErrorReporter, OffersACrashAgainThatDidNotArrive) {
    mServer.Offer(R"({"trouble": {"/emailDispatch/servlet/EmailDispatch": {"status": 500}}})");
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    TSErrorReporter().sendReportWithUserDescription({});
    ASSERT_TRUE(err::FinishUploads(30s));
    EXPECT_FALSE(HasReport());
    // This also marks the crash as seen again, which the second half of the test needs.
    EXPECT_TRUE(err::DetectCrashLogAtStart());

    // Without an address Post returns before it touches the record, so the crash stays seen.
    SetMachineSetting(L"ReportWebServer", std::wstring());  // that is no failure
    TSErrorReporter().sendReportWithUserDescription({});
    ASSERT_TRUE(err::FinishUploads(30s));
    EXPECT_FALSE(err::DetectCrashLogAtStart());
}

TEST_F(ErrorReporter, OffersACrashAgainWhoseReportCannotBeWritten) {
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    const std::string inTheWay = plat::ReadableUtf8(err::ErrorReportPath());
    // A folder that is not empty can be neither removed as a file nor written to, so no report can
    // be made.
    plat::fs::CreateFolders(inTheWay + "/folder");
    TSErrorReporter().sendReportWithUserDescription({});
    EXPECT_THAT(mServer.Requests(), testing::IsEmpty());
    EXPECT_TRUE(err::DetectCrashLogAtStart());
    plat::fs::RemoveAll(inTheWay);
}

TEST_F(ErrorReporter, OffersACrashAgainWhenTheProgramEndsBeforeTheServersAnswer) {
    // The delays leave time to look at the record while each request is still waiting for its
    // answer.
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"delay": 2},
                                  "/emailDispatch/servlet/EmailDispatch": {"delay": 2}}})");
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    const auto expectUnseenCrash = [&](std::size_t requests) {
        // Once the request has reached the server, the call is under way and the record must
        // already be gone.
        while (mServer.Requests().size() < requests) {
            std::this_thread::sleep_for(10ms);
        }
        EXPECT_EQ(L"", err::SeenCrashLog());  // what the next start would find
    };
    TSErrorReporter reporter;
    // The call blocks until the answer is there, so it needs a thread of its own for the test to
    // look meanwhile.
    std::thread question([&] { EXPECT_TRUE(reporter.isVersionVerifiable()); });
    expectUnseenCrash(1);
    question.join();
    // With the answer the record is back, although no report has been sent yet.
    EXPECT_EQ(L"Firmwalder_1.crash", err::SeenCrashLog());

    reporter.sendReportWithUserDescription({});
    // Both questions about versions went out in one request, so the mail is the second.
    expectUnseenCrash(2);
    ASSERT_TRUE(err::FinishUploads(30s));
    EXPECT_FALSE(err::DetectCrashLogAtStart());
}

TEST_F(ErrorReporter, KeepsReportsApart) {
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    // All three share one report file. The crash is sent between the others, so it has to get rid
    // of the file, and the second report has to make it anew.
    TSErrorReporter first(L"First", L"one thing");
    TSErrorReporter second(L"Second", L"another");
    TSErrorReporter crash;
    const struct {
        TSErrorReporter& reporter;
        const char* text;
        const char* textOfAnother;
    } cases[] = {{first, "one thing", "fell+down"},
                 {crash, "fell+down", "another"},
                 {second, "another", "fell+down"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        c.reporter.sendReportWithUserDescription({});
        ASSERT_TRUE(err::FinishUploads(30s));
        EXPECT_THAT(LastRequest(),
                    testing::AllOf(HasSubstr(c.text), Not(HasSubstr(c.textOfAnother))));
    }
}

TEST_F(ErrorReporter, NamesThePlaceOfAnError) {
    // The folders must not show in the subject, and the ampersand stays plain there, as it is JSON
    // and not XML.
    const glo::Exception_t exception("/a/b/Ma&in.cpp", 42, L"no reason");
    TSErrorReporter reporter(exception, L"more");
    EXPECT_TRUE(HasReport());
    reporter.sendReportWithUserDescription({});
    ASSERT_TRUE(err::FinishUploads(30s));
    EXPECT_THAT(
        LastRequest(),
        testing::AllOf(HasSubstr(R"("subject": "Firmwalder 1.0.0.0 Ma&in.cpp 42"})"),
                       HasSubstr(R"(\n\nExtra info:\nmore\n\nException reason:\nno reason)"),
                       Not(HasSubstr("fell+down"))));
}

TEST_F(ErrorReporter, LooksForANewerRelease) {
    // In turn: no offer, a newer beta, the same version, a newer release, and a newer release
    // under another part number. Only the fourth makes the running version outdated.
    const struct {
        const char* offers;
        bool isLatest;
    } cases[] = {
        {R"({})", true},
        {R"({"programs": {"006-A0123-06": [{"version": "9.0.0.0", "type": "Beta", "file": "a"}]}})",
         true},
        {R"({"programs": {"006-A0123-06": [{"version": "1.0.0.0", "file": "a"}]}})", true},
        {R"({"programs": {"006-A0123-06": [{"version": "1.0.0.1", "file": "a"}]}})", false},
        {R"({"programs": {"006-A0123-00": [{"version": "9.0.0.0", "file": "a"}]}})", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.offers);
        mServer.Offer(c.offers);
        TSErrorReporter reporter;
        EXPECT_TRUE(reporter.isVersionVerifiable());
        EXPECT_EQ(c.isLatest, reporter.isLatestVersion());
    }
    // An answer that cannot be read counts as none, so the result is false instead of an
    // exception.
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": "?"}}})");
    EXPECT_FALSE(TSErrorReporter().isVersionVerifiable());
}

}  // namespace
