#include "UDB/files/known_documents.h"

#include <filesystem>
#include <map>
#include <mutex>
#include <set>
#include <sstream>

#include "UDB/files/document_names.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

std::optional<std::uint64_t> DeviceOf(const std::string& path) {
    plat::fs::Status status;
    return plat::fs::GetStatus(path, status) ? std::nullopt : std::optional(status.device);
}

// The documents of a stick that is unplugged will be back; those of a deleted folder won't.
bool IsDeleted(const std::string& folder, std::uint64_t device) {
    for (std::size_t end = folder.size(); end > 0; end = folder.rfind('/', end - 1)) {
        if (const auto present = DeviceOf(folder.substr(0, end))) {
            return end < folder.size() - 1 && present == device;
        }
    }
    return false;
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

class KnownFolders_t {
public:
    void Note(const std::wstring& folder) {
        const std::string path = Absolute(folder);
        if (const auto device = DeviceOf(path)) {
            const std::lock_guard lock(mMutex);
            mDevices.insert_or_assign(path, *device);
        }
    }

    // Without the list, those of this run are known all the same.
    void List(const std::wstring& folder) const {
        const std::lock_guard lock(mMutex);
        Folders_t listed;
        if (ReadList(listed) && listed.insert(Absolute(folder)).second) {
            WriteList(listed);
        }
    }

    std::optional<DocumentNames_t> Names() const {
        const std::lock_guard lock(mMutex);
        Folders_t folders;
        if (!ReadList(folders)) {
            return std::nullopt;
        }
        for (const auto& [folder, device] : mDevices) {
            folders.insert(folder);
        }
        DocumentNames_t all;
        for (const std::string& folder : folders) {
            if (const DocumentNames_t names = NamesInDocumentsOf(folder); names.areAll) {
                all.Add(names);
            } else if (!IsGone(folder)) {
                return std::nullopt;
            }
        }
        return all;
    }

private:
    bool IsGone(const std::string& folder) const {
        const auto known = mDevices.find(folder);
        return known == mDevices.end() ? !plat::fs::Exists(folder)
                                       : IsDeleted(folder, known->second);
    }

    mutable std::mutex mMutex;
    std::map<std::string, std::uint64_t> mDevices;  // by folder
};

KnownFolders_t& KnownFolders() {
    static auto& folders = *new KnownFolders_t;
    return folders;
}

}  // namespace

void NoteDocumentFolder(const std::wstring& folder) {
    KnownFolders().Note(folder);
}

void ListDocumentFolder(const std::wstring& folder) {
    KnownFolders().List(folder);
}

std::optional<std::vector<std::wstring>> OwnFilesInDocuments() {
    const std::optional<DocumentNames_t> names = KnownFolders().Names();
    if (!names) {
        return std::nullopt;
    }
    std::vector<std::wstring> paths;
    for (const std::string& name : names->ownFiles) {
        paths.push_back(
            base::file::NormalizePath(win::AppWorkspace() + L"/" + plat::ReadableWide(name)));
    }
    return paths;
}

}  // namespace udb
