#pragma once

#include "DSK/disk.h"
#include "MPL/sources/maps_database.h"

namespace mpl {

// The map files in the root directory of a disk image, which is only read. The database and all
// files opened through it serve one thread at a time.
class MapsDatabaseImage_t : public MapsDatabaseImpl_t {
public:
    // Throws the errors of FIL/error.h and DSK/error.h.
    explicit MapsDatabaseImage_t(const std::wstring& path);

    void CopyFile(const std::wstring& name, const dsk::Directory_t& directory) const override;
    void ExtractFile(const std::wstring& name, const std::wstring& target) const override;
    glo::AutoPtr<fil::FileIntf_t> OpenFile(const std::wstring& name) const override;

private:
    dsk::File_t Reader(const std::wstring& name) const;

    glo::SmartPtr_t<dsk::Disk_t> mDisk;
};

}  // namespace mpl
