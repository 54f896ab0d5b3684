#include "UDB/files/side_file.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <vector>

#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/files/document_names.h"
#include "UDB/impl/stack_form.h"
#include "WIN/system_info.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/many_files.h"
#include "plat/utf8.h"

namespace udb {

namespace {

std::string NameIn(const std::wstring& path) {
    return plat::ReadableUtf8(path.substr(path.rfind(L'/') + 1));
}

bool IsSameFile(const std::wstring& a, const std::wstring& b) {
    plat::fs::Status first;
    plat::fs::Status second;
    return !plat::fs::GetStatus(base::file::SystemPath(a), first) &&
           !plat::fs::GetStatus(base::file::SystemPath(b), second) &&
           first.device == second.device && first.inode == second.inode;
}

bool IsThere(const std::wstring& path) {
    return plat::fs::Exists(base::file::SystemPath(path));
}

std::wstring FolderOf(const std::wstring& path) {
    return path.substr(0, path.rfind(L'/') + 1);
}

// That of the document beside which a side file lies.
std::wstring DocumentFolderOf(const std::wstring& path) {
    const std::wstring sideFolder = FolderOf(path);
    return FolderOf(sideFolder.substr(0, sideFolder.size() - 1));
}

// False also for the place where a medium was mounted.
bool HoldsAnything(const std::wstring& folder) {
    std::error_code error;
    return !std::filesystem::is_empty(base::file::SystemPath(folder), error) && !error;
}

// Whether the file alone is missing, and not the medium with all that lies there: that of the
// document, or another one to which a link leads.
bool IsMissing(const std::wstring& path) {
    plat::fs::Status status;
    const bool isGone = plat::fs::GetStatus(base::file::SystemPath(path), status, false) ==
                        std::errc::no_such_file_or_directory;
    const std::wstring sideFolder = FolderOf(path);
    return isGone && HoldsAnything(DocumentFolderOf(path)) &&
           (!plat::fs::IsLink(base::file::SystemPath(sideFolder)) || HoldsAnything(sideFolder));
}

// Whether a document in that folder can name the file without its content: the records come from
// there, or the file is there as well. It is whole when a document names it.
bool IsNamedBeside(const std::wstring& path, const std::vector<std::wstring>& known) {
    const std::wstring folder = DocumentFolderOf(path);
    const auto isSameFolder = [&](const std::wstring& each) {
        return DocumentFolderOf(each) == folder || IsSameFile(DocumentFolderOf(each), folder);
    };
    return std::ranges::any_of(known, isSameFolder) ||
           (IsThere(path) && IsNamedInDocumentsOf(base::file::SystemPath(folder), NameIn(path)));
}

// A stranger's document can bring links to the user's private files along. So behind a link only a
// file with a name of our own making is read, since nobody can guess one. What it holds would tell
// nothing: the user's whole database begins as a side file does.
bool MayBeRead(const std::wstring& path) {
    const std::string file = base::file::SystemPath(path);
    const bool isLinked =
        plat::fs::IsLink(file) || plat::fs::IsLink(base::file::SystemPath(FolderOf(path)));
    plat::fs::Status status;
    return !plat::fs::GetStatus(file, status) && status.kind == plat::fs::Kind::File &&
           (!isLinked || IsSideFileName(NameIn(plat::ReadableWide(plat::fs::AfterLinks(file)))));
}

std::optional<std::string> ContentOf(const std::wstring& path) {
    std::string content;
    if (!MayBeRead(path) || plat::fs::ReadFile(base::file::SystemPath(path), content)) {
        return std::nullopt;
    }
    return content;
}

std::wstring NewPathIn(const std::wstring& folder) {
    return folder + plat::ReadableWide(win::CreateGUID());
}

}  // namespace

// Where copies of one file lie, that of the latest document first. None until the document that
// brings the file is saved.
class SideFile_t::Places_t {
public:
    Places_t() {
        const std::lock_guard lock(Mutex());
        All().insert(this);
    }
    ~Places_t() {
        const std::lock_guard lock(Mutex());
        All().erase(this);
    }
    Places_t(const Places_t&) = delete;
    Places_t& operator=(const Places_t&) = delete;

    std::vector<std::wstring> Paths() const {
        const std::lock_guard lock(Mutex());
        return mPaths;
    }
    std::string Name() const {
        const std::lock_guard lock(Mutex());
        return mPaths.empty() ? "" : NameIn(mPaths.front());
    }
    void PutFirst(const std::wstring& path) {
        const std::lock_guard lock(Mutex());
        std::erase(mPaths, path);
        mPaths.insert(mPaths.begin(), path);
    }
    bool IsFirstReport() {
        const std::lock_guard lock(Mutex());
        return !std::exchange(mIsReported, true);
    }

