#include "SQL/journaling_database.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <utility>

#include "base/except.h"

namespace sql {

namespace {

constexpr char cJournalSchema[] =
    "drop table if exists JournalControl;"
    "drop table if exists JournalEntries;"
    "drop view if exists JournalEntries_vw;"
    "create temp table  if not exists  JournalControl "
    "( PageId        int, LastJournalEntryRowId INT NULL );"
    "create temp table if not exists JournalEntries "
    "( ItemId            INTEGER PRIMARY KEY AUTOINCREMENT, "
    "PageId            int, Sql               varchar );"
    "create index if not exists JournalEntries_ind1 on JournalEntries (PageId );"
    "create temp view if not exists JournalEntries_vw as "
    "select ItemId, PageId, Sql from JournalEntries;"
    "create temp trigger if not exists JournalEntries_it "
    "instead of insert on JournalEntries_vw BEGIN "
    "insert into JournalEntries ( PageId, Sql ) select PageId, new.Sql from JournalControl; "
    "update JournalControl set LastJournalEntryRowId = last_insert_rowid(); END;"
    "Delete from JournalControl;"
    "Insert into JournalControl (PageId) values (0);"
    "Delete from JournalEntries;";

std::string TriggerStart(const std::string& table, const char* ending, const char* event) {
    return "CREATE TEMP TRIGGER if not exists " + table + ending + " AFTER " + event + " ON " +
           table + " BEGIN INSERT INTO JournalEntries_vw ( Sql ) ";
}

// The triggers that write how to reverse a change of one table.
std::string TableTriggers(const std::string& table, const std::vector<std::string>& columns) {
    std::string names;
    std::string values;
    std::string assignments;
    for (const std::string& column : columns) {
        names += "," + column;
        values += " ,'||quote(old." + column + ")||'";
        assignments +=
            (assignments.empty() ? " " : ",") + column + "='||quote(old." + column + ")||'";
    }
    std::string sql;
    for (const char* ending : {"_jit", "_jut", "_jdt"}) {
        sql += "Drop trigger if exists " + table + ending + ";";
    }
    sql += TriggerStart(table, "_jit", "INSERT") + "VALUES ( 'DELETE FROM " + table +
           " WHERE rowid='||new.rowid ); END;";
    // The row is found by its new id: the change may have been one of the id.
    sql += TriggerStart(table, "_jut", "UPDATE") + "Values (  'UPDATE " + table + " set" +
           assignments + " WHERE rowid='||new.rowid ); END;";
    sql += TriggerStart(table, "_jdt", "DELETE") + "Values (  'INSERT INTO " + table + " ( rowid" +
           names + " ) values ( '||old.rowid||'" + values + " )' ); END;";
    return sql;
}

}  // namespace

JournalPage_t::~JournalPage_t() {
    mDatabase.CloseJournalPage();
}

JournalingDatabase_t::SmartRedoStackClearer_t::SmartRedoStackClearer_t(
    JournalingDatabase_t& database)
    : mDatabase(database), mPosition(database.GetCurrentJournalEntryPosition()) {}

JournalingDatabase_t::SmartRedoStackClearer_t::~SmartRedoStackClearer_t() {
    try {
        const auto position = mDatabase.GetCurrentJournalEntryPosition();
        if (mPosition && position && mPosition != position) {
            mDatabase.ClearRedoStack();
        }
    } catch (const std::exception&) {  // the change itself has succeeded
    }
}

JournalingDatabase_t::JournalingDatabase_t(glo::AutoPtr<Database_t> database)
    : mDatabase(std::move(database)) {}

glo::AutoPtr<Query_t> JournalingDatabase_t::MakeQuery(const std::string& sql) {
    return std::make_unique<JournalingQuery_t>(*this, *mDatabase, sql);
}

int JournalingDatabase_t::Execute(const std::string& sql) {
    return MakeQuery(sql)->Execute();
}

int JournalingDatabase_t::Execute(const std::string& sql, std::int64_t& lastRowId) {
    return MakeQuery(sql)->Execute(lastRowId);
}

void JournalingDatabase_t::ExecuteBatch(const std::string& sql) {
    Journalled([&] { mDatabase->ExecuteBatch(sql); });
}

Transaction_t JournalingDatabase_t::BeginTransaction() {
    auto page = OpenJournalPage();
    const Transaction_t transaction = mDatabase->BeginTransaction();
    mTransactions.push_back(std::move(page));
    return transaction;
}

void JournalingDatabase_t::CommitTransaction(const Transaction_t& transaction) {
    if (!mTransactions.empty()) {
        mTransactions.pop_back();
    }
    mDatabase->CommitTransaction(transaction);
}

void JournalingDatabase_t::RollbackTransaction(const Transaction_t& transaction) {
    if (!mTransactions.empty()) {
        mTransactions.pop_back();
    }
    mDatabase->RollbackTransaction(transaction);
}

bool JournalingDatabase_t::IsTablePresent(const std::string& name) {
    return mDatabase->IsTablePresent(name);
}

const std::wstring& JournalingDatabase_t::DatabaseName() const {
    return mDatabase->DatabaseName();
}

void JournalingDatabase_t::SetForeignKeysPragma(bool on) {
    mDatabase->SetForeignKeysPragma(on);
}

void JournalingDatabase_t::SetRecursiveTriggersPragma(bool on) {
    mDatabase->SetRecursiveTriggersPragma(on);
}

void JournalingDatabase_t::SetEncryptionKeyPragma(const std::string& key) {
    mDatabase->SetEncryptionKeyPragma(key);
}

void JournalingDatabase_t::LogMessage(const std::wstring& text) {
    mDatabase->LogMessage(text);
}

void JournalingDatabase_t::LogMessage(const std::string& text) {
    mDatabase->LogMessage(text);
}

void JournalingDatabase_t::AddJournaling(const std::vector<std::string>& tables,
                                         const std::string& prefix, bool rebuild) {
    if (tables.empty()) {
        return;
    }
    mDatabase->GetConnection();  // that one must work
    try {
        const std::string sql = JournalingSql(tables, prefix, rebuild);
        InTransaction(*mDatabase, [&] { mDatabase->ExecuteBatch(sql); });
        mIsJournalling = true;
    } catch (const base::except::Exception_t&) {  // works without a journal
    }
}

std::string JournalingDatabase_t::JournalingSql(const std::vector<std::string>& tables,
                                                const std::string& prefix, bool rebuild) {
    const std::string cache = prefix + "_UndoCacheSql";
    const bool isPresent = mDatabase->IsTablePresent(cache);
    if (isPresent && !rebuild) {
        const auto stored = mDatabase->MakeQuery("select Sql from " + cache);
        return stored->GotoNextRow() ? stored->GetNarrowString("Sql") : CreateJournalingSql(tables);
    }
    mDatabase->Execute(isPresent ? "delete from " + cache
                                 : "create table if not exists " + cache + " ( Sql varchar )");
    const std::string sql = CreateJournalingSql(tables);
    const auto store = mDatabase->MakeQuery("insert into " + cache + " (Sql) values (@Sql )");
    store->SetParameter("@Sql", sql);
    store->Execute();
    return sql;
}

std::string JournalingDatabase_t::CreateJournalingSql(const std::vector<std::string>& tables) {
    std::string sql = cJournalSchema;
    for (const std::string& table : tables) {
        sql += TableTriggers(table, *mDatabase->MakeQuery("Select * from " + table)->ColumnNames());
    }
    return sql;
}

int JournalingDatabase_t::SetNewPage() {
    ++mPage;
    const auto query = mDatabase->MakeQuery("update JournalControl set PageId = @PageId");
    query->SetParameter("@PageId", mPage);
    query->Execute();
    return mPage;
}

glo::AutoPtr<JournalPage_t> JournalingDatabase_t::OpenJournalPage() {
    if (mDepth == 0 && mIsJournalling) {
        mUndo.push_back(SetNewPage());
    }
    ++mDepth;
    return std::make_unique<JournalPage_t>(*this);
}

void JournalingDatabase_t::CloseJournalPage() {
    mDepth = std::max(mDepth - 1, 0);
}

// Asked for only while something can be redone.
std::optional<std::int64_t> JournalingDatabase_t::GetCurrentJournalEntryPosition() {
    if (mRedo.empty()) {
        return std::nullopt;
    }
    const auto query =
        mDatabase->MakeQuery("select LastJournalEntryRowId from JournalControl limit 1");
    return query->GotoNextRow() ? query->GetOptionalLong(0) : std::nullopt;
}

// Pages without entries (a rolled-back transaction leaves one) are dropped on the way.
std::optional<int> JournalingDatabase_t::FindPageToUndo(bool pop) {
    while (!mUndo.empty()) {
        const int page = mUndo.back();
        const auto query =
            mDatabase->MakeQuery("select sql from JournalEntries where PageId = @PageId limit 1");
        query->SetParameter("@PageId", page);
        const bool hasEntry = query->GotoNextRow();
        if (!hasEntry || pop) {
            mUndo.pop_back();
        }
        if (hasEntry) {
            return page;
        }
    }
    return std::nullopt;
}

std::vector<std::string> JournalingDatabase_t::StatementsOf(int page) {
    std::vector<std::string> statements;
    const auto query = mDatabase->MakeQuery(
        "select sql from JournalEntries where PageId = @Page order by ItemId Desc");
    query->SetParameter("@Page", page);
    while (query->GotoNextRow()) {
        statements.push_back(query->GetNarrowString("Sql"));
        if (statements.size() > std::numeric_limits<unsigned int>::max()) {
            throw base::except::OutOfRange_t(__FILE__, __LINE__, L"too many changes to undo");
        }
    }
    return statements;
}

bool JournalingDatabase_t::RunJournalingSqlForPage(int page) {
    const std::vector<std::string> statements = StatementsOf(page);
    if (statements.empty()) {
        return false;
    }
    try {
        InTransaction(*mDatabase, [&] { RunJournalingSqlStatements(statements); });
        return true;
    } catch (const base::except::Exception_t&) {  // nothing of the page was undone
        return false;
    }
}

void JournalingDatabase_t::RunJournalingSqlStatements(const std::vector<std::string>& statements) {
    constexpr int cBatchSize = 50;
    std::string batch;
    int count = 0;
    for (const std::string& statement : statements) {
        if (statement.empty()) {
            continue;
        }
        batch += statement + ";\n";
        if (++count % cBatchSize == 0) {
            mDatabase->ExecuteBatch(std::exchange(batch, {}));
        }
    }
    if (!batch.empty()) {
        mDatabase->ExecuteBatch(batch);
    }
}

bool JournalingDatabase_t::CanUndo() {
    return FindPageToUndo(false).has_value();
}

void JournalingDatabase_t::Undo() {
    if (const auto page = FindPageToUndo(true)) {
        const int reversed = SetNewPage();
        RunJournalingSqlForPage(*page);
        mRedo.push_back(reversed);
    }
}

void JournalingDatabase_t::Redo() {
    if (!mRedo.empty()) {
        const int page = mRedo.back();
        mRedo.pop_back();
        const int reversed = SetNewPage();
        RunJournalingSqlForPage(page);
        mUndo.push_back(reversed);
    }
}

void JournalingDatabase_t::ResetJournaling() {
    if (mIsJournalling) {
        mDatabase->ExecuteBatch("delete from JournalEntries;");
        mPage = 0;
        SetNewPage();
    }
    mDepth = 0;
    mUndo.clear();
    mRedo.clear();
}

int JournalingQuery_t::Execute() {
    return mJournal.Journalled([this] { return Query_t::Execute(); });
}

int JournalingQuery_t::Execute(std::int64_t& lastRowId) {
    return mJournal.Journalled([&] { return Query_t::Execute(lastRowId); });
}

}  // namespace sql
