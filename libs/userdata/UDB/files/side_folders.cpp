#include "UDB/files/side_folders.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>
#include <string_view>

#include "BIN/stringstream.h"
#include "UDB/doc_info.h"
#include "UDB/files/side_file.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/many_files.h"
#include "plat/utf8.h"

namespace udb {

namespace {

using Names_t = std::set<std::string>;  // of files, or their paths

constexpr double cMonth = 30 * 24 * 3600;  // seconds
constexpr std::string_view cNameForm = "00000000-0000-0000-0000-000000000000";

// The form of win::CreateGUID().
bool HasNameForm(std::string_view text) {
    const auto fits = [](char character, char form) {
        return form == '-' ? character == '-'
                           : (character >= '0' && character <= '9') ||
                                 (character >= 'A' && character <= 'F');
    };
    return std::ranges::equal(text, cNameForm, fits);
}

// Whatever the document's version is, its records hold the names as plain text.
Names_t NamesIn(std::string_view document) {
    const std::size_t firstDash = cNameForm.find('-');
    Names_t names;
    for (std::size_t dash = document.find('-', firstDash); dash != document.npos;
         dash = document.find('-', dash + 1)) {
        const std::string_view text = document.substr(dash - firstDash, cNameForm.size());
        if (HasNameForm(text)) {
            names.emplace(text);
        }
    }
    return names;
}

bool IsLink(const std::string& folder) {
    plat::fs::Status status;
    const std::string path = folder.substr(0, folder.size() - 1);  // a slash would follow the link
    return !plat::fs::GetStatus(path, status, false) && status.kind == plat::fs::Kind::Link;
}

// The paths of all side files with such names.
Names_t FilesBeside(const std::string& documentFolder) {
    Names_t files;
    for (const auto sideFolder : {ThumbnailFolder, LogsFolder, SegmentsFolder}) {
        const std::string folder = documentFolder + base::file::SystemPath(sideFolder(L""));
        std::vector<std::string> names;
        if (!IsLink(folder)) {  // else there are documents elsewhere that name its files
            plat::fs::List(folder, names);
        }
        std::erase_if(names, [](const std::string& name) { return !HasNameForm(name); });
        std::ranges::transform(names, std::inserter(files, files.end()),
                               [&](const std::string& name) { return folder + name; });
    }
    return files;
}

std::string NameOf(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

// Empty for what is no document. Nothing when it can't be read, which means that it may name all.
std::optional<std::string> DocumentAt(const std::string& path) {
    plat::fs::Status status;
    std::vector<char> start(sizeof DatabaseInfo().magic);
    if (plat::fs::GetStatus(path, status)) {
        return std::nullopt;
    }
    if (status.kind != plat::fs::Kind::File || status.size < start.size()) {
        return "";
    }
    if (!std::ifstream(path, std::ios::binary).read(start.data(), std::ssize(start))) {
        return std::nullopt;
    }
    bin::stringstream stream(start);
    unsigned int magic = 0;
    stream >> magic;
    std::string content;
    if (magic == DatabaseInfo().magic && plat::fs::ReadFile(path, content)) {
        return std::nullopt;
    }
    return content;
}

// Those that no document in the folder names. None when one can't be read.
Names_t WithoutNamed(Names_t files, const std::string& folder) {
    std::vector<std::string> entries;
    if (files.empty() || plat::fs::List(folder, entries)) {
        return {};
    }
    for (const std::string& entry : entries) {
        const std::optional<std::string> document = DocumentAt(folder + entry);
        if (!document) {
            return {};
        }
        const Names_t named = NamesIn(*document);
        std::erase_if(files, [&](const auto& file) { return named.contains(NameOf(file)); });
    }
    return files;
}

void CountAsNamed(const std::string& file) {
    plat::fs::Status status;
    if (!plat::fs::GetStatus(file, status) && plat::fs::IsLocked(status)) {
        plat::fs::SetLocked(file, false);
    }
}

void CountAsUnnamed(const std::string& file, double now) {
    plat::fs::Status status;
    const std::optional<double> touched = plat::fs::LastTouched(file);
    if (!touched || plat::fs::GetStatus(file, status)) {
        return;
    }
    if (!plat::fs::IsLocked(status)) {
        if (!plat::fs::SetModified(file, now)) {
            plat::fs::SetLocked(file, true);
        }
    } else if (now - *touched > cMonth) {
        plat::fs::Remove(file);
    }
}

}  // namespace

std::wstring LogsFolder(const std::wstring& documentFolder) {
    return documentFolder + L"GeocacheLogs/";
}

std::wstring ThumbnailFolder(const std::wstring& documentFolder) {
    return documentFolder + L"Thumbnails/";
}

std::wstring SegmentsFolder(const std::wstring& documentFolder) {
    return documentFolder + L"TrackSegments/";
}

void MakeSideFolders(const std::wstring& documentFolder) {
    for (const auto sideFolder : {ThumbnailFolder, LogsFolder, SegmentsFolder}) {
        base::file::EnsureValidPath(sideFolder(documentFolder));
    }
}

void KeepSideFilesOf(const std::wstring& documentPath) {
    const std::string path = base::file::SystemPath(documentPath);
    if (!plat::fs::Exists(path)) {
        return;
    }
    const std::optional<std::string> document = DocumentAt(path);
    const Names_t names = NamesIn(document.value_or(""));
    for (const std::string& file : FilesBeside(path.substr(0, path.rfind('/') + 1))) {
        if (!document || names.contains(NameOf(file))) {
            CountAsNamed(file);
        }
    }
}

std::vector<std::wstring> UnnamedSideFiles(const std::wstring& documentFolder) {
    const std::string folder = base::file::SystemPath(documentFolder);
    std::vector<std::wstring> unnamed;
    for (const std::string& file : WithoutNamed(FilesBeside(folder), folder)) {
        unnamed.push_back(plat::ReadableWide(file));
    }
    return unnamed;
}

void ClearSideFolders(const std::wstring& documentFolder, double now) {
    const std::string folder = base::file::SystemPath(documentFolder);
    const Names_t inMemory = SideFile_t::NamesInMemory();
    const Names_t files = FilesBeside(folder);
    Names_t unnamed = files;
    std::erase_if(unnamed, [&](const auto& file) { return inMemory.contains(NameOf(file)); });
    unnamed = WithoutNamed(std::move(unnamed), folder);
    for (const std::string& file : files) {
        unnamed.contains(file) ? CountAsUnnamed(file, now) : CountAsNamed(file);
    }
}

}  // namespace udb
