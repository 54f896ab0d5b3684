// Side files of documents that are opened through links, saved elsewhere, or come from a stranger.
#include "UDB/files/side_file.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <functional>

#include "DOC/exception.h"
#include "UDB/database/side_content.h"
#include "base/files/file_error.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::SizeIs;
using namespace std::string_literals;

namespace {

const TrackId_t cWalk(Name_t(L"Walk"), TrackType_t::User);
const TrackId_t cOther(Name_t(L"Other"), TrackType_t::User);

class SideFiles : public TestFolder_t {
protected:
    SideFiles() {
        for (const wchar_t* folder : {L"a", L"b", L"links"}) {
            plat::fs::CreateFolder(Path(folder));
        }
        mDatabase.trk_insert(cWalk, Walk(3, 1));
        mDatabase.trk_insert(cOther, Walk(4, 2));
        mDatabase.wpt_insert({Name_t(L"View"), WaypointType_t::Geocache}, View(2));
        SaveDatabase(mDatabase, mFolder + L"a/db");
    }

    std::string Path(const std::wstring& name) const { return Narrow(mFolder + name); }
    void Link(const std::string& target, const std::wstring& name) const {
        std::filesystem::create_symlink(target, Path(name));
    }
    // That of the track "Walk".
    std::wstring PointsIn(const std::wstring& document) const {
        const auto database = OpenDatabase(mFolder + document);
        return document.substr(0, document.rfind(L'/') + 1) + L"TrackSegments/" +
               plat::ReadableWide(database->trk_find(cWalk)->second.SideFileName());
    }
    bool IsWhole(const std::wstring& document) const {
        return ContentOf(mFolder + document) == ContentOf(mDatabase);
    }
    // By a program that has only just opened the document.
    void Copy(const std::wstring& from, const std::wstring& to) const {
        SaveDatabase(*OpenDatabase(mFolder + from), mFolder + to);
    }

    Database_t mDatabase{Name_t(), 8};
};

}  // namespace

TEST_F(SideFiles, LieBesideTheDocumentAndNotBesideALinkToIt) {
    Link("../a/db", L"links/db");
    EXPECT_TRUE(IsWhole(L"links/db"));
    const auto opened = OpenDatabase(mFolder + L"links/db");
    for (Database_t* database : {opened.get(), &mDatabase}) {
        database->trk_update(cWalk, Walk(5, 3));
    }
    SaveDatabase(*opened, mFolder + L"links/db");
    EXPECT_TRUE(IsWhole(L"a/db"));
    EXPECT_THAT(Names(L"links"), SizeIs(1));

    // The first save through a link that leads to nothing yet.
    Link("../b/new", L"links/new");
    Copy(L"a/db", L"links/new");
    EXPECT_TRUE(IsWhole(L"b/new"));
}

TEST_F(SideFiles, ThatLieBesideALinkAreFoundAndStay) {
    std::filesystem::rename(Path(L"a/TrackSegments"), Path(L"links/TrackSegments"));
    Link("../a/db", L"links/db");
    EXPECT_FALSE(IsWhole(L"a/db"));
    EXPECT_TRUE(IsWhole(L"links/db"));
    Copy(L"links/db", L"links/db");
    EXPECT_TRUE(IsWhole(L"a/db"));
    EXPECT_THAT(Names(L"links/TrackSegments"), SizeIs(2));
}
