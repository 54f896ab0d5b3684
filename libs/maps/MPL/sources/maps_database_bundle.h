#pragma once

#include "FIL/cached_read_file.h"
#include "MPL/sources/maps_database.h"

namespace mpl {

// A file of a bundle. Throws fil::FileNotFound_t, and OutOfResources_t.
glo::AutoPtr<fil::FileIntf_t> OpenBundleFile(
    const std::wstring& path, unsigned long pages = fil::CachedReadFile_t::gcDefaultPages);

// The map files in a folder.
class MapsDatabaseBundle_t : public MapsDatabaseImpl_t {
public:
    // The path ends in "/". Throws fil::FileNotFound_t when there is no such folder, and
    // OutOfResources_t.
    explicit MapsDatabaseBundle_t(const std::wstring& path);

    // Without links to files that are not named like the same part of a map. A stranger's map could
    // bring any file of the user's into an image by them.
    Names_t FindAllFiles() const override;

    void CopyFile(const std::wstring& name, const dsk::Directory_t& directory) const override;
    void ExtractFile(const std::wstring& name, const std::wstring& target) const override;
    glo::AutoPtr<fil::FileIntf_t> OpenFile(const std::wstring& name) const override;
};

}  // namespace mpl
