/*
 * Keeps actions in a deque, the oldest in front. They come in through Append, which counts a
 * transaction when its complete mark arrives. They leave at the back when undone or cleared, and
 * at the front when there are too many transactions. Only actions that are cleared or dropped get
 * their Cleanup; undone ones do not.
 */
#include "JNL/journal.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/except.h"

namespace jnl {

namespace {

constexpr std::uint64_t cMaximumTransactions = 5;

}  // namespace

// Destroys the newest first, an order that the deque itself would not promise.
Journal_t::~Journal_t() {
    while (!mActions.empty()) {
        TakeNewest();
    }
}

void Journal_t::push(std::unique_ptr<Action_t> action) {
    Append(std::move(action));
    LimitStackDepth();
}

// The other journal must not be this one, since pushing invalidates the iterators of the loop.
void Journal_t::copy(const Journal_t& other) {
    for (const auto& action : other.mActions) {
        push(action->Clone());
    }
}

void Journal_t::move(Journal_t& other) {
    other.mTransactionCount = 0;
    for (auto& action : std::exchange(other.mActions, {})) {
        Append(std::move(action));
    }
    LimitStackDepth();
}

void Journal_t::playback() {
    // Asked before the loop takes the marks away. An open transaction was not counted, so undoing
    // it must not lower the count.
    const bool isComplete = !IsEmpty() && !HasOpenTransaction();
    while (!mActions.empty()) {
        const auto action = TakeNewest();
        action->Undo();
        if (action->StopPlayback()) {
            mTransactionCount -= isComplete ? 1 : 0;
            return;
        }
    }
}

void Journal_t::compress() {
    if (mActions.empty()) {
        return;
    }
    base::Assert(mActions.front()->StopPlayback());
    const auto isStart = [](const auto& action) { return action->StopPlayback(); };
    // Start a complete start b complete becomes start a complete b complete. With one start mark
    // left, playback runs through to the beginning.
    mActions.erase(std::remove_if(mActions.begin() + 1, mActions.end(), isStart), mActions.end());
    mTransactionCount = 1;
}

void Journal_t::clear() {
    while (!mActions.empty()) {
        TakeNewest()->Cleanup();
    }
    mTransactionCount = 0;
    NotifyClear();
}

bool Journal_t::HasOpenTransaction() const {
    return !mActions.empty() && !mActions.back()->StartPlayback();
}

bool Journal_t::HasCompleteTransaction() const {
    if (mActions.empty() || HasOpenTransaction()) {
        return false;
    }
    // A second complete mark completes nothing.
    const auto mark = std::find_if(mActions.rbegin() + 1, mActions.rend(), [](const auto& action) {
        return action->StartPlayback() || action->StopPlayback();
    });
    // In start a complete b complete, the search from the last mark meets the first complete mark,
    // so the merged transaction counts once.
    return mark != mActions.rend() && !(*mark)->StartPlayback();
}

void Journal_t::NotifyPlaybackTransaction() {
    for (JournalPlaybackListener_t* listener : mListeners) {
        listener->PlaybackTransactionRecorded();
    }
}

void Journal_t::NotifyClear() {
    for (JournalPlaybackListener_t* listener : mListeners) {
        listener->JournalCleared(this);
    }
}

void Journal_t::LimitStackDepth() {
    while (mIsLimited && mTransactionCount > cMaximumTransactions) {
        DropOldestTransaction();
    }
}

void Journal_t::Append(std::unique_ptr<Action_t> action) {
    mActions.push_back(std::move(action));
    if (HasCompleteTransaction()) {
        ++mTransactionCount;
        NotifyPlaybackTransaction();
    }
}

// One that was made of several has a complete mark for each, so only the next start mark tells
// where it ends.
void Journal_t::DropOldestTransaction() {
    // Collected first, because they come off oldest first but must be cleaned up newest first.
    std::vector<std::unique_ptr<Action_t>> dropped;
    bool isComplete = false;
    while (!mActions.empty() && !(isComplete && mActions.front()->StopPlayback())) {
        isComplete |= mActions.front()->StartPlayback();
        dropped.push_back(std::move(mActions.front()));
        mActions.pop_front();
    }
    mTransactionCount = mActions.empty() ? 0 : mTransactionCount - 1;
    for (; !dropped.empty(); dropped.pop_back()) {
        dropped.back()->Cleanup();
    }
}

// The journal must not be empty.
std::unique_ptr<Action_t> Journal_t::TakeNewest() {
    auto action = std::move(mActions.back());
    mActions.pop_back();
    return action;
}

}  // namespace jnl
