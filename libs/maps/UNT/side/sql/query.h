#pragma once

#include <cstdint>

#include "UNT/core/status.h"
#include "UNT/side/sql/sql.h"

namespace unt {

// A statement, run as often as it is bound. A failure to prepare, bind or step ends the rows and
// stays in Status() until the next Bind(), so a caller reads first and checks once.
class Query_t {
public:
    Query_t(SQL_dbhndl_struct* db, const char* text) {
        Note(SQL_prepare_utf8(db, text, mStatement) == SqlStatus_t::Ok);
    }
    ~Query_t() { SQL_finalize(mStatement); }
    Query_t(const Query_t&) = delete;
    Query_t& operator=(const Query_t&) = delete;

    // Starts anew, with these values for all its parameters.
    template <typename... Values>
    Query_t& Bind(Values... values) {
        Rewind();
        int parameter = 0;
        Note(((BindOne(parameter++, values) == SqlStatus_t::Ok) && ...));
        return *this;
    }

    bool Next() {
        if (mStatus != Status_t::Ok) {
            return false;
        }
        const SqlStatus_t status = SQL_step(mStatement);
        Note(status == SqlStatus_t::Row || status == SqlStatus_t::Done);
        if (status == SqlStatus_t::Cancelled) {
            mStatus = Status_t::Cancelled;
        }
        return status == SqlStatus_t::Row;
    }

    // For a statement without rows.
    Status_t Run() {
        Next();
        return Status();
    }

    // Gives up the rows that are left, which hold a lock on the file.
    void Rewind() { SQL_reset(mStatement); }

    Status_t Status() const { return mStatus; }
    std::int64_t Steps() const { return SQL_steps(mStatement); }  // since Bind()

    std::uint32_t U32(int column) const { return SQL_read_uint32(mStatement, column); }
    std::int32_t S32(int column) const { return SQL_read_sint32(mStatement, column); }
    std::int64_t S64(int column) const { return SQL_read_sint64(mStatement, column); }
    const char* Text(int column) const { return SQL_read_text_utf8(mStatement, column); }
    bool IsNull(int column) const { return SQL_is_null(mStatement, column); }
    Bytes_t Blob(int column) const {
        const std::uint8_t* bytes = SQL_read_blob(mStatement, column);
        return {bytes, bytes ? SQL_read_blob_len(mStatement, column) : 0};
    }

private:
    void Note(bool isSound) { mStatus = isSound ? Status_t::Ok : Status_t::Failure; }

    SqlStatus_t BindOne(int at, std::int32_t value) {
        return SQL_bind_sint32(mStatement, at, value);
    }
    SqlStatus_t BindOne(int at, std::uint32_t value) {
        return SQL_bind_uint32(mStatement, at, value);
    }
    SqlStatus_t BindOne(int at, std::int64_t value) {
        return SQL_bind_row_id(mStatement, at, value);
    }
    SqlStatus_t BindOne(int at, const char* text) {
        return SQL_bind_text_utf8(mStatement, at, text);
    }

    SQL_stmt_struct* mStatement = nullptr;
    Status_t mStatus = Status_t::Failure;
};

}  // namespace unt
