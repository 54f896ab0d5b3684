/*
 * Stores the points of a track in a side file whose replacement waits for the document's commit.
 * Save() writes the new file and hands the document a callback, which at the commit puts the file
 * in place and marks the pending content. CatchUp(), called by the methods that work with the
 * file, adopts marked content under the lock of the family that the copies of a track share. A
 * file's old bytes are read into memory before it goes, so that earlier copies can still load
 * them.
 */
#include "UDB/tracks/segment_file.h"

#include <filesystem>
#include <map>
#include <mutex>
#include <set>

#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/doc_info.h"
#include "UDB/files/side_file.h"
#include "WIN/files/file_operations.h"
#include "WIN/system_info.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

constexpr wchar_t cDamagedSuffix[] = L".damaged";

// The same text for the same file, however the document's folder was named.
std::wstring PathOf(const std::wstring& documentFolder, const std::string& identity) {
    std::error_code error;
    const std::filesystem::path folder =
        std::filesystem::canonical(base::file::SystemPath(documentFolder), error);
    // The empty part added to the folder gives it the closing separator that SegmentsFolder()
    // relies on. A folder that can't be resolved is used as it was given.
    return MakeSegmentsPath(error ? documentFolder : plat::ReadableWide((folder / "").string()),
                            identity);
}

bool HasKnownHeader(const doc::Input_t& in) {
    return !in.Failed() && in.Info().magic == DatabaseInfo().magic &&
           in.Info().dataVersion <= DatabaseInfo().dataVersion;
}

}  // namespace

// What a file holds, held, or is going to hold.
struct SegmentFile_t::Content_t {
    // A commit leads from Uncommitted to OnDisk; Replaced follows once the bytes are in
    // `replacedBytes`.
    enum class State_t { Uncommitted, OnDisk, Replaced };

    bool Read(const std::function<bool(doc::Input_t&)>& read) const {
        const auto take = [&](doc::Input_t&& in) { return HasKnownHeader(in) && read(in); };
        try {
            if (state == State_t::OnDisk) {
                return take(doc::Input_t(path, false));
            }
            bin::stringstream stream({replacedBytes.begin(), replacedBytes.end()});
            return take(doc::Input_t(stream, false));
        } catch (const doc::InvalidRecordTypeException_t&) {  // it doesn't begin with a header
            return false;
        }
    }

    std::wstring path;
    unsigned long edit = 0;
    State_t state = State_t::Uncommitted;
    std::string replacedBytes = {};
};

// What the copies of a track know together, by path.
struct SegmentFile_t::Family_t {
    // Puts the new file in the old one's place; without one, only the old one goes.
    void Replace(const std::shared_ptr<Content_t>& content, doc::Output_t* file) {
        const std::lock_guard lock(mutex);
        const std::wstring& path = content->path;
        // Has to come before the commit or removal below, after which the old bytes are gone from
        // the path.
        KeepInMemory(path);
        // If a damaged file can't be renamed, the exception leaves it in place and the new one
        // uncommitted.
        if (damaged.contains(path) && win::FileExists(path) &&
            !win::RenameFile(path, path + cDamagedSuffix)) {
            throw base::file::Exception_t(__FILE__, __LINE__, path);
        }
        damaged.erase(path);
        if (file) {
            file->Commit();
        } else {
            win::RemoveFile(path);
        }
        // Set after a deletion too, since it is what lets CatchUp() take the content over. That is
        // why IsCurrentIn() also asks whether the file exists.
        content->state = Content_t::State_t::OnDisk;
        onDisk[path] = content;
    }

    // Before a file goes, for the copies that still stand for it.
    void KeepInMemory(const std::wstring& path) {
        // The entry is weak: when no copy holds the old content any more, nothing is read.
        if (const auto old = std::exchange(onDisk[path], {}).lock()) {
            plat::fs::ReadFile(base::file::SystemPath(path), old->replacedBytes);
            old->state = Content_t::State_t::Replaced;
        }
    }

