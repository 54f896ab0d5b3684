#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"
#include "GLO/time.h"

struct sqlite3_stmt;

namespace sql {

class Database_t;

// Wide texts as the engine takes and gives them (UTF-16). A null pointer gives "".
std::u16string WideToSql(const std::wstring& text);
std::wstring SqlToWide(const void* utf16);

// One prepared statement with named parameters ("@Name").
//
// A statement without rows is executed; one with rows is stepped by `GotoNextRow` until that is
// false. The first parameter that is set after an execution clears all others, so each execution
// sets all of its parameters again. Every failure throws SqlException_t.
//
// Columns are named by index or by name; names are told apart by case.
class Query_t : public glo::NonCopyable_t {
public:
    Query_t(Database_t& database, const std::string& sql);
    virtual ~Query_t();

    // Runs the statement and gives the number of rows that it changed.
    virtual int Execute();
    virtual int Execute(std::int64_t& lastRowId);

    void SetParameter(const std::string& name);  // null
    void SetParameter(const std::string& name, bool value);
    void SetParameter(const std::string& name, int value);
    void SetParameter(const std::string& name, std::int64_t value);
    void SetParameter(const std::string& name, double value);
    void SetParameter(const std::string& name, const std::wstring& text);
    void SetParameter(const std::string& name, const std::string& text);  // UTF-8
    void SetParameter(const std::string& name, const char* text);
    void SetParameter(const std::string& name, const glo::Time_t& time);
    void SetParameter(const std::string& name, const std::optional<std::wstring>& text);

    bool GotoNextRow();
    void Reset(bool force);
    void Close();  // nothing but destruction may follow

    int GetColumnIndex(const std::string& name) const;
    glo::AutoPtr<std::vector<std::string>> ColumnNames() const;  // in the order of their bytes
    std::string ColumnList() const;                              // the same, joined by ","

    // A column of this query, by index or name.
    class Column_t {
    public:
        Column_t(int index) : mIndex(index) {}
        Column_t(const char* name) : mName(name) {}
        Column_t(const std::string& name) : mName(name) {}
        int Index(const Query_t& query) const {
            return mName.empty() ? mIndex : query.GetColumnIndex(mName);
        }

    private:
        int mIndex = -1;
        std::string mName;
    };

    bool IsNull(const Column_t& column) const;

    // The column's value in the current row. For a null the plain form throws, the one with a
    // default gives that, and the optional one gives nothing.
    std::wstring GetString(const Column_t& column) const;
    std::wstring GetString(const Column_t& column, const std::wstring& otherwise) const;
    std::optional<std::wstring> GetOptionalString(const Column_t& column) const;
    std::string GetNarrowString(const Column_t& column) const;
    std::string GetNarrowString(const Column_t& column, const std::string& otherwise) const;
    std::optional<std::string> GetOptionalNarrowString(const Column_t& column) const;
    // Texts count too: true, t, yes, y, 1 and false, f, no, n, 0 in any case.
    bool GetBool(const Column_t& column) const;
    bool GetBool(const Column_t& column, bool otherwise) const;
    std::optional<bool> GetOptionalBool(const Column_t& column) const;
    int GetInt(const Column_t& column) const;
    int GetInt(const Column_t& column, int otherwise) const;
    std::optional<int> GetOptionalInt(const Column_t& column) const;
    std::int64_t GetLong(const Column_t& column) const;
    std::int64_t GetLong(const Column_t& column, std::int64_t otherwise) const;
    std::optional<std::int64_t> GetOptionalLong(const Column_t& column) const;
    double GetDouble(const Column_t& column) const;
    double GetDouble(const Column_t& column, double otherwise) const;
    std::optional<double> GetOptionalDouble(const Column_t& column) const;
    glo::Time_t GetDateTime(const Column_t& column) const;
    glo::Time_t GetDateTime(const Column_t& column, const glo::Time_t& otherwise) const;
    std::optional<glo::Time_t> GetOptionalDateTime(const Column_t& column) const;

private:
    enum class State_t : int { Ready = 0, RowWaits = 1, OnRow = 2, Done = 3, Closed = 4 };

    [[noreturn]] void Throw(unsigned short line, const std::string& message,
                            std::optional<int> returnCode = std::nullopt) const;
    void EnsureOpen() const;
    int Step();
    void SetupColumnNames();
    int PrepareBinding(const std::string& name, const std::string& logged);
    void EnsureBinding(const std::string& name, int result) const;
    void ValidateGetRequest(int column) const;
    template <typename Value>
    std::optional<Value> Get(const Column_t& column) const;
    template <typename Value>
    Value GetNotNull(const Column_t& column) const;
    template <typename Value>
    Value Read(int column) const;

    Database_t& mDatabase;
    const std::string mSql;
    sqlite3_stmt* mStatement = nullptr;
    State_t mState = State_t::Closed;
    std::map<std::string, int> mColumns;
    int mColumnCount = 0;
    std::string mParameterLog;  // a line a binding, for the report of a failure
};

}  // namespace sql
