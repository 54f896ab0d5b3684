/*
 * Wraps SQLite behind opaque handles and status codes, and bounds the time and memory that a
 * database file can cost. An allocator of its own goes in while globals are initialised; opening a
 * database then sets a limit on lengths, a filter on functions and replacements for a few of them.
 * A statement is prepared under a memory allowance, bound, stepped under a watch that counts its
 * work, read, and then reset or finalized. The allowance and the current cancel object belong to
 * the thread, so they affect only calls made on it.
 */
#include "UNT/side/sql/sql.h"

#include <sqlite3.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string_view>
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

// Matches primary codes, which SQLite returns unless extended ones are switched on. Codes without
// a case, such as those for a refused function or a lack of memory, become Error.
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
        case SQLITE_INTERRUPT:
            return SqlStatus_t::Cancelled;
        default:
            return SqlStatus_t::Error;
    }
}

template <typename Function, typename... Arguments>
SqlStatus_t Call(Function function, SQL_stmt_struct* statement, Arguments... arguments) {
    return statement ? StatusOf(function(Own(statement), arguments...)) : SqlStatus_t::Error;
}

// Gives 0 when there is no file or its size can't be read, and callers then fall back on their
// fixed minimum.
std::int64_t SizeOf(sqlite3* db) {
    const char* const path = sqlite3_db_filename(db, "main");  // null for one in memory
    std::error_code error;
    const auto size = std::filesystem::file_size(path != nullptr ? path : "", error);
    return error ? 0 : static_cast<std::int64_t>(size);
}

// What a file stores is no longer than the file. A view could make texts of a gigabyte.
void LimitTexts(sqlite3* db) {
    // A file of 5,000,000 bytes gets that as its limit, one of 2,000 bytes gets 10,000. The upper
    // bound also keeps the cast within an int.
    constexpr std::int64_t cAlwaysAllowed = 10'000, cMost = 1'000'000'000;
    sqlite3_limit(db, SQLITE_LIMIT_LENGTH,
                  static_cast<int>(std::clamp(SizeOf(db), cAlwaysAllowed, cMost)));
}

// A function takes one step, however long it works, and nobody is asked meanwhile. These compare
// texts letter by letter, again and again, or write a number with a billion digits. Our own queries
// may call them, but not the views and triggers of a file.
int RefuseSlowFunctions(void* /*context*/, int action, const char* /*unused*/, const char* function,
                        const char* /*database*/, const char* viewOrTrigger) {
    constexpr std::string_view cSlow[] = {"glob",   "instr",   "like",   "offsets",
                                          "printf", "replace", "snippet"};
    // The action is tested first because the name may be null for other actions, and comparing
    // with null would be undefined. The operators LIKE and GLOB call the functions of those names,
    // so they count too.
    const bool isRefused = action == SQLITE_FUNCTION && viewOrTrigger != nullptr &&
                           std::ranges::find(cSlow, function) != std::end(cSlow);
    return isRefused ? SQLITE_DENY : SQLITE_OK;
}

// Trimming blanks is quick, but trimming any of many letters is as slow as those.
void RefuseToTrimLetters(sqlite3* db) {
    const auto refuse = [](sqlite3_context* call, int /*count*/, sqlite3_value** /*values*/) {
        sqlite3_result_error(call, "trims only blanks", -1);
    };
    // Replaces only the form with two arguments, but unlike the refusal above, for our own queries
    // too.
    for (const char* const function : {"ltrim", "rtrim", "trim"}) {
        sqlite3_create_function(db, function, 2, SQLITE_UTF8, nullptr, refuse, nullptr, nullptr);
    }
}

// The library counts all rows of a table in one step, and a damaged table may lead to the same rows
// again and again. This counts them one by one.
void CountRowByRow(sqlite3* db) {
    const auto add = [](sqlite3_context* call, int /*count*/, sqlite3_value** /*values*/) {
        if (void* const rows = sqlite3_aggregate_context(call, sizeof(std::int64_t))) {
            ++*static_cast<std::int64_t*>(rows);
        }
    };
    const auto finish = [](sqlite3_context* call) {
        // A size of 0 allocates nothing, so a group without rows gives null here and a count of 0.
        const void* const rows = sqlite3_aggregate_context(call, 0);
        sqlite3_result_int64(call, rows != nullptr ? *static_cast<const std::int64_t*>(rows) : 0);
    };
    // No arguments means count(*); count(x) stays the library's own.
    sqlite3_create_function(db, "count", 0, SQLITE_UTF8, nullptr, nullptr, add, finish);
}

