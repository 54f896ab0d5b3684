/*
 * Checks how version numbers are read from text, shown and compared, and how a build's type
 * changes the version that is shown.
 */
#include "base/metadata.h"

#include <gtest/gtest.h>

namespace {

using namespace base::system;

TEST(Version, DropsUnreadableParts) {
    const struct {
        const char* text;
        Version_t expected;
    } cases[] = {
        {"2.60", {2, 60, 0, 0}},          {"1..2", {1, 2, 0, 0}},    {"1.x.3", {1, 3, 0, 0}},
        {"1.2.3.4.5", {1, 2, 3, 4}},      {"70000.1", {1, 0, 0, 0}}, {"", {0, 0, 0, 0}},
        {" 3 Beta.-1", {3, 65535, 0, 0}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.expected, VersionFromString(std::string(c.text))) << c.text;
    }
}

TEST(Version, IsShownAsDevicesDo) {
    EXPECT_EQ(L"3.05", DeviceStringFromVersion({3, 5, 0, 0}));
    EXPECT_EQ(L"3.50", DeviceStringFromVersion({3, 50, 0, 0}));
    EXPECT_EQ(L"3.123", DeviceStringFromVersion({3, 123, 0, 0}));
    EXPECT_EQ(L"3.5.0.7", StringFromVersion({3, 5, 0, 7}));
    // Parts compare as numbers, so 1.2 comes before 1.10, though as texts it would not.
    EXPECT_TRUE((Version_t{1, 2, 0, 0}.LessThan({1, 10, 0, 0})));
    EXPECT_FALSE((Version_t{2, 0, 0, 0}.LessThan({1, 65535, 0, 0})));
}

TEST(AppMetaData, ShowsTheTypeOfABuildBeforeItsRelease) {
    AppMetaData_t data;
    data.version = {2, 3, 1, 0};
    data.buildType = L"Release";
    EXPECT_EQ(L"2.3.1", data.FormattedVersion());
    data.buildType = L"Beta";
    EXPECT_EQ(L"2.3.1.0 Beta", data.FormattedVersion());
    EXPECT_TRUE(data.IsBeta());
    EXPECT_EQ(L"Firmwalder", AppMetaData().productName);
}

}  // namespace
