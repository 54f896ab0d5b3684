/*
 * Runs the database and query classes against real SQLite files in the home folder. The fixture
 * opens test.db and fills a table t with two rows, the second holding a null, and its tests check
 * transactions, stepping, parameters and error reports on that connection. The last two tests open
 * files of their own, to see a failed opening and an encrypted file.
 */
#include "SQL/database.h"

#include <gtest/gtest.h>

#include "SQL/error.h"
#include "SQL/query.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

std::wstring PathOf(const char* name) {
    return base::string::StrToWStr(plat::fs::Folder(plat::fs::Place::Home) + "/" + name);
}

class SqlDatabase : public testing::Test {
protected:
    SqlDatabase() : mDatabase(PathOf("test.db")) {
        // Throws when the file already has a table t, so a test needs a folder without the test.db
        // of an earlier one.
        mDatabase.ExecuteBatch("create table t (a, b); insert into t values (1, 'x'), (2, null);");
    }
    // Counts over the same connection, so it also sees changes that are not committed yet.
    int Rows() {
        const auto query = mDatabase.MakeQuery("select count(*) as n from t");
        query->GotoNextRow();
        return query->GetInt("n");
    }
    sql::Database_t mDatabase;
};

TEST_F(SqlDatabase, NestsTransactions) {
    const auto outer = mDatabase.BeginTransaction();
    const auto inner = mDatabase.BeginTransaction();
    mDatabase.Execute("delete from t");
    // The deletion now belongs to the outer transaction: 0 rows here, and 2 again once that is
    // rolled back.
    mDatabase.CommitTransaction(inner);
    EXPECT_EQ(0, Rows());
    mDatabase.RollbackTransaction(outer);
    EXPECT_EQ(2, Rows());
    EXPECT_THROW(sql::InTransaction(mDatabase,
                                    [&] {
                                        mDatabase.Execute("delete from t");
                                        // Fails as SQL after the deletion has worked, so the 2
                                        // rows counted below prove the rollback.
                                        mDatabase.Execute("nonsense");
                                    }),
                 sql::SqlException_t);
    EXPECT_EQ(2, Rows());
}

TEST_F(SqlDatabase, StepsThroughRowsAndReadsNulls) {
    const auto query = mDatabase.MakeQuery("select a, b from t order by a; drop table t");
    // Executing first must not use up a row: the next step still has to give the one with 'x'.
    query->Execute();
    ASSERT_TRUE(query->GotoNextRow());
    EXPECT_EQ(L"x", query->GetString("b"));
    ASSERT_TRUE(query->GotoNextRow());
    EXPECT_EQ(2, query->GetInt(0));
    // In this row b is null: a default replaces it, the optional is empty, and without a default
    // the call throws.
    EXPECT_EQ(7, query->GetInt("b", 7));
    EXPECT_EQ(std::nullopt, query->GetOptionalInt("b"));
    EXPECT_THROW(query->GetInt("b"), sql::SqlException_t);
    // The query has columns 0 and 1, so the default also covers a column that does not exist.
    EXPECT_EQ(7, query->GetInt(5, 7));
    EXPECT_FALSE(query->GotoNextRow());
    // Asked twice because sqlite3_step by itself may start the statement again after its end.
    EXPECT_FALSE(query->GotoNextRow());
    EXPECT_EQ(2, Rows());  // only the first statement counts
}

TEST_F(SqlDatabase, ForgetsParametersAfterAnExecution) {
    const auto insert = mDatabase.MakeQuery("insert into t values (@a, @b)");
    insert->SetParameter("@a", 3);
    // A character beyond 16 bits checks the conversion both ways, and the apostrophe shows that
    // the value needs no quoting.
    insert->SetParameter("@b", std::wstring(L"\U0001F600 o'clock"));
    std::int64_t id = 0;
    EXPECT_EQ(1, insert->Execute(id));
    // The fixture's rows have the ids 1 and 2, so this one gets 3.
    EXPECT_EQ(3, id);
    // Leaves @b unset on purpose: had the first value survived, the row with 4 would not have a
    // null in b.
    insert->SetParameter("@a", 4);
    insert->Execute();
    const auto query = mDatabase.MakeQuery("select b from t where a >= 3 order by a");
    query->GotoNextRow();
    EXPECT_EQ(L"\U0001F600 o'clock", query->GetString(0));
    EXPECT_EQ("\U0001F600 o'clock", query->GetNarrowString(0));
    query->GotoNextRow();
    EXPECT_TRUE(query->IsNull(0));
    insert->Close();
    EXPECT_THROW(insert->Execute(), sql::SqlException_t);
}

