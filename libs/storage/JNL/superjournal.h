#pragma once

#include <map>
#include <vector>

#include "JNL/journal.h"

// Undo and redo for the whole program: whichever database changed last is undone first.
namespace jnl {

// A database that takes part.
class SuperjournalDbIntf_t {
public:
    virtual ~SuperjournalDbIntf_t() = default;

    // Plays the undo journal back while recording into the redo journal, then records into the undo
    // journal again. Redo() is the reverse. A transaction that starts otherwise clears the redo
    // journal.
    virtual void Undo() = 0;
    virtual void Redo() = 0;

    virtual void ClearUndoJournal() = 0;
    virtual void ClearRedoJournal() = 0;
    virtual Journal_t& UndoJournal() = 0;
    virtual Journal_t& RedoJournal() = 0;
};

// Tells the superjournal what happens in the two journals of a database.
class SuperjournalDbListener_t : public JournalPlaybackListener_t, public glo::RefCounter_t {
public:
    SuperjournalDbListener_t(SuperjournalDbIntf_t* database, Journal_t& undoJournal,
                             Journal_t& redoJournal);

    void PlaybackTransactionRecorded() override;
    void JournalCleared(Journal_t* journal) override;
    virtual void StopListening();

private:
    SuperjournalDbIntf_t* mDatabase;
    Journal_t& mUndoJournal;
    Journal_t& mRedoJournal;
};

class Superjournal_t : public glo::NonCopyable_t {
public:
    // Clears the journals of the database, which must be removed before it is destroyed.
    void AddDb(SuperjournalDbIntf_t* database);
    void RemoveDb(SuperjournalDbIntf_t* database);

    void Undo();
    void Redo();
    bool IsUndoEmpty() const { return mUndoStack.empty(); }
    bool IsRedoEmpty() const { return mRedoStack.empty(); }

    // Applies to all databases.
    void ClearUndoJournal();
    void ClearRedoJournal();

    // Clears all journals. Nothing else has any effect from then on.
    void ShutDown();
    bool IsShuttingDown() const { return mIsShuttingDown; }

    // For the listeners: a transaction of the database is complete, or its journal was cleared.
    void RecordAction(SuperjournalDbIntf_t* database);
    void ClearUndoActions(SuperjournalDbIntf_t* database);
    void ClearRedoActions(SuperjournalDbIntf_t* database);

private:
    // A database for each transaction, the latest at the end.
    using Stack_t = std::vector<SuperjournalDbIntf_t*>;

    // The database whose transaction comes next; null, and a line in the log, when it is gone.
    SuperjournalDbIntf_t* TakeLatest(Stack_t& stack, const wchar_t* operation);

    std::map<SuperjournalDbIntf_t*, glo::SmartPtr_t<SuperjournalDbListener_t>> mDatabases;
    Stack_t mUndoStack;
    Stack_t mRedoStack;
    Stack_t* mRecordTarget = &mUndoStack;  // the other one while something is undone
    bool mIsShuttingDown = false;
};

Superjournal_t& Superjournal();

}  // namespace jnl
