/*
 * Builds small SQLite databases for tests and hands them to a host, so that lookups run on real
 * files. Add writes the tables and the metadata through a connection of its own and then has the
 * host open the same path; AddTolls puts a toll edition on top of that.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "UNT/core/math/dates.h"
#include "UNT/side/sql/query.h"
#include "support/folder_host.h"
#include "support/test_folder.h"

namespace unt::testing {

// For tests only: a host with databases, which lie in a folder as `db1`, `db2` and so on.
class DatabaseFolder_t : public TestFolder_t {
protected:
    mdb::SharedSqlFile_t Add(int databaseClass, std::vector<std::string> statements,
                             const std::string& created = "2020-1-1 0:0:0") {
        const std::string path = Narrow(mFolder) + "db" + std::to_string(++mCount);
        mdb::SqlFile_t file(path);
        EXPECT_TRUE(file.Open(sql_mode::gcReadWrite | sql_mode::gcCreate));
        // Small pages leave few unused bytes for damage to be wasted on.
        statements.insert(statements.begin(),
                          {"PRAGMA page_size = 512", "PRAGMA synchronous = OFF"});
        // The metadata makes a table of one row, from which the host's copy learns its class. The
        // text of created goes between quotes as it is, so it can't contain one.
        statements.push_back(
            "CREATE TABLE brelko_metadata AS SELECT 1 schema_version, 'Ours' copyright, '" +
            created + "' create_timestamp, " + std::to_string(databaseClass) + " database_class");
        for (const std::string& statement : statements) {
            EXPECT_EQ(Status_t::Ok, Query_t(file.DatabaseHandle(), statement.c_str()).Run())
                << statement;
        }
        return mHost.AddDatabase(path, sql_mode::gcReadWrite);
    }

    // The fees are rows for VALUES, such as "(7, 250, 480, 600)": toll 7 costs 250 from minute 480
    // up to, but not including, 600. The default DayMask 64 is bit 6, the bit ReadFee tests when
    // the day of the week is 6.
    void AddTolls(const std::string& created, const std::string& fees) {
        Add(12,
            {"CREATE TABLE DTFMetaData AS SELECT 978 Currency, 0 MinLat, 0 MinLon, 9 MaxLat, 9 "
             "MaxLon, '2020-1-1 0:0:0' ValidStart, '2020-05-01 12:00:00' ValidEnd",
             "CREATE TABLE FeeData(TollId, FeeData, Start_Time, End_Time, DayMask DEFAULT 64, "
             "Vehicle_type DEFAULT 0)",
             "INSERT INTO FeeData(TollId, FeeData, Start_Time, End_Time) VALUES" + fees},
            created);
    }

    // The day on which the validity in AddTolls ends: a trip at 12:00:00 is still covered, one at
    // 12:00:01 is not.
    static constexpr date_type cFriday{5, 1, 2020};
    FolderHost_t mHost{FolderHost_t::Files_t()};
    int mCount = 0;
};

}  // namespace unt::testing
