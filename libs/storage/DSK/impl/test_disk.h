#pragma once

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "DSK/disk.h"
#include "FIL/error.h"
#include "support/memory_media.h"
#include "support/plain_image.h"

// What the tests of this library share.
namespace dsk::test {

using plain_image::Files_t;

// Bytes without a pattern, so that a misplaced block shows.
inline std::string Noise(std::size_t size, unsigned seed = 1) {
    std::minstd_rand random(seed);
    std::string bytes(size, '\0');
    for (char& byte : bytes) {
        byte = static_cast<char>(random() >> 8);
    }
    return bytes;
}

inline void Write(File_t& file, const std::string& bytes) {
    file.Write(bytes.data(), bytes.size());
}

inline void Put(const Directory_t& directory, const std::wstring& name, const std::string& bytes,
                File_t::OpenMode_t mode = File_t::WriteMode) {
    File_t file(name, directory, mode);
    Write(file, bytes);
    file.Close();
}

inline std::string Get(const Directory_t& directory, const std::wstring& name) {
    File_t file(name, directory, File_t::ReadMode);
    std::string bytes(file.Size(), '\0');
    file.Read(bytes.data(), bytes.size());
    return bytes;
}

// All files below a directory, as the library reads them.
inline Files_t FilesIn(const Directory_t& directory, const std::string& folder = {}) {
    Files_t files;
    for (const File_t& entry : directory) {
        const std::string path = folder + std::string(entry.Name().begin(), entry.Name().end());
        if (!entry.IsDirectory()) {
            files[path] = Get(directory, entry.Name());
        } else if (!entry.Name().empty()) {
            files.merge(FilesIn(directory.SubDirectory(entry.Name()), path + "/"));
        }
    }
    return files;
}

// A new image of one formatted partition, with a cache of one block.
struct NewImage_t {
    explicit NewImage_t(std::uint16_t blocks = 1000, std::uint16_t rootBlocks = 16,
                        std::uint8_t blockExponent = 0)
        : partition(disk.CreatePartition(L"Maps", {blocks, blockExponent}, true)) {
        partition.Format(rootBlocks);
        root = partition.RootDirectory();
    }

    // Commits, and gives what the independent reader finds.
    Files_t Stored() {
        disk.Commit();
        return plain_image::Read(media->bytes).at(0).files;
    }

    glo::SmartPtr_t<MemoryMedia_t> media = MemoryMedia_t::Writable();
    Disk_t disk{media, 1, Geometry_t{32, 16, 256}, false};
    Partition_t& partition;
    Directory_t root;
};

}  // namespace dsk::test
