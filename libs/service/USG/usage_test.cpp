#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "USG/analytics_collector.h"
#include "USG/query_queue.h"
#include "USG/usage_database.h"
#include "USG/usage_facade.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

struct Permission_t : usg::AnalyticsPermissionIntf_t {
    bool AllowAppAnalytics() override { return isAllowed; }
    bool isAllowed = true;
};

class Usage : public testing::Test {
protected:
    Usage() : mFacade(TSAppUsageDBManager::sharedInstance()) {
        usg::AnalyticsCollector().SetPermission(mPermission);
    }
    ~Usage() override { mFacade.shutDown(); }
    // All rows of a query, with the columns of a row joined by "|".
    std::string Rows(const std::string& columns, const std::string& table) {
        while (usg::QueryQueueManager().QueueSize() != 0) {  // a slow disk may take its time
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        mFacade.shutDown();
        const auto query = usg::AppUsageDatabase().Connection()->MakeQuery("select " + columns +
                                                                           " as r from " + table);
        std::string rows;
        while (query->GotoNextRow()) {
            rows += query->GetNarrowString("r") + "\n";
        }
        mFacade.ensureStart();
        return rows;
    }
    Permission_t mPermission;
    TSAppUsageDBManager& mFacade;
};

TEST_F(Usage, KeepsRecordsWhole) {
    usg::MapsInfoData_t map;
    map.mMapProductId = 5'000'000'000;
    map.mMapName = L"\U0001F5FA";
    map.mMapVersion = std::wstring(L"3.1");
    map.mIsDem = false;
    EXPECT_EQ(1, mFacade.saveMapInfoData(map));
    EXPECT_EQ(1, mFacade.saveMapInfoData(map));  // replaces the row
    mFacade.shutDown();
    EXPECT_EQ(1, usg::GetMapInfoRowsCount());
    const auto loaded = usg::LoadMapInfoData(5'000'000'000);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(map.mMapName, loaded->mMapName);
    EXPECT_EQ(map.mMapVersion, loaded->mMapVersion);
    EXPECT_EQ(map.mIsDem, loaded->mIsDem);
    EXPECT_FALSE(loaded->mIsCustomDrawnMap.IsKnown());
    EXPECT_FALSE(usg::LoadMapInfoData(1));
    EXPECT_TRUE(usg::DeleteMapsInfoData(5'000'000'000));
    EXPECT_FALSE(usg::DeleteMapsInfoData(5'000'000'000));
    EXPECT_EQ(0, usg::UpdateMapInfoData(map));
}

TEST_F(Usage, CountsRepeatedEventsInOneRow) {
    auto& collector = usg::AnalyticsCollector();
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int n = 0; n < 25; ++n) {
                collector.RecordHeavyUsageData(L"often", L"info");
            }
        });
    }
    for (auto& thread : threads) {
        thread.join();
    }
    EXPECT_EQ("often|100|info\n",
              Rows("event_name || '|' || event_count || '|' || event_info", "heavy_usage_history"));
    collector.RecordCounter(L"c", 5);
    collector.RecordCounter(L"c", 7);
    EXPECT_EQ("7\n", Rows("counter_value", "usage_counters"));
    collector.RecordSettingsData(L"s", L"1", {});
    collector.RecordSettingsData(L"s", L"2", {});
    EXPECT_EQ("2\n", Rows("setting_value", "system_settings"));
}

TEST_F(Usage, NumbersItsHistory) {
    EXPECT_EQ(1, mFacade.createUsageHistory(L"a", L"x"));
    EXPECT_EQ(2, mFacade.createUsageHistory(L"a", L"y"));
    glo::AutoPtr<usg::HeavyUsageHistoryData_t> holder;
    for (int i = 1; i <= 3; ++i) {
        EXPECT_EQ(i, mFacade.createAndIncrementHeavyUsageHistoryData(holder, L"b"));
    }
    EXPECT_EQ("3\n", Rows("event_count", "heavy_usage_history"));
}

TEST_F(Usage, WritesNothingWhenItMayNot) {
    mPermission.isAllowed = false;
    usg::SystemInfoData_t record;
    EXPECT_EQ(-1, mFacade.saveSystemInfoData(record));
    EXPECT_EQ(0, mFacade.createUsageHistory(L"a", L"x"));
    usg::AnalyticsCollector().RecordUsageData(L"a");
    mFacade.shutDown();
    EXPECT_FALSE(plat::fs::Exists(base::string::WStrToStr(usg::DatabaseFilePath())));
}

TEST_F(Usage, GoesOnAfterAnActionThatFails) {
    const auto unknown = std::make_shared<usg::TableData_t>(static_cast<usg::UsageTableType_t>(9));
    usg::QueryQueueManager().EnqueueQuery(usg::TableAction_t::Insert, unknown);
    EXPECT_EQ(1, mFacade.createUsageHistory(L"a", L"x"));
    EXPECT_EQ(0, unknown->mQueryStatus);
}

TEST_F(Usage, ADatabaseWithAnImpossibleVersionIsAnErrorLikeAnyOther) {
    auto& database = usg::AppUsageDatabase();
    database.Connection()->ExecuteBatch("update AppUsageDatabaseVersion set VersionNumber = -1");
    database.Close();
    EXPECT_THROW(database.Connection(), base::except::Exception_t);
}

TEST(UsageSettings, ComeFromTheAdministratorsFileInEveryRun) {
    const std::string folder = plat::fs::Folder(plat::fs::Place::Home);
    setenv("XDG_CONFIG_DIRS", folder.c_str(), true);
    plat::fs::WriteFile(folder + "/brelko.conf", "PreventCollection = 1\n");
    Permission_t server;
    usg::AnalyticsCollector().SetPermission(server);
    EXPECT_FALSE(usg::AnalyticsCollector().ShouldCollectInfo());

    EXPECT_EQ(L"https://www.brelko.example/", usg::WebSiteRoot());
    // A stored default would hide what is written into the file later.
    EXPECT_FALSE(win::BrelkoLocalMachineKey().ValueExists(L"WebSiteRoot"));
}

TEST(UsageQueue, IsEmptyAfterAStop) {
    usg::QueryQueueManager_t queue;
    for (int i = 0; i < 100; ++i) {  // the worker may not even have begun
        queue.Start();
        queue.Stop();
        queue.Join();
        ASSERT_EQ(0, queue.QueueSize()) << "after " << i << " times";
    }
}

TEST(UsageHash, HidesTheUnitId) {
    EXPECT_EQ(L"cfcd208495d565ef66e7dff9f98764da", usg::AnalyticsCollector_t::HashDeviceId(0));
    EXPECT_EQ(L"749f639fd868420b8d0ef089cd35ee06",
              usg::AnalyticsCollector_t::HashDeviceId(3900000001));
}

}  // namespace
