/*
 * Hands out connections to one database file after bringing its schema up to date. Connection()
 * keeps a shared one and NewConnection() makes separate ones; the first request runs
 * PerformDatabaseCheck, which turns the state of the file into a status, the status into an
 * action, and carries that out in a transaction. CreateDatabase prepares each plain connection,
 * including the short-lived ones used for checks. The public methods call one another while
 * holding mLock, so the lock must allow the same thread to enter again.
 */
#include "SQL/db_manager.h"

#include <memory>

#include "SQL/error.h"
#include "SQL/journaling_database.h"
#include "SQL/query.h"
#include "WIN/debug_server.h"
#include "base/string.h"
#include "plat/utf8.h"

namespace sql {

namespace {

// The text follows the class name directly, so callers begin it with a colon or two.
void Trace(const std::string& text) {
    win::DebugServer().PrintStr(("sql::DBManager_t" + text + "\n").c_str());
}

const char* TruthText(bool value) {
    return value ? "true" : "false";
}

}  // namespace

std::string DBManager_t::DatabaseStatus_t::GetString() const {
    switch (problem) {
        case None:
            return "Database OK";
        case VersionTableEmpty:
            return "Version table empty";
        case LaterVersion:
            return "User has later version";
        case NoCriticalTable:
            return "Has version table but no critical table";
        default:
            return "Unknown Problem";
    }
}

glo::SmartPtr_t<DatabaseIntf_t> DBManager_t::Connection() {
    const win::SmartCriticalSection_t lock(mLock);
    if (!mConnection) {
        // The lock covers making and handing out the connection, not its use by the callers.
        mConnection = NewConnection(IsJournalingAllowed()).Release();
    }
    return mConnection;
}

glo::AutoPtr<DatabaseIntf_t> DBManager_t::NewConnection(bool journaling) {
    const win::SmartCriticalSection_t lock(mLock);
    Trace("::NewConnection start");
    Trace(std::string("::NewConnection mHasDatabaseBeenChecked = ") +
          TruthText(mHasDatabaseBeenChecked));
    bool wasUpgraded = false;
    if (!mHasDatabaseBeenChecked) {
        wasUpgraded = PerformDatabaseCheck();
        Trace(std::string("::NewConnection theDatabaseWasUpgraded = ") + TruthText(wasUpgraded));
        // Set after the check has returned: when that throws, the next request checks the file
        // again.
        mHasDatabaseBeenChecked = true;
    }
    const std::string kind = journaling ? "Journaling" : "Regular";
    Trace("::NewConnection Start Create New " + kind + " Database");
    auto connection = journaling ? CreateJournalingDatabase(wasUpgraded) : CreateRegularDatabase();
    Trace("::NewConnection End Create New " + kind + " Database");
    return connection;
}

void DBManager_t::Close() {
    const win::SmartCriticalSection_t lock(mLock);
    ResetConnection();
}

void DBManager_t::ResetConnection() {
    Trace(": Start ResetConnection");
    // Drops just the manager's reference; callers that still hold the connection keep it open.
    mConnection.Set(nullptr);
    mHasDatabaseBeenChecked = false;
    Trace(": Done ResetConnection");
}

void DBManager_t::EnsureVersionIsSet() const {
    // Reached when a derived class has left mLatestVersion at its initial 0.
    if (mLatestVersion < 1) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
}

bool DBManager_t::PerformDatabaseCheck() {
    const win::SmartCriticalSection_t lock(mLock);
    EnsureVersionIsSet();
    const auto connection = CreateDatabase(DatabasePath());
    // This first look takes no write lock, so opening a current file does not hold up other
    // programs.
    if (!NeededUpgrade(*connection).upgrade) {
        return false;
    }
    // Another program may have seen the same: whoever comes second finds the work done.
    connection->ExecuteBatch("begin immediate");
    // The first answer may be out of date by now. With the write lock held, this one stays true
    // until the commit.
    if (const UpgradeAction_t action = NeededUpgrade(*connection); action.upgrade) {
        PerformDatabaseUpgrade(*connection, action);
    }
    // Not reached when the upgrade throws; the connection is then destroyed, and closing it makes
    // SQLite roll back.
    connection->ExecuteBatch("commit");
    // Also the result when the second look found that another program had done the upgrade.
    return true;
}

DBManager_t::Outcome_t DBManager_t::EnsureDatabaseIsCurrent() {
    const win::SmartCriticalSection_t lock(mLock);
    EnsureVersionIsSet();
    const DatabaseStatus_t status = GetDatabaseStatus();
    // A problem with the file is returned as a message here, where NeededUpgrade would throw. A
    // failure during the upgrade itself still throws.
    if (status.problem != DatabaseStatus_t::None) {
        return {false, plat::ReadableWide(GetDebugDetails(status))};
    }
    PerformDatabaseCheck();
    return {true, {}};
}

void DBManager_t::ForceDatabaseRebuild() {
    const win::SmartCriticalSection_t lock(mLock);
    EnsureVersionIsSet();
    // Skips the status, so even a file that is otherwise refused is rebuilt. UpgradeDatabase is
    // told version 0 although tables may exist, and has to cope with them.
    PerformDatabaseUpgrade(*CreateDatabase(DatabasePath()), {true, 0, true});
}

DBManager_t::UpgradeAction_t DBManager_t::NeededUpgrade(DatabaseIntf_t& connection) {
    const DatabaseStatus_t status = GetDatabaseStatus(connection);
    if (status.problem != DatabaseStatus_t::None) {
        ThrowOpenException(__FILE__, __LINE__, GetDebugDetails(status));
    }
    return GetUpgradeAction(status);
}

DBManager_t::DatabaseStatus_t DBManager_t::GetDatabaseStatus() {
    return GetDatabaseStatus(DatabasePath());
}

DBManager_t::DatabaseStatus_t DBManager_t::GetDatabaseStatus(const std::wstring& path) {
    const win::SmartCriticalSection_t lock(mLock);
    return GetDatabaseStatus(*CreateDatabase(path));
}

DBManager_t::DatabaseStatus_t DBManager_t::GetDatabaseStatus(DatabaseIntf_t& connection) {
    const win::SmartCriticalSection_t lock(mLock);
    // In this order: another program may be making both tables, and they appear together.
    const bool isVersioned = connection.IsTablePresent(VersionTableName());
    const bool isCritical = connection.IsTablePresent(mCriticalTable);
    if (!isVersioned) {
        // No version table is not a problem: the file is either new or has a schema without a
        // version, and isCritical tells which.
        return {DatabaseStatus_t::None, std::nullopt, isCritical};
    }
    if (!isCritical) {
        return {DatabaseStatus_t::NoCriticalTable, 0, false};
    }
    const auto query = connection.MakeQuery("select VersionNumber from " + VersionTableName());
    if (!query->GotoNextRow()) {
        return {DatabaseStatus_t::VersionTableEmpty, 0, false};
    }
    // A null in the column counts as version 1.
    const int version = query->GetInt("VersionNumber", 1);
    if (version < 0) {  // no program writes that, so it is as good as none
        return {DatabaseStatus_t::VersionTableEmpty, 0, false};
    }
    // With 5 as the latest version, a file at 6 is refused, since this code can't know its schema.
    if (version > mLatestVersion) {
        return {DatabaseStatus_t::LaterVersion, 0, false};
    }
    return {DatabaseStatus_t::None, version, true};
}

std::string DBManager_t::GetDebugDetails(const DatabaseStatus_t& status) const {
    const std::string version =
        status.userVersion ? std::to_string(*status.userVersion) : "Unknown";
    return "Sqlite database problem\nDatabaseName:" + mDatabaseName +
           "\nDatabasePath:" + plat::ReadableUtf8(DatabasePath()) + "\nUserVersion:" + version +
           "\nLatestVersion:" + std::to_string(mLatestVersion) + "\nProblem:" + status.GetString() +
           "\n";
}

DBManager_t::UpgradeAction_t DBManager_t::GetUpgradeAction(const DatabaseStatus_t& status) const {
    // With 5 as the latest version: a file at 3 gives upgrade from 3 and keeps its version table;
    // one at 5 needs nothing; a critical table without a version counts as 1, an empty file as 0,
    // and both get a version table.
    const bool isOurs = status.userVersion && status.isCriticalTablePresent;
    return {!isOurs || *status.userVersion < mLatestVersion,
            status.isCriticalTablePresent ? status.userVersion.value_or(1) : 0,
            !status.userVersion.has_value()};
}

void DBManager_t::PerformDatabaseUpgrade(DatabaseIntf_t& connection,
                                         const UpgradeAction_t& action) {
    // The schema and its version number change in one transaction, so the number can't run ahead
    // of the tables. Both hooks run inside it, and an exception from either undoes the upgrade.
    InTransaction(connection, [&] {
        OnUpgradeStarting(connection);
        UpgradeDatabase(connection, action.fromVersion);
        connection.ExecuteBatch(action.createVersionTable ? GetSqlToCreateVersionTable()
                                                          : GetSqlToUpdateVersionTable());
        OnUpgradeComplete(connection);
    });
}

glo::AutoPtr<Database_t> DBManager_t::CreateDatabase(const std::wstring& path) {
    auto connection = std::make_unique<Database_t>(path);
    InitializeDatabase(*connection);
    return connection;
}

void DBManager_t::InitializeDatabase(DatabaseIntf_t& connection) {
    // No transaction is open yet, which matters because SQLite ignores the foreign key setting
    // inside one.
    connection.SetForeignKeysPragma(mForeignKeys);
    connection.SetRecursiveTriggersPragma(mRecursiveTriggers);
    if (mEncryptionKey) {
        connection.SetEncryptionKeyPragma(*mEncryptionKey);
    }
    OnInitialOpening(connection);
}

glo::AutoPtr<DatabaseIntf_t> DBManager_t::CreateRegularDatabase() {
    return CreateDatabase(DatabasePath());
}

glo::AutoPtr<DatabaseIntf_t> DBManager_t::CreateJournalingDatabase(bool rebuild) {
    auto connection = std::make_unique<JournalingDatabase_t>(CreateDatabase(DatabasePath()));
    // Null, as the base class returns it, leaves the connection without any journaled tables.
    if (const auto tables = GetJournalingTables(*connection)) {
        connection->AddJournaling(*tables, mDatabaseName, rebuild);
    }
    return connection;
}

std::string DBManager_t::GetSqlToCreateVersionTable() const {
    const std::string table = VersionTableName();
    // Dropping the old table first leaves exactly one row, also in a forced rebuild. The name goes
    // into the SQL without quotes, so mDatabaseName must be fit to begin an identifier.
    return "drop table if exists " + table + ";create table if not exists " + table +
           " ( VersionNumber int not null );Insert into " + table + " (VersionNumber) values (" +
           std::to_string(mLatestVersion) + ");";
}

std::string DBManager_t::GetSqlToUpdateVersionTable() const {
    // Needs no condition, as the table holds one row. An empty table would stay empty, but
    // GetDatabaseStatus reports that as a problem before an upgrade gets here.
    return "update " + VersionTableName() +
           " set VersionNumber = " + std::to_string(mLatestVersion) + ";";
}

}  // namespace sql
