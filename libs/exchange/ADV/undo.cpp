/*
 * Takes back changes to an adventure and steers its journals. The actions look up their adventure
 * by its id when they are undone. PlayBack() runs one journal and records into the other, so that
 * undo and redo feed each other.
 */
#include "ADV/actions.h"
#include "ADV/manager.h"
#include "GLO/temporary_value.h"

namespace adv {

void MetadataChanged_t::Undo() const {
    if (const AdventurePtr_t adventure = AdventureFromId(mId)) {
        adventure->Metadata(mBefore, mType);
    }
}

void AddedAdventure_t::Undo() const {
    if (!Manager().Remove(mId)) {
        throw KeyNotFound_t(__FILE__, __LINE__, mId);
    }
}

void DeletedAdventure_t::Undo() const {
    if (!Manager().Reactivate(mId)) {
        throw KeyNotFound_t(__FILE__, __LINE__, mId);
    }
}

void Adventure_t::ClearRedoJournal() {
    if (!mInPlayback) {
        mRedoJournal.clear();
    }
}

void Adventure_t::JournalingEnabled(bool isEnabled) {
    mJournalingEnabled = isEnabled;
    mDatabase.record_to(isEnabled ? &mUndoJournal : nullptr);
}

void Adventure_t::Record(std::unique_ptr<jnl::Action_t> action) {
    StartTransaction();
    if (jnl::Journal_t* const journal = mDatabase.RecordJournal()) {
        journal->push(std::move(action));
    }
}

void Adventure_t::PlayBack(jnl::Journal_t& from, jnl::Journal_t& to) {
    if (from.IsEmpty() || !mJournalingEnabled) {
        return;
    }
    // While this is set, ClearRedoJournal() does nothing. Edits made by the playback would
    // otherwise wipe the steps that redo needs.
    const glo::TemporaryValue_t playing(mInPlayback, true);
    const jnl::Database_t::Saver_t saver(mDatabase);
    mDatabase.record_to(&to);
    mDatabase.playback_from(from);
}

}  // namespace adv
