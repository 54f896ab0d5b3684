#pragma once

#include "JNL/database.h"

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

// Reads .adm files into a database, as udb::MergeDatabase does. All that one reader has read can be
// undone in one step.
//
// When a file can't be read, the database gets back to what it was when the reader was made, and
// the error passes on: InvalidFileFormat_t, VersionMismatch_t (ADM/exception.h), or one of the
// file's own.
class FileReader_t {
public:
    explicit FileReader_t(udb::Database_t& database);

    // The progress counts the bytes of this file.
    void Read(fil::FileIntf_t& file, thr::Progress_t& progress);
    // For an error between two files.
    void TakeEverythingBack();

private:
    // Forgets nothing, so that everything can be taken back.
    class Journal_t : public jnl::UndoJournal_t {
    public:
        explicit Journal_t(jnl::Database_t& database) : UndoJournal_t(database) {
            KeepAllTransactions();
        }
    };

    udb::Database_t& mDatabase;
    Journal_t mJournal;
};

}  // namespace adm
