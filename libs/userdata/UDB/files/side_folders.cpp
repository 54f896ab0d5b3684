#include "UDB/files/side_folders.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <iterator>
#include <optional>
#include <set>

#include "UDB/files/document_names.h"
#include "UDB/files/side_file.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/many_files.h"
#include "plat/utf8.h"

namespace udb {

namespace {

using Paths_t = std::set<std::string>;

constexpr double cDay = 24 * 3600;  // seconds
constexpr double cMonth = 31 * cDay;
constexpr double cYear = 365 * cDay;

bool IsLink(const std::string& folder) {
    plat::fs::Status status;
    const std::string path = folder.substr(0, folder.size() - 1);  // a slash would follow the link
    return !plat::fs::GetStatus(path, status, false) && status.kind == plat::fs::Kind::Link;
}

// The paths of all side files with such names.
Paths_t FilesBeside(const std::string& documentFolder) {
    Paths_t files;
    for (const auto sideFolder : {ThumbnailFolder, LogsFolder, SegmentsFolder}) {
        const std::string folder = documentFolder + base::file::SystemPath(sideFolder(L""));
        std::vector<std::string> names;
        if (!IsLink(folder)) {  // else there are documents elsewhere that name its files
            plat::fs::List(folder, names);
        }
        std::erase_if(names, [](const std::string& name) { return !IsSideFileName(name); });
        std::ranges::transform(names, std::inserter(files, files.end()),
                               [&](const std::string& name) { return folder + name; });
    }
    return files;
}

std::string NameOf(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

// Those that no document in the folder names. None when one can't be read.
Paths_t WithoutNamed(Paths_t files, const std::string& folder) {
    const auto names = files.empty() ? std::nullopt : NamesInDocumentsOf(folder);
    if (!names) {
        return {};
    }
    std::erase_if(files, [&](const auto& file) { return names->sideFiles.contains(NameOf(file)); });
    return files;
}

// A file that was found unnamed is dated to the midnight before. Every kind of volume keeps that,
// and whoever copies a file either keeps it too or makes it a file of today.
bool WasFoundUnnamed(const std::string& file) {
    plat::fs::Status status;
    return !plat::fs::GetStatus(file, status) && std::fmod(status.modified, cDay) == 0;
}

void CountAsNamed(const std::string& file) {
    if (WasFoundUnnamed(file)) {
        plat::fs::SetModified(file, static_cast<double>(std::time(nullptr)));
    }
}

void CountAsUnnamed(const std::string& file, double now) {
    const std::optional<double> touched = plat::fs::LastTouched(file);
    if (!touched) {
        return;
    }
    const double age = now - *touched;
    const bool isClockSound = age >= 0 && age < cYear;  // else it was wrong then, or it is now
    if (!WasFoundUnnamed(file) || !isClockSound) {
        plat::fs::SetModified(file, std::floor(now / cDay) * cDay);
    } else if (age > cMonth) {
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
        plat::fs::CreateFolder(base::file::SystemPath(sideFolder(documentFolder)));
    }
}

std::vector<std::string> MarkedSideFiles(const std::wstring& documentFolder) {
    std::vector<std::string> marked;
    std::ranges::copy_if(FilesBeside(base::file::SystemPath(documentFolder)),
                         std::back_inserter(marked), WasFoundUnnamed);
    return marked;
}

void KeepSideFilesOf(const std::wstring& documentPath, const std::vector<std::string>& marked) {
    if (marked.empty()) {  // then the document need not be read
        return;
    }
    const std::optional<DocumentNames_t> names =
        NamesInDocument(base::file::SystemPath(documentPath));
    for (const std::string& file : marked) {
        if (!names || names->sideFiles.contains(NameOf(file))) {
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
    const std::set<std::string> inMemory = SideFile_t::NamesInMemory();
    const Paths_t files = FilesBeside(folder);
    Paths_t unnamed = files;
    std::erase_if(unnamed, [&](const auto& file) { return inMemory.contains(NameOf(file)); });
    unnamed = WithoutNamed(std::move(unnamed), folder);
    for (const std::string& file : files) {
        unnamed.contains(file) ? CountAsUnnamed(file, now) : CountAsNamed(file);
    }
}

}  // namespace udb
