#include "SQL/query.h"

#include <sqlcipher/sqlite3.h>

#include <algorithm>
#include <memory>
#include <sstream>

#include "GLO/utf16.h"
#include "SQL/database.h"
#include "SQL/error.h"
#include "WIN/timer.h"
#include "base/string.h"
#include "plat/utf8.h"

namespace sql {

namespace {

std::string NumberText(double number) {
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text << number;
    return text.str();
}

}  // namespace

std::u16string WideToSql(const std::wstring& text) {
    const icu::UnicodeString units = glo::Utf16FromWide(text);
    return std::u16string(units.getBuffer(), units.length());
}

std::wstring SqlToWide(const void* utf16) {
    const auto* units = static_cast<const char16_t*>(utf16);
    return units == nullptr ? std::wstring() : glo::WideFromUtf16(icu::UnicodeString(units));
}

Query_t::Query_t(Database_t& database, const std::string& sql) : mDatabase(database), mSql(sql) {
    const int result = sqlite3_prepare_v2(database.GetConnection(), mSql.c_str(),
                                          static_cast<int>(mSql.size()), &mStatement, nullptr);
    if (result != SQLITE_OK) {
        Throw(__LINE__, "Cannot Prepare", result);
    }
    mState = State_t::Ready;
    SetupColumnNames();
}

Query_t::~Query_t() {
    sqlite3_finalize(mStatement);
}

void Query_t::SetupColumnNames() {
    mColumnCount = sqlite3_column_count(mStatement);
    for (int i = 0; i < mColumnCount; ++i) {
        if (const char* name = sqlite3_column_name(mStatement, i); name != nullptr) {
            mColumns[name] = i;
        }
    }
}

// After a failure the statement is ready again, for another try or for other parameters.
int Query_t::Step() {
    const int result = sqlite3_step(mStatement);
    if (result == SQLITE_ROW || result == SQLITE_DONE) {
        mState = result == SQLITE_ROW ? State_t::OnRow : State_t::Done;
    } else {
        sqlite3_reset(mStatement);
        mState = State_t::Ready;
    }
    return result;
}

int Query_t::Execute() {
    EnsureOpen();
    Reset(false);
    if (const int result = Step(); mState == State_t::Ready) {
        Throw(__LINE__, "Cannot step", result);
    }
    if (mState == State_t::OnRow) {
        mState = State_t::RowWaits;
    }
    return sqlite3_changes(mDatabase.Handle());
}

int Query_t::Execute(std::int64_t& lastRowId) {
    const int changed = Query_t::Execute();
    lastRowId = sqlite3_last_insert_rowid(mDatabase.Handle());
    return changed;
}

bool Query_t::GotoNextRow() {
    EnsureOpen();
    if (mState == State_t::RowWaits) {
        mState = State_t::OnRow;
        return true;
    }
    if (mState == State_t::Done) {
        return false;
    }
    const win::Timer_t timer;
    const int result = Step();
    if (result == SQLITE_BUSY) {
        Throw(__LINE__,
              "Cannot step: Database Busy: Elapsed Time: " + std::to_string(timer.ElapsedTime()) +
                  " ms",
              result);
    }
    if (mState == State_t::Ready) {
        Throw(__LINE__, "Cannot step", result);
    }
    return mState == State_t::OnRow;
}

void Query_t::Reset(bool force) {
    EnsureOpen();
    if (mState != State_t::Ready || force) {
        sqlite3_reset(mStatement);
        sqlite3_clear_bindings(mStatement);
        mState = State_t::Ready;
        mParameterLog.clear();
    }
}

void Query_t::Close() {
    sqlite3_finalize(mStatement);
    mStatement = nullptr;
    mState = State_t::Closed;
}

// Gives the index of the parameter.
int Query_t::PrepareBinding(const std::string& name, const std::string& logged) {
    Reset(false);
    mParameterLog += name + "=" + logged + "\n";
    const int index = sqlite3_bind_parameter_index(mStatement, name.c_str());
    if (index <= 0) {
        Throw(__LINE__, "Parameter '" + name + "' is invalid");
    }
    return index;
}

void Query_t::EnsureBinding(const std::string& name, int result) const {
    if (result != SQLITE_OK) {
        Throw(__LINE__, "Cannot Bind '" + name + "'", result);
    }
}

void Query_t::SetParameter(const std::string& name) {
    const int index = PrepareBinding(name, "NULL");
    EnsureBinding(name, sqlite3_bind_null(mStatement, index));
}

void Query_t::SetParameter(const std::string& name, bool value) {
    SetParameter(name, value ? 1 : 0);
}

void Query_t::SetParameter(const std::string& name, int value) {
    const int index = PrepareBinding(name, std::to_string(value));
    EnsureBinding(name, sqlite3_bind_int(mStatement, index, value));
}

void Query_t::SetParameter(const std::string& name, std::int64_t value) {
    const int index = PrepareBinding(name, std::to_string(value));
    EnsureBinding(name, sqlite3_bind_int64(mStatement, index, value));
}

void Query_t::SetParameter(const std::string& name, double value) {
    const int index = PrepareBinding(name, NumberText(value));
    EnsureBinding(name, sqlite3_bind_double(mStatement, index, value));
}

void Query_t::SetParameter(const std::string& name, const std::wstring& text) {
    const int index = PrepareBinding(name, plat::ReadableUtf8(text.c_str()));
    EnsureBinding(name, sqlite3_bind_text16(mStatement, index, WideToSql(text.c_str()).c_str(), -1,
                                            SQLITE_TRANSIENT));
}

void Query_t::SetParameter(const std::string& name, const std::string& text) {
    SetParameter(name, text.c_str());
}

void Query_t::SetParameter(const std::string& name, const char* text) {
    const int index = PrepareBinding(name, text);
    EnsureBinding(name, sqlite3_bind_text(mStatement, index, text, -1, SQLITE_TRANSIENT));
}

void Query_t::SetParameter(const std::string& name, const glo::Time_t& time) {
    const int index = PrepareBinding(name, plat::ReadableUtf8(time.StrUtc()));
    EnsureBinding(name, sqlite3_bind_int64(mStatement, index, time.Seconds()));
}

void Query_t::SetParameter(const std::string& name, const std::optional<std::wstring>& text) {
    if (text) {
        SetParameter(name, *text);
    } else {
        SetParameter(name);
    }
}

int Query_t::GetColumnIndex(const std::string& name) const {
    const auto column = mColumns.find(name);
    if (column == mColumns.end()) {
        Throw(__LINE__, "Column '" + name + "' is invalid");
    }
    return column->second;
}

glo::AutoPtr<std::vector<std::string>> Query_t::ColumnNames() const {
    auto names = std::make_unique<std::vector<std::string>>();
    for (const auto& [name, index] : mColumns) {
        names->push_back(name);
    }
    return names;
}

std::string Query_t::ColumnList() const {
    std::string list;
    for (const auto& [name, index] : mColumns) {
        list += (list.empty() ? "" : ",") + name;
    }
    return list;
}

bool Query_t::IsNull(const Column_t& column) const {
    EnsureOpen();
    return sqlite3_column_type(mStatement, column.Index(*this)) == SQLITE_NULL;
}

template <>
std::wstring Query_t::Read(int column) const {
    return SqlToWide(sqlite3_column_text16(mStatement, column));
}

template <>
std::string Query_t::Read(int column) const {
    return reinterpret_cast<const char*>(sqlite3_column_text(mStatement, column));
}

template <>
bool Query_t::Read(int column) const {
    std::wstring text = Read<std::wstring>(column);
    std::transform(text.begin(), text.end(), text.begin(), [](wchar_t character) {
        return character >= L'a' && character <= L'z' ? character - L'a' + L'A' : character;
    });
    for (const wchar_t* yes : {L"TRUE", L"T", L"YES", L"Y", L"1"}) {
        if (text == yes) {
            return true;
        }
    }
    for (const wchar_t* no : {L"FALSE", L"F", L"NO", L"N", L"0"}) {
        if (text == no) {
            return false;
        }
    }
    Throw(__LINE__, "Invalid value in a boolean column  ColumnIndex=" + std::to_string(column));
}

template <>
int Query_t::Read(int column) const {
    return sqlite3_column_int(mStatement, column);
}

template <>
std::int64_t Query_t::Read(int column) const {
    return sqlite3_column_int64(mStatement, column);
}

template <>
double Query_t::Read(int column) const {
    return sqlite3_column_double(mStatement, column);
}

template <>
glo::Time_t Query_t::Read(int column) const {
    return glo::Time_t(Read<std::int64_t>(column));
}

template <typename Value>
std::optional<Value> Query_t::Get(const Column_t& column) const {
    const int index = column.Index(*this);
    if (IsNull(index)) {
        return std::nullopt;
    }
    ValidateGetRequest(index);
    return Read<Value>(index);
}

template <typename Value>
Value Query_t::GetNotNull(const Column_t& column) const {
    const auto value = Get<Value>(column);
    if (!value) {
        Throw(__LINE__,
              "The value in column '" + std::to_string(column.Index(*this)) + "' is null\n");
    }
    return *value;
}

std::wstring Query_t::GetString(const Column_t& column) const {
    return GetNotNull<std::wstring>(column);
}
std::wstring Query_t::GetString(const Column_t& column, const std::wstring& otherwise) const {
    return Get<std::wstring>(column).value_or(otherwise);
}
std::optional<std::wstring> Query_t::GetOptionalString(const Column_t& column) const {
    return Get<std::wstring>(column);
}
std::string Query_t::GetNarrowString(const Column_t& column) const {
    return GetNotNull<std::string>(column);
}
std::string Query_t::GetNarrowString(const Column_t& column, const std::string& otherwise) const {
    return Get<std::string>(column).value_or(otherwise);
}
std::optional<std::string> Query_t::GetOptionalNarrowString(const Column_t& column) const {
    return Get<std::string>(column);
}
bool Query_t::GetBool(const Column_t& column) const {
    return GetNotNull<bool>(column);
}
bool Query_t::GetBool(const Column_t& column, bool otherwise) const {
    return Get<bool>(column).value_or(otherwise);
}
std::optional<bool> Query_t::GetOptionalBool(const Column_t& column) const {
    return Get<bool>(column);
}
int Query_t::GetInt(const Column_t& column) const {
    return GetNotNull<int>(column);
}
int Query_t::GetInt(const Column_t& column, int otherwise) const {
    return Get<int>(column).value_or(otherwise);
}
std::optional<int> Query_t::GetOptionalInt(const Column_t& column) const {
    return Get<int>(column);
}
std::int64_t Query_t::GetLong(const Column_t& column) const {
    return GetNotNull<std::int64_t>(column);
}
std::int64_t Query_t::GetLong(const Column_t& column, std::int64_t otherwise) const {
    return Get<std::int64_t>(column).value_or(otherwise);
}
std::optional<std::int64_t> Query_t::GetOptionalLong(const Column_t& column) const {
    return Get<std::int64_t>(column);
}
double Query_t::GetDouble(const Column_t& column) const {
    return GetNotNull<double>(column);
}
double Query_t::GetDouble(const Column_t& column, double otherwise) const {
    return Get<double>(column).value_or(otherwise);
}
std::optional<double> Query_t::GetOptionalDouble(const Column_t& column) const {
    return Get<double>(column);
}
glo::Time_t Query_t::GetDateTime(const Column_t& column) const {
    return GetNotNull<glo::Time_t>(column);
}
glo::Time_t Query_t::GetDateTime(const Column_t& column, const glo::Time_t& otherwise) const {
    return Get<glo::Time_t>(column).value_or(otherwise);
}
std::optional<glo::Time_t> Query_t::GetOptionalDateTime(const Column_t& column) const {
    return Get<glo::Time_t>(column);
}

void Query_t::ValidateGetRequest(int column) const {
    const bool isOnRow = mState == State_t::RowWaits || mState == State_t::OnRow;
    if (column < 0 || column >= mColumnCount || !isOnRow) {
        Throw(__LINE__,
              "GetRequest invalid  QueryState=" + std::to_string(static_cast<int>(mState)) +
                  " ColumnIndex=" + std::to_string(column) +
                  " NumberOfColumns=" + std::to_string(mColumnCount));
    }
}

void Query_t::EnsureOpen() const {
    if (mState == State_t::Closed) {
        Throw(__LINE__, "Bad State : " + std::to_string(static_cast<int>(mState)));
    }
}

void Query_t::Throw(unsigned short line, const std::string& message,
                    std::optional<int> returnCode) const {
    ThrowSqliteException(__FILE__, line, mDatabase, {message, returnCode, mParameterLog, mSql});
}

}  // namespace sql
