#include "ERR/analytics_reporter.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "ERR/machine_id.h"
#include "ERR/registered_products.h"
#include "USG/analytics_collector.h"
#include "USG/usage_database.h"
#include "WIN/files/folders.h"
#include "plat/fs.h"
#include "plat/network.h"
#include "plat/utf8.h"
#include "support/machine_settings.h"
#include "support/product_files.h"

namespace {

using testing::HasSubstr;

class AnalyticsReporter : public testing::Test {
protected:
    // The tests change `isAllowed` after the collector has been given this object.
    struct Permission_t : usg::AnalyticsPermissionIntf_t {
        bool AllowAppAnalytics() override { return isAllowed; }
        bool isAllowed = true;
    };
    AnalyticsReporter() {
        SetMachineSetting(L"ReportWebServer", std::wstring(L"reports.example"));
        SetMachineSetting(L"AnalyticsMailbox", std::wstring(L"a+b@example.com"));
        usg::AnalyticsCollector().SetPermission(mPermission);
    }
    // Sets how the server treats the next mails: `answer` is a JSON object with a status, a text,
    // a redirect or a delay, bound to the path to which reports are mailed.
    void Answer(const std::string& answer) const {
        mServer.Offer(R"({"trouble": {"/emailDispatch/servlet/EmailDispatch": )" + answer + "}}");
    }
    static bool HasDatabase() {
        return plat::fs::Exists(plat::ReadableUtf8(usg::DatabaseFilePath()));
    }

