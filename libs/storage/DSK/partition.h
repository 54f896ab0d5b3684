#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "DSK/directory.h"

namespace dsk {

// A run of equal blocks in an image, with a tree of files. Its disk owns it.
//
// A new partition must be formatted before anything else is asked of it but its label. Formatting
// decides how large the root directory is, which can't grow once a file lies behind it. It discards
// all files, and with them every handle of a directory. It changes nothing when it throws
// fil::FileIsOpen_t, or DiskFull_t: the root directory would not fit into the partition, or would
// have no room for its own records.
class Partition_t {
public:
    virtual ~Partition_t() = default;

    // Formats for maps. The root directory is marked read-only, and takes new entries all the same.
    virtual void Format(std::uint16_t rootDirectoryBlocks) = 0;
    virtual void Format(const std::vector<std::uint64_t>& fileSizes) = 0;  // just enough for these
    // Formats with a root directory of 240 sectors, or a tenth of the blocks if that is less.
    virtual void FormatForUserData() = 0;

    virtual Directory_t RootDirectory() const = 0;

    // Space is in bytes, and in whole blocks.
    virtual std::uint64_t AvailableSpace() const = 0;
    virtual std::uint64_t UsedSpace() const = 0;

    virtual std::wstring Label() const = 0;
};

}  // namespace dsk
