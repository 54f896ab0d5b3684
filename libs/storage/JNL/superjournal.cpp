/*
 * Keeps one order of undo and redo across several databases. Each database registered by AddDb
 * gets a listener on its two journals; a recorded transaction pushes the database onto the stack
 * that mRecordTarget points to, and a cleared journal takes its entries off again. Undo and Redo
 * pop the latest entry and let that database play its own journal back, which is recorded in turn
 * on a stack.
 */
#include "JNL/superjournal.h"

#include <string>

#include "GLO/temporary_value.h"
#include "WIN/system_info.h"

namespace jnl {

SuperjournalDbListener_t::SuperjournalDbListener_t(SuperjournalDbIntf_t* database,
                                                   Journal_t& undoJournal, Journal_t& redoJournal)
    : mDatabase(database), mUndoJournal(undoJournal), mRedoJournal(redoJournal) {
    mUndoJournal.AddPlaybackListener(this);
    mRedoJournal.AddPlaybackListener(this);
}

void SuperjournalDbListener_t::PlaybackTransactionRecorded() {
    Superjournal().RecordAction(mDatabase);
}

// The journal is told apart by its address; one that is neither of the two is ignored.
void SuperjournalDbListener_t::JournalCleared(Journal_t* journal) {
    if (journal == &mUndoJournal) {
        Superjournal().ClearUndoActions(mDatabase);
    } else if (journal == &mRedoJournal) {
        Superjournal().ClearRedoActions(mDatabase);
    }
}

void SuperjournalDbListener_t::StopListening() {
    mUndoJournal.RemovePlaybackListener(this);
    mRedoJournal.RemovePlaybackListener(this);
}

void Superjournal_t::AddDb(SuperjournalDbIntf_t* database) {
    if (mIsShuttingDown || mDatabases.contains(database)) {
        return;
    }
    // Cleared before the listener exists, so that old transactions without a stack entry can't be
    // played back later.
    database->ClearUndoJournal();
    database->ClearRedoJournal();
    mDatabases[database] =
        new SuperjournalDbListener_t(database, database->UndoJournal(), database->RedoJournal());
}

void Superjournal_t::RemoveDb(SuperjournalDbIntf_t* database) {
    if (const auto found = mDatabases.find(database); found != mDatabases.end()) {
        // Has to precede the erase, which drops the map's reference to a listener whose address
        // the journals were given.
        found->second->StopListening();
        mDatabases.erase(found);
    }
    ClearUndoActions(database);
    ClearRedoActions(database);
}

void Superjournal_t::Undo() {
    // Undoing is recorded as well: that is what can be redone.
    const glo::TemporaryValue_t target(mRecordTarget, &mRedoStack);
    // With A, B on the undo stack, B is popped and its playback is recorded on the redo stack.
    // Redo() leaves mRecordTarget at the undo stack, so B returns there: A, B.
    if (SuperjournalDbIntf_t* database = TakeLatest(mUndoStack, L"Undo")) {
        database->Undo();
    }
}

void Superjournal_t::Redo() {
    if (SuperjournalDbIntf_t* database = TakeLatest(mRedoStack, L"Redo")) {
        database->Redo();
    }
}

void Superjournal_t::ClearUndoJournal() {
    for (const auto& [database, listener] : mDatabases) {
        database->ClearUndoJournal();
    }
    mUndoStack.clear();
}

void Superjournal_t::ClearRedoJournal() {
    for (const auto& [database, listener] : mDatabases) {
        database->ClearRedoJournal();
    }
    mRedoStack.clear();
}

void Superjournal_t::ShutDown() {
    ClearUndoJournal();
    ClearRedoJournal();
    while (!mDatabases.empty()) {  // they may end in any order from here on
        RemoveDb(mDatabases.begin()->first);
    }
    mIsShuttingDown = true;
}

void Superjournal_t::RecordAction(SuperjournalDbIntf_t* database) {
    if (!mIsShuttingDown) {
        mRecordTarget->push_back(database);
    }
}

void Superjournal_t::ClearUndoActions(SuperjournalDbIntf_t* database) {
    // Takes out each entry of the database and keeps the order of the others: A, B, A without A
    // leaves B.
    std::erase(mUndoStack, database);
}

void Superjournal_t::ClearRedoActions(SuperjournalDbIntf_t* database) {
    std::erase(mRedoStack, database);
}

SuperjournalDbIntf_t* Superjournal_t::TakeLatest(Stack_t& stack, const wchar_t* operation) {
    if (stack.empty()) {
        return nullptr;
    }
    SuperjournalDbIntf_t* database = stack.back();
    // Popped before the lookup, so an entry whose database is gone doesn't block those below it.
    // Its pointer is compared but not followed.
    stack.pop_back();
    if (!mDatabases.contains(database)) {
        win::Log(std::wstring(L"WARNING: failed to find DB for ") + operation + L"().");
        return nullptr;
    }
    return database;
}

Superjournal_t& Superjournal() {
    // Allocated and not deleted, so it can still be used while other static objects are destroyed
    // at exit.
    static auto& superjournal = *new Superjournal_t;
    return superjournal;
}

}  // namespace jnl
