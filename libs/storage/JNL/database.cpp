#include "JNL/database.h"

#include "GLO/temporary_value.h"

namespace jnl {

void Database_t::playback_from(Journal_t& journal) {
    const glo::TemporaryValue_t playing(mPlaybackJournal, &journal);
    const Saver_t saver(*this);
    if (mRecordJournal == &journal) {  // it would never come to its end
        record_to(nullptr);
    }
    journal.playback();
}

UndoJournal_t::UndoJournal_t(Database_t& database)
    : mDatabase(database), mPrevious(database.RecordJournal()) {
    if (mPrevious != nullptr) {
        KeepAllTransactions();
    }
    mDatabase.record_to(this);
}

UndoJournal_t::~UndoJournal_t() {
    mDatabase.record_to(mPrevious);
    if (mPrevious == nullptr) {
        return;
    }
    try {
        compress();
        mPrevious->move(*this);
    } catch (...) {  // from a listener; the work itself is done, and a destructor can't fail
    }
}

void UndoJournal_t::rollback() {
    if (HasOpenTransaction()) {
        const Database_t::Saver_t saver(mDatabase);
        mDatabase.record_to(nullptr);
        mDatabase.playback_from(*this);
    }
}

}  // namespace jnl
