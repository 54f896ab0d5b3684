#pragma once

#include <memory>
#include <string>
#include <vector>

#include "JNL/superjournal.h"
#include "UDB/database/database.h"
#include "support/notification_log.h"

namespace probe {

// The database with its journals, as a program with an Undo menu would keep it.
class Session_t : public jnl::SuperjournalDbIntf_t, private jnl::JournalPlaybackListener_t {
public:
    explicit Session_t(std::unique_ptr<udb::Database_t> database) : mDatabase(std::move(database)) {
        mDatabase->record_to(&mUndoJournal);
        mDatabase->Broadcaster().Attach(&mLog);
        mUndoJournal.AddPlaybackListener(this);
        jnl::Superjournal().AddDb(this);
    }
    ~Session_t() override { jnl::Superjournal().RemoveDb(this); }

    udb::Database_t& Database() { return *mDatabase; }
    std::vector<std::string> TakeNotifications() { return mLog.Take(); }

    void Complete() { mDatabase->transaction_complete(); }

    void Undo() override { Play(mUndoJournal, mRedoJournal); }
    void Redo() override { Play(mRedoJournal, mUndoJournal); }
    void ClearUndoJournal() override { mUndoJournal.clear(); }
    void ClearRedoJournal() override { mRedoJournal.clear(); }
    jnl::Journal_t& UndoJournal() override { return mUndoJournal; }
    jnl::Journal_t& RedoJournal() override { return mRedoJournal; }

private:
    // A new change ends what could be redone.
    void PlaybackTransactionRecorded() override {
        if (!mDatabase->PlaybackJournal()) {
            ClearRedoJournal();
        }
    }
    void JournalCleared(jnl::Journal_t*) override {}

    void Play(jnl::Journal_t& from, jnl::Journal_t& into) {
        const udb::Database_t::Saver_t saver(*mDatabase);
        mDatabase->record_to(&into);
        mDatabase->playback_from(from);
    }

    std::unique_ptr<udb::Database_t> mDatabase;
    jnl::Journal_t mUndoJournal;
    jnl::Journal_t mRedoJournal;
    udb::testing::NotificationLog_t mLog;
};

// The session that the `data` verbs work with, from command to command. It begins with a new
// database.
Session_t& Session();
void BeginSession(std::unique_ptr<udb::Database_t> database);  // in its place

}  // namespace probe
