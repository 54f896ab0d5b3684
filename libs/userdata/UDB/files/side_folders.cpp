#include "UDB/files/side_folders.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <iterator>
#include <optional>
#include <set>

#include "DOC/output.h"
#include "UDB/files/document_names.h"
#include "UDB/files/side_file.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/many_files.h"
#include "plat/utf8.h"

namespace udb {

namespace {

using Names_t = std::set<std::string>;
using Paths_t = std::set<std::string>;

constexpr double cHour = 3600;  // seconds
constexpr double cDay = 24 * cHour;
constexpr double cMonth = 31 * cDay;
constexpr double cYear = 365 * cDay;

// A marked file is dated to the day of its mark, but forty years early and at this time past the
// hour. No file is dated so by chance. Every kind of volume keeps the date: FAT can't hold an older
// year or an odd second, and shifts dates by whole hours.
constexpr double cBackdating = 40 * cYear;
constexpr double cPastTheHour = 34 * 60 + 26;

// The paths of all side files with such names.
Paths_t FilesBeside(const std::string& documentFolder) {
    Paths_t files;
    for (const auto sideFolder : {ThumbnailFolder, LogsFolder, SegmentsFolder}) {
        const std::string folder = documentFolder + base::file::SystemPath(sideFolder(L""));
        std::vector<std::string> names;
        if (!plat::fs::IsLink(folder)) {  // else there are documents elsewhere that name its files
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

// When the file was marked, or since then copied or renamed.
std::optional<double> MarkedSince(const std::string& file) {
    plat::fs::Status status;
    const bool isMarked = !plat::fs::GetStatus(file, status, false) &&
                          status.kind == plat::fs::Kind::File &&
                          std::fmod(status.modified, cHour) == cPastTheHour;
    const std::optional<double> touched = isMarked ? plat::fs::LastTouched(file) : std::nullopt;
    return touched ? std::optional(std::max(status.modified + cBackdating, *touched)) : touched;
}

void PutMark(const std::string& file, double now) {
    plat::fs::SetModified(file, std::floor(now / cDay) * cDay - cBackdating + cPastTheHour);
}

void TakeMarkOff(const std::string& file) {
    plat::fs::SetModified(file, static_cast<double>(std::time(nullptr)));
}

void RemoveIfDue(const std::string& file, double now) {
    const double age = now - MarkedSince(file).value_or(now);
    if (age > cYear) {  // as a rule the clock was wrong then, or it is now
        PutMark(file, now);
    } else if (age > cMonth) {
        plat::fs::Remove(file);
    }
}

Paths_t Marked(const Paths_t& files) {
    Paths_t marked;
    std::ranges::copy_if(files, std::inserter(marked, marked.end()),
                         [](const std::string& file) { return MarkedSince(file).has_value(); });
    return marked;
}

// Those that no document in the folder names. None when one can't be read.
Paths_t WithoutNamed(Paths_t files, const std::string& folder) {
    const DocumentNames_t names = files.empty() ? DocumentNames_t() : NamesInDocumentsOf(folder);
    if (!names.areAll) {
        return {};
    }
    std::erase_if(files, [&](const auto& file) { return names.sideFiles.contains(NameOf(file)); });
    return files;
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

void MakeSideFolders(doc::Output_t& document) {
    for (const auto sideFolder : {ThumbnailFolder, LogsFolder, SegmentsFolder}) {
        document.MakeSideFolder(sideFolder(document.Folder()));
    }
}

// Without side files the document need not be read.
DroppedSideFiles_t::DroppedSideFiles_t(const std::wstring& documentPath,
                                       const std::wstring& documentFolder)
    : mDocument(base::file::SystemPath(documentPath)),
      mFolder(base::file::SystemPath(documentFolder)),
      mFiles(FilesBeside(mFolder)),
      mNamed(mFiles.empty() ? Names_t() : NamesInDocument(mDocument).sideFiles) {}

void DroppedSideFiles_t::Mark(double now) const {
    const Paths_t marked = Marked(mFiles);
    if (mNamed.empty() && marked.empty()) {
        return;
    }
    const Names_t named = NamesInDocument(mDocument).sideFiles;
    for (const std::string& file : marked) {
        if (named.contains(NameOf(file))) {
            TakeMarkOff(file);
        }
    }
    Names_t dropped;
    std::ranges::set_difference(mNamed, named, std::inserter(dropped, dropped.end()));
    if (dropped.empty()) {
        return;
    }
    Paths_t files = mFiles;
    std::erase_if(files, [&](const std::string& file) { return !dropped.contains(NameOf(file)); });
    for (const std::string& file : WithoutNamed(std::move(files), mFolder)) {
        PutMark(file, now);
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
    const Paths_t marked = Marked(FilesBeside(folder));
    if (marked.empty()) {
        return;
    }
    const DocumentNames_t names = NamesInDocumentsOf(folder);
    const Names_t inMemory = SideFile_t::NamesInMemory();
    for (const std::string& file : marked) {
        if (names.sideFiles.contains(NameOf(file))) {
            TakeMarkOff(file);
        } else if (names.areAll && !inMemory.contains(NameOf(file))) {
            RemoveIfDue(file, now);
        }
    }
}

}  // namespace udb
