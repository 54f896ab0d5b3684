#pragma once

#include <memory>
#include <string>

#include "GLO/auto_ptr.h"
#include "USG/usage_tables.h"

// How the program's own parts write the usage database: they hand over a record, wait four seconds
// at most until everything queued is done, and get the outcome (the number of rows changed, -1 when
// it is not known). When usage may not be collected, nothing happens and the record stays as it
// was.
class TSAppUsageDBManager {
public:
    static TSAppUsageDBManager& sharedInstance();

    void ensureStart();
    void shutDown();  // after what is queued, if that takes no longer than four seconds

    int saveMapInfoData(usg::MapsInfoData_t& record);
    int saveDeviceInfoData(usg::DevicesInfoData_t& record);
    int saveSystemSettingData(usg::SystemSettingsData_t& record);
    int saveSystemInfoData(usg::SystemInfoData_t& record);
    int updateSystemInfoData(usg::SystemInfoData_t& record);
    int saveUsageCounterData(usg::UsageCountersData_t& record);
    int saveUsageCounter(const std::wstring& name, int value);
    int saveDeviceUsageCounterData(usg::DeviceUsageCountersData_t& record);
    int saveDeviceUsageCounter(const std::wstring& name, int value, const std::wstring& deviceId,
                               const std::wstring& counterInfo);
    int createUsageHistoryData(usg::UsageHistoryData_t& record);
    // Gives the id of the new row, 0 when nothing was written.
    int createUsageHistory(const std::wstring& event, const std::wstring& eventinfo);
    int createHeavyUsageHistoryData(usg::HeavyUsageHistoryData_t& record);
    int updateHeavyUsageHistoryData(usg::HeavyUsageHistoryData_t& record);
    // Counts one more: in the row of the record that the holder has, or in a new one that it gets.
    int createAndIncrementHeavyUsageHistoryData(glo::AutoPtr<usg::HeavyUsageHistoryData_t>& holder,
                                                const std::wstring& eventName);

private:
    TSAppUsageDBManager();
    template <typename Record>
    int save(usg::TableAction_t action, Record& record);
    bool doTableQuery(usg::TableAction_t action, std::shared_ptr<usg::TableData_t> table);
};
