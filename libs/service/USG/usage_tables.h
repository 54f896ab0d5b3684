#pragma once

#include "GLO/auto_ptr.h"
#include "SQL/database.h"
#include "SQL/query.h"
#include "USG/usage_records.h"

// What can be done with the rows of the usage database. Each table is described once, by its
// columns (usage_tables.cpp); these functions serve all of them, and the functions after them are
// their aliases for each table.
//
// They use the database's shared connection and take no lock: the query queue (query_queue.h) is
// their only caller, one action after the other.
namespace usg {

// Adds the row or, in a table with a key, replaces the one with the same key. Gives the number of
// rows changed; the record of a history table receives its row id.
template <typename Record>
int InsertRow(Record& record);
// Does what InsertRow does, as a part of the caller's transaction.
template <typename Record>
int InsertRowInto(sql::DatabaseIntf_t& database, Record& record);

// Changes the row with the record's key; 0 when there is none.
template <typename Record>
int UpdateRow(Record& record);

// False when there is no such row, or the database refuses.
template <typename Record, typename... Keys>
bool DeleteRow(const Keys&... keys);

// Empty when there is no such row.
template <typename Record, typename... Keys>
glo::AutoPtr<Record> LoadRow(const Keys&... keys);

// A record made from the query's current row.
template <typename Record>
glo::AutoPtr<Record> MakeRow(const sql::Query_t& query);

template <typename Record>
int CountRows();

inline constexpr auto& InsertOrReplaceSystemInfoData = InsertRow<SystemInfoData_t>;
inline constexpr auto& UpdateSystemInfoData = UpdateRow<SystemInfoData_t>;
inline constexpr auto& DeleteSystemInfoData = DeleteRow<SystemInfoData_t, std::wstring>;
inline constexpr auto& LoadSystemInfoData = LoadRow<SystemInfoData_t, std::wstring>;
inline constexpr auto& MakeSystemInfoData = MakeRow<SystemInfoData_t>;
inline constexpr auto& GetSystemInfoRowsCount = CountRows<SystemInfoData_t>;

inline constexpr auto& InsertOrReplaceMapsInfoData = InsertRow<MapsInfoData_t>;
inline constexpr auto& UpdateMapInfoData = UpdateRow<MapsInfoData_t>;
inline constexpr auto& DeleteMapsInfoData = DeleteRow<MapsInfoData_t, std::int64_t>;
inline constexpr auto& LoadMapInfoData = LoadRow<MapsInfoData_t, std::int64_t>;
inline constexpr auto& MakeMapInfoData = MakeRow<MapsInfoData_t>;
inline constexpr auto& GetMapInfoRowsCount = CountRows<MapsInfoData_t>;

inline constexpr auto& InsertOrReplaceDevicesInfoData = InsertRow<DevicesInfoData_t>;
inline constexpr auto& UpdateDeviceInfoData = UpdateRow<DevicesInfoData_t>;
inline constexpr auto& DeleteDevicesInfoData = DeleteRow<DevicesInfoData_t, std::wstring>;
inline constexpr auto& LoadDeviceInfoData = LoadRow<DevicesInfoData_t, std::wstring>;
inline constexpr auto& MakeDeviceInfoData = MakeRow<DevicesInfoData_t>;
inline constexpr auto& GetDeviceInfoRowsCount = CountRows<DevicesInfoData_t>;

inline constexpr auto& InsertOrReplaceUsageCountersData = InsertRow<UsageCountersData_t>;
inline constexpr auto& UpdateUsageCounterData = UpdateRow<UsageCountersData_t>;
inline constexpr auto& DeleteUsageCountersData = DeleteRow<UsageCountersData_t, std::wstring>;
inline constexpr auto& LoadUsageCounterData = LoadRow<UsageCountersData_t, std::wstring>;
inline constexpr auto& MakeUsageCounterData = MakeRow<UsageCountersData_t>;
inline constexpr auto& GetUsageCounterRowsCount = CountRows<UsageCountersData_t>;

inline constexpr auto& InsertOrReplaceDeviceUsageCountersData =
    InsertRow<DeviceUsageCountersData_t>;
inline constexpr auto& UpdateDeviceUsageCounterData = UpdateRow<DeviceUsageCountersData_t>;
inline constexpr auto& DeleteDeviceUsageCountersData =
    DeleteRow<DeviceUsageCountersData_t, std::wstring, std::wstring>;
inline constexpr auto& LoadDeviceUsageCounterData =
    LoadRow<DeviceUsageCountersData_t, std::wstring, std::wstring>;
inline constexpr auto& MakeDeviceUsageCounterData = MakeRow<DeviceUsageCountersData_t>;
inline constexpr auto& GetDeviceUsageCounterRowsCount = CountRows<DeviceUsageCountersData_t>;

inline constexpr auto& InsertUsageHistory = InsertRowInto<UsageHistoryData_t>;
inline constexpr auto& InsertOrReplaceUsageHistoryData = InsertRow<UsageHistoryData_t>;
inline constexpr auto& UpdateUsageHistoryData = UpdateRow<UsageHistoryData_t>;
inline constexpr auto& DeleteUsageHistoryData = DeleteRow<UsageHistoryData_t, std::int64_t>;
inline constexpr auto& LoadUsageHistoryData = LoadRow<UsageHistoryData_t, std::int64_t>;
inline constexpr auto& MakeUsageHistoryData = MakeRow<UsageHistoryData_t>;
inline constexpr auto& GetUsageHistoryRowsCount = CountRows<UsageHistoryData_t>;

inline constexpr auto& InsertHeavyUsageHistory = InsertRowInto<HeavyUsageHistoryData_t>;
inline constexpr auto& InsertOrReplaceHeavyUsageHistoryData = InsertRow<HeavyUsageHistoryData_t>;
inline constexpr auto& UpdateHeavyUsageHistoryData = UpdateRow<HeavyUsageHistoryData_t>;
inline constexpr auto& DeleteHeavyUsageHistoryData =
    DeleteRow<HeavyUsageHistoryData_t, std::int64_t>;
inline constexpr auto& LoadHeavyUsageHistoryData = LoadRow<HeavyUsageHistoryData_t, std::int64_t>;
inline constexpr auto& MakeHeavyUsageHistoryData = MakeRow<HeavyUsageHistoryData_t>;
inline constexpr auto& GetHeavyUsageHistoryRowsCount = CountRows<HeavyUsageHistoryData_t>;

inline constexpr auto& InsertOrReplaceSystemSettingsData = InsertRow<SystemSettingsData_t>;
inline constexpr auto& UpdateSystemSettingData = UpdateRow<SystemSettingsData_t>;
inline constexpr auto& DeleteSystemSettingsData = DeleteRow<SystemSettingsData_t, std::wstring>;
inline constexpr auto& LoadSystemSettingData = LoadRow<SystemSettingsData_t, std::wstring>;
inline constexpr auto& MakeSystemSettingData = MakeRow<SystemSettingsData_t>;
inline constexpr auto& GetSystemSettingRowsCount = CountRows<SystemSettingsData_t>;

// One action on a record of any table: the record's own class is told by its table type. Deleting
// and loading answer 1 or 0; a row that was found is copied into the record.
enum class TableAction_t : int { Insert = 0, Delete = 1, Update = 2, Load = 3, Stop = 4 };
int PerformAction(TableAction_t action, TableData_t& record);

// Thrown for an unknown table type.
struct UnknownTable_t {
    int type;
};

}  // namespace usg
