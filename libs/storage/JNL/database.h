#pragma once

#include "JNL/journal.h"

namespace jnl {

// The base of a database that records its changes. They go into one journal at a time, which
// somebody else owns.
class Database_t {
public:
    virtual ~Database_t() = default;

    // Null: changes are not recorded.
    void record_to(Journal_t* journal) { mRecordJournal = journal; }
    Journal_t* RecordJournal() const { return mRecordJournal; }

    // Undoes the latest transaction of the journal. There is a Redo only if another journal records
    // meanwhile: the one that is played back records nothing.
    void playback_from(Journal_t& journal);
    Journal_t* PlaybackJournal() const { return mPlaybackJournal; }  // null unless that is going on

    // Restores a database's current journal at the end of a scope.
    class Saver_t;

private:
    Journal_t* mRecordJournal = nullptr;
    Journal_t* mPlaybackJournal = nullptr;
};

class Database_t::Saver_t : public glo::NonCopyable_t {
public:
    explicit Saver_t(Database_t& database)
        : mDatabase(database), mJournal(database.RecordJournal()) {}
    ~Saver_t() { mDatabase.record_to(mJournal); }

private:
    Database_t& mDatabase;
    Journal_t* mJournal;
};

// Records what a longer piece of work does to a database, an import for example, so that it can be
// undone as one, or taken back at once when it fails:
//
//     jnl::UndoJournal_t journal(database);
//     try {
//         ReadFile(database);
//     } catch (const glo::Exception_t&) {
//         journal.rollback();
//         throw;
//     }
//
// In the destructor the work becomes one transaction of the journal that recorded before.
class UndoJournal_t : public Journal_t {
public:
    explicit UndoJournal_t(Database_t& database);
    ~UndoJournal_t() override;

    // Undoes what was done since the last complete transaction, and records nothing of that.
    void rollback();

private:
    Database_t& mDatabase;
    Journal_t* mPrevious;
};

}  // namespace jnl
