#include "UDB/files/known_documents.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <mutex>
#include <set>
#include <sstream>
#include <string_view>
#include <tuple>
#include <utility>

#include "UDB/data_folders.h"
#include "UDB/doc_info.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// As the document holds them: relative to the workspace.
using Names_t = std::set<std::string>;

// Whatever the document's version is, its records hold paths as plain text, with a zero behind it.
// The separators are those of the system that it was written on.
Names_t NamesIn(std::string document) {
    std::ranges::replace(document, '\\', '/');
    const std::string_view text = document;
    // An adventure has folders of the same names, with copies of its own.
    constexpr std::string_view cEndOfAdventure = ".adb/";
    Names_t names;
    for (const wchar_t* folder : gcOwnFolders) {
        const std::string start = plat::ReadableUtf8(folder) + "/";
        for (std::size_t at = text.find(start); at != text.npos;
             at = text.find(start, at + start.size())) {
            if (!text.substr(0, at).ends_with(cEndOfAdventure)) {
                names.emplace(text.substr(at, text.find('\0', at) - at));
            }
        }
    }
    return names;
}

using Folders_t = std::set<std::string>;  // absolute, ending in "/"

std::string Absolute(const std::wstring& folder) {
    return std::filesystem::absolute(base::file::SystemPath(folder)).lexically_normal().string();
}

// The list in the workspace has a folder a line.
std::string ListPath() {
    return base::file::SystemPath(win::AppWorkspace() + L"DocumentFolders");
}

bool ReadList(Folders_t& folders) {
    std::string list;
    const std::error_code error = plat::fs::ReadFile(ListPath(), list);
    std::istringstream lines(list);
    for (std::string folder; std::getline(lines, folder);) {
        folders.insert(folder);
    }
    return !error || plat::fs::IsMissing(error);
}

void WriteList(const Folders_t& folders) {
    std::string list;
    for (const std::string& folder : folders) {
        list += folder + "\n";
    }
    plat::fs::WriteFile(ListPath(), list);
}

class KnownDocuments_t {
public:
    void Note(const std::wstring& folder) {
        const std::lock_guard lock(mMutex);
        mFolders.insert(Absolute(folder));
    }

    // Without the list, those of this run are known all the same.
    void List(const std::wstring& folder) {
        const std::lock_guard lock(mMutex);
        Folders_t listed;
        if (ReadList(listed) && listed.insert(Absolute(folder)).second) {
            WriteList(listed);
        }
    }

    // False when one of them can't be read.
    bool CollectNames(Names_t& names) {
        const std::lock_guard lock(mMutex);
        Folders_t folders = mFolders;
        if (!ReadList(folders)) {
            return false;
        }
        for (const std::string& folder : folders) {
            std::vector<std::string> files;
            const std::error_code error = plat::fs::List(folder, files);
            if (error && plat::fs::Exists(folder)) {
                return false;
            }
            for (const std::string& file : files) {
                const Names_t* const found = NamesInFile(folder + file);
                if (!found) {
                    return false;
                }
                names.insert(found->begin(), found->end());
            }
        }
        return true;
    }

private:
    using State_t = std::tuple<std::uint64_t, std::uint64_t, std::uint64_t, double>;
    struct Document_t {
        State_t state;
        Names_t names;
    };

    // Reads it only when it has changed. None for what is no document, null for a failure.
    const Names_t* NamesInFile(const std::string& path) {
        static const auto& cNone = *new Names_t;
        plat::fs::Status status;
        if (plat::fs::GetStatus(path, status) || status.kind != plat::fs::Kind::File) {
            return &cNone;  // a link that leads nowhere, a pipe, or gone meanwhile
        }
        const State_t state(status.device, status.inode, status.size, status.modified);
        const auto known = mDocuments.find(path);
        if (known != mDocuments.end() && known->second.state == state) {
            return &known->second.names;
        }
        std::string content;
        if (!plat::fs::IsAccessible(path, 4)) {
            return nullptr;
        }
        if (IsKvxOrUdbFile(plat::ReadableWide(path)) && plat::fs::ReadFile(path, content)) {
            return nullptr;
        }
        Document_t& document = mDocuments[path];
        document = {state, NamesIn(std::move(content))};
        return &document.names;
    }

    std::mutex mMutex;
    Folders_t mFolders;
    std::map<std::string, Document_t> mDocuments;  // by path
};

KnownDocuments_t& KnownDocuments() {
    static auto& documents = *new KnownDocuments_t;
    return documents;
}

}  // namespace

void NoteDocumentFolder(const std::wstring& folder) {
    KnownDocuments().Note(folder);
}

void ListDocumentFolder(const std::wstring& folder) {
    KnownDocuments().List(folder);
}

std::optional<std::vector<std::wstring>> OwnFilesInDocuments() {
    Names_t names;
    if (!KnownDocuments().CollectNames(names)) {
        return std::nullopt;
    }
    std::vector<std::wstring> paths;
    for (const std::string& name : names) {
        paths.push_back(
            base::file::NormalizePath(win::AppWorkspace() + L"/" + plat::ReadableWide(name)));
    }
    return paths;
}

}  // namespace udb
