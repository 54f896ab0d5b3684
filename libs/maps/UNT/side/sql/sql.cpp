#include "UNT/side/sql/sql.h"

#include <sqlite3.h>

#include <fstream>
#include <utility>

#include "UNT/side/sql/query.h"

namespace unt {
namespace {

sqlite3* Own(SQL_dbhndl_struct* db) {
    return reinterpret_cast<sqlite3*>(db);
}

sqlite3_stmt* Own(SQL_stmt_struct* statement) {
    return reinterpret_cast<sqlite3_stmt*>(statement);
}

SqlStatus_t StatusOf(int code) {
    switch (code) {
        case SQLITE_OK:
            return SqlStatus_t::Ok;
        case SQLITE_BUSY:
            return SqlStatus_t::Busy;
        case SQLITE_CORRUPT:
            return SqlStatus_t::Corrupt;
        case SQLITE_ROW:
            return SqlStatus_t::Row;
        case SQLITE_DONE:
            return SqlStatus_t::Done;
        case SQLITE_CONSTRAINT:
            return SqlStatus_t::Constraint;
        default:
            return SqlStatus_t::Error;
    }
}

template <typename Function, typename... Arguments>
SqlStatus_t Call(Function function, SQL_stmt_struct* statement, Arguments... arguments) {
    return statement ? StatusOf(function(Own(statement), arguments...)) : SqlStatus_t::Error;
}

bool Exists(SQL_dbhndl_struct* db, const char* type, const char* name) {
    return Query_t(db, "SELECT name FROM sqlite_master WHERE type = ? AND name = ?")
        .Bind(type, name)
        .Next();
}

}  // namespace

SqlStatus_t SQL_open_utf8_real(const char* path, SQL_dbhndl_struct*& db, std::uint32_t mode) {
    const int access =
        (mode & sql_mode::gcReadWrite) != 0 ? SQLITE_OPEN_READWRITE : SQLITE_OPEN_READONLY;
    const int creation = (mode & sql_mode::gcCreate) != 0 ? SQLITE_OPEN_CREATE : 0;
    sqlite3* opened = nullptr;
    const SqlStatus_t status = StatusOf(sqlite3_open_v2(path, &opened, access | creation, nullptr));
    db = reinterpret_cast<SQL_dbhndl_struct*>(opened);
    if (status != SqlStatus_t::Ok) {
        SQL_close_real(db);
    }
    return status;
}

// This form of closing waits for statements that a work area still holds.
SqlStatus_t SQL_close_real(SQL_dbhndl_struct*& db) {
    return StatusOf(sqlite3_close_v2(Own(std::exchange(db, nullptr))));
}

SqlStatus_t SQL_prepare_utf8(SQL_dbhndl_struct* db, const char* text, SQL_stmt_struct*& statement) {
    sqlite3_stmt* prepared = nullptr;
    const int code = db ? sqlite3_prepare_v2(Own(db), text, -1, &prepared, nullptr) : SQLITE_MISUSE;
    statement = reinterpret_cast<SQL_stmt_struct*>(prepared);
    return StatusOf(code);
}

SqlStatus_t SQL_step(SQL_stmt_struct* statement) {
    return Call(sqlite3_step, statement);
}

SqlStatus_t SQL_reset(SQL_stmt_struct* statement) {
    const SqlStatus_t status = Call(sqlite3_reset, statement);
    return status == SqlStatus_t::Ok ? Call(sqlite3_clear_bindings, statement) : status;
}

SqlStatus_t SQL_finalize(SQL_stmt_struct*& statement) {
    return StatusOf(sqlite3_finalize(Own(std::exchange(statement, nullptr))));
}

SqlStatus_t SQL_bind_sint32(SQL_stmt_struct* statement, int parameter, std::int32_t value) {
    return Call(sqlite3_bind_int, statement, parameter + 1, value);
}

SqlStatus_t SQL_bind_uint32(SQL_stmt_struct* statement, int parameter, std::uint32_t value) {
    return Call(sqlite3_bind_int, statement, parameter + 1, static_cast<std::int32_t>(value));
}

SqlStatus_t SQL_bind_uint64(SQL_stmt_struct* statement, int parameter, std::uint64_t value) {
    return Call(sqlite3_bind_int64, statement, parameter + 1, static_cast<std::int64_t>(value));
}

SqlStatus_t SQL_bind_row_id(SQL_stmt_struct* statement, int parameter, std::int64_t value) {
    return Call(sqlite3_bind_int64, statement, parameter + 1, value);
}

SqlStatus_t SQL_bind_float(SQL_stmt_struct* statement, int parameter, float value) {
    return Call(sqlite3_bind_double, statement, parameter + 1, value);
}

SqlStatus_t SQL_bind_text_utf8(SQL_stmt_struct* statement, int parameter, const char* text) {
    return Call(sqlite3_bind_text, statement, parameter + 1, text, -1, SQLITE_TRANSIENT);
}

SqlStatus_t SQL_bind_blob(SQL_stmt_struct* statement, int parameter, Bytes_t bytes) {
    return Call(sqlite3_bind_blob64, statement, parameter + 1, bytes.data(), bytes.size(),
                SQLITE_TRANSIENT);
}

SqlStatus_t SQL_bind_null(SQL_stmt_struct* statement, int parameter) {
    return Call(sqlite3_bind_null, statement, parameter + 1);
}

std::int32_t SQL_read_sint32(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_int(Own(statement), column);
}

std::uint32_t SQL_read_uint32(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_int(Own(statement), column);
}

std::int64_t SQL_read_sint64(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_int64(Own(statement), column);
}

std::uint64_t SQL_read_uint64(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_int64(Own(statement), column);
}

std::int64_t SQL_read_row_id(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_int64(Own(statement), column);
}

float SQL_read_float(SQL_stmt_struct* statement, int column) {
    return static_cast<float>(sqlite3_column_double(Own(statement), column));
}

const char* SQL_read_text_utf8(SQL_stmt_struct* statement, int column) {
    return reinterpret_cast<const char*>(sqlite3_column_text(Own(statement), column));
}

const std::uint8_t* SQL_read_blob(SQL_stmt_struct* statement, int column) {
    return static_cast<const std::uint8_t*>(sqlite3_column_blob(Own(statement), column));
}

std::uint32_t SQL_read_blob_len(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_bytes(Own(statement), column);
}

bool SQL_is_null(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_type(Own(statement), column) == SQLITE_NULL;
}

bool SQL_table_exists_utf8(SQL_dbhndl_struct* db, const char* table) {
    return Exists(db, "table", table);
}

bool SQL_index_exists(SQL_dbhndl_struct* db, const char* index) {
    return Exists(db, "index", index);
}

bool SQL_column_exists_utf8(SQL_dbhndl_struct* db, const char* table, const char* column) {
    return db && sqlite3_table_column_metadata(Own(db), nullptr, table, column, nullptr, nullptr,
                                               nullptr, nullptr, nullptr) == SQLITE_OK;
}

bool SQL_db_exists_utf8(const char* path) {
    return std::ifstream(path).is_open();
}

}  // namespace unt
