// Saves of a database that end at every step in turn: the process is killed, the power fails, or
// the disk reports an error. What is left must be the old state or the new one, with every point's
// time and height, every log and every thumbnail.
#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <filesystem>
#include <set>

#include "UDB/database/side_content.h"
#include "base/files/file_error.h"
#include "support/test_folder.h"

namespace {

enum class End_t { Killed, PowerCut, Error };

// The steps of this process towards the disk. While none is chosen as the last, nothing happens.
class Steps_t {
public:
    static Steps_t& Get() {
        static auto& steps = *new Steps_t;
        return steps;
    }

    void EndAt(int step, End_t end) {
        mLeft = step;
        mEnd = end;
    }
    void GoOn() { mLeft = 0; }
    bool IsArmed() const { return mLeft > 0; }

    // False when the step must fail.
    bool Take() {
        if (mLeft == 0 || --mLeft > 0) {
            return true;
        }
        if (mEnd == End_t::PowerCut) {
            LoseWhatIsNotOnTheMedium();
        }
        if (mEnd != End_t::Error) {
            _exit(0);
        }
        errno = EIO;
        return false;
    }

    // ----- What has not reached the medium: contents, and names in folders.

    void Created(const std::string& path) { mNames.insert(path); }
    void Written(int file) { mContents.insert(PathOf(file)); }
    void Synced(int file) {
        const std::string path = PathOf(file);
        mContents.erase(path);
        std::erase_if(mNames, [&](const std::string& name) {
            return std::filesystem::path(name).parent_path() == path;
        });
    }
    void AllSynced() {
        mContents.clear();
        mNames.clear();
    }
    // The worst case: the new name is there at once, and the content is not.
    void Renamed(const std::string& from, const std::string& to) {
        mNames.erase(from);
        if (mContents.erase(from) > 0) {
            mContents.insert(to);
        }
    }

private:
    static std::string PathOf(int file) {
        return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
    }

    void LoseWhatIsNotOnTheMedium() {
        for (const std::string& path : mContents) {
            [[maybe_unused]] const int result = truncate(path.c_str(), 0);
        }
        for (const std::string& path : mNames) {
            remove(path.c_str());
        }
    }

    int mLeft = 0;
    End_t mEnd = End_t::Killed;
    std::set<std::string> mContents;
    std::set<std::string> mNames;
};

template <typename Function>
Function* Next(const char* name) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

// In the place of the system's functions.
extern "C" {

int open(const char* path, int flags, ...) {
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = flags & O_CREAT ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    static const auto next = Next<int(const char*, int, ...)>("open");
    Steps_t& steps = Steps_t::Get();
    const bool counts = steps.IsArmed() && (flags & O_CREAT) != 0;
    if (counts && !steps.Take()) {
        return -1;
    }
    const int file = next(path, flags, mode);
    if (counts && file >= 0) {
        steps.Created(path);
    }
    return file;
}

ssize_t write(int file, const void* bytes, size_t count) {
    static const auto next = Next<ssize_t(int, const void*, size_t)>("write");
    Steps_t& steps = Steps_t::Get();
    if (steps.IsArmed()) {
        steps.Written(file);
        if (!steps.Take()) {
            return -1;
        }
    }
    return next(file, bytes, count);
}

// The test's own list says what has been synced; waiting for a real disk would only take long.
int fsync(int file) {
    Steps_t& steps = Steps_t::Get();
    if (steps.IsArmed()) {
        if (!steps.Take()) {
            return -1;
        }
        steps.Synced(file);
    }
    return 0;
}

int syncfs(int) noexcept {
    Steps_t& steps = Steps_t::Get();
    if (steps.IsArmed()) {
        if (!steps.Take()) {
            return -1;
        }
        steps.AllSynced();
    }
    return 0;
}

int rename(const char* from, const char* to) noexcept {
    static const auto next = Next<int(const char*, const char*)>("rename");
    Steps_t& steps = Steps_t::Get();
    if (steps.IsArmed()) {
        if (!steps.Take()) {
            return -1;
        }
        steps.Renamed(from, to);
    }
    return next(from, to);
}

}  // extern "C"

namespace {

using namespace udb;
using namespace udb::testing;

const TrackId_t cWalk(Name_t(L"Walk"), TrackType_t::User);
const TrackId_t cKept(Name_t(L"Kept"), TrackType_t::User);
const TrackId_t cErased(Name_t(L"Erased"), TrackType_t::User);
const WaypointId_t cView(Name_t(L"View"), WaypointType_t::Geocache);

Database_t Original(int caches) {
    Database_t database(Name_t(), 8);
    database.trk_insert(cWalk, Walk(120, 3));
    database.trk_insert(cKept, Walk(5, 4));
    database.trk_insert(cErased, Walk(6, 5));
    database.wpt_insert(cView, View(3));
    for (int i = 0; i < caches; ++i) {
        database.wpt_insert({Name_t(L"C" + std::to_wstring(i)), WaypointType_t::Geocache}, View(1));
    }
    return database;
}

// A reversed track has the same number of points, so mixed up files would go unnoticed.
void Edit(Database_t& database, int newCaches) {
    Track_t track = database.trk_find(cWalk)->second;
    track.reverse();
    database.trk_update(cWalk, track);
    if (database.Tracks().contains(cErased)) {
        database.trk_erase(cErased);
    }
    database.wpt_update(cView, View(4), false);
    for (int i = 0; i < newCaches; ++i) {
        database.wpt_insert({Name_t(L"N" + std::to_wstring(i)), WaypointType_t::Geocache}, View(2));
    }
}

class InterruptedSaves : public TestFolder_t {
protected:
    void Reset() const {
        std::filesystem::remove_all(Narrow(mFolder));
        for (const wchar_t* folder : {L"", L"backup"}) {
            std::filesystem::create_directories(Narrow(mFolder + folder));
        }
        std::filesystem::copy(Narrow(mTemplate), Narrow(mFolder),
                              std::filesystem::copy_options::recursive);
        std::filesystem::copy(Narrow(mPath), Narrow(mFolder + L"before"));
        SaveDatabase(*OpenDatabase(mPath), mFolder + L"backup/data");
    }

