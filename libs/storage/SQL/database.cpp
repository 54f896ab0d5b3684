/*
 * Wraps one SQLite connection, which GetConnection opens on first use and the destructor closes.
 * Single statements go through Query_t objects, while ExecuteBatch hands its text straight to the
 * engine. Transactions are named savepoints run by ExecuteBatch, which is what lets them nest.
 * Error codes from SQLite become exceptions.
 */
#define SQLITE_HAS_CODEC  // declares sqlite3_key
#include "SQL/database.h"

#include <sqlcipher/sqlite3.h>

#include <atomic>
#include <memory>

#include "SQL/error.h"
#include "SQL/query.h"

namespace sql {

namespace {

constexpr int cBusyMilliseconds = 10000;

template <typename Text>
void AddLogMessage(Database_t& database, const Text& text) {
    const auto query = database.MakeQuery("insert into LogMessages (Message) values (@Message)");
    query->SetParameter("@Message", text);
    query->Execute();
}

}  // namespace

// The counter is atomic and shared by all connections, so threads get different names: T1, T2 and
// so on.
Transaction_t::Transaction_t() {
    static std::atomic<unsigned long> count = 0;
    mName = "T" + std::to_string(++count);
}

Database_t::~Database_t() {
    sqlite3_close(mHandle);
}

sqlite3* Database_t::GetConnection() {
    if (mHandle == nullptr) {
        // A new file made through the 16-bit call stores its text as UTF-16 by default; another
        // open function could change that.
        const int result = sqlite3_open16(WideToSql(mPath).c_str(), &mHandle);
        if (result != SQLITE_OK) {
            ThrowOpenException(__FILE__, __LINE__, *this, {"Cannot open database", result});
        }
        sqlite3_busy_timeout(mHandle, cBusyMilliseconds);
    }
    return mHandle;
}

glo::AutoPtr<Query_t> Database_t::MakeQuery(const std::string& sql) {
    return std::make_unique<Query_t>(*this, sql);
}

int Database_t::Execute(const std::string& sql) {
    return MakeQuery(sql)->Execute();
}

int Database_t::Execute(const std::string& sql, std::int64_t& lastRowId) {
    return MakeQuery(sql)->Execute(lastRowId);
}

void Database_t::ExecuteBatch(const std::string& sql) {
    char* text = nullptr;
    const int result = sqlite3_exec(GetConnection(), sql.c_str(), nullptr, nullptr, &text);
    // SQLite allocates the message, so sqlite3_free must release it, also when the throw below
    // leaves the function. It is null when there was no error.
    const std::unique_ptr<char, void (*)(void*)> message(text, sqlite3_free);
    // The engine stops at the first statement that fails. Those before it keep their effect unless
    // a transaction around the batch is rolled back.
    if (result != SQLITE_OK && result != SQLITE_DONE) {
        ThrowSqliteException(__FILE__, __LINE__, *this,
                             {message ? message.get() : "", result, "", sql});
    }
}

Transaction_t Database_t::BeginTransaction() {
    Transaction_t transaction;
    // Outside a transaction a savepoint starts one. Transaction_t does not end it when destroyed,
    // so the caller must commit or roll back.
    ExecuteBatch("savepoint  " + transaction.Name());
    return transaction;
}

void Database_t::CommitTransaction(const Transaction_t& transaction) {
    // Releasing the outermost savepoint commits. Releasing an inner one merges its changes into
    // the outer, which can still take them back.
    ExecuteBatch("release savepoint  " + transaction.Name());
}

void Database_t::RollbackTransaction(const Transaction_t& transaction) {
    // Rolling back to a savepoint undoes the changes but leaves it open; without the release the
    // transaction would go on.
    ExecuteBatch("rollback to savepoint  " + transaction.Name() + ";release savepoint  " +
                 transaction.Name() + ";");
}

bool Database_t::IsTablePresent(const std::string& name) {
    const auto query =
        MakeQuery("select name from sqlite_master where type = 'table' and name = @Name");
    // The comparison respects case, so the name must be spelled as in the statement that created
    // the table.
    query->SetParameter("@Name", name);
    return query->GotoNextRow();
}

void Database_t::SetForeignKeysPragma(bool on) {
    Execute(on ? "PRAGMA foreign_keys = true" : "PRAGMA foreign_keys = false");
}

void Database_t::SetRecursiveTriggersPragma(bool on) {
    Execute(on ? "PRAGMA recursive_triggers = true" : "PRAGMA recursive_triggers = false");
}

// As the pragma "key" does it, but by a call: the text of a failed statement is written to the log.
void Database_t::SetEncryptionKeyPragma(const std::string& key) {
    // Passed with its length, the key needs no quoting. A wrong key is not noticed here but when
    // the file is first read.
    const int result = sqlite3_key(GetConnection(), key.data(), static_cast<int>(key.size()));
    if (result != SQLITE_OK) {
        ThrowSqliteException(__FILE__, __LINE__, *this, {"Cannot set the key", result});
    }
}

void Database_t::LogMessage(const std::wstring& text) {
    AddLogMessage(*this, text);
}

void Database_t::LogMessage(const std::string& text) {
    AddLogMessage(*this, text);
}

void RollbackAfterFailure(DatabaseIntf_t& database, const Transaction_t& transaction) noexcept {
    try {
        database.RollbackTransaction(transaction);
    } catch (const SqlException_t&) {
    }
}

}  // namespace sql