    std::mutex mutex;  // also for their contents: the copies may belong to different threads
    std::map<std::wstring, std::weak_ptr<Content_t>> onDisk;
    std::set<std::wstring> damaged;
};

std::wstring SegmentsFolder(const std::wstring& documentFolder) {
    return documentFolder + L"TrackSegments/";
}

std::wstring MakeSegmentsPath(const std::wstring& documentFolder, const std::string& identity) {
    return SegmentsFolder(documentFolder) + plat::ReadableWide(identity);
}

void SegmentFile_t::Renew() {
    *this = {};
    mIdentity = win::CreateGUID();
    mFamily = std::make_shared<Family_t>();
}

void SegmentFile_t::Remove() {
    const auto lock = CatchUp();
    if (mContent) {
        mFamily->KeepInMemory(mContent->path);
        win::RemoveFile(mContent->path);
        mContent.reset();
    }
}

void SegmentFile_t::ReadIdentity(doc::Input_t& in) {
    *this = {};
    std::string identity;
    in >> identity;
    if (IsPlainFileName(identity)) {
        mIdentity = identity;
        mContent = std::make_shared<Content_t>(
            Content_t{PathOf(in.Folder(), identity), mEdit, Content_t::State_t::OnDisk});
        mFamily = std::make_shared<Family_t>();
        mFamily->onDisk[mContent->path] = mContent;
    }
}

void SegmentFile_t::WriteIdentity(doc::Output_t& out, bool hasPoints) {
    // A new track gets its identity here. Save() returns at once without one, so this has to be
    // called before it.
    if (hasPoints && mIdentity.empty()) {
        Renew();
    }
    out << mIdentity;
}

bool SegmentFile_t::Load(const std::function<bool(doc::Input_t&)>& read) {
    // The lock is held while `read` runs, so `read` must not call a method that locks the same
    // family again.
    const auto lock = CatchUp();
    if (mContent && mContent->Read(read)) {
        return true;
    }
    win::Log(L"Only the positions of a track are left. Its side file is missing or damaged: " +
             (mContent ? mContent->path : L"(none)"));
    if (mContent && mContent->state == Content_t::State_t::OnDisk) {
        mFamily->damaged.insert(mContent->path);
    }
    MarkChanged();
    return false;
}

bool SegmentFile_t::IsCurrentIn(const std::wstring& documentFolder) {
    const auto lock = CatchUp();
    // A track read at edit 0 and changed once is saved with edit 1 and is current after the
    // commit. One more change, before or after that commit, makes it 2, and the file is out of
    // date.
    return mContent && mContent->edit == mEdit && mContent->state == Content_t::State_t::OnDisk &&
           mContent->path == PathOf(documentFolder, mIdentity) && win::FileExists(mContent->path);
}

void SegmentFile_t::Save(doc::Output_t& document,
                         const std::function<void(doc::Output_t&)>& write) {
    if (mIdentity.empty()) {
        return;
    }
    // Takes over an earlier commit before `mPending` is overwritten. The returned lock is let go
    // at once.
    CatchUp();
    const std::wstring path = PathOf(document.Folder(), mIdentity);
    std::shared_ptr<doc::Output_t> file;
    if (write) {
        file = std::make_shared<doc::Output_t>(DatabaseInfo(), path);
        write(*file);
        file->Finish();
    }
    mPending = std::make_shared<Content_t>(Content_t{path, mEdit});
    // The callback holds the family, the content and the file, but not `this`, which may be gone
    // by then.
    document.AfterCommit(
        [family = mFamily, content = mPending, file] { family->Replace(content, file.get()); });
}

// Takes note of a commit since the last call. The next one waits while the lock is held.
std::unique_lock<std::mutex> SegmentFile_t::CatchUp() {
    if (!mFamily) {
        return {};
    }
    std::unique_lock lock(mFamily->mutex);
    if (mPending && mPending->state != Content_t::State_t::Uncommitted) {
        mContent = std::move(mPending);
    }
    return lock;
}

}  // namespace udb
