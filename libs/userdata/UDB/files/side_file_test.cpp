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

// Each test starts with a/db, whose two tracks have their points in a/TrackSegments, and with
// empty folders b and links. mDatabase stays in memory as the measure for IsWhole.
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
        // Only the document knows the name, so it must still open when this is called. For a/db
        // the result is a/TrackSegments/ and the name, relative to the test's folder.
        const auto database = OpenDatabase(mFolder + document);
        return document.substr(0, document.rfind(L'/') + 1) + L"TrackSegments/" +
               plat::ReadableWide(database->trk_find(cWalk)->second.SideFileName());
    }
    bool IsWhole(const std::wstring& document) const {
        return ContentOf(mFolder + document) == ContentOf(mDatabase);
    }
    // By a program that has only just opened the document.
    void Copy(const std::wstring& from, const std::wstring& to) const {
        // The opened database isn't mDatabase, which was given the points in memory, so the save
        // depends on the side files that it can read on disk.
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
    // Read notes the place beside the link too, so this save finds the content there and writes it
    // beside the document.
    Copy(L"links/db", L"links/db");
    EXPECT_TRUE(IsWhole(L"a/db"));
    EXPECT_THAT(Names(L"links/TrackSegments"), SizeIs(2));
}

TEST_F(SideFiles, NoSaveElsewhereLosesInSilenceWhatCannotBeRead) {
    const std::wstring points = PointsIn(L"a/db");
    // The content still exists here, but under a name that CreateGUID() doesn't make, so a link to
    // it must not be read.
    std::filesystem::rename(Path(points), Path(L"points"));
    const struct {
        const char* what;
        std::function<void()> spoil;
    } cases[] = {
        {"a link in a circle", [&] { Link(Path(points), points); }},
        {"a link to another disk", [&] { Link("/gone", points); }},
        {"a folder", [&] { plat::fs::CreateFolder(Path(points)); }},
        {"a pipe", [&] { mkfifo(Path(points).c_str(), 0600); }},
        {"a device", [&] { Link("/dev/zero", points); }},
        {"the user's other data", [&] { Link(Path(L"points"), points); }},
        {"another disk with all of them",
         [&] {
             // The file's own path is now simply missing. That the link in place of its folder
             // leads to nothing tells this from a deleted file.
             std::filesystem::rename(Path(L"a/TrackSegments"), Path(L"segments"));
             Link("/gone", L"a/TrackSegments");
         }},
    };
    // The last case moves the whole folder away, so it has to stay last: the others need
    // a/TrackSegments.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        c.spoil();
        const std::wstring to = L"to " + std::to_wstring(&c - cases) + L"/";
        Put(to + L"old", "old");
        try {
            Copy(L"a/db", to + L"old");
            ADD_FAILURE();
        } catch (const base::file::Exception_t& error) {
            EXPECT_THAT(error.what(), HasSubstr(Path(L"a/TrackSegments/")));
        }
        EXPECT_EQ(Content(to + L"old"), "old");
        EXPECT_THAT(Names(to + L"GeocacheLogs"), IsEmpty());

        const auto opened = OpenDatabase(mFolder + L"a/db");
        EXPECT_THROW(SaveDatabase(*opened, mFolder + to + L"new"), doc::SavedInPart_t);
        const std::string saved = ContentOf(mFolder + to + L"new");
        EXPECT_THAT(saved, HasSubstr("Walk lost lost lost"));
        EXPECT_THAT(saved, HasSubstr("View 2/2"));
        // Both folders are now among the places that the records know, so their documents lose
        // nothing by another save.
        for (const std::wstring& known : {to + L"new", L"a/db"s}) {
            EXPECT_NO_THROW(SaveDatabase(*opened, mFolder + known));
        }
        std::filesystem::remove_all(Path(points));
    }
}

