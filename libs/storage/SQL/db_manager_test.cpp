#include "SQL/db_manager.h"

#include <gtest/gtest.h>

#include <thread>

#include "SQL/error.h"
#include "SQL/journaling_database.h"
#include "SQL/query.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

class Manager_t : public sql::DBManager_t {
public:
    explicit Manager_t(int version) {
        mDatabaseName = "Test";
        mCriticalTable = "t";
        mLatestVersion = version;
    }
    std::vector<int> upgradedFrom;
    bool fails = false;

protected:
    std::wstring DatabasePath() const override {
        return base::string::StrToWStr(plat::fs::Folder(plat::fs::Place::Home) + "/versions.db");
    }
    void UpgradeDatabase(sql::DatabaseIntf_t& connection, int fromVersion) override {
        upgradedFrom.push_back(fromVersion);
        connection.ExecuteBatch("create table if not exists t (a); insert into t values (1);");
        if (fails) {
            connection.ExecuteBatch("nonsense");
        }
    }
};

int RowCount(sql::DatabaseIntf_t& connection) {
    const auto query = connection.MakeQuery("select count(*) from t");
    query->GotoNextRow();
    return query->GetInt(0);
}

TEST(DBManager, MakesAndUpgradesTheSchemaOnce) {
    Manager_t first(1);
    const auto connection = first.Connection();
    EXPECT_EQ(connection, first.Connection());
    first.Close();
    first.Connection();
    EXPECT_EQ(std::vector<int>{0}, first.upgradedFrom);

    Manager_t failing(2);
    failing.fails = true;
    EXPECT_THROW(failing.Connection(), sql::SqlException_t);
    EXPECT_EQ(1, RowCount(*connection));  // all or nothing

    Manager_t second(2);
    second.Connection();
    EXPECT_EQ(std::vector<int>{1}, second.upgradedFrom);
    EXPECT_THROW(first.PerformDatabaseCheck(), sql::SqlOpenException_t);  // newer than the code
}

TEST(DBManager, MakesTheSchemaOnceForSeveralPrograms) {
    std::vector<std::thread> programs;
    for (int i = 0; i < 8; ++i) {
        programs.emplace_back([] { EXPECT_NO_THROW(Manager_t(1).Connection()); });
    }
    for (std::thread& program : programs) {
        program.join();
    }
    EXPECT_EQ(1, RowCount(*Manager_t(1).Connection()));
}

TEST(DBManager, TellsWhatIsWrongWithAFile) {
    Manager_t manager(3);
    const auto connection = manager.Connection();
    const struct {
        const char* sql;
        const char* problem;
    } cases[] = {
        {"update TestDatabaseVersion set VersionNumber = 4", "User has later version"},
        {"delete from TestDatabaseVersion", "Version table empty"},
        {"drop table t", "Has version table but no critical table"},
    };
    for (const auto& c : cases) {
        connection->ExecuteBatch(c.sql);
        const std::string details = manager.GetDebugDetails(manager.GetDatabaseStatus());
        EXPECT_TRUE(details.ends_with(
            "\nUserVersion:0\nLatestVersion:3\nProblem:" + std::string(c.problem) + "\n"))
            << details;
        EXPECT_FALSE(manager.EnsureDatabaseIsCurrent().success);
    }
    connection->ExecuteBatch("drop table TestDatabaseVersion; create table t (a)");
    EXPECT_TRUE(manager.PerformDatabaseCheck());  // counts as version 1
    EXPECT_EQ((std::vector<int>{0, 1}), manager.upgradedFrom);

    connection->ExecuteBatch("delete from TestDatabaseVersion");
    manager.ForceDatabaseRebuild();
    EXPECT_EQ((std::vector<int>{0, 1, 0}), manager.upgradedFrom);
    EXPECT_TRUE(manager.EnsureDatabaseIsCurrent().success);
}

TEST(DBManager, UndoesChangesOfColumnsThatAnUpgradeHasAdded) {
    struct Journalled_t : Manager_t {
        using Manager_t::Manager_t;
        bool IsJournalingAllowed() const override { return true; }
        glo::AutoPtr<std::vector<std::string>> GetJournalingTables(sql::DatabaseIntf_t&) override {
            return std::make_unique<std::vector<std::string>>(1, "t");
        }
        void UpgradeDatabase(sql::DatabaseIntf_t& connection, int fromVersion) override {
            if (fromVersion == 0) {
                Manager_t::UpgradeDatabase(connection, fromVersion);
            } else {
                connection.ExecuteBatch("alter table t add column added default 'old'");
            }
        }
    };
    Journalled_t(1).Connection();
    const auto connection = Journalled_t(2).Connection();
    connection->Execute("update t set added = 'new'");
    dynamic_cast<sql::JournalingDatabase_t&>(*connection).Undo();
    const auto query = connection->MakeQuery("select added from t");
    ASSERT_TRUE(query->GotoNextRow());
    EXPECT_EQ("old", query->GetNarrowString("added"));
}

}  // namespace