    // In a process of its own. True when the save came to its end.
    bool SaveUntil(int step, End_t end, int newCaches) const {
        const pid_t child = fork();
        if (child == 0) {
            const auto database = OpenDatabase(mPath);
            Edit(*database, newCaches);
            Steps_t::Get().EndAt(step, end);
            bool isSaved = true;
            try {
                SaveDatabase(*database, mPath);
            } catch (const base::file::Exception_t&) {
                isSaved = false;
            }
            const bool isOver = Steps_t::Get().IsArmed();
            Steps_t::Get().GoOn();
            if (!isSaved) {  // the user tries again
                std::filesystem::copy(Narrow(mPath), Narrow(mFolder + L"after the error"));
                SaveDatabase(*database, mPath);
            }
            _exit(isOver ? 1 : 0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFEXITED(status));
        return WEXITSTATUS(status) == 1;
    }

    // Gives the number of steps.
    int EndAtEachStep(End_t end, int newCaches) {
        std::filesystem::create_directory(Narrow(mTemplate));
        SaveDatabase(Original(2), mTemplate + L"data");
        const std::string before = ContentOf(mTemplate + L"data");
        Database_t edited = Original(2);
        Edit(edited, newCaches);
        const std::string after = ContentOf(edited);

        for (int step = 1;; ++step) {
            SCOPED_TRACE(step);
            Reset();
            const auto openElsewhere = OpenDatabase(mPath);
            const bool isOver = SaveUntil(step, end, newCaches);
            const std::string left = ContentOf(mPath);
            EXPECT_TRUE(left == after || (!isOver && end != End_t::Error && left == before))
                << left;
            if (std::filesystem::exists(Narrow(mFolder + L"after the error"))) {
                const std::string failed = ContentOf(mFolder + L"after the error");
                EXPECT_TRUE(failed == before || failed == after) << failed;
            }
            for (const wchar_t* copy : {L"before", L"backup/data"}) {
                EXPECT_EQ(ContentOf(mFolder + copy), before);
            }

            // The next program finds nothing in its way.
            const auto next = OpenDatabase(mPath);
            Edit(*next, 0);
            const std::string expected = ContentOf(*next);
            SaveDatabase(*next, mPath);
            EXPECT_EQ(ContentOf(mPath), expected);

            // Another had the file open all the time. Its save wins, and is whole too.
            SaveDatabase(*openElsewhere, mPath);
            EXPECT_EQ(ContentOf(mPath), before);
            if (isOver || HasFailure()) {
                return step;
            }
        }
    }

    const std::wstring mTemplate = mFolder.substr(0, mFolder.size() - 1) + L" template/";
    const std::wstring mPath = mFolder + L"data";
};

}  // namespace

TEST_F(InterruptedSaves, AKilledProcessLeavesOneWholeState) {
    EXPECT_GT(EndAtEachStep(End_t::Killed, 1), 15);
}

TEST_F(InterruptedSaves, APowerCutLeavesOneWholeState) {
    EXPECT_GT(EndAtEachStep(End_t::PowerCut, 1), 15);
}

// So many that they are synced together.
TEST_F(InterruptedSaves, APowerCutAmongManyFilesLeavesOneWholeState) {
    EXPECT_GT(EndAtEachStep(End_t::PowerCut, 6), 30);
}

TEST_F(InterruptedSaves, AfterAnErrorNothingIsLostAndTheNextSaveWorks) {
    EXPECT_GT(EndAtEachStep(End_t::Error, 1), 15);
}
