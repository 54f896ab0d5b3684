#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "GLO/optional.h"
#include "GLO/time.h"

// The rows of the usage database, one class for each table, one field for each column.
namespace usg {

enum class UsageTableType_t : int {
    SystemInfo = 0,
    MapsInfo = 1,
    DevicesInfo = 2,
    UsageCounters = 3,
    DeviceUsageCounters = 4,
    UsageHistory = 5,
    HeavyUsageHistory = 6,
    SystemSettings = 7,
};

using OptionalText_t = glo::Optional_t<std::wstring>;

struct TableData_t {
    explicit TableData_t(UsageTableType_t type) : mTableType(type) {}
    virtual ~TableData_t() = default;
    TableData_t(const TableData_t&) = default;
    TableData_t& operator=(const TableData_t&) = default;

    UsageTableType_t mTableType;
    int mQueryStatus = 0;   // 1 once an action on the record has finished
    int mReturnValue = -1;  // what it answered
};

struct SystemInfoData_t : TableData_t {
    SystemInfoData_t() : TableData_t(UsageTableType_t::SystemInfo) {}

    std::wstring mMachineUid;
    std::wstring mMachinePlatform;
    OptionalText_t mMachineModel;
    OptionalText_t mCpuType;
    OptionalText_t mProcessorSpeed;
    OptionalText_t mPhysicalMemory;
    OptionalText_t mNumberOfProcessors;
    glo::Optional_t<bool> mIs64bitKernel;
    OptionalText_t mOsVersion;
    OptionalText_t mOpenGlDriverVersion;
    OptionalText_t mFrameworkVersion;
    OptionalText_t mGfxCardModel;
    OptionalText_t mVideoRam;
    OptionalText_t mLocale;
    OptionalText_t mTimeZone;
    std::wstring mAppName;
    std::wstring mAppVersion;
};

struct MapsInfoData_t : TableData_t {
    MapsInfoData_t() : TableData_t(UsageTableType_t::MapsInfo) {}

    std::int64_t mMapProductId = 0;
    int mFamilyId = 0;
    std::wstring mMapName;
    OptionalText_t mMapVersion;
    OptionalText_t mMapMedia;
    glo::Optional_t<bool> mIsDem;
    OptionalText_t mOrigin;
    OptionalText_t mType;
    glo::Optional_t<bool> mIsCustomDrawnMap;
};

struct DevicesInfoData_t : TableData_t {
    DevicesInfoData_t() : TableData_t(UsageTableType_t::DevicesInfo) {}

    std::wstring mDeviceId;
    OptionalText_t mDeviceModel;
    OptionalText_t mSoftwareVersion;
    OptionalText_t mDeviceInfo;
};

struct UsageCountersData_t : TableData_t {
    UsageCountersData_t() : TableData_t(UsageTableType_t::UsageCounters) {}

    std::wstring mCounterName;
    std::int64_t mCounterValue = 0;
};

struct DeviceUsageCountersData_t : TableData_t {
    DeviceUsageCountersData_t() : TableData_t(UsageTableType_t::DeviceUsageCounters) {}
    DeviceUsageCountersData_t(const std::wstring& deviceId, const std::wstring& name,
                              std::int64_t value, const OptionalText_t& info)
        : DeviceUsageCountersData_t() {
        mDeviceId = deviceId;
        mCounterName = name;
        mCounterValue = value;
        mCounterInfo = info;
    }

    std::wstring mDeviceId;
    std::wstring mCounterName;
    std::int64_t mCounterValue = 0;
    OptionalText_t mCounterInfo;
};

struct UsageHistoryData_t : TableData_t {
    UsageHistoryData_t() : TableData_t(UsageTableType_t::UsageHistory) {}
    UsageHistoryData_t(const std::wstring& name, const glo::Time_t& time,
                       const OptionalText_t& info)
        : UsageHistoryData_t() {
        mEventName = name;
        mEventTime = time;
        mEventInfo = info;
    }

    std::int64_t mId = 0;  // set when the row is inserted
    std::wstring mEventName;
    glo::Time_t mEventTime;
    OptionalText_t mEventInfo;
};

struct HeavyUsageHistoryData_t : TableData_t {
    HeavyUsageHistoryData_t() : TableData_t(UsageTableType_t::HeavyUsageHistory) {}
    HeavyUsageHistoryData_t(const std::wstring& name, std::int64_t count, const glo::Time_t& start,
                            const glo::Time_t& end, const OptionalText_t& info)
        : HeavyUsageHistoryData_t() {
        mEventName = name;
        mEventCount = count;
        mStartTime = start;
        mEndTime = end;
        mEventInfo = info;
    }

    std::int64_t mId = 0;  // set when the row is inserted
    std::wstring mEventName;
    std::int64_t mEventCount = 0;
    glo::Time_t mStartTime;
    glo::Time_t mEndTime;
    OptionalText_t mEventInfo;

    // An update of a row whose insert may still be queued: the record that is (or was) inserted.
    // Only the queue's worker looks into it.
    std::shared_ptr<const HeavyUsageHistoryData_t> mInserted;
};

struct SystemSettingsData_t : TableData_t {
    SystemSettingsData_t() : TableData_t(UsageTableType_t::SystemSettings) {}
    SystemSettingsData_t(const std::wstring& name, const std::wstring& value,
                         const OptionalText_t& info)
        : SystemSettingsData_t() {
        mSettingName = name;
        mSettingValue = value;
        mSettingInfo = info;
    }

    std::wstring mSettingName;
    std::wstring mSettingValue;
    OptionalText_t mSettingInfo;
};

}  // namespace usg
