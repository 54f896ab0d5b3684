#include "USG/usage_facade.h"

#include <chrono>
#include <thread>

#include "USG/analytics_collector.h"
#include "USG/query_queue.h"

using usg::TableAction_t;

namespace {

bool WaitForEmptyQueue(std::chrono::milliseconds pause) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(4);
    while (usg::QueryQueueManager().QueueSize() != 0) {
        if (std::chrono::steady_clock::now() >= end) {
            return false;
        }
        std::this_thread::sleep_for(pause);
    }
    return true;
}

}  // namespace

TSAppUsageDBManager& TSAppUsageDBManager::sharedInstance() {
    static auto& instance = *new TSAppUsageDBManager;
    return instance;
}

TSAppUsageDBManager::TSAppUsageDBManager() {
    ensureStart();
}

void TSAppUsageDBManager::ensureStart() {
    usg::QueryQueueManager().Start();
}

void TSAppUsageDBManager::shutDown() {
    WaitForEmptyQueue(std::chrono::milliseconds(50));
    usg::QueryQueueManager().Stop();
    usg::QueryQueueManager().Join();
}

// True when the action was carried out. Otherwise the record may still be the worker's: hands off.
bool TSAppUsageDBManager::doTableQuery(TableAction_t action,
                                       std::shared_ptr<usg::TableData_t> table) {
    if (!usg::AnalyticsCollector().ShouldCollectInfo()) {
        return false;
    }
    usg::QueryQueueManager().EnqueueQuery(action, table);
    return WaitForEmptyQueue(std::chrono::milliseconds(10)) && table->mQueryStatus == 1;
}

template <typename Record>
int TSAppUsageDBManager::save(TableAction_t action, Record& record) {
    const auto shared = std::make_shared<Record>(record);
    if (doTableQuery(action, shared)) {
        record = *shared;
    }
    return record.mReturnValue;
}

int TSAppUsageDBManager::saveMapInfoData(usg::MapsInfoData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::saveDeviceInfoData(usg::DevicesInfoData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::saveSystemSettingData(usg::SystemSettingsData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::saveSystemInfoData(usg::SystemInfoData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::updateSystemInfoData(usg::SystemInfoData_t& record) {
    return save(TableAction_t::Update, record);
}

int TSAppUsageDBManager::saveUsageCounterData(usg::UsageCountersData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::saveUsageCounter(const std::wstring& name, int value) {
    usg::UsageCountersData_t record;
    record.mCounterName = name;
    record.mCounterValue = value;
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::saveDeviceUsageCounterData(usg::DeviceUsageCountersData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::saveDeviceUsageCounter(const std::wstring& name, int value,
                                                const std::wstring& deviceId,
                                                const std::wstring& counterInfo) {
    usg::DeviceUsageCountersData_t record(deviceId, name, value, counterInfo);
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::createUsageHistoryData(usg::UsageHistoryData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::createUsageHistory(const std::wstring& event,
                                            const std::wstring& eventinfo) {
    usg::UsageHistoryData_t record(event, glo::Time_t(), eventinfo);
    save(TableAction_t::Insert, record);
    return static_cast<int>(record.mId);
}

int TSAppUsageDBManager::createHeavyUsageHistoryData(usg::HeavyUsageHistoryData_t& record) {
    return save(TableAction_t::Insert, record);
}

int TSAppUsageDBManager::updateHeavyUsageHistoryData(usg::HeavyUsageHistoryData_t& record) {
    return save(TableAction_t::Update, record);
}

int TSAppUsageDBManager::createAndIncrementHeavyUsageHistoryData(
    glo::AutoPtr<usg::HeavyUsageHistoryData_t>& holder, const std::wstring& eventName) {
    const glo::Time_t now;
    if (holder) {
        holder->mEndTime = now;
        ++holder->mEventCount;
        updateHeavyUsageHistoryData(*holder);
    } else {
        holder.Reset(new usg::HeavyUsageHistoryData_t(eventName, 1, now, now, {}));
        createHeavyUsageHistoryData(*holder);
    }
    return static_cast<int>(holder->mEventCount);
}
