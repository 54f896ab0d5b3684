/*
 * Checks through the settings when a look for updates is due, that devices are told apart by their
 * ids, and that the defaults get stored. The first two tests begin by expecting a check to be due,
 * so no recent one may be stored when they start.
 */
#include "UPD/registry.h"

#include <gtest/gtest.h>

namespace {

using namespace upd;

constexpr std::int64_t cDay = 24 * 60 * 60;

void SetLastCheck(std::int64_t secondsAgo) {
    Registry().mLastCheckForUpdate.Set(glo::Time_t(glo::Time_t().Seconds() - secondsAgo));
}

TEST(UpdateRegistry, TellsWhenToLookForUpdates) {
    EXPECT_TRUE(IsTimeForSoftwareUpdate());
    // The missing minute leaves room for the time the test itself takes. A full day, below, is
    // already due.
    SetLastCheck(cDay - 60);
    EXPECT_FALSE(IsTimeForSoftwareUpdate());
    SetLastCheck(cDay);
    EXPECT_TRUE(IsTimeForSoftwareUpdate());
    // A check one day old is no longer enough once two days must pass.
    Registry().mDaysBetweenUpdateChecks.Set(2);
    EXPECT_FALSE(IsTimeForSoftwareUpdate());
}

TEST(UpdateRegistry, KnowsEachDevice) {
    // This id is beyond the signed 32-bit range, so a key named through a signed number would not
    // be found below.
    EXPECT_TRUE(IsTimeForDeviceSoftwareUpdate(3900000001));
    Registry().SetLastCheckForDeviceUpdate(3900000001);
    EXPECT_FALSE(IsTimeForDeviceSoftwareUpdate(3900000001));
    EXPECT_TRUE(IsTimeForDeviceSoftwareUpdate(1));
    EXPECT_TRUE(win::RegKey_t(win::SettingsKey(), L"Devices").SubKeyExists(L"3900000001"));
}

TEST(UpdateRegistry, StoresItsDefaults) {
    Registry();
    for (const wchar_t* name :
         {L"DaysBetweenUpdateChecks", L"DaysBetweenDeviceUpdateChecks", L"HavePromptedForUpdate"}) {
        EXPECT_TRUE(win::SettingsKey().ValueExists(name));
    }
    EXPECT_EQ(L"support/FWSoftwareUpdate.jsp", FilePath() + FirmwalderServletName());
}

}  // namespace
