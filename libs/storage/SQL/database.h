#pragma once

#include <cstdint>
#include <string>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

struct sqlite3;

namespace sql {

class Query_t;

// The name of an open transaction, unique within the process.
class Transaction_t {
public:
    Transaction_t();
    const std::string& Name() const { return mName; }

private:
    std::string mName;
};

// A connection to a database file. It is used by one thread at a time; another process or
// connection that holds the file delays a statement by ten seconds at most.
//
// Transactions nest. Each is committed or rolled back once, the inner ones first.
class DatabaseIntf_t : public glo::RefCounter_t, public glo::NonCopyable_t {
public:
    virtual glo::AutoPtr<Query_t> MakeQuery(const std::string& sql) = 0;
    // Runs one statement and gives the number of rows that it changed.
    virtual int Execute(const std::string& sql) = 0;
    virtual int Execute(const std::string& sql, std::int64_t& lastRowId) = 0;
    virtual void ExecuteBatch(const std::string& sql) = 0;  // any number of statements

    virtual Transaction_t BeginTransaction() = 0;
    virtual void CommitTransaction(const Transaction_t& transaction) = 0;
    virtual void RollbackTransaction(const Transaction_t& transaction) = 0;

    virtual bool IsTablePresent(const std::string& name) = 0;  // neither views nor temporary tables
    virtual const std::wstring& DatabaseName() const = 0;      // its path

    virtual void SetForeignKeysPragma(bool on) = 0;
    virtual void SetRecursiveTriggersPragma(bool on) = 0;
    // Call it before any statement reads the file.
    virtual void SetEncryptionKeyPragma(const std::string& key) = 0;

    // Adds a row to the table LogMessages, which the database must have.
    virtual void LogMessage(const std::wstring& text) = 0;
    virtual void LogMessage(const std::string& text) = 0;
};

// The plain connection. The file is opened, and made when missing, by the first statement.
class Database_t : public DatabaseIntf_t {
public:
    explicit Database_t(const std::wstring& path) : mPath(path) {}
    ~Database_t() override;

    glo::AutoPtr<Query_t> MakeQuery(const std::string& sql) override;
    int Execute(const std::string& sql) override;
    int Execute(const std::string& sql, std::int64_t& lastRowId) override;
    void ExecuteBatch(const std::string& sql) override;
    Transaction_t BeginTransaction() override;
    void CommitTransaction(const Transaction_t& transaction) override;
    void RollbackTransaction(const Transaction_t& transaction) override;
    bool IsTablePresent(const std::string& name) override;
    const std::wstring& DatabaseName() const override { return mPath; }
    void SetForeignKeysPragma(bool on) override;
    void SetRecursiveTriggersPragma(bool on) override;
    void SetEncryptionKeyPragma(const std::string& key) override;
    void LogMessage(const std::wstring& text) override;
    void LogMessage(const std::string& text) override;

    sqlite3* GetConnection();                    // opens the file when it is not open
    sqlite3* Handle() const { return mHandle; }  // null before

private:
    const std::wstring mPath;
    sqlite3* mHandle = nullptr;
};

// Never throws: the engine may have taken back everything by itself, when the disk is full for
// example, and it's the first failure that matters.
void RollbackAfterFailure(DatabaseIntf_t& database, const Transaction_t& transaction) noexcept;

// Does the work in a transaction: all of it, or nothing when it throws.
template <typename Work>
void InTransaction(DatabaseIntf_t& database, Work work) {
    const Transaction_t transaction = database.BeginTransaction();
    try {
        work();
        database.CommitTransaction(transaction);
    } catch (...) {
        RollbackAfterFailure(database, transaction);
        throw;
    }
}

}  // namespace sql