TEST_F(SideFiles, AMissingOneIsNoMissingDisk) {
    const auto opened = OpenDatabase(mFolder + L"a/db");
    std::filesystem::rename(Path(L"a"), Path(L"unplugged"));
    EXPECT_THROW(SaveDatabase(*opened, mFolder + L"b/first"), doc::SavedInPart_t);
    plat::fs::CreateFolder(Path(L"a"));  // as the place where it was mounted
    plat::fs::CreateFolder(Path(L"c"));
    // A third folder is needed, since the records know b from the first save. There the file is
    // merely missing, but an empty a passes for an unplugged disk.
    EXPECT_THROW(SaveDatabase(*opened, mFolder + L"c/second"), doc::SavedInPart_t);
    std::filesystem::rename(Path(L"unplugged"), Path(L"a"));

    const std::wstring points = PointsIn(L"a/db");
    const std::string content = Content(points);
    std::filesystem::remove(Path(points));
    plat::fs::CreateFolder(Path(L"d"));
    // The folder a still holds the document, so the file counts as deleted and the save doesn't
    // throw. d/db keeps its name.
    Copy(L"a/db", L"d/db");
    EXPECT_FALSE(IsWhole(L"d/db"));
    Put(L"d" + points.substr(1), content);  // it was on its way
    EXPECT_TRUE(IsWhole(L"d/db"));
}

TEST_F(SideFiles, HalfOfOneFromAKilledSaveIsNotTakenForTheWhole) {
    const std::wstring points = PointsIn(L"a/db");
    // The path in points begins with a, so this puts an empty file of the same name into
    // b/TrackSegments.
    Put(L"b" + points.substr(1), "");
    const auto opened = OpenDatabase(mFolder + L"a/db");
    std::filesystem::rename(Path(L"a"), Path(L"unplugged"));
    // Nothing can be read to compare with the empty file, so its place isn't noted as known.
    EXPECT_THROW(SaveDatabase(*opened, mFolder + L"b/db"), doc::SavedInPart_t);
    std::filesystem::rename(Path(L"unplugged"), Path(L"a"));
    // Now the content can be read and differs from the file in b, so it goes to a new name and the
    // half file is left alone.
    SaveDatabase(*opened, mFolder + L"b/db");
    EXPECT_TRUE(IsWhole(L"b/db"));
}

TEST_F(SideFiles, ABackupThatHasThemGoesOn) {
    Copy(L"a/db", L"b/db");
    const std::wstring points = PointsIn(L"a/db");
    std::filesystem::remove(Path(points));
    // A link to itself can't be read and isn't missing either. The save still passes, since a
    // document in b names the file that lies there.
    Link(Path(points), points);
    Copy(L"a/db", L"b/db");
    EXPECT_TRUE(IsWhole(L"b/db"));
}

TEST_F(SideFiles, MayLieOnAnotherDisk) {
    std::filesystem::rename(Path(L"a/TrackSegments"), Path(L"disk"));
    // Behind the link to the folder the files still have names as CreateGUID() makes them, so they
    // may be read.
    Link("../disk", L"a/TrackSegments");
    EXPECT_TRUE(IsWhole(L"a/db"));
    Copy(L"a/db", L"b/db");
    EXPECT_TRUE(IsWhole(L"b/db"));
}

TEST_F(SideFiles, AnAdministratorLeavesThemToTheUser) {
    constexpr uid_t cUser = 1234;
    if (chown(Path(L"b").c_str(), cUser, cUser) != 0) {
        GTEST_SKIP() << "only an administrator writes files of others";
    }
    Link("../links", L"b/Thumbnails");  // where others may put one
    Copy(L"a/db", L"b/db");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(Path(L"b"))) {
        struct stat status;
        ASSERT_EQ(0, stat(entry.path().c_str(), &status));
        // stat looks through the link, so for Thumbnails this is the owner of the folder links,
        // and the iterator doesn't go in there.
        EXPECT_EQ(status.st_uid, entry.is_symlink() ? 0 : cUser) << entry.path();
    }
    struct stat behindLink;
    ASSERT_EQ(0, stat((Path(L"links/") + Names(L"links").at(0)).c_str(), &behindLink));
    EXPECT_EQ(behindLink.st_uid, 0u);
}
