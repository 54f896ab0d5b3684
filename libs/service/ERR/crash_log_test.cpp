/*
 * Checks how crash logs are found, remembered and turned into reports, using real files in the
 * report folder and the user's folders. The fixture writes crash logs with chosen dates and reads
 * back the finished report, so the tests see the same files as the program. A last test covers the
 * text that lists the installed map products.
 */
#include "ERR/crash_log.h"

#include <gmock/gmock.h>

#include "ERR/map_products.h"
#include "WIN/files/folders.h"
#include "plat/crash.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

using namespace err;
using testing::HasSubstr;
using testing::Not;

class CrashLog : public testing::Test {
protected:
    CrashLog() { plat::fs::CreateFolders(plat::crash::ReportFolder()); }

    // The date is set by hand, so which crash is the newest does not depend on how fast the files
    // are written.
    void Crash(const std::string& name, double date, const std::string& text = "Crashed") const {
        const std::string path = plat::crash::ReportFolder() + "/" + name;
        ASSERT_FALSE(plat::fs::WriteFile(path, text));
        ASSERT_FALSE(plat::fs::SetModified(path, date));
    }
    std::string Report() const {
        std::string report;
        plat::fs::ReadFile(plat::ReadableUtf8(ErrorReportPath()), report);
        return report;
    }
};

TEST_F(CrashLog, IsNewOnce) {
    EXPECT_FALSE(DetectCrashLogAtStart());
    EXPECT_FALSE(CrashLogToXmlConverter({}));
    // The newest by a tenth of a second, and in capitals: the name has to match in any case, and
    // dates must keep their fractions.
    Crash("FIRMWALDER_1.CRASH", 1000.2, "the newest");
    Crash("Firmwalder_2.crash", 1000.1);
    // Newer than both, but its name does not contain the program's, so it must not be chosen.
    Crash("Other_3.crash", 2000);
    EXPECT_TRUE(DetectCrashLogAtStart());
    EXPECT_FALSE(DetectCrashLogAtStart());
    EXPECT_TRUE(CrashLogToXmlConverter({{}, 0, L"I did nothing", {}}));
    EXPECT_THAT(Report(), testing::AllOf(HasSubstr("the newest"), HasSubstr("I did nothing")));

    // This drops only the record. The crash log itself still lies there, so the same crash is new
    // once more.
    DeleteExistingCrashLog();
    EXPECT_TRUE(DetectCrashLogAtStart());
    Crash("Firmwalder_4.crash", 3000);
    EXPECT_TRUE(DetectCrashLogAtStart());
}

TEST_F(CrashLog, OfAnEarlierVersionStaysSeen) {
    Crash("Firmwalder_1.crash", 1000);
    const std::wstring folder = win::UsersAppSupportPath(L"Firmwalder").value();
    plat::fs::CreateFolders(plat::ReadableUtf8(folder));
    // A record in the old place has to be moved before the comparison, or a crash that was already
    // seen would be reported again.
    plat::fs::WriteFile(plat::ReadableUtf8(folder + L"/FirmwalderCrash.log"), "Firmwalder_1.crash");
    EXPECT_FALSE(DetectCrashLogAtStart());
    EXPECT_FALSE(plat::fs::Exists(plat::ReadableUtf8(folder + L"/FirmwalderCrash.log")));
}

TEST_F(CrashLog, MayHoldAnyBytes) {
    std::string text = "before ";
    // Bytes from 128 on become U+FFFD, while control characters pass AsciiText unchanged, so
    // writing the XML has to cope with them for the document to be readable.
    for (int byte = 0; byte < 256; ++byte) {
        text += static_cast<char>(byte);
    }
    Crash("Firmwalder_1.crash", 1000, text + " after");
    const std::wstring target = ErrorReportPath();
    ASSERT_TRUE(WriteCrashReport(NewestCrashLog(), {}, target));
    xml::IStringStream_t input(Report(), {});
    xml::Document_t document;
    EXPECT_NO_THROW(document.Read(input));
    EXPECT_THAT(Report(), testing::AllOf(HasSubstr("before "), HasSubstr(" after")));
}

TEST_F(CrashLog, DoesNotTellWhoseHomeTheProgramLiesIn) {
    // The path before the stack has to stay, and the space in a folder's name must not end the cut
    // too early.
    Crash("Firmwalder_1.crash", 1000,
          "Firmwalder 1.0.0\n\nJust before:\nFile: apps/main.cpp Line: 7\n\nStack:\n"
          "/home/anna/My programs/Firmwalder(main+0x1e5)[0x561c1ba123b5]\n"
          "/lib/libc.so.6(+0x2724a)[0x7f07b504524a]\n");
    ASSERT_TRUE(WriteCrashReport(NewestCrashLog(), {}, ErrorReportPath()));
    EXPECT_THAT(Report(), testing::AllOf(HasSubstr("File: apps/main.cpp Line: 7\n\nStack:\n"
                                                   "Firmwalder(main+0x1e5)[0x561c1ba123b5]\n"
                                                   "libc.so.6(+0x2724a)[0x7f07b504524a]\n"),
                                         Not(HasSubstr("anna"))));
}

TEST_F(CrashLog, GivesWayToAnotherError) {
    Crash("Firmwalder_1.crash", 1000, "the crash");
    EXPECT_TRUE(DetectCrashLogAtStart());
    // An empty file suffices to make the report one about another error, although a crash was
    // seen.
    plat::fs::WriteFile(plat::ReadableUtf8(ErrorReportPath()), "");
    EXPECT_TRUE(CrashLogToXmlConverter({L"a/Title.cpp", 7, {}, {}}));
    EXPECT_THAT(Report(), testing::AllOf(HasSubstr(">TITLE.CPP<"), Not(HasSubstr("the crash"))));
}

TEST(MapProducts, AreListedWithTheMakersCopyrights) {
    // SetMapProducts goes on using this very object, as the later changes show, so it is static
    // and outlives the test.
    static struct Products_t : MapProductsIntf_t {
        std::vector<MapProduct_t> InstalledProducts() override { return products; }
        std::vector<MapProduct_t> products;
    } installed;
    EXPECT_EQ(L"None", ProductsString());
    SetMapProducts(installed);
    EXPECT_EQ(L"None", ProductsString());
    installed.products.resize(2);
    installed.products[0].name = L"Alps";
    installed.products[0].copyrights = {{L"(c) BRELKO"}, {L"(c) Others"}, {L"(c) BRELKO"}};
    installed.products[1].name = L"Trails";
    EXPECT_EQ(L"Alps -- (c) BRELKO\n\rTrails", ProductsString());
    // The object stays registered, so it is emptied for whatever runs later in this process.
    installed.products.clear();
}

}  // namespace
