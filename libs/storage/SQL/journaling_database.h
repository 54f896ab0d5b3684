#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "SQL/database.h"
#include "SQL/query.h"

namespace sql {

class JournalingDatabase_t;

// Keeps one page of the journal open. What is done meanwhile is undone together.
class JournalPage_t : public glo::NonCopyable_t {
public:
    explicit JournalPage_t(JournalingDatabase_t& database) : mDatabase(database) {}
    ~JournalPage_t();

private:
    JournalingDatabase_t& mDatabase;
};

// A connection with undo and redo.
//
// Temporary triggers write the statement that reverses each change of a row to a temporary table,
// under the number of the current page. To undo a page is to run its statements, newest first; that
// run is journalled on a new page, which is the one to redo. A new change ends what could be
// redone.
class JournalingDatabase_t : public DatabaseIntf_t {
public:
    explicit JournalingDatabase_t(glo::AutoPtr<Database_t> database);

    glo::AutoPtr<Query_t> MakeQuery(const std::string& sql) override;
    int Execute(const std::string& sql) override;
    int Execute(const std::string& sql, std::int64_t& lastRowId) override;
    void ExecuteBatch(const std::string& sql) override;
    Transaction_t BeginTransaction() override;
    void CommitTransaction(const Transaction_t& transaction) override;
    void RollbackTransaction(const Transaction_t& transaction) override;
    bool IsTablePresent(const std::string& name) override;
    const std::wstring& DatabaseName() const override;
    void SetForeignKeysPragma(bool on) override;
    void SetRecursiveTriggersPragma(bool on) override;
    void SetEncryptionKeyPragma(const std::string& key) override;
    void LogMessage(const std::wstring& text) override;
    void LogMessage(const std::string& text) override;

    // Begins to journal the tables. The triggers' text is kept in a table whose name begins with
    // the prefix, and made anew when asked for. When it does not run, because a table is missing
    // for example, the connection works without a journal: nothing can be undone.
    void AddJournaling(const std::vector<std::string>& tables, const std::string& prefix,
                       bool rebuild);

    void Undo();
    void Redo();
    bool CanUndo();
    bool CanRedo() const { return !mRedo.empty(); }
    void ResetJournaling();
    void ClearRedoStack() { mRedo.clear(); }

    glo::AutoPtr<JournalPage_t> OpenJournalPage();
    void CloseJournalPage();

    // Runs a change on a page of its own, or on the one that is open.
    template <typename Change>
    auto Journalled(Change change) {
        const SmartRedoStackClearer_t clearer(*this);
        const auto page = OpenJournalPage();
        return change();
    }

private:
    // Empties the redo stack at its end when the journal has grown since.
    class SmartRedoStackClearer_t {
    public:
        explicit SmartRedoStackClearer_t(JournalingDatabase_t& database);
        ~SmartRedoStackClearer_t();

    private:
        JournalingDatabase_t& mDatabase;
        std::optional<std::int64_t> mPosition;
    };

    std::string JournalingSql(const std::vector<std::string>& tables, const std::string& prefix,
                              bool rebuild);
    std::string CreateJournalingSql(const std::vector<std::string>& tables);
    int SetNewPage();
    std::optional<std::int64_t> GetCurrentJournalEntryPosition();
    std::optional<int> FindPageToUndo(bool pop);
    std::vector<std::string> StatementsOf(int page);  // that reverse its changes, newest first
    bool RunJournalingSqlForPage(int page);           // false when nothing was reversed
    void RunJournalingSqlStatements(const std::vector<std::string>& statements);

    glo::AutoPtr<Database_t> mDatabase;
    bool mIsJournalling = false;
    int mPage = 1;
    int mDepth = 0;  // of open pages
    std::vector<int> mUndo;
    std::vector<int> mRedo;
    std::vector<glo::AutoPtr<JournalPage_t>> mTransactions;
};

// A statement whose changes are journalled.
class JournalingQuery_t : public Query_t {
public:
    JournalingQuery_t(JournalingDatabase_t& journal, Database_t& database, const std::string& sql)
        : Query_t(database, sql), mJournal(journal) {}
    int Execute() override;
    int Execute(std::int64_t& lastRowId) override;

private:
    JournalingDatabase_t& mJournal;
};

}  // namespace sql
