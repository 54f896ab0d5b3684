/*
 * Opens SQLite databases along with the metadata they carry, and keeps a registry of open ones by
 * number, by path and by class. Opening reads the metadata once through short-lived statements,
 * and the accessors then serve that copy. The registry's two maps hold the same files and change
 * together, while a registered collection mirrors the files of its class. A file's class and path
 * can be read only while it is open, so it has to be open when it is added and still open when it
 * is removed.
 */
#include "UNT/side/sql/sql_files.h"

#include <algorithm>

#include "GLO/exception.h"
#include "base/except.h"
#include "plat/utf8.h"

namespace mdb {
namespace {

using namespace unt;

// A missing table or column fails to be prepared, like a damaged one.
std::string build_single_column_select_query(const std::string& column) {
    return "SELECT " + column + " FROM " + SqlFile_t::brelko_metadata_table_name;
}

// Needs the handle to be set already, as the statement fetches it through DatabaseHandle(), which
// throws on a closed file. If the column is missing, the statement stays null, stepping it gives
// Error and the result is 0, the same as for an empty table.
std::uint32_t read_uint32_field(const SqlFile_t& file, const char* column) {
    const SqlStatement_t statement(file, build_single_column_select_query(column));
    return SQL_step(statement) == SqlStatus_t::Row ? SQL_read_uint32(statement, 0) : 0;
}

std::string read_text_field(const SqlFile_t& file, const char* column) {
    const SqlStatement_t statement(file, build_single_column_select_query(column));
    // NULL is sorted out first because a std::string can't be built from a null pointer. The text
    // is copied into the result before the statement is finalized, which ends its buffer.
    const bool isThere = SQL_step(statement) == SqlStatus_t::Row && !SQL_is_null(statement, 0);
    return isThere ? SQL_read_text_utf8(statement, 0) : "";
}

// Folds A to Z only: "Maps/A.db" equals "maps/a.DB", but the bytes of other UTF-8 letters must
// match exactly.
bool fileNamesEqual(const std::string& a, const std::string& b) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
    return std::ranges::equal(a, b, {}, lower, lower);
}

// Works on a const map and adds no entry for an unknown key, as operator[] would.
template <typename Map>
typename Map::mapped_type ValueOrNull(const Map& map, const typename Map::key_type& key) {
    const auto found = map.find(key);
    return found != map.end() ? found->second : nullptr;
}

}  // namespace

bool SqlFile_t::Open(std::uint32_t mode) {
    if (IsOpen()) {
        throw glo::Exception_t(__FILE__, __LINE__,
                               L"SQL file " + plat::ReadableWide(mPath) +
                                   L" is already open. Please call close() first. \n");
    }
    if (SQL_open_utf8_real(mPath.c_str(), mHandle, mode) != SqlStatus_t::Ok) {
        return false;
    }
    if (SQL_table_exists_utf8(mHandle, brelko_metadata_table_name)) {
        // The values are matched to the fields of Metadata_t by position. Two of the same type
        // that change places would still compile.
        mMetadata = {read_uint32_field(*this, brelko_metadata_database_class_column_name),
                     read_uint32_field(*this, brelko_metadata_version_column_name),
                     read_uint32_field(*this, brelko_metadata_schema_version_column_name),
                     read_text_field(*this, brelko_metadata_part_number_column_name),
                     read_text_field(*this, brelko_metadata_file_description_column_name),
                     read_text_field(*this, brelko_metadata_copyright_column_name),
                     read_text_field(*this, brelko_metadata_timestamp_column_name)};
    }
    return true;
}

void SqlFile_t::Close() {
    // The destructor comes here for a file that isn't open too; the null handle then gives an
    // Error, which is dropped.
    SQL_close_real(mHandle);
    mMetadata = {};
}

const SqlFile_t& SqlFile_t::Opened() const {
    if (!IsOpen()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"SQL file is not open!");
    }
    return *this;
}

void SqlFileCollection_t::add_file(const SharedSqlFile_t& file) {
    if (file->DatabaseClass() != mClass) {
        throw glo::Exception_t(__FILE__, __LINE__,
                               L"Tried to add database file to collection that was not the correct "
                               L"class type for the collection");
    }
    mFiles.push_back(file);
}

// Compares pointers, not paths, so another object for the same path stays in.
void SqlFileCollection_t::remove_file(const SharedSqlFile_t& file) {
    if (const auto found = std::ranges::find(mFiles, file); found != mFiles.end()) {
        mFiles.erase(found);
    }
}

void SqlFileSystem_t::AddFile(const SharedSqlFile_t& file) {
    const std::string& path = file->FilePath();
    // Goes through all the paths, since the map's own lookup tells upper from lower case. This
    // comes before a number is taken, so a file that is passed over uses none up.
    if (std::ranges::any_of(mByPath,
                            [&](const auto& e) { return fileNamesEqual(e.first, path); })) {
        return;
    }
    mByIndex[mNextIndex++] = mByPath[path] = file;
    if (SqlFileCollection_t* collection = GetCollection(file->DatabaseClass())) {
        collection->add_file(file);
    }
}

void SqlFileSystem_t::RemoveFile(const SharedSqlFile_t& file) {
    const SharedSqlFile_t held = file;  // the argument may be one of the entries that go
    if (SqlFileCollection_t* collection = GetCollection(held->DatabaseClass())) {
        collection->remove_file(held);
    }
    // Only the very object that was added matches. For another object with the same path nothing
    // is erased here, and the path entry stays as well. When the number goes, exactly one path
    // must go with it.
    if (std::erase_if(mByIndex, [&](const auto& entry) { return entry.second == held; }) > 0) {
        base::Assert(mByPath.erase(held->FilePath()) == 1);
    }
}

// The collections stay registered, only emptied, and the numbering goes on: after files 1 to 3 the
// next one is 4.
void SqlFileSystem_t::RemoveAllFiles() {
    for (const auto& [databaseClass, collection] : mCollections) {
        collection->remove_all_files();
    }
    mByIndex.clear();
    mByPath.clear();
}

void SqlFileSystem_t::RegisterFileCollection(
    const std::shared_ptr<SqlFileCollection_t>& collection) {
    base::Assert(mCollections.emplace(collection->DatabaseClass(), collection).second);
    // What the collection held before is dropped, so that it mirrors the registry alone. Filling
    // it by index keeps the order in which the files were added.
    collection->remove_all_files();
    for (const auto& [index, file] : mByIndex) {
        if (file->DatabaseClass() == collection->DatabaseClass()) {
            collection->add_file(file);
        }
    }
}

SharedSqlFile_t SqlFileSystem_t::GetFileAtDbIndex(std::uint32_t index) const {
    return ValueOrNull(mByIndex, index);
}

// Tells upper from lower case, unlike the check in AddFile: the path must be spelled as it was
// when the file was added.
SharedSqlFile_t SqlFileSystem_t::GetFileAtPath(const std::string& exactPath) const {
    return ValueOrNull(mByPath, exactPath);
}

// The plain pointer outlives the temporary it is taken from because the map keeps its own share of
// the collection.
SqlFileCollection_t* SqlFileSystem_t::GetCollection(std::uint32_t databaseClass) const {
    return ValueOrNull(mCollections, databaseClass).get();
}

}  // namespace mdb
