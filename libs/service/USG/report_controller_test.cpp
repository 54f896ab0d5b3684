#include "USG/report_controller.h"

#include <gmock/gmock.h>

#include "support/machine_settings.h"

namespace {

using testing::HasSubstr;

// The server's word holds for a whole run, and each test is one.
class UsagePermission : public testing::Test {
protected:
    UsagePermission() { UseAsUpdateServer(mServer); }
    UpdateServer_t mServer;
};

TEST_F(UsagePermission, IsGivenWhenNothingIsNewer) {
    EXPECT_TRUE(usg::AnalyticsCollector().ShouldCollectInfo());
    EXPECT_THAT(mServer.Requests().at(0), HasSubstr("<PartNumber>A06-A0123-00<"));
    mServer.Offer(R"({"programs": {"A06-A0123-00": [{"version": "99.0.0.0", "file": "a"}]}})");
    EXPECT_EQ(1, usg::AppUsageReportController_t(L"A06-A0123-00").GetUpdateListSize());
    EXPECT_TRUE(usg::AnalyticsCollector().ShouldCollectInfo());
    EXPECT_EQ(2u, mServer.Requests().size());
}

TEST_F(UsagePermission, IsRefusedByANewerReporter) {
    mServer.Offer(R"({"programs": {"A06-A0123-00": [{"version": "99.0.0.0", "file": "a"}]}})");
    EXPECT_FALSE(usg::AnalyticsCollector().ShouldCollectInfo());
}

TEST_F(UsagePermission, IsRefusedWithoutOneClearAnswer) {
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": "<Responses/>"}}})");
    EXPECT_EQ(1, usg::AppUsageReportController_t(L"A06-A0123-00").GetUpdateListSize());
    EXPECT_EQ(1, usg::AppUsageReportController_t(L"no part number").GetUpdateListSize());
    EXPECT_FALSE(usg::AnalyticsCollector().ShouldCollectInfo());
}

}  // namespace
