/*
 * Saves small track documents into a test folder, then calls ClearSideFolders with shifted times
 * to see which side files go and when. A save marks the file that the replaced document named, and
 * LookAfter plays a later visit without moving the real clock. Marks stay on the files between
 * steps, so the order of saves, removals and looks matters.
 */
#include "UDB/files/side_folders.h"

#include <gmock/gmock.h>

#include <cmath>
#include <ctime>
#include <filesystem>

#include "UDB/database/database_file.h"
#include "UDB/database/testing.h"

using namespace udb;
using namespace udb::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

namespace {

constexpr double cDay = 24 * 3600;

class SideFolders : public DatabaseFixture_t {
protected:
    // Saves a track as the only record. Gives the path of its side file.
    std::wstring SaveTrack(const std::wstring& document, int points) {
        // A fresh database holds the new track alone, so a second save under the same name drops
        // the first one's file.
        Database_t database(Name_t(), 8);
        std::vector<geo::Position_t> positions;
        for (int i = 0; i < points; ++i) {
            positions.push_back(At(i, i));
        }
        database.trk_insert(Trk(L"Walk"), TrackThrough(positions));
        SaveDatabase(database, mFolder + document);
        return L"TrackSegments/" +
               plat::ReadableWide(database.Tracks().begin()->second.SideFileName());
    }

    void LookAfter(double days) { ClearSideFolders(mFolder, mNow + days * cDay); }
    bool IsThere(const std::wstring& name) const { return Content(name) != "(missing)"; }
    void Remove(const std::wstring& name) const { plat::fs::Remove(Narrow(mFolder + name)); }

    const double mNow = static_cast<double>(std::time(nullptr));
};

}  // namespace

TEST_F(SideFolders, AFileGoesAMonthAfterASaveDroppedIt) {
    const std::wstring old = SaveTrack(L"data", 3);
    const std::wstring ofKilledSave = L"TrackSegments/0BEB892E-CDE2-48C4-A544-C61FD79DAD70";
    Put(ofKilledSave, "half");
    const std::wstring present = SaveTrack(L"data", 4);
    Put(L"TrackSegments/notes.txt", "the user's own");
    // The month has 31 days and counts from the save, which touched the file: 30 days are too few,
    // 33 are enough.
    LookAfter(30);
    EXPECT_TRUE(IsThere(old));
    LookAfter(33);
    EXPECT_FALSE(IsThere(old));
    LookAfter(100);
    LookAfter(200);
    EXPECT_TRUE(IsThere(present));
    EXPECT_THAT(Names(L"TrackSegments"), SizeIs(3));
}

TEST_F(SideFolders, ADocumentThatWasTakenAwayFindsItsFiles) {
    const std::wstring taken = SaveTrack(L"2019", 3);
    const std::wstring old = SaveTrack(L"2024", 4);
    Remove(L"2019");
    // This save compares with the replaced 2024 alone, so it marks the file with 4 points and not
    // that of 2019.
    SaveTrack(L"2024", 5);
    LookAfter(100);
    EXPECT_FALSE(IsThere(old));
    LookAfter(200);
    EXPECT_TRUE(IsThere(taken));
}

TEST_F(SideFolders, AClockThatJumpsDeletesNothing) {
    const std::wstring old = SaveTrack(L"data", 3);
    SaveTrack(L"data", 4);
    // At -20'000 the mark lies in the future, so nothing happens. At 4000 it is more than 365 days
    // old and is renewed for that day. Day 100 then lies before it, and 4033 is 33 days after it,
    // past the 31.
    LookAfter(-20'000);
    LookAfter(4000);
    LookAfter(100);
    EXPECT_TRUE(IsThere(old));
    LookAfter(4033);
    EXPECT_FALSE(IsThere(old));
}

TEST_F(SideFolders, OnlyOurMarkCounts) {
    const std::wstring old = SaveTrack(L"data", 3);
    SaveTrack(L"data", 4);
    const std::string file = Narrow(mFolder + old);
    plat::fs::Status marked;
    ASSERT_FALSE(plat::fs::GetStatus(file, marked));
    const double cHour = 3600;
    const double aMonthAgo = std::floor(mNow / cDay - 40) * cDay;
    // The first date is a full hour, so it is no mark. The second has the right seconds past the
    // hour, but forty years added to it lie far ahead, so the file isn't due.
    for (const double other : {aMonthAgo, aMonthAgo + std::fmod(marked.modified, cHour)}) {
        plat::fs::SetModified(file, other);
        LookAfter(100);
        EXPECT_TRUE(IsThere(old)) << other;
    }
    // Whole hours leave the remainder of 2066 seconds (34 * 60 + 26) as it was, so the mark still
    // counts.
    plat::fs::SetModified(file, marked.modified - 5 * cHour);  // as FAT does on a journey
    LookAfter(100);
    EXPECT_FALSE(IsThere(old));
}

TEST_F(SideFolders, WhateverADocumentNamesStays) {
    const std::wstring old = SaveTrack(L"data", 3);
    const std::string record = Content(L"data");
    const auto stays = [&] {
        LookAfter(100);
        return IsThere(old);
    };
    Put(L"a copy", record);
    SaveTrack(L"data", 4);
    Remove(L"a copy");
    EXPECT_TRUE(stays()) << "the copy was there when the file was dropped";

    Put(L"data", record);
    // A link to nothing can't be read, so the next save can't know all names and marks no file.
    std::filesystem::create_symlink("unplugged", Narrow(mFolder + L"unreadable"));
    SaveTrack(L"data", 5);
    Remove(L"unreadable");
    EXPECT_TRUE(stays()) << "another document might have named it";

    Put(L"data", record);
    SaveTrack(L"data", 6);
    Put(L"brought back", record);
    // The look takes the mark off because a readable document names the file, even while another
    // can't be read.
    std::filesystem::create_symlink("unplugged", Narrow(mFolder + L"unreadable"));
    EXPECT_TRUE(stays());
    Remove(L"unreadable");
    Remove(L"brought back");
    EXPECT_TRUE(stays()) << "it was named again";
}

TEST_F(SideFolders, UndoAndUnreadableDocumentsOnlyDelayTheEnd) {
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1), At(2, 2)}));
    SaveDatabase(mDb, mFolder + L"data");
    Complete();
    const std::wstring side = L"TrackSegments/" + plat::ReadableWide(Names(L"TrackSegments").at(0));
    mDb.trk_erase(Trk(L"Walk"));
    Complete();
    SaveDatabase(mDb, mFolder + L"data");
    LookAfter(100);
    EXPECT_TRUE(IsThere(side));
    Undo();
    // This save takes the mark off, so the file stays even when Undo no longer holds the track.
    SaveDatabase(mDb, mFolder + L"data");
    Redo();
    mUndo.clear();
    LookAfter(100);
    EXPECT_TRUE(IsThere(side)) << "the document names it again";

    SaveDatabase(mDb, mFolder + L"data");
    std::filesystem::create_symlink("unplugged", Narrow(mFolder + L"unreadable"));
    LookAfter(100);
    EXPECT_TRUE(IsThere(side));
    Remove(L"unreadable");
    LookAfter(101);
    EXPECT_FALSE(IsThere(side));
}

TEST_F(SideFolders, AnArchiveCanLeaveOutWhatWasErased) {
    const std::wstring old = SaveTrack(L"data", 3);
    const std::wstring present = SaveTrack(L"data", 4);
    EXPECT_THAT(UnnamedSideFiles(mFolder), ElementsAre(mFolder + old));
}
