#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "UNT/side/sql/sql.h"

// How the engine finds the host's SQL files and borrows their handles, which hold while the file
// stays registered. False, for no such file or a host that throws, leaves the outputs as they were.
namespace unt {

class HostIntf_t;

// The next index above the given one; start with 0.
bool SQL_get_next_db_idx(HostIntf_t& host, std::uint32_t& index);
bool SQL_get_next_db_by_class(HostIntf_t& host, std::uint32_t databaseClass, std::uint32_t& index);
// 0 for a class without a collection.
bool SQL_get_num_db_by_class(HostIntf_t& host, std::uint32_t databaseClass, std::uint32_t& count);
bool SQL_get_db_class(HostIntf_t& host, std::uint32_t index, std::uint32_t& databaseClass);

// The length counts the closing zero, and the path is copied only when that fits too.
bool SQL_get_db_file_path_len_utf8(HostIntf_t& host, std::uint32_t index, std::uint32_t& length);
bool SQL_get_db_file_path_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer);

// The lengths of copyright and description don't count the closing zero. The texts are cut to fit,
// and zeros fill what room is left.
bool SQL_get_db_copyright_len_utf8(HostIntf_t& host, std::uint32_t index, std::uint32_t& length);
bool SQL_get_db_description_len_utf8(HostIntf_t& host, std::uint32_t index, std::uint32_t& length);
bool SQL_get_db_copyright_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer);
bool SQL_get_db_description_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer);
bool SQL_get_db_part_number_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer);

// What other products of the engine can tell, and this one doesn't.
constexpr bool SQL_get_db_version() {
    return false;
}
constexpr bool SQL_get_db_schema_version() {
    return false;
}
constexpr bool SQL_get_db_by_part_utf8() {
    return false;
}

// Borrows the handle of a file that the host has open. Give it up with SQL_close().
SqlStatus_t SQL_open_utf8(HostIntf_t& host, const std::string& exactPath, SQL_dbhndl_struct*& db);
bool MDB_open_db_idx(HostIntf_t& host, std::uint32_t index, SQL_dbhndl_struct*& db);

}  // namespace unt
