#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <set>

#include "GLO/smart_ptr.h"
#include "JNL/action.h"

namespace jnl {

class Journal_t;

class JournalPlaybackListener_t {
public:
    virtual ~JournalPlaybackListener_t() = default;
    virtual void PlaybackTransactionRecorded() = 0;  // a transaction is complete
    virtual void JournalCleared(Journal_t* journal) = 0;
};

// The changes of a database, oldest first, as transactions that can be undone one by one.
//
// It keeps the latest five transactions and whatever belongs to one that is still open. Journals
// are used on the thread of their database.
class Journal_t : public glo::NonCopyable_t {
public:
    Journal_t() = default;
    virtual ~Journal_t();  // forgets the actions; nobody is told, and nothing is cleaned up

    void push(std::unique_ptr<Action_t> action);
    void copy(const Journal_t& other);
    void move(Journal_t& other);  // the other one's listeners are not notified

    // Undoes the latest transaction, or what there is of an open one. When an action throws, it and
    // those undone before it are gone from the journal.
    void playback();

    // Merges all transactions into one. The process ends when the journal doesn't begin with one.
    void compress();

    void clear();

    // Whether changes have been recorded since the last complete mark.
    bool HasOpenTransaction() const;
    // Whether the latest action completes a transaction.
    bool HasCompleteTransaction() const;
    bool IsEmpty() const { return mActions.empty(); }
    std::uint64_t TransactionCount() const { return mTransactionCount; }  // complete ones

    // Listeners are not owned, and must not be added or removed during a notification.
    void AddPlaybackListener(JournalPlaybackListener_t* listener) { mListeners.insert(listener); }
    void RemovePlaybackListener(JournalPlaybackListener_t* listener) { mListeners.erase(listener); }
    void NotifyPlaybackTransaction();
    void NotifyClear();

    // Drops the oldest transactions until five are left.
    void LimitStackDepth();

protected:
    // For journals that hand their work on, and must not lose the beginning of it.
    void KeepAllTransactions() { mIsLimited = false; }

private:
    void Append(std::unique_ptr<Action_t> action);
    void DropOldestTransaction();
    std::unique_ptr<Action_t> TakeNewest();

    std::deque<std::unique_ptr<Action_t>> mActions;
    std::set<JournalPlaybackListener_t*> mListeners;
    std::uint64_t mTransactionCount = 0;
    bool mIsLimited = true;
};

}  // namespace jnl