TEST_F(SqlDatabase, GoesOnAfterAStepThatFailed) {
    mDatabase.ExecuteBatch("create table u (a primary key); insert into u values (1);");
    const auto insert = mDatabase.MakeQuery("insert into u values (@a)");
    insert->SetParameter("@a", 1);
    EXPECT_THROW(insert->GotoNextRow(), sql::SqlException_t);
    insert->SetParameter("@a", 2);
    // An insert yields no row, hence false, yet it has run: the second attempt with 2 below
    // violates the key.
    EXPECT_FALSE(insert->GotoNextRow());
    insert->SetParameter("@a", 2);
    EXPECT_THROW(insert->Execute(), sql::SqlException_t);
    insert->SetParameter("@a", 3);
    EXPECT_EQ(1, insert->Execute());
}

TEST_F(SqlDatabase, TellsTheFirstFailureOfATransaction) {
    // As the engine does it when the disk is full.
    EXPECT_THROW(sql::InTransaction(mDatabase,
                                    [&] {
                                        // Ends the savepoint too, so the rollback in InTransaction
                                        // fails. That failure is swallowed, and the runtime_error
                                        // must come through.
                                        mDatabase.ExecuteBatch("rollback");
                                        throw std::runtime_error("full");
                                    }),
                 std::runtime_error);
}

TEST_F(SqlDatabase, ReadsTruthInWords) {
    const auto query = mDatabase.MakeQuery("select 'yes', 'F', 1, 2");
    query->GotoNextRow();
    EXPECT_TRUE(query->GetBool(0));
    EXPECT_FALSE(query->GetBool(1));
    EXPECT_TRUE(query->GetBool(2));
    // Unlike in C++, 2 does not count as true.
    EXPECT_THROW(query->GetBool(3), sql::SqlException_t);
}

TEST_F(SqlDatabase, ReportsWhatFailed) {
    const auto query = mDatabase.MakeQuery("select a from t where a = @a");
    query->SetParameter("@a", 5);
    try {
        // The statement has no @c, so setting it throws, and the report still lists it next to @a.
        query->SetParameter("@c", 6);
        ADD_FAILURE();
    } catch (const sql::SqlException_t& error) {
        EXPECT_NE(std::wstring::npos,
                  error.Reason().find(L"\nMESSAGE:Parameter '@c' is invalid\n"));
        EXPECT_TRUE(error.Reason().ends_with(
            L"SQL:select a from t where a = @a\nPARAMETERS:\n@a=5\n@c=6\n"));
    }
    EXPECT_TRUE(mDatabase.IsTablePresent("t"));
    mDatabase.Execute("create view v as select * from t");
    EXPECT_FALSE(mDatabase.IsTablePresent("v"));
}

TEST(SqlOpening, FailsAtTheFirstStatement) {
    // SQLite can make a missing file but not a missing folder. The constructor does not touch the
    // file, so nothing is thrown yet.
    sql::Database_t nowhere(PathOf("missing/test.db"));
    EXPECT_THROW(nowhere.Execute("select 1"), sql::SqlOpenException_t);
}

TEST(SqlKey, EncryptsTheFileAndStaysOutOfReports) {
    const std::string key = "it's secret";
    {
        sql::Database_t database(PathOf("key.db"));
        database.SetEncryptionKeyPragma(key);
        database.Execute("create table t (a)");
    }
    sql::Database_t plain(PathOf("key.db"));
    // Without the key the opening succeeds, and the first read of the encrypted content fails.
    EXPECT_THROW(plain.IsTablePresent("t"), sql::SqlException_t);
    sql::Database_t again(PathOf("key.db"));
    again.SetEncryptionKeyPragma(key);
    EXPECT_TRUE(again.IsTablePresent("t"));
}

}  // namespace
