// What users do with the files of their documents: they move them away and back, with or without
// the folders beside them, copy them, reach them through links, and come back months later. Disks
// fail meanwhile. Every document that lies beside its side files must have all that it had, and a
// save that can't keep something must say so.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <random>
#include <regex>
#include <set>

#include "UDB/database/side_content.h"
#include "base/files/file_error.h"
#include "support/test_folder.h"

namespace {

constexpr long cDay = 24 * 3600;

// How far time() runs ahead of the real clock. A forked child takes over the value of that moment.
// Stamps that the file system sets by itself stay real, so a file just written looks this many
// days old to code that asks time().
long gDaysPassed = 0;

}  // namespace

// In the place of the system's.
extern "C" time_t time(time_t* result) noexcept {
    // Asks the clock directly, because a call of time() would end up here again.
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const time_t seconds = now.tv_sec + gDaysPassed * cDay;
    if (result != nullptr) {
        *result = seconds;
    }
    return seconds;
}

namespace {

namespace fs = std::filesystem;
using namespace udb;
using namespace udb::testing;

// A name in a document does not tell which of these folders has its file, so the searches below
// try them all.
constexpr const char* cSideFolders[] = {"GeocacheLogs", "Thumbnails", "TrackSegments"};

// As a program that the user starts for it. False when it reports an error.
bool InNewProcess(const std::function<void()>& work) {
    // The child works on a copy of the memory. Only what it writes to files reaches the test, and
    // nothing that it changes in mDocuments, mRandom or gDaysPassed would come back.
    const pid_t child = fork();
    if (child == 0) {
        try {
            work();
        } catch (const base::file::Exception_t&) {
            // Unlike exit(), this runs no exit handlers or destructors of static objects, so the
            // child does not do the clean-up of the test program.
            _exit(1);
        }
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    // A child that a signal has ended fails the test here, and can't pass for one that reported an
    // error.
    EXPECT_TRUE(WIFEXITED(status));
    return WEXITSTATUS(status) == 0;
}

TrackId_t Trk(int number) {
    return {Name_t(L"T" + std::to_wstring(number)), TrackType_t::User};
}
WaypointId_t Wpt(int number) {
    return {Name_t(L"W" + std::to_wstring(number)), WaypointType_t::Geocache};
}

// A user at work, with Undo.
class Session_t {
public:
    // A link is followed by exists(). One whose target is missing therefore starts an empty
    // database, and saving through it has to create the document.
    explicit Session_t(const std::wstring& path)
        : mPath(path), mDatabase(fs::exists(path) ? OpenDatabase(path) : NewDatabase()) {
        mDatabase->record_to(&mUndo);
    }

    // The seed alone decides the edit, so ContentAfter() can work out beforehand what a later
    // session will save. Seed 8 takes track T2: it inserts Walk(6, 8) if T2 is missing and erases
    // T2 otherwise, as 8 is a multiple of 4. Waypoint W0 then gets View(3).
    void Edit(int seed) {
        const TrackId_t track = Trk(seed % 3);
        if (!mDatabase->Tracks().contains(track)) {
            mDatabase->trk_insert(track, Walk(3 + seed % 5, seed));
        } else if (seed % 4 == 0) {
            mDatabase->trk_erase(track);
        } else {
            mDatabase->trk_update(track, Walk(3 + seed % 5, seed));
        }
        const WaypointId_t waypoint = Wpt(seed % 2);
        mDatabase->Waypoints().contains(waypoint)
            ? void(mDatabase->wpt_update(waypoint, View(1 + seed % 6), true))
            : void(mDatabase->wpt_insert(waypoint, View(1 + seed % 6)));
        mDatabase->transaction_complete();
    }
    void Undo() {
        // The playback makes changes of its own. They go to the other journal, so that mUndo does
        // not grow while it is being played.
        mDatabase->record_to(&mRedo);
        mDatabase->playback_from(mUndo);
    }
    void Save() const { SaveAs(mPath); }
    void SaveAs(const std::wstring& path) const { SaveDatabase(*mDatabase, path); }
    const Database_t& Database() const { return *mDatabase; }

private:
    static std::unique_ptr<Database_t> NewDatabase() {
        return std::make_unique<Database_t>(Name_t(), 8);
    }

    const std::wstring mPath;
    const std::unique_ptr<Database_t> mDatabase;
    jnl::Journal_t mUndo;
    jnl::Journal_t mRedo;
};

using Names_t = std::set<std::string>;

// Of side files, wherever they stand in the bytes.
Names_t NamesIn(const std::string& document) {
    // Upper-case hex digits in groups of 8, 4, 4, 4 and 12. The document is not parsed, and a name
    // that occurs twice counts once.
    static const std::regex name("[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}");
    Names_t names;
    for (std::sregex_iterator found(document.begin(), document.end(), name), end; found != end;
         ++found) {
        names.insert(found->str());
    }
    return names;
}

class MovedDocuments : public TestFolder_t {};

// Two folders, each with a few documents that share its side folders.
class DocumentGame : public MovedDocuments, public ::testing::WithParamInterface<unsigned int> {
protected:
    DocumentGame() {
        for (const std::string& folder : cFolders) {
            fs::create_directory(mRoot + folder);
        }
        fs::create_directory(mRoot + "links");
        fs::create_directory(mRoot + "away");
    }

    void Play() {
        // Edit and MoveAlone stand here twice and so come up in 2 of 14 turns each. A move that
        // finds no fitting document does nothing, but its turn is used up.
        static constexpr void (DocumentGame::*cMoves[])() = {&DocumentGame::Create,
                                                             &DocumentGame::Edit,
                                                             &DocumentGame::Edit,
                                                             &DocumentGame::EditTwice,
                                                             &DocumentGame::SaveUnchanged,
                                                             &DocumentGame::SaveElsewhere,
                                                             &DocumentGame::MoveAlone,
                                                             &DocumentGame::MoveAlone,
                                                             &DocumentGame::MoveWithFolders,
                                                             &DocumentGame::Copy,
                                                             &DocumentGame::Delete,
                                                             &DocumentGame::LetMonthsPass,
                                                             &DocumentGame::SaveFromABadDisk,
                                                             &DocumentGame::TakeAwayForMonths};
        (this->*cMoves[Any(std::size(cMoves))])();
    }

    void ExpectAllWhole() const {
        for (const auto& [path, document] : mDocuments) {
            // A document away from its side files is not checked, but stays in mDocuments with its
            // homes, and is checked again as soon as it returns to one of them.
            if (document.homes.contains(FolderOf(path))) {
                EXPECT_EQ(ContentOf(Wide(path)), document.content) << path << mStory;
            }
        }
    }

private:
    struct Document_t {
        std::string content;  // when it lies beside its side files
        Names_t homes;        // the folders that have them
    };
    using Documents_t = std::map<std::string, Document_t>;  // by path below mRoot

    static inline const std::vector<std::string> cFolders = {"one/", "two/"};

    // The count must not be 0. The remainder is used instead of a distribution because the
    // standard fixes the numbers of mt19937 but not those of the distributions, so a seed plays
    // the same game with any library.
    std::size_t Any(std::size_t count) { return mRandom() % count; }
    std::string AnyPath() { return cFolders[Any(2)] + "abc"[Any(3)]; }
    // Gives an empty string when no document fits, which the moves have to check before they use
    // it.
    std::string AnyDocument(bool isAtHome) {
        std::vector<std::string> paths;
        for (const auto& [path, document] : mDocuments) {
            if (!isAtHome || document.homes.contains(FolderOf(path))) {
                paths.push_back(path);
            }
        }
        return paths.empty() ? "" : paths[Any(paths.size())];
    }
    // The document itself, or a link to it.
    std::string AnyWayTo(const std::string& path) {
        if (Any(2) == 0) {
            return path;
        }
        const std::string link = "links/" + std::to_string(++mLinks);
        // The target is relative to the link's own folder: links/5 with ../one/a leads to one/a.
        // It need not exist yet, as when Create() picks a new path.
        fs::create_symlink("../" + path, mRoot + link);
        return link;
    }

    std::wstring Wide(const std::string& path) const { return plat::ReadableWide(mRoot + path); }
    static std::string FolderOf(const std::string& path) {
        return path.substr(0, path.find('/') + 1);
    }
    // Content() takes a path below the test folder, so this one goes without mRoot, unlike those
    // from Wide().
    Names_t NamesOf(const std::string& path) const {
        return NamesIn(Content(plat::ReadableWide(path)));
    }
    bool HasFilesOf(const std::string& path) const {
        return std::ranges::all_of(NamesOf(path), [&](const std::string& name) {
            return std::ranges::any_of(cSideFolders, [&](const std::string& side) {
                return fs::exists(mRoot + FolderOf(path) + side + "/" + name);
            });
        });
    }

    void Save(const std::string& path, const std::string& content,
              const std::function<void()>& save) {
        // Has to be read before the save replaces the document, since NoteSave() needs the names
        // that it had until then.
        const Names_t before = NamesOf(path);
        EXPECT_TRUE(InNewProcess(save)) << path;
        NoteSave(path, content, before);
    }
    // Brings mDocuments up to date after a save. `dropped` starts with the names that the document
    // had before, and loses those that some document in the folder still has. What remains may be
    // cleared away at any time, even if it is still on the disk.
    void NoteSave(const std::string& path, const std::string& content, Names_t dropped) {
        const std::string folder = FolderOf(path);
        mDocuments[path] = {content, {folder}};
        for (const auto& [other, document] : mDocuments) {
            if (FolderOf(other) == folder) {
                for (const std::string& name : NamesOf(other)) {
                    dropped.erase(name);
                }
                if (HasFilesOf(other)) {
                    // The key exists, so this inserts nothing into the map that the loop runs
                    // over. A document gains the folder as a home when a save has completed its
                    // files there.
                    mDocuments[other].homes.insert(folder);
                }
            }
        }
        // A copy that is away misses what was changed or erased here.
        for (auto& [other, document] : mDocuments) {
            // If one/a gives up a file that its copy in two/ still names, the copy loses one/ as a
            // home, and nothing is expected of it when it goes back there.
            const Names_t names = NamesOf(other);
            if (std::ranges::any_of(dropped, [&](auto& name) { return names.contains(name); })) {
                document.homes.erase(folder);
            }
        }
    }

    std::string ContentAfter(const std::string& path, int seed) const {
        const std::string result = mRoot + "content";
        // The edit is never saved, so the document stays as it was. The result comes back through
        // a file, because the child's memory is lost.
        InNewProcess([&] {
            Session_t session(Wide(path));
            session.Edit(seed);
            plat::fs::WriteFile(result, ContentOf(session.Database()));
        });
        return Content(L"content");
    }

    void Create() { EditAt(AnyPath()); }
    void Edit() { EditAt(AnyDocument(true)); }
    void EditAt(const std::string& path) {
        const auto known = mDocuments.find(path);
        // A known document that is away from its side files is left alone, as its content after an
        // edit could not be foretold.
        if (path.empty() ||
            (known != mDocuments.end() && !known->second.homes.contains(FolderOf(path)))) {
            return;
        }
        const int seed = 1 + static_cast<int>(Any(1000));
        const std::string way = AnyWayTo(path);
        Tell("edit", path);
        // Drawn before the fork: a number drawn in the child would not advance the generator of
        // the test.
        const bool isFirstSave = Any(2) == 0;  // which also clears up
        // ContentAfter() is an argument and so runs before Save() does, while the file still has
        // the state that the edit starts from.
        Save(path, ContentAfter(path, seed), [&] {
            Session_t session(Wide(way));
            if (!isFirstSave) {
                session.Save();
            }
            session.Edit(seed);
            session.Save();
        });
    }
    void EditTwice() {
        const std::string path = AnyDocument(true);
        if (path.empty()) {
            return;
        }
        const int seed = 1 + static_cast<int>(Any(1000));
        Tell("edit and undo", path);
        // The first save may give up side files that the state after Undo needs again, so the
        // second has to see that they are there.
        Save(path, mDocuments[path].content, [&] {
            Session_t session(Wide(path));
            session.Edit(seed);
            session.Save();
            session.Undo();
            session.Save();
        });
    }
    // It may be away from its side files, and will find them again.
    void SaveUnchanged() {
        const std::string path = AnyDocument(false);
        if (path.empty()) {
            return;
        }
        const Document_t before = mDocuments[path];
        Tell("save", path);
        Save(path, before.content, [&] { Session_t(Wide(path)).Save(); });
        // NoteSave() has made this folder the only home, which is wrong for a document that was
        // saved away from its files. One from one/ that was saved in two/ gets its home one/ back,
        // and two/ is taken out.
        mDocuments[path].homes.erase(FolderOf(path));
        mDocuments[path].homes.insert(before.homes.begin(), before.homes.end());
    }
    void SaveElsewhere() {
        const std::string path = AnyDocument(true);
        const std::string to = AnyPath();
        if (!path.empty()) {
            const std::string way = AnyWayTo(to);
            Tell("save elsewhere", path, to);
            Save(to, mDocuments[path].content, [&] { Session_t(Wide(path)).SaveAs(Wide(way)); });
        }
    }

    void Move(const std::string& from, const std::string& to) {
        Tell("move", from, to);
        fs::rename(mRoot + from, mRoot + to);
        // The homes go along unchanged, as the side files have not moved. The two paths must
        // differ, or the next line would forget the document.
        mDocuments[to] = mDocuments[from];
        mDocuments.erase(from);
    }
    void MoveAlone() {
        const std::string path = AnyDocument(false);
        const std::string to = AnyPath();
        if (!path.empty() && !mDocuments.contains(to)) {
            Move(path, to);
        }
    }
    // And the user goes on with the others.
    void TakeAwayForMonths() {
        const std::string path = AnyDocument(true);
        if (!path.empty()) {
            // No document has away/ as a home, so Edit() can't pick this one meanwhile. The three
            // rounds take 96 to 363 days, and side files that only the absent document names have
            // to outlast the saves of its neighbours.
            Move(path, "away/taken");
            for (int edit = 0; edit < 3; ++edit) {
                Edit();
                LetMonthsPass();
            }
            Move("away/taken", path);
        }
    }
    void MoveWithFolders() {
        const std::string path = AnyDocument(true);
        const std::string to = AnyPath();
        if (path.empty() || mDocuments.contains(to) || FolderOf(path) == FolderOf(to)) {
            return;
        }
        Tell("move with folders", path, to);
        for (const std::string side : cSideFolders) {
            fs::create_directory(mRoot + FolderOf(to) + side);
            for (const auto& file : fs::directory_iterator(mRoot + FolderOf(path) + side)) {
                const fs::path target =
                    fs::path(mRoot + FolderOf(to) + side) / file.path().filename();
                // Where both folders have a file of one name, the newer stays, and at equal times
                // the one already there.
                const bool isOlder =
                    fs::exists(target) && fs::last_write_time(file) <= fs::last_write_time(target);
                isOlder ? void(fs::remove(file)) : fs::rename(file, target);
            }
        }
        Move(path, to);
        // All side files of the old folder have gone, also those of the documents that stay. If
        // one/a takes them to two/, then one/b has its home in two/ and is not checked until it
        // gets there.
        for (auto& [other, document] : mDocuments) {
            if (document.homes.erase(FolderOf(path)) > 0) {
                document.homes.insert(FolderOf(to));
            }
        }
    }
    void Copy() {
        const std::string path = AnyDocument(false);
        const std::string to = AnyPath();
        if (!path.empty() && !mDocuments.contains(to)) {
            Tell("copy", path, to);
            fs::copy(mRoot + path, mRoot + to);
            // The copy has the same homes, so one made in the other folder is checked only when it
            // comes to where the side files are.
            mDocuments[to] = mDocuments[path];
        }
    }
    void Delete() {
        const std::string path = AnyDocument(false);
        if (!path.empty()) {
            Tell("delete", path);
            // The side files stay, so copies of the document elsewhere keep their homes.
            fs::remove(mRoot + path);
            mDocuments.erase(path);
        }
    }
    void LetMonthsPass() {
        gDaysPassed += 32 + static_cast<long>(Any(90));
        Tell("day", std::to_string(gDaysPassed));
    }

    void SaveFromABadDisk() {
        const std::string path = AnyDocument(true);
        const std::string to = AnyPath();
        if (path.empty() || FolderOf(path) == FolderOf(to)) {
            return;
        }
        Tell("save from a bad disk", path, to);
        const Names_t names = NamesOf(path);
        const std::string bad = *std::next(names.begin(), static_cast<long>(Any(names.size())));
        std::string file;
        for (const std::string side : cSideFolders) {
            // The document is at home, so one of the folders has the file, and the others leave
            // `file` as it is.
            const std::string each = mRoot + FolderOf(path) + side + "/" + bad;
            file = fs::exists(each) ? each : file;
        }
        fs::rename(file, mRoot + "aside");
        fs::create_symlink(file, file);  // a circle can't be read
        const std::string old = Content(plat::ReadableWide(to));
        const Names_t before = NamesOf(to);
        if (InNewProcess([&] { Session_t(Wide(path)).SaveAs(Wide(to)); })) {
            NoteSave(to, mDocuments[path].content, before);  // a backup there has the file
        } else if (mDocuments.contains(to)) {
            // A save that reports an error must leave the document that was there byte for byte.
            EXPECT_EQ(Content(plat::ReadableWide(to)), old);
        } else {
            // Where there was none, the failed save must still have left a document, since
            // remove() returns false if there is nothing. It is deleted because mDocuments does
            // not know it.
            EXPECT_TRUE(fs::remove(mRoot + to));
        }
        fs::remove(file);
        // Puts the file back, or ExpectAllWhole() would find the source document damaged right
        // after this move.
        fs::rename(mRoot + "aside", file);
    }

    void Tell(const std::string& move, const std::string& from, const std::string& to = {}) {
        mStory += "\n" + move + " " + from + " " + to;
    }

    const std::string mRoot = Narrow(mFolder);
    std::mt19937 mRandom{GetParam()};
    Documents_t mDocuments;
    int mLinks = 0;
    std::string mStory;  // for whoever looks for a fault
};

}  // namespace

TEST_F(MovedDocuments, EditedInManyRunsLeaveOneSideFileInTheEnd) {
    const std::wstring path = mFolder + L"data";
    const auto save = [&](int seed) {
        return InNewProcess([&] {
            Session_t session(path);
            session.Edit(seed);
            session.Save();
        });
    };
    // Each seed leaves the remainder 1 when divided by 3, 2 and 6, so all of them edit T1 and give
    // W1 the same View(2). None is a multiple of 4, so the track is never erased, and only its
    // Walk differs.
    for (const int seed : {1, 7, 13, 19, 25, 31}) {  // always the same track
        EXPECT_TRUE(save(seed));
    }
    EXPECT_EQ(Names(L"TrackSegments").size(), 6u);
    // Until now the five outdated track files were kept. After 61 days, a save without any change
    // has to clear them away and leave the one in use.
    gDaysPassed = 61;
    EXPECT_TRUE(InNewProcess([&] { Session_t(path).Save(); }));
    EXPECT_EQ(Names(L"TrackSegments").size(), 1u);
    EXPECT_EQ(Names(L"Thumbnails").size(), 1u);
    EXPECT_NE(ContentOf(path).find(" 1000000/"), std::string::npos);
}

TEST_P(DocumentGame, LosesNothingInSilence) {
    // Stops at the first failure, since later ones would mostly follow from it and hide the move
    // that began it.
    for (int move = 0; move < 60 && !HasFailure(); ++move) {
        SCOPED_TRACE(move);
        Play();
        ExpectAllWhole();
    }
}

// The end of the range is not included, so the seeds are 1 to 8.
INSTANTIATE_TEST_SUITE_P(Seeds, DocumentGame, ::testing::Range(1u, 9u));
