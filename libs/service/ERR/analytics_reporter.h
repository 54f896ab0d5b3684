#pragma once

#include <atomic>
#include <mutex>

#include "ERR/map_products.h"
#include "USG/usage_facade.h"
#include "plat/value.h"

// Sends what the usage database holds to the maker, and begins a new one for each run with a
// description of the computer. Does nothing unless usage may be collected.
class TSAnalyticsReporter {
public:
    static TSAnalyticsReporter& sharedInstance();

    // May wait for servers, so it runs on a worker. When it is done, the main thread posts the
    // notification "UsageAnalyticsReady".
    void onAppStartup(bool recordsMaps = false);
    // Called after the usage facade was shut down.
    void onAppTerminate();

    bool willSendAppAnalytics();
    // The database is deleted once it has been sent, unless it has changed meanwhile.
    void sendUsageReportIfExists();

    usg::SystemInfoData_t collectSystemInfo();
    void saveMapInfo(const err::MapProduct_t& product);
    void logMapsInfo();

    // Whether the previous run crashed; set before `onAppStartup`.
    void setHasCrashed(bool hasCrashed) { mHasCrashed = hasCrashed; }
    bool HasCrashed() const { return mHasCrashed; }
    bool isReady() const { return mIsReady; }

private:
    TSAnalyticsReporter() = default;
    void recordCrash();

    TSAppUsageDBManager& mAppUsageDBMgr = TSAppUsageDBManager::sharedInstance();
    std::mutex mSending;
    std::atomic<bool> mHasCrashed = false;
    std::atomic<bool> mIsReady = false;
};

namespace err {

// Who made a map, as far as its copyrights tell: "Brelko", another's text, or "Unknown".
std::wstring MapOrigin(const MapProduct_t& product);

// The parts of a computer's description that usage statistics keep: "Model 5" of "Model  5 @ 3GHz",
// and "Debian 12" of "Debian 12 kernel Linux 6.1".
std::wstring ShortProcessorType(std::wstring type);
std::wstring ShortSystemName(const std::wstring& system);

// The first text or number of that name in a list of dictionaries, or in the lists that they hold;
// dictionaries within dictionaries are not searched. Null without one.
const plat::Value* valueForKey(const std::string& key, const plat::Value::Array& plist);

}  // namespace err
