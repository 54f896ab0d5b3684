// Packing a bundle, to give it away.
#include <algorithm>
#include <iterator>
#include <limits>
#include <set>

#include "ADV/adventure.h"
#include "ADV/bundle.h"
#include "GLO/text.h"
#include "GLO/uri.h"
#include "UDB/database/files_in_use.h"
#include "UDB/files/image_files.h"
#include "UDB/files/side_folders.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/file_search.h"
#include "WIN/files/own_folders.h"
#include "ZIP/zip_file.h"
#include "base/files/path.h"

namespace adv {

namespace {

using FileNames_t = std::set<std::wstring>;

std::wstring FileNameOf(const std::wstring& path) {
    return base::file::PathComponents_t(base::file::BackslashFreePath(path)).BaseExtension();
}

// On a device the photo of a waypoint has such a name, whatever its name is here.
bool IsNamedAfterWaypoint(const std::wstring& path, const udb::Database_t& database) {
    const udb::Name_t name(base::file::PathComponents_t(path).base);
    const auto waypoint = database.wpt_find({name, {}});
    return waypoint != database.wpt_end() && !waypoint->second.PhotoPath().empty();
}

// A photo that could not be copied into the bundle. One of its name there is another.
bool LiesElsewhere(const std::wstring& path, const Adventure_t& adventure) {
    return win::FileExists(path) &&
           !base::file::NormalizePath(path).starts_with(adventure.RootFolderPath());
}

// Without folders, since the metadata and many links know none of ours.
FileNames_t FilesNamedBy(const Adventure_t& adventure) {
    FileNames_t names;
    for (const std::wstring& path : udb::PathsIn(adventure.Database())) {
        if (!LiesElsewhere(path, adventure)) {
            names.insert(FileNameOf(path));
        }
    }
    const auto addLinksOf = [&](const auto& records) {
        for (const auto& [key, record] : records) {
            for (const std::wstring& link : record.Links()) {
                names.insert(FileNameOf(link));
                names.insert(FileNameOf(glo::DecodeUri(link)));
            }
        }
    };
    addLinksOf(adventure.Database().Waypoints());
    addLinksOf(adventure.Database().Routes());
    addLinksOf(adventure.Database().Tracks());
    for (const auto& [kind, location] : adventure.DeviceUserDataFiles()) {
        if (!IsNamedAfterWaypoint(location, adventure.Database())) {
            names.insert(FileNameOf(location));
        }
    }
    return names;
}

// They were removed or replaced, and wait for Undo.
std::vector<std::wstring> UnnamedPhotos(const Adventure_t& adventure) {
    constexpr unsigned int cAnyDepth = std::numeric_limits<unsigned int>::max();
    std::vector<std::wstring> photos = win::RecursiveFindFile(
        adventure.RootFolderPath() + gcPhotosFolder + L"/", {}, cAnyDepth, {});
    FileNames_t stored;
    std::ranges::transform(photos, std::inserter(stored, stored.end()), FileNameOf);

    // A bundle from another system may spell a photo otherwise than its record: in other letter
    // case, or with letters and accents apart. A photo that is spelled alike is the one meant, and
    // the others may be its older versions.
    const FileNames_t named = FilesNamedBy(adventure);
    std::set<std::wstring, glo::WNoCaseLessThan_t> spelledOtherwise;
    std::ranges::set_difference(named, stored,
                                std::inserter(spelledOtherwise, spelledOtherwise.end()));
    std::erase_if(photos, [&](const auto& path) {
        const std::wstring name = FileNameOf(path);
        return named.contains(name) || spelledOtherwise.contains(name) || !udb::IsPicture(path);
    });
    return photos;
}

}  // namespace

void Adventure_t::WriteArchive(const std::wstring& path) const {
    Write();
    win::EnsureOwnPath(path);
    zip::ZipFile_t archive(path);
    archive.SkipMissingFiles(true);
    archive.ReplaceExisting(true);
    archive.AddDirectory(mPaths.root, {}, L"*");
    archive.LeaveOut(OtherFilesBehindLinks(mPaths.root));
    archive.LeaveOut(UnnamedPhotos(*this));
    archive.LeaveOut(udb::UnnamedSideFiles(mPaths.root));
    archive.Zip();
}

}  // namespace adv
