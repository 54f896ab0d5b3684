/*
 * Tests the journals through a small database of numbers, whose changes record their opposites as
 * actions. Insert and Erase go through Record, which puts a start mark before the first change of
 * a transaction; Complete ends it. Undo plays one journal back while the other records, so the
 * opposites become the redo step. The later tests cover UndoJournal_t, which merges or takes back
 * work, and the superjournal over two databases.
 */
#include "JNL/journal.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <stdexcept>
#include <utility>

#include "JNL/database.h"
#include "JNL/superjournal.h"

namespace {

// Serves as either mark. Undoing a start mark calls Complete: it is undone last, so this ends the
// transaction that the playback has recorded in the other journal. Undoing a complete mark does
// nothing.
class Mark_t : public jnl::Action_t {
public:
    Mark_t(bool isStart, std::function<void()> undo) : mIsStart(isStart), mUndo(std::move(undo)) {}
    void Undo() const override { mUndo(); }
    bool StartPlayback() const override { return !mIsStart; }
    bool StopPlayback() const override { return mIsStart; }
    std::unique_ptr<Action_t> Clone() const override { return std::make_unique<Mark_t>(*this); }

private:
    bool mIsStart;
    std::function<void()> mUndo;
};

class Change_t : public jnl::Action_t {
public:
    // Holds a reference to the counter, which clones share, so the counter must outlive any call
    // of Cleanup.
    Change_t(std::function<void()> undo, int& cleanups)
        : mUndo(std::move(undo)), mCleanups(cleanups) {}
    void Undo() const override { mUndo(); }
    void Cleanup() override { ++mCleanups; }
    std::unique_ptr<Action_t> Clone() const override { return std::make_unique<Change_t>(*this); }

private:
    std::function<void()> mUndo;
    int& mCleanups;
};

// A set of numbers that keeps journals as the databases of the program do.
class Numbers_t : public jnl::Database_t, public jnl::SuperjournalDbIntf_t {
public:
    explicit Numbers_t(std::set<int> numbers = {}) : numbers(std::move(numbers)) {
        record_to(&mUndoJournal);
    }

    // Records first: when Record throws, the set is unchanged. The number should be new, because
    // undoing erases it even if it was there before.
    void Insert(int number) {
        Record([this, number] { Erase(number); });
        numbers.insert(number);
    }
    void Erase(int number) {
        Record([this, number] { Insert(number); });
        numbers.erase(number);
    }
    void Complete() {
        // With nothing open no mark is pushed, so there are no empty transactions.
        if (RecordJournal() != nullptr && RecordJournal()->HasOpenTransaction()) {
            RecordJournal()->push(std::make_unique<Mark_t>(false, [] {}));
        }
    }
    // Each a transaction of its own.
    void InsertOneByOne(const std::set<int>& added) {
        for (int number : added) {
            Insert(number);
            Complete();
        }
    }

    void Undo() override {
        // Must come before the playback, or the opposites would not reach the redo journal.
        // playback_from puts back the journal it found, which is the redo journal, so Restore_t is
        // needed to return to the undo journal, also after an exception.
        record_to(&mRedoJournal);
        const Restore_t restore{*this};
        playback_from(mUndoJournal);
    }
    // The undo journal is recording already, so what is redone can be undone again.
    void Redo() override { playback_from(mRedoJournal); }
    void ClearUndoJournal() override { mUndoJournal.clear(); }
    void ClearRedoJournal() override { mRedoJournal.clear(); }
    jnl::Journal_t& UndoJournal() override { return mUndoJournal; }
    jnl::Journal_t& RedoJournal() override { return mRedoJournal; }

    std::set<int> numbers;
    int cleanups = 0;
    bool isBroken = false;

private:
    struct Restore_t {
        Numbers_t& numbers;
        ~Restore_t() { numbers.record_to(&numbers.mUndoJournal); }
    };

    void Record(std::function<void()> undo) {
        // Comes before the check for a journal, so that changes fail even while nothing is
        // recorded, as in a rollback.
        if (isBroken) {
            throw std::runtime_error("broken");
        }
        if (RecordJournal() == nullptr) {
            return;
        }
        if (!RecordJournal()->HasOpenTransaction()) {
            // New work makes the old redo steps useless. During a playback they must stay, since
            // the redo journal is then being filled or played back.
            if (PlaybackJournal() == nullptr) {
                mRedoJournal.clear();
            }
            RecordJournal()->push(std::make_unique<Mark_t>(true, [this] { Complete(); }));
        }
        RecordJournal()->push(std::make_unique<Change_t>(std::move(undo), cleanups));
    }

    jnl::Journal_t mUndoJournal;
    jnl::Journal_t mRedoJournal;
};

using Set_t = std::set<int>;

}  // namespace

TEST(Journal, UndoesOneTransactionAtATime) {
    Numbers_t database;
    database.Insert(1);
    database.Insert(2);
    database.Complete();
    database.Insert(3);
    database.Complete();
    database.Insert(4);  // still open

    database.Undo();
    EXPECT_EQ(database.numbers, Set_t({1, 2, 3}));
    // The open transaction was never counted, so undoing it leaves the two complete ones.
    EXPECT_EQ(database.UndoJournal().TransactionCount(), 2u);
    database.Undo();
    EXPECT_EQ(database.numbers, Set_t({1, 2}));
    database.Undo();
    EXPECT_EQ(database.numbers, Set_t());
    EXPECT_EQ(database.UndoJournal().TransactionCount(), 0u);
    database.Undo();  // nothing left
    EXPECT_EQ(database.cleanups, 0);
}

