/*
 * Writes a document and, on a path, keeps it apart from the old file until Commit(). NewFile_t
 * holds the unfinished file and the list of side files written for it, and its destructor removes
 * those if the document never got its place. A nested Output_t has no file of its own: it hands
 * side files, lacking files and later steps to the outer document. Commit() first checks for
 * lacking files, then puts the document in place, runs the steps and reports what is lacking.
 */
#include "DOC/output.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "BIN/fstream.h"
#include "DOC/exception.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"
#include "plat/many_files.h"
#include "plat/utf8.h"

namespace doc {

namespace impl {

class NewFile_t {
public:
    explicit NewFile_t(const std::wstring& path)
        : mPath(path), mReplacement(path), mStream(mReplacement.Path()) {}

    ~NewFile_t() {
        if (!mIsInPlace) {
            std::ranges::for_each(mSideFiles, plat::fs::Remove);
        }
    }

    bin::ostream& Stream() { return mStream; }

    // An empty file is none yet.
    bool ReplacesDocument() const {
        plat::fs::Status old;
        return !plat::fs::GetStatus(base::file::SystemPath(mPath), old) && old.size > 0;
    }

    // The unfinished file. It has the owner that the document will have.
    std::string Path() const { return base::file::SystemPath(mReplacement.Path()); }

    void AddSideFile(const std::string& path) { mSideFiles.push_back(path); }

    void Commit() {
        // The state is taken before close() and checked again after it, since closing can fail as
        // well.
        const bool isWritten = !mStream.fail();
        mStream.close();
        if (!isWritten || mStream.fail()) {
            throw base::file::Exception_t(__FILE__, __LINE__, mPath);
        }
        // Side files must be on the medium before the document that names them gets its place.
        SyncSideFiles();
        try {
            mReplacement.Commit();
            mIsInPlace = true;
        } catch (const base::file::Exception_t&) {
            // The new document may have got its name, and then it needs its side files.
            mIsInPlace = !plat::fs::Exists(base::file::SystemPath(mReplacement.Path()));
            throw;
        }
    }

private:
    // With their names, and those of the folders that they are in.
    void SyncSideFiles() const {
        if (mSideFiles.empty()) {
            return;
        }
        // The new document lies beside the old one, wherever links lead.
        std::set<std::string> folders = {FolderOf(Path())};
        std::ranges::transform(mSideFiles, std::inserter(folders, folders.end()), FolderOf);
        std::vector<std::string> all = mSideFiles;
        all.insert(all.end(), folders.begin(), folders.end());
        if (const auto error = plat::fs::SyncAll(all)) {
            throw base::file::Exception_t(__FILE__, __LINE__,
                                          plat::ReadableWide(error.message()) + L"\n", mPath);
        }
    }

    static std::string FolderOf(const std::string& path) {
        // Without a slash rfind() gives npos, and npos + 1 wraps to 0: "a/b" yields "a/", while
        // "b" yields an empty string and so "./".
        const std::string folder = path.substr(0, path.rfind('/') + 1);
        return folder.empty() ? "./" : folder;
    }

    const std::wstring mPath;
    // Must stay before mStream, which is opened on its Path(). Destruction runs the other way, so
    // the stream goes first.
    base::file::Replacement_t mReplacement;
    bin::ofstream mStream;
    std::vector<std::string> mSideFiles;
    bool mIsInPlace = false;
};

}  // namespace impl

Output_t::Output_t(const Info_t& info, const std::wstring& path)
    : Document_t(path, info),
      mFile(std::make_unique<impl::NewFile_t>(path)),
      mStream(mFile->Stream()) {
    mStream << info;
}

Output_t::Output_t(const Info_t& info, bin::ostream& out) : Output_t(out, info, {}) {
    mStream << info;
}

// Writes no header. The pointer to the outer document is kept, so that one must outlive this.
Output_t::Output_t(bin::ostream& out, Output_t& document)
    : Document_t(document.Info(), document.Folder()), mStream(out), mDocument(&document) {}

Output_t::Output_t(bin::ostream& out, const Info_t& info, const std::wstring& folder)
    : Document_t(info, folder), mStream(out) {}

Output_t::~Output_t() = default;

void Output_t::Commit() {
    base::Assert(mFile);
    // Checked before anything is put in place, so the old document is untouched when this throws.
    if (!mLackingFiles.empty() && mFile->ReplacesDocument()) {
        throw base::file::Exception_t(__FILE__, __LINE__, L"Nothing is saved. " + WhatIsLacking(),
                                      mLackingFiles.front());
    }
    mFile->Commit();
    // The steps are moved out first: none runs twice, and a step that calls AfterCommit() can't
    // change the list being walked.
    for (const std::function<void()>& step : std::exchange(mStepsAfterCommit, {})) {
        step();
    }
    // Comes last, so the document is in place and the steps have run when this is thrown.
    if (!mLackingFiles.empty()) {
        throw SavedInPart_t(__FILE__, __LINE__, L"Everything else is saved. " + WhatIsLacking(),
                            mLackingFiles.front());
    }
}

void Output_t::WriteSideFile(const std::wstring& path, const std::string& content) {
    if (mDocument) {
        return mDocument->WriteSideFile(path, content);
    }
    const std::string file = base::file::SystemPath(path);
    if (const auto error = plat::fs::WriteNewFile(file, content, mFile ? mFile->Path() : "")) {
        throw base::file::Exception_t(__FILE__, __LINE__,
                                      plat::ReadableWide(error.message()) + L"\n", path);
    }
    // Reached only when the file was written. One that WriteNewFile() refused is not registered,
    // so the destructor of NewFile_t leaves it alone.
    if (mFile) {
        mFile->AddSideFile(file);
    }
}

void Output_t::MakeSideFolder(const std::wstring& path) {
    plat::fs::CreateFolderFor(base::file::SystemPath(path), mFile ? mFile->Path() : "");
}

void Output_t::LackSideFile(const std::wstring& path) {
    if (mDocument) {
        mDocument->LackSideFile(path);
    } else {
        mLackingFiles.push_back(path);
    }
}

void Output_t::AfterCommit(std::function<void()> step) {
    if (mDocument) {
        mDocument->AfterCommit(std::move(step));
    } else if (mFile) {
        mStepsAfterCommit.push_back(std::move(step));
    } else {
        // Without a document on a path there is no commit to wait for, so the step runs at once.
        step();
    }
}

std::wstring Output_t::WhatIsLacking() const {
    return L"Files with points of tracks, logs of geocaches or thumbnails that can't be read: " +
           std::to_wstring(mLackingFiles.size()) + L"\n";
}

}  // namespace doc
