#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "UNT/core/host.h"

namespace tdb {
class Family_t;
}

namespace mpl {

// The supplemental (SID) files of a family, such as its address points. The engine names one by
// its place in this list.
class SidFileManager_t {
public:
    // Missing files are left out. One that is no SID file keeps its place, and is never found.
    void LoadFileList(const tdb::Family_t& family);

    // Moves the index to the first file of the type at it or behind it. False leaves it as it was.
    bool FileExists(std::uint16_t type, unt::SidHandle_t& index) const;
    // Moves the index to the next file of the type behind it. False leaves it as it was.
    bool NextFileExists(std::uint16_t type, unt::SidHandle_t& index) const;

    // Empty when there is none. Each handle keeps the file open, also across a new list, so
    // letting go of it is all the closing that is needed.
    unt::File_t Open(unt::SidHandle_t index) const;

private:
    struct SidFile_t {
        unt::File_t file;
        std::optional<std::uint16_t> type;  // none: its header can't be read
    };

    std::vector<SidFile_t> mFiles;
};

// The SID files of a family, which the calling thread keeps open until it ends or a product of the
// family is removed. Empty for an unknown family. Throws OutOfResources_t.
const SidFileManager_t& SidFilesOfFamily(std::uint16_t familyId);

}  // namespace mpl