TEST(Journal, KeepsFiveTransactions) {
    Numbers_t database;
    database.InsertOneByOne({1, 2, 3, 4, 5, 6, 7});
    // Of seven transactions the first two were dropped, with one change each. Five undos then lead
    // back to 1 and 2, and the last two find nothing.
    EXPECT_EQ(database.cleanups, 2);
    for (int i = 0; i < 7; ++i) {
        database.Undo();
    }
    EXPECT_EQ(database.numbers, Set_t({1, 2}));
}

TEST(Journal, PlaysBackACopy) {
    Numbers_t database;
    database.InsertOneByOne({1, 2});
    jnl::Journal_t copy;
    copy.copy(database.UndoJournal());
    // The copy has clones, so clearing the original doesn't affect it.
    database.ClearUndoJournal();
    EXPECT_EQ(copy.TransactionCount(), 2u);
    copy.playback();
    EXPECT_EQ(database.numbers, Set_t({1}));
}

TEST(Journal, IsPlayedBackAlsoWhileItRecords) {
    Numbers_t database;
    database.InsertOneByOne({1, 2});
    jnl::Journal_t& journal = database.UndoJournal();
    // The journal is both played back and recorded into. playback_from stops the recording, or
    // each undone change would add a new one, and restores it afterwards, even after an exception.
    database.playback_from(journal);
    EXPECT_EQ(database.numbers, Set_t({1}));
    EXPECT_EQ(journal.TransactionCount(), 1u);
    EXPECT_TRUE(database.RedoJournal().IsEmpty());

    database.isBroken = true;
    EXPECT_THROW(database.playback_from(journal), std::runtime_error);
    EXPECT_EQ(database.RecordJournal(), &journal);
}

TEST(UndoJournal, MakesOneTransactionOfAllSteps) {
    struct {
        const char* what;
        Set_t steps;
        Set_t later;
        int undos;
        Set_t left;
    } const cases[] = {
        {"more steps than a journal keeps", {1, 2, 3, 4, 5, 6, 7}, {}, 1, {}},
        {"dropped as a whole", {1, 2, 3}, {10, 11, 12, 13, 14}, 6, {1, 2, 3}},
        {"still there as a whole", {1, 2, 3}, {10, 11, 12, 13}, 5, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Numbers_t database;
        {
            // Its destructor, at the end of this scope, hands the steps on as one transaction.
            const jnl::UndoJournal_t journal(database);
            database.InsertOneByOne(c.steps);
        }
        EXPECT_EQ(database.UndoJournal().TransactionCount(), 1u);
        database.InsertOneByOne(c.later);
        // With five later transactions the merged one is the sixth and is dropped, so the sixth
        // undo finds nothing and 1, 2 and 3 stay. With four it is the fifth, and the fifth undo
        // takes all three numbers out.
        for (int i = 0; i < c.undos; ++i) {
            database.Undo();
        }
        EXPECT_EQ(database.numbers, c.left);
    }
}

TEST(UndoJournal, TakesBackWhatIsNotComplete) {
    Numbers_t database({1, 2, 3});
    {
        jnl::UndoJournal_t journal(database);
        database.Insert(4);
        database.Complete();
        journal.rollback();  // nothing to take back
        EXPECT_EQ(database.numbers, Set_t({1, 2, 3, 4}));

        database.Erase(1);
        database.Insert(5);
        journal.rollback();
        EXPECT_EQ(database.numbers, Set_t({1, 2, 3, 4}));
        EXPECT_EQ(database.RecordJournal(), &journal);

        // Undoing this means inserting 2 again, which throws in a broken database. The journal in
        // use and the playback state must be restored all the same.
        database.Erase(2);
        database.isBroken = true;
        EXPECT_THROW(journal.rollback(), std::runtime_error);
        EXPECT_EQ(database.RecordJournal(), &journal);
        EXPECT_EQ(database.PlaybackJournal(), nullptr);
    }
    EXPECT_EQ(database.RecordJournal(), &database.UndoJournal());
}

TEST(Superjournal, UndoesWhatChangedLast) {
    Numbers_t a;
    Numbers_t b;
    auto& journal = jnl::Superjournal();
    journal.AddDb(&a);
    journal.AddDb(&b);
    a.InsertOneByOne({1});
    b.InsertOneByOne({2});
    a.InsertOneByOne({3});

    journal.Undo();
    EXPECT_EQ(a.numbers, Set_t({1}));
    journal.Undo();
    EXPECT_EQ(b.numbers, Set_t());
    // Redoing goes from the step undone last, so b gets its 2 back before a gets its 3.
    journal.Redo();
    EXPECT_EQ(b.numbers, Set_t({2}));
    b.InsertOneByOne({4});  // takes only the redo steps of b away
    EXPECT_FALSE(journal.IsRedoEmpty());
    journal.Redo();
    EXPECT_EQ(a.numbers, Set_t({1, 3}));
    EXPECT_TRUE(journal.IsRedoEmpty());

    a.isBroken = true;
    // The latest change is the 3 that a has just redone, and a can't erase it.
    EXPECT_THROW(journal.Undo(), std::runtime_error);
    b.InsertOneByOne({5});  // recorded as something to undo all the same
    EXPECT_TRUE(journal.IsRedoEmpty());

    journal.RemoveDb(&a);
    // With a gone, the three undos take 5, 4 and 2 out of b.
    journal.Undo();
    journal.Undo();
    journal.Undo();
    EXPECT_EQ(b.numbers, Set_t());
    EXPECT_TRUE(journal.IsUndoEmpty());

    journal.ShutDown();
    b.InsertOneByOne({6});
    journal.AddDb(&a);
    journal.RecordAction(&b);
    EXPECT_TRUE(journal.IsUndoEmpty());
}