// Views are put into each other while a query is prepared, before it takes any step. Some lines of
// them would fill any memory, and nobody is asked meanwhile. So the library gets only so much
// memory for it, and then gives up.
class PreparationLimit_t {
public:
    // Two of these must not nest on a thread, since the inner one would lift the limit of the
    // outer one as it ends.
    PreparationLimit_t() { tRoom = cMost; }
    ~PreparationLimit_t() { tRoom = cNoLimit; }
    PreparationLimit_t(const PreparationLimit_t&) = delete;
    PreparationLimit_t& operator=(const PreparationLimit_t&) = delete;

    // Has to come before anything else that uses the library.
    static bool Install() {
        // The library's own functions are saved first, because the replacements pass requests on
        // to them.
        sqlite3_config(SQLITE_CONFIG_GETMALLOC, &gMemory);
        sqlite3_mem_methods limited = gMemory;
        limited.xMalloc = [](int size) { return Take(size) ? gMemory.xMalloc(size) : nullptr; };
        limited.xRealloc = [](void* block, int size) {
            return Take(size) ? gMemory.xRealloc(block, size) : nullptr;
        };
        // The library copies the struct, so the local one may go.
        return sqlite3_config(SQLITE_CONFIG_MALLOC, &limited) == SQLITE_OK;
    }

private:
    static constexpr std::int64_t cMost = 100'000'000, cNoLimit = -1;

    static bool Take(int size) {
        if (tRoom == cNoLimit) {
            return true;
        }
        // Freed blocks give nothing back, so this bounds the sum of all requests and not the peak.
        // Stopping at 0 matters: with 99 left, a request of 100 would otherwise give -1, which
        // means no limit. Once at 0, further requests fail until the preparation ends.
        tRoom = std::max<std::int64_t>(tRoom - size, 0);
        return tRoom > 0;
    }

    static inline sqlite3_mem_methods gMemory;
    static inline thread_local std::int64_t tRoom = cNoLimit;
};

[[maybe_unused]] const bool gIsInstalled = PreparationLimit_t::Install();

constexpr std::int64_t cAlwaysAllowedSteps = 1'000'000;

// The library counts in a signed int, which turns negative past 2^31; as unsigned, -1,294,967,296
// reads as 3,000,000,000 again.
std::int64_t StepsOf(sqlite3_stmt* statement) {
    return static_cast<std::uint32_t>(
        sqlite3_stmt_status(statement, SQLITE_STMTSTATUS_VM_STEP, false));
}

thread_local SqlCancel_t* tCancel = nullptr;

// Watches a statement while it takes one step towards its next row.
class Watch_t {
public:
    // Starts from the steps taken since the last reset, so the bound covers a whole run and not
    // each row anew. The statement must not be null.
    explicit Watch_t(sqlite3_stmt* statement)
        : mStatement(statement),
          mDatabase(sqlite3_db_handle(statement)),
          mSteps(StepsOf(statement)) {
        sqlite3_progress_handler(mDatabase, cInterval, OnInterval, this);
    }
    // The handler holds a pointer to this object, so it has to go first.
    ~Watch_t() { sqlite3_progress_handler(mDatabase, 0, nullptr, nullptr); }
    Watch_t(const Watch_t&) = delete;
    Watch_t& operator=(const Watch_t&) = delete;

    // The library reports the same interruption for too many steps and for a cancel; this tells
    // them apart.
    bool IsEndless() const { return mIsEndless; }

private:
    static constexpr int cInterval = 10'000;

    // A query that visits each row takes about one step for each byte of it.
    std::int64_t MostSteps() const {
        constexpr std::int64_t cPerByte = 20, cMostCounted = 4'000'000'000;
        return std::min(cMostCounted, cPerByte * SizeOf(mDatabase));
    }

    static int OnInterval(void* context) {
        Watch_t& watch = *static_cast<Watch_t*>(context);
        watch.mSteps += cInterval;
        // The fixed minimum is compared first, so only long runs look up the file's size. A file
        // of 1,000,000 bytes may take 20,000,000 steps; one under 50,000 bytes still gets the
        // minimum.
        watch.mIsEndless = watch.mSteps > cAlwaysAllowedSteps && watch.mSteps > watch.MostSteps();
        return watch.mIsEndless || (tCancel != nullptr && tCancel->IsCancelled());
    }

    sqlite3_stmt* const mStatement;
    sqlite3* const mDatabase;
    std::int64_t mSteps;
    bool mIsEndless = false;
};

// Also false when the query fails, as with a null handle. Upper and lower case differ here, unlike
// in SQL's own use of names.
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
    // SQLite may give out a handle even when opening fails, so it is closed here, which leaves the
    // caller with null.
    if (status != SqlStatus_t::Ok) {
        SQL_close_real(db);
        return status;
    }
    LimitTexts(opened);
    sqlite3_set_authorizer(opened, RefuseSlowFunctions, nullptr);
    RefuseToTrimLetters(opened);
    CountRowByRow(opened);
    return status;
}

