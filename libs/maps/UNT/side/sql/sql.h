#pragma once

#include <cstdint>
#include <functional>

#include "UNT/core/bytes.h"

// SQLite for the engine, which sees none of its types and codes. Texts are UTF-8. Parameters and
// columns count from 0. A null statement or database is an Error, and reads as 0 or null.
namespace unt {

struct SQL_dbhndl_struct;
struct SQL_stmt_struct;

enum class SqlStatus_t { Ok, Error, Busy, Corrupt, Row, Done, Constraint, Cancelled };

namespace sql_mode {
inline constexpr std::uint32_t gcReadOnly = 0, gcReadWrite = 2, gcCreate = 4;
}

SqlStatus_t SQL_open_utf8_real(const char* path, SQL_dbhndl_struct*& db, std::uint32_t mode);
SqlStatus_t SQL_close_real(SQL_dbhndl_struct*& db);
// Gives up a borrowed handle. The database stays open.
inline SqlStatus_t SQL_close(SQL_dbhndl_struct*& db) {
    db = nullptr;
    return SqlStatus_t::Ok;
}

SqlStatus_t SQL_prepare_utf8(SQL_dbhndl_struct* db, const char* text, SQL_stmt_struct*& statement);
// Corrupt also for a query that takes more steps than any over a file of that size. One that never
// ends may stand in the place of a table.
SqlStatus_t SQL_step(SQL_stmt_struct* statement);
SqlStatus_t SQL_reset(SQL_stmt_struct* statement);  // also clears what is bound
// For a query that is run for each row of another one: the steps that it took since it was reset,
// and the most that all its runs together take over tables in a file of that size.
std::int64_t SQL_steps(SQL_stmt_struct* statement);
double SQL_most_steps_of_pairs(SQL_dbhndl_struct* db);
SqlStatus_t SQL_finalize(SQL_stmt_struct*& statement);

// Unsigned numbers are stored with the same bits, so the large ones as negative. Texts and bytes
// are copied.
SqlStatus_t SQL_bind_sint32(SQL_stmt_struct* statement, int parameter, std::int32_t value);
SqlStatus_t SQL_bind_uint32(SQL_stmt_struct* statement, int parameter, std::uint32_t value);
SqlStatus_t SQL_bind_uint64(SQL_stmt_struct* statement, int parameter, std::uint64_t value);
SqlStatus_t SQL_bind_row_id(SQL_stmt_struct* statement, int parameter, std::int64_t value);
SqlStatus_t SQL_bind_float(SQL_stmt_struct* statement, int parameter, float value);
SqlStatus_t SQL_bind_text_utf8(SQL_stmt_struct* statement, int parameter, const char* text);
SqlStatus_t SQL_bind_blob(SQL_stmt_struct* statement, int parameter, Bytes_t bytes);
SqlStatus_t SQL_bind_null(SQL_stmt_struct* statement, int parameter);

// Texts and bytes hold until the statement goes on; they are null for NULL.
std::int32_t SQL_read_sint32(SQL_stmt_struct* statement, int column);
std::uint32_t SQL_read_uint32(SQL_stmt_struct* statement, int column);
std::int64_t SQL_read_sint64(SQL_stmt_struct* statement, int column);
std::uint64_t SQL_read_uint64(SQL_stmt_struct* statement, int column);
std::int64_t SQL_read_row_id(SQL_stmt_struct* statement, int column);
float SQL_read_float(SQL_stmt_struct* statement, int column);
const char* SQL_read_text_utf8(SQL_stmt_struct* statement, int column);
const std::uint8_t* SQL_read_blob(SQL_stmt_struct* statement, int column);
std::uint32_t SQL_read_blob_len(SQL_stmt_struct* statement, int column);
bool SQL_is_null(SQL_stmt_struct* statement, int column);

bool SQL_table_exists_utf8(SQL_dbhndl_struct* db, const char* table);
bool SQL_index_exists(SQL_dbhndl_struct* db, const char* index);
bool SQL_column_exists_utf8(SQL_dbhndl_struct* db, const char* table, const char* column);
bool SQL_db_exists_utf8(const char* path);

// While it lives, this thread's queries ask it now and then, and end as Cancelled once it says so.
// It stands in for one that there was before.
class SqlCancel_t {
public:
    explicit SqlCancel_t(std::function<bool()> isCancelled);
    ~SqlCancel_t();
    SqlCancel_t(const SqlCancel_t&) = delete;
    SqlCancel_t& operator=(const SqlCancel_t&) = delete;

    bool IsCancelled() const { return mIsCancelled(); }

private:
    const std::function<bool()> mIsCancelled;
    SqlCancel_t* const mBefore;
};

}  // namespace unt
