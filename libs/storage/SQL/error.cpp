#include "SQL/error.h"

#include <sqlcipher/sqlite3.h>

#include <atomic>

#include "SQL/database.h"
#include "WIN/encoding.h"

namespace sql {

namespace {

std::atomic<bool> gIncludeCrashDump = false;

std::string Report(const Database_t& database, const Failure_t& failure) {
    const std::string path =
        win::EncodedText(database.DatabaseName(), win::AsciiEncoding()).value_or("");
    std::string report = "\nDATABASE:" + path + "\nMESSAGE:" + failure.message + "\n";
    if (failure.returnCode) {
        report += "RETURN CODE=" + std::to_string(*failure.returnCode) + "\n";
    }
    report += std::string("SQLITE MESSAGE=") + sqlite3_errmsg(database.Handle()) +
              "\nSQLITE ERROR CODE=" + std::to_string(sqlite3_errcode(database.Handle())) + "\n";
    if (!failure.sql.empty()) {
        report += "SQL:" + failure.sql + "\n";
    }
    if (!failure.parameters.empty()) {
        report += "PARAMETERS:\n" + failure.parameters;
    }
    return report;
}

template <typename Exception>
[[noreturn]] void Throw(Exception exception) {
    if (gIncludeCrashDump) {
        base::except::ExceptionBase_t::CreateMiniDump(nullptr);
    }
    throw exception;
}

}  // namespace

void ThrowSqliteException(const char* sourceFile, unsigned short line, const Database_t& database,
                          const Failure_t& failure) {
    Throw(SqlException_t(sourceFile, line, Report(database, failure)));
}

void ThrowOpenException(const char* sourceFile, unsigned short line, const Database_t& database,
                        const Failure_t& failure) {
    ThrowOpenException(sourceFile, line, Report(database, failure));
}

void ThrowOpenException(const char* sourceFile, unsigned short line, const std::string& reason) {
    Throw(SqlOpenException_t(sourceFile, line, reason));
}

bool GetIncludeSqlExceptionCrashDmp() {
    return gIncludeCrashDump;
}

void SetIncludeSqlExceptionCrashDmp(bool include) {
    gIncludeCrashDump = include;
}

}  // namespace sql
