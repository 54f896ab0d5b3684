#include "UNT/side/sql/db_lookup.h"

#include <algorithm>
#include <exception>
#include <optional>

#include "UNT/core/host.h"
#include "UNT/side/sql/sql_files.h"

namespace unt {
namespace {

using mdb::SqlFile_t;
using mdb::SqlFileSystem_t;
using TextOfFile_t = const std::string& (SqlFile_t::*)() const;

template <typename Ask>
bool AskRegistry(HostIntf_t& host, Ask ask) {
    try {
        return ask(host.SqlFiles());
    } catch (const std::exception&) {
        return false;
    }
}

template <typename Use>
bool UseFile(HostIntf_t& host, std::uint32_t index, Use use) {
    return AskRegistry(host, [&](const SqlFileSystem_t& files) {
        const mdb::SharedSqlFile_t file = files.GetFileAtDbIndex(index);
        if (file) {
            use(*file);
        }
        return file != nullptr;
    });
}

bool GoToNext(HostIntf_t& host, std::optional<std::uint32_t> databaseClass, std::uint32_t& index) {
    return AskRegistry(host, [&](const SqlFileSystem_t& files) {
        for (const auto& [number, file] : files.FilesByIndex()) {
            if (number > index && (!databaseClass || file->DatabaseClass() == *databaseClass)) {
                index = number;
                return true;
            }
        }
        return false;
    });
}

bool GetLength(HostIntf_t& host, std::uint32_t index, TextOfFile_t text, std::uint32_t& length) {
    return UseFile(host, index, [&](const SqlFile_t& file) { length = (file.*text)().size(); });
}

bool GetText(HostIntf_t& host, std::uint32_t index, TextOfFile_t text, std::span<char> buffer) {
    return UseFile(host, index, [&](const SqlFile_t& file) {
        std::ranges::fill(buffer.subspan((file.*text)().copy(buffer.data(), buffer.size())), '\0');
    });
}

}  // namespace

bool SQL_get_next_db_idx(HostIntf_t& host, std::uint32_t& index) {
    return GoToNext(host, std::nullopt, index);
}

bool SQL_get_next_db_by_class(HostIntf_t& host, std::uint32_t databaseClass, std::uint32_t& index) {
    return GoToNext(host, databaseClass, index);
}

bool SQL_get_num_db_by_class(HostIntf_t& host, std::uint32_t databaseClass, std::uint32_t& count) {
    return AskRegistry(host, [&](const SqlFileSystem_t& files) {
        const mdb::SqlFileCollection_t* collection = files.GetCollection(databaseClass);
        count = collection ? collection->size() : 0;
        return true;
    });
}

bool SQL_get_db_class(HostIntf_t& host, std::uint32_t index, std::uint32_t& databaseClass) {
    return UseFile(host, index,
                   [&](const SqlFile_t& file) { databaseClass = file.DatabaseClass(); });
}

bool SQL_get_db_file_path_len_utf8(HostIntf_t& host, std::uint32_t index, std::uint32_t& length) {
    return UseFile(host, index,
                   [&](const SqlFile_t& file) { length = file.FilePath().size() + 1; });
}

bool SQL_get_db_file_path_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer) {
    std::uint32_t length = 0;
    return SQL_get_db_file_path_len_utf8(host, index, length) && length <= buffer.size() &&
           GetText(host, index, &SqlFile_t::FilePath, buffer.first(length));
}

bool SQL_get_db_copyright_len_utf8(HostIntf_t& host, std::uint32_t index, std::uint32_t& length) {
    return GetLength(host, index, &SqlFile_t::Copyright, length);
}

bool SQL_get_db_description_len_utf8(HostIntf_t& host, std::uint32_t index, std::uint32_t& length) {
    return GetLength(host, index, &SqlFile_t::FileDescription, length);
}

bool SQL_get_db_copyright_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer) {
    return GetText(host, index, &SqlFile_t::Copyright, buffer);
}

bool SQL_get_db_description_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer) {
    return GetText(host, index, &SqlFile_t::FileDescription, buffer);
}

bool SQL_get_db_part_number_utf8(HostIntf_t& host, std::uint32_t index, std::span<char> buffer) {
    return GetText(host, index, &SqlFile_t::PartNumber, buffer);
}

SqlStatus_t SQL_open_utf8(HostIntf_t& host, const std::string& exactPath, SQL_dbhndl_struct*& db) {
    const bool isFound = AskRegistry(host, [&](const SqlFileSystem_t& files) {
        const mdb::SharedSqlFile_t file = files.GetFileAtPath(exactPath);
        db = file ? file->DatabaseHandle() : db;
        return file != nullptr;
    });
    return isFound ? SqlStatus_t::Ok : SqlStatus_t::Error;
}

bool MDB_open_db_idx(HostIntf_t& host, std::uint32_t index, SQL_dbhndl_struct*& db) {
    return UseFile(host, index, [&](const SqlFile_t& file) { db = file.DatabaseHandle(); });
}

}  // namespace unt
