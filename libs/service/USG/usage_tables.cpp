#include "USG/usage_tables.h"

#include <memory>
#include <tuple>
#include <utility>

#include "USG/usage_database.h"
#include "base/except.h"

namespace usg {

namespace {

// A column and the field that holds it. Statements know its value by "@" and the column's name.
template <typename Record, typename Field>
struct Column_t {
    const char* name;
    Field Record::*field;
    const char* parameter = name;
};

// How a table is called, its columns, and how many of them, from the first on, are its key.
template <typename Record>
struct Table_t;

template <>
struct Table_t<SystemInfoData_t> {
    using Record_t = SystemInfoData_t;
    static constexpr const char* cName = "system_info";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{
        Column_t{"machine_uid", &Record_t::mMachineUid},
        Column_t{"machine_platform", &Record_t::mMachinePlatform},
        Column_t{"machine_model", &Record_t::mMachineModel},
        Column_t{"cpu_type", &Record_t::mCpuType},
        Column_t{"processor_speed", &Record_t::mProcessorSpeed},
        Column_t{"physical_memory", &Record_t::mPhysicalMemory},
        Column_t{"number_processors", &Record_t::mNumberOfProcessors},
        Column_t{"is_64bit_kernel", &Record_t::mIs64bitKernel},
        Column_t{"os_version", &Record_t::mOsVersion},
        Column_t{"opengl_driver_version", &Record_t::mOpenGlDriverVersion},
        Column_t{"framework_version", &Record_t::mFrameworkVersion},
        Column_t{"gfx_card_model", &Record_t::mGfxCardModel},
        Column_t{"video_ram", &Record_t::mVideoRam},
        Column_t{"locale", &Record_t::mLocale},
        Column_t{"time_zone", &Record_t::mTimeZone},
        Column_t{"app_name", &Record_t::mAppName},
        Column_t{"app_version", &Record_t::mAppVersion}};
};

template <>
struct Table_t<MapsInfoData_t> {
    using Record_t = MapsInfoData_t;
    static constexpr const char* cName = "maps_info";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{
        Column_t{"map_product_id", &Record_t::mMapProductId},
        Column_t{"family_id", &Record_t::mFamilyId},
        Column_t{"map_name", &Record_t::mMapName},
        Column_t{"map_version", &Record_t::mMapVersion, "version"},
        Column_t{"map_media", &Record_t::mMapMedia},
        Column_t{"is_dem", &Record_t::mIsDem},
        Column_t{"origin", &Record_t::mOrigin},
        Column_t{"type", &Record_t::mType},
        Column_t{"is_custom_drawn_map", &Record_t::mIsCustomDrawnMap}};
};

template <>
struct Table_t<DevicesInfoData_t> {
    using Record_t = DevicesInfoData_t;
    static constexpr const char* cName = "devices_info";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{Column_t{"device_id", &Record_t::mDeviceId},
                                         Column_t{"device_model", &Record_t::mDeviceModel},
                                         Column_t{"software_version", &Record_t::mSoftwareVersion},
                                         Column_t{"device_info", &Record_t::mDeviceInfo}};
};

template <>
struct Table_t<UsageCountersData_t> {
    using Record_t = UsageCountersData_t;
    static constexpr const char* cName = "usage_counters";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{Column_t{"counter_name", &Record_t::mCounterName},
                                         Column_t{"counter_value", &Record_t::mCounterValue}};
};

template <>
struct Table_t<DeviceUsageCountersData_t> {
    using Record_t = DeviceUsageCountersData_t;
    static constexpr const char* cName = "device_usage_counters";
    static constexpr std::size_t cKeys = 2;
    static constexpr std::tuple cColumns{Column_t{"device_id", &Record_t::mDeviceId},
                                         Column_t{"counter_name", &Record_t::mCounterName},
                                         Column_t{"counter_value", &Record_t::mCounterValue},
                                         Column_t{"counter_info", &Record_t::mCounterInfo}};
};

template <>
struct Table_t<UsageHistoryData_t> {
    using Record_t = UsageHistoryData_t;
    static constexpr const char* cName = "usage_history";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{Column_t{"id", &Record_t::mId},
                                         Column_t{"event_name", &Record_t::mEventName},
                                         Column_t{"event_time", &Record_t::mEventTime},
                                         Column_t{"event_info", &Record_t::mEventInfo}};
};

template <>
struct Table_t<HeavyUsageHistoryData_t> {
    using Record_t = HeavyUsageHistoryData_t;
    static constexpr const char* cName = "heavy_usage_history";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{Column_t{"id", &Record_t::mId},
                                         Column_t{"event_name", &Record_t::mEventName},
                                         Column_t{"event_count", &Record_t::mEventCount},
                                         Column_t{"start_time", &Record_t::mStartTime},
                                         Column_t{"end_time", &Record_t::mEndTime},
                                         Column_t{"event_info", &Record_t::mEventInfo}};
};

template <>
struct Table_t<SystemSettingsData_t> {
    using Record_t = SystemSettingsData_t;
    static constexpr const char* cName = "system_settings";
    static constexpr std::size_t cKeys = 1;
    static constexpr std::tuple cColumns{Column_t{"setting_name", &Record_t::mSettingName},
                                         Column_t{"setting_value", &Record_t::mSettingValue},
                                         Column_t{"setting_info", &Record_t::mSettingInfo}};
};

// A history table numbers its rows itself: its key is no value to insert, but a result.
template <typename Record>
constexpr bool cHasRowId = requires(Record record) {
    record.mId;
};

// Calls the function with each column from the first index up to the second.
template <typename Record, std::size_t First, std::size_t End, typename Function>
void ForColumns(Function function) {
    [&]<std::size_t... Index>(std::index_sequence<Index...>) {
        (function(std::get<First + Index>(Table_t<Record>::cColumns)), ...);
    }
    (std::make_index_sequence<End - First>());
}

template <typename Record>
constexpr std::size_t cColumnCount = std::tuple_size_v<decltype(Table_t<Record>::cColumns)>;
template <typename Record>
constexpr std::size_t cKeyCount = Table_t<Record>::cKeys;

template <typename Column>
std::string ParameterOf(const Column& column) {
    return std::string("@") + column.parameter;
}

// The names of the columns from the first index on, with commas between them.
template <typename Record, std::size_t First>
std::string ColumnNames() {
    std::string names;
    ForColumns<Record, First, cColumnCount<Record>>([&](const auto& column) {
        names += (names.empty() ? "" : ",") + std::string(column.name);
    });
    return names;
}

template <typename Record, std::size_t First, std::size_t End>
std::string Assignments(const char* separator) {
    std::string text;
    ForColumns<Record, First, End>([&](const auto& column) {
        text +=
            (text.empty() ? "" : separator) + std::string(column.name) + "=" + ParameterOf(column);
    });
    return text;
}

template <typename Record>
std::string WhereKey() {
    return " where " + Assignments<Record, 0, cKeyCount<Record>>(" and ");
}

template <typename Record>
std::string InsertSql() {
    constexpr std::size_t cFirst = cHasRowId<Record> ? 1 : 0;
    std::string values;
    ForColumns<Record, cFirst, cColumnCount<Record>>(
        [&](const auto& column) { values += (values.empty() ? "" : ",") + ParameterOf(column); });
    return std::string(cHasRowId<Record> ? "insert into " : "insert or replace into ") +
           Table_t<Record>::cName + " (" + ColumnNames<Record, cFirst>() + ") values (" + values +
           ")";
}

template <typename Value>
void Bind(sql::Query_t& query, const std::string& parameter, const Value& value) {
    query.SetParameter(parameter, value);
}

template <typename Value>
void Bind(sql::Query_t& query, const std::string& parameter, const glo::Optional_t<Value>& value) {
    if (value.IsKnown()) {
        query.SetParameter(parameter, value.GetValue());
    } else {
        query.SetParameter(parameter);
    }
}

template <std::size_t First, typename Record>
void SetParameters(sql::Query_t& query, const Record& record) {
    ForColumns<Record, First, cColumnCount<Record>>(
        [&](const auto& column) { Bind(query, ParameterOf(column), record.*column.field); });
}

template <typename Record, typename... Keys>
void SetKeys(sql::Query_t& query, const Keys&... keys) {
    static_assert(sizeof...(Keys) == cKeyCount<Record>);
    const std::tuple<const Keys&...> values(keys...);
    [&]<std::size_t... Index>(std::index_sequence<Index...>) {
        (Bind(query, ParameterOf(std::get<Index>(Table_t<Record>::cColumns)),
              std::get<Index>(values)),
         ...);
    }
    (std::index_sequence_for<Keys...>());
}

void Read(const sql::Query_t& query, const char* column, std::wstring& value) {
    value = query.GetString(column);
}

void Read(const sql::Query_t& query, const char* column, std::int64_t& value) {
    value = query.GetLong(column);
}

void Read(const sql::Query_t& query, const char* column, int& value) {
    value = query.GetInt(column);
}

void Read(const sql::Query_t& query, const char* column, glo::Time_t& value) {
    value = query.GetDateTime(column);
}

void Read(const sql::Query_t& query, const char* column, OptionalText_t& value) {
    if (const auto text = query.GetOptionalString(column)) {
        value.SetValue(*text);
    }
}

void Read(const sql::Query_t& query, const char* column, glo::Optional_t<bool>& value) {
    if (const auto truth = query.GetOptionalBool(column)) {
        value.SetValue(*truth);
    }
}

// Calls the function with the record's key fields.
template <typename Record, typename Function>
auto WithKeys(const Record& record, Function function) {
    return [&]<std::size_t... Index>(std::index_sequence<Index...>) {
        return function(record.*std::get<Index>(Table_t<Record>::cColumns).field...);
    }
    (std::make_index_sequence<cKeyCount<Record>>());
}

template <typename Record>
int Perform(TableAction_t action, Record& record) {
    switch (action) {
        case TableAction_t::Insert:
            return InsertRow(record);
        case TableAction_t::Update:
            return UpdateRow(record);
        case TableAction_t::Delete:
            return WithKeys(record, [](const auto&... keys) { return DeleteRow<Record>(keys...); });
        case TableAction_t::Load: {
            const auto loaded =
                WithKeys(record, [](const auto&... keys) { return LoadRow<Record>(keys...); });
            if (loaded) {
                record = *loaded;
            }
            return loaded ? 1 : 0;
        }
        case TableAction_t::Stop:
            break;
    }
    throw base::except::Assert_t(__FILE__, __LINE__);
}

}  // namespace

template <typename Record>
int InsertRow(Record& record) {
    const auto database = AppUsageDatabase().Connection();
    int changed = 0;
    sql::InTransaction(*database, [&] { changed = InsertRowInto(*database, record); });
    return changed;
}

template <typename Record>
int InsertRowInto(sql::DatabaseIntf_t& database, Record& record) {
    const auto query = database.MakeQuery(InsertSql<Record>());
    if constexpr (cHasRowId<Record>) {
        SetParameters<1>(*query, record);
        return query->Execute(record.mId);
    } else {
        SetParameters<0>(*query, record);
        return query->Execute();
    }
}

template <typename Record>
int UpdateRow(Record& record) {
    if constexpr (requires { record.mInserted; }) {
        if (record.mInserted) {
            record.mId = record.mInserted->mId;
        }
    }
    const auto database = AppUsageDatabase().Connection();
    int changed = 0;
    sql::InTransaction(*database, [&] {
        const auto query = database->MakeQuery(
            std::string("update ") + Table_t<Record>::cName + " set " +
            Assignments<Record, cKeyCount<Record>, cColumnCount<Record>>(",") + WhereKey<Record>());
        SetParameters<0>(*query, record);
        changed = query->Execute();
    });
    return changed;
}

template <typename Record, typename... Keys>
bool DeleteRow(const Keys&... keys) {
    const auto database = AppUsageDatabase().Connection();
    int changed = 0;
    try {
        sql::InTransaction(*database, [&] {
            const auto query = database->MakeQuery(std::string("delete from ") +
                                                   Table_t<Record>::cName + WhereKey<Record>());
            SetKeys<Record>(*query, keys...);
            changed = query->Execute();
        });
    } catch (const base::except::Exception_t&) {  // nothing was deleted; the log knows why
        return false;
    }
    return changed > 0;
}

template <typename Record, typename... Keys>
glo::AutoPtr<Record> LoadRow(const Keys&... keys) {
    const auto query =
        AppUsageDatabase().Connection()->MakeQuery("select " + ColumnNames<Record, 0>() + " from " +
                                                   Table_t<Record>::cName + WhereKey<Record>());
    SetKeys<Record>(*query, keys...);
    return query->GotoNextRow() ? MakeRow<Record>(*query) : glo::AutoPtr<Record>();
}

template <typename Record>
glo::AutoPtr<Record> MakeRow(const sql::Query_t& query) {
    auto record = std::make_unique<Record>();
    ForColumns<Record, 0, cColumnCount<Record>>(
        [&](const auto& column) { Read(query, column.name, (*record).*column.field); });
    return record;
}

template <typename Record>
int CountRows() {
    const auto query = AppUsageDatabase().Connection()->MakeQuery(
        std::string("select count(*) as rows_count from ") + Table_t<Record>::cName);
    return query->GotoNextRow() ? query->GetInt("rows_count") : 0;
}

// Makes what other sources call of a table, whose key has one column or two.
#define MAKE_TABLE_FUNCTIONS(Record, ...)                               \
    template int InsertRow<Record>(Record&);                            \
    template int InsertRowInto<Record>(sql::DatabaseIntf_t&, Record&);  \
    template int UpdateRow<Record>(Record&);                            \
    template bool DeleteRow<Record>(__VA_ARGS__);                       \
    template glo::AutoPtr<Record> LoadRow<Record>(__VA_ARGS__);         \
    template glo::AutoPtr<Record> MakeRow<Record>(const sql::Query_t&); \
    template int CountRows<Record>()

MAKE_TABLE_FUNCTIONS(SystemInfoData_t, const std::wstring&);
MAKE_TABLE_FUNCTIONS(MapsInfoData_t, const std::int64_t&);
MAKE_TABLE_FUNCTIONS(DevicesInfoData_t, const std::wstring&);
MAKE_TABLE_FUNCTIONS(UsageCountersData_t, const std::wstring&);
MAKE_TABLE_FUNCTIONS(DeviceUsageCountersData_t, const std::wstring&, const std::wstring&);
MAKE_TABLE_FUNCTIONS(UsageHistoryData_t, const std::int64_t&);
MAKE_TABLE_FUNCTIONS(HeavyUsageHistoryData_t, const std::int64_t&);
MAKE_TABLE_FUNCTIONS(SystemSettingsData_t, const std::wstring&);

#undef MAKE_TABLE_FUNCTIONS

int PerformAction(TableAction_t action, TableData_t& record) {
    switch (record.mTableType) {
        case UsageTableType_t::SystemInfo:
            return Perform(action, dynamic_cast<SystemInfoData_t&>(record));
        case UsageTableType_t::MapsInfo:
            return Perform(action, dynamic_cast<MapsInfoData_t&>(record));
        case UsageTableType_t::DevicesInfo:
            return Perform(action, dynamic_cast<DevicesInfoData_t&>(record));
        case UsageTableType_t::UsageCounters:
            return Perform(action, dynamic_cast<UsageCountersData_t&>(record));
        case UsageTableType_t::DeviceUsageCounters:
            return Perform(action, dynamic_cast<DeviceUsageCountersData_t&>(record));
        case UsageTableType_t::UsageHistory:
            return Perform(action, dynamic_cast<UsageHistoryData_t&>(record));
        case UsageTableType_t::HeavyUsageHistory:
            return Perform(action, dynamic_cast<HeavyUsageHistoryData_t&>(record));
        case UsageTableType_t::SystemSettings:
            return Perform(action, dynamic_cast<SystemSettingsData_t&>(record));
    }
    throw UnknownTable_t{static_cast<int>(record.mTableType)};
}

}  // namespace usg
