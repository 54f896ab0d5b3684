#include "UDB/files/side_folders.h"

#include <gmock/gmock.h>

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

TEST_F(SideFolders, AFileGoesAMonthAfterItWasFoundUnnamed) {
    const std::wstring old = SaveTrack(L"data", 3);
    const std::wstring present = SaveTrack(L"data", 4);
    Put(L"TrackSegments/notes.txt", "the user's own");
    LookAfter(100);
    LookAfter(129);
    EXPECT_TRUE(IsThere(old));
    LookAfter(132);
    EXPECT_FALSE(IsThere(old));
    EXPECT_TRUE(IsThere(present));
    LookAfter(1000);
    LookAfter(2000);
    EXPECT_THAT(Names(L"TrackSegments"), SizeIs(2));
}

TEST_F(SideFolders, AClockThatJumpsOrACopyBeginsTheMonthAnew) {
    const std::wstring old = SaveTrack(L"data", 3);
    SaveTrack(L"data", 4);
    LookAfter(-20'000);
    LookAfter(0);
    LookAfter(4000);
    LookAfter(100);
    EXPECT_TRUE(IsThere(old));
    const std::string content = Content(old);
    Remove(old);
    Put(old, content);
    LookAfter(140);
    EXPECT_TRUE(IsThere(old));
    LookAfter(180);
    EXPECT_FALSE(IsThere(old));
}

TEST_F(SideFolders, WhateverADocumentNamesStays) {
    const std::wstring old = SaveTrack(L"data", 3);
    const std::string record = Content(L"data");
    SaveTrack(L"data", 4);
    const auto stays = [&] {
        LookAfter(100);
        LookAfter(200);
        return IsThere(old);
    };
    Put(L"a copy", record);
    EXPECT_TRUE(stays());
    Remove(L"a copy");
    std::filesystem::create_symlink("unplugged", Narrow(mFolder + L"unreadable"));
    EXPECT_TRUE(stays());
    Remove(L"unreadable");

    // A document that was taken away and brought back: its month begins when it is replaced.
    LookAfter(0);
    Put(L"data", record);
    SaveTrack(L"data", 5);
    LookAfter(100);
    EXPECT_TRUE(IsThere(old));
    LookAfter(132);
    EXPECT_FALSE(IsThere(old));
}

TEST_F(SideFolders, WhatUndoNeedsStays) {
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1), At(2, 2)}));
    SaveDatabase(mDb, mFolder + L"data");
    Complete();
    const std::wstring side = L"TrackSegments/" + plat::ReadableWide(Names(L"TrackSegments").at(0));
    mDb.trk_erase(Trk(L"Walk"));
    Complete();
    SaveDatabase(mDb, mFolder + L"data");
    LookAfter(100);
    LookAfter(200);
    EXPECT_TRUE(IsThere(side));
    mUndo.clear();
    mRedo.clear();
    LookAfter(300);
    LookAfter(400);
    EXPECT_FALSE(IsThere(side));
}

TEST_F(SideFolders, AnArchiveCanLeaveOutWhatWasErased) {
    const std::wstring old = SaveTrack(L"data", 3);
    const std::wstring present = SaveTrack(L"data", 4);
    EXPECT_THAT(UnnamedSideFiles(mFolder), ElementsAre(mFolder + old));
}
