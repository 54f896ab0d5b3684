#include "MPL/sources/maps_database_bundle.h"

#include "DSK/directory.h"
#include "FIL/error.h"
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

}  // namespace

glo::AutoPtr<fil::FileIntf_t> OpenBundleFile(const std::wstring& path, unsigned long pages) {
    try {
        return std::make_unique<fil::CachedReadFile_t>(path, pages);
    } catch (const fil::OutOfResources_t&) {
        throw OutOfResources_t(__FILE__, __LINE__);
    }
}

MapsDatabaseBundle_t::MapsDatabaseBundle_t(const std::wstring& path) : MapsDatabaseImpl_t(path) {
    if (!win::DirectoryExists(path)) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, path);
    }
    for (win::FoundFile_t found(path + L"*"); found.IsValid(); ++found) {
        if (!found.IsDirectory()) {
            AddFile(found.Name());
        }
    }
    if (!IsOpen()) {
        RequireListable(path);
    }
}

void MapsDatabaseBundle_t::CopyFile(const std::wstring& name,
                                    const dsk::Directory_t& directory) const {
    dsk::File_t copy(name, directory, dsk::File_t::WriteMode);
    dsk::CopyDskFile(Path() + name, copy);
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
    const bool isSearched = name.ends_with(L".MDR") || name.ends_with(L".NOD");
    return OpenBundleFile(Path() + name,
                          isSearched ? cPagesForSearches : fil::CachedReadFile_t::gcDefaultPages);
}

}  // namespace mpl