// This form of closing waits for statements that a work area still holds.
SqlStatus_t SQL_close_real(SQL_dbhndl_struct*& db) {
    // Clears the caller's handle first, so closing it a second time does nothing and gives Ok.
    return StatusOf(sqlite3_close_v2(Own(std::exchange(db, nullptr))));
}

SqlStatus_t SQL_prepare_utf8(SQL_dbhndl_struct* db, const char* text, SQL_stmt_struct*& statement) {
    const PreparationLimit_t limit;
    sqlite3_stmt* prepared = nullptr;
    // A null handle or a bad text leaves the statement null, which binding and stepping answer
    // with Error.
    const int code = db ? sqlite3_prepare_v2(Own(db), text, -1, &prepared, nullptr) : SQLITE_MISUSE;
    statement = reinterpret_cast<SQL_stmt_struct*>(prepared);
    return StatusOf(code);
}

SqlStatus_t SQL_step(SQL_stmt_struct* statement) {
    if (statement == nullptr) {
        return SqlStatus_t::Error;
    }
    const Watch_t watch(Own(statement));
    const SqlStatus_t status = StatusOf(sqlite3_step(Own(statement)));
    // Too many steps are taken as a sign of damage, in place of the interruption that the library
    // reports.
    return watch.IsEndless() ? SqlStatus_t::Corrupt : status;
}

SqlStatus_t SQL_reset(SQL_stmt_struct* statement) {
    Call(sqlite3_stmt_status, statement, SQLITE_STMTSTATUS_VM_STEP, true);
    // Repeats the error of the last step if that failed, and then the old bindings stay until
    // others replace them.
    const SqlStatus_t status = Call(sqlite3_reset, statement);
    return status == SqlStatus_t::Ok ? Call(sqlite3_clear_bindings, statement) : status;
}

std::int64_t SQL_steps(SQL_stmt_struct* statement) {
    return statement != nullptr ? StepsOf(Own(statement)) : 0;
}

// Two rows take some forty bytes, and a few steps to look at.
double SQL_most_steps_of_pairs(SQL_dbhndl_struct* db) {
    constexpr double cBytesPerStep = 40;
    // Uses double because the square of a size beyond some 3 GB no longer fits in 64 bits. A file
    // of 1,000,000 bytes gets 25,001,000,000 steps.
    const auto size = static_cast<double>(db != nullptr ? SizeOf(Own(db)) : 0);
    return cAlwaysAllowedSteps + size * size / cBytesPerStep;
}

SqlStatus_t SQL_finalize(SQL_stmt_struct*& statement) {
    return StatusOf(sqlite3_finalize(Own(std::exchange(statement, nullptr))));
}

// Parameters count from 0 in these functions, but from 1 in SQLite.
SqlStatus_t SQL_bind_sint32(SQL_stmt_struct* statement, int parameter, std::int32_t value) {
    return Call(sqlite3_bind_int, statement, parameter + 1, value);
}

// Keeps the bits but not the sign: 3,000,000,000 is stored as -1,294,967,296, and
// SQL_read_uint32() turns it back. Comparisons in SQL see the negative number.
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

// SQLITE_TRANSIENT makes the library copy the text at once, so the caller may free it. A null
// pointer binds NULL.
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

// NULL reads as 0, and a number too large keeps only its lower 32 bits.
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

// The text belongs to the library and lasts until the next step, reset or finalize at most. It is
// null for NULL.
const char* SQL_read_text_utf8(SQL_stmt_struct* statement, int column) {
    return reinterpret_cast<const char*>(sqlite3_column_text(Own(statement), column));
}

// Null for an empty blob as well as for NULL.
const std::uint8_t* SQL_read_blob(SQL_stmt_struct* statement, int column) {
    return static_cast<const std::uint8_t*>(sqlite3_column_blob(Own(statement), column));
}

std::uint32_t SQL_read_blob_len(SQL_stmt_struct* statement, int column) {
    return sqlite3_column_bytes(Own(statement), column);
}

// Has to come before the column is read as another type, since a conversion leaves the type
// undefined.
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

// Tests only that a file can be opened for reading; an empty one passes too.
bool SQL_db_exists_utf8(const char* path) {
    return std::ifstream(path).is_open();
}

// Remembers the object that was current, so that scopes can nest: with A and then B the watch asks
// B, and A again once B ends. They have to end in reverse order, on the thread where they began.
SqlCancel_t::SqlCancel_t(std::function<bool()> isCancelled)
    : mIsCancelled(std::move(isCancelled)), mBefore(std::exchange(tCancel, this)) {}

SqlCancel_t::~SqlCancel_t() {
    tCancel = mBefore;
}

}  // namespace unt
