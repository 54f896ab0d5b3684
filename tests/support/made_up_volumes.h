#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "plat/maker.h"

// Folders that the libraries take for mounted volumes as long as this lives; of the real ones they
// see none.
class MadeUpVolumes_t {
public:
    MadeUpVolumes_t() {
        std::string path = testing::TempDir() + "volumes-XXXXXX";
        mFolder = mkdtemp(path.data());
        std::filesystem::create_directories(mFolder / "sys/dev/block");
        std::ofstream(mFolder / "mountinfo");
        setenv("PLAT_MOUNTINFO", (mFolder / "mountinfo").c_str(), true);
        setenv("PLAT_SYSFS", (mFolder / "sys").c_str(), true);
    }
    ~MadeUpVolumes_t() {
        unsetenv("PLAT_MOUNTINFO");
        unsetenv("PLAT_SYSFS");
        std::filesystem::remove_all(mFolder);
    }

    // Mounts the partition of a new disk, which sits there in the device tree: "usb1/1-2/1-2:1.0",
    // "pci0/ata1". Gives the volume's folder.
    std::string Mount(const std::string& name, const std::string& place, bool isRemovable = true) {
        const std::string number = "8:" + std::to_string(16 * ++mCount + 1);
        const auto disk =
            mFolder / "sys/devices" / place / "block" / ("sd" + std::to_string(mCount));
        std::filesystem::create_directories(disk / "part");
        std::ofstream(disk / "part/partition") << "1\n";
        std::ofstream(disk / "removable") << isRemovable << "\n";
        std::filesystem::create_directory_symlink(disk / "part",
                                                  mFolder / "sys/dev/block" / number);

        const std::string folder = mFolder / "media" / name;
        std::filesystem::create_directories(folder);
        AddLine("30 20 " + number + " / " + Escaped(folder) + " rw shared:7 - vfat /dev/made_up" +
                std::to_string(mCount) + " rw");
        return folder;
    }

    // Mounts a device that describes itself: Model X, unit 77, with software 4.20. The places are
    // `UpdateFile` elements that say where its updates go.
    std::string MountModelX(const std::string& updatePlaces) {
        const std::string root = Mount("MODELX", "usb1/1-2/1-2:1.0");
        std::filesystem::create_directories(root + "/Brelko");
        std::ofstream(root + "/Brelko/BrelkoDevice.xml")
            << "<Device xmlns='http://" << plat::maker::gcSchemaHost
            << "/xmlschemas/BrelkoDevice/v2'><Model><PartNumber>006-B0412-00</PartNumber>"
               "<SoftwareVersion>420</SoftwareVersion><Description>Model X</Description></Model>"
               "<Id>77</Id><MassStorageMode>"
            << updatePlaces << "</MassStorageMode></Device>";
        return root;
    }

    // Unmounts all volumes. Their folders stay, as those of real volumes do.
    void UnmountAll() { std::ofstream(mFolder / "mountinfo", std::ios::trunc); }

    // A line as the system's own list of mounts has them.
    void AddLine(const std::string& line) {
        std::ofstream(mFolder / "mountinfo", std::ios::app) << line << "\n";
    }

private:
    static std::string Escaped(std::string path) {
        for (auto blank = path.find(' '); blank != path.npos; blank = path.find(' ')) {
            path.replace(blank, 1, "\\040");
        }
        return path;
    }

    std::filesystem::path mFolder;
    int mCount = 0;
};
