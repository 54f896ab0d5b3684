#pragma once

#include <optional>
#include <string>
#include <vector>

#include "SQL/database.h"
#include "WIN/lock.h"

namespace sql {

// Owns one database file whose schema has a version.
//
// Before it hands out the first connection it checks the file: it makes the schema in a new one,
// upgrades an older one, and refuses one that is damaged or newer than this code with
// SqlOpenException_t. An upgrade happens as a whole or not at all, and once when several programs
// come at the same time. A database derives from it and fills the protected members in its
// constructor. Any thread may ask; those who share the connection take turns in using it.
class DBManager_t {
public:
    virtual glo::SmartPtr_t<DatabaseIntf_t> Connection();  // the shared one
    virtual glo::AutoPtr<DatabaseIntf_t> NewConnection(bool journaling);
    virtual ~DBManager_t() = default;

    // Lets go of the shared connection. The next one looks at the file again.
    void Close();

    struct DatabaseStatus_t {
        enum Problem_t : int {
            None = 0,
            VersionTableEmpty = 1,
            LaterVersion = 2,
            NoCriticalTable = 3
        };
        int problem = None;
        std::optional<int> userVersion;
        bool isCriticalTablePresent = false;
        std::string GetString() const;
    };
    struct UpgradeAction_t {
        bool upgrade;
        int fromVersion;
        bool createVersionTable;
    };
    struct Outcome_t {
        bool success;
        std::wstring message;
    };

    bool PerformDatabaseCheck();  // true when it upgraded the file
    Outcome_t EnsureDatabaseIsCurrent();
    void ForceDatabaseRebuild();
    DatabaseStatus_t GetDatabaseStatus();
    DatabaseStatus_t GetDatabaseStatus(const std::wstring& path);
    DatabaseStatus_t GetDatabaseStatus(DatabaseIntf_t& connection);
    std::string GetDebugDetails(const DatabaseStatus_t& status) const;
    UpgradeAction_t GetUpgradeAction(const DatabaseStatus_t& status) const;

protected:
    virtual std::wstring DatabasePath() const = 0;
    // Brings the schema from that version (0: there is nothing yet) to the latest.
    virtual void UpgradeDatabase(DatabaseIntf_t& connection, int fromVersion) = 0;
    virtual void OnUpgradeStarting(DatabaseIntf_t& /*connection*/) {}
    virtual void OnUpgradeComplete(DatabaseIntf_t& /*connection*/) {}
    virtual void OnInitialOpening(DatabaseIntf_t& /*connection*/) {}  // of every connection
    virtual bool IsJournalingAllowed() const { return false; }
    virtual glo::AutoPtr<std::vector<std::string>> GetJournalingTables(
        DatabaseIntf_t& /*connection*/) {
        return {};
    }

    std::string mDatabaseName;   // prefix of the tables that this class keeps
    std::string mCriticalTable;  // its presence shows that the schema exists
    int mLatestVersion = 0;      // that this code writes; at least 1
    bool mRecursiveTriggers = false;
    bool mForeignKeys = false;
    std::optional<std::string> mEncryptionKey;

private:
    void ResetConnection();
    void EnsureVersionIsSet() const;
    UpgradeAction_t NeededUpgrade(DatabaseIntf_t& connection);  // throws for a file with a problem
    void PerformDatabaseUpgrade(DatabaseIntf_t& connection, const UpgradeAction_t& action);
    glo::AutoPtr<Database_t> CreateDatabase(const std::wstring& path);
    glo::AutoPtr<DatabaseIntf_t> CreateRegularDatabase();
    glo::AutoPtr<DatabaseIntf_t> CreateJournalingDatabase(bool rebuild);
    void InitializeDatabase(DatabaseIntf_t& connection);
    std::string VersionTableName() const { return mDatabaseName + "DatabaseVersion"; }
    std::string GetSqlToCreateVersionTable() const;
    std::string GetSqlToUpdateVersionTable() const;

    glo::SmartPtr_t<DatabaseIntf_t> mConnection;
    bool mHasDatabaseBeenChecked = false;
    win::CriticalSection_t mLock;
};

}  // namespace sql