    Permission_t mPermission;
    UpdateServer_t mServer{"reports.example"};
    TSAnalyticsReporter& mReporter = TSAnalyticsReporter::sharedInstance();
};

TEST_F(AnalyticsReporter, SendsWhatEarlierRunsHaveLeft) {
    mReporter.setHasCrashed(true);
    mReporter.onAppStartup();
    // The startup sends before it writes, so the crash note and the system information of this run
    // are not mailed yet.
    EXPECT_TRUE(mServer.Requests().empty());  // nothing was left
    usg::AnalyticsCollector().RecordHeavyUsageData(L"often");
    // Termination is called after the usage database was shut down, and the test keeps that order.
    TSAppUsageDBManager::sharedInstance().shutDown();

    // An error status, an empty answer and a redirect each fail to confirm the mail, so the
    // database must outlive all three attempts.
    for (const char* failure : {R"({"status": 500, "answer": "no"})", R"({"answer": ""})",
                                R"({"redirect": "/elsewhere?answer=welcome"})"}) {
        Answer(failure);
        mReporter.onAppTerminate();
        EXPECT_TRUE(HasDatabase());
    }
    Answer(R"({"answer": "thanks"})");
    mReporter.onAppTerminate();
    EXPECT_FALSE(HasDatabase());
    // The '+' of the mailbox must arrive as it was set.
    EXPECT_THAT(mServer.Requests().back(),
                testing::AllOf(HasSubstr(R"("body": "begin-base64 644 data.xml.gz\nU1FMaXRl)"),
                               HasSubstr(R"("subject": "Firmwalder AppUsage Report")"),
                               HasSubstr(R"("toEmail": "a+b@example.com")")));
    TSAppUsageDBManager::sharedInstance().ensureStart();
    // The result 1 shows that a row can be written again after the file was deleted and the
    // database restarted.
    EXPECT_EQ(1, TSAppUsageDBManager::sharedInstance().createUsageHistory(L"new", L""));
    // The same name as before the deletion. Had the collector still remembered its old row, it
    // would have updated one that no longer exists; the count of 1 shows that it made a new one.
    usg::AnalyticsCollector().RecordHeavyUsageData(L"often");
    TSAppUsageDBManager::sharedInstance().shutDown();
    EXPECT_EQ(1, usg::GetHeavyUsageHistoryRowsCount());  // its old row has gone with the file
}

// A file that an older version left in the cache folder is removed at termination, and nothing of
// it reaches the server.
TEST_F(AnalyticsReporter, ForgetsWhatEarlierVersionsNoted) {
    const std::string path =
        plat::ReadableUtf8(win::ApplicationCachePath(L"Analytics")) + "AppUsage.db";
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    plat::fs::WriteFile(path, "the name of an owner");
    mReporter.onAppTerminate();
    EXPECT_TRUE(mServer.Requests().empty());
    EXPECT_FALSE(plat::fs::Exists(path));
}

TEST_F(AnalyticsReporter, DescribesTheComputer) {
    const usg::SystemInfoData_t info = mReporter.collectSystemInfo();
    // Set when the description was saved, so the returned structure also tells that the row was
    // written.
    EXPECT_EQ(1, info.mReturnValue);
    EXPECT_EQ(L"Linux", info.mMachinePlatform);
    EXPECT_EQ(L"en-US", info.mLocale.GetValue());
    EXPECT_EQ(L"UTC", info.mTimeZone.GetValue());
    EXPECT_THAT(info.mPhysicalMemory.GetValue(), testing::EndsWith(L" GB"));
    // A digest, or a number that is new each time.
    EXPECT_THAT(info.mMachineUid.size(), testing::AnyOf(32, 36));

    const std::wstring host = plat::ReadableWide(plat::HostName());
    // `substr(1)` would throw for an empty name. Otherwise the name without its first letter is a
    // suffix of the host name, and a host within the internal domain is identified by its own name
    // rather than by a digest.
    if (!host.empty()) {
        SetMachineSetting(L"InternalDomainSuffix", host.substr(1));
        EXPECT_EQ(host, err::MachineUid());
    }
}

TEST_F(AnalyticsReporter, NotesTheInstalledMapsWhenAskedTo) {
    product_files::Install("7", product_files::gcWholeFile);
    // The products must be registered before the startup, which lists the installed ones.
    err::ReportRegisteredProducts();
    mReporter.onAppStartup(true);
    const auto map = usg::LoadMapInfoData(0x70001);
    // Stops the test here if no row was saved, since the lines below dereference it.
    ASSERT_TRUE(map);
    EXPECT_EQ(7, map->mFamilyId);
    EXPECT_EQ(L"Köln v5", map->mMapName);
    // The product version and the format version, joined by two spaces.
    EXPECT_EQ(L"5.23  4.07", map->mMapVersion.GetValue());
    EXPECT_EQ(L"Bundle", map->mType.GetValue());
    EXPECT_EQ(L"Brelko", map->mOrigin.GetValue());
}

// A row that is added during the upload must not be deleted with the content that was sent.
TEST_F(AnalyticsReporter, KeepsWhatIsNotedMeanwhile) {
    mReporter.collectSystemInfo();
    Answer(R"({"answer": "thanks", "delay": 2})");
    std::thread sending([this] { mReporter.sendUsageReportIfExists(); });
    // Once the server has the request, the content has been read, so the row below is surely
    // missing from it. The delayed answer leaves time to write that row before the comparison that
    // precedes the deletion.
    while (mServer.Requests().empty()) {
        std::this_thread::yield();
    }
    TSAppUsageDBManager::sharedInstance().createUsageHistory(L"late", L"");
    sending.join();
    EXPECT_TRUE(HasDatabase());
}

// Without permission even the request to note maps creates no database.
TEST_F(AnalyticsReporter, DoesNothingWhenItMayNot) {
    mPermission.isAllowed = false;
    mReporter.onAppStartup(true);
    mReporter.onAppTerminate();
    EXPECT_FALSE(HasDatabase());
    EXPECT_TRUE(mServer.Requests().empty());
}

TEST(MachineDescription, IsShort) {
    EXPECT_EQ(L"Core 5", err::ShortProcessorType(L"Core   5  @ 3.00GHz"));
    EXPECT_EQ(L"Debian 12", err::ShortSystemName(L"Debian 12 kernel Linux 6.1"));
    // Without "kernel" nothing is cut or trimmed, so the last blank stays.
    EXPECT_EQ(L"System 9 ", err::ShortSystemName(L"System 9 "));
}

TEST(MapOrigin, IsToldByTheCopyrights) {
    err::MapProduct_t map;
    EXPECT_EQ(L"Unknown", err::MapOrigin(map));
    map.copyrights = {{L"© brelko", true}, {L"no sign"}, {L"© First"}, {L"© Second"}};
    EXPECT_EQ(L"© First", err::MapOrigin(map));
    // Added last and without a sign, it still wins over "First".
    map.copyrights.push_back({L"BRELKO"});
    EXPECT_EQ(L"Brelko", err::MapOrigin(map));
}

TEST(ValueForKey, SearchesListsButNoInnerDictionaries) {
    using Array = plat::Value::Array;
    using Dictionary = plat::Value::Dictionary;
    // A search for "model" skips the bare text, the dictionary directly within "a" and the empty
    // text in "b", then finds "X" in "c" before it reaches "later".
    const Array plist{"model",
                      Dictionary{{"a", Dictionary{{"model", "hidden"}}},
                                 {"b", Array{Dictionary{{"model", ""}}}},
                                 {"c", Array{Dictionary{{"cores", 4}, {"model", "X"}}}}},
                      Dictionary{{"model", "later"}}};
    ASSERT_NE(nullptr, err::valueForKey("model", plist));
    EXPECT_EQ("X", err::valueForKey("model", plist)->ToText());
    ASSERT_NE(nullptr, err::valueForKey("cores", plist));
    // The key exists, but its value is a dictionary, which is neither returned nor searched.
    EXPECT_EQ(nullptr, err::valueForKey("a", plist));
}

}  // namespace
