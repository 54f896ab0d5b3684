#pragma once

#include <string>
#include <vector>

namespace plat {

struct Mount {
    std::string number;  // of the device, "8:17"; some file systems have one of their own, "0:52"
    std::string root;    // what of the volume is shown: "/" is all of it
    std::string folder;  // that it is mounted on
    std::string source;  // the device, "/dev/sda1"
    std::string fileSystem;
};

// What is mounted, a later one over an earlier one in the same place. The environment variable
// PLAT_MOUNTINFO names a file that is read instead of the system's.
std::vector<Mount> Mounts();

// The label of the volume on a device such as "/dev/sda1", or "".
std::string Label(const std::string& device);

}  // namespace plat
