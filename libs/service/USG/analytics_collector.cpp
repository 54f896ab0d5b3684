/*
 * Turns calls from the program into rows for the usage database. The record methods first ask
 * ShouldCollectInfo, then hand a record to the query queue, whose worker does the writing later.
 * Settings and heavy events are also kept in two maps under mLock, so that a repeated call updates
 * its row instead of adding one. The functions at the end supply registry values and web
 * addresses; the shared objects are created on first use and never destroyed.
 */
#include "USG/analytics_collector.h"

#include <sstream>

#include "USG/query_queue.h"
#include "USG/report_controller.h"
#include "WIN/files/md5.h"
#include "WIN/language.h"

namespace usg {

namespace {

// Copies the record, so the caller may go on changing its own while the worker uses the copy. The
// copy has the static type of the argument: pass the concrete record type, not a base.
template <typename Record>
void Enqueue(TableAction_t action, const Record& record) {
    QueryQueueManager().EnqueueQuery(action, std::make_shared<Record>(record));
}

// Whatever an administrator writes but 0 is taken as a wish for privacy.
bool IsPreventedForEverybody() {
    return win::MachineSetting(L"PreventCollection", L"0") != L"0";
}

}  // namespace

bool AnalyticsCollector_t::ShouldCollectInfo() {
    // Comes first so that, under an administrator's ban, this method neither sends the server a
    // question nor waits for it.
    if (IsPreventedForEverybody()) {
        return false;
    }
    // Read once, so that the test for null and the call use the same pointer even if SetPermission
    // runs meanwhile.
    AnalyticsPermissionIntf_t* const permission = mPermission;
    const bool isAllowed = permission == nullptr ? AppUsageReportController().AllowAppAnalytics()
                                                 : permission->AllowAppAnalytics();
    if (!isAllowed) {
        return false;
    }
    const auto& prevented = PreventAnalyticsCollection();
    // A value that is not set is no refusal.
    return !prevented.HasValue() || !prevented.Get();
}

// Queues the caller's own object, not a copy, so the outcome can be read from it. If collection is
// not allowed, the record is dropped untouched.
void AnalyticsCollector_t::Collect(std::shared_ptr<TableData_t> record) {
    if (ShouldCollectInfo()) {
        QueryQueueManager().EnqueueQuery(TableAction_t::Insert, std::move(record));
    }
}

void AnalyticsCollector_t::RecordCounter(const std::wstring& name, std::int64_t value) {
    if (ShouldCollectInfo()) {
        UsageCountersData_t record;
        record.mCounterName = name;
        record.mCounterValue = value;
        Enqueue(TableAction_t::Insert, record);
    }
}

void AnalyticsCollector_t::RecordDeviceCounter(const std::wstring& deviceId,
                                               const std::wstring& name, std::int64_t value) {
    RecordDeviceCounter({deviceId, name, value, {}});
}

void AnalyticsCollector_t::RecordDeviceCounter(const std::wstring& deviceId,
                                               const std::wstring& name, std::int64_t value,
                                               const std::wstring& info) {
    RecordDeviceCounter({deviceId, name, value, info});
}

void AnalyticsCollector_t::RecordDeviceCounter(const DeviceUsageCountersData_t& record) {
    if (ShouldCollectInfo()) {
        Enqueue(TableAction_t::Insert, record);
    }
}

void AnalyticsCollector_t::RecordSettingsData(const std::wstring& name, const std::wstring& value,
                                              const OptionalText_t& info) {
    if (!ShouldCollectInfo()) {
        return;
    }
    // Held until the action is queued: otherwise an update from another thread could enter the
    // queue ahead of the insert.
    const win::SmartCriticalSection_t lock(mLock);
    const auto [setting, isNew] =
        mSettings.insert_or_assign(name, SystemSettingsData_t(name, value, info));
    Enqueue(isNew ? TableAction_t::Insert : TableAction_t::Update, setting->second);
}

void AnalyticsCollector_t::RecordUsageData(const std::wstring& event) {
    RecordUsageData(event, OptionalText_t());
}

void AnalyticsCollector_t::RecordUsageData(const std::wstring& event, const std::wstring& info) {
    // The conversion picks the private overload; passing info as it is would call this method
    // again without end.
    RecordUsageData(event, OptionalText_t(info));
}

void AnalyticsCollector_t::RecordUsageData(const std::wstring& event, const OptionalText_t& info) {
    if (ShouldCollectInfo()) {
        Enqueue(TableAction_t::Insert, UsageHistoryData_t(event, glo::Time_t(), info));
    }
}

void AnalyticsCollector_t::RecordHeavyUsageData(const std::wstring& event) {
    RecordHeavyUsageData(event, OptionalText_t());
}

void AnalyticsCollector_t::RecordHeavyUsageData(const std::wstring& event,
                                                const std::wstring& info) {
    RecordHeavyUsageData(event, OptionalText_t(info));
}

void AnalyticsCollector_t::RecordHeavyUsageData(const std::wstring& event,
                                                const OptionalText_t& info) {
    // Asked before the lock is taken, since the answer may take seconds and other threads would
    // wait for mLock meanwhile.
    if (!ShouldCollectInfo()) {
        return;
    }
    const win::SmartCriticalSection_t lock(mLock);
    const glo::Time_t now;
    const auto known = mEvents.find(event);
    if (known == mEvents.end()) {
        const HeavyUsageHistoryData_t first(event, 1, now, now, info);
        const auto inserted = std::make_shared<HeavyUsageHistoryData_t>(first);
        mEvents[event] = {inserted, first};
        QueryQueueManager().EnqueueQuery(TableAction_t::Insert, inserted);
        return;
    }
    HeavyUsageHistoryData_t& latest = known->second.latest;
    ++latest.mEventCount;
    latest.mEndTime = now;
    if (info.IsKnown()) {
        latest.mEventInfo = info;
    }
    // Lets the worker find the row through the inserted record. The queue keeps its order, so the
    // insert has been tried by then. Three calls queue an insert with count 1, then updates with
    // counts 2 and 3.
    latest.mInserted = known->second.inserted;
    Enqueue(TableAction_t::Update, latest);
}

void AnalyticsCollector_t::Shutdown() {
    const win::SmartCriticalSection_t lock(mLock);
    mEvents.clear();
    mSettings.clear();
}

// Hashes the decimal digits as text: 42 goes in as the two characters 4 and 2.
std::wstring AnalyticsCollector_t::HashDeviceId(unsigned int deviceId) {
    std::istringstream digits(std::to_string(deviceId));
    return win::CreateMD5Sum(digits);
}

AnalyticsCollector_t& AnalyticsCollector() {
    static auto& collector = *new AnalyticsCollector_t;
    return collector;
}

const win::RegKey_t& AnalyticsKey() {
    static const auto& key = *new win::RegKey_t(win::SettingsKey(), L"Analytics");
    return key;
}

const win::ConstRegValue_t<bool>& PreventAnalyticsCollection() {
    static const auto& value =
        *new win::ConstRegValue_t<bool>(AnalyticsKey(), L"PreventCollection");
    return value;
}

win::RegValue_t<std::wstring>& AppAnalyticsMuidReg() {
    static auto& value = *new win::RegValue_t<std::wstring>(win::SharedSettingsKey(),
                                                            L"AppAnalyticsMuid", std::wstring());
    return value;
}

void DeleteAnalyticsKey() {
    win::RegKey_t(win::SettingsKey()).DeleteSubKey(L"AllowAppAnalytics");
}

std::wstring WebSiteRoot() {
    return win::MachineSetting(L"WebSiteRoot", L"https://www.brelko.example/");
}

// The root must end with a slash, as nothing is put between it and the language code.
std::wstring LocalizedPrivacyPolicyUrl() {
    return WebSiteRoot() + win::BrelkoSupportLanguageCode() + L"/legal/privacy-statement";
}

}  // namespace usg
