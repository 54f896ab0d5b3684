#pragma once

namespace fil {
class FileIntf_t;
}
namespace thr {
class Progress_t;
}
namespace udb {
class Database_t;
}

namespace adm {

// Writes lists of a database, each into an .adm file of its own. Errors are those of the file.
//
// The file must be empty and open for writing. The progress counts the bytes of the one list.
class FileWriter_t {
public:
    // The database must outlive the writer, and stays as it is.
    explicit FileWriter_t(const udb::Database_t& database) : mDatabase(database) {}

    void WriteUserWaypoints(fil::FileIntf_t& file, thr::Progress_t& progress) const;
    // Writes the user's waypoints that have an alarm.
    void WriteProxWaypoints(fil::FileIntf_t& file, thr::Progress_t& progress) const;
    void WriteRoutes(fil::FileIntf_t& file, thr::Progress_t& progress) const;  // with waypoints
    void WriteTracks(fil::FileIntf_t& file, thr::Progress_t& progress) const;

private:
    const udb::Database_t& mDatabase;
};

}  // namespace adm
