#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "USG/usage_records.h"
#include "WIN/lock.h"
#include "WIN/registry.h"

namespace usg {

// Notes how the program is used. Nothing waits for the database, and nothing is noted unless the
// user, the administrator and the maker's server allow it.
class AnalyticsCollectorIntf_t {
public:
    virtual ~AnalyticsCollectorIntf_t() = default;

    // Of several values under one name the last one stays.
    virtual void RecordCounter(const std::wstring& name, std::int64_t value) = 0;
    virtual void RecordDeviceCounter(const std::wstring& deviceId, const std::wstring& name,
                                     std::int64_t value) = 0;
    virtual void RecordDeviceCounter(const std::wstring& deviceId, const std::wstring& name,
                                     std::int64_t value, const std::wstring& info) = 0;
    virtual void RecordSettingsData(const std::wstring& name, const std::wstring& value,
                                    const OptionalText_t& info) = 0;
    virtual void RecordUsageData(const std::wstring& event) = 0;  // a row each time
    virtual void RecordUsageData(const std::wstring& event, const std::wstring& info) = 0;
    // For what happens often: one row a run, with the number of times and the first and last time.
    virtual void RecordHeavyUsageData(const std::wstring& event) = 0;
    virtual void RecordHeavyUsageData(const std::wstring& event, const std::wstring& info) = 0;
};

// Knows whether the maker's server wants usage statistics of this version.
class AnalyticsPermissionIntf_t {
public:
    virtual ~AnalyticsPermissionIntf_t() = default;
    virtual bool AllowAppAnalytics() = 0;  // may wait for the server the first time
};

class AnalyticsCollector_t : public AnalyticsCollectorIntf_t {
public:
    void RecordCounter(const std::wstring& name, std::int64_t value) override;
    void RecordDeviceCounter(const std::wstring& deviceId, const std::wstring& name,
                             std::int64_t value) override;
    void RecordDeviceCounter(const std::wstring& deviceId, const std::wstring& name,
                             std::int64_t value, const std::wstring& info) override;
    void RecordSettingsData(const std::wstring& name, const std::wstring& value,
                            const OptionalText_t& info) override;
    void RecordUsageData(const std::wstring& event) override;
    void RecordUsageData(const std::wstring& event, const std::wstring& info) override;
    void RecordHeavyUsageData(const std::wstring& event) override;
    void RecordHeavyUsageData(const std::wstring& event, const std::wstring& info) override;

    void CollectSystemInfo(std::shared_ptr<SystemInfoData_t> record) { Collect(std::move(record)); }
    void CollectMapInfo(std::shared_ptr<MapsInfoData_t> record) { Collect(std::move(record)); }
    void CollectDeviceInfo(std::shared_ptr<DevicesInfoData_t> record) {
        Collect(std::move(record));
    }

    bool ShouldCollectInfo();
    // Replaces the maker's server as the source of permission. It must outlive the collector.
    void SetPermission(AnalyticsPermissionIntf_t& permission) { mPermission = &permission; }

    // Forgets the events and settings of this run, whose rows it would update.
    void Shutdown();
    void SendAnalyticsAndRestart() {}

    // The hash under which a device's unit id is stored: 32 hexadecimal digits.
    static std::wstring HashDeviceId(unsigned int deviceId);

private:
    // The row that this run keeps for a repeated event.
    struct RepeatedEvent_t {
        // Only the worker uses it, to get the row id.
        std::shared_ptr<const HeavyUsageHistoryData_t> inserted;
        HeavyUsageHistoryData_t latest;
    };

    void Collect(std::shared_ptr<TableData_t> record);
    void RecordDeviceCounter(const DeviceUsageCountersData_t& record);
    void RecordUsageData(const std::wstring& event, const OptionalText_t& info);
    void RecordHeavyUsageData(const std::wstring& event, const OptionalText_t& info);

    std::atomic<AnalyticsPermissionIntf_t*> mPermission = nullptr;
    std::map<std::wstring, RepeatedEvent_t> mEvents;
    std::map<std::wstring, SystemSettingsData_t> mSettings;
    win::CriticalSection_t mLock;  // of both maps
};

AnalyticsCollector_t& AnalyticsCollector();

// Settings. The user's refusal is read once a run.
const win::RegKey_t& AnalyticsKey();
const win::ConstRegValue_t<bool>& PreventAnalyticsCollection();
win::RegValue_t<std::wstring>& AppAnalyticsMuidReg();
void DeleteAnalyticsKey();

// The maker's web site, "https://www.brelko.example/": a setting.
std::wstring WebSiteRoot();
// Address of the maker's privacy statement in the user's language.
std::wstring LocalizedPrivacyPolicyUrl();

}  // namespace usg
