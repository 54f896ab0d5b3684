#pragma once

#include <iosfwd>
#include <string>

namespace udb {
class Database_t;
}

namespace fitex {

// Adds what a FIT file holds to a database, under free keys. The caller completes the transaction.
//
// A bad file is only logged. One that fails the integrity test adds nothing. Of one whose records
// are damaged, the locations before the damage stay, and no track.
class ReadFitFiles_t {
public:
    // Opens the stream and reads it through. True when the file is whole.
    bool CheckFitFile(const std::wstring& path, std::fstream& stream) const;

    void ReadLocationFitFile(const std::wstring& path, udb::Database_t& database) const;
    // One track, if the file has points. It is named after the local time of its start, or after
    // the course.
    void ReadRecordFitFile(const std::wstring& path, udb::Database_t& database) const;
    void ReadCourseFitFile(const std::wstring& path, udb::Database_t& database) const;
};

}  // namespace fitex
