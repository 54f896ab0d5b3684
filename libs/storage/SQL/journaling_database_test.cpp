#include "SQL/journaling_database.h"

#include <gtest/gtest.h>

#include "SQL/error.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

class Journal : public testing::Test {
protected:
    Journal() : mDatabase(MakeDatabase()) { mDatabase.AddJournaling({"t"}, "Test", true); }
    static glo::AutoPtr<sql::Database_t> MakeDatabase() {
        auto database = std::make_unique<sql::Database_t>(
            base::string::StrToWStr(plat::fs::Folder(plat::fs::Place::Home) + "/journal.db"));
        database->ExecuteBatch(
            "create table t (id integer primary key, text); insert into t values (1, 'it''s'), (2, "
            "null);");
        return database;
    }
    std::string Rows() {
        const auto query =
            mDatabase.MakeQuery("select id || coalesce(text, '-') as r from t order by id");
        std::string rows;
        while (query->GotoNextRow()) {
            rows += query->GetNarrowString("r") + " ";
        }
        return rows;
    }
    sql::JournalingDatabase_t mDatabase;
};

TEST_F(Journal, UndoesAndRedoesEveryKindOfChange) {
    for (const char* change : {"insert into t values (7, 'x')", "update t set text = 'y'",
                               "delete from t", "update t set id = id + 10"}) {
        SCOPED_TRACE(change);
        mDatabase.ExecuteBatch(change);
        const std::string changed = Rows();
        mDatabase.Undo();
        EXPECT_EQ("1it's 2- ", Rows());
        mDatabase.Redo();
        EXPECT_EQ(changed, Rows());
        mDatabase.Undo();
        EXPECT_EQ("1it's 2- ", Rows());
    }
}

TEST_F(Journal, TakesATransactionAsOneStep) {
    const auto transaction = mDatabase.BeginTransaction();
    for (int i = 10; i < 130; ++i) {
        mDatabase.Execute("insert into t values (" + std::to_string(i) + ", null)");
    }
    mDatabase.CommitTransaction(transaction);
    mDatabase.RollbackTransaction([&] {
        const auto dropped = mDatabase.BeginTransaction();
        mDatabase.Execute("delete from t");
        return dropped;
    }());
    EXPECT_TRUE(mDatabase.CanUndo());
    mDatabase.Undo();
    EXPECT_EQ("1it's 2- ", Rows());
    EXPECT_FALSE(mDatabase.CanUndo());
}

TEST_F(Journal, ANewChangeEndsWhatCouldBeRedone) {
    mDatabase.Execute("delete from t where id = 1");
    mDatabase.Undo();
    mDatabase.Execute("delete from t where id = 99");
    EXPECT_TRUE(mDatabase.CanRedo());
    mDatabase.Execute("delete from t where id = 2");
    EXPECT_FALSE(mDatabase.CanRedo());
}

TEST_F(Journal, WorksWithoutOneWhenATableIsMissing) {
    sql::JournalingDatabase_t database(std::make_unique<sql::Database_t>(mDatabase.DatabaseName()));
    database.AddJournaling({"t", "missing"}, "Other", true);
    database.Execute("delete from t");
    sql::InTransaction(database, [&] { database.ExecuteBatch("insert into t values (3, 'x')"); });
    EXPECT_FALSE(database.CanUndo());
    database.Undo();
    database.ResetJournaling();
    EXPECT_EQ("3x ", Rows());
}

}  // namespace
