#include "UDB/files/known_documents.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <map>
#include <mutex>
#include <set>
#include <sstream>
#include <utility>

#include "UDB/files/document_names.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/process_lock.h"
#include "plat/utf8.h"

namespace udb {

namespace {

std::optional<std::uint64_t> DeviceOf(const std::string& path) {
    plat::fs::Status status;
    return plat::fs::GetStatus(path, status) ? std::nullopt : std::optional(status.device);
}

// Where a medium is mounted, an empty folder may stay without it.
bool IsEmpty(const std::string& folder) {
    std::vector<std::string> files;
    return !plat::fs::List(folder, files) && files.empty();
}

// The documents of a stick that is unplugged will be back; those of a deleted folder won't.
bool IsDeleted(const std::string& folder, std::uint64_t device) {
    for (std::size_t end = folder.size(); end > 0; end = folder.rfind('/', end - 1)) {
        if (const auto present = DeviceOf(folder.substr(0, end))) {
            return (end < folder.size() - 1 || IsEmpty(folder)) && present == device;
        }
    }
    return false;
}

using Names_t = std::set<std::string>;
// The files of the workspace that documents named when they were last here: by their folder, which
// is absolute and ends in "/", and then by its volume, since sticks may take turns at one place.
using Folders_t = std::map<std::string, std::map<std::string, Names_t>>;

// Empty for the volume of the workspace, which may move to another disk with it.
std::string VolumeOf(const std::string& folder) {
    const std::string volume = plat::fs::VolumeId(folder);
    return volume == plat::fs::VolumeId(base::file::SystemPath(win::AppWorkspace())) ? "" : volume;
}

std::string Absolute(const std::wstring& folder) {
    return std::filesystem::absolute(base::file::SystemPath(folder)).lexically_normal().string();
}

// The list in the workspace has a line for each folder, and one for each of these files. That joins
// the folder, the file and, where there is one, the volume, each by another "/". Earlier versions
// take it for a folder that is gone. A zero, which no path holds, stands for a line break.
std::string ListPath() {
    return base::file::SystemPath(win::AppWorkspace() + L"DocumentFolders");
}

bool ReadList(Folders_t& folders) {
    std::string list;
    const std::error_code error = plat::fs::ReadFile(ListPath(), list);
    std::istringstream lines(list);
    for (std::string line; std::getline(lines, line);) {
        std::ranges::replace(line, '\0', '\n');
        const std::size_t end = line.find("//");
        if (end == line.npos) {
            folders.try_emplace(line);
            continue;
        }
        const std::string file = line.substr(end + 2, line.find("//", end + 2) - end - 2);
        const std::size_t volume = end + 2 + file.size() + 2;
        folders[line.substr(0, end + 1)][volume < line.size() ? line.substr(volume) : ""].insert(
            file);
    }
    return !error || plat::fs::IsMissing(error);
}

void WriteList(const Folders_t& folders) {
    std::string list;
    const auto add = [&list](std::string line) {
        std::ranges::replace(line, '\n', '\0');
        list += line + "\n";
    };
    for (const auto& [folder, volumes] : folders) {
        add(folder);
        for (const auto& [volume, files] : volumes) {
            for (const std::string& file : files) {
                add(folder + "/" + file + (volume.empty() ? "" : "//" + volume));
            }
        }
    }
    plat::fs::WriteFile(ListPath(), list);
}

// Without the empty parts that some paths have, since those part a line of the list.
Names_t Listable(const Names_t& names) {
    const auto areSlashes = [](char a, char b) { return a == '/' && b == '/'; };
    Names_t result;
    for (std::string name : names) {
        name.erase(std::ranges::unique(name, areSlashes).begin(), name.end());
        result.insert(name.substr(0, name.find_last_not_of('/') + 1));
    }
    return result;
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
    void List(const std::wstring& folder, const Names_t& named, bool isSaved) const {
        const std::string path = Absolute(folder);
        const std::string volume = VolumeOf(path);
        Folders_t before;
        ReadList(before);
        const Names_t& known = before[path][volume];
        // On a stick may be documents that the list doesn't know, copied there by hand.
        if (isSaved ? volume.empty() && known == named : std::ranges::includes(known, named)) {
            return;  // there is nothing to forget or to add, and the folder may be large
        }
        if (isSaved) {
            // It remembers them, so that no other program has to wait for a slow stick.
            NamesInDocumentsOf(path);
        }
        const std::lock_guard lock(mMutex);
        const plat::ProcessLock others(ListPath() + ".lock", std::chrono::seconds(2));
        // Before the list, which others may change if this takes long.
        const DocumentNames_t names = isSaved ? NamesInDocumentsOf(path) : DocumentNames_t();
        Folders_t folders;
        if (!ReadList(folders) || VolumeOf(path) != volume) {
            return;  // the stick may have been pulled out since
        }
        Names_t& listed = folders[path][volume];
        Names_t files = listed;
        if (!isSaved) {
            files.insert(named.begin(), named.end());
        } else {
            if (names.areAll && !IsEmpty(path)) {
                files.clear();
            }
            files.merge(Listable(names.ownFiles));
        }
        if (files != listed) {
            listed = std::move(files);
            WriteList(folders);
        }
    }

    // Documents that are there speak for themselves.
    std::optional<Names_t> Names() const {
        const std::lock_guard lock(mMutex);
        Folders_t folders;
        if (!ReadList(folders)) {
            return std::nullopt;
        }
        for (const auto& [folder, device] : mDevices) {
            folders.try_emplace(folder);
        }
        Names_t all;
        for (auto& [folder, volumes] : folders) {
            DocumentNames_t names = NamesInDocumentsOf(folder);
            const bool isThere = names.areAll && !IsEmpty(folder);
            if (!isThere && !IsGone(folder)) {
                return std::nullopt;
            }
            if (isThere) {
                all.merge(names.ownFiles);
                volumes.erase(VolumeOf(folder));
            }
            for (auto& [volume, listed] : volumes) {
                all.merge(listed);
            }
        }
        return all;
    }

private:
    bool IsGone(const std::string& folder) const {
        const auto known = mDevices.find(folder);
        return known == mDevices.end() ? !plat::fs::Exists(folder) || IsEmpty(folder)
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

void ListDocumentFolder(const std::wstring& folder, const std::set<std::string>& files,
                        bool isSaved) {
    KnownFolders().List(folder, Listable(files), isSaved);
}

std::optional<std::vector<std::wstring>> OwnFilesInDocuments() {
    const std::optional<Names_t> names = KnownFolders().Names();
    if (!names) {
        return std::nullopt;
    }
    std::vector<std::wstring> paths;
    for (const std::string& name : *names) {
        paths.push_back(
            base::file::NormalizePath(win::AppWorkspace() + L"/" + plat::ReadableWide(name)));
    }
    return paths;
}

}  // namespace udb
