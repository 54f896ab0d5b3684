#pragma once

#include "MPL/sources/maps_database.h"

namespace mpl {

// The map files in a folder.
class MapsDatabaseBundle_t : public MapsDatabaseImpl_t {
public:
    // The path ends in "/". Throws fil::FileNotFound_t when there is no such folder.
    explicit MapsDatabaseBundle_t(const std::wstring& path);

    void CopyFile(const std::wstring& name, const dsk::Directory_t& directory) const override;
    void ExtractFile(const std::wstring& name, const std::wstring& target) const override;
    glo::AutoPtr<fil::FileIntf_t> OpenFile(const std::wstring& name) const override;
};

}  // namespace mpl