    static std::set<std::string> AllNames() {
        const std::lock_guard lock(Mutex());
        std::set<std::string> names;
        for (const Places_t* file : All()) {
            std::ranges::transform(file->mPaths, std::inserter(names, names.end()), NameIn);
        }
        return names;
    }

private:
    static std::mutex& Mutex() {
        static auto& mutex = *new std::mutex;
        return mutex;
    }
    static std::set<const Places_t*>& All() {
        static auto& all = *new std::set<const Places_t*>;
        return all;
    }

    std::vector<std::wstring> mPaths;
    bool mIsReported = false;
};

bool IsPlainFileName(const std::string& name) {
    constexpr std::size_t cLongestName = 255;  // bytes
    std::wstring wide;
    return name.size() <= cLongestName && plat::WideFromUtf8(name, wide) &&
           base::file::IsSafeComponent(wide);
}

std::string SideFile_t::Name() const {
    return mFile ? mFile->Name() : "";
}

bool SideFile_t::Load(const std::wstring& whatIsMissing,
                      const std::function<bool(const std::wstring&)>& read) const {
    const std::vector<std::wstring> paths = mFile ? mFile->Paths() : std::vector<std::wstring>();
    if (std::ranges::any_of(paths,
                            [&](const auto& path) { return MayBeRead(path) && read(path); })) {
        return true;
    }
    if (!paths.empty() && mFile->IsFirstReport()) {
        win::Log(whatIsMissing + L" Its side file is missing or damaged: " + paths.front());
    }
    return false;
}

void SideFile_t::Read(doc::Input_t& in, const std::wstring& sideFolder) {
    std::string name;
    in >> name;
    SideFile_t read;
    if (IsPlainFileName(name)) {
        read.mFile = std::make_shared<Places_t>();
        const std::wstring path = sideFolder + plat::ReadableWide(name);
        const std::wstring besideLink = in.LinkFolder() + path.substr(in.Folder().size());
        if (!in.LinkFolder().empty() && IsThere(besideLink)) {
            read.mFile->PutFirst(besideLink);
        }
        read.mFile->PutFirst(path);
    }
    in.Deliver(std::move(read), *this);
}

void SideFile_t::Write(doc::Output_t& out, const std::wstring& sideFolder,
                       const Content_t& inMemory) {
    bool mayBeHalf = false;
    const std::wstring path = PathIn(sideFolder, out, inMemory, mayBeHalf);
    out << NameIn(path);
    if (!path.empty() && !mayBeHalf) {
        mFile = mFile ? mFile : std::make_shared<Places_t>();
        out.AfterCommit([file = mFile, path] { file->PutFirst(path); });
    }
}

// Where the document will look for it. If it isn't there, what can be read is written there. Empty
// when there is neither a file nor any content. What lies there may be half of it, from a save that
// was killed, when nothing can be read that would tell.
std::wstring SideFile_t::PathIn(const std::wstring& folder, doc::Output_t& out,
                                const Content_t& inMemory, bool& mayBeHalf) const {
    const std::vector<std::wstring> known = mFile ? mFile->Paths() : std::vector<std::wstring>();
    const auto isInFolder = [&](const std::wstring& path) { return FolderOf(path) == folder; };
    const auto there = std::ranges::find_if(known, isInFolder);
    const bool isKnownThere = there != known.end();
    const std::wstring path = isKnownThere    ? *there
                              : known.empty() ? L""
                                              : folder + plat::ReadableWide(NameIn(known.front()));
    const bool isThere = !path.empty() && IsThere(path);
    const auto isThatFile = [&](const std::wstring& each) { return IsSameFile(each, path); };
    if (isThere && (isKnownThere || std::ranges::any_of(known, isThatFile))) {
        return path;
    }

    std::optional<std::string> content;
    for (auto place = known.begin(); place != known.end() && !content; ++place) {
        content = ContentOf(*place);
    }
    content = content ? content : inMemory();
    if (!content) {
        const auto unreadable = std::ranges::find_if_not(known, IsMissing);
        if (unreadable != known.end() && !IsNamedBeside(path, known)) {
            out.LackSideFile(*unreadable);
            mayBeHalf = isThere;
        }
        return path;
    }
    if (isThere && ContentOf(path) == content) {
        return path;
    }
    // A name is taken over only by a document that can't have it yet. Where one has, a file that is
    // still on its way there must not meet another, nor one that is half written.
    const bool isFree = !path.empty() && !isThere && !isKnownThere;
    const std::wstring newPath = isFree ? path : NewPathIn(folder);
    out.WriteSideFile(newPath, *content);
    return newPath;
}

void SideFile_t::Push(thr::Stack_t& stack) const {
    stack << (mFile ? mFile->Paths() : std::vector<std::wstring>());
}

void SideFile_t::Pop(thr::Stack_t& stack) {
    std::vector<std::wstring> paths;
    stack >> paths;
    Renew();
    if (!paths.empty()) {
        mFile = std::make_shared<Places_t>();
        std::for_each(paths.rbegin(), paths.rend(),
                      [this](const std::wstring& path) { mFile->PutFirst(path); });
    }
}

std::set<std::string> SideFile_t::NamesInMemory() {
    return Places_t::AllNames();
}

}  // namespace udb
