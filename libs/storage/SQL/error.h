#pragma once

#include <optional>
#include <string>

#include "GLO/exception.h"

namespace sql {

class Database_t;

// A failure of the database engine. The reason tells the file, the engine's message and codes, the
// statement and its parameters.
class SqlException_t : public glo::Exception_t {
public:
    SqlException_t(const char* sourceFile, unsigned short line, const std::string& reason)
        : Exception_t(sourceFile, line, reason) {}
};

// The database cannot be opened, or is not in a usable state.
class SqlOpenException_t : public SqlException_t {
public:
    using SqlException_t::SqlException_t;
};

// What failed, for the reason of an exception.
struct Failure_t {
    std::string message;
    std::optional<int> returnCode;
    std::string parameters = {};  // a line each
    std::string sql = {};
};

[[noreturn]] void ThrowSqliteException(const char* sourceFile, unsigned short line,
                                       const Database_t& database, const Failure_t& failure);
[[noreturn]] void ThrowOpenException(const char* sourceFile, unsigned short line,
                                     const Database_t& database, const Failure_t& failure);
[[noreturn]] void ThrowOpenException(const char* sourceFile, unsigned short line,
                                     const std::string& reason);

// Whether failures are handed to the crash-dump hook before they are thrown. Off at the start.
bool GetIncludeSqlExceptionCrashDmp();
void SetIncludeSqlExceptionCrashDmp(bool include);

class SmartSqlExceptionCrashDmpSet_t {
public:
    explicit SmartSqlExceptionCrashDmpSet_t(bool include) : mOld(GetIncludeSqlExceptionCrashDmp()) {
        SetIncludeSqlExceptionCrashDmp(include);
    }
    ~SmartSqlExceptionCrashDmpSet_t() { SetIncludeSqlExceptionCrashDmp(mOld); }
    SmartSqlExceptionCrashDmpSet_t(const SmartSqlExceptionCrashDmpSet_t&) = delete;
    SmartSqlExceptionCrashDmpSet_t& operator=(const SmartSqlExceptionCrashDmpSet_t&) = delete;

private:
    bool mOld;
};

}  // namespace sql
