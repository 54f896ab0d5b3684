#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "UNT/side/sql/sql.h"

// The SQLite files that travel with a map product, and the registry in which a host keeps them open
// for the engine. Unlike the engine, these classes throw. All belong to one thread.
namespace mdb {

// What a file holds.
namespace db_class {
inline constexpr std::uint32_t gcDrivenRoutes = 6, gcTollFees = 12, gcNamedTrails = 13;
}

// A database with its metadata. What the file doesn't tell is 0 or empty, so a file that is no
// database opens too. The accessors throw glo::Exception_t while it is closed.
class SqlFile_t {
public:
    static constexpr char brelko_metadata_table_name[] = "brelko_metadata";
    static constexpr char brelko_metadata_part_number_column_name[] = "part_number";
    static constexpr char brelko_metadata_database_class_column_name[] = "database_class";
    static constexpr char brelko_metadata_version_column_name[] = "version";
    static constexpr char brelko_metadata_file_description_column_name[] = "description";
    static constexpr char brelko_metadata_copyright_column_name[] = "copyright";
    static constexpr char brelko_metadata_schema_version_column_name[] = "schema_version";
    static constexpr char brelko_metadata_timestamp_column_name[] = "create_timestamp";

    explicit SqlFile_t(std::string path) : mPath(std::move(path)) {}
    ~SqlFile_t() { Close(); }
    SqlFile_t(const SqlFile_t&) = delete;
    SqlFile_t& operator=(const SqlFile_t&) = delete;

    // With bits of unt::sql_mode. Throws when it is open already.
    bool Open(std::uint32_t mode);
    bool IsOpen() const { return mHandle != nullptr; }
    void Close();

    unt::SQL_dbhndl_struct* DatabaseHandle() const { return Opened().mHandle; }
    const std::string& FilePath() const { return Opened().mPath; }
    std::uint32_t DatabaseClass() const { return Opened().mMetadata.databaseClass; }
    std::uint32_t DataVersion() const { return Opened().mMetadata.dataVersion; }
    std::uint32_t SchemaVersion() const { return Opened().mMetadata.schemaVersion; }
    const std::string& PartNumber() const { return Opened().mMetadata.partNumber; }
    const std::string& FileDescription() const { return Opened().mMetadata.description; }
    const std::string& Copyright() const { return Opened().mMetadata.copyright; }
    const std::string& TimestampStr() const { return Opened().mMetadata.timestamp; }

private:
    struct Metadata_t {
        std::uint32_t databaseClass = 0, dataVersion = 0, schemaVersion = 0;
        std::string partNumber, description, copyright, timestamp;
    };

    const SqlFile_t& Opened() const;

    const std::string mPath;
    unt::SQL_dbhndl_struct* mHandle = nullptr;
    Metadata_t mMetadata;
};

using SharedSqlFile_t = std::shared_ptr<SqlFile_t>;

// A statement for the length of a scope; null when it can't be prepared.
class SqlStatement_t {
public:
    SqlStatement_t(const SqlFile_t& file, const std::string& text) {
        unt::SQL_prepare_utf8(file.DatabaseHandle(), text.c_str(), mStatement);
    }
    ~SqlStatement_t() { unt::SQL_finalize(mStatement); }
    SqlStatement_t(const SqlStatement_t&) = delete;
    SqlStatement_t& operator=(const SqlStatement_t&) = delete;

    unt::SQL_stmt_struct* Statement() const { return mStatement; }
    operator unt::SQL_stmt_struct*() const { return mStatement; }

private:
    unt::SQL_stmt_struct* mStatement = nullptr;
};

// The files of one class, in the order in which they came.
class SqlFileCollection_t {
public:
    explicit SqlFileCollection_t(std::uint32_t databaseClass) : mClass(databaseClass) {}

    void add_file(const SharedSqlFile_t& file);  // throws for one of another class
    void remove_file(const SharedSqlFile_t& file);
    void remove_all_files() { mFiles.clear(); }

    auto begin() const { return mFiles.begin(); }
    auto end() const { return mFiles.end(); }
    std::size_t size() const { return mFiles.size(); }
    std::uint32_t DatabaseClass() const { return mClass; }

private:
    std::uint32_t mClass;
    std::vector<SharedSqlFile_t> mFiles;
};

// Open files, numbered from 1. No number is given twice.
class SqlFileSystem_t {
public:
    // A path that is there already, in whatever case, is passed over.
    void AddFile(const SharedSqlFile_t& file);
    void RemoveFile(const SharedSqlFile_t& file);
    void RemoveAllFiles();

    // One for a class. From now on it holds the files of that class, and only they are counted.
    void RegisterFileCollection(const std::shared_ptr<SqlFileCollection_t>& collection);

    // Null when there is none.
    SharedSqlFile_t GetFileAtDbIndex(std::uint32_t index) const;
    SharedSqlFile_t GetFileAtPath(const std::string& exactPath) const;
    SqlFileCollection_t* GetCollection(std::uint32_t databaseClass) const;

    const std::map<std::uint32_t, SharedSqlFile_t>& FilesByIndex() const { return mByIndex; }
    auto begin() const { return mByPath.begin(); }
    auto end() const { return mByPath.end(); }
    std::size_t GetNumFiles() const { return mByPath.size(); }

private:
    std::uint32_t mNextIndex = 1;
    std::map<std::uint32_t, std::shared_ptr<SqlFileCollection_t>> mCollections;
    std::map<std::uint32_t, SharedSqlFile_t> mByIndex;
    std::map<std::string, SharedSqlFile_t> mByPath;
};

}  // namespace mdb
