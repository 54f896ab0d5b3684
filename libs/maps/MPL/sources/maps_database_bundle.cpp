/*
 * Presents a folder on disk as a maps database. The constructor lists the folder once, and later
 * calls join the stored path and a file name to copy, extract or open. Files reached through links
 * are offered for copying only if they prove to be parts of a map.
 */
#include "MPL/sources/maps_database_bundle.h"

#include <algorithm>

#include "DSK/directory.h"
#include "FIL/error.h"
#include "GLO/text.h"
#include "MPL/exception.h"
#include "WIN/error.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/found_file.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace mpl {
namespace {

// A folder that can't be listed for lack of descriptors would look empty.
void RequireListable(const std::wstring& path) {
    std::vector<std::string> names;
    if (plat::fs::IsShortage(plat::fs::List(base::file::SystemPath(path), names))) {
        throw OutOfResources_t(__FILE__, __LINE__);
    }
}

// A path whose status can't be read counts as no link.
bool IsLink(const std::wstring& path) {
    plat::fs::Status status;
    return !plat::fs::GetStatus(base::file::SystemPath(path), status, false) &&
           status.kind == plat::fs::Kind::Link;
}

// The extension alone is not enough: the file must also pass the check for that kind, so another
// file renamed to .TRE is not meant to get through.
bool IsPartOfMap(const std::wstring& path) {
    constexpr const wchar_t* cParts[] = {L".TRE", L".RGN", L".LBL", L".NET", L".NOD", L".DEM",
                                         L".MAR", L".SRT", L".QMP", L".MDR", L".TRF", L".TYP"};
    const std::wstring extension = glo::toupperstr(base::file::PathComponents_t(path).extension);
    return std::ranges::find(cParts, extension) != std::end(cParts) &&
           win::FileExistsOfKind(path, extension);
}

}  // namespace

// Translates the shortage reported by the file layer into this library's own exception; a missing
// file passes through unchanged.
glo::AutoPtr<fil::FileIntf_t> OpenBundleFile(const std::wstring& path, unsigned long pages) {
    try {
        return std::make_unique<fil::CachedReadFile_t>(path, pages);
    } catch (const fil::OutOfResources_t&) {
        throw OutOfResources_t(__FILE__, __LINE__);
    }
}

// The path must end with a slash, because the pattern and all file names are appended to it
// directly. Subfolders are skipped.
MapsDatabaseBundle_t::MapsDatabaseBundle_t(const std::wstring& path) : MapsDatabaseImpl_t(path) {
    if (!win::DirectoryExists(path)) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, path);
    }
    for (win::FoundFile_t found(path + L"*"); found.IsValid(); ++found) {
        if (!found.IsDirectory()) {
            AddFile(found.Name());
        }
    }
    // Only an empty result is in doubt, so the second listing is made just then. A folder that is
    // truly empty raises nothing and leaves a database that is not open.
    if (!IsOpen()) {
        RequireListable(path);
    }
}

Names_t MapsDatabaseBundle_t::FindAllFiles() const {
    Names_t names = MapsDatabaseImpl_t::FindAllFiles();
    // The trailing slash is cut off because with it the system would look at the link's target and
    // not at the link: "maps/00000042/" is checked as "maps/00000042". If the folder itself is a
    // link, every file in it counts as linked.
    const bool isLinked = IsLink(Path().substr(0, Path().find_last_not_of(L'/') + 1));
    std::erase_if(names, [&](const std::wstring& name) {
        return (isLinked || IsLink(Path() + name)) && !IsPartOfMap(Path() + name);
    });
    return names;
}

void MapsDatabaseBundle_t::CopyFile(const std::wstring& name,
                                    const dsk::Directory_t& directory) const {
    dsk::File_t copy(name, directory, dsk::File_t::WriteMode);
    dsk::CopyDskFile(Path() + name, copy);
    // The length is settled after the data has been copied and before the file is closed.
    copy.Truncate();
    copy.Close();
}

void MapsDatabaseBundle_t::ExtractFile(const std::wstring& name, const std::wstring& target) const {
    if (!win::CopyFileDontOverwrite(Path() + name, target)) {
        throw win::Error_t(__FILE__, __LINE__);
    }
}

glo::AutoPtr<fil::FileIntf_t> MapsDatabaseBundle_t::OpenFile(const std::wstring& name) const {
    // A search for names jumps between many tables, and one for a route all over the roads.
    constexpr unsigned long cPagesForSearches = 128;
    // The comparison is exact, so "a.mdr" in small letters gets the default number of pages; that
    // changes the caching, not what is read.
    const bool isSearched = name.ends_with(L".MDR") || name.ends_with(L".NOD");
    return OpenBundleFile(Path() + name,
                          isSearched ? cPagesForSearches : fil::CachedReadFile_t::gcDefaultPages);
}

}  // namespace mpl
